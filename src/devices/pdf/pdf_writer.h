// Writes a PDF file without a library. It uses the 14 standard fonts, which need not be embedded.
// It is fast, and only the open page is in memory.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "devices/pdf/pdf_document.h"
#include "devices/pdf/pdf_file.h"

struct z_stream_s;

namespace vlt {

class PdfWriter : public PdfDocument {
 public:
  PdfWriter(PageFile& file, const PdfOptions& options);
  ~PdfWriter() override;

  void BeginPage() override;
  void EndPage() override;
  void Draw(std::span<const PathStep> path, const PathLook& look) override;
  void Fill(Box place, Rgb colour) override;
  void Underline(Point from, Point to, int width, Rgb colour) override;
  void Turn(Point about, double across, double up) override;
  void TurnBack() override { Add("Q"); }
  void BeginText(const PdfFont& font, double size, double across, Rgb colour) override;
  void ShowText(Point at, std::string_view line) override;
  void EndText() override { Add(textStart_.across == 1 ? "ET" : "100 Tz\r\nET"); }
  void AddJpeg(std::string_view bytes, const JpegFrame& frame) override;
  void AddPicture(const Picture& picture) override;
  void DrawPicture(int number, PdfPoint at, double width, double height) override;
  void Finish(const std::vector<Bookmark>& bookmarks) override;

 private:
  // The object of a picture follows all pages. Until then, its data is in a temporary file.
  struct StoredPicture {
    std::vector<std::string> lines;
    uint64_t offset;
    size_t length;
    int mask = 0;  // number of the picture that is its transparency mask; 0: none
  };

  void Add(std::string_view line) { content_.append(line).append("\r\n"); }
  std::string Compressed(std::string_view bytes);
  void Store(Size size, std::vector<std::string> format, std::string_view bytes);

  void WriteInformation();
  void WriteFonts();
  void WritePictures(int before);  // `before` is the object before the first picture
  int WriteOutline(const std::vector<Bookmark>& bookmarks);
  void WriteBookmarks(const std::vector<Bookmark>& level, int parent, int number);

  const PdfOptions options_;
  PdfFile file_;
  std::unique_ptr<z_stream_s> zip_;

  std::string content_;     // of the open page
  std::vector<int> pages_;  // the objects that contain them
  int firstPage_ = 0;       // the object
  Point textAt_;            // positions are relative to the previous line
  struct {                  // operators that begin a text; most texts look like the one before
    const PdfFont* font = nullptr;
    double size, across;
    Rgb colour;
    std::string lines;
  } textStart_;

  std::vector<std::pair<const PdfFont*, int>> fonts_;  // and their objects
  std::vector<StoredPicture> pictures_;
  std::vector<int> drawn_;  // pictures that are no masks
  File pictureStore_;
  uint64_t stored_ = 0;
};

}  // namespace vlt
