/*
 * Carries out the program's requests on a list or field, and tells the program what the user did.
 * ObserveEvent records the action in nextCode_, Report moves it to the end of codes_ and queues
 * the control's number, and a Read takes the oldest code out. isChanged_ marks a change that is
 * still to be reported.
 */
#include "controls/kinds/list_control.h"

#include <algorithm>

#include "base/text.h"
#include "terminal/key_definitions.h"
#include "terminal/ui_keys.h"

namespace vlt::gui {

ui::FieldText Rewritten(const ui::FieldText& before, std::string text) {
  const int old = static_cast<int>(before.text.size()), end = static_cast<int>(text.size());
  const int cursor = before.to < old ? std::min(before.to, end) : end;
  // An empty text counts as marked, since 0 equals 0. If "abcd" has its cursor at 2, the new text
  // "x" puts it at 1; a cursor at 4 goes to the new end.
  const bool wasMarked = std::abs(before.to - before.from) == old;
  return {std::move(text), wasMarked ? 0 : cursor, wasMarked ? end : cursor};
}

ListControl::ListControl(Controls& owner, const ControlKind& k, const ListRequest& request)
    : Control(owner, k, request),
      separator(request.separator.value_or(owner.separator)),
      reportsAll(HasOption('A')),
      wheel(owner.wheel) {
  key = request.key;
}

void ListControl::Do(ListRequest& request) {
  if (DoAsAnyControl(request)) return;
  switch (request.verb) {
    case Token::Auto:
      reportsAll = true;
      return;
    case Token::Lock:
    case Token::Unlock:
      return Lock(request.verb == Token::Lock);
    case Token::Find:
      request.found = ItemText(*request.item);
      return;
    case Token::Load:
      return Load(request);
    case Token::Read:
      Read(request);
      // Taken after Read, so the code stays in the queue if Read throws.
      request.code = TakeCode();
      return;
    case Token::Write:
      Write(request);
      if (!IsUnfinished()) isChanged_ = false;
      return;
    default:
      Fail(Error::ValueKind);
  }
}

char ListControl::TakeCode() {
  const char code = NextCode();
  if (!codes_.empty()) codes_.pop_front();
  return code;
}

// Function keys are 17 higher than their own codes, so that none equals a letter.
static char CodeOf(int key) {
  if (key >= ui::kKeyF1) return static_cast<char>(kKeyF1 + key - ui::kKeyF1 + 17);
  switch (key) {
    case ui::kKeyTab:
    case ui::kKeyInsert:
    case ui::kKeyDelete:
    case ui::kKeyEnter:
    case ui::kKeyEscape:
      return KeyBytes(key, 0).back();
    default:
      return kNothing;
  }
}

void ListControl::ObserveEvent(const ui::Event& event) {
  if (event.kind == ui::Event::kPicked) nextCode_ = event.twice ? kDoubleClicked : kClicked;
  if (event.kind == ui::Event::kText || event.kind == ui::Event::kEdited) nextCode_ = kNothing;
  if (event.kind == ui::Event::kKey) nextCode_ = CodeOf(event.code);
  // This check must come last, because a copy made with a key has just been given that key's code.
  if (IsCopy(event)) nextCode_ = kCopied;
}

void ListControl::Report() {
  constexpr size_t kMostCodes = 32;
  // When 32 codes are waiting, the oldest one gives way to the new one.
  if (codes_.size() == kMostCodes) codes_.pop_front();
  // Resetting the code keeps a later report from repeating this action.
  codes_.push_back(std::exchange(nextCode_, kNothing));
  isChanged_ = false;
  owner_.Queue(number);
}

void ListControl::Changed() {
  isChanged_ = true;
  if (reportsAll) Report();
}

std::string_view ListControl::Trimmed(std::string_view text) const {
  return HasOption('T') ? TrimRight(text) : text;
}

}  // namespace vlt::gui
