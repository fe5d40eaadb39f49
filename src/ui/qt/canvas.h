// A canvas on an image in memory. Drawings are kept, and a widget copies the image to the display.
#pragma once

#include <QImage>
#include <QPainter>
#include <QRegion>
#include <unordered_map>

#include "drawing/canvas.h"

namespace vlt::ui::qt {

QImage ToQt(const Picture& picture);  // shares the pixels
Picture FromQt(const QImage& image);
QRect ToQt(Box box);
QColor ToQt(Rgb colour);
Rgb FromQt(const QColor& colour);

class ImageCanvas : public Canvas {
 public:
  // Changes the size or the scale. If the scale stays the same, the part of the old image that fits is kept.
  void Resize(Size size, double scale);
  const QImage& image() const { return image_; }
  double scale() const { return scale_; }
  // Returns the area that has changed since the last call, in points.
  QRegion TakeChanges();
  void Shown(const QRegion& part) { changes_ -= part; }
  void Scroll(Box part, int across, int down);
  // Lets Qt draw inside that place.
  void Paint(Box place, const std::function<void(QPainter&)>& paint);

  Size Measure(std::string_view text, const Font& font) override;
  void Text(Point at, std::string_view text, const TextLook& look) override;
  void Lines(std::span<const Point> points, const Pen& pen) override;
  void Shape(const Outline& shape, const Pen& pen, const Brush& brush) override;
  void Image(const Picture& picture, Box part, Box place) override;
  Box Flood(Point from, Rgb boundary, const Brush& brush) override;
  std::optional<Rgb> At(Point place) const override;
  void Smooth(bool on) override { smooth_ = on; }
  void Clip(Box inside) override { clip_ = inside; }

 private:
  struct Glyph {  // a character in its cell, rendered once and then copied
    uint32_t character;
    Rgb colour, behind;
    int width, height;
    friend bool operator==(const Glyph&, const Glyph&) = default;
  };
  struct GlyphHash {
    size_t operator()(const Glyph& glyph) const;
  };

  Point PixelOf(Point place) const;
  std::optional<Rgb> AtPixel(Point pixel) const;
  void Begin(QPainter& painter, QRect changed);
  void CellText(Point at, std::string_view text, const TextLook& look);
  const QImage& CellPicture(const Glyph& glyph, const QFont& font);
  const QFont& FontOf(const Font& font);

  QImage image_;
  double scale_ = 1;
  QRegion changes_;
  bool smooth_ = false;
  Box clip_;
  Font knownFont_;
  QFont known_;
  bool isKnown_ = false;
  Font glyphFont_;
  std::unordered_map<Glyph, QImage, GlyphHash> glyphs_;
};

}  // namespace vlt::ui::qt
