// A laid out chart: shapes and texts in the order in which they are drawn. Each knows its set, so that clicks
// can be assigned to it. No display is needed.
#pragma once

#include "controls/kinds/chart/chart.h"
#include "drawing/canvas.h"

namespace vlt::gui {

struct Mark {
  int set = 0;      // 0: for the box and its axes
  Outline outline;  // a polygon without a filling is a line through its points
  Pen pen;
  Brush brush;
  bool isSmooth = true;  // anti-aliased; false if all edges are vertical or horizontal

  bool IsLine() const { return brush.pattern == Brush::kHollow; }
};

struct Label {
  int set = 0;  // number of the set whose name in the legend this is
  Box box;      // includes all its parts
  Point at;     // position of the text
  std::string text;
  TextLook look;
  int square = 0;  // size of the coloured square at the beginning of the box
  Rgb squareColour = kBlack;

  void Move(int across, int down) {
    box.x += across, at.x += across;
    box.y += down, at.y += down;
  }
};

// The area on which a chart is drawn, and its default style.
struct Sheet {
  Size size;
  Font font;  // for texts without a font of their own
  Rgb ground = kWhite;
  Rgb wall = kWhite;  // default colour for the walls of the box
  double growth = 1;  // factor for the smallest font
  char point = '.';   // decimal point
  friend bool operator==(const Sheet&, const Sheet&) = default;
};

struct Scene {
  std::vector<Mark> marks;
  std::vector<Label> labels;
};

// Calculates the layout. The canvas is only used to measure texts.
Scene LayOut(const Chart& chart, const Sheet& sheet, Canvas& canvas);
void Draw(const Scene& scene, const Chart& chart, const Sheet& sheet, Canvas& canvas);
int SetAt(const Scene& scene, Point place);  // returns the number of the set at that place; 0: none

}  // namespace vlt::gui
