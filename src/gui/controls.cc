/*
 * Keeps the controls of a window in a list that lives with the window and the global ones in a
 * list of its own, and brings statements, focus and events to them. A statement comes as a
 * request: with a client it is passed on, otherwise the control is found by its number and does
 * the work, or is made if the verb is None. Events enter through Take, which finds the control
 * that owns the source and turns keys, clicks and drops into focus changes and queued values.
 * Focus, links and waiting redraws hold plain pointers to controls, which Forget clears.
 */
#include "gui/controls.h"

#include <algorithm>

#include "channels/named_pictures.h"
#include "gui/kinds/button.h"
#include "gui/kinds/item_control.h"
#include "gui/kinds/kinds.h"
#include "gui/kinds/scroll_bar.h"
#include "gui/remote_controls.h"
#include "host/terminal/forms.h"
#include "host/terminal/input_ring.h"
#include "host/terminal/mnemonics.h"
#include "host/terminal/screen.h"
#include "host/terminal/ui_keys.h"
#include "platform/signals.h"

namespace vlt::gui {
namespace {

// Queue turns the first into an interrupt instead of putting it into the ring. SetFocus queues the
// second in windows that have the kWindowF switch.
constexpr int kBreakKey = -1001, kFocusHasMoved = -1104;

// Goes with its window.
struct WindowControls : WindowAddition {
  // In the order of Add, which is also the order in which numbers are looked up and Tab moves on.
  Controls::List all;
};

// True for check boxes and radio buttons too, not just for kButton. Callers cast to Button on the
// strength of it.
bool IsButton(const Control& control) {
  return control.kind.makeButton != nullptr;
}

}  // namespace

// Without forms there are no events to hook up, but statements still work, so the other methods
// test forms() before they use it.
Controls::Controls(Terminal& terminal) : terminal_(terminal) {
  if (!terminal.forms()) return;
  terminal.forms()->onEvent = [this](const ui::Event& event) { return Take(event); };
  terminal.forms()->onFocus = [this] { return TakeFocus(); };
  terminal.forms()->onCellSize = [this] {
    ForAll([](Control& control) { control.Place(), control.ShowLook(); });
  };
}

// The callbacks hold this object, so they are taken away before the controls go.
Controls::~Controls() {
  if (Forms* forms = terminal_.forms()) {
    forms->onEvent = nullptr, forms->onFocus = nullptr, forms->onCellSize = nullptr;
  }
  // The lists of the windows are not members and would not go with this object. They are emptied
  // here, while the members that their controls refer to still exist.
  global_.clear();
  for (const auto& window : terminal_.screen().windows()) ListOf(*window).clear();
}

// Made at the first use and owned by the terminal. The cast relies on nothing else being put in
// that place.
Controls& Controls::Of(Terminal& terminal) {
  std::unique_ptr<TerminalAddition>& own = terminal.addition();
  if (!own) own = std::make_unique<Controls>(terminal);
  return static_cast<Controls&>(*own);
}

// Without forms a point is as large as a cell, so callers can divide by it.
Size Controls::cell() const {
  return terminal_.forms() ? terminal_.forms()->cell() : Size{1, 1};
}

Controls::List& Controls::ListOf(TextWindow& window) {
  return window.Addition<WindowControls>().all;
}

// Visits windows out of reach too, unlike ForEach. The visitor must not add or remove controls,
// because the lists are being walked.
void Controls::ForAll(const std::function<void(Control&)>& visit) {
  for (const auto& window : terminal_.screen().windows())
    for (const auto& control : ListOf(*window)) visit(*control);
  for (const auto& control : global_) visit(*control);
}

bool Controls::IsGlobal(const Control& control) const {
  return std::ranges::any_of(global_, [&](const auto& c) { return c.get() == &control; });
}

// A global control has a window too, so it must be recognised before its window is compared with
// those in reach.
bool Controls::IsUsable(const Control& control) const {
  if (IsGlobal(control)) return true;
  const std::vector<TextWindow*> reach = Reach();
  return std::find(reach.begin(), reach.end(), control.window) != reach.end();
}

// Those of a window below can be used too, where it shares its controls with the current one.
Control* Controls::FindShown(ui::Id view) {
  // Stays null if the owner of the view is in a window out of reach, and Take then treats the
  // event as one beside the controls.
  Control* found = nullptr;
  ForAll([&](Control& control) {
    if (control.Owns(view) && IsUsable(control)) found = &control;
  });
  return found;
}

// The current window, and those below that it or they have joined.
std::vector<TextWindow*> Controls::Reach() const {
  // From the top down: windows of another group are skipped, and the first one that is not joined
  // is the last to be taken. With A, B and C in one group, C on top and both B and C joined, the
  // result is C, B, A; if B is not joined it is C, B.
  std::vector<TextWindow*> reach;
  const auto& windows = terminal_.screen().windows();
  const int group = windows.back()->group;
  for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
    if ((*window)->group != group) continue;
    reach.push_back(window->get());
    if (!(*window)->IsJoined()) break;
  }
  return reach;
}

