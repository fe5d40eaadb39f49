// Draws on a canvas, one drawing after the other, each with the pen, brush and font chosen before it.
#pragma once

#include <cmath>

#include "drawing/canvas.h"
#include "drawing/drawing.h"
#include "drawing/font_text.h"

namespace vlt {

class Palette;

// What the drawings on one canvas have in common.
struct DrawingPlace {
  Canvas* canvas = nullptr;
  const Palette* palette = nullptr;
  double cellWidth = 8;
  double aspect = 1;  // points down for one across, where a printer's dots are no squares
  Point origin;       // of place 0,0 on the canvas
  FontPlace fonts;    // the usual one is that of drawings without a 'FONT'
  TextFlags textFlags;
  // Frames
  Rgb shadow = {128, 128, 128}, light = {192, 192, 192};
  bool roundFrames = false;

  int Across(int units) const { return static_cast<int>(std::floor(units * cellWidth / 16)); }
  int X(int units) const { return Across(units) + origin.x; }
  int Y(int units) const { return Down(units) + origin.y; }
  int Down(int units) const { return static_cast<int>(units * cellWidth * aspect) >> 4; }
  Point At(Point units) const { return {X(units.x), Y(units.y)}; }
  int lineHeight() const { return fonts.lineHeight; }
};

class Painter {
 public:
  explicit Painter(const DrawingPlace& place);

  // Pen, brush and font as at the start: black, white and the usual one.
  void Reset();
  // The same pen, brush and font in a place with other measures.
  void Move(const DrawingPlace& place) { place_ = place; }
  // Nothing outside this box is touched; an empty one is everywhere.
  void KeepInside(Box region);
  void Draw(const Drawing& drawing);
  // Where the drawing may leave points, with the pen and font in force. Empty for a pen, brush or font.
  Box Bounds(const Drawing& drawing) const;

  const Pen& pen() const { return pen_; }
  const Brush& brush() const { return brush_; }
  const Font& font() const { return font_; }
  const TextFlags& textFlags() const { return textFlags_; }

 private:
  void DrawLines(std::span<const Point> points) const;
  void DrawShape(const Outline& outline) const;
  void DrawPolygon(std::vector<Point> points) const;
  void DrawFlood(Point at) const;
  void DrawFrame(const FrameDrawing& frame, const Drawing& drawing) const;
  void DrawEngraved(Box box) const;
  void DrawBevel(Box box, int depth) const;
  void DrawText(const TextDrawing& text, const Drawing& drawing) const;
  void DrawFreeText(const std::string& text, Point at, const TextLook& look, const TextFlags& flags,
                    char decimalPoint) const;
  void DrawBoxedText(const std::string& text, Box box, const TextLook& look,
                     const TextFlags& flags) const;
  void DrawTurnedText(const TextDrawing& text, const TextLook& look, const TextFlags& flags) const;

  std::vector<Point> PointsOf(const std::vector<Point>& places) const;
  Box BoxOf(Point from, Point to) const;
  Box BoxOf(const TextDrawing& text) const;
  Outline OutlineOf(const RectangleDrawing& rectangle) const;
  Outline OutlineOf(const RoundDrawing& round) const;
  Box FrameBounds(const FrameDrawing& frame) const;
  Box TextBounds(const TextDrawing& text) const;
  TextLook LookOf(const Drawing& drawing, const TextFlags& flags) const;

  DrawingPlace place_;
  Box region_;
  Pen pen_;
  Brush brush_;
  Font font_;
  TextFlags textFlags_;
};

}  // namespace vlt
