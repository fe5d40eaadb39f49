// A chart as people see it: shapes and texts in the order in which they are drawn. Each knows its set, so a click
// needs no colours to find it. Nothing here needs a display.
#pragma once

#include "drawing/canvas.h"
#include "controls/kinds/chart/chart.h"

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
  int square = 0;         // the size of the one in its set's colour, at the beginning of the box
  bool isPlaced = false;  // by the program: it stays there

  void Move(int across, int down) {
    box.x += across, at.x += across;
    box.y += down, at.y += down;
  }
};

// What places of texts are counted by: the middle of the box and its size, all in points.
struct Frame {
  Point middle;
  int width = 0, height = 0;
};

struct Scene {
  Frame frame;
  std::vector<Mark> marks;
  std::vector<Label> labels;
};

// The canvas only tells how large texts are. Those without a font of their own have this one.
Scene LayOut(const Chart& chart, Size size, const Font& font, Canvas& canvas);
void Draw(const Scene& scene, const Chart& chart, Size size, Rgb background, Canvas& canvas);
int SetAt(const Scene& scene, Point place);  // 0: none

}  // namespace vlt::gui
