/*
 * Connects controls, each drawn as a layer of a text window, with the keys and mouse input of the
 * terminal. TextForms keeps pointers to the controls and to the focused and the pressed one; a
 * TextControl enters itself there when constructed and takes itself out when destroyed. Keys go to
 * the focused control, presses and wheel steps to the one under the mouse, as a ui::Event for
 * HandleEvent. Changes of state only mark the layer stale and the window for drawing; layer_.paint
 * does the painting.
 */
#include "terminal/text_forms.h"

#include <algorithm>
#include <utility>

#include "terminal/key_definitions.h"
#include "terminal/screen.h"
#include "terminal/ui_keys.h"

namespace vlt {

// The forms, the window and the paint function keep pointers to this object, so it must stay at
// its address, and the forms and the window must outlive it.
TextControl::TextControl(TextForms& forms, TextWindow& window, Box place)
    : forms_(forms), window_(window), id_(++forms.lastId_) {
  forms_.controls_.push_back(this);
  window_.layers.push_back(&layer_);
  layer_.paint = [this] { Paint(); };
  PlaceLayer(place);
}

TextControl::~TextControl() {
  // Without these resets, the next key or mouse release would reach a destroyed control.
  if (forms_.focused_ == this) forms_.focused_ = nullptr;
  if (forms_.pressed_ == this) forms_.pressed_ = nullptr;
  std::erase(forms_.controls_, this);
  std::erase(window_.layers, &layer_);
  window_.MarkAll();
}

bool TextControl::HasFocus() const {
  return forms_.focused_ == this;
}

void TextControl::PlaceLayer(Box place) {
  constexpr int kMost = 1000;  // larger than any window
  layer_.place = {place.x, place.y, std::clamp(place.width, 1, kMost),
                  std::clamp(place.height, 1, kMost)};
  layer_.cells.assign(static_cast<size_t>(layer_.place.width * layer_.place.height), Cell());
  window_.MarkAll();
}

void TextControl::ChangeLayer(const ui::ViewState& state) {
  using ui::ViewState;
  if (state.shown != ViewState::kKeep) layer_.shown = state.shown == ViewState::kOn;
  if (state.enabled != ViewState::kKeep) enabled_ = state.enabled == ViewState::kOn;
  // Look depends on the focus, so the control that loses it must be painted again as well.
  // Switching the focus off does nothing while another control has it.
  TextControl* before = forms_.focused_;
  if (state.focused == ViewState::kOn) forms_.focused_ = this;
  if (state.focused == ViewState::kOff && before == this) forms_.focused_ = nullptr;
  if (before && before != this && before != forms_.focused_) before->Changed();
  if (state.onTop == ViewState::kOn) {
    std::erase(window_.layers, &layer_);
    window_.layers.push_back(&layer_);
  }
  Changed();
}

void TextControl::Changed() {
  layer_.isStale = true;
  window_.MarkAll();
}

// The string from looks has groups of three characters: normal at 0, focused at 3, disabled at 6,
// chosen at 9. If it is too short for the group needed, the window's own attributes serve, dimmed
// or reversed: 9 characters cover all but a chosen item.
Attributes TextControl::Look(bool isChosen) const {
  const std::string_view looks = forms_.looks ? forms_.looks() : "";
  const size_t at = isChosen ? 9 : !enabled_ ? 6 : HasFocus() ? 3 : 0;
  if (looks.size() < at + 3) {
    const Attributes usual = enabled_ ? window_.normal : window_.normal.With(kDim);
    return isChosen ? usual.With(kReverse) : usual;
  }
  const Attributes own{static_cast<uint8_t>(looks[at])};
  // The low four bits turn a digit into its value: '7' is 0x37 and gives 7. If both are 0, the
  // window's colours are used.
  const int text = looks[at + 1] & 15, behind = looks[at + 2] & 15;
  if (!text && !behind) return {own.word | window_.normal.ColoursOnly().word};
  return own.WithForeground(text).WithBackground(behind);
}

Attributes TextControl::LookOfField(bool isChosen) const {
  const bool hasOwn = forms_.looks && !forms_.looks().empty();
  return hasOwn ? Look(isChosen) : Look(isChosen).With(kUnderline);
}

// Pads with blanks to erase older text: "abc" from column 2 with width 5 sets columns 2 to 6. A
// negative width reaches to the right edge, where text is cut off; from itself must not be
// negative.
void TextControl::Write(int line, std::string_view text, Attributes look, int from, int width) {
  if (line < 0 || line >= layer_.place.height || from >= layer_.place.width) return;
  const int end = width < 0 ? layer_.place.width : std::min(layer_.place.width, from + width);
  Cell* row = layer_.Row(line);
  for (int column = from; column < end; ++column) {
    const auto at = static_cast<size_t>(column - from);
    row[column] = {look, at < text.size() ? text[at] : ' '};
  }
}

bool TextControl::Note(ui::Event event) {
  event.source = id_;
  return !forms_.onEvent || forms_.onEvent(event);
}

std::optional<ScrollTarget> TextForms::Focused() const {
  if (!focused_ || !focused_->layer().shown) return std::nullopt;
  const Rectangle& window = focused_->window().place;
  Rectangle place = focused_->layer().place;
  // Layers are placed relative to their window, but the result counts from the screen: window 10,
  // control 5 and cursor 2 give column 17.
  place.column += window.column;
  place.line += window.line;
  const Point cursor = focused_->cursor();
  return ScrollTarget{{place.column + cursor.x, place.line + cursor.y}, place, true};
}

bool TextForms::HasControls(const TextWindow& window) const {
  return std::any_of(controls_.begin(), controls_.end(),
                     [&](const TextControl* control) { return &control->window() == &window; });
}

bool TextForms::TakeKey(std::string_view key) {
  // Mouse and wheel come before the focus test, since they concern the control under the mouse.
  if (key.size() == 3 && key[0] == '\0' && key[1] == '\xFF')
    return TakeMouse(static_cast<uint8_t>(key[2]));
  if (key.size() == 3 && key[0] == '\0' && key[1] == '\xFE')
    return TakeWheel(static_cast<uint8_t>(key[2]));
  if (!focused_ || !focused_->IsEnabled() || AltLetterOf(key)) return false;
  ui::Event event{.source = focused_->number()};
  if (const std::optional<std::string_view> pasted = PastedTextOf(key)) {
    event.kind = ui::Event::kText;
    event.text = *pasted;
    focused_->HandleEvent(event);
    return true;  // typed character by character, it would press buttons
  }
  if (key.size() == 3 && key[0] == '\0') {
    event.code = UiKey(static_cast<uint8_t>(key[2]));
    event.modifiers = (key[1] & kShift ? ui::kShift : 0) | (key[1] & kCtrl ? ui::kControl : 0);
  } else if (key.size() == 1) {
    const auto byte = static_cast<uint8_t>(key[0]);
    if (byte >= ' ') {
      event.kind = ui::Event::kText;
      event.text.assign(1, key[0]);
    } else {
      // Other control bytes become letters: Ctrl+A arrives as 1 and gives 1 + 64, an 'A' with
      // kControl.
      event.code = byte == '\r'     ? ui::kKeyEnter
                   : byte == '\b'   ? ui::kKeyBackspace
                   : byte == '\t'   ? ui::kKeyTab
                   : byte == '\x1b' ? ui::kKeyEscape
                                    : byte + '@';
      if (event.code < 0x100) event.modifiers = ui::kControl;
    }
  }
  if (event.kind == ui::Event::kKey && event.code == 0) return false;
  return focused_->HandleEvent(event);
}

// Returns the control at the mouse position, if no other window or control covers it.
TextControl* TextForms::UnderMouse(Point& place) const {
  const auto& windows = screen_.windows();
  // The search runs backwards from the last window, and the first one that holds the mouse
  // decides: if none of its controls fits, the windows behind it are not tried.
  const auto window = std::find_if(windows.rbegin(), windows.rend(), [&](const auto& w) {
    return w->place.Holds(ring_.mouse.column, ring_.mouse.line);
  });
  if (window == windows.rend()) return nullptr;
  place = {ring_.mouse.column - (*window)->place.column, ring_.mouse.line - (*window)->place.line};
  for (auto at = controls_.rbegin(); at != controls_.rend(); ++at) {
    const Layer& layer = (*at)->layer();
    if (&(*at)->window() != window->get() || !layer.shown || !(*at)->IsEnabled() ||
        !layer.place.Holds(place.x, place.y))
      continue;
    place.x -= layer.place.column;
    place.y -= layer.place.line;
    return *at;
  }
  return nullptr;
}

bool TextForms::TakeWheel(int step) {
  Point place;
  TextControl* control = step & (kWheelUp | kWheelDown) ? UnderMouse(place) : nullptr;
  return control && control->HandleEvent({.kind = ui::Event::kWheel,
                                          .source = control->number(),
                                          .code = step & kWheelUp ? 1 : -1});
}

bool TextForms::TakeMouse(int buttons) {
  if (buttons & kReleased) {
    // A release belongs to the control that was pressed, even if the mouse has left it since, and
    // goes to onEvent through Note instead of HandleEvent.
    TextControl* pressed = std::exchange(pressed_, nullptr);
    return pressed && pressed->Note({.kind = ui::Event::kRelease, .code = ui::kLeftButton});
  }
  Point place;
  TextControl* control = UnderMouse(place);
  if (!control) return false;
  // Must be set before HandleEvent: if that destroys the control, the destructor clears pressed_,
  // whereas setting it afterwards would leave a dangling pointer.
  pressed_ = control;
  control->HandleEvent({.kind = ui::Event::kPress,
                        .source = control->number(),
                        .code = buttons & 7,
                        .modifiers = (buttons & kMouseShift ? ui::kShift : 0) |
                                     (buttons & kMouseCtrl ? ui::kControl : 0),
                        .x = place.x,
                        .y = place.y,
                        .twice = (buttons & kDoubleClick) != 0});
  return true;
}

}  // namespace vlt
