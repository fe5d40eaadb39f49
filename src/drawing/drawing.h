// What the drawing mnemonics ask for (their bytes: window_mnemonics.h), read once and drawn as often as
// needed. Places are counted in units, 16 to the width of a cell, the same way across and down.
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
  int radius = 0;  // of its corners
};
struct RoundDrawing {
  Outline::Kind kind = Outline::kEllipse;  // or a pie or arc
  Point centre;
  int radius = 0;
  int aspect = 100;  // percent: wider by it, and lower
  int start = 0, end = 0;
};
struct FloodDrawing {
  Point at;
};
struct FrameDrawing {
  Point from, to;
  int bevel = 0;  // how far it stands out, or is sunk when negative; 0: an engraved line
  std::string caption;
};
struct TextDrawing {
  Point from, to;  // without a second corner it has no box
  std::string text;
  std::optional<TextFlags> flags;  // in place of the font's
};
struct PictureDrawing {
  enum Mode { kCorner, kCentre, kStretch, kTile, kStretchSmooth, kFit, kFitCentre };
  Point from, to;
  std::string name;  // empty: the picture with the same corners goes
  Mode mode = kCorner;
  Picture picture;  // of that name; the reader leaves it empty
};

struct Drawing {
  // A pen, a brush or a font is for all drawings behind it.
  std::variant<Pen, Brush, FontWish, LineDrawing, PolygonDrawing, RectangleDrawing, RoundDrawing,
               FloodDrawing, FrameDrawing, TextDrawing, PictureDrawing>
      what;
  Attributes look;          // the colours of texts are those of the time when they were printed
  char decimalPoint = '.';  // so is what numbers are aligned by

  static constexpr size_t kTools = 3;
  bool IsTool() const { return what.index() < kTools; }
};

// Nothing for what draws nothing: an empty text, or a font whose name begins with "^". Error::Position for
// bytes that make no sense.
std::optional<Drawing> ReadDrawing(uint8_t kind, std::string_view data, const Palette& palette);
bool IsDrawing(uint8_t kind);

}  // namespace vlt
