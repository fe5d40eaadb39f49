// What people do in controls, and which of them has the keyboard.
#include <algorithm>

#include "controls/controls.h"
#include "controls/kinds/button.h"
#include "controls/kinds/item_control.h"
#include "controls/kinds/kinds.h"
#include "controls/remote_controls.h"
#include "terminal/forms.h"
#include "terminal/input_ring.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/ui_keys.h"
#include "platform/signals.h"

namespace vlt::gui {
namespace {

constexpr int kBreakKey = -1001, kFocusHasMoved = -1104;

bool IsButton(const Control& control) {
  return control.kind.makeButton != nullptr;
}

bool IsTab(std::string_view key) {
  return key == "\t" || key == SpecialKey(kShift, kKeyTab);
}

}  // namespace

// --- The focus ---

int Controls::FocusedNumber() {
  if (client) return client->Focused();
  return focused_ ? focused_->number : 0;
}

void Controls::Focus(int number, bool again) {
  if (client) return client->Focus(number, again);
  if (number == 0) return SetFocus(nullptr);
  Control* target = nullptr;
  ForEach([&](Control& control) {
    if (control.number != number) return true;
    const bool isRadio = control.kind.number == kRadioButton;
    if (!(isRadio && control.StaysHidden()) && (!target || control.member < target->member))
      target = &control;
    return isRadio;
  });
  if (!target) Fail(Error::NoObject);
  if (!target->CanHaveFocus()) Fail(Error::NotAllowed);
  SetFocus(target);
  if (again && focused_ == target) target->Retry();
}

// A window that opens above others takes the keyboard, and gives it back to the control that had it.
void Controls::FollowWindows() {
  const int current = terminal_.screen().window().number;
  if (std::exchange(currentWindow_, current) == current) return;
  if (focused_) kept_[focused_->window->number] = focused_;
  if (focused_ && !IsUsable(*focused_)) SetFocus(nullptr);
  const auto kept = kept_.find(current);
  if (kept == kept_.end()) return;
  Control* control = kept->second;
  kept_.erase(kept);
  if (!focused_ && control->CanHaveFocus()) SetFocus(control);
}

void Controls::SetFocus(Control* control, bool byMouse) {
  if (control == focused_ || (control && !control->IsShown())) return;
  Control* before = std::exchange(focused_, control);
  if (before) {
    left_ = before;
    lastLost = before->number;
    before->FocusLost();
    // A button that only signals leaves the field as it is: the work there goes on.
    const bool goesOn = control && IsButton(*control) && static_cast<Button&>(*control).signalsOnly;
    if (before->ReportsWhenLeft() && !goesOn) before->ReportChange();
    if (before->view() && !control) before->view()->Change({.focused = ui::ViewState::kOff});
  }
  owedValue_ = 0;
  const std::string_view message = control ? std::string_view(control->message) : "";
  if (terminal_.forms() && !(message.empty() && (!before || before->message.empty())))
    terminal_.forms()->ShowMessage(message);
  if (!control) {
    if (terminal_.forms()) terminal_.forms()->FocusText(terminal_.screen().window());
    return;
  }
  if (control->view()) control->focusView()->Change({.focused = ui::ViewState::kOn});
  lastGained = control->number;
  control->FocusGained(byMouse);
  if (terminal_.screen().window().switches & kWindowF) Queue(kFocusHasMoved);
  // Radio buttons are one stop: the first one's value stands for the group.
  if (before && before->number == control->number) return;
  const Control* first = Find(control->number);  // null for one that was renamed to 0
  const int value = (first ? first : control)->focusValue;
  if (byMouse) {
    owedValue_ = value;
  } else if (value) {
    Queue(value);
  }
}

void Controls::DropFocus() {
  focused_ = nullptr;
  if (terminal_.forms()) terminal_.forms()->FocusText(terminal_.screen().window());
}

// Those of the windows below have to wait.
bool Controls::TakeFocus() {
  const bool isHere =
      focused_ && focused_->view() && focused_->CanHaveFocus() && IsUsable(*focused_);
  if (isHere) focused_->focusView()->Change({.focused = ui::ViewState::kOn});
  return isHere;
}

void Controls::KeepFocusReachable() {
  if (focused_ && !focused_->CanHaveFocus()) SetFocus(nullptr);
}

void Controls::Queue(int value) {
  if (value == kBreakKey) return RequestInterrupt();
  terminal_.PutEvent(value);
}

void Controls::QueueOnce(int value) {
  if (!terminal_.ring().HasControlEvent(value)) Queue(value);
}

// --- What people do ---

bool Controls::IsPrograms(const ui::Event& event) {
  const std::string key = KeyBytes(event.code, event.modifiers);
  const KeyDefinition* definition = terminal_.screen().window().keys.Find(key);
  if (!definition) definition = terminal_.keys().Find(key);
  return definition && definition->EndsInput();
}

// A changed field is told before the key that ends the work in it.
bool Controls::ReportChange(std::string_view key) {
  if (!focused_ || !focused_->IsChanged()) return false;
  focused_->ReportChange();
  terminal_.ring().Put(key);
  return true;
}

// A key of the program leads out of the control: what is typed next is meant for whatever asks for it. A Tab
// that the program has defined moves nothing. Escape closes a list first.
bool Controls::LeaveBy(std::string_view key) {
  if (key == "\x1b" && focused_ && focused_->Close()) return true;
  if (terminal_.ring().IsEmpty()) heard_.clear();
  heard_.emplace_back(key);
  if (IsTab(key)) return ReportChange(key);
  const size_t before = terminal_.ring().Waiting().size();
  SetFocus(nullptr);
  if (terminal_.ring().Waiting().size() == before) return false;
  terminal_.ring().Put(key);
  return true;
}

// Where it was pressed in a control of a window it has been told already, and the program may have given the
// focus to another one since.
bool Controls::TellFirst(std::string_view key) {
  const auto heard = std::find(heard_.begin(), heard_.end(), key);
  if (heard != heard_.end()) {
    heard_.erase(heard_.begin(), heard + 1);
    return false;
  }
  const bool waits = LeaveBy(key);
  if (!waits) heard_.clear();  // it goes on to the program at once
  return waits;
}

// A widget tells of itself also from a window below.
bool Controls::TakeSignal(const ui::Event& event) {
  for (const auto& window : terminal_.screen().windows())
    for (const auto& control : ListOf(*window))
      if (control->Owns(event.source)) return control->Take(event);
  return true;
}

bool Controls::Take(const ui::Event& event) {
  if (event.kind == ui::Event::kSignalled) return TakeSignal(event);
  if (event.kind != ui::Event::kMove && event.kind != ui::Event::kRelease) ++actions;
  if (event.kind == ui::Event::kRecoloured) ForEach([&](Control& c) { return ShowLater(c), true; });
  Control* control = FindShown(event.source);
  if (event.kind == ui::Event::kHelpWished) {
    lastHelped = control ? control->number : 0;
    return false;
  }
  if (control) control->Note(event);
  // With '+E' Enter moves on from boxes too, which have no other use for it.
  if (control && control->kind.makeButton && control->kind.number != kButton &&
      event.kind == ui::Event::kKey && event.code == ui::kKeyEnter &&
      control->window->switches & kWindowE) {
    ui::Event tab = event;
    tab.code = ui::kKeyTab;
    return Take(tab);
  }
  if (event.kind == ui::Event::kKey) {
    if (IsPrograms(event)) {
      if (control && control == focused_) control->LeaveByKey(event);
      return LeaveBy(KeyBytes(event.code, event.modifiers));
    }
    if (event.modifiers & ui::kAlt && event.code < 0x80 &&
        TakeLetter(static_cast<char>(event.code)))
      return true;
  }
  if (!control) {
    // A click beside the controls.
    if (event.kind == ui::Event::kPress && focused_) SetFocus(nullptr);
    return false;
  }
  if (event.kind == ui::Event::kFocus) {
    SetFocus(control, true);
    return true;
  }
  if (event.kind == ui::Event::kRelease && owedValue_) Queue(std::exchange(owedValue_, 0));
  if (event.kind == ui::Event::kDropped) {
    TakeDrop(*control, event);
    return true;
  }
  if (event.kind == ui::Event::kPress && event.code == ui::kRightButton && !control->IsIcon()) {
    if (control->IsChanged()) control->ReportChange();
    rightClicked = control->number;
    const Box place = control->PlaceInPoints();
    const Rectangle& window = terminal_.screen().window().place;
    MouseState& mouse = terminal_.ring().mouse;
    mouse.column = window.column + (place.x + event.x) / std::max(cell().width, 1);
    mouse.line = window.line + (place.y + event.y) / std::max(cell().height, 1);
    control->MenuWished({event.x, event.y});
    if (control->menuValue) Queue(control->menuValue);
    return true;
  }
  if (event.kind == ui::Event::kKey && event.code == ui::kKeyTab) {
    const bool back = (event.modifiers & ui::kShift) != 0;
    if (!control->TakeTab(back)) MoveFocus(back);
    return true;
  }
  return control->Take(event);
}

void Controls::TakeDrop(Control& on, const ui::Event& event) {
  if (on.IsDisabled()) return;
  for (const Link& link : links_) {
    if (link.to != &on || !link.from->Owns(event.other) || link.isDisabled) continue;
    if (auto* items = dynamic_cast<ItemControl*>(&on)) items->droppedOn = event.code + 1;
    on.Dropped({event.x, event.y});
    if (link.value) Queue(link.value);
    return;
  }
}

bool Controls::TakeSpareKey(std::string_view key) {
  if (key.size() == 3 && key[0] == '\0' && key[1] == kAltKey) return TakeLetter(key[2]);
  const bool back = key == SpecialKey(kShift, kKeyTab);
  if (key != "\t" && !back) return false;
  bool any = false;
  ForEach([&](Control& control) { return !(any = control.CanHaveFocus() && control.IsShown()); });
  if (any) MoveFocus(back);
  return any;
}

Control* Controls::FindLetter(char letter) {
  Control* found = nullptr;
  ForEach([&](Control& control) {
    if (control.key && control.key == MapByte(letter, kUpperCase) && control.CanHaveFocus())
      found = &control;
    return !found;
  });
  return found;
}

bool Controls::TakeLetter(char letter) {
  Control* found = FindLetter(letter);
  if (!found) return false;
  SetFocus(found);
  if (IsButton(*found)) found->Take({.kind = ui::Event::kText, .text = " "});
  return true;
}

// A changed field reports first, and the key waits behind its value. Should the program then have given
// the focus to another control, because of a wrong entry say, the key has done its work.
void Controls::MoveFocus(bool back) {
  if (ReportChange(back ? SpecialKey(kShift, kKeyTab) : "\t")) {
    left_ = focused_;
    tabWaits_ = true;
    return;
  }
  if (std::exchange(tabWaits_, false) && focused_ != left_) return;

  std::vector<Control*> stops;
  const Control* from = focused_ ? focused_ : left_;
  size_t at = std::string::npos;
  ForEach([&](Control& control) {
    const bool isRadio = control.kind.number == kRadioButton;
    const auto same = std::find_if(stops.begin(), stops.end(), [&](const Control* c) {
      return isRadio && c->number == control.number;
    });
    if (&control == from) at = static_cast<size_t>(same - stops.begin());
    if (!control.CanHaveFocus() || !control.IsShown()) return true;
    if (same == stops.end()) {
      stops.push_back(&control);
    } else if (static_cast<Button&>(control).state() == 1) {
      *same = &control;  // the one that is on stands for its group
    }
    return true;
  });
  if (stops.empty()) return;
  const size_t count = stops.size();
  const bool isThere = at < count && (stops[at] == from || stops[at]->number == from->number);
  if (at == std::string::npos) {
    at = back ? count - 1 : 0;
  } else if (back) {
    at = (at + count - 1) % count;
  } else {
    at = (at + isThere) % count;
  }
  SetFocus(stops[at]);
}

}  // namespace vlt::gui
