// Handles the user's actions in controls.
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

namespace vlt::gui {
namespace {

// Function keys have consecutive codes, so F10 is nine after F1.
constexpr int kKeyF10 = ui::kKeyF1 + 9;

}  // namespace

int Controls::FocusedNumber() {
  if (client) return client->Focused();
  // The current window may have changed since the last call; the focus has to follow before its
  // number is valid.
  focus_.FollowWindows();
  return focus_.now() ? focus_.now()->number : 0;
}

void Controls::FocusOn(int number, bool again) {
  if (client) return client->Focus(number, again);
  if (number == 0) return focus_.Give(nullptr, MovedBy::kProgram);
  Control* target = nullptr;
  // Of a radio group, the button with the lowest member that doesn't stay hidden is chosen: with
  // members 3, 1 and 2, where 1 stays hidden, it is 2. Other kinds stop at the first match.
  ForEach([&](Control& control) {
    if (control.number != number) return true;
    const bool isRadio = control.kind.number == kRadioButton;
    if (!(isRadio && control.StaysHidden()) && (!target || control.member < target->member))
      target = &control;
    return isRadio;
  });
  if (!target) FailBecause(number, " doesn't exist");
  if (!target->CanHaveFocus()) Fail(Error::NotAllowed);
  focus_.Give(target, MovedBy::kProgram);
  // Give refuses a control that isn't shown, so the focus is checked before Retry.
  if (again && focus_.now() == target) target->Retry();
}

void Controls::Queue(int value) {
  // The break value never enters the queue; it takes effect at once, ahead of values that are
  // waiting.
  if (value == kBreakKey) return terminal_.Interrupt();
  terminal_.PutEvent(value);
}

void Controls::QueueOnce(int value) {
  if (!terminal_.ring().HasControlEvent(value)) Queue(value);
}

void Controls::QueueFirst(int value) {
  if (value == kBreakKey) return terminal_.Interrupt();
  terminal_.PutEventFirst(value);
}

bool Controls::Unqueue(int value) {
  // 0 means that a control has no value, so it is never looked for.
  return value && terminal_.DropEvent(value);
}

// --- The user's actions ---

bool Controls::IsPrograms(const ui::Event& event) {
  const std::string key = KeyBytes(event.code, event.modifiers);
  const KeyDefinition* definition = terminal_.screen().window().keys.Find(key);
  // A definition of the window hides the terminal's for the same key, even if it doesn't end the
  // input.
  if (!definition) definition = terminal_.keys().Find(key);
  return definition && definition->EndsInput();
}

// Widgets may send signals while their window is behind another one.
bool Controls::TakeSignal(const ui::Event& event) {
  // FindShown would skip controls of windows out of reach, so the owner is looked up directly.
  for (const auto& window : terminal_.screen().windows())
    for (const auto& control : ListOf(*window))
      if (control->Owns(event.source)) return control->HandleEvent(event);
  return true;
}

bool Controls::HandleEvent(const ui::Event& event) {
  if (event.kind == ui::Event::kSignalled) return TakeSignal(event);
  // A click counts once, by its press.
  if (event.kind != ui::Event::kMove && event.kind != ui::Event::kRelease) ++actions;
  // The comma expression returns true, so that the visit goes on to all controls.
  if (event.kind == ui::Event::kRecoloured) ForEach([&](Control& c) { return ShowLater(c), true; });
  Control* control = FindShown(event.source);
  if (event.kind == ui::Event::kHelpWished) {
    lastHelped = control ? control->number : 0;
    return false;
  }
  const bool isKey = event.kind == ui::Event::kKey;
  const bool isTyped = event.kind == ui::Event::kText || event.kind == ui::Event::kEdited;
  if (isTyped || (isKey && event.code != ui::kKeyTab))
    focus_.NoteTyping(isKey && event.code == ui::kKeyEnter);
  // Comes before the key is handled, because that may move the focus away from this control.
  if (control) control->ObserveEvent(event);
  if (isKey) return TakeKey(control, event);
  if (!control) {
    // A click outside the controls moves the focus to the terminal only if it hits a line that is being
    // typed.
    const std::optional<Point> cell =
        event.kind == ui::Event::kPress ? terminal_.forms()->CellAt(event) : std::nullopt;
    if (cell && terminal_.IsTypedAt(cell->x, cell->y)) focus_.Give(nullptr, MovedBy::kMouse);
    return false;
  }
  if (event.kind == ui::Event::kFocus) {
    focus_.Give(control, MovedBy::kMouse);
    return true;
  }
  // When a click moves the focus, Give only notes the focus value. It is queued here, once the
  // button is up, and the control still gets the release below.
  if (event.kind == ui::Event::kRelease)
    if (const int value = focus_.TakeOwedValue()) Queue(value);
  if (event.kind == ui::Event::kDropped) {
    TakeDrop(*control, event);
    return true;
  }
  // The control itself doesn't get this press through HandleEvent; it learns of it through
  // OnContextMenu.
  if (event.kind == ui::Event::kPress && event.code == ui::kRightButton && !control->IsIcon()) {
    RequestContextMenu(*control, &event);
    return true;
  }
  const Control::Busy busy(*control);
  return control->HandleEvent(event);
}

// `control`: the control with the focus; null: the terminal itself.
bool Controls::TakeKey(Control* control, const ui::Event& key) {
  // With '+E', Enter also moves on from check boxes and radio buttons, which don't use it otherwise.
  if (control && control->kind.IsButton() && control->kind.number != kButton &&
      key.code == ui::kKeyEnter && control->window->switches & kWindowE) {
    // The copy keeps the modifiers, so Shift+Enter moves back like Shift+Tab. It can't recurse
    // again, because its code is no longer Enter.
    ui::Event tab = key;
    tab.code = ui::kKeyTab;
    return HandleEvent(tab);
  }
  const bool wishesMenu =
      key.code == ui::kKeyMenu || (key.code == kKeyF10 && key.modifiers == ui::kShift);
  // Without a menu value the key goes on to the tests below and may still be one that the program
  // has defined.
  if (wishesMenu && control && control->menuValue) {
    RequestContextMenu(*control, nullptr);
    return true;
  }
  // Keys defined by the program take precedence over Alt letters, Tab and the control's own use.
  if (IsPrograms(key)) {
    if (control && control == focus_.now()) control->LeaveByKey(key);
    return focus_.LeaveBy(KeyBytes(key.code, key.modifiers));
  }
  if (key.modifiers & ui::kAlt && key.code < ui::kKeyBackspace &&
      TakeLetter(static_cast<char>(key.code)))
    return true;
  if (!control) return false;
  if (key.code == ui::kKeyTab) {
    const bool back = (key.modifiers & ui::kShift) != 0;
    // The control may use Tab itself; the focus moves on only if it declines.
    if (!control->TakeTab(back)) focus_.MoveOn(back);
    return true;
  }
  const Control::Busy busy(*control);
  // Ctrl+C interrupts the program only if the terminal itself has the focus.
  return control->HandleEvent(key) || IsCopy(key);
}

// Reports a changed value first, including a row chosen by this click. `click`: null if a key has opened the
// menu.
void Controls::RequestContextMenu(Control& control, const ui::Event* click) {
  rightClicked = control.number;
  if (click) {
    const Box place = control.PlaceInPoints();
    const Rectangle& window = terminal_.screen().window().place;
    MouseState& mouse = terminal_.ring().mouse;
    // Converts points to cells of the terminal. With the window at column 10, the control at x 40,
    // the click at x 24 in it and cells 8 wide, the column is 10 + 64 / 8 = 18. The lower limit of
    // 1 prevents a division by zero.
    mouse.column = window.column + (place.x + click->x) / std::max(cell().width, 1);
    mouse.line = window.line + (place.y + click->y) / std::max(cell().height, 1);
    control.OnContextMenu(*click);
  }
  // Comes after OnContextMenu, which may change the chosen row, and before the menu value, so that
  // the program reads the change first.
  if (control.IsChanged()) control.ReportChange();
  if (control.menuValue) Queue(control.menuValue);
}

void Controls::TakeDrop(Control& on, const ui::Event& event) {
  if (on.IsDisabled()) return;
  for (const Link& link : links_) {
    // A drop counts only if an enabled link leads from the control where the drag began to this
    // one.
    if (link.to != &on || !link.from->Owns(event.other) || link.isDisabled) continue;
    // Items count from 1 here: code 0 becomes 1. It is set before Dropped is called, so the
    // control can already use it there.
    if (auto* items = dynamic_cast<ItemControl*>(&on)) items->droppedOn = event.code + 1;
    on.Dropped({event.x, event.y});
    if (link.value) Queue(link.value);
    return;
  }
}

bool Controls::TakeSpareKey(std::string_view key) {
  if (const std::optional<char> letter = AltLetterOf(key)) return TakeLetter(*letter);
  const bool back = key == SpecialKey(kShift, kKeyTab);
  if (key != "\t" && !back) return false;
  bool any = false;
  // Stops at the first control that could take the focus. If there is none, the key is returned as
  // not used.
  ForEach([&](Control& control) { return !(any = control.CanHaveFocus() && control.IsShown()); });
  if (any) focus_.MoveOn(back);
  return any;
}

bool Controls::TakeLetter(char letter) {
  Control* found = nullptr;
  ForEach([&](Control& control) {
    // The typed letter is converted to upper case, so control keys have to be stored that way.
    // Controls without a key are skipped first.
    if (control.key && control.key == MapByte(letter, kUpperCase) && control.CanHaveFocus())
      found = &control;
    return !found;
  });
  if (!found) return false;
  // The entry in the old control is finished while that control still has the focus.
  FinishEntry();
  focus_.Give(found, MovedBy::kKeys);
  // The space makes the letter act like pressing the button, not just moving to it. It goes
  // straight to the control, so it isn't counted as another action.
  if (found->kind.IsButton()) found->HandleEvent({.kind = ui::Event::kText, .text = " "});
  return true;
}

}  // namespace vlt::gui
