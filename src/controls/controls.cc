/*
 * Keeps the controls that a program creates in its text windows and carries out the statements
 * that make, find, change, link and remove them. Lists attached to the windows own the controls,
 * while the focus, the drag links and the queue of stale controls refer to them by bare pointers.
 * Each overload of Do hands its request to the client if there is one; otherwise it looks up the
 * number and creates a control or passes the request on. Lookups by number cover the reachable
 * windows and then the global controls, whereas ForAll covers all windows. ShowLater collects
 * changed controls until ShowChanges runs.
 */
#include "controls/controls.h"

#include <algorithm>

#include "channels/named_pictures.h"
#include "controls/kinds/button.h"
#include "controls/kinds/chart/chart_control.h"
#include "controls/kinds/item_control.h"
#include "controls/kinds/kinds.h"
#include "controls/remote_controls.h"
#include "controls/statements.h"
#include "terminal/forms.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"

namespace vlt::gui {
namespace {

// Destroyed with their window, including the global controls.
struct WindowControls : WindowAddition {
  // Add puts a control into one of these lists, which then owns it.
  Controls::List all, global;
};

}  // namespace

Controls::Controls(Terminal& terminal) : terminal_(terminal), focus_(*this, terminal) {
  // Without forms nothing is displayed, so there are no events to receive.
  if (!terminal.forms()) return;
  terminal.forms()->onEvent = [this](const ui::Event& event) { return HandleEvent(event); };
  terminal.forms()->onFocus = [this] { return focus_.Show(); };
  terminal.forms()->stopsProgram = [this](ui::Id view) {
    const Control* control = FindShown(view);
    return control && control->number == kBreakKey;
  };
  terminal.forms()->onCellSize = [this] {
    ForAll([](Control& control) { control.CellsChanged(); });
  };
}

Controls::~Controls() {
  // The callbacks hold a pointer to this object, so they must be gone before it is.
  if (Forms* forms = terminal_.forms()) {
    forms->onEvent = nullptr, forms->onFocus = nullptr, forms->onCellSize = nullptr;
    forms->stopsProgram = nullptr;
  }
  // The lists belong to the windows and wouldn't be emptied with this object. The controls must go
  // while the focus keeper and the links still exist.
  for (const auto& window : terminal_.screen().windows())
    GlobalOf(*window).clear(), ListOf(*window).clear();
}

Controls& Controls::Of(Terminal& terminal) {
  std::unique_ptr<TerminalAddition>& own = terminal.addition();
  // The first call for a terminal creates the object and later calls return the same one. The cast
  // relies on nothing else being stored as the terminal's addition.
  if (!own) own = std::make_unique<Controls>(terminal);
  return static_cast<Controls&>(*own);
}

Size Controls::cell() const {
  return terminal_.forms() ? terminal_.forms()->cell() : Size{1, 1};
}

Controls::List& Controls::ListOf(TextWindow& window) {
  return window.Addition<WindowControls>().all;
}
Controls::List& Controls::GlobalOf(TextWindow& window) {
  return window.Addition<WindowControls>().global;
}

void Controls::ForAll(const std::function<void(Control&)>& visit) {
  // The callback must not add or remove controls, because that would invalidate the iterators of
  // these loops.
  for (const auto& window : terminal_.screen().windows())
    for (const auto& control : ListOf(*window)) visit(*control);
  for (const auto& window : terminal_.screen().windows())
    for (const auto& control : GlobalOf(*window)) visit(*control);
}

bool Controls::IsGlobal(const Control& control) {
  // Compares addresses, because a global control may share its number with one of the window. A
  // control that Add hasn't stored yet doesn't count as global.
  const List& global = GlobalOf(*control.window);
  return std::ranges::any_of(global, [&](const auto& c) { return c.get() == &control; });
}

bool Controls::IsUsable(const Control& control) const {
  if (IsGlobal(control)) return true;
  const std::vector<TextWindow*> reach = Reach();
  return std::find(reach.begin(), reach.end(), control.window) != reach.end();
}

// Also finds controls of a window below that shares its controls with the current one.
Control* Controls::FindShown(ui::Id view) {
  Control* found = nullptr;
  ForAll([&](Control& control) {
    if (control.Owns(view) && IsUsable(control)) found = &control;
  });
  return found;
}

// Returns the current window, and the windows below that it has joined, directly or indirectly.
std::vector<TextWindow*> Controls::Reach() const {
  std::vector<TextWindow*> reach;
  const auto& windows = terminal_.screen().windows();
  const int group = windows.back()->group;
  // Goes from the top window down, skipping windows of other groups. A window that isn't joined is
  // still included but ends the search: with A at the bottom, then B, then C on top, all in one
  // group, and only C joined, the result is C, B.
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
    // Only the windows' own controls are told, since global ones are usable from everywhere.
    for (const auto& control : ListOf(*window)) control->SetWithinReach(within);
  }
}

