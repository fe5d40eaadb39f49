#include "controls/focus.h"

#include <algorithm>
#include <cassert>

#include "controls/controls.h"
#include "controls/kinds/button.h"
#include "controls/kinds/kinds.h"
#include "terminal/forms.h"
#include "terminal/input_ring.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/ui_keys.h"

namespace vlt::gui {
namespace {

constexpr int kFocusHasMoved = -1104;

bool IsTab(std::string_view key) {
  return key == "\t" || key == SpecialKey(kShift, kKeyTab);
}

bool SignalsOnly(const Control& control) {
  const auto* button = dynamic_cast<const Button*>(&control);
  return button && button->signalsOnly;
}

}  // namespace

void FocusKeeper::Give(Control* control, MovedBy by) {
  FollowWindows();
  const bool endsTab = by == MovedBy::kProgram && tab_ == kTabWaits;
  if (endsTab) tab_ = kTabIsDone;
  const bool isSentBack = std::exchange(isEntered_, false) && by == MovedBy::kProgram;
  if (control && control == now_ && (endsTab || isSentBack)) control->FocusGained(true);
  if (control == now_ || (control && !control->IsShown())) return;
  assert(!control || controls_.Has(*control));
  Control* before = std::exchange(now_, control);
  owedValue_ = 0;
  if (before) {
    before_ = before;
    lastLost = before->number;
    before->FocusLost();
    // A button that only signals doesn't end the input in the field.
    const bool goesOn = control && SignalsOnly(*control);
    if (before->ReportsWhenLeft() && !goesOn) before->ReportChange();
    if (before->view() && !control) before->view()->Change({.focused = ui::ViewState::kOff});
  }
  ShowMessage(before);
  if (control) {
    if (control->view()) control->focusView()->Change({.focused = ui::ViewState::kOn});
    TellGain(before, by);
  } else if (terminal_.forms()) {
    terminal_.forms()->FocusText(terminal_.screen().window());
  }
}

void FocusKeeper::ShowMessage(const Control* before) const {
  const std::string_view message = now_ ? std::string_view(now_->message) : "";
  if (terminal_.forms() && !(message.empty() && (!before || before->message.empty())))
    terminal_.forms()->ShowMessage(message);
}

void FocusKeeper::TellGain(const Control* before, MovedBy by) {
  lastGained = now_->number;
  now_->FocusGained(by == MovedBy::kProgram || by == MovedBy::kKeys);
  if (terminal_.screen().window().switches & kWindowF) controls_.Queue(kFocusHasMoved);
  // A group of radio buttons is one stop: the value of its first button is used for all.
  if (before && before->number == now_->number) return;
  // Null for a control that was renumbered to 0.
  const Control* first = controls_.Find(now_->number);
  const int value = (first ? first : now_)->focusValue;
  if (by == MovedBy::kMouse) {
    owedValue_ = value;
  } else if (value) {
    controls_.Queue(value);
  }
}

void FocusKeeper::FollowWindows() {
  const int current = terminal_.screen().window().serial;
  if (std::exchange(window_, current) == current) return;
  const bool isLeft = now_ && !controls_.IsUsable(*now_);
  std::string tab;
  // A queued Tab was pressed for the previous control, so the new window must not get it.
  if (isLeft || tab_ == kTabIsDone) {
    if (tab_ != kNoTab) tab = TakeWaitingKey();
    if (std::exchange(tab_, kNoTab) == kTabIsDone) tab.clear();
  }
  if (now_) below_[now_->window->serial] = {now_, tab};
  if (isLeft && now_->IsTypedInto()) {
    now_->Close();
    Rest();
  } else if (isLeft) {
    Give(nullptr, MovedBy::kKeys);
  }
  const auto kept = below_.find(current);
  if (kept == below_.end()) return;
  Control* const control = kept->second.control;
  tab = kept->second.tab;
  below_.erase(kept);
  if (now_ || !control->CanHaveFocus()) return;
  Give(control, MovedBy::kReturn);
  if (tab.empty()) return;
  terminal_.ring().PutBack(tab);
  tab_ = kTabWaits;
}

void FocusKeeper::Forget(const Control& control) {
  if (before_ == &control) before_ = nullptr;
  if (aside_ == &control) aside_ = nullptr;
  std::erase_if(below_, [&](const auto& kept) { return kept.second.control == &control; });
  if (now_ == &control) now_ = nullptr;
}

void FocusKeeper::Drop() {
  now_ = nullptr;
  if (terminal_.forms()) terminal_.forms()->FocusText(terminal_.screen().window());
}

void FocusKeeper::KeepReachable() {
  if (now_ && !now_->CanHaveFocus()) Give(nullptr, MovedBy::kKeys);
}

// Takes the focus away without a report, because the user hasn't left the control.
void FocusKeeper::Rest() {
  if (now_->view()) now_->focusView()->Change({.focused = ui::ViewState::kOff});
  Drop();
}

void FocusKeeper::SetAside(bool on) {
  if (on) {
    aside_ = now_;
    if (now_) Rest();
    return;
  }
  Control* const control = std::exchange(aside_, nullptr);
  if (!control || now_ || !control->CanHaveFocus() || !controls_.IsUsable(*control)) return;
  now_ = control;
  Show();
}

// Controls of windows below don't get the focus.
bool FocusKeeper::Show() {
  const bool isHere = now_ && now_->view() && now_->CanHaveFocus() && controls_.IsUsable(*now_);
  if (isHere) now_->focusView()->Change({.focused = ui::ViewState::kOn});
  return isHere;
}

// --- Queued keys ---

// Reports a changed value, and queues the key after the report.
bool FocusKeeper::ReportChange(std::string_view key) {
  if (!now_ || !now_->IsChanged()) return false;
  now_->ReportChange();
  terminal_.ring().Put(key);
  return true;
}

// The key leaves the control: keys typed later are for whatever the program reads next. A Tab that the
// program has defined doesn't move the focus. Escape first closes an open list.
bool FocusKeeper::LeaveBy(std::string_view key) {
  if (key == "\x1b" && now_ && now_->Close()) return true;
  if (terminal_.ring().IsEmpty()) heard_.clear();
  heard_.emplace_back(key);
  if (IsTab(key)) return ReportChange(key);
  const size_t before = terminal_.ring().Waiting().size();
  Give(nullptr, MovedBy::kKeys);
  if (terminal_.ring().Waiting().size() == before) return false;
  terminal_.ring().Put(key);
  return true;
}

// If the key was pressed in a control of a desktop window, LeaveBy has already handled it, and the program
// may have moved the focus since.
bool FocusKeeper::TellFirst(std::string_view key) {
  const auto heard = std::find(heard_.begin(), heard_.end(), key);
  if (heard != heard_.end()) {
    heard_.erase(heard_.begin(), heard + 1);
    return false;
  }
  const bool waits = LeaveBy(key);
  if (!waits) heard_.clear();  // the program gets the key at once
  return waits;
}

std::string FocusKeeper::TakeWaitingKey() {
  const std::string_view next = terminal_.ring().Waiting();
  const bool isTab = tab_ != kNoTab && (IsTab(next.substr(0, 1)) || IsTab(next.substr(0, 3)));
  const bool isHeard = !heard_.empty() && next.starts_with(heard_.front());
  return isTab || isHeard ? terminal_.ring().TakeEvent() : "";
}

void FocusKeeper::MoveOn(bool back) {
  FollowWindows();
  if (std::exchange(tab_, kNoTab) == kTabIsDone) return;
  if (ReportChange(back ? SpecialKey(kShift, kKeyTab) : "\t")) {
    tab_ = kTabWaits;
    return;
  }
  if (Control* next = NextStop(back)) Give(next, MovedBy::kKeys);
}

Control* FocusKeeper::NextStop(bool back) const {
  std::vector<Control*> stops;
  const Control* from = now_ ? now_ : before_;
  size_t at = std::string::npos;
  controls_.ForEach([&](Control& control) {
    const bool isRadio = control.kind.number == kRadioButton;
    const auto same = std::find_if(stops.begin(), stops.end(), [&](const Control* c) {
      return isRadio && c->number == control.number;
    });
    if (&control == from) at = static_cast<size_t>(same - stops.begin());
    if (!control.CanHaveFocus() || !control.IsShown()) return true;
    if (same == stops.end()) {
      stops.push_back(&control);
    } else if (static_cast<Button&>(control).state() == 1) {
      *same = &control;  // the button that is on represents its group
    }
    return true;
  });
  if (stops.empty()) return nullptr;
  const size_t count = stops.size();
  const bool isThere = at < count && (stops[at] == from || stops[at]->number == from->number);
  if (at == std::string::npos) return stops[back ? count - 1 : 0];
  return stops[back ? (at + count - 1) % count : (at + isThere) % count];
}

}  // namespace vlt::gui
