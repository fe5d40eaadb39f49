// What everything is drawn on: a window, a sheet of paper, a page of a PDF file or a picture.
//
// Lengths are points: pixels of a display at scale 1, dots of a printer. A box goes up to its right
// and lower edges and leaves them out. Only text and what asks for Smooth has soft edges.
// Texts are bytes of Windows-1252.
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
  constexpr Box Around(Box other) const {  // the smallest that holds both; empty ones do not count
    if (IsEmpty()) return other;
    if (other.IsEmpty()) return *this;
    const int left = std::min(x, other.x), top = std::min(y, other.y);
    return {left, top, std::max(right(), other.right()) - left,
            std::max(bottom(), other.bottom()) - top};
  }
  friend constexpr bool operator==(Box, Box) = default;
};

// Rows of pixels from the top, each 0xAARRGGBB. Copies share them; nobody changes them afterwards.
struct Picture {
  int width = 0, height = 0;
  std::shared_ptr<const std::vector<uint32_t>> pixels;
  double scale = 1;  // pixels for each point

  bool IsEmpty() const { return !pixels; }
  bool IsOpaque() const {
    constexpr uint32_t kAlpha = 0xFF000000;
    return pixels && std::ranges::all_of(*pixels, [](uint32_t pixel) { return pixel >= kAlpha; });
  }
};

// The room that a picture is stretched into, in pixels of a display or dots of paper. None: it has its own size there.
struct PictureRoom {
  double width = 0, height = 0;
  bool isFilled = false;  // else as large as fits
  bool IsNone() const { return width <= 0 || height <= 0; }
};

struct Font {
  std::string face;   // empty: the canvas's own font of fixed pitch
  double height = 0;  // of a whole line, or of the letters alone
  bool ofLetters = false;
  bool bold = false, italic = false, underlined = false, symbols = false;
  bool inCells = false;  // one of fixed pitch stands in for a face that is missing
  double pitch = 0;      // points from one letter to the next; 0: as the font has it
  int angle = 0;         // degrees against the clock, around the text's upper left corner
  friend bool operator==(const Font&, const Font&) = default;
};

struct Pen {
  enum Style { kNone, kSolid, kDash, kDot, kDashDot, kDashDotDot } style = kSolid;
  Rgb colour;
  int width = 1;  // where it is more the line is solid
  friend constexpr bool operator==(const Pen&, const Pen&) = default;
};

struct Brush {
  enum Pattern { kHollow, kSolid, kLevel, kUpright, kCross, kRising, kFalling, kDiagonalCross };
  // From the colour to the second one, over the shape's whole box. Diagonal ones have the same colour
  // wherever x + y (to the lower right) or x - y is the same.
  enum Blend { kNoBlend, kToRight, kDown, kToLowerRight, kToUpperRight };
  Pattern pattern = kHollow;
  Rgb colour;
  Blend blend = kNoBlend;
  Rgb second = kWhite;  // also between the lines of a pattern
  friend constexpr bool operator==(const Brush&, const Brush&) = default;
};

// The edge of a shape. Angles are degrees against the clock, from three o'clock, on the circle that was
// pressed into the box. A pie or arc with equal angles is whole.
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
  bool filled = false;  // the text's own box, in the colour behind it
  Rgb behind;
  int cellWidth = 0;  // each character begins this far behind the one before; 0: as the font has it
  // Of the filled box around such text, which stands in its middle; 0: as the font has it.
  int cellHeight = 0;
};

// Who implements it finds dashes and patterns in patterns.h.
class Canvas {
 public:
  virtual ~Canvas() = default;

  // Text is one line; text.h breaks longer ones. Its size does not depend on the font's angle.
  virtual Size Measure(std::string_view text, const Font& font) = 0;
  // `at` is the upper left corner of the first character's cell, also for turned text.
  virtual void Text(Point at, std::string_view text, const TextLook& look) = 0;
  virtual void Lines(std::span<const Point> points, const Pen& pen) = 0;
  virtual void Shape(const Outline& shape, const Pen& pen, const Brush& brush) = 0;
  // That part of the picture, in its pixels, stretched over the place.
  virtual void Image(const Picture& picture, Box part, Box place) = 0;
  // Fills what lies around the place, up to lines of that colour, and gives the box around it. What stands on paper
  // nobody knows.
  virtual Box Flood(Point /*from*/, Rgb /*boundary*/, const Brush& /*brush*/) { return {}; }
  // What stands there; nothing on paper and beyond the edges.
  virtual std::optional<Rgb> At(Point place) const = 0;

  virtual void Smooth(bool /*on*/) {}  // the edges of lines and shapes
  // What follows is drawn inside this box only; an empty one ends that.
  virtual void Clip(Box inside) = 0;
};

}  // namespace vlt
