// The status bar at the lower edge of the main window, or of a text window that was opened with one. It has
// up to four sections of text, which programs set. In the main window it appears with the first text.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>

#include "drawing/palette.h"
#include "terminal/screen.h"
#include "ui/system.h"

namespace vlt {

class MessageBar {
 public:
  static constexpr int kSections = 4;

  // `height`: of each line; negative: as the font needs it.
  MessageBar(ui::System& system, ui::View& inside, int height)
      : system_(system), inside_(inside), height_(height) {}

  // Creates the bar if necessary. Controls may be placed on its only line, or on more lines above that.
  ui::View& Open(int lines = 1);
  Box LineOf(int line) const;  // lines count from 1, the lowest
  void SetCellWidth(int width) { cellWidth_ = width, isStale_ = true; }
  // Executes 'MN24': sets a text, or the ends of the sections.
  void Set(const Screen& screen, uint8_t kind, std::string_view data);
  void SetMessage(std::string_view text);  // replaces the first section; empty: shows it again
  void Show(const Palette& palette);

  int height() const;  // 0 while there is no bar
  void Place(int y, int width, int x = 0);
  // Returns the section at that position, or -1 for another view.
  int SectionAt(ui::Id view, int x) const;

 private:
  int EndOf(size_t section) const;
  void DrawSection(std::string_view text, Box place, const Palette& palette);
  int LineHeight() const;

  ui::System& system_;
  ui::View& inside_;
  const int height_;
  int cellWidth_ = 8;
  std::unique_ptr<ui::Pane> pane_;
  int width_ = 0, lines_ = 1;
  // In columns. Negative values count from the right edge; 0 ends the list.
  std::array<int, kSections - 1> ends_{};
  std::array<std::string, kSections> texts_;
  std::string message_;
  bool isStale_ = false;
};

}  // namespace vlt