void Controls::ForEach(const std::function<bool(Control&)>& visit) {
  // The order decides which control wins when numbers repeat: current window first, global
  // controls last. As in ForAll, the callback must not add or remove controls.
  for (TextWindow* window : Reach())
    for (const auto& control : ListOf(*window))
      if (!visit(*control)) return;
  for (const auto& window : terminal_.screen().windows())
    for (const auto& control : GlobalOf(*window))
      if (!visit(*control)) return;
}

Control* Controls::Find(int number) {
  Control* found = nullptr;
  // Controls can be renumbered to 0, and must not be found by it afterwards.
  if (number == 0) return found;
  ForEach([&](Control& control) {
    if (control.number == number) found = &control;
    return !found;
  });
  return found;
}

void Controls::FailBecause(int number, const char* fault) const {
  // The advice adds the number to the message; without an interpreter only the plain error is
  // raised.
  if (interpreter)  // set by the first statement
    Advise(*interpreter, Error::NoObject, "Control " + std::to_string(number) + fault);
  Fail(Error::NoObject);
}

Control& Controls::Need(int number) {
  Control* control = Find(number);
  // FailBecause doesn't return, so the pointer below is never null.
  if (!control) FailBecause(number, " doesn't exist");
  return *control;
}

Picture Controls::NeedPicture(std::string_view name) {
  // The qualifier is needed because the member FindPicture hides the function of the namespace.
  // The interpreter must have been set by now.
  return vlt::FindPicture(*interpreter, name,
                          {.scale = terminal_.forms() ? terminal_.forms()->scale() : 1});
}

std::optional<Picture> Controls::FindPicture(std::string_view name) {
  Picture picture;
  if (CatchError(*interpreter, [&] { picture = NeedPicture(name); })) return std::nullopt;
  return picture;
}

Control* Controls::LeftOf(const Control& control) {
  constexpr int kApart = 3000, kStep = 200;
  // For number 3000 this looks up 0, which finds nothing, so the search by position follows.
  if (Control* named = Find(control.number - kApart)) return named;
  const int line = control.area.line + 50;
  Control* found = nullptr;
  // Probes points to the left in steps of 200. From column 1000 it tries 800, 600, 400 and 200; a
  // control at column 300 with width 300 covers 300 to 599 and is hit at 400.
  for (int column = control.area.column - kStep; column > 0 && !found; column -= kStep) {
    ForEach([&](Control& other) {
      const Area& area = other.area;
      const bool isThere = column >= area.column && column < area.column + area.width &&
                           line >= area.line && line < area.line + area.height;
      // A hidden control counts only if the one being placed is hidden too.
      if (isThere && &other != &control && (!other.IsHidden() || control.IsHidden()))
        found = &other;
      return !found;
    });
  }
  return found;
}

// --- Statements ---

// A window may have a button with the same number as a global one.
Control* Controls::FindButton(const ButtonRequest& request) {
  // Looks in the requested scope first. A new button stops there, so one in the other scope
  // doesn't block its number; other statements fall back to the other scope.
  Control* found = FindButton(request, request.isGlobal);
  const bool isNew = request.verb == Token::None;
  return found || isNew ? found : FindButton(request, !request.isGlobal);
}

