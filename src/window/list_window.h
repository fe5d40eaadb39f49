// A window of the desktop that shows lines of text, one of them selected, below a menu bar. Nothing in it stops the
// program.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "ui/controls.h"
#include "ui/system.h"
#include "window/menu_action.h"

namespace vlt {

class ListWindow : public ui::Rows {
 public:
  ListWindow(ui::System& system, const ui::FrameLook& look, ui::Frame* owner);

  ui::Frame& frame() { return *frame_; }
  void SetMenu(std::vector<MenuAction> menu);
  void SetFont(const Font& font) { rows_->SetFont(font); }
  // Lines are added at the end or are others now. Who looks at the end goes on to do so.
  void ShowLines(std::function<const std::string&(size_t)> line, size_t count);
  int selected = -1;
  void Select(int row);  // and brings it into view
  // What somebody sees of the lines, for another window that shows the same.
  struct Place {
    int first = 0, selected = -1;
    bool isAtEnd = true;
  };
  Place place() const;
  void GoTo(const Place& place);

  // False when it is none of its own.
  bool Take(const ui::Event& event);
  std::function<void()> onClose, onPicked;  // by a second click or Enter
  std::function<bool(const ui::Event& key)> onKey;

  int Count() const override { return static_cast<int>(count_); }
  std::string Text(int row, int column) const override;
  bool IsSelected(int row) const override { return row == selected; }

 private:
  void MoveBy(const ui::Event& key);

  std::unique_ptr<ui::Frame> frame_;
  std::unique_ptr<ui::RowsView> rows_;
  std::vector<MenuAction> menu_;
  std::string shownChecks_;
  std::function<const std::string&(size_t)> line_;
  size_t count_ = 0;
};

}  // namespace vlt
