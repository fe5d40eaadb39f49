// Writes a PDF file with libharu, which embeds the fonts that programs name. The document is in
// memory until it is finished.
#pragma once

#include <hpdf.h>

#include <deque>
#include <map>
#include <string>
#include <vector>

#include "devices/page/page_file.h"
#include "devices/pdf/pdf_document.h"
#include "drawing/system_fonts.h"

namespace vlt {

class HaruDocument : public PdfDocument {
 public:
  HaruDocument(const PdfOptions& options, ByteSink sink);
  ~HaruDocument() override;

  void BeginPage() override;
  void EndPage() override {}
  std::string FontNames() override;
  const PdfFont* FindFont(std::string_view face, bool bold, bool italic) override;
  void Draw(std::span<const PathStep> path, const PathLook& look) override;
  void Fill(Box place, Rgb colour) override;
  void Underline(Point from, Point to, int width, Rgb colour) override;
  void Turn(Point about, double across, double up) override;
  void TurnBack() override;
  void BeginText(const PdfFont& font, double size, double across, Rgb colour) override;
  void ShowText(Point at, std::string_view line) override;
  void EndText() override;
  void AddJpeg(std::string_view bytes, const JpegFrame& frame) override;
  void AddPicture(const Picture& picture) override;
  void DrawPicture(int number, PdfPoint at, double width, double height) override;
  void Finish(const std::vector<Bookmark>& bookmarks) override;

 private:
  // Its const members rule out assignment, so an entry is built in place and then stays as it is.
  struct EmbeddedFont {
    explicit EmbeddedFont(const SystemFont& f);
    const SystemFont font;
    const LetterWidths widths;
    // Must stay below font and widths: members are initialised in the order of their declaration,
    // and this one reads both.
    const PdfFont facts{font.family, font.family, font.bold, font.italic, !font.isFixed, widths};
  };

  // Static because libharu calls its error handler as a plain C function. The object comes back
  // through the untyped pointer.
  static void TakeError(HPDF_STATUS number, HPDF_STATUS detail, void* document);
  HPDF_Font HandleOf(const PdfFont& font);
  const std::vector<SystemFont>& Fonts();
  // In libharu, an outline entry with a null parent stands at the top level.
  void AddBookmarks(const std::vector<Bookmark>& level, HPDF_Outline parent);

  const PdfOptions options_;
  const ByteSink sink_;
  HPDF_Doc document_ = nullptr;
  HPDF_STATUS failure_ = HPDF_OK;  // the last one
  std::vector<HPDF_Page> pages_;
  HPDF_Page page_ = nullptr;
  Point textAt_;  // positions are relative to the previous line
  bool isWidened_ = false;
  std::vector<HPDF_Image> pictures_;
  std::vector<SystemFont> fonts_;
  bool hasListedFonts_ = false;
  // A map doesn't move its entries when others are added, so the address of an entry's facts stays
  // valid. A vector would break such pointers as it grows.
  std::map<std::string, EmbeddedFont> embedded_;  // by file
  // Keyed by address, not by content: two equal PdfFont objects would get separate entries.
  std::map<const PdfFont*, HPDF_Font> handles_;
};

}  // namespace vlt