// Radio buttons are also identified by their member. READ finds the one that is on, which represents the
// group.
Control* Controls::FindButton(const ButtonRequest& request, bool isGlobal) {
  Control* found = nullptr;
  const bool isRadio = request.kind == kRadioButton;
  const bool reads = request.verb == Token::Read;
  ForEach([&](Control& control) {
    if (control.number != request.number || IsGlobal(control) != isGlobal) return true;
    // The operation does nothing but fail, so that NameOtherKind can add the kind of the control
    // to the error. This also makes the cast to Button below valid.
    if (control.kind.number != request.kind)
      NameOtherKind(control, KindOf(request.kind), [] { Fail(Error::ValueKind); });
    if (isRadio && !reads && control.member != request.member) return true;
    // When reading a radio group, the first button is taken provisionally and replaced by one that
    // is on. If none is on, the first one stands for the group.
    if (!found || static_cast<Button&>(control).state() == 1) found = &control;
    return isRadio && reads;
  });
  return found;
}

void Controls::Add(std::unique_ptr<Control> control, bool isGlobal) {
  // The view is made before the control is listed. If that throws, the control is destroyed and no
  // list has seen it.
  control->MakeView();
  List& list = isGlobal ? GlobalOf(*control->window) : ListOf(*control->window);
  list.push_back(std::move(control));
}

// Runs a statement for a control. If it fails because it is meant for another kind, the error names the control's kind.
template <class Operation>
void Controls::NameOtherKind(const Control& control, const ControlKind& wanted,
                             Operation operation) const {
  try {
    operation();
  } catch (const ValueError& failed) {
    const bool isForKind = failed.error == Error::ValueKind || failed.error == Error::NotAllowed;
    const int kind = control.kind.number;
    // A statement for a list box also fits list views and tree views, because option letters turn
    // a list box into these when it is created, while later statements still name the list box.
    const bool isMeant = kind == wanted.number ||
                         (wanted.number == kListBox && (kind == kListView || kind == kTreeView));
    if (isForKind && interpreter && !isMeant)
      Advise(
          *interpreter, failed.error,
          "Control " + std::to_string(control.number) + " is a " + std::string(control.kind.name));
    throw;
  }
}

// Creates a control, or passes the request to an existing one.
template <class Request>
void Controls::MakeOrDo(Control* found, Request& request, bool isGlobal) {
  const bool isNew = request.verb == Token::None;
  if (isNew && found) FailBecause(request.number, " already exists");
  // If the number exists although nothing was found, it is a radio group without the requested
  // member, hence the other message.
  if (!isNew && !found)
    FailBecause(
        request.number,
        Find(request.number)
            ? " is a group and has no such button: write :1 after the number for its first one"
            : " doesn't exist");
  const ControlKind& kind = KindOf(request.kind);
  if (!isNew) return NameOtherKind(*found, kind, [&] { found->Do(request); });
  // The kind must be one that this type of request can create; otherwise std::get throws.
  Add(std::get<Maker<Request>>(kind.make)(*this, kind, request), isGlobal);
}

void Controls::Do(ButtonRequest& request) {
  if (client) return client->Do(request);
  MakeOrDo(FindButton(request), request, request.isGlobal);
}

void Controls::Do(ListRequest& request) {
  if (client) return client->Do(request);
  // Option letters create other kinds.
  if (request.verb == Token::None && request.kind == kListBox) {
    // The later test wins: options "re" first select a list view and then a tree view.
    if (request.options.find_first_of("rl") != std::string::npos) request.kind = kListView;
    if (request.options.find('e') != std::string::npos) request.kind = kTreeView;
  }
  // Number 0 stands for the window itself here. It must be handled before the lookup, which finds
  // nothing for 0.
  if (request.verb == Token::Read && request.number == 0) {
    request.found = terminal_.screen().window().title;
    return;
  }
  MakeOrDo(Find(request.number), request, HasOption(request, 'G'));
}

void Controls::Do(GridRequest& request) {
  if (client) return client->Do(request);
  MakeOrDo(Find(request.number), request, HasOption(request, 'G'));
}

void Controls::Do(ChartRequest& request) {
  if (client) return client->Do(request);
  Control* found = Find(request.number);
  // Checked before MakeOrDo, so that creating a chart under the number of another kind gives this
  // error instead of "already exists".
  if (found && !found->kind.IsMadeBy<ChartRequest>()) Fail(Error::NotAllowed);
  MakeOrDo(found, request, HasOption(request, 'G'));
}

