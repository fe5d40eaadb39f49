// One text window as the desktop shows it: a pane with its cells and, on top of them, its drawings. Only what has
// changed is drawn.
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
  // `corner` is where the window's first cell stands in what the pane stands in.
  WindowPane(ui::System& system, ui::View& inside, Point corner, const TextWindow& window,
             const Lettering& lettering);

  const int number, serial;  // of the text window
  ui::Pane& pane() { return *pane_; }
  const Rectangle& place() const { return place_; }  // of the window when it was shown last
  const Lettering& lettering() const { return lettering_; }
  Font CellFont() const {  // for texts beside those in cells
    Font font = lettering_.font;
    font.inCells = true;
    font.pitch = lettering_.cell.width;
    return font;
  }
  bool Has(ui::Id view) const { return pane_->id() == view; }
  // A cell of the screen; beside the pane too, where a drag leads.
  Point CellAt(Point place) const;
  Box PlaceOf(Rectangle cells) const;  // in what the pane stands in; seen from the window's corner

  void Move(Point corner, const Rectangle& place);
  void Resize(const Lettering& lettering);  // also when its picture has been lost
  void SetDrawingFont(const Font& font);    // of drawings that name none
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
  Lettering lettering_;
  Font drawingFont_;
  const Palette* palette_ = nullptr;
  std::vector<Cell> shown_;
  std::unique_ptr<DrawingList> drawings_;  // once there are any
  Box stale_;                              // where they have changed
  bool hasRoundFrames_ = false;            // among them
  bool hasStaleFrame_ = false, isCurrent_ = false;
};

}  // namespace vlt