void Controls::ShowReach() {
  const std::vector<TextWindow*> reach = Reach();
  for (const auto& window : terminal_.screen().windows()) {
    const bool within = std::find(reach.begin(), reach.end(), window.get()) != reach.end();
    for (const auto& control : ListOf(*window)) control->SetWithinReach(within);
  }
}

// Begins with the current window, goes down through those in reach and ends with the global
// controls. A visitor that returns false ends the whole walk, not just the list it is in.
void Controls::ForEach(const std::function<bool(Control&)>& visit) {
  for (TextWindow* window : Reach())
    for (const auto& control : ListOf(*window))
      if (!visit(*control)) return;
  for (const auto& control : global_)
    if (!visit(*control)) return;
}

// The first match wins, so a control of the current window hides one with the same number further
// down or among the global ones. 0 stands for no control.
Control* Controls::Find(int number) {
  Control* found = nullptr;
  if (number == 0) return found;
  ForEach([&](Control& control) {
    if (control.number == number) found = &control;
    return !found;
  });
  return found;
}

Control& Controls::Need(int number) {
  Control* control = Find(number);
  if (!control) Fail(Error::NoObject);
  return *control;
}

Picture Controls::NeedPicture(std::string_view name) {
  return vlt::FindPicture(*interpreter, name,
                          {.scale = terminal_.forms() ? terminal_.forms()->scale() : 1});
}

// An error from the search becomes an empty result, for callers that can do without the picture.
std::optional<Picture> Controls::FindPicture(std::string_view name) {
  Picture picture;
  if (Protected(*interpreter, [&] { picture = NeedPicture(name); })) return std::nullopt;
  return picture;
}

// A control whose number is lower by 3000 comes first: for 3005 that is 5. Failing that, the place
// to the left decides.
Control* Controls::LeftOf(const Control& control) {
  constexpr int kApart = 3000, kStep = 200;
  if (Control* named = Find(control.number - kApart)) return named;
  const int line = control.area.line + 50;
  Control* found = nullptr;
  for (int column = control.area.column - kStep; column > 0 && !found; column -= kStep) {
    ForEach([&](Control& other) {
      const Area& area = other.area;
      const bool isThere = column >= area.column && column < area.column + area.width &&
                           line >= area.line && line < area.line + area.height;
      // A hidden neighbour counts only for a control that is hidden itself.
      if (isThere && &other != &control && (!other.IsHidden() || control.IsHidden()))
        found = &other;
      return !found;
    });
  }
  return found;
}

// --- Statements ---

// A radio button is told by its member too, but to READ the one that is on stands for all.
Control* Controls::FindButton(ButtonRequest& request) {
  // To read a radio group the walk goes on to its end: the first member is kept until one with
  // state 1 replaces it, so a group with none on still gives a control. In the other cases the
  // first match ends it.
  Control* found = nullptr;
  const bool isRadio = request.kind == kRadioButton;
  const bool reads = request.verb == Token::Read;
  ForEach([&](Control& control) {
    if (control.number != request.number) return true;
    if (control.kind.number != request.kind) Fail(Error::ValueKind);
    // Another member under the same number is no match, which lets a new radio button join a group
    // that exists.
    if (isRadio && !reads && control.member != request.member) return true;
    if (!found || static_cast<Button&>(control).state() == 1) found = &control;
    return isRadio && reads;
  });
  return found;
}

