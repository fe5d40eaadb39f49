// A chart as people see it: shapes and texts in the order in which they are drawn. Each knows its set, so a click
// needs no colours to find it. Nothing here needs a display.
#pragma once

#include "controls/kinds/chart/chart.h"
#include "drawing/canvas.h"

namespace vlt::gui {

struct Mark {
  int set = 0;      // 0: of the box and its axes
  Outline outline;  // a polygon without a filling is a line through its points
  Pen pen;
  Brush brush;
  bool isSmooth = true;  // not where all edges are upright or level

  bool IsLine() const { return brush.pattern == Brush::kHollow; }
};

struct Label {
  int set = 0;  // of a name in the legend
  Box box;      // all that belongs to it
  Point at;     // of the text
  std::string text;
  TextLook look;
  int square = 0;  // the size of the one in its set's colour, at the beginning of the box
  Rgb squareColour = kBlack;

  void Move(int across, int down) {
    box.x += across, at.x += across;
    box.y += down, at.y += down;
  }
};

// What a chart is drawn on.
struct Sheet {
  Size size;
  Font font;  // of texts without one of their own
  Rgb ground = kWhite;
  Rgb wall = kWhite;  // of the box, where no program has chosen it
  double growth = 1;  // of the smallest letters
  char point = '.';   // of numbers
  friend bool operator==(const Sheet&, const Sheet&) = default;
};

struct Scene {
  std::vector<Mark> marks;
  std::vector<Label> labels;
};

// The canvas only tells how large texts are.
Scene LayOut(const Chart& chart, const Sheet& sheet, Canvas& canvas);
void Draw(const Scene& scene, const Chart& chart, const Sheet& sheet, Canvas& canvas);
int SetAt(const Scene& scene, Point place);  // 0: none

}  // namespace vlt::gui
