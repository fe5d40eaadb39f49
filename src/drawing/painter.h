// Draws on a canvas, one drawing after the other, each with the pen, brush and font chosen before it.
#pragma once

#include <cmath>

#include "drawing/canvas.h"
#include "drawing/drawing.h"
#include "drawing/font_text.h"
#include "drawing/shown_colours.h"

namespace vlt {

class Palette;

// Scale, origin, fonts and colours that all drawings on one canvas share.
struct DrawingPlace {
  Canvas* canvas = nullptr;
  const Palette* palette = nullptr;
  double cellWidth = 8;
  // vertical points for each horizontal one, for printers whose dots aren't square
  double aspect = 1;
  // Extra factor for vertical positions, so that they match the lines of the text whatever the
  // height of its letters. Circles and pictures keep their proportions.
  double stretch = 1;
  Point origin;     // of place 0,0 on the canvas
  FontPlace fonts;  // `usual` is the font of drawings without a 'FONT'
  TextFlags textFlags;
  bool keepsDashes = false;  // also of wide pens; in a window, all wide pens have the same dashes
  // Frames
  std::optional<ColourPair> own;  // of the window; on paper, colours are what programs say
  Rgb shadow = {128, 128, 128}, light = {192, 192, 192};
  bool roundFrames = false;

  int Across(int units) const { return static_cast<int>(std::floor(units * cellWidth / 16)); }
  int X(int units) const { return Across(units) + origin.x; }
  int Y(int units) const {
    constexpr double kRounding = 1e-6;  // so that a line's units lead to its very first point
    return static_cast<int>(std::floor(units * cellWidth * aspect * stretch / 16 + kRounding)) +
           origin.y;
  }
  int Down(int units) const { return static_cast<int>(units * cellWidth * aspect) >> 4; }
  Point At(Point units) const { return {X(units.x), Y(units.y)}; }
  int cellHeight = 0;  // of a line with the space around its letters; 0: there is no such space
  int lineHeight() const { return cellHeight ? cellHeight : fonts.lineHeight; }
};

class Painter {
 public:
  explicit Painter(const DrawingPlace& place);

  // Resets pen, brush and font: black, white and the usual one.
  void Reset();
  // Changes the measures and keeps pen, brush and font.
  void Move(const DrawingPlace& place) { place_ = place; }
  // Restricts drawing to this box; an empty box means everywhere.
  void KeepInside(Box region);
  // True if most of the place shows the window's own background.
  bool IsOnOwnGround(Box place) const;
  // Returns the area that a flood has filled; an empty box for other drawings.
  Box Draw(const Drawing& drawing, bool isOnOwnGround = false);
  // Returns the box in which the drawing may change points, with the current pen and font. Empty
  // for a pen, brush or font.
  Box Bounds(const Drawing& drawing) const;
  // Returns the box of the drawing itself, without what it may leave beside it; for a flood, the
  // point where it begins.
  Box Inked(const Drawing& drawing) const;
  // Returns the box in which the drawing hides everything below it. Empty for all but filled
  // rectangles without round corners and opaque pictures that are stretched.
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
  bool isOnOwnGround_ = false;  // for the current drawing
};

}  // namespace vlt
