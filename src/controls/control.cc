/*
 * Implements what all kinds of controls share: the hidden and disabled states, placement in a
 * window or on a bar, and the look of up to two views. The state is kept in the control, and
 * ShowState and ShowLook copy it to the views that exist, so requests also work when nothing is
 * displayed. MakeView creates the view first and then applies look and state to it. Positions are
 * kept in hundredths of a cell and converted to points only when views are placed. DoAsAnyControl
 * executes the verbs common to all kinds and may remove the control.
 */
#include "controls/control.h"

#include <algorithm>
#include <cassert>

#include "controls/controls.h"
#include "drawing/font_text.h"
#include "drawing/shown_colours.h"
#include "terminal/forms.h"
#include "terminal/screen.h"

namespace vlt::gui {

Control::Control(Controls& owner, const ControlKind& k, const ControlRequest& request)
    : kind(k),
      number(request.number),
      window(&owner.terminal().screen().window()),
      area(request.area),
      menuValue(request.menuValue),
      font(request.font),
      message(request.message),
      tip(request.tip),
      spokenName(request.spokenName),
      propertySeparator(owner.separator),
      owner_(owner),
      options_(request.options),
      isOnBar_(request.area.line < 0) {
  // The capital letters and 1 only set the initial state. The small letters also make it
  // permanent: Hide and Disable refuse to undo h and d.
  isHidden_ = HasOption('H') || HasOption('h');
  isDisabled_ = HasOption('D') || HasOption('1') || HasOption('d');
}

Control::~Control() {
  // A Busy object still refers to the control while one of its events is handled, so destroying it
  // then would leave that reference dangling.
  assert(busy_ == 0);
  owner_.Forget(*this);
}

void Control::Hide(bool hide) {
  if (!hide && StaysHidden()) return;
  // The flag must change first, since CanHaveFocus and ShowState read it.
  isHidden_ = hide;
  owner_.focus().KeepReachable();
  ShowState();
}

void Control::Disable(bool disable) {
  if (!disable && HasOption('d')) return;
  isDisabled_ = disable;
  owner_.focus().KeepReachable();
  ShowState();
}

void Control::SetWithinReach(bool within) {
  // Being blocked is kept apart from being disabled, so a disabled control stays disabled when the
  // window above it closes. The views are updated only at a real change.
  if (std::exchange(isWithinReach_, within) != within) ShowState();
}

void Control::ShowState() {
  for (ui::ControlView* shown : {view(), listView()})
    if (shown)
      shown->Change({.shown = isHidden_ ? ui::ViewState::kOff : ui::ViewState::kOn,
                     .enabled = IsUsable() ? ui::ViewState::kOn : ui::ViewState::kOff});
}

bool Control::DoAsAnyControl(const ControlRequest& request) {
  switch (request.verb) {
    case Token::Disable:
    case Token::Enable:
      Disable(request.verb == Token::Disable);
      return true;
    case Token::Show:
    case Token::Hide:
      Hide(request.verb == Token::Hide);
      return true;
    case Token::Goto:
      // GOTO fails for a hidden control but enables a disabled one. With option d that has no
      // effect, and the statement then ends without an error and without moving the focus.
      if (IsHidden()) Fail(Error::NotAllowed);
      Disable(false);
      if (!IsDisabled()) owner_.focus().Give(this, MovedBy::kProgram);
      return true;
    case Token::SetFocus:
      focusValue = request.focusValue;
      return true;
    case Token::Remove:
      // The object may no longer exist after this, so a caller that gets true must not use its
      // members.
      owner_.Remove(*this);
      return true;
    default:
      return false;
  }
}

int Control::BarLine() const {
  // Rounds down to a whole line: -100 gives -199 / 100 = -1, and -101 gives -200 / 100 = -2. The
  // minimum keeps the result a bar line even if the area's line isn't negative.
  return std::min(-1, (area.line - 99) / 100);
}

// A bar is divided into eighty columns, whatever the font. Buttons are as high as the bar, other controls as
// their text.
Box Control::PlaceOnBar(Forms& forms) const {
  constexpr int kColumns = 80 * 100;
  const Box bar = forms.PlaceOnBar(BarLine());
  // On a bar 1600 points wide, column 1000 starts at 1000 * 1600 / 8000 = 200. Both edges are
  // converted and then subtracted, so that rounding leaves no gap between adjacent controls.
  const int left = area.column * bar.width / kColumns;
  const int right = (area.column + area.width) * bar.width / kColumns;
  const int line = forms.cell().height;
  Box place{left, bar.y, std::max(1, right - left), bar.height};
  if (kind.IsButton()) return place;
  // Centres the text line: a line of 20 in a bar of 30 starts 5 points lower. If the line is
  // higher than the bar, it starts at the top.
  place.y += std::max(0, bar.height - line) / 2;
  place.height = std::max(line, area.height * line / 100);
  return place;
}

std::unique_ptr<ui::ControlMaker> Control::NewMaker() const {
  // Needs a terminal with forms; MakeView tests that before calling it.
  Forms& forms = *owner_.terminal().forms();
  return IsOnBar() ? forms.MakerOnBar(BarLine()) : forms.MakerIn(*window);
}

bool Control::IsShown() {
  return view() || !owner_.terminal().forms();
}

Point Control::CellBelow() const {
  constexpr int kHundred = 100;
  return {window->area().column + area.column / kHundred,
          window->area().line + (area.line + area.height + kHundred - 1) / kHundred};
}

Box Control::PlaceInPoints() const {
  Forms* forms = owner_.terminal().forms();
  if (!forms) return {};
  if (IsOnBar()) return PlaceOnBar(*forms);
  const Size cell = forms->CellOf(*window);
  const int left = static_cast<int>(window->area().column * cell.width);
  const int top = static_cast<int>(window->area().line * cell.height);
  // Cells may have fractional sizes, so the fraction is dropped only at the end: 250 hundredths of
  // a width of 8.5 are 21 points. Width and height become at least 1.
  auto points = [](int hundredths, double size) {
    return static_cast<int>(hundredths * size / 100);
  };
  return {left + points(area.column, cell.width), top + points(area.line, cell.height),
          std::max(1, points(area.width, cell.width)),
          std::max(1, points(area.height, cell.height))};
}

void Control::MakeView() {
  Forms* forms = owner_.terminal().forms();
  const std::unique_ptr<ui::ControlMaker> maker = forms ? NewMaker() : nullptr;
  if (!maker) return;
  NewView(*maker, PlaceInPoints());
  // A missing view is an error except for a tray icon, which has no place in a window.
  if (!view() && !IsIcon()) Fail(Error::NeedsWindow);
  if (!message.empty()) forms->ShowMessage({});  // creates the message bar in advance
  ShowLook();
  ShowState();
}

void Control::StandBeside(bool moves) {
  const Control* other = owner_.LeftOf(*this);
  if (!other) return;
  area.line = other->area.line;
  // Uses the height without a drop-down list, because a neighbour should only be as high as the
  // visible field.
  area.height = other->SeenHeight();
  if (moves) area.column = other->area.column + other->area.width;
}

void Control::MarkStale() {
  owner_.ShowLater(*this);
}

void Control::Place() {
  if (!view()) return;
  PlaceViews(PlaceInPoints());
  MarkStale();
}

Picture Control::Capture() {
  return view() ? view()->Capture() : Picture();
}

ui::Colours Control::OnDesktop(ui::Colours set) const {
  Forms* forms = owner_.terminal().forms();
  const ui::System* system = forms ? forms->system() : nullptr;
  // Leaves the colours alone if there is no text colour, if the text has its own background, or if
  // the desktop isn't dark.
  if (!set.text || set.behind || !system || !system->desktop().isDark) return set;
  const ui::Desktop& desktop = system->desktop();
  set.text = set.text == kBlack ? desktop.fieldText : WithContrast(*set.text, desktop.face);
  return set;
}

void Control::ShowLook() {
  if (!view()) return;
  Forms& forms = *owner_.terminal().forms();
  const std::optional<FontRequest> wish = ParseFontText(font);
  std::optional<Font> own;
  // A font of its own comes first, then the window's, then the caption font. If none applies, the
  // views keep the font they have. Text that can't be parsed as a font is treated as if the
  // control had none.
  if (!font.empty() && font != "*" && wish) {
    own = MakeFont(*wish, {.lineHeight = forms.LetterHeightOf(*window)}, {});
  } else if (UsesWindowFont() || font == "*") {
    own = forms.FontOf(*window);
  } else if (HasCaptions()) {
    own = forms.captionFont();
  }
  for (ui::ControlView* shown : {view(), listView()}) {
    if (!shown) continue;
    if (own) shown->SetFont(*own);
    shown->SetColours(ColoursInView());
    shown->SetTip(tip);
    shown->SetSpoken(spokenName, message.empty() ? tip : message);
  }
}

}  // namespace vlt::gui
