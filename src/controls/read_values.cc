/*
 * Lets a program read its controls without waiting for the client that shows them. On the client's
 * side, Changes compares the present values with those told last and packs the differences with a
 * position and the focus. On the program's side, Apply stores them, and Follow notes which
 * requests may have made them outdated. The two Read methods answer from the store if Find accepts
 * the value; otherwise they return false and the caller has to ask. Positions of the link order it
 * all: a value counts only if it was told no earlier than the last change.
 */
#include "controls/read_values.h"

#include <algorithm>

#include "base/text.h"
#include "controls/controls.h"
#include "controls/kinds/button.h"
#include "controls/kinds/list.h"
#include "controls/remote_fields.h"
#include "platform/clock.h"
#include "terminal/screen.h"

namespace vlt::gui {
namespace {

constexpr char kListLetter = 'L';
constexpr size_t kLongestTold = 1000;  // longer texts are only sent when READ asks

bool IsButtonLetter(char kind) {
  return std::string_view("BCTRbctr").find(kind) != std::string_view::npos;
}

ReadValue ValueOf(const Button& button) {
  ReadValue value{.number = button.number, .kind = LetterOf(kKinds, button.kind.number)};
  // Sets an empty text, which differs from no text at all: the value is known and is empty.
  value.text.emplace();
  if (button.kind.number == kRadioButton) {
    // A radio button that is off keeps the empty text, from which Read later concludes that no
    // member is on.
    if (button.state()) *value.text += static_cast<char>(button.member);
  } else if (button.kind.number != kButton) {
    value.text = button.StateText();
  }
  if (button.pressedBy) value.codes = button.pressedBy;
  return value;
}

ReadValue ValueOf(ListControl& control) {
  ReadValue value{.number = control.number, .kind = kListLetter, .codes = control.Codes()};
  ListRequest request;
  if (control.kind.number != kMultiLine) {
    const auto& list = static_cast<const List&>(control);
    value.chosen = list.TakesSeveral() ? list.ChosenCount() : list.Chosen();
    const bool isTyped = control.kind.number == kVarlistBox || control.kind.number == kVardropBox;
    // Nothing is chosen, so the text stays unset and a later READ of the text raises the error for
    // that. The two kinds excepted here may hold typed text without a chosen item.
    if (!value.chosen && !list.TakesSeveral() && !isTyped) return value;
  }
  control.Read(request);
  value.text = std::move(request.found);
  // A text of 1001 characters is withheld, one of 1000 is sent. The bare number carries no kind,
  // so Find does not match it and the program asks.
  if (value.text->size() > kLongestTold) return {.number = control.number};
  return value;
}

ReadValue ValueOf(Control& control) {
  const int kind = control.kind.number;
  if (control.kind.IsButton()) return ValueOf(static_cast<const Button&>(control));
  // Relies on the list kinds being numbered without a gap from kListBox to kMultiLine.
  if (kind >= kListBox && kind <= kMultiLine) return ValueOf(static_cast<ListControl&>(control));
  return {.number = control.number};
}

}  // namespace

// A command that is not in the list counts as one that may change values. An unknown command thus
// costs a request at worst, and does not leave an old value in use.
bool ValueReporter::MayChange(char command) {
  constexpr std::string_view kOthers = "*PefFWimO. ";  // screen, files, printers, pictures
  return kOthers.find(command) == kOthers.npos;
}

std::string ValueReporter::Changes(Controls& controls, int64_t position) {
  std::map<int, ReadValue> now;
  std::map<int, const Control*> firsts;
  // Uses the first control with the number, or the radio button that is on, as READ does. If a control of the
  // window and a global one share a number, the result depends on the request, so the program has to ask.
  controls.ForEach([&](Control& control) {
    // Keeps the first control for a number; for later ones it gives back that first one to compare
    // with.
    const auto [first, isFirst] = firsts.try_emplace(control.number, &control);
    const bool isOn =
        control.kind.number == kRadioButton && static_cast<const Button&>(control).state() == 1;
    if (!isFirst && Controls::IsGlobal(*first->second) != Controls::IsGlobal(control))
      now[control.number] = {.number = control.number};
    else if (isFirst || isOn)
      now[control.number] = ValueOf(control);
    return true;
  });
  FieldWriter news(kOwnLevel);
  // Apply reads in this same order: eight bytes of position, the number of the focused control or
  // 0, then the values up to the end.
  AppendBig<uint64_t>(news.bytes, static_cast<uint64_t>(position));
  const Control* focused = controls.focus().now();
  news.Short(focused ? focused->number : 0);
  for (auto& [number, value] : now) {
    const auto told = told_.find(number);
    // The program may have taken the codes meanwhile, and the same ones may have been added again.
    if (told == told_.end() || told->second != value || !value.codes.empty()) value.Fields(news);
  }
  // A number that has vanished is sent without a value, which overwrites what the program still
  // holds for it.
  for (const auto& [number, value] : told_)
    if (!now.contains(number)) ReadValue{.number = number}.Fields(news);
  // Comes after both loops, since both compare with what was told before.
  told_ = std::move(now);
  return std::move(news.bytes);
}

// --- The program's side ---

ClientValueCache::ClientValueCache(Controls& controls, ClientLink& link)
    : controls_(controls), link_(link) {
  link_.onValues = [this](std::string_view told) { Apply(told); };
  link_.onRequest = [this](char command, char code, std::string_view payload) {
    Follow(command, code, payload);
  };
  link_.recentReads.currentWindow = [this] { return CurrentWindow(); };
}

ClientValueCache::~ClientValueCache() {
  // The callbacks hold a pointer to this object, so they have to be gone before it is.
  link_.onValues = nullptr;
  link_.onRequest = nullptr;
  link_.recentReads = {};
}

int ClientValueCache::CurrentWindow() const {
  return controls_.terminal().screen().window().serial;
}

void ClientValueCache::LookAtWindows() {
  const int window = CurrentWindow();
  const bool isSame = std::exchange(window_, window) == window;
  // The flag is exchanged first, so it is reset even if the window has changed as well. The other
  // order would skip the exchange and forget everything a second time later.
  if (std::exchange(isForgotten_, false) || !isSame) allChangedAt_ = link_.position();
}

void ClientValueCache::Apply(std::string_view told) {
  // Limits the age of values, so that a program that reads continuously and never waits for a key sees the
  // user's actions.
  constexpr int kFresh = 500;  // milliseconds
  // Too short to hold even the position, so nothing is taken from it.
  if (told.size() < sizeof toldAt_) return;
  LookAtWindows();
  toldAt_ = static_cast<int64_t>(ReadBig<uint64_t>(told.data()));
  FieldReader fields(told.substr(sizeof toldAt_));
  fields.Short(focus_);
  while (!fields.AtEnd()) {
    ReadValue value;
    value.Fields(fields);
    // An untrusted client at a port may send anything. Its values must not fill the memory.
    const size_t size = std::max(value.text.value_or("").size(), value.codes.size());
    if (size > kLongestTold) value = {.number = value.number};
    Known& known = known_[value.number];
    // A code was taken after the position this message was written for, so the message may still
    // contain it. With the code taken at 120 and the message from 100, the value stays unusable
    // until a message from 120 or later.
    if (known.takenAt > toldAt_) changedAt_[value.number] = known.takenAt;
    known.value = std::move(value);
  }
  std::erase_if(changedAt_, [this](const auto& change) { return change.second <= toldAt_; });
  freshUntil_ = Ticks() + kFresh;
}

void ClientValueCache::Follow(char command, char code, std::string_view payload) {
  // Ends the validity of the values at once, so reads ask until the next Apply.
  if (command == 'w') freshUntil_ = 0;
  if (command == 'w' || !ValueReporter::MayChange(command)) return;
  const int64_t now = link_.position();
  const bool isControl = IsButtonLetter(command) ||
                         std::string_view("LlDdMGa|-V~").find(command) != std::string_view::npos;
  FieldReader fields(payload);
  if (isControl) {
    // These requests leave the control's value as it is, so what is known stays usable.
    if (code == 'R' || (code == 'F' && !IsButtonLetter(command))) return;
    const int number = fields.Short();
    changedAt_[number] = now;
    link_.recentReads.Forget(number);
    // A control that loses the focus may complete its typed text.
    if (std::string_view("GDh-").find(code) != std::string_view::npos) changedAt_[focus_] = now;
  } else if (command == 'Y' && (code == 'R' || code == 'W')) {  // a property
    fields.Byte();
    const int32_t handle = fields.Long();
    // Widened first, because the absolute value of INT32_MIN does not fit in 32 bits.
    if (std::abs(int64_t{handle}) > kHighestNumber) {  // an object may change anything
      allChangedAt_ = now;
      link_.recentReads.Clear();
    } else if (code == 'W') {
      link_.recentReads.Forget(handle);
      // Writing a property may move the focus or alter the focused control, so that one is marked
      // too. Reading a control's property marks nothing.
      changedAt_[handle] = changedAt_[focus_] = now;
    }
  } else if (command == 'S' || std::string_view("sh<>").find(command) != std::string_view::npos) {
    if (code != 'R') changedAt_[focus_] = now;
  } else {
    // An unrecognized command may have changed anything, so nothing told before this position is
    // used.
    allChangedAt_ = now;
    link_.recentReads.Clear();
  }
}

ClientValueCache::Known* ClientValueCache::Find(int number, char kind) {
  LookAtWindows();
  if (Ticks() > freshUntil_ || toldAt_ < allChangedAt_ || changedAt_.contains(number))
    return nullptr;
  const auto known = known_.find(number);
  // The number alone is not enough: it may now belong to another kind, or have been sent without a
  // value.
  const bool isMeant = known != known_.end() && known->second.value.kind == kind;
  return isMeant ? &known->second : nullptr;
}

// Takes a code from the cache, and tells the client to take it too, without waiting for an answer.
char ClientValueCache::TakeCode(Known& known, char kind, const FieldWriter& fields) {
  std::string& codes = known.value.codes;
  if (codes.empty()) return '\0';
  const char code = codes.front();
  codes.erase(0, 1);
  link_.Note(kind, 'R', fields);
  // Taken after the note is sent, so that Apply can recognize messages written before the client
  // knew of it.
  known.takenAt = link_.position();
  return code;
}

bool ClientValueCache::Read(ButtonRequest& request, char kind, const FieldWriter& fields) {
  Known* known = Find(request.number, MapByte(kind, kUpperCase));
  if (!known) return false;
  request.answer = known->value.text.value_or("");
  // No member is on, so the answer is the member that the request itself names.
  if (request.kind == kRadioButton && request.answer.empty())
    request.answer = static_cast<char>(request.member);
  // Appended even when it is zero, so the answer ends with a code byte in either case.
  request.answer += TakeCode(*known, kind, fields);
  return true;
}

bool ClientValueCache::Read(ListRequest& request, char kind, const FieldWriter& fields) {
  Known* known = Find(request.number, kListLetter);
  // A negative value means no usable item number. It is turned down before a code is taken, so the
  // request to the client still finds the code.
  if (!known || (request.wantsNumber && known->value.chosen < 0)) return false;
  if (request.wantsNumber) {
    request.foundNumber = Number(known->value.chosen);
  } else if (known->value.text) {
    request.found = *known->value.text;
  } else {
    // Raised before TakeCode, so a READ that fails does not use up a code.
    RaiseErrorSaying(*controls_.interpreter, Error::NoRecord, kNothingIsChosen);
  }
  request.code = TakeCode(*known, kind, fields);
  return true;
}

}  // namespace vlt::gui
