/*
 * Draws a bar whose lowest line is split into sections of text. The bar is a pane that Open
 * creates on demand; until then the height is 0, and Place and Show do nothing. New texts, section
 * ends or sizes only set isStale_, and the next Show paints the whole bar once. Drawing and mouse
 * positions both take the section borders from EndOf, so they agree.
 */
#include "window/message_bar.h"

#include "drawing/mnemonic_data.h"
#include "drawing/shown_colours.h"
#include "drawing/window_mnemonics.h"

namespace vlt {

static constexpr int kSpace = 4;  // points around a text

void MessageBar::Set(const Screen& screen, uint8_t kind, std::string_view data) {
  MnemonicData bytes(data);
  if (kind == window_mnemonic::kMessageSections) {
    // Ends that the data lacks become 0, so a shorter list also clears the ends set before.
    for (int& end : ends_) end = bytes.left() > 0 ? bytes.Word() : 0;
  } else {
    const int section = bytes.Word();
    const std::string_view text = bytes.CountedText();
    // Nothing is stored, and no bar opens, unless the text is complete and the section is 0 to 3.
    if (bytes.missing || section < 0 || section >= kSections) return screen.Refuse();
    texts_[static_cast<size_t>(section)] = text;
  }
  Open();
}

void MessageBar::SetMessage(std::string_view text) {
  message_ = text;
  Open();
}

ui::View& MessageBar::Open(int lines) {
  isStale_ = true;
  // The number of lines only grows, so a text that opens the bar with the default of 1 doesn't
  // take away lines that hold controls.
  lines_ = std::max(lines_, lines);
  if (!pane_) {
    pane_ = system_.NewPane(inside_, {0, 0, 1, 1});
    pane_->Change({.shown = ui::ViewState::kOn});
  }
  return *pane_;
}

int MessageBar::LineHeight() const {
  if (height_ >= 0) return height_;
  // This needs the pane's canvas, which is why height() tests pane_ first.
  return pane_->canvas().Measure("X", system_.desktop().menuFont).height + 2 * kSpace;
}

int MessageBar::height() const {
  return pane_ ? lines_ * LineHeight() : 0;
}

Box MessageBar::LineOf(int line) const {
  return {0, (lines_ - line) * LineHeight() + 1, width_, LineHeight() - 1};
}

void MessageBar::Place(int y, int width, int x) {
  if (!pane_) return;
  width_ = width;
  pane_->Place({x, y, width, height()});
  isStale_ = true;
}

// Returns the right end of a section in points.
int MessageBar::EndOf(size_t section) const {
  int from = 0;
  for (size_t i = 0; i <= section; ++i) {
    const int end = i < ends_.size() ? ends_[i] : 0;
    if (end == 0) return width_;
    // With cells of 8 points and a width of 400, an end of 10 gives 80, and -10 gives 320. The
    // lower limit `from` keeps the ends in order, so a section that would end further left gets no
    // width.
    from = std::clamp(end * cellWidth_ + (end < 0 ? width_ : 0), from, width_);
  }
  return from;
}

void MessageBar::Show(const Palette& palette) {
  if (!pane_ || !std::exchange(isStale_, false)) return;
  const ui::Desktop& desktop = system_.desktop();
  const Box whole{0, 0, width_, height()}, last = LineOf(1);
  Canvas& canvas = pane_->canvas();
  canvas.Shape({.box = whole}, {.style = Pen::kNone},
               {.pattern = Brush::kSolid, .colour = desktop.face});
  const Point edge[] = {{0, 0}, {width_ - 1, 0}};
  canvas.Lines(edge, {.colour = desktop.border});
  int from = 0;
  for (size_t i = 0; i < kSections && from < width_; ++i) {
    const int end = EndOf(i);
    if (end == from) continue;
    DrawSection(i == 0 && !message_.empty() ? message_ : texts_[i],
                {from, last.y, end - from, last.height}, palette);
    const Point line[] = {{end, last.y + kSpace - 1}, {end, whole.height - kSpace}};
    if (end < width_) canvas.Lines(line, {.colour = desktop.border});
    from = end;
  }
}

// A leading tab centres the text. ESC F n and ESC B n set the text colour and the background colour.
void MessageBar::DrawSection(std::string_view text, Box place, const Palette& palette) {
  const ui::Desktop& desktop = system_.desktop();
  TextLook look{.font = desktop.menuFont, .colour = desktop.faceText};
  Canvas& canvas = pane_->canvas();
  const bool isCentred = text.starts_with('\t');
  if (isCentred) text.remove_prefix(1);
  bool isOnDesktops = true;
  // Each code takes three bytes, and the low four bits of the third select the colour: the digit 1
  // gives colour 1.
  for (; text.size() > 2 && text[0] == '\x1b'; text.remove_prefix(3)) {
    const Rgb colour = palette.At(text[2] & 15);
    if (text[1] == 'F') look.colour = colour;
    if (text[1] == 'B') {
      isOnDesktops = false;
      canvas.Shape({.box = place}, {.style = Pen::kNone},
                   {.pattern = Brush::kSolid, .colour = colour});
    }
  }
  // The text colour is adapted only to the desktop's own background, not to one that the text has
  // set.
  if (isOnDesktops) look.colour = WithContrast(look.colour, desktop.face);
  std::string line(text);  // a section has only one line
  std::ranges::replace(line, '\n', ' ');
  const int free = place.width - canvas.Measure(line, look.font).width;
  canvas.Clip(place);
  // A centred text of 60 points in a section of 100 starts 20 points from its left end. One that
  // is too wide starts at kSpace and is cut off by the clipping.
  canvas.Text({place.x + (isCentred ? std::max(free / 2, kSpace) : kSpace), place.y + kSpace - 1},
              line, look);
  canvas.Clip({});
}

int MessageBar::SectionAt(ui::Id view, int x) const {
  if (!pane_ || pane_->id() != view) return -1;
  // A position exactly on a border belongs to the section at its right, and sections without width
  // are passed over.
  size_t section = 0;
  while (section + 1 < kSections && x >= EndOf(section)) ++section;
  return static_cast<int>(section);
}

}  // namespace vlt
