// What the settings file says of windows, and what is kept there of what people choose in them.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/ini_file.h"
#include "ui/system.h"
#include "window/window_state.h"

namespace vlt {

constexpr int kLargestLetters = 80;  // points; a window of larger ones would need a gigabyte

// How the main window is to open.
struct WindowStart {
  std::string title = "Varlenta";
  Font font;  // height 0: the desktop's fixed one
  bool boldForeground = false;
  Box place{-1, -1, 0, 0};  // without a size it has that of its cells
  Size cell;                // when it had that size; empty: of the letters alone, as it was once
  ui::FrameState state = ui::kNormal;
  bool isHidden = false;
  int barHeight = -1;  // of its message bar; -1: as its letters need it
  int toolBarHeight = -1;
};

// The screen with the largest part of a window, or else the nearest one. Empty if the desktop has no screens.
Box ScreenOf(const Box& window, const ui::Desktop& desktop);

// The nearest place where the screen shows all of it. The desktop chooses negative ones itself.
Box MovedInside(Box place, const Box& screen);

class WindowSettings {
 public:
  WindowSettings(const std::string& settingsFile, WindowState wished);

  WindowStart Start(const ui::Desktop& desktop) const;

  void ChooseFonts(ui::System& system) const;

  int boxesOnTop = 0;      // 1: of everything on the display; -1: boxes are not shown
  bool locksFont = false;  // people may not choose another one
  bool hasBold = true;     // of the text's font; not of the desktop's usual one
  bool hasPlace = false;   // for the main window
  // What a site adds to the window's menu, each with the value that the program gets.
  std::vector<std::pair<std::string, int>> userItems;

  ui::Pointer ButtonPointer(bool isEnabled, bool isLink) const {
    return buttonPointers_[isLink][isEnabled];
  }

  void KeepFont(const Font& font, const ui::Desktop& desktop);
  void KeepBold(bool on) { Keep("Font", "Bold", on ? "1" : "0"); }
  void KeepPlace(const ui::Frame& frame, Size room, Size cell);

 private:
  void Keep(std::string_view section, std::string_view key, std::string_view value);

  IniFile file_;
  WindowState wished_;
  ui::Pointer buttonPointers_[2][2];
};

}  // namespace vlt
