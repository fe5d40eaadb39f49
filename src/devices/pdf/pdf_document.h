// The interface of the two writers of PDF files, close to the operators of PDF pages. PdfWriter
// needs no library; libharu embeds fonts (print_backend/library/haru_document.cc).
//
// Positions are points from the lower left corner of the page.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "devices/pdf/pdf_font.h"
#include "drawing/canvas.h"

namespace vlt {

// Environment variable with the name of a folder, whose fonts take precedence over those of the
// system.
inline constexpr std::string_view kPdfFontFolder = "VLTPDFFONTDIR";

struct PdfOptions {
  std::string file;
  int width = 612, height = 792;                     // points
  int left = 18, top = 18, right = 18, bottom = 18;  // margins
  bool compresses = true;
  std::string title, subject, author, producer, creator, keywords;
};

// A position of a shape or picture, with fractions of points. Texts stand at whole points, which
// convert to it.
struct PdfPoint {
  PdfPoint() = default;
  PdfPoint(double across, double up) : x(across), y(up) {}
  PdfPoint(Point whole) : x(whole.x), y(whole.y) {}

  double x = 0, y = 0;
};

struct PathStep {
  enum Kind : char {
    kMove = 'm',
    kLine = 'l',
    kCurve = 'c',      // a Bézier curve to `end` with the control points `at` and `to`
    kRectangle = 'r',  // `to` is its width and height
    kClose = 'h',
  } kind;
  PdfPoint at = {}, to = {}, end = {};
};

struct PathLook {
  Pen pen;  // its width is in half points
  Rgb inside;
  bool isFilled;
};

struct JpegFrame {
  int width = 0, height = 0, colours = 3;
};

struct Bookmark {
  std::string title;
  std::vector<Bookmark> inside;
  int page = 0;  // from 1 on; 0: it only contains others
  Point place;
  Rgb colour;
  int look = 0;  // 1 slanted, 2 bold
};

class PdfDocument {
 public:
  virtual ~PdfDocument() = default;

  virtual void BeginPage() = 0;
  virtual void EndPage() = 0;

  // Returns the names of the fonts that it can embed, each followed by a comma.
  virtual std::string FontNames() { return {}; }
  // Returns a font that isn't one of the 14 standard fonts, or nullptr. It lives as long as the
  // document.
  virtual const PdfFont* FindFont(std::string_view /*face*/, bool /*bold*/, bool /*italic*/) {
    return nullptr;
  }

  virtual void Draw(std::span<const PathStep> path, const PathLook& look) = 0;
  virtual void Fill(Box place, Rgb colour) = 0;  // from its lower left corner
  virtual void Underline(Point from, Point to, int width, Rgb colour) = 0;
  // Rotates everything that is drawn until TurnBack. `about` becomes its origin.
  virtual void Turn(Point about, double across, double up) = 0;
  virtual void TurnBack() = 0;

  // `across` is the width of the letters relative to the font's own.
  virtual void BeginText(const PdfFont& font, double size, double across, Rgb colour) = 0;
  virtual void ShowText(Point at, std::string_view line) = 0;  // between BeginText and EndText
  virtual void EndText() = 0;

  // Pictures are numbered from 1 on, in the order in which they are added.
  virtual void AddJpeg(std::string_view bytes, const JpegFrame& frame) = 0;
  virtual void AddPicture(const Picture& picture) = 0;
  virtual void DrawPicture(int number, PdfPoint at, double width, double height) = 0;

  virtual void Finish(const std::vector<Bookmark>& bookmarks) = 0;
};

}  // namespace vlt
