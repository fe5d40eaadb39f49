// Draws pages and pictures with cairo.
#pragma once

#include <cairo.h>

#include "devices/paper/paper.h"

namespace vlt {

// The constructor decides between a PDF file of many pages and a single picture of so many pixels.
class CairoSheet : public Sheet {
 public:
  CairoSheet(const std::string& file, Size page, int dotsPerInch);  // a PDF file
  explicit CairoSheet(Size pixels);
  ~CairoSheet() override;

  Size Measure(std::string_view text, const Font& font) override;
  void Text(Point at, std::string_view text, const TextLook& look) override;
  void Lines(std::span<const Point> points, const Pen& pen) override;
  void Shape(const Outline& shape, const Pen& pen, const Brush& brush) override;
  void Image(const Picture& picture, Box part, Box place) override;
  std::optional<Rgb> At(Point place) const override;
  void Smooth(bool on) override { smooth_ = on; }
  void Clip(Box inside) override;

  // Takes the size of the following page because cairo wants a PDF page's size set before anything
  // is drawn on it.
  void EndPage(Size next) override;
  Picture Shown() const override;
  std::string Finish() override;

 private:
  void Start();
  void Choose(const Font& font);
  void SetColour(Rgb colour);
  void SetPen(const Pen& pen);
  void SetBrush(const Brush& brush, Box box);
  void AddPath(const Outline& shape, bool isOutlined);
  void AddRound(const Outline& shape, Box box, double inset);

  cairo_surface_t* surface_;
  cairo_t* page_ = nullptr;
  Size size_;
  // Cairo measures PDF pages in points, 72 to the inch, so 600 dots per inch make 8.33 dots per
  // point.
  double dotsPerPoint_ = 1;  // of a PDF file
  bool isPicture_;
  bool smooth_ = false;
  Font chosen_;
  bool hasChosen_ = false;
  // Cairo places letters by their baseline, which lies the ascent below the top of a line.
  double lineHeight_ = 0, ascent_ = 0;
};

}  // namespace vlt