void Controls::Do(ScrollBarRequest& request) {
  if (client) return client->Do(request);
  Control* found = Find(request.number);
  if (found && !found->kind.IsMadeBy<ScrollBarRequest>()) Fail(Error::ValueKind);
  MakeOrDo(found, request, HasOption(request, 'G'));
}

void Controls::Do(const LinkRequest& request) {
  if (client) return client->Do(request);
  Control &from = Need(request.from), &to = Need(request.to);
  // A link has a direction: from 5 to 6 and from 6 to 5 are two links.
  auto link = std::find_if(links_.begin(), links_.end(),
                           [&](const Link& l) { return l.from == &from && l.to == &to; });
  if (request.verb == Token::Return) {
    // A repeated statement only replaces the value, and a disabled link stays disabled.
    if (link == links_.end()) link = links_.insert(links_.begin(), {&from, &to, 0});
    link->value = request.value;
    if (from.view()) from.AllowDrag();
    return;
  }
  if (link == links_.end()) Fail(Error::NoObject);
  if (request.verb == Token::Remove) {
    links_.erase(link);
  } else {
    link->isDisabled = request.verb == Token::Disable;
  }
}

void Controls::Do(Token verb, const std::vector<ListedControl>& list) {
  if (client) return client->Do(verb, list);
  for (const ListedControl& listed : list) {
    if (listed.number == 0) continue;
    // Numbers that don't exist are ignored. For radio buttons the visit goes on through the group:
    // member 0 changes all its buttons, member 2 only that one. Other kinds stop at the first
    // match.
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
  // The new number must be free, so two groups can't merge. 0 passes this test because Find
  // returns null for it.
  if (!Find(from) || Find(to)) Fail(Error::NoObject);
  // Widgets keep their numbers.
  if (from > kHighestNumber || to > kHighestNumber) Fail(Error::NotAllowed);
  ForEach([&](Control& control) {
    if (control.number != from) return true;
    control.number = to;
    return control.kind.number == kRadioButton;
  });
}

void Controls::Remove(Control& control) {
  if (focus_.now() == &control) focus_.Drop();
  // Both list addresses are taken before anything is erased, because erasing destroys the control
  // and its window pointer with it.
  for (List* list : {&ListOf(*control.window), &GlobalOf(*control.window)})
    if (std::erase_if(*list, [&](const auto& c) { return c.get() == &control; })) return;
}

// Must run before the control is freed, since all of these places keep bare pointers to it.
void Controls::Forget(Control& control) {
  focus_.Forget(control);
  if (usedLast == &control) usedLast = nullptr;
  std::erase(stale_, &control);
  std::erase_if(links_,
                [&](const Link& link) { return link.from == &control || link.to == &control; });
}

void Controls::Cleared(TextWindow& window) {
  if (client) client->ForgetValues();
  // The focus goes first, without a report, so that it doesn't point to a destroyed control.
  // Global controls created in this window stay in their list.
  if (focus_.now() && focus_.now()->window == &window) focus_.Drop();
  ListOf(window).clear();
}

bool Controls::Has(const Control& control) {
  bool has = false;
  ForAll([&](const Control& other) { has = has || &other == &control; });
  return has;
}

void Controls::ShowLater(Control& control) {
  // A control is listed once, however often it changes before the next display.
  if (std::find(stale_.begin(), stale_.end(), &control) == stale_.end()) stale_.push_back(&control);
}

void Controls::ShowChanges() {
  focus_.FollowWindows();
  ShowReach();
  ForAll([](Control& control) { control.RenewPictures(); });
  // The list is emptied before the loop, so a control that calls ShowLater meanwhile is kept for
  // the next time and doesn't disturb the iteration.
  for (Control* control : std::exchange(stale_, {})) control->ShowChanges();
}

void Controls::InputCleared() {
  if (client) client->ForgetValues();
  focus_.ForgetKeys();
  ForAll([](Control& control) { control.ForgetEvents(); });
}

}  // namespace vlt::gui