// The view is made before the control enters a list, so a walk through the lists does not meet one
// without it.
void Controls::Add(std::unique_ptr<Control> control, bool isGlobal) {
  control->MakeView();
  (isGlobal ? global_ : ListOf(*control->window)).push_back(std::move(control));
}

void Controls::Do(ButtonRequest& request) {
  if (client) return client->Do(request);
  Control* found = FindButton(request);
  if (request.verb == Token::None) {
    // The same error tells of a number that is taken when a control is made, and of one that is
    // missing for the other verbs.
    if (found) Fail(Error::NoObject);
    const ControlKind& kind = KindOf(request.kind);
    return Add(kind.makeButton(*this, kind, request), request.isGlobal);
  }
  if (!found) Fail(Error::NoObject);
  static_cast<Button*>(found)->Do(request);
}

void Controls::Do(ListRequest& request) {
  if (client) return client->Do(request);
  Control* found = Find(request.number);
  if (request.verb == Token::None) {
    if (found) Fail(Error::NoObject);
    if (request.kind == kListBox) {  // option letters make other kinds of it
      // The test for 'e' comes second and wins: the options "re" make a tree view.
      if (request.options.find_first_of("rl") != std::string::npos) request.kind = kListView;
      if (request.options.find('e') != std::string::npos) request.kind = kTreeView;
    }
    const ControlKind& kind = KindOf(request.kind);
    return Add(kind.makeList(*this, kind, request), request.options.find('G') != std::string::npos);
  }
  // Number 0 names no control here but the current window, whose title is the answer.
  if (request.verb == Token::Read && request.number == 0) {
    request.found = terminal_.screen().window().title;
    return;
  }
  if (!found) Fail(Error::NoObject);
  // The number may belong to a control of another sort. Kinds that makeList does not make must
  // stop here, before the cast.
  if (!found->kind.makeList) Fail(Error::NotAllowed);
  static_cast<ListControl*>(found)->Do(request);
}

void Controls::Do(ScrollBarRequest& request) {
  if (client) return client->Do(request);
  Control* found = Find(request.number);
  // Comes before the verb is looked at, so a number taken by another kind gives this error even
  // when a new bar is to be made.
  if (found && !found->kind.makeBar) Fail(Error::ValueKind);
  if (request.verb == Token::None) {
    if (found) Fail(Error::NoObject);
    const ControlKind& kind = KindOf(request.kind);
    return Add(kind.makeBar(*this, kind, request), request.options.find('G') != std::string::npos);
  }
  if (!found) Fail(Error::NoObject);
  static_cast<ScrollBar*>(found)->Do(request);
}

void Controls::Do(const LinkRequest& request) {
  if (client) return client->Do(request);
  Control &from = Need(request.from), &to = Need(request.to);
  auto link = std::find_if(links_.begin(), links_.end(),
                           [&](const Link& l) { return l.from == &from && l.to == &to; });
  if (request.verb == Token::Return) {
    // A pair has one link at most: a second definition changes the value and leaves a disabled
    // link disabled. New ones go to the front, where TakeDrop finds them first.
    if (link == links_.end()) link = links_.insert(links_.begin(), {&from, &to, 0});
    link->value = request.value;
    if (from.view()) from.AllowDrag();
    return;
  }
  if (link == links_.end()) Fail(Error::NoObject);
  if (request.verb == Token::Remove) {
    links_.erase(link);
  } else {
    // Whatever is neither Return, Remove nor Disable enables the link again.
    link->isDisabled = request.verb == Token::Disable;
  }
}

