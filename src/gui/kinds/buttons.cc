/*
 * Turns presses, arrow keys and the program's requests into the state of one button, and that
 * state into the face its view draws. People come in through Take, which hands a press to Press,
 * and programs come in through Do. Both change state_ by way of SetState, which keeps a radio
 * group to one button that is on and redraws through ShowFace. A press stays in pressedBy until a
 * READ hands it over or a WRITE clears it. One class serves four kinds, so much of the code asks
 * for kind.number.
 */
#include "gui/kinds/button.h"
#include "gui/kinds/kinds.h"
#include "host/terminal/view.h"

namespace vlt::gui {
namespace {

// "{open.png|!}&Open": pictures stand in braces, in front of the text or behind it.
struct Caption {
  std::string text, picture;
  bool pictureBehind = false;
};

// In "{open.png|!}&Open" the brace stands at 0, so the text is "&Open" and the picture "open.png";
// what follows the bar is dropped. In "Open{open.png}" the text is what stands before the brace,
// and anything behind the closing one is lost. Without a pair of braces the whole caption is text.
Caption ReadCaption(std::string_view caption) {
  const size_t open = caption.find('{'), close = caption.find('}', open);
  if (open == caption.npos || close == caption.npos) return {std::string(caption)};
  Caption read;
  read.pictureBehind = open > 0;
  read.text = open > 0 ? caption.substr(0, open) : caption.substr(close + 1);
  std::string_view pictures = caption.substr(open + 1, close - open - 1);
  // An ampersand and the character after it are no part of the picture's name. The size comes
  // first because remove_prefix must not go past the end.
  if (pictures.size() > 1 && pictures[0] == '&') pictures.remove_prefix(2);
  read.picture = pictures.substr(0, pictures.find('|'));
  return read;
}

char HotLetter(std::string_view caption) {
  for (size_t at = caption.find('&'); at + 1 < caption.size(); at = caption.find('&', at + 2))
    if (caption[at + 1] != '&') return MapByte(caption[at + 1], kUpperCase);
  return 0;
}

}  // namespace

Button::Button(Controls& owner, const ControlKind& k, const ButtonRequest& request)
    : Control(owner, k, request), states(request.states.value_or("")), caption_(request.caption) {
  member = request.member;
  key = HotLetter(caption_);
  constexpr std::string_view kPlaces = "<>~_";
  // Of several such options the one furthest right in kPlaces wins: '<' with '_' gives 4.
  for (size_t i = 0; i < kPlaces.size(); ++i)
    if (HasOption(kPlaces[i])) picturePlace = static_cast<int>(i) + 1;
}

// Builds the whole face anew from state_, caption_ and the options. Before there is a view it does
// nothing; NewView calls it again, so nothing set earlier is lost.
void Button::ShowFace() {
  if (!view_) return;
  const Caption caption = ReadCaption(caption_);
  ui::ButtonFace face;
  face.kind = kind.number == kButton || HasOption('P') ? ui::ButtonFace::kPush
              : kind.number == kRadioButton            ? ui::ButtonFace::kRadio
                                                       : ui::ButtonFace::kCheck;
  face.mark = state_ == 0   ? ui::ButtonFace::kOff
              : state_ == 1 ? ui::ButtonFace::kOn
                            : ui::ButtonFace::kHalf;
  face.caption = caption.text;
  // "Paid:" has its box at the right end.
  face.textLeft = face.kind != ui::ButtonFace::kPush && caption.text.ends_with(':');
  face.flat = HasOption('F') || HasOption('f') || HasOption('V');
  face.preferred = HasOption('*');
  face.place = caption.pictureBehind ? ui::ButtonFace::kRight : ui::ButtonFace::kLeft;
  constexpr ui::ButtonFace::PicturePlace kPlaces[] = {ui::ButtonFace::kLeft, ui::ButtonFace::kRight,
                                                      ui::ButtonFace::kAbove,
                                                      ui::ButtonFace::kBelow};
  // 0 keeps the side that the caption gave; the others count from 1.
  if (picturePlace) face.place = kPlaces[picturePlace - 1];
  const auto& load = owner_.terminal().view().loadPicture;
  if (!caption.picture.empty() && load) face.picture = load(caption.picture, 1);
  view_->SetFace(face);
}

void Button::SetCaption(std::string_view caption) {
  caption_ = caption;
  key = HotLetter(caption_);
  ShowFace();
}

// Of the radio buttons of one number, one at most is on.
void Button::SetState(int state) {
  // The other buttons of the group get 0, and only a 1 starts a walk through the group, so the
  // calls go no deeper than that.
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

// With states "NY", state 1 reads "Y", while state 2 has no letter and reads "2".
std::string Button::StateText() const {
  const auto state = static_cast<size_t>(state_);
  return {state < states.size() ? states[state] : static_cast<char>('0' + state_)};
}

void Button::Write(std::string_view text) {
  if (text.size() > 1) Fail(Error::Length);
  const char c = text.empty() ? '\0' : text[0];
  // The letters in states go first: with states "10" a '1' means state 0. Then come digits, the
  // bytes 0 to 2, and N. Empty text arrives as byte 0 and gives state 0; any other character gives
  // 1.
  const size_t listed = text.empty() ? states.npos : states.find(c);
  int state = 1;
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
  // A press from before the WRITE is not told by the next READ.
  pressedBy = 0;
}

// Clamps where Write would refuse. On a check box without letters, "Y" less '0' is 41, which
// becomes 1. With letters, unknown text gives 1 and empty text 0.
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
      return SetState(request.verb == Token::On);
    case Token::Read:
      if (kind.number == kRadioButton)
        request.answer = static_cast<char>(state_ ? member : request.member);
      if (kind.number == kCheckBox || kind.number == kTristateBox) request.answer = StateText();
      // One byte is added even when nothing was pressed, so the press is the last byte of the
      // answer. Taking it clears it, and it is told once.
      request.answer += std::exchange(pressedBy, '\0');
      return;
    case Token::Write:
      return Write(request.written);
    default:
      Fail(Error::NoObject);
  }
}

