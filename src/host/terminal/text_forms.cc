#include "host/terminal/text_forms.h"

#include <algorithm>

#include "host/terminal/key_definitions.h"
#include "host/terminal/screen.h"
#include "host/terminal/ui_keys.h"

namespace vlt {

TextControl::TextControl(TextForms& forms, TextWindow& window, Box place)
    : forms_(forms), window_(window), id_(++forms.lastId_) {
  forms_.controls_.push_back(this);
  window_.layers.push_back(&layer_);
  layer_.paint = [this] { Paint(); };
  PlaceLayer(place);
}

TextControl::~TextControl() {
  if (forms_.focused_ == this) forms_.focused_ = nullptr;
  std::erase(forms_.controls_, this);
  std::erase(window_.layers, &layer_);
  window_.MarkAll();
}

bool TextControl::HasFocus() const {
  return forms_.focused_ == this;
}

void TextControl::PlaceLayer(Box place) {
  layer_.place = {place.x, place.y, std::max(place.width, 1), std::max(place.height, 1)};
  layer_.cells.assign(static_cast<size_t>(layer_.place.width * layer_.place.height), Cell());
  window_.MarkAll();
}

void TextControl::ChangeLayer(const ui::ViewState& state) {
  using ui::ViewState;
  if (state.shown != ViewState::kKeep) layer_.shown = state.shown == ViewState::kOn;
  if (state.enabled != ViewState::kKeep) enabled_ = state.enabled == ViewState::kOn;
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

Attributes TextControl::Look() const {
  const Attributes usual = window_.controlLook.value_or(window_.normal);
  return enabled_ ? usual : usual.With(kDim);
}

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

bool TextForms::HasControls(const TextWindow& window) const {
  return std::any_of(controls_.begin(), controls_.end(),
                     [&](const TextControl* control) { return &control->window() == &window; });
}

bool TextForms::TakeKey(std::string_view key) {
  if (key.size() == 3 && key[0] == '\0' && key[1] == '\xFF')
    return TakeMouse(static_cast<uint8_t>(key[2]));
  if (!focused_ || &focused_->window() != &screen_.window()) return false;
  ui::Event event{.source = focused_->number()};
  if (key.size() == 3 && key[0] == '\0') {
    event.code = UiKey(static_cast<uint8_t>(key[2]));
    event.modifiers = (key[1] & kShift ? ui::kShift : 0) | (key[1] & kCtrl ? ui::kControl : 0);
  } else if (key.size() == 1) {
    const auto byte = static_cast<uint8_t>(key[0]);
    if (byte >= ' ') {
      event.kind = ui::Event::kText;
      event.text.assign(1, key[0]);
    } else {
      event.code = byte == '\r'     ? ui::kKeyEnter
                   : byte == '\b'   ? ui::kKeyBackspace
                   : byte == '\t'   ? ui::kKeyTab
                   : byte == '\x1b' ? ui::kKeyEscape
                                    : byte + '@';
      if (event.code < 0x100) event.modifiers = ui::kControl;
    }
  }
  if (event.kind == ui::Event::kKey && event.code == 0) return false;
  return focused_->Take(event);
}

bool TextForms::TakeMouse(int buttons) {
  if (buttons & kReleased) return false;
  TextWindow& window = screen_.window();
  const int column = ring_.mouse.column - window.place.column;
  const int line = ring_.mouse.line - window.place.line;
  for (auto at = controls_.rbegin(); at != controls_.rend(); ++at) {
    TextControl& control = **at;
    const Rectangle& place = control.layer().place;
    const bool hit = &control.window() == &window && control.layer().shown && control.IsEnabled() &&
                     column >= place.column && column < place.right() && line >= place.line &&
                     line < place.bottom();
    if (!hit) continue;
    control.Take({.kind = ui::Event::kPress,
                  .source = control.number(),
                  .code = buttons & 7,
                  .x = column - place.column,
                  .y = line - place.line,
                  .twice = (buttons & kDoubleClick) != 0});
    return true;
  }
  return false;
}

}  // namespace vlt
