// Lays out texts, drawings and pictures on the pages of a PDF file, for both writers.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "devices/page/page_target.h"
#include "devices/pdf/pdf_document.h"
#include "drawing/drawing.h"

namespace vlt {

class Interpreter;

// Differences between the two writers that programs can see.
struct PdfRules {
  bool hasBold;               // 'BB'
  std::string_view cellOf;    // a cell is as wide as this letter
  std::string_view lastFace;  // replaces a font that can't be found
  bool keepsAborted;          // 'AB' ends the file instead of discarding it
};
inline constexpr PdfRules kWriterRules = {false, "0", "Courier", false};
inline constexpr PdfRules kLibraryRules = {true, "a", "Helvetica", true};

class PdfPages : public PageTarget {
 public:
  PdfPages(Interpreter& in, std::unique_ptr<PdfDocument> document, const PdfOptions& options,
           const PdfRules& rules);

  void EndPage() override;
  Size PageSize() const override;
  GridRules Grid() const override { return {.countsLineGap = true}; }
  Font FontOf(const Font& wish) const override;
  bool IsProportional(const Font& font) const override;
  int FineCellWidth(const Font& font) const override;
  int FineLineHeight(const Font& font) const override {
    return static_cast<int>(font.height) * 1000;
  }
  bool HasBold() const override { return rules_.hasBold; }
  std::optional<Font> DrawnFont() const override {
    return hasFont_ ? std::optional(drawnFont_) : std::nullopt;
  }
  double Width(std::string_view text, const Font& font) const override;
  Size TextSize(std::string_view text, std::string_view font, int width,
                const PageState& state) override;
  std::string Fonts(std::string_view query) const override;

  void Text(Point at, std::string_view text, const TextLook& look, double cell) override;
  void Fill(Box place, Rgb colour) override;
  void Draw(uint8_t kind, std::string_view data, const PageState& state) override;
  void Set(std::string_view name, std::string_view value, const PageState& state) override;

  bool IsEmpty() const { return pages_ == 0; }
  const PdfRules& rules() const { return rules_; }
  void Finish();

 private:
  struct PlacedText {
    Box box;  // its size may be 0, and only aligns the lines
    std::string text;
    TextLook look;
    TextFlags flags;
    double fineWidth = 0, fineHeight = 0;  // limits for its lines, see FineRoom
    double across = 1;                     // width of its letters, relative to the font's own
    size_t hot = std::string::npos;        // the letter that is underlined
  };
  struct KnownFont {
    Font asked;  // its face, bold and italic count
    const PdfFont* font;
  };
  struct StoredPicture {  // its number is its place in the list, from 1 on
    std::string key;      // identifies its contents when it was drawn first
    double width, height;
  };

  void StartPage();
  int X(int x) const { return options_.left + x; }
  int Y(int y) const { return options_.height - options_.top - y; }
  Point Corner(Point at) const { return {X(at.x), Y(at.y)}; }
  PdfPoint OnPage(PdfPoint at) const {
    return {options_.left + at.x, options_.height - options_.top - at.y};
  }

  // Texts (pdf_text.cc)
  const PdfFont& FontFor(const Font& font) const;
  std::vector<std::string> LinesOf(std::string_view whole, const Font& font, double fineWidth,
                                   bool wraps) const;
  void DrawText(PlacedText text);
  void DrawTextLines(const PlacedText& text, const std::vector<std::string>& lines, int x, int y);
  void DrawTextBox(const TextDrawing& text, const PageState& state);

  // Shapes and pictures (pdf_drawings.cc, pdf_pictures.cc)
  void DrawPath(std::vector<PathStep> path, bool isFilled);
  void DrawRound(const RoundDrawing& round, const PageState& state);
  void DrawFrame(const FrameDrawing& frame, const PageState& state);
  void DrawPicture(const PictureDrawing& picture, const PageState& state);
  int Store(const PictureDrawing& drawing, double pointsForUnit);
  int StoreJpeg(const std::string& name);

  Interpreter& in_;
  const std::unique_ptr<PdfDocument> document_;
  const PdfOptions options_;
  const PdfRules rules_;

  bool isOpen_ = false;
  int pages_ = 0;
  std::vector<Bookmark> bookmarks_;
  mutable std::vector<KnownFont> fonts_;
  std::vector<StoredPicture> pictures_;
  // Cache: the pictures that were drawn last are most likely to be drawn again.
  std::vector<std::pair<Picture, int>> recent_;

  Pen pen_;
  Rgb fill_ = kWhite;
  bool fills_ = true;
  FontRequest font_;  // of drawn texts
  Font drawnFont_ = {.face = "Courier", .height = 12, .ofLetters = true};
  bool hasFont_ = false;
};

// In points, limited to a distance that is off every page but can still be added up.
inline double PointsOf(int units, const PageState& state) {
  constexpr double kFar = 1'000'000;
  return std::clamp(double(units) * state.fineCellWidth / 16000, -kFar, kFar);
}
inline PdfPoint PointsOf(Point units, const PageState& state) {
  return {PointsOf(units.x, state), PointsOf(units.y, state)};
}
// For texts and frames, which stand at whole points.
inline Point WholePointsOf(Point units, const PageState& state) {
  const PdfPoint exact = PointsOf(units, state);
  return {static_cast<int>(exact.x), static_cast<int>(exact.y)};
}

}  // namespace vlt
