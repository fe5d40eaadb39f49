// Canvas: the drawing surface of windows, sheets of paper, pages of PDF files and pictures.
//
// Lengths are points: pixels of a display at scale 1, dots of a printer. A box excludes its right
// and lower edges. Only text, and what is drawn after Smooth(true), is antialiased. Strings are
// Windows-1252.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "drawing/colour.h"

namespace vlt {

struct Point {
  int x = 0, y = 0;
  friend constexpr bool operator==(Point, Point) = default;
};

struct Size {
  int width = 0, height = 0;
  friend constexpr bool operator==(Size, Size) = default;
};

struct Box {
  int x = 0, y = 0, width = 0, height = 0;

  constexpr int right() const { return x + width; }
  constexpr int bottom() const { return y + height; }
  constexpr bool IsEmpty() const { return width <= 0 || height <= 0; }
  constexpr bool Holds(Point p) const {
    return p.x >= x && p.x < right() && p.y >= y && p.y < bottom();
  }
  constexpr Box Common(Box other) const {
    const int left = std::max(x, other.x), top = std::max(y, other.y);
    return {left, top, std::max(std::min(right(), other.right()) - left, 0),
            std::max(std::min(bottom(), other.bottom()) - top, 0)};
  }
  // Returns the smallest box that contains both. Empty boxes don't count.
  constexpr Box Around(Box other) const {
    if (IsEmpty()) return other;
    if (other.IsEmpty()) return *this;
    const int left = std::min(x, other.x), top = std::min(y, other.y);
    return {left, top, std::max(right(), other.right()) - left,
            std::max(bottom(), other.bottom()) - top};
  }
  friend constexpr bool operator==(Box, Box) = default;
};

// Pixels are 0xAARRGGBB, row by row from the top. Copies share them; they never change.
struct Picture {
  int width = 0, height = 0;
  std::shared_ptr<const std::vector<uint32_t>> pixels;
  double scale = 1;  // pixels per point

  bool IsEmpty() const { return !pixels; }
  bool IsOpaque() const {
    constexpr uint32_t kAlpha = 0xFF000000;
    return pixels && std::ranges::all_of(*pixels, [](uint32_t pixel) { return pixel >= kAlpha; });
  }
};

// The space that a picture is scaled to, in pixels of a display or dots of paper. Without it, the
// picture keeps its own size.
struct PictureRoom {
  double width = 0, height = 0;
  bool isFilled = false;  // else as large as fits
  bool IsNone() const { return width <= 0 || height <= 0; }
};

struct Font {
  std::string face;   // empty: the canvas's own monospaced font
  double height = 0;  // of a whole line; if `ofLetters`, of the letters alone
  bool ofLetters = false;
  bool bold = false, italic = false, underlined = false, symbols = false;
  bool inCells = false;  // if the face is missing, a monospaced font replaces it
  double pitch = 0;      // points from one letter to the next; 0: the font's own
  int angle = 0;         // degrees counterclockwise around the text's upper left corner
  friend bool operator==(const Font&, const Font&) = default;
};

struct Pen {
  enum Style { kNone, kSolid, kDash, kDot, kDashDot, kDashDotDot } style = kSolid;
  Rgb colour;
  int width = 1;  // in a window, wider lines are always solid
  friend constexpr bool operator==(const Pen&, const Pen&) = default;
};

struct Brush {
  enum Pattern { kHollow, kSolid, kLevel, kUpright, kCross, kRising, kFalling, kDiagonalCross };
  // A gradient from the colour to the second one, over the shape's whole box. Diagonal gradients
  // have the same colour wherever x + y (kToLowerRight) or x - y (kToUpperRight) is the same.
  enum Blend { kNoBlend, kToRight, kDown, kToLowerRight, kToUpperRight };
  Pattern pattern = kHollow;
  Rgb colour;
  Blend blend = kNoBlend;
  Rgb second = kWhite;  // also between the lines of a pattern
  friend constexpr bool operator==(const Brush&, const Brush&) = default;
};

// The outline of a shape. Angles are degrees counterclockwise from three o'clock, on the circle
// that was squeezed into the box. A pie or arc with equal angles is whole.
struct Outline {
  enum Kind { kRectangle, kEllipse, kPie, kArc, kPolygon } kind = kRectangle;
  Box box;                    // all but polygons
  int radius = 0;             // of a rectangle's corners
  double start = 0, end = 0;  // pies and arcs
  std::vector<Point> points;  // polygons
};

struct TextLook {
  Font font;
  Rgb colour;
  bool filled = false;  // the text's own box, with the colour `behind`
  Rgb behind;
  int cellWidth = 0;  // distance from one character to the next; 0: the font's own
  // Height of the filled box around text in cells, which is centred vertically; 0: the font's own.
  int cellHeight = 0;
};

// Implementations find dashes and fill patterns in patterns.h.
class Canvas {
 public:
  virtual ~Canvas() = default;

  // `text` is one line; text.h breaks longer ones. The size ignores the font's angle.
  virtual Size Measure(std::string_view text, const Font& font) = 0;
  // `at` is the upper left corner of the first character's cell, also for turned text.
  virtual void Text(Point at, std::string_view text, const TextLook& look) = 0;
  virtual void Lines(std::span<const Point> points, const Pen& pen) = 0;
  virtual void Shape(const Outline& shape, const Pen& pen, const Brush& brush) = 0;
  // Draws `part` of the picture, in its pixels, stretched over `place`.
  virtual void Image(const Picture& picture, Box part, Box place) = 0;
  // Flood fill: fills the area around `from` up to lines of the colour `boundary`, and returns the
  // box around it. Does nothing on paper, whose contents can't be read.
  virtual Box Flood(Point /*from*/, Rgb /*boundary*/, const Brush& /*brush*/) { return {}; }
  // Returns the colour of a point, or nullopt on paper and outside the edges.
  virtual std::optional<Rgb> At(Point place) const = 0;

  virtual void Smooth(bool /*on*/) {}  // antialiases lines and shapes
  // Restricts drawing to this box; an empty box removes the restriction.
  virtual void Clip(Box inside) = 0;
};

}  // namespace vlt
