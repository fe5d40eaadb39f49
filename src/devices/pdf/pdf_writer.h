// Writes pages into a PDF file by itself, with the 14 fonts that need not be in it. It takes little time, and only
// the open page and the pictures stand in memory.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "devices/page/page_target.h"
#include "devices/pdf/pdf_file.h"
#include "devices/pdf/standard_fonts.h"
#include "drawing/drawing.h"

struct z_stream_s;

namespace vlt {

class Interpreter;

struct PdfOptions {
  std::string file;
  int width = 612, height = 792;                     // points
  int left = 18, top = 18, right = 18, bottom = 18;  // margins
  bool compresses = true;
  std::string title, subject, author, producer, creator, keywords;
};

class PdfWriter : public PageTarget {
 public:
  PdfWriter(Interpreter& in, File file, const PdfOptions& options);
  ~PdfWriter() override;

  void EndPage() override;
  Size PageSize() const override;
  Font FontOf(const Font& wish) const override;
  bool IsProportional(const Font& font) const override;
  int FineCellWidth(const Font& font) const override;
  int FineLineHeight(const Font& font) const override {
    return static_cast<int>(font.height) * 1000;
  }
  bool HasBold() const override { return false; }
  std::optional<Font> DrawnFont() const override {
    return hasFont_ ? std::optional(drawnFont_) : std::nullopt;
  }
  double Width(std::string_view text, const Font& font) const override;
  Size TextSize(std::string_view text, std::string_view font, int width,
                const PageState& state) override;
  std::string Fonts(std::string_view query) const override;

  void Text(Point at, std::string_view text, const TextLook& look) override;
  void Fill(Box place, Rgb colour) override;
  void Draw(uint8_t kind, std::string_view data, const PageState& state) override;
  void Set(std::string_view name, std::string_view value, const PageState& state) override;

  bool IsEmpty() const { return pages_.empty(); }
  void Finish();
  void Remove(const std::string& path) { file_.Remove(path); }

 private:
  struct PlacedText {
    Box box;  // its size may be 0
    std::string text;
    TextLook look;
    TextFlags flags;
  };
  struct StoredPicture {  // drawn once or often, it stands in the file once
    std::string name;     // of a JPEG file and its version
    Picture picture;      // of any other
    int width, height;
    std::vector<std::string> lines;
    std::string bytes;
  };
  struct Bookmark {
    std::string title;
    std::vector<Bookmark> inside;
    int page = 0, number = 0;
    Point place;
    Attributes look;
    Rgb colour;
  };

  void StartPage();
  void Add(std::string line) { content_.append(line).append("\r\n"); }
  std::string Compressed(std::string_view bytes);
  int X(int x) const { return options_.left + x; }
  int Y(int y) const { return options_.height - options_.top - y; }

  // Texts (pdf_text.cc)
  int NumberOf(const StandardFont& font);
  void DrawText(const PlacedText& text);
  void DrawTextLines(const PlacedText& text, const std::vector<std::string>& lines, int x, int y);

  // Shapes and pictures (pdf_drawings.cc)
  void BeginPath();
  void FinishPath(bool fills);
  void DrawLine(Point from, Point to);
  void DrawPolygon(const std::vector<Point>& places, const PageState& state);
  void DrawRectangle(Point from, Point to);
  void DrawRound(const RoundDrawing& round, const PageState& state);
  void DrawSlice(Point centre, int radius, const RoundDrawing& round);
  void DrawPicture(const PictureDrawing& picture, const PageState& state);
  void DrawTextBox(const TextDrawing& text, const PageState& state);
  const StoredPicture& Store(const std::string& name, size_t& number);
  StoredPicture StoreJpeg(const std::string& path) const;
  StoredPicture StorePixels(const Picture& picture);

  void WriteFonts();
  void WritePictures();
  int WriteOutline();
  void WriteBookmarks(std::vector<Bookmark>& level, int parent);

  Interpreter& in_;
  const PdfOptions options_;
  PdfFile file_;
  std::unique_ptr<z_stream_s> zip_;

  std::string content_;  // of the open page
  bool isOpen_ = false;
  std::vector<int> pages_;  // the objects of their contents
  int firstPage_ = 0;       // the object

  std::vector<std::pair<const StandardFont*, int>> fonts_;  // with their objects
  std::vector<StoredPicture> pictures_;
  std::vector<Bookmark> bookmarks_;

  Pen pen_;
  Rgb fill_ = kWhite;
  bool fills_ = true;
  FontWish font_;  // of drawn texts
  Font drawnFont_;
  bool hasFont_ = false;
};

}  // namespace vlt
