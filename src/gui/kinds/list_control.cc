/*
 * Carries out the program's requests on a list or field and queues what people did to it. Do
 * leaves the work itself to the derived class. Changed and FocusLost decide when a change is
 * reported, and Report stores the code that a later READ takes.
 */
#include "gui/kinds/list_control.h"

#include "base/text.h"

namespace vlt::gui {

ListControl::ListControl(Controls& owner, const ControlKind& k, const ListRequest& request)
    : Control(owner, k, request),
      separator(request.separator.value_or(owner.separator)),
      reportsAll(HasOption('A')) {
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
      // Comes after Read, so that a Read that fails leaves the code queued.
      request.code = NextCode();
      if (!codes_.empty()) codes_.pop_front();
      return;
    case Token::Write:
      Write(request);
      // The program's own value is nothing to report when the focus leaves.
      isChanged_ = false;
      return;
    default:
      Fail(Error::ValueKind);
  }
}

void ListControl::FocusLost() {
  if (isChanged_) ReportChange();
}

void ListControl::Report(char code) {
  constexpr size_t kMostCodes = 32;
  // A full queue loses its oldest code.
  if (codes_.size() == kMostCodes) codes_.pop_front();
  codes_.push_back(code);
  isChanged_ = false;
  owner_.Queue(number);
}

void ListControl::Changed(char code) {
  isChanged_ = true;
  if (reportsAll) Report(code);
}

std::string_view ListControl::Trimmed(std::string_view text) const {
  return HasOption('T') ? TrimRight(text) : text;
}

}  // namespace vlt::gui
