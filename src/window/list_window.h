// A window with a menu bar and a list of text lines, one of which is selected. It doesn't block the program.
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
  // Call this after lines were added or changed. If the end of the list was visible, the list scrolls to the
  // new end.
  void ShowLines(std::function<const std::string&(size_t)> line, size_t count);
  int selected = -1;
  void Select(int row);  // also scrolls to it
  // Scroll position and selection, for another window with the same lines.
  struct Place {
    int first = 0, selected = -1;
    bool isAtEnd = true;
  };
  Place place() const;
  void GoTo(const Place& place);

  // Returns false if the event doesn't belong to this window.
  bool HandleEvent(const ui::Event& event);
  std::function<void()> onClose, onPicked;  // onPicked: on a double click or Enter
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
