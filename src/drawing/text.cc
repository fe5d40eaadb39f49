/*
 * Breaks text into lines, measures it and draws lines with an underlined hot letter. BreakText()
 * cuts at line ends first and then lets FittingWords() divide each line by width; MeasureText()
 * adds up the same lines, so both agree on the layout. WithoutHotMarks() is the one place that
 * decides which characters remain visible, for measuring as well as for drawing. TurnedBounds()
 * stands apart and only computes a box.
 */
#include "drawing/text.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/text.h"

namespace vlt {
namespace {

// Returns how much of the text fits into the width: whole words, at least one.
size_t FittingWords(Canvas& canvas, std::string_view text, const Font& font, int width,
                    const TextFlags& flags) {
  // Marks take no room on the canvas, so they must not count towards the width.
  const auto widthOf = [&](std::string_view part) {
    return (flags.hotLetters ? canvas.Measure(WithoutHotMarks(part), font)
                             : canvas.Measure(part, font))
        .width;
  };
  size_t fits = 0;
  for (size_t at = 0; at < text.size();) {
    // Blanks belong to the word after them. "aa bb cc" can end at 2, 5 or 8; if only "aa bb" fits,
    // the result is 5.
    const size_t word = std::min(text.find_first_not_of(' ', at), text.size());
    const size_t end = std::min(text.find(' ', word), text.size());
    // The first word is accepted unmeasured. Otherwise a word wider than the line would return 0,
    // and BreakText() would never advance.
    if (fits > 0 && widthOf(text.substr(0, end)) > width) break;
    fits = at = end;
  }
  return fits;
}

}  // namespace

std::vector<std::string_view> BreakText(Canvas& canvas, std::string_view text, const Font& font,
                                        int width, const TextFlags& flags) {
  std::vector<std::string_view> lines;
  for (;;) {
    const size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = TrimRight(text.substr(0, end), '\r');
    // Runs at least once, so an empty line still gives an entry: "a\n\nb" has three lines, and
    // "a\n" has two. The entries point into `text`, which must outlive them.
    do {
      const size_t fits = width > 0 ? FittingWords(canvas, line, font, width, flags) : line.size();
      lines.push_back(line.substr(0, fits));
      line = fits < line.size() ? TrimLeft(line.substr(fits)) : std::string_view();
    } while (!line.empty());
    if (end == text.size()) return lines;
    text.remove_prefix(end + 1);
  }
}

Size MeasureText(Canvas& canvas, std::string_view text, const Font& font, int width) {
  Size size;
  for (std::string_view line : BreakText(canvas, text, font, width)) {
    const Size one = canvas.Measure(line, font);
    size.width = std::max(size.width, one.width);
    size.height += one.height;
  }
  return size;
}

std::string WithoutHotMarks(std::string_view text) {
  std::string shown;
  for (size_t i = 0; i < text.size(); ++i) {
    // Skips the mark and keeps whatever follows it, even another "&". A mark at the very end
    // vanishes.
    if (text[i] == '&' && ++i == text.size()) break;
    shown += text[i];
  }
  return shown;
}

std::string ShownText(std::string_view text, const TextFlags& flags) {
  return flags.hotLetters ? WithoutHotMarks(text) : std::string(text);
}

void DrawLine(Canvas& canvas, Point at, std::string_view text, const TextLook& look,
              bool hotLetters) {
  // Finds the first single mark, passing over pairs: in "A&&B&C" it skips the pair at 1 and stops
  // at 4, so C is underlined.
  size_t mark = hotLetters ? text.find('&') : text.npos;
  while (mark < text.size() && text.substr(mark, 2) == "&&") mark = text.find('&', mark + 2);
  if (mark >= text.size() || mark + 1 == text.size())
    return canvas.Text(at, hotLetters ? WithoutHotMarks(text) : std::string(text), look);

  const std::string before = WithoutHotMarks(text.substr(0, mark));
  const std::string_view hot = text.substr(mark + 1, 1);
  TextLook underlined = look;
  underlined.font.underlined = true;
  const auto draw = [&](std::string_view part, const TextLook& partLook) {
    if (part.empty()) return;
    canvas.Text(at, part, partLook);
    // Moves on by the width of the part just drawn, so the next one follows it directly.
    at.x += canvas.Measure(part, look.font).width;
  };
  draw(before, look);
  draw(hot, underlined);
  draw(WithoutHotMarks(text.substr(mark + 2)), look);
}

Box TurnedBounds(Box box, int angle) {
  const double turn = angle * std::numbers::pi / 180;
  const double across = std::cos(turn), down = std::sin(turn);
  // The corners, relative to the one that stays.
  const double x[] = {0, across * box.width, down * box.height,
                      across * box.width + down * box.height};
  // y grows downwards, so a counterclockwise turn lifts the upper right corner. At 90 degrees, a
  // box of 10 by 4 becomes 4 wide and 10 high and starts 10 above its old corner.
  const double y[] = {0, -down * box.width, across * box.height,
                      across * box.height - down * box.width};
  const auto [left, right] = std::ranges::minmax(x);
  const auto [top, bottom] = std::ranges::minmax(y);
  constexpr double kNothing = 1e-6;  // above the rounding error of the sine of 180 degrees
  const int minX = static_cast<int>(std::floor(left + kNothing));
  const int minY = static_cast<int>(std::floor(top + kNothing));
  return {box.x + minX, box.y + minY, static_cast<int>(std::ceil(right - kNothing)) - minX,
          static_cast<int>(std::ceil(bottom - kNothing)) - minY};
}

}  // namespace vlt
