// Pages that are drawn on a canvas: paper and pictures.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "devices/page/page_target.h"
#include "devices/paper/paper.h"
#include "drawing/font_list.h"
#include "drawing/painter.h"

namespace vlt {

// Left, top, right and bottom, in thousandths of an inch.
using PageMargins = std::array<int, 4>;

struct CanvasPage {
  Size sheet;                     // as a whole
  double sheetDotsPerInch = 600;  // more than dotsPerInch if everything is printed smaller
  PageMargins ownMargins = {};    // of the printer: they turn with the sheet
  // Those that the program has named, or -1. They stay left, top, right and bottom.
  PageMargins namedMargins = {-1, -1, -1, -1};
  Point offset;                               // moves what is printed, in thousandths of an inch
  int dotsPerInch = 600;                      // in which fonts and cells are measured
  Font font;                                  // of the first text
  int fineCellWidth = 0, fineLineHeight = 0;  // its cells
  bool forces6x10 = false;                    // a cell of other fonts is six tenths as wide as high
  std::string cellOf = "0";                   // else as wide as this letter

  Box TextArea() const;  // within the margins; the offset moves it
  void Turn();           // the sheet, from upright to wide or back
};

class CanvasTarget : public PageTarget {
 public:
  CanvasTarget(std::unique_ptr<Sheet> sheet, const CanvasPage& page, bool hasPages);

  void EndPage() override;
  bool HasPages() const override { return hasPages_; }
  bool Run(uint16_t code) override;
  Size PageSize() const override {
    const Box area = page_.TextArea();
    return {area.width, area.height};
  }
  int DotsPerInch() const override { return page_.dotsPerInch; }
  GridRules Grid() const override {
    return {.countsPartialCells = page_.forces6x10, .printsLineGap = page_.forces6x10};
  }
  int BarWidth(int cell) const override { return 2 * (cell / 16 + 1); }
  Font FontOf(const Font& wish) const override { return wish; }
  bool IsProportional(const Font& font) const override;
  int FineCellWidth(const Font& font) const override;
  int FineLineHeight(const Font& font) const override;
  double Width(std::string_view text, const Font& font) const override;
  std::optional<Font> DrawnFont() const override;
  Size TextSize(std::string_view text, std::string_view font, int width,
                const PageState& state) override;
  std::string Fonts(std::string_view query) const override { return SystemFontList(query); }

  void Text(Point at, std::string_view text, const TextLook& look, double cell) override;
  void Fill(Box place, Rgb colour) override;
  void Draw(uint8_t kind, std::string_view data, const PageState& state) override;
  void SetOffset(Point offset) override;
  void Set(std::string_view name, std::string_view value, const PageState&) override;

  Sheet& sheet() {
    PrintLine();
    return *sheet_;
  }
  bool IsEmpty() const { return isEmpty_; }  // the present sheet
  std::function<Picture(std::string_view name, const PictureRoom& room)> loadPicture;
  // For pages on paper from another source. Null: the same sheet goes on.
  std::function<std::unique_ptr<Sheet>(std::string_view source, Size page)> newSheet;

 private:
  // Texts in cells of one line, which are drawn at once with blanks between them.
  struct Line {
    Point at;
    std::string text;
    TextLook look;
    double cell = 0;
  };
  bool Continues(const Line& line) const;  // the open one
  void PrintLine();
  void TurnNext(bool isWide);
  Point OnSheet(Point at) const;
  FontPlace FontsOf(const PageState& state) const;

  std::unique_ptr<Sheet> sheet_;
  CanvasPage page_;
  std::optional<Painter> painter_;
  mutable std::optional<std::pair<Font, bool>> lastProportional_;
  Line line_;
  const bool hasPages_;
  bool isEmpty_ = true, hasFont_ = false;
  bool turnsNext_ = false;  // the next page is the other way round
  std::string nextSource_;
};

}  // namespace vlt
