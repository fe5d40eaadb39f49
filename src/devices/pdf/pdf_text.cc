// The texts of a PDF file: lines in a box or at a point, turned, underlined, on a ground of their own.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "base/text.h"
#include "devices/pdf/pdf_writer.h"
#include "drawing/font_list.h"
#include "drawing/text.h"

namespace vlt {
namespace {

constexpr int kEdge = 2;  // between a text and the right edge of its box

const StandardFont& StandardOf(const Font& font) {
  return FindStandardFont(font.face, font.bold, font.italic);
}

int SizeOf(const Font& font) {
  return std::max(static_cast<int>(font.height), 1);
}

// A tab is as wide as 8 blanks, other control characters are blanks.
std::string Printable(std::string_view text) {
  std::string shown;
  for (char c : text) shown.append(c == '\t' ? 8 : 1, static_cast<uint8_t>(c) < ' ' ? ' ' : c);
  return shown;
}

std::vector<std::string> LinesOf(std::string_view text, const Font& font, int width, bool wraps) {
  const int size = SizeOf(font);
  const StandardFont& standard = StandardOf(font);
  const auto fits = [&](std::string_view part) {
    return FineWidth(part, standard) * size < width * 1000;
  };
  std::vector<std::string> lines;
  while (!text.empty()) {
    size_t end = width > 0 ? std::min(text.find('\n'), text.size()) : text.size();
    size_t next = std::min(end + 1, text.size());
    if (width > 0 && !fits(text.substr(0, end))) {
      size_t count = 1;
      while (count < end && fits(text.substr(0, count + 1))) ++count;
      const size_t blank = wraps ? text.rfind(' ', count) : text.npos;
      end = next = blank != text.npos && blank > 0 ? blank : count;
      while (wraps && next < text.size() && text[next] == ' ') ++next;
    }
    lines.push_back(Printable(text.substr(0, end)));
    text.remove_prefix(next);
  }
  return lines;
}

}  // namespace

Font PdfWriter::FontOf(const Font& wish) const {
  Font font = wish;
  font.face = StandardOf(wish).family;
  font.height = SizeOf(wish);
  return font;
}

bool PdfWriter::IsProportional(const Font& font) const {
  return StandardOf(font).isProportional;
}

int PdfWriter::FineCellWidth(const Font& font) const {
  return FineWidth("0", StandardOf(font)) * SizeOf(font);
}

double PdfWriter::Width(std::string_view text, const Font& font) const {
  return FineWidth(text, StandardOf(font)) * SizeOf(font) / 1000.0;
}

Size PdfWriter::TextSize(std::string_view text, std::string_view name, int width,
                         const PageState& state) {
  const Font inForce = drawnFont_;
  const FontPlace place = {.lineHeight = static_cast<int>(inForce.height), .usual = inForce};
  const std::optional<FontWish> wish = ParseFontText(name);
  const Font font = wish ? MakeFont(*wish, place, inForce) : inForce;
  const int64_t room = int64_t{width} * state.fineCellWidth / 16000;
  const std::vector<std::string> lines = LinesOf(text, font, static_cast<int>(room), true);
  double widest = 0;
  for (const std::string& line : lines) widest = std::max(widest, Width(line, font));
  const auto units = [&](double points) {
    return static_cast<int>(points * 16000 / state.fineCellWidth);
  };
  return {units(widest), units(static_cast<double>(lines.size()) * SizeOf(font))};
}

std::string PdfWriter::Fonts(std::string_view query) const {
  const bool tells = BeginsIgnoringCase(query, kFontProperties);
  if (!tells && !query.empty()) return FontSizes();
  const std::string_view name = tells ? query.substr(kFontProperties.size()) : query;
  std::string list;
  for (const StandardFont& font : StandardFonts()) {
    if (!name.empty() && !EqualIgnoringCase(name, font.name)) continue;
    list += font.name;
    if (tells) {
      list += font.isProportional ? ":INTERNAL+VARIABLE+ANSI" : ":INTERNAL+FIXED+ANSI";
      if (font.italic) list += "+ITALIC";
      if (font.bold) list += "+BOLD";
    }
    list += ',';
  }
  return list;
}

int PdfWriter::NumberOf(const StandardFont& font) {
  const auto found = std::ranges::find(fonts_, &font, &std::pair<const StandardFont*, int>::first);
  if (found != fonts_.end()) return static_cast<int>(found - fonts_.begin()) + 1;
  fonts_.emplace_back(&font, 0);
  return static_cast<int>(fonts_.size());
}

void PdfWriter::Text(Point at, std::string_view text, const TextLook& look) {
  StartPage();
  DrawText({.box = {at.x, at.y, 0, 0}, .text = std::string(text), .look = look, .flags = {}});
}

void PdfWriter::DrawText(const PlacedText& placed) {
  PlacedText text = placed;
  const int size = SizeOf(text.look.font);
  if (text.box.height > 0 && text.box.height < size) {
    if (text.flags.wrapped) return;
    text.box.height = size;
  }
  if (text.flags.hotLetters) text.text = WithoutHotMarks(text.text);
  std::vector<std::string> lines =
      LinesOf(text.text, text.look.font, text.box.width, text.flags.wrapped);
  const size_t most = text.box.height > 0 ? static_cast<size_t>(text.box.height / size) : 1;
  if (lines.size() > most) lines.resize(most);
  const int height = static_cast<int>(lines.size()) * size;
  if (text.flags.centred && text.box.height > height) text.box.y += (text.box.height - height) / 2;

  // From the upper edge to the foot of the letters there is a quarter less than their size.
  const int foot = -size + size / 4 - 1;
  const int x = X(text.box.x), y = Y(text.box.y), angle = text.look.font.angle;
  if (angle == 0) return DrawTextLines(text, lines, x, y + foot);
  const double turn = angle * std::numbers::pi / 180, across = std::cos(turn), up = std::sin(turn);
  Add("q " + Decimals(across, 6) + " " + Decimals(up, 6) + " " + Decimals(-up, 6) + " " +
      Decimals(across, 6) + " " + Operation({x, y}, "cm"));
  DrawTextLines(text, lines, 0, foot);
  Add("Q");
}

void PdfWriter::DrawTextLines(const PlacedText& text, const std::vector<std::string>& lines, int x,
                              int y) {
  const TextLook& look = text.look;
  const int size = SizeOf(look.font), room = text.box.width;
  const auto widthOf = [&](const std::string& line) {
    return static_cast<int>(Width(line, look.font));
  };
  const auto leftOf = [&](const std::string& line) {
    if (text.flags.centred) return x + (room - widthOf(line)) / 2;
    return text.flags.right ? x + room - widthOf(line) - kEdge : x;
  };
  if (look.filled && !lines.empty()) {
    int left = leftOf(lines[0]), widest = 0;
    for (const std::string& line : lines) {
      left = std::min(left, leftOf(line));
      widest = std::max(widest, widthOf(line));
    }
    const int height = static_cast<int>(lines.size()) * size;
    Add("q " + ColourOperands(look.behind) + " rg");
    Add(Operation({left, y - size / 4 - height + size, widest, height}, "re f Q"));
  }

  bool isOpen = false;
  Point from;  // moves are counted from the line before
  for (const std::string& line : lines) {
    if (!std::exchange(isOpen, true)) {
      from = {};
      Add("BT");
      Add(ColourOperands(look.colour) + " RG");
      Add(ColourOperands(look.colour) + " rg");
      Add("/F" + std::to_string(NumberOf(StandardOf(look.font))) + " " + std::to_string(size) +
          " Tf");
    }
    const Point at = {leftOf(line), y};
    Add(std::to_string(at.x - from.x) + " " + std::to_string(at.y - from.y) + " Td" +
        PdfString(line) + " Tj");
    from = at;
    y -= size;
    if (!look.font.underlined) continue;
    isOpen = false;
    Add("ET");
    Add("q " + ColourOperands(look.colour) + " RG " + (size < 8 ? "0" : "1") + " w");
    Add(Operation({at.x, at.y - 1}, "m ") + Operation({at.x + widthOf(line), at.y - 1}, "l S Q"));
  }
  if (isOpen) Add("ET");
}

}  // namespace vlt
