// The bar above the text windows of the main window, for controls. It appears with the first control.
#pragma once

#include <memory>

#include "ui/system.h"

namespace vlt {

class ToolBar {
 public:
  // `height` 0 or less: room for a button.
  ToolBar(ui::System& system, ui::Frame& frame, int height)
      : system_(system), frame_(frame), height_(height) {}

  ui::View& Open();
  bool IsOpen() const { return pane_ != nullptr; }
  int height() const;  // 0 while there is no bar
  void Place(int width);
  void Show();
  Box room() const;  // the area for controls

 private:
  ui::System& system_;
  ui::Frame& frame_;
  const int height_;
  std::unique_ptr<ui::Pane> pane_;
  int width_ = 0;
  bool isStale_ = false;
};

}  // namespace vlt