// Numbers that are not found are passed over without an error. For radio buttons member 0 means
// the whole group, so the walk goes on after a match; for other kinds it ends there.
void Controls::Do(Token verb, const std::vector<ListedControl>& list) {
  if (client) return client->Do(verb, list);
  for (const ListedControl& listed : list) {
    if (listed.number == 0) continue;
    ForEach([&](Control& control) {
      const bool isRadio = control.kind.number == kRadioButton;
      if (control.number != listed.number) return true;
      if (isRadio && listed.member && listed.member != control.member) return true;
      if (verb == Token::Show || verb == Token::Hide) {
        control.Hide(verb == Token::Hide);
      } else {
        control.Disable(verb == Token::Disable);
      }
      return isRadio;
    });
  }
}

void Controls::Renumber(int from, int to) {
  if (client) return client->Renumber(from, to);
  if (!Find(from) || Find(to)) Fail(Error::NoObject);
  if (from > kHighestNumber || to > kHighestNumber) Fail(Error::NotAllowed);  // widgets keep theirs
  // A radio group moves as a whole. Links and the kept focus hold pointers, not numbers, and so
  // stay valid.
  ForEach([&](Control& control) {
    if (control.number != from) return true;
    control.number = to;
    return control.kind.number == kRadioButton;
  });
}

// The focus is dropped first, without the reports of SetFocus, because the control is about to go.
// Erasing it from its list destroys it, so the reference must not be used after that.
void Controls::Remove(Control& control) {
  if (&control == focused_) DropFocus();
  for (List* list : {&ListOf(*control.window), &global_})
    if (std::erase_if(*list, [&](const auto& c) { return c.get() == &control; })) return;
}

// Clears the pointers to a control that are kept here. A new member that holds such a pointer has
// to be added, or it would outlive the control.
void Controls::Forget(Control& control) {
  if (focused_ == &control) focused_ = nullptr;
  if (left_ == &control) left_ = nullptr;
  if (usedLast == &control) usedLast = nullptr;
  std::erase(stale_, &control);
  std::erase_if(kept_, [&](const auto& kept) { return kept.second == &control; });
  std::erase_if(links_,
                [&](const Link& link) { return link.from == &control || link.to == &control; });
}

// Global controls stay, even those made in this window, since they are in the other list.
void Controls::Cleared(TextWindow& window) {
  if (focused_ && focused_->window == &window) DropFocus();
  ListOf(window).clear();
}

// A control is noted once, however often it changes before the next ShowChanges.
void Controls::ShowLater(Control& control) {
  if (std::find(stale_.begin(), stale_.end(), &control) == stale_.end()) stale_.push_back(&control);
}

// The focus follows the windows first, then the reach is shown, then the changed controls,
// including those that the first two steps have marked. The list is taken out before the walk, so
// what is marked during it waits for the next call.
void Controls::ShowChanges() {
  FollowWindows();
  ShowReach();
  for (Control* control : std::exchange(stale_, {})) control->ShowChanges();
}

// The keys in heard_ are gone from the input. Left there, they would make TellFirst take a later
// press of the same key for one already told.
void Controls::InputCleared() {
  heard_.clear();
  ForAll([](Control& control) { control.ForgetEvents(); });
}

// --- The focus ---

int Controls::FocusedNumber() {
  if (client) return client->Focused();
  return focused_ ? focused_->number : 0;
}

void Controls::Focus(int number, bool again) {
  if (client) return client->Focus(number, again);
  if (number == 0) return SetFocus(nullptr);
  Control* target = nullptr;
  // For a radio group the lowest member gets the focus, wherever it stands in the list.
  ForEach([&](Control& control) {
    if (control.number != number) return true;
    if (!target || control.member < target->member) target = &control;
    return control.kind.number == kRadioButton;
  });
  if (!target) Fail(Error::NoObject);
  if (!target->CanHaveFocus()) Fail(Error::NotAllowed);
  SetFocus(target);
  // SetFocus does nothing for a control that has the focus already, hence Retry. It also refuses
  // one that is not shown, hence the comparison.
  if (again && focused_ == target) target->Retry();
}

