// Draws pages and pictures with cairo.
#pragma once

#include <cairo.h>

#include <exception>
#include <vector>

#include "devices/print_backend/paper.h"

namespace vlt {

class CairoSheet : public Sheet {
 public:
  CairoSheet(ByteSink sink, Size page, double dotsPerInch);  // a PDF file
  explicit CairoSheet(Size pixels);
  ~CairoSheet() override;

  Size Measure(std::string_view text, const Font& font) override;
  void Text(Point at, std::string_view text, const TextLook& look) override;
  void Lines(std::span<const Point> points, const Pen& pen) override;
  void Shape(const Outline& shape, const Pen& pen, const Brush& brush) override;
  void Image(const Picture& picture, Box part, Box place) override;
  Box Flood(Point from, Rgb boundary, const Brush& brush) override;
  std::optional<Rgb> At(Point place) const override;
  void Smooth(bool on) override { smooth_ = on; }
  void Clip(Box inside) override;

  void TextInCells(Point at, std::string_view text, const TextLook& look, double cell) override;
  void EndPage(Size next) override;
  Picture Shown() const override;
  std::string Finish() override;

 private:
  static cairo_status_t Write(void* sheet, const unsigned char* bytes, unsigned int count);
  void RaiseFailure() const;
  void Start();
  void Touch();
  void Choose(const Font& font, double cell = 0);
  void Show(Point at, std::string_view text, const TextLook& look, double width);
  void SetColour(Rgb colour);
  void SetPen(const Pen& pen);
  void SetBrush(const Brush& brush, Box box);
  void AddPath(const Outline& shape, bool isOutlined);
  void AddRound(const Outline& shape, Box box, double inset);
  cairo_surface_t* SurfaceOf(const Picture& picture, Box part);

  ByteSink sink_;  // of a PDF file
  std::exception_ptr failure_;
  cairo_surface_t* surface_;
  cairo_t* page_ = nullptr;
  Size size_;
  double dotsPerPoint_ = 1;  // of a PDF file
  bool isPicture_;
  bool smooth_ = false;
  bool isTouched_ = false;  // something was drawn on the page
  mutable Picture shown_;   // cached until more is drawn
  Font chosen_;
  double chosenCell_ = 0;
  bool hasChosen_ = false;
  double lineHeight_ = 0, ascent_ = 0;

  // Cache: the pictures that were drawn last are most likely to be drawn again. As long as they are
  // here, their files aren't read again either.
  struct RecentPicture {
    Picture picture;
    Box part;
    cairo_surface_t* surface;
  };
  std::vector<RecentPicture> recent_;
};

}  // namespace vlt
