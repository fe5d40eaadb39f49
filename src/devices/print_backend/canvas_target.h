// Pages that are drawn on a canvas: paper and pictures.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "devices/page/page_target.h"
#include "devices/print_backend/paper.h"
#include "drawing/font_list.h"
#include "drawing/painter.h"

namespace vlt {

// Left, top, right and bottom, in thousandths of an inch.
using PageMargins = std::array<int, 4>;

struct CanvasPage {
  Size sheet;                     // the whole sheet, in dots
  double sheetDotsPerInch = 600;  // more than dotsPerInch if everything is printed smaller
  PageMargins ownMargins = {};    // of the printer: they turn with the sheet
  // Margins that the program has named, or -1. They stay left, top, right and bottom if the sheet
  // turns.
  PageMargins namedMargins = {-1, -1, -1, -1};
  Point offset;                               // moves what is printed, in thousandths of an inch
  int dotsPerInch = 600;                      // resolution in which fonts and cells are measured
  Font font;                                  // of the first text
  int fineCellWidth = 0, fineLineHeight = 0;  // its cells
  bool forces6x10 = false;                    // cells of other fonts are six tenths as wide as high
  std::string cellOf = "0";                   // otherwise as wide as this letter

  Box TextArea() const;  // inside the margins, moved by the offset
  void Turn();           // from portrait to landscape or back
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
  bool IsEmpty() const { return isEmpty_; }  // the current sheet
  std::function<Picture(std::string_view name, const PictureRoom& room)> loadPicture;
  // Begins a sheet on paper from another source. If it is unset or returns null, the same sheet
  // continues.
  std::function<std::unique_ptr<Sheet>(std::string_view source, Size page)> newSheet;

 private:
  // Texts in the cells of one line, drawn at once with blanks between them.
  struct Line {
    Point at;
    std::string text;
    TextLook look;
    double cell = 0;
  };
  bool Continues(const Line& line) const;  // belongs to the open line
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
  bool turnsNext_ = false;  // the next page has the other orientation
  std::string nextSource_;
};

}  // namespace vlt