void Button::Press(char by) {
  pressedBy = by;
  if (kind.number == kCheckBox) SetState(!state_);
  if (kind.number == kTristateBox) SetState((state_ + 1) % 3);
  if (kind.number == kRadioButton) SetState(1);
  // Queued last, when state_ and pressedBy already hold what a READ will ask for.
  owner_.Queue(number);
}

bool Button::Take(const ui::Event& event) {
  constexpr char kByMouse = 1, kEnter = 13;
  if (event.kind == ui::Event::kPressed) {
    if (event.code < ' ' && event.code != kEnter && !HasOption('S')) owner_.SetFocus(this, true);
    // Enter and space are passed on as themselves; any other code counts as the mouse.
    Press(event.code == kEnter || event.code == ' ' ? static_cast<char>(event.code) : kByMouse);
    return true;
  }
  if (event.kind == ui::Event::kText && event.text == " ") {
    Press(' ');
    return true;
  }
  if (event.kind != ui::Event::kKey)
    return event.kind != ui::Event::kText;  // typing is the terminal's
  if (event.code == ui::kKeyEnter && kind.number == kButton) {
    Press(kEnter);
    return true;
  }
  const bool back = event.code == ui::kKeyUp || event.code == ui::kKeyLeft;
  const bool on = event.code == ui::kKeyDown || event.code == ui::kKeyRight;
  if (kind.number != kRadioButton || !(back || on)) return false;
  // Arrows go round among the buttons of the group that can be reached.
  Control *next = nullptr, *end = nullptr;
  // One walk finds both the nearest member in the arrow's direction, next, and the furthest one
  // the other way, end. With members 1, 2 and 3, down from 3 finds nothing beyond and goes to end,
  // which is 1; up from 1 goes to 3.
  owner_.ForEach([&](Control& other) {
    if (other.number != number || other.kind.number != kRadioButton || !other.CanHaveFocus())
      return true;
    const int sign = on ? 1 : -1;
    const bool isBeyond = sign * (other.member - member) > 0;
    if (isBeyond && (!next || sign * (next->member - other.member) > 0)) next = &other;
    if (!end || sign * (end->member - other.member) > 0) end = &other;
    return true;
  });
  if (!next) next = end;
  if (next) owner_.SetFocus(next);
  return true;
}

void AddButtons(Kinds& kinds) {
  // One factory does for all four kinds, since Button tells them apart by kind.number.
  auto make = [](Controls& owner, const ControlKind& kind,
                 const ButtonRequest& request) -> std::unique_ptr<Control> {
    return std::make_unique<Button>(owner, kind, request);
  };
  kinds.push_back({kButton, "BUTTON", 0x0001, make, nullptr});
  kinds.push_back({kCheckBox, "CHECK_BOX", 0x0002, make, nullptr});
  kinds.push_back({kTristateBox, "TRISTATE_BOX", 0x0002, make, nullptr});
  kinds.push_back({kRadioButton, "RADIO_BUTTON", 0x0004, make, nullptr});
}

}  // namespace vlt::gui
