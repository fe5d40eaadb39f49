// The output of a page channel: a PDF file, paper or a picture.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "drawing/attributes.h"
#include "drawing/canvas.h"

namespace vlt {

class Palette;

// The state of the page's text, as far as drawings need it.
struct PageState {
  const Palette& palette;
  Attributes look;
  int fineCellWidth;  // a drawing's unit is a sixteenth of it
  int fineLineHeight;
  double textSize;  // of the font in which text is printed
  Point pen;        // where the next character would stand
};

// How a page is divided into lines and columns.
struct GridRules {
  bool countsPartialCells = false;  // an incomplete cell at the edge counts as one
  // Two ways to add the gap of '!P' to each line: move the lines apart, or only count fewer of
  // them.
  bool printsLineGap = false, countsLineGap = false;
};

// Positions are counted from the corner where printing begins, in points of a PDF file or dots of
// paper. Values called "fine" are thousandths of these.
class PageTarget {
 public:
  virtual ~PageTarget() = default;

  virtual void EndPage() = 0;                     // later output begins the next page
  virtual bool HasPages() const { return true; }  // a picture continues after its last line
  // Carries out a mnemonic of this target. Returns false if the program's definition of it runs
  // too.
  virtual bool Run(uint16_t /*code*/) { return false; }
  virtual Size PageSize() const = 0;
  virtual int DotsPerInch() const { return 72; }
  virtual GridRules Grid() const = 0;
  // Returns how thick the lines of line-drawing characters are, in cells of that width.
  virtual int BarWidth(int /*cell*/) const { return 1; }

  // Font heights are those of letters. For an unknown face, FontOf returns the one that the target
  // uses instead.
  virtual Font FontOf(const Font& wish) const = 0;
  virtual bool IsProportional(const Font& font) const = 0;
  virtual int FineCellWidth(const Font& font) const = 0;
  virtual int FineLineHeight(const Font& font) const = 0;
  virtual bool HasBold() const { return true; }  // for 'BB'
  virtual double Width(std::string_view text, const Font& font) const = 0;

  // Returns the font that was chosen for drawn texts, which 'DF' selects for all text.
  virtual std::optional<Font> DrawnFont() const = 0;
  // Measures a text in a font as FONT= names it, wrapped at `width` unless that is 0. All lengths
  // are in drawing units.
  virtual Size TextSize(std::string_view text, std::string_view font, int width,
                        const PageState& state) = 0;
  virtual std::string Fonts(std::string_view query) const = 0;  // see drawing/font_list.h

  // In a monospaced font, each letter stands in a cell of that width.
  virtual void Text(Point at, std::string_view text, const TextLook& look, double cell) = 0;
  virtual void Fill(Box place, Rgb colour) = 0;
  // Carries out a drawing mnemonic. Throws Error::Position if the target doesn't support it.
  virtual void Draw(uint8_t kind, std::string_view data, const PageState& state) = 0;
  // Moves all later output, by thousandths of an inch.
  virtual void SetOffset(Point /*offset*/) {}
  // Applies the window setting of that name, such as BOOKMARK.
  virtual void Set(std::string_view /*name*/, std::string_view /*value*/, const PageState&) {}
};

}  // namespace vlt
