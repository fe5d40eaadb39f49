// Draws on a canvas, one drawing after the other, each with the pen, brush and font chosen before it.
#pragma once

#include <cmath>

#include "drawing/canvas.h"
#include "drawing/drawing.h"
#include "drawing/font_text.h"
#include "drawing/shown_colours.h"

namespace vlt {

class Palette;

// What the drawings on one canvas have in common.
struct DrawingPlace {
  Canvas* canvas = nullptr;
  const Palette* palette = nullptr;
  double cellWidth = 8;
  double aspect = 1;  // points down for one across, where a printer's dots are no squares
  // How much further down places stand, so that they keep to the lines of the text whatever its letters. Circles and
  // pictures keep their proportions.
  double stretch = 1;
  Point origin;     // of place 0,0 on the canvas
  FontPlace fonts;  // the usual one is that of drawings without a 'FONT'
  TextFlags textFlags;
  bool keepsDashes = false;  // also of wide pens, which all have the same ones in a window
  // Frames
  std::optional<ColourPair> own;  // of the window; on paper all colours are as programs say
  Rgb shadow = {128, 128, 128}, light = {192, 192, 192};
  bool roundFrames = false;

  int Across(int units) const { return static_cast<int>(std::floor(units * cellWidth / 16)); }
  int X(int units) const { return Across(units) + origin.x; }
  int Y(int units) const {
    constexpr double kRounding = 1e-6;  // a line's units lead to its very first point
    return static_cast<int>(std::floor(units * cellWidth * aspect * stretch / 16 + kRounding)) +
           origin.y;
  }
  int Down(int units) const { return static_cast<int>(units * cellWidth * aspect) >> 4; }
  Point At(Point units) const { return {X(units.x), Y(units.y)}; }
  int cellHeight = 0;  // of a line with the room around its letters; 0: it has none
  int lineHeight() const { return cellHeight ? cellHeight : fonts.lineHeight; }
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
  // Whether what lies there is the window's own ground; most of it decides.
  bool IsOnOwnGround(Box place) const;
  // Gives where a flood has been.
  Box Draw(const Drawing& drawing, bool isOnOwnGround = false);
  // Where the drawing may leave points, with the pen and font in force. Empty for a pen, brush or font.
  Box Bounds(const Drawing& drawing) const;
  // The drawing itself, without what it may leave beside it; of a flood where it begins.
  Box Inked(const Drawing& drawing) const;
  // Where nothing of what lies below it can be seen. Empty for all but filled rectangles and pictures.
  Box Covered(const Drawing& drawing) const;

  const Pen& pen() const { return pen_; }
  const Brush& brush() const { return brush_; }
  const Font& font() const { return font_; }
  const TextFlags& textFlags() const { return textFlags_; }

 private:
  void DrawLines(std::span<const Point> points) const;
  void DrawShape(const Outline& outline) const;
  void DrawPolygon(std::vector<Point> points) const;
  Box DrawFlood(Point at) const;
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
  Box BoxOf(const PictureDrawing& picture) const;
  Pen ShownPen() const;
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
  bool isOnOwnGround_ = false;  // what is being drawn
};

}  // namespace vlt
