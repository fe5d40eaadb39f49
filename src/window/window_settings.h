// Window settings in the settings file, including fonts and window places that the user has chosen.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "platform/ini_file.h"
#include "ui/system.h"
#include "window/window_state.h"

namespace vlt {

// In points; larger fonts would make the window need a gigabyte.
constexpr int kLargestLetters = 80;

// Initial state of the main window.
struct WindowStart {
  std::string title = "Varlenta";
  Font font;  // height 0: the desktop's fixed-pitch font
  bool boldForeground = false;
  Box place{-1, -1, 0, 0};  // without a size, the window fits its cells
  // Cell size when the window had that size; empty (older files): without line spacing.
  Size cell;
  ui::FrameState state = ui::kNormal;
  bool isHidden = false;
  int barHeight = -1;  // height of the message bar; -1: as the font needs it
  int toolBarHeight = -1;
};

// Returns the screen that shows the largest part of a window, or else the nearest one. Empty if the desktop
// has no screens.
Box ScreenOf(const Box& window, const ui::Desktop& desktop);

// Returns the nearest place that is entirely on the screen. Negative coordinates are kept: the desktop then
// chooses the place.
Box MovedInside(Box place, const Box& screen);

class WindowSettings {
 public:
  WindowSettings(const std::string& settingsFile, WindowState wished);

  WindowStart Start(const ui::Desktop& desktop) const;

  void ChooseFonts(ui::System& system) const;

  int boxesOnTop = 0;      // 1: above all other windows; -1: message boxes aren't displayed
  bool locksFont = false;  // the user can't change the font
  bool hasBold = true;     // allows bold text; not available for the desktop's default font
  bool hasPlace = false;   // a place for the main window is stored
  // Items that the settings add to the window's menu, each with the value that the program gets.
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
