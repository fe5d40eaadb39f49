// The bar at the lower edge of the main window, or of a text window that was opened with one: up to four sections of
// text that programs set. That of the main window comes with the first text.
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

  // Without a height it has that of its letters.
  MessageBar(ui::System& system, ui::View& inside, int height)
      : system_(system), inside_(inside), height_(height) {}

  // Controls may stand on it: on its only line, or on others above that.
  ui::View& Open(int lines = 1);
  Box LineOf(int line) const;  // from 1, the lowest
  void SetCellWidth(int width) { cellWidth_ = width, isStale_ = true; }
  // 'MN24': a text, or where the sections end.
  void Set(const Screen& screen, uint8_t kind, std::string_view data);
  void SetMessage(std::string_view text);  // instead of the first section; empty: no longer
  void Show(const Palette& palette);

  int height() const;  // 0 until there is one
  void Place(int y, int width, int x = 0);
  // The section below that point; -1 for another view.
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
  // Columns; from the right edge when negative, 0 behind the last.
  std::array<int, kSections - 1> ends_{};
  std::array<std::string, kSections> texts_;
  std::string message_;
  bool isStale_ = false;
};

}  // namespace vlt
