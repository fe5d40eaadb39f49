// Shows the screen in a window of the desktop. Each text window has a pane of its own there, on which
// its drawings and controls can stand. Only cells that changed are drawn.
#pragma once

#include <memory>
#include <vector>

#include "drawing/drawing_list.h"
#include "host/terminal/view.h"
#include "host/window/message_bar.h"
#include "ui/system.h"

namespace vlt {

class WindowView : public View {
 public:
  WindowView(ui::System& system, int columns, int lines);

  void Show(Screen& screen) override;
  void Bell() override { system_.Beep(); }
  bool Draw(Screen& screen, uint8_t kind, std::string_view data) override;
  void ClearDrawings(Screen& screen) override;
  Picture Capture(Screen& screen) override;
  ConsoleSize Room() const override {
    return {std::max(room_.width / cell_.width, Screen::kLeastColumns),
            std::max(room_.height / cell_.height, Screen::kLeastLines)};
  }
  void Resized(Size inside);  // the frame has another size

  // Cells of the screen that a person has marked, to be copied. Rows lose the blanks at their end.
  void Mark(Box cells) { hasNewMark_ = hasNewMark_ || cells != mark_, mark_ = cells; }
  bool HasNewMark() const { return hasNewMark_; }
  std::string MarkedText(Screen& screen) const;
  Box WordAt(const Screen& screen, ui::Id pane, Point cell) const;

  // The cell of the screen below a point of one of the panes; false for another view.
  bool CellAt(ui::Id pane, Point place, int& column, int& line) const;
  const TextWindow* WindowOf(const Screen& screen, ui::Id pane) const;
  const MessageBar& bar() const { return *bar_; }
  Size cell() const { return cell_; }
  ui::Frame& frame() { return *frame_; }
  ui::Pane& current() { return *sheets_.back().pane; }
  ui::Pane& PaneOf(const TextWindow& window) { return *SheetOf(window).pane; }
  std::function<bool()> controlTakesFocus;  // instead of the current text window

 private:
  struct Sheet {  // a text window as it is shown
    int number;
    Rectangle place;
    std::unique_ptr<ui::Pane> pane;
    std::vector<Cell> shown;
    std::unique_ptr<DrawingList> drawings;  // once there are any
    Box stale;                              // where they have changed
    bool isNew = true;
    bool hasStaleFrame = false, isCurrent = false;
  };
  Sheet& SheetOf(const TextWindow& window);
  const Cell* RowOf(const TextWindow& window, int line);
  Box Changes(const Sheet& sheet, const TextWindow& window);
  void DrawPart(Sheet& sheet, const TextWindow& window, Box cells, const Palette& palette);
  void DrawSheet(Sheet& sheet, const TextWindow& window, const Palette& palette);
  void DrawFrame(Sheet& sheet, const TextWindow& window, const Screen& screen);
  void PlaceParts();
  void ShowTerminal(int how);
  void DrawCells(Canvas& canvas, Point at, const Cell* cells, int count, const Palette& palette);
  void DrawLineCharacter(Canvas& canvas, Point at, char character, Rgb colour);
  void ShowCaret(const Screen& screen);

  ui::System& system_;
  Font font_;
  Size cell_;
  Size room_;  // for the text windows
  std::unique_ptr<ui::Frame> frame_;
  std::unique_ptr<MessageBar> bar_;
  std::vector<Sheet> sheets_;  // in the order of the stack, the current one last
  bool shown_ = false;
  Box mark_;
  bool hasNewMark_ = false;
  std::vector<Cell> marked_;  // a row with marked cells
};

}  // namespace vlt
