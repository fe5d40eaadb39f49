// Displays one text window on the desktop: a pane with its cells and the drawings above them. Only changes
// are drawn.
#pragma once

#include <memory>
#include <vector>

#include "drawing/drawing_list.h"
#include "terminal/screen.h"
#include "ui/system.h"
#include "window/cell_painter.h"
#include "window/mark.h"

namespace vlt {

class WindowPane {
 public:
  // `corner`: position of the window's first cell in the parent view.
  WindowPane(ui::System& system, ui::View& inside, Point corner, const TextWindow& window,
             const Lettering& lettering);

  const int number, serial;  // identify the text window
  ui::Pane& pane() { return *pane_; }
  // Place of the window when it was last displayed.
  const Rectangle& place() const { return place_; }
  const Lettering& lettering() const { return lettering_; }
  Font CellFont() const {  // for texts next to text in cells
    Font font = lettering_.font;
    font.inCells = true;
    font.pitch = lettering_.cell.width;
    return font;
  }
  bool Has(ui::Id view) const { return pane_->id() == view; }
  // Returns the screen cell at that point, also for points outside the pane, since the mouse may be dragged
  // there.
  Point CellAt(Point place) const;
  // `cells` is relative to the window's corner; the result is relative to the parent view.
  Box PlaceOf(Rectangle cells) const;

  void Move(Point corner, const Rectangle& place);
  // Gives controls the space beyond the cells, if the user has enlarged the window.
  void Extend(Size room);
  void Resize(const Lettering& lettering);  // also redraws everything, if the picture was lost
  void SetDrawingFont(const Font& font);    // default font of drawings
  const Font& drawingFont() const { return drawingFont_; }
  const Font& FontInForce() const { return drawings_ ? drawings_->font() : drawingFont_; }
  TextFlags FlagsInForce() const { return drawings_ ? drawings_->textFlags() : TextFlags(); }

  void Draw(const Drawing& drawing, const Palette& palette);
  void ChangeGroup(std::string_view data, const Palette& palette);
  void ClearDrawings();
  void RenewPictures(const std::function<Picture(std::string_view page)>& drawn);

  void Show(const TextWindow& window, Mark& mark, const Palette& palette);
  void ShowFrame(const TextWindow& window, bool isCurrent, const Palette& palette);

 private:
  Box Changes(const TextWindow& window, Mark& mark) const;
  void DrawPart(const TextWindow& window, Mark& mark, Box cells, const Palette& palette);
  DrawingList& Drawings(const Palette& palette);
  DrawingPlace PlaceOfDrawings(const Palette& palette) const;

  ui::System& system_;
  std::unique_ptr<ui::Pane> pane_;
  Point corner_;
  Rectangle place_;
  Size room_;
  Lettering lettering_;
  Font drawingFont_;
  const Palette* palette_ = nullptr;
  std::vector<Cell> shown_;
  std::unique_ptr<DrawingList> drawings_;  // null until there are any
  Box stale_;                              // area whose drawings have changed
  bool hasRoundFrames_ = false;            // setting of the drawings
  bool hasStaleFrame_ = false, isCurrent_ = false;
};

}  // namespace vlt
