// Text in a PDF file: lines in a box or at a point, rotated, underlined, on a background of their
// own.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "base/text.h"
#include "devices/pdf/pdf_pages.h"
#include "drawing/font_list.h"
#include "drawing/palette.h"
#include "drawing/text.h"

namespace vlt {
namespace {

constexpr int kEdge = 2;  // between a text and the right edge of its box

// Returns the distance between lines, in whole points. Only the letters of 'CP' have fractional
// sizes.
int LineOf(const Font& font) {
  return static_cast<int>(std::ceil(font.height));
}

// Drawn text has whole sizes of at least one point: 9.7 becomes 9, and 0.4 becomes 1.
Font InPoints(Font font) {
  font.height = std::max(std::floor(font.height), 1.0);
  return font;
}

// A tab becomes 8 blanks, any other control character one. Only a box has several lines.
std::string Printable(std::string_view text, bool keepsLineEnds) {
  const auto isControl = [&](char c) {
    return static_cast<uint8_t>(c) < ' ' && !(keepsLineEnds && c == '\n');
  };
  if (std::ranges::none_of(text, isControl)) return std::string(text);
  std::string shown;
  // A line end that is kept isn't a control character here, so it is copied as it is.
  for (char c : text) shown.append(c == '\t' ? 8 : 1, isControl(c) ? ' ' : c);
  return shown;
}

// Decides what fits into one side of a text box: whatever is smaller than the result, in thousandths of a point.
// Measuring rounds down to units, so a text that measures as many units as the side is up to one unit longer.
// Returns 0, for no limit, if the box has no such side.
double FineRoom(int units, const PageState& state) {
  // With cells 8000 wide, a unit is 500 thousandths. A side of 10 units gives 5500, and a text of
  // 5499, which TextSize reports as 10 units, still fits.
  return units > 0 ? (units + 1.0) * state.fineCellWidth / 16 : 0;
}

}  // namespace

const PdfFont& PdfPages::FontFor(const Font& font) const {
  // Height and angle don't matter for the choice, so fonts that differ just in these share an
  // entry.
  for (const KnownFont& known : fonts_)
    if (known.asked.face == font.face && known.asked.bold == font.bold &&
        known.asked.italic == font.italic)
      return *known.font;
  // Goes from the exact font to the roughest substitute: a standard font, one that the document
  // finds, the closest standard family, then the writer's last resort. That one has to be a
  // standard font, as the result is dereferenced.
  const PdfFont* found = FindStandardFont(font.face, font.bold, font.italic);
  if (!found) found = document_->FindFont(font.face, font.bold, font.italic);
  if (!found) found = FindStandardFont(StandardFaceFor(font.face), font.bold, font.italic);
  if (!found) found = FindStandardFont(rules_.lastFace, font.bold, font.italic);
  // Substitutes are remembered too, so a missing font is searched for once. Callers get a
  // reference to the font itself, not to this entry, so the list may grow.
  fonts_.push_back({font, found});
  return *found;
}

std::vector<std::string> PdfPages::LinesOf(std::string_view whole, const Font& font,
                                           double fineWidth, bool wraps) const {
  // A width of 0 means no limit: line ends turn into blanks, and the text stays on one line.
  const std::string printable = Printable(whole, fineWidth > 0);
  std::string_view text = printable;
  const PdfFont& letters = FontFor(font);
  const auto fits = [&](std::string_view part) {
    // Must be "less than", since FineRoom returns the first size that is too big.
    return FineWidth(part, letters) * font.height < fineWidth;
  };
  std::vector<std::string> lines;
  while (!text.empty()) {
    size_t end = fineWidth > 0 ? std::min(text.find('\n'), text.size()) : text.size();
    // Skips the line end itself. An empty line in the middle is kept, but a line end after the
    // last line adds none.
    size_t next = std::min(end + 1, text.size());
    if (fineWidth > 0 && !fits(text.substr(0, end))) {
      // Takes at least one letter, even if the box is narrower than that; otherwise the loop would
      // never end.
      size_t count = 1;
      while (count < end && fits(text.substr(0, count + 1))) ++count;
      // The search includes the letter after those that fit: if 5 letters of "hello world" fit,
      // the blank at 5 is found and "hello" stays whole.
      const size_t blank = wraps ? text.rfind(' ', count) : text.npos;
      // A blank at the very start would give an empty line, so the word is cut instead. Without
      // wrapping, the cut is always after the last letter that fits.
      end = next = blank != text.npos && blank > 0 ? blank : count;
      while (wraps && next < text.size() && text[next] == ' ') ++next;
    }
    lines.emplace_back(text.substr(0, end));
    text.remove_prefix(next);
  }
  return lines;
}

Font PdfPages::FontOf(const Font& wish) const {
  Font font = InPoints(wish);
  // Callers learn the family that is really used, which may be a substitute.
  font.face = FontFor(wish).family;
  return font;
}

bool PdfPages::IsProportional(const Font& font) const {
  return FontFor(font).isProportional;
}

int PdfPages::FineCellWidth(const Font& font) const {
  // In thousandths of a point: a letter 600 wide at height 12 gives 7200.
  return static_cast<int>(FineWidth(rules_.cellOf, FontFor(font)) * font.height);
}

double PdfPages::Width(std::string_view text, const Font& font) const {
  return FineWidth(text, FontFor(font)) * font.height / 1000.0;
}

Size PdfPages::TextSize(std::string_view text, std::string_view name, int width,
                        const PageState& state) {
  const FontPlace place = {.lineHeight = static_cast<int>(state.textSize), .usual = drawnFont_};
  const std::optional<FontRequest> wish = ParseFontText(name);
  // Without a font that can be parsed, measures with the font and the flags of drawn texts, as
  // DrawTextBox would use them.
  const Font font = wish ? InPoints(MakeFont(*wish, place, drawnFont_)) : drawnFont_;
  const std::string shown = ShownText(text, wish ? wish->flags : font_.flags);
  // Breaks lines with the same function and limit as DrawText, so a box made from this result
  // holds the text.
  const std::vector<std::string> lines = LinesOf(shown, font, FineRoom(width, state), true);
  int widest = 0;
  for (const std::string& line : lines) widest = std::max(widest, FineWidth(line, FontFor(font)));
  // Thousandths of points are exact, so this agrees with FineRoom.
  const auto units = [&](double fine) { return static_cast<int>(fine * 16 / state.fineCellWidth); };
  return {units(widest * font.height),
          units(static_cast<double>(lines.size()) * font.height * 1000)};
}

std::string PdfPages::Fonts(std::string_view query) const {
  const bool tells = BeginsIgnoringCase(query, kFontProperties);
  // An empty query lists the names, one with the prefix lists properties, and anything else asks
  // for sizes.
  if (!tells && !query.empty()) return FontSizes();
  const std::string_view name = tells ? query.substr(kFontProperties.size()) : query;
  std::string list;
  for (const PdfFont& font : StandardFonts()) {
    // The prefix without a name after it lists all standard fonts.
    if (!name.empty() && !EqualIgnoringCase(name, font.name)) continue;
    list += font.name;
    if (tells) {
      list += font.isProportional ? ":INTERNAL+VARIABLE+ANSI" : ":INTERNAL+FIXED+ANSI";
      if (font.italic) list += "+ITALIC";
      if (font.bold) list += "+BOLD";
    }
    list += ',';
  }
  return tells ? list : list + document_->FontNames();
}

void PdfPages::Text(Point at, std::string_view text, const TextLook& look, double cell) {
  StartPage();
  // A font with fixed width is stretched to the cells of the grid: letters of 7.2 points in cells
  // of 8 get a factor of about 1.11. For a proportional font, 0 leaves the letters as they are.
  const double own = IsProportional(look.font) ? 0 : FineCellWidth(look.font) / 1000.0;
  DrawText({.box = {at.x, at.y, 0, 0},
            .text = std::string(text),
            .look = look,
            .flags = {},
            .across = own > 0 ? cell / own : 1});
}

void PdfPages::DrawTextBox(const TextDrawing& text, const PageState& state) {
  const Point from = WholePointsOf(text.from, state), to = WholePointsOf(text.to, state);
  const TextFlags flags = text.flags.value_or(font_.flags);
  // Reversed corners give a size of 0 instead of a negative one. The limits below come from the
  // units, not from these rounded points, to agree with TextSize.
  DrawText({.box = {from.x, from.y, std::max(to.x - from.x, 0), std::max(to.y - from.y, 0)},
            .text = text.text,
            .look = {.font = drawnFont_,
                     .colour = state.palette.At(ShownForeground(state.look)),
                     .filled = flags.filled,
                     .behind = state.palette.At(ShownBackground(state.look))},
            .flags = flags,
            .fineWidth = FineRoom(text.to.x - text.from.x, state),
            .fineHeight = FineRoom(text.to.y - text.from.y, state)});
}

void PdfPages::DrawText(PlacedText text) {
  const int size = LineOf(text.look.font);
  size_t most = 1;  // one line, even without a height
  if (text.fineHeight > 0) {
    // Counts the lines that stay below the limit: with lines of 12 points, 36500 allows 3, but
    // exactly 36000 allows 2.
    const double fitting = std::ceil(text.fineHeight / (size * 1000.0)) - 1;
    // Wrapped text disappears if not even one line fits, while other text still shows its first
    // line.
    if (fitting < 1 && text.flags.wrapped) return;
    most = static_cast<size_t>(std::max(fitting, 1.0));
  }
  if (text.flags.hotLetters) {
    size_t mark = text.text.find('&');
    // A doubled mark stands for the character itself, so the search continues after both.
    while (mark < text.text.size() && text.text.compare(mark, 2, "&&") == 0)
      mark = text.text.find('&', mark + 2);
    // Counted without marks, before they are removed from the text itself: in "E&xit" the hot
    // letter is number 1, the x.
    if (mark < text.text.size()) text.hot = WithoutHotMarks(text.text.substr(0, mark)).size();
    text.text = WithoutHotMarks(text.text);
  }
  std::vector<std::string> lines =
      LinesOf(text.text, text.look.font, text.fineWidth, text.flags.wrapped);
  if (lines.size() > most) lines.resize(most);
  const int height = static_cast<int>(lines.size()) * size;
  // Centres vertically as well, but never moves the text above the upper edge of its box.
  if (text.flags.centred && text.box.height > height) text.box.y += (text.box.height - height) / 2;

  // The baseline is three quarters of the size below the upper edge.
  const int foot = -size + size / 4 - 1;
  const Point corner = Corner({text.box.x, text.box.y});
  const int angle = text.look.font.angle;
  // For a size of 12 the first baseline is 10 points below the corner.
  if (angle == 0) return DrawTextLines(text, lines, corner.x, corner.y + foot);
  const double turn = angle * std::numbers::pi / 180;
  // After the turn the corner is the origin, so the lines start at x = 0. TurnBack must follow, or
  // whatever is drawn next would be rotated too.
  document_->Turn(corner, std::cos(turn), std::sin(turn));
  DrawTextLines(text, lines, 0, foot);
  document_->TurnBack();
}

void PdfPages::DrawTextLines(const PlacedText& text, const std::vector<std::string>& lines, int x,
                             int y) {
  const TextLook& look = text.look;
  const int size = LineOf(look.font), room = text.box.width;
  const auto widthOf = [&](const std::string& line) {
    // Whole points, including the stretching, so that the alignment, background and underline
    // agree.
    return static_cast<int>(Width(line, look.font) * text.across);
  };
  const auto leftOf = [&](const std::string& line) {
    // Being centred takes precedence over the right edge. If the box has no width, the line is
    // centred around x.
    if (text.flags.centred) return x + (room - widthOf(line)) / 2;
    return text.flags.right ? x + room - widthOf(line) - kEdge : x;
  };
  // One background for all lines, as wide as the widest, drawn first so that it doesn't cover the
  // letters. For two lines of 12 with the first baseline at 100, it reaches from 85 to 109.
  if (look.filled && !lines.empty()) {
    int left = leftOf(lines[0]), widest = 0;
    for (const std::string& line : lines) {
      left = std::min(left, leftOf(line));
      widest = std::max(widest, widthOf(line));
    }
    const int height = static_cast<int>(lines.size()) * size;
    document_->Fill({left, y - size / 4 - height + size, widest, height}, look.behind);
  }

  bool isOpen = false;
  for (const std::string& line : lines) {
    // Lines share one text object until an underline interrupts it; the next line then opens
    // another.
    if (!std::exchange(isOpen, true))
      document_->BeginText(FontFor(look.font), look.font.height, text.across, look.colour);
    const Point at = {leftOf(line), y};
    document_->ShowText(at, line);
    y -= size;
    // Compares addresses, so an equal line further down isn't taken for the first. A hot letter
    // that was wrapped to a later line gets no underline.
    const bool isHot = &line == &lines.front() && text.hot < line.size();
    if (!look.font.underlined && !isHot) continue;
    isOpen = false;
    // PDF allows no paths inside a text object, so it has to end before the line is drawn.
    document_->EndText();
    int from = at.x, to = at.x + widthOf(line);
    if (!look.font.underlined) {
      // Measures the text before the hot letter and the text including it, which gives the two
      // ends of its underline.
      from += widthOf(line.substr(0, text.hot));
      to = at.x + widthOf(line.substr(0, text.hot + 1));
    }
    document_->Underline({from, at.y - 1}, {to, at.y - 1}, size < 8 ? 0 : 1, look.colour);
  }
  // Still open if the last line had no underline; without any lines it was never opened.
  if (isOpen) document_->EndText();
}

}  // namespace vlt
