/*
 * Runs push buttons, check boxes and radio buttons, displayed either as a control in a window or
 * as a tray icon. The caption is split into a text, a key and pictures, and these are combined
 * with the options and the state into a complete face for the view. User input arrives as events,
 * which note what pressed the button, change the state and queue a number for the program. The
 * program then fetches the state and the kind of press with READ. Its own changes use the same
 * state but queue nothing here.
 */
#include "channels/named_pictures.h"
#include "controls/kinds/button.h"
#include "controls/kinds/kinds.h"
#include "drawing/text.h"
#include "terminal/forms.h"
#include "terminal/view.h"

namespace vlt::gui {
namespace {

char HotLetter(std::string_view caption) {
  for (size_t at = caption.find('&'); at + 1 < caption.size(); at = caption.find('&', at + 2))
    if (caption[at + 1] != '&') return MapByte(caption[at + 1], kUpperCase);
  return 0;
}

}  // namespace

Button::Button(Controls& owner, const ControlKind& k, const ButtonRequest& request)
    : Control(owner, k, request), states(request.states.value_or("")), caption_(request.caption) {
  member = request.member;
  // For example, a height of -100 becomes 150. Except on a bar, the control also starts 25
  // earlier, so that half of the addition is on each side.
  if (area.height < 0) {  // negative: as high as its neighbour, or slightly higher than given
    constexpr int kMore = 50;
    area.height = kMore - area.height;
    if (!IsOnBar()) area.line -= kMore / 2;
    StandBeside(false);
  }
  ReadCaption(true);
  constexpr std::string_view kPlaces = "<>~_";
  // If several of these options are given, the last one in kPlaces wins.
  for (size_t i = 0; i < kPlaces.size(); ++i)
    if (HasOption(kPlaces[i])) picturePlace = static_cast<int>(i) + 1;
}

// "{open.png|!|shut.png}&Open": braces before or after the text contain one picture for each state. "!"
// repeats the first one.
void Button::ReadCaption(bool mustExist) {
  constexpr size_t kMostPictures = 3;
  pictures_.clear();
  pages_.clear();
  text_ = caption_;
  key = HotLetter(text_);
  const size_t open = caption_.find('{'), close = caption_.find('}', open);
  if (open == caption_.npos || close == caption_.npos) return;
  picturesBehind_ = open > 0;
  text_ = open > 0 ? caption_.substr(0, open) : caption_.substr(close + 1);
  // The first key was taken from the whole caption, where the names of pictures could supply it,
  // so it is determined again from the text alone.
  key = HotLetter(text_);
  std::string_view names = std::string_view(caption_).substr(open + 1, close - open - 1);
  // A key can also be given within the braces, where it replaces that of the text: "{&Oopen.png}"
  // has the key O and the picture open.png.
  if (names.size() > 1 && names[0] == '&') {
    key = MapByte(names[1], kUpperCase);
    names.remove_prefix(2);
  }
  if (names.empty()) return;
  bool isLast = false;
  while (!isLast && pictures_.size() < kMostPictures) {
    // Must be checked before TakePart shortens the names. With "a.png|", the loop runs twice, and
    // the second picture is empty.
    isLast = names.find('|') == names.npos;
    const std::string_view name = TakePart(names, "|");
    // Notes the index that the picture is about to get. This holds because each branch below adds
    // exactly one picture.
    if (name.starts_with('#'))
      pages_.emplace_back(pictures_.size(), NameOfPage(*owner_.interpreter, name));
    if (name == "!" && !pictures_.empty()) {
      pictures_.push_back(pictures_.front());
    } else if (name.empty()) {
      pictures_.emplace_back();
    } else if (mustExist) {
      pictures_.push_back(owner_.NeedPicture(name));
    } else {
      // A caption that is changed later may name a picture that isn't found. An empty one takes
      // its place, so that the others keep their index.
      pictures_.push_back(owner_.FindPicture(name).value_or(Picture()));
    }
  }
}

void Button::RenewPictures() {
  const auto& pictureOfPage = owner_.terminal().view().pictureOfPage;
  if (!pictureOfPage) return;
  bool isChanged = false;
  for (const auto& [place, page] : pages_) {
    Picture now = pictureOfPage(page);
    // An empty result keeps the old picture, and the same pixels need no new display.
    if (now.IsEmpty() || now.pixels == pictures_[place].pixels) continue;
    pictures_[place] = std::move(now);
    isChanged = true;
  }
  if (isChanged) ShowFace();
}

// Check boxes and radio buttons with pictures look like buttons that display their state.
void Button::ShowPictures(ui::ButtonFace& face) const {
  // There must be at least one picture, which ShowFace checks before the call.
  const int last = static_cast<int>(pictures_.size()) - 1;
  face.picture = pictures_.front();
  face.pressedPicture = pictures_.back();
  face.isStrip = HasOption('B');
  if (kind.number == kButton) return;
  if (kind.number == kRadioButton) {
    if (state_) face.picture = pictures_.back();
    face.isDown = state_ != 0;
    return;
  }
  // With option P, being pressed down already indicates state 1, so states 0 and 1 share the first
  // picture and state 2 has the second. Without it, the state is the index.
  const int shown = HasOption('P') ? std::max(0, state_ - 1) : state_;
  face.picture = face.pressedPicture = pictures_[static_cast<size_t>(std::min(shown, last))];
  face.isDown = HasOption('P') && state_ == 1;
  // There is no picture for this state. For example, a check box with one picture displays it
  // crossed when it is on.
  face.isCrossed = shown > last;
}

void Button::NewView(ui::ControlMaker& maker, Box place) {
  // Exactly one of icon_ and view_ is created here, and ShowFace uses whichever exists.
  if (IsIcon()) {
    icon_ = maker.NewTrayIcon();
  } else {
    view_ = maker.NewButton(place);
  }
  ShowFace();
}

void Button::ShowState() {
  Control::ShowState();
  // Whether a tray icon is visible is passed along with its picture, so it has to be displayed
  // again.
  if (icon_) ShowFace();
}

void Button::ShowFace() {
  if (icon_) {
    const size_t last = pictures_.empty() ? 0 : pictures_.size() - 1;
    // A push button has no state to display, so its icon is the last picture. Other kinds use the
    // state as the index, limited to the last picture.
    const size_t shown =
        kind.number == kButton ? last : std::min(last, static_cast<size_t>(state_));
    icon_->hasMenu = menuValue != 0;
    icon_->Show(pictures_.empty() ? Picture() : pictures_[shown],
                tip.empty() ? WithoutHotMarks(text_) : tip, !IsHidden() && IsWithinReach());
  }
  // The state and caption can be set before there is a view. NewView displays them later.
  if (!view_) return;
  ui::ButtonFace face;
  face.kind = !IsMark()                     ? ui::ButtonFace::kPush
              : kind.number == kRadioButton ? ui::ButtonFace::kRadio
                                            : ui::ButtonFace::kCheck;
  face.mark = state_ == 0   ? ui::ButtonFace::kOff
              : state_ == 1 ? ui::ButtonFace::kOn
                            : ui::ButtonFace::kHalf;
  // These two also apply if the control looks like a push button, when face.kind no longer tells
  // what it is.
  face.isCheck = kind.number == kCheckBox || kind.number == kTristateBox;
  face.isRadio = kind.number == kRadioButton;
  face.caption = text_;
  // "Paid:" has its box on the right.
  face.textLeft = kind.number != kButton && text_.ends_with(':');
  // The colon only selects the side and isn't displayed.
  if (face.textLeft) face.caption.pop_back();
  if (kind.number != kButton && HasOption('P')) face.isDown = state_ != 0;
  face.flat = HasOption('F') || HasOption('f') || HasOption('V');
  face.isClear = HasOption('T');
  face.underlined = HasOption('U');
  face.preferred = HasOption('*');
  face.dropPart = HasOption('^');
  face.takesKeys = KeepsFocus();
  if (const Forms* forms = owner_.terminal().forms()) {
    face.pointer = forms->ButtonPointer(true, HasOption('V'));
    face.disabledPointer = forms->ButtonPointer(false, HasOption('V'));
  }
  face.place = picturesBehind_ ? ui::ButtonFace::kRight : ui::ButtonFace::kLeft;
  constexpr ui::ButtonFace::PicturePlace kPlaces[] = {ui::ButtonFace::kLeft, ui::ButtonFace::kRight,
                                                      ui::ButtonFace::kAbove,
                                                      ui::ButtonFace::kBelow};
  // Must be from 1 to 4 here, as it is an index into kPlaces. 0 keeps the side on which the braces
  // are in the caption.
  if (picturePlace) face.place = kPlaces[picturePlace - 1];
  // Has to follow the assignment of isDown, which ShowPictures may replace: with option P, a box
  // in state 2 is down without pictures, but not with them.
  if (!pictures_.empty()) ShowPictures(face);
  // Where pictures aren't available, a button without a text displays its name.
  if (TrimRight(text_).empty()) face.name = spokenName.empty() ? tip : spokenName;
  view_->SetFace(face);
}

void Button::SetCaption(std::string_view caption) {
  caption_ = caption;
  ReadCaption(false);
  ShowFace();
}

// At most one of the radio buttons with the same number is on.
void Button::SetState(int state) {
  // The nested calls below pass 0, so they don't search the group again. Switching a radio button
  // off leaves the others as they are.
  const int before = std::exchange(state_, state);
  if (kind.number == kRadioButton && state == 1) {
    owner_.ForEach([&](Control& other) {
      if (&other != this && other.number == number && other.kind.number == kRadioButton)
        static_cast<Button&>(other).SetState(0);
      return true;
    });
  }
  if (before != state) ShowFace();
}

std::string Button::StateText() const {
  const auto state = static_cast<size_t>(state_);
  // With the states "NY", state 1 returns "Y". A state without a character returns its digit, such
  // as "2".
  return {state < states.size() ? states[state] : static_cast<char>('0' + state_)};
}

void Button::Write(std::string_view text) {
  if (text.size() > 1) Fail(Error::Length);
  const char c = text.empty() ? '\0' : text[0];
  const size_t listed = text.empty() ? states.npos : states.find(c);
  // Characters that aren't recognised below switch the control on. An empty text ends up as 0,
  // because c is then zero.
  int state = 1;
  // The program's own characters come first: with the states "YN", "N" is state 1, although it
  // would otherwise mean 0.
  if (listed != states.npos) {
    state = static_cast<int>(listed);
  } else if (c >= '0' && c <= '2') {
    state = c - '0';
  } else if (c >= 0 && c <= 2) {
    state = c;
  } else if (c == 'N' || c == 'n') {
    state = 0;
  }
  if (state == 2 && kind.number != kTristateBox) Fail(Error::Range);
  SetState(state);
  // The program has set the state itself, so an earlier press must not be reported by the next
  // READ.
  pressedBy = 0;
}

// Unlike Write, this limits a state that is too high instead of failing: without states, "7"
// becomes 1 for a check box and 2 for a tristate box. It also leaves pressedBy alone.
void Button::SetStateText(std::string_view text) {
  int state = 0;
  if (!states.empty()) {
    const size_t listed = text.empty() ? 0 : states.find(text);
    state = listed == states.npos ? 1 : static_cast<int>(listed);
  } else if (text.size() > 1) {
    Fail(Error::Length);
  } else if (!text.empty() && text != "N" && text != "n") {
    state = text[0] < '0' ? 1 : text[0] - '0';
  }
  SetState(std::clamp(state, 0, kind.number == kTristateBox ? 2 : 1));
}

void Button::Do(ButtonRequest& request) {
  if (DoAsAnyControl(request)) return;
  switch (request.verb) {
    case Token::On:
    case Token::Off:
      if (IsIcon()) return Announce();
      return SetState(request.verb == Token::On);
    case Token::Read:
      if (kind.number == kRadioButton)
        request.answer = static_cast<char>(state_ ? member : request.member);
      if (kind.number == kCheckBox || kind.number == kTristateBox) request.answer = StateText();
      // Each press is reported once. The character is added even if it is zero: a check box with
      // the states "NY", switched on by a click, returns "Y" and the byte 1, and "Y" and a zero
      // byte when read again.
      request.answer += std::exchange(pressedBy, '\0');
      return;
    case Token::Write:
      return Write(request.written);
    default:
      Fail(Error::NoObject);
  }
}

// The state is changed before the number is queued, so that the program finds the new state when
// it reacts. A tristate box goes from 0 to 1 to 2 and back to 0.
void Button::Press(char by) {
  pressedBy = by;
  if (kind.number == kCheckBox) SetState(!state_);
  if (kind.number == kTristateBox) SetState((state_ + 1) % 3);
  if (kind.number == kRadioButton) SetState(1);
  owner_.Queue(number);
}

// Leaves the state unchanged. Without a menu nothing is queued, but pressedBy is still set.
void Button::PressDropPart(char by) {
  pressedBy = by;
  if (menuValue) owner_.Queue(menuValue);
}

// Displays the message of a tray icon: "{!WARNING}Out of paper;TIM=10". The braces contain its icon, and
// options are at the end.
void Button::Announce() {
  if (IsHidden()) Fail(Error::NotAllowed);
  if (!icon_ || message.empty()) return;
  ui::Announcement told;
  std::string_view rest = message;
  told.text = TakePart(rest, "{");
  // The text is shorter only if there was a brace. The part after the braces is then appended to
  // the part before them.
  if (told.text.size() < message.size()) {
    const std::string_view sign = TakePart(rest, "}");
    if (EqualIgnoringCase(sign, "!INFO")) told.icon = ui::Announcement::kInformation;
    if (EqualIgnoringCase(sign, "!WARNING")) told.icon = ui::Announcement::kWarning;
    if (EqualIgnoringCase(sign, "!ERROR")) told.icon = ui::Announcement::kError;
    // Any other name in the braces is that of a picture. If it isn't found, the message has an
    // empty one.
    if (!told.icon) told.picture = owner_.FindPicture(sign).value_or(Picture());
    told.text += rest;
  }
  // Has the same length as the text, so positions found in it are valid there too.
  const std::string capitals = MapBytes(told.text, kUpperCase);
  const size_t time = capitals.find(";TIM=");
  // ";TIM=10" gives 10000 milliseconds. The number ends at the first character that isn't a digit,
  // so another option may follow.
  if (time != capitals.npos && time + 5 < capitals.size())
    told.milliseconds = std::atoi(capitals.c_str() + time + 5) * 1000;
  for (std::string_view option : {";TIM=", ";QUIET", ";REALTIME"}) {
    // Searched again for each option, because the text may have been cut. A ";TIM=" with nothing
    // after it isn't an option and remains in the text.
    const size_t at = MapBytes(told.text, kUpperCase).find(option);
    const bool isWhole = option != ";TIM=" || at + option.size() < told.text.size();
    if (at != std::string::npos && isWhole) told.text.resize(at);
  }
  told.title = WithoutHotMarks(text_);
  icon_->Announce(told);
}

// READ returns the kind of click: 1 and 2 for the left button, 17 and 18 for the right one.
void Button::TakeIconClick(const ui::Event& event) {
  const bool isRight = event.code == ui::kRightButton;
  pressedBy = static_cast<char>((isRight ? 17 : 1) + event.twice);
  // A right click queues the value of the menu if there is one. The state of a check box isn't
  // changed by clicks on its icon.
  owner_.Queue(isRight && menuValue ? menuValue : number);
}

// Arrow keys move through the usable buttons of the group, and wrap around.
void Button::MoveInGroup(bool on) {
  Control *next = nullptr, *end = nullptr;
  owner_.ForEach([&](Control& other) {
    if (other.number != number || other.kind.number != kRadioButton || !other.CanHaveFocus())
      return true;
    const int sign = on ? 1 : -1;
    // The order in which the controls are visited doesn't matter, only their members: in a group
    // of 1, 2 and 4, moving on from 2 finds 4. From 4 nothing is beyond, so end, the lowest, is
    // used. Moving back reverses the sign, and end is the highest.
    const bool isBeyond = sign * (other.member - member) > 0;
    if (isBeyond && (!next || sign * (next->member - other.member) > 0)) next = &other;
    if (!end || sign * (end->member - other.member) > 0) end = &other;
    return true;
  });
  if (!next) next = end;
  if (next) owner_.focus().Give(next, MovedBy::kKeys);
}

bool Button::HandleEvent(const ui::Event& event) {
  constexpr char kEnter = 13;
  switch (event.kind) {
    case ui::Event::kPressed: {
      const bool isKey = event.code == kEnter || event.code == ' ';
      // The focus is moved before the press is queued. With option S it stays where it was.
      if (!isKey && KeepsFocus()) owner_.focus().Give(this, MovedBy::kMouse);
      Press(isKey ? static_cast<char>(event.code) : static_cast<char>(kByMouse));
      return true;
    }
    case ui::Event::kPress:
      if (icon_) TakeIconClick(event);
      return true;
    case ui::Event::kArrow:
      PressDropPart(kByMouse);
      return true;
    case ui::Event::kText:
      if (event.text != " ") return false;  // the terminal gets typed text
      Press(' ');
      return true;
    case ui::Event::kKey:
      break;
    default:
      return true;
  }
  const bool back =
      event.code == ui::kKeyUp || event.code == ui::kKeyLeft || event.code == ui::kKeyPageUp;
  const bool on =
      event.code == ui::kKeyDown || event.code == ui::kKeyRight || event.code == ui::kKeyPageDown;
  // Enter presses only push buttons here. For the other kinds it is returned as not handled, while
  // a space presses all of them.
  if (event.code == ui::kKeyEnter && kind.number == kButton) {
    Press(kEnter);
  } else if (event.code == ui::kKeyDown && HasOption('^')) {
    PressDropPart(kByDropKey);
  } else if (kind.number == kRadioButton && (back || on)) {
    MoveInGroup(on);
  } else {
    return false;
  }
  return true;
}

// All four kinds are made as the same class. Its methods distinguish them by kind.number.
void AddButtons(Kinds& kinds) {
  const Maker<ButtonRequest> make = MakeControl<Button>;
  kinds.push_back({kButton, "BUTTON", 0x0001, make});
  kinds.push_back({kCheckBox, "CHECK_BOX", 0x0002, make});
  kinds.push_back({kTristateBox, "TRISTATE_BOX", 0x0002, make});
  kinds.push_back({kRadioButton, "RADIO_BUTTON", 0x0004, make});
}

}  // namespace vlt::gui
