// Parts of menus and message boxes on a text terminal.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "base/text.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"

namespace vlt {

// Key codes, as returned by TextDialogs::ReadKey.
constexpr int kInterrupt = 3, kEnter = 13, kEscapeKey = 27, kBack = 8,
              kAllBack = 21;     // Ctrl+U
constexpr int kSpecial = 0x100;  // added to the code of keys without a character
// The left mouse button. Reported only if a program or a control has requested mouse events.
constexpr int kClick = -2;
constexpr std::string_view kClickBytes("\0\xFF\1", 3);

// "&Save" is displayed as "Save". `letter` is the index of its access key.
struct Caption {
  explicit Caption(std::string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '&' && i + 1 < text.size() && text[++i] != '&')
        letter = static_cast<int>(shown.size());
      shown += text[i];
    }
  }
  bool IsMeant(int key) const {
    return letter >= 0 && key < kSpecial &&
           MapByte(static_cast<char>(key), kUpperCase) ==
               MapByte(shown[static_cast<size_t>(letter)], kUpperCase);
  }
  int width() const { return static_cast<int>(shown.size()); }

  std::string shown;
  int letter = -1;
};

// A text window above those of the programs. The destructor removes it.
class Popup {
 public:
  Popup(Screen& screen, Rectangle inside, std::string_view title)
      : Popup(screen, PlaceAround(screen, inside)) {
    window_.title = title;
    window_.DrawFrame();
    window_.SetArea({1, 1, window_.place.width - 2, window_.place.height - 2});
  }
  Popup(Screen& screen, Rectangle place)
      : screen_(screen),
        window_(0, place, screen.window().attributes.With(kReverse, false).With(kDim, false)) {
    screen.Cover(window_);
  }
  ~Popup() { screen_.Uncover(window_); }
  Popup(const Popup&) = delete;

  // Returns the mouse position relative to the corner inside the frame. Outside the frame, it is negative or
  // too large.
  Point PlaceOf(const MouseState& mouse) const {
    return {mouse.column - window_.place.column - window_.area().column,
            mouse.line - window_.place.line - window_.area().line};
  }
  int width() const { return window_.area().width; }
  int height() const { return window_.area().height; }

  enum Look { kPlain, kMarked, kPale };
  void Write(int column, int line, std::string_view text, Look look = kPlain, int underlined = -1) {
    if (column < 0 || column >= width() || line >= height()) return;
    const Attributes usual = window_.attributes;
    window_.attributes = usual.With(look == kMarked ? kReverse : kDim, look != kPlain);
    window_.MoveTo(column, line);
    window_.Put(text);
    if (underlined >= 0 && column + underlined < width()) {
      window_.attributes = window_.attributes.With(kUnderline);
      window_.MoveTo(column + underlined, line);
      window_.Put(text.substr(static_cast<size_t>(underlined), 1));
    }
    window_.attributes = usual;
    // The cursor stays at the selected line, for screen readers and braille displays.
    if (look == kMarked) marked_ = {column, line};
    window_.MoveTo(marked_.x, marked_.y);
  }
  void WriteLine(int line, std::string text, Look look = kPlain, int underlined = -1) {
    text.resize(static_cast<size_t>(width()), ' ');
    Write(0, line, text, look, underlined);
  }

 private:
  static Rectangle PlaceAround(const Screen& screen, Rectangle inside) {
    const int width = std::clamp(inside.width, 1, screen.columns() - 2) + 2;
    const int height = std::clamp(inside.height, 1, screen.lines() - 2) + 2;
    return {std::clamp(inside.column - 1, 0, screen.columns() - width),
            std::clamp(inside.line - 1, 0, screen.lines() - height), width, height};
  }

  Screen& screen_;
  TextWindow window_;
  Point marked_;
};

}  // namespace vlt
