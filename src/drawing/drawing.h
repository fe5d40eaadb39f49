// Drawings that the drawing mnemonics ask for (their bytes: window_mnemonics.h), parsed once and
// drawn as often as needed. Coordinates are in units, 16 to the width of a cell, horizontally and
// vertically alike.
#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "drawing/attributes.h"
#include "drawing/canvas.h"
#include "drawing/font_text.h"

namespace vlt {

class Palette;

struct LineDrawing {
  std::vector<Point> places;
};
struct PolygonDrawing {
  std::vector<Point> places;
};
struct RectangleDrawing {
  Point from, to;
  int radius = 0;  // of the corners
};
struct RoundDrawing {
  Outline::Kind kind = Outline::kEllipse;  // or a pie or arc
  Point centre;
  int radius = 0;
  int aspect = 100;  // percent: multiplies the width and divides the height
  int start = 0, end = 0;
};
struct FloodDrawing {
  Point at;
};
struct FrameDrawing {
  Point from, to;
  int bevel = 0;  // height of the raised edge; negative: sunken; 0: an engraved line
  std::string caption;
};
struct TextDrawing {
  Point from, to;  // equal corners: the text has no box
  std::string text;
  std::optional<TextFlags> flags;  // replace those of the font
};
struct PictureDrawing {
  enum Mode { kCorner, kCentre, kStretch, kTile, kStretchSmooth, kFit, kFitCentre };
  Point from, to;
  std::string name;  // empty: removes the picture with the same corners
  Mode mode = kCorner;
  Picture picture;  // loaded by that name; ReadDrawing leaves it empty
};

struct Drawing {
  // A pen, a brush or a font applies to all drawings after it.
  std::variant<Pen, Brush, FontRequest, LineDrawing, PolygonDrawing, RectangleDrawing, RoundDrawing,
               FloodDrawing, FrameDrawing, TextDrawing, PictureDrawing>
      what;
  Attributes look;          // when it was printed, for the colours of texts
  char decimalPoint = '.';  // when it was printed, for aligned numbers

  static constexpr size_t kTools = 3;
  bool IsTool() const { return what.index() < kTools; }
};

// Returns nullopt for a drawing without effect: an empty text, or a font whose name begins with
// "^". Throws Error::Position for malformed data.
std::optional<Drawing> ReadDrawing(uint8_t kind, std::string_view data, const Palette& palette);
bool IsDrawing(uint8_t kind);

}  // namespace vlt
