// The bar above the text windows of the main window, on which programs put controls. It comes with the first one.
#pragma once

#include <memory>

#include "ui/system.h"

namespace vlt {

class ToolBar {
 public:
  // Without a height it has room for a button.
  ToolBar(ui::System& system, ui::Frame& frame, int height)
      : system_(system), frame_(frame), height_(height) {}

  ui::View& Open();
  bool IsOpen() const { return pane_ != nullptr; }
  int height() const;  // 0 until there is one
  void Place(int width);
  void Show();
  Box room() const;  // for controls

 private:
  ui::System& system_;
  ui::Frame& frame_;
  const int height_;
  std::unique_ptr<ui::Pane> pane_;
  int width_ = 0;
  bool isStale_ = false;
};

}  // namespace vlt
