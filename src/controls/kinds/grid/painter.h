// Draws the visible part of a grid. All of it is redrawn at each change.
#pragma once

#include "controls/kinds/grid/grid.h"
#include "drawing/shown_colours.h"

namespace vlt::gui {

class GridPainter {
 public:
  GridPainter(Grid& grid, ui::Pane& pane, const ui::Desktop& desktop);
  void Paint();

 private:
  ColourPair ColoursOf(CellPosition at) const;
  bool IsUsable() const { return grid_.IsUsable(); }
  ColourPair OfState(ColourPair own, Rgb around) const;  // paler while the grid is disabled
  bool IsCurrent(CellPosition at) const;
  // Returns true if the cell's text may extend into the following empty cells.
  bool MayRunOn(CellPosition at) const;

  void Fill(Box box, Rgb colour);
  void Line(Point from, Point to, Rgb colour);
  void PaintBody();
  void PaintCell(CellPosition at, Box whole, Box seen);
  void PaintContents(CellPosition at, Box inner, Box seen, ColourPair colours);
  void PaintCheckBox(CellPosition at, Box& inner, int state);
  int PaintPicture(CellPosition at, Box inner);
  void PaintText(CellPosition at, Box inner, Box seen, ColourPair colours);
  void PaintRunOn(const Lane& row);
  void PaintLines();
  void PaintBorders(CellPosition at, Box box);
  void PaintFrame();
  void PaintHeadings();
  void PaintHeading(CellPosition at, Box box, Box seen, int state);
  void PaintRulers();

  Grid& grid_;
  const Sheet& sheet_;
  const Viewport& view_;
  ui::Pane& pane_;
  Canvas& canvas_;
  const ui::Desktop& desktop_;
  const bool hasFocus_;
  const Rgb fill_, line_;  // background beyond the cells, and lines between them
};

}  // namespace vlt::gui
