// What the pages of a channel land on: a PDF file, paper or a picture.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "drawing/attributes.h"
#include "drawing/canvas.h"

namespace vlt {

class Palette;

// What drawings need to know of the page's text.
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
  bool countsPartialCells = false;  // what is left at its edge counts as one more
  // What '!P' adds to a line: it stands that much farther down, or only fewer of them count.
  bool printsLineGap = false, countsLineGap = false;
};

// Places are counted from the corner where printing begins, in points of a PDF file or dots of paper. What is
// called fine is a thousandth of that.
class PageTarget {
 public:
  virtual ~PageTarget() = default;

  virtual void EndPage() = 0;                     // what follows begins the next one
  virtual bool HasPages() const { return true; }  // a picture goes on behind its last line
  // A mnemonic that only this target knows.
  virtual bool Run(uint16_t /*code*/) { return false; }
  virtual Size PageSize() const = 0;
  virtual int DotsPerInch() const { return 72; }
  virtual GridRules Grid() const = 0;
  // How thick the lines are that letters draw in cells of that width.
  virtual int BarWidth(int /*cell*/) const { return 1; }

  // Fonts have heights of letters. An unknown face gives what the target takes in its place.
  virtual Font FontOf(const Font& wish) const = 0;
  virtual bool IsProportional(const Font& font) const = 0;
  virtual int FineCellWidth(const Font& font) const = 0;
  virtual int FineLineHeight(const Font& font) const = 0;
  virtual bool HasBold() const { return true; }  // for 'BB'
  virtual double Width(std::string_view text, const Font& font) const = 0;

  // Chosen for drawn texts; 'DF' takes it for all.
  virtual std::optional<Font> DrawnFont() const = 0;
  // In a font as FONT= names it, wrapped at a width when that is not 0; all in graphics units.
  virtual Size TextSize(std::string_view text, std::string_view font, int width,
                        const PageState& state) = 0;
  virtual std::string Fonts(std::string_view query) const = 0;  // see drawing/font_list.h

  // Where all letters of the font are alike, each stands in a cell of that width.
  virtual void Text(Point at, std::string_view text, const TextLook& look, double cell) = 0;
  virtual void Fill(Box place, Rgb colour) = 0;
  // A drawing mnemonic. Error::Position for one that the target cannot do.
  virtual void Draw(uint8_t kind, std::string_view data, const PageState& state) = 0;
  // Moves all that follows, by thousandths of an inch.
  virtual void SetOffset(Point /*offset*/) {}
  // For the window setting of that name, such as BOOKMARK.
  virtual void Set(std::string_view /*name*/, std::string_view /*value*/, const PageState&) {}
};

}  // namespace vlt