// A window that opens above others takes the keyboard, and gives it back to the control that had it.
void Controls::FollowWindows() {
  const int current = terminal_.screen().window().number;
  if (std::exchange(currentWindow_, current) == current) return;
  // Must come before SetFocus, which clears focused_. If control 5 of window 1 has the focus and
  // window 2 opens, 5 is kept under 1 and loses the focus; when window 2 closes, the entry for 1
  // gives it back. If window 2 has joined window 1, 5 just keeps it.
  if (focused_) kept_[focused_->window->number] = focused_;
  if (focused_ && !IsUsable(*focused_)) SetFocus(nullptr);
  const auto kept = kept_.find(current);
  if (kept == kept_.end()) return;
  Control* control = kept->second;
  kept_.erase(kept);
  if (!focused_ && control->CanHaveFocus()) SetFocus(control);
}

void Controls::SetFocus(Control* control, bool byMouse) {
  // A control that is not shown leaves the focus where it is.
  if (control == focused_ || (control && !control->IsShown())) return;
  // Changed before the old control is told, so whatever its report sets off sees the new focus.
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
  // A value still owed for a mouse press belongs to the control that was left, and is dropped.
  owedValue_ = 0;
  const std::string_view message = control ? std::string_view(control->message) : "";
  // An empty message is shown too if the control before had one, to wipe it out.
  if (terminal_.forms() && !(message.empty() && (!before || before->message.empty())))
    terminal_.forms()->ShowMessage(message);
  if (!control) {
    if (terminal_.forms()) terminal_.forms()->FocusText(terminal_.screen().window());
    return;
  }
  if (control->view()) control->TakeKeyboard();
  lastGained = control->number;
  control->FocusGained(byMouse);
  if (terminal_.screen().window().switches & kWindowF) Queue(kFocusHasMoved);
  // Radio buttons are one stop: the first one's value stands for the group.
  if (before && before->number == control->number) return;
  const int value = Need(control->number).focusValue;
  // With the mouse the value waits for the release of the button, where Take queues it.
  if (byMouse) {
    owedValue_ = value;
  } else if (value) {
    Queue(value);
  }
}

// For controls that are going away: unlike SetFocus it calls nothing on the old one and reports
// nothing.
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

// For values that need no repetition while the program has not read the first.
void Controls::QueueOnce(int value) {
  if (!terminal_.ring().HasControlEvent(value)) Queue(value);
}

// --- What people do ---

bool Controls::IsPrograms(const ui::Event& event) {
  const std::string key = KeyBytes(event.code, event.modifiers);
  // A definition of the window hides that of the terminal even if it does not end the input.
  const KeyDefinition* definition = terminal_.screen().window().keys.Find(key);
  if (!definition) definition = terminal_.keys().Find(key);
  return definition && definition->EndsInput();
}

static bool IsTab(std::string_view key) {
  return key == "\t" || key == SpecialKey(kShift, kKeyTab);
}

// A changed field is told before the key that ends the work in it.
bool Controls::ReportChange(std::string_view key) {
  // False leaves the key to the caller. True means that the key is in the ring, behind what the
  // control has reported.
  if (!focused_ || !focused_->IsChanged()) return false;
  focused_->ReportChange();
  terminal_.ring().Put(key);
  return true;
}

// A key of the program leads out of the control: what is typed next is meant for whatever asks for it. A Tab
// that the program has defined moves nothing. Escape closes a list first.
bool Controls::LeaveBy(std::string_view key) {
  if (key == "\x1b" && focused_ && focused_->Close()) return true;
  // With an empty ring none of the noted keys can still be waiting for the program.
  if (terminal_.ring().IsEmpty()) heard_.clear();
  heard_.emplace_back(key);
  if (IsTab(key)) return ReportChange(key);
  // If leaving the control has put something into the ring, the key must line up behind it and
  // counts as used. If not, false lets it go its usual way.
  const size_t before = terminal_.ring().Waiting().size();
  SetFocus(nullptr);
  if (terminal_.ring().Waiting().size() == before) return false;
  terminal_.ring().Put(key);
  return true;
}

// Where it was pressed in a control of a window it has been told already, and the program may have given the
// focus to another one since.
bool Controls::TellFirst(std::string_view key) {
  // Keys are read in the order they were pressed, so those noted before this one are done with as
  // well: with a, b, c noted, b leaves c.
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
  // A signal without an owner is used up here.
  return true;
}

bool Controls::Take(const ui::Event& event) {
  if (event.kind == ui::Event::kSignalled) return TakeSignal(event);
  // Moves and releases do not count, nor do signals, which have left above.
  if (event.kind != ui::Event::kMove && event.kind != ui::Event::kRelease) ++actions;
  if (event.kind == ui::Event::kRecoloured) ForEach([&](Control& c) { return ShowLater(c), true; });
  Control* control = FindShown(event.source);
  // Only the number is noted; false lets the wish for help go on.
  if (event.kind == ui::Event::kHelpWished) {
    lastHelped = control ? control->number : 0;
    return false;
  }
  if (control) control->Note(event);
  // With '+E' Enter moves on from boxes too, which have no other use for it.
  if (control && control->kind.makeButton && control->kind.number != kButton &&
      event.kind == ui::Event::kKey && event.code == ui::kKeyEnter &&
      control->window->switches & kWindowE) {
    // The copy passes through Take again as a Tab, so a Tab that the program has defined works for
    // it too. It is no longer Enter, so this happens once.
    ui::Event tab = event;
    tab.code = ui::kKeyTab;
    return Take(tab);
  }
  if (event.kind == ui::Event::kKey) {
    // Keys of the program come before Alt letters, Tab and the control itself. The control hears
    // of it while it still has the focus.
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
  // Paid once, and the release still goes on to the control below.
  if (event.kind == ui::Event::kRelease && owedValue_) Queue(std::exchange(owedValue_, 0));
  if (event.kind == ui::Event::kDropped) {
    TakeDrop(*control, event);
    return true;
  }
  if (event.kind == ui::Event::kPress && event.code == ui::kRightButton && !control->IsIcon()) {
    // The entry is reported first, so that its value comes before that of the menu.
    if (control->IsChanged()) control->ReportChange();
    rightClicked = control->number;
    const Box place = control->PlaceInPoints();
    const Rectangle& window = terminal_.screen().window().place;
    MouseState& mouse = terminal_.ring().mouse;
    // Points become cells of the screen: with cells 8 wide, a control at 80 and a click at 16
    // within it, the column is that of the window plus 96 / 8 = 12.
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
  // The first enabled link that fits decides, and without one the drop has no effect. Items count
  // from 1 for droppedOn, so code 0 becomes 1; it is set before Dropped is called.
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
  // If no control can take the focus the Tab is not used, and the caller may do something else
  // with it.
  bool any = false;
  ForEach([&](Control& control) { return !(any = control.CanHaveFocus() && control.IsShown()); });
  if (any) MoveFocus(back);
  return any;
}

Control* Controls::FindLetter(char letter) {
  Control* found = nullptr;
  ForEach([&](Control& control) {
    // The letter is turned into upper case but the key is not, so keys must be stored in upper
    // case. 0 means that a control has none.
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
  // A button is also pressed, as if a blank had been typed in it.
  if (IsButton(*found)) found->Take({.kind = ui::Event::kText, .text = " "});
  return true;
}

// A changed field reports first, and the key waits behind its value. Should the program then have given
// the focus to another control, because of a wrong entry say, the key has done its work.
void Controls::MoveFocus(bool back) {
  if (ReportChange(back ? SpecialKey(kShift, kKeyTab) : "\t")) {
    // Remembers where the Tab was pressed. When it comes back out of the ring, the test below
    // compares this with the focus of that time.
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
    // The place of the starting point among the stops, noted even if it cannot have the focus any
    // more; then it is the place where the next stop will go.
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
    // With stops 10, 20, 30 and the focus on 20, the place is 1 and the next is 2, which is 30. If
    // 20 has been disabled, the stops are 10 and 30 and place 1 is 30 already, so nothing is
    // added. The remainder leads from the last to the first.
    at = (at + isThere) % count;
  }
  SetFocus(stops[at]);
}

}  // namespace vlt::gui
