// A text window: a rectangle of cells with a cursor, and the operations within it.
//
// Every window keeps all its cells, also where another one covers it. The screen composes the picture from
// the whole stack (screen.h). Therefore nothing must be restored when a window is closed or brought to the
// front.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "drawing/attributes.h"
#include "drawing/canvas.h"
#include "terminal/key_definitions.h"
#include "terminal/layer.h"
#include "terminal/rectangle.h"

namespace vlt {

// The terminal's mode word, which programs can read by WINDOW_INFO. The bits for 'ME' and 'BJ' have no effect
// here.
enum ModeSwitch : uint16_t {
  kCursorShapeMask = 0x0003,
  kNoWrap = 0x0100,
  kModeME = 0x0200,
  kUpperInput = 0x0800,
  kNoScroll = 0x1000,
  kModeBJ = 0x2000,
  kExtended = 0x4000,  // window default attributes include switches, not only colours
};

// Data that other modules keep with a window: its menus, drawings and controls.
struct WindowAddition {
  virtual ~WindowAddition() = default;
};

class TextWindow {
 public:
  TextWindow(int number, Rectangle place, Attributes attributes);

  int number;
  int serial = 0;       // unique among all windows of the screen, and never reused
  Rectangle place;      // on the screen; may be partly outside
  Rectangle frameless;  // area inside the frame, relative to the window's corner
  // Has a desktop window of its own; screenshots then show only this window.
  bool standsAlone = false;
  const TextWindow* inside = nullptr;  // the window that stands alone and contains this one
  // A window opened above others blocks their controls, unless it joins their group.
  int group = 0;
  std::string title;
  std::string letters;  // the options with which a program has opened it
  bool HasLetter(char letter) const { return letters.find(letter) != std::string::npos; }
  bool IsJoined() const { return HasLetter('&'); }
  bool IsResizable() const { return HasLetter('Z') || HasLetter('*'); }
  // For resizable windows: size and state that the program was told last.
  Size shownSize;
  int shownState = 0;
  bool hasUnreadSize = false;  // the program hasn't read the new size yet
  bool passesFontOn = false;   // windows opened above this one inherit its font
  uint16_t modes = 1;
  uint32_t switches = 0;  // WindowSwitch bits, set by mnemonics
  Attributes attributes;  // for the following output
  Attributes normal;      // restored by 'RM' and when the window is cleared
  KeyDefinitions keys;
  std::vector<Layer*> layers;  // displayed above its cells, the topmost last

  // Returns the addition of that type, and creates it on first use. It is destroyed with the window.
  template <typename Kind>
  Kind& Addition() {
    for (const auto& addition : additions_.all)
      if (auto* found = dynamic_cast<Kind*>(addition.get())) return *found;
    additions_.all.push_back(std::make_unique<Kind>());
    return static_cast<Kind&>(*additions_.all.back());
  }
  // Replaces size and contents. Additions and layers stay, and pointers to the window remain valid.
  void Become(TextWindow next) {
    next.additions_ = std::move(additions_);
    next.layers = std::move(layers);
    next.serial = serial;
    *this = std::move(next);
  }

  // The usable area, to which the cursor and all operations below are limited.
  const Rectangle& area() const { return area_; }
  void SetArea(Rectangle area);
  int column() const { return column_; }
  int line() const { return line_; }
  int lastColumn() const { return area_.width - 1; }
  int lastLine() const { return area_.height - 1; }
  void MoveTo(int column, int line) { column_ = column, line_ = line; }

  // The frame is in the outermost cells, which can't be printed on.
  bool HasFrame() const { return frameless.width < place.width && area_.column > 0; }

  // Writes characters from the cursor on, as many as fit on its line, and returns their number. The cursor
  // may then be after the last column. The cells remember that they were written together. `continues`: also
  // together with the end of the line above.
  size_t Put(std::string_view characters, bool continues = false);

  void Clear();
  void ClearToEnd();
  void ClearLine();  // from the cursor on
  void ClearUnprotected();
  void ScrollUp() { RollUp(0); }
  void InsertCharacter();
  void DeleteCharacter();
  void InsertLine() { RollDown(line_); }
  void DeleteLine() { RollUp(line_); }

  // Draws a frame of line characters around the whole window, with the title in its upper edge.
  void DrawFrame();
  void ClearFrame();  // clears these cells if the view draws the frame
  // Draws the centred title in inverted colours along the upper edge.
  void DrawTitleBar();

  // Cells by their position in the whole window.
  const Cell& At(int column, int line) const { return cells_[Index(column, line)]; }
  Cell& Change(int column, int line);
  const Cell* Row(int line) const { return &cells_[Index(0, line)]; }

  // Range of lines changed since the last call: [first, last], empty if first > last.
  struct Lines {
    int first, last;
  };
  Lines TakeChanges();
  void MarkAll() { changes_ = {0, place.height - 1}; }

 private:
  size_t Index(int column, int line) const {
    return static_cast<size_t>(rows_[static_cast<size_t>(line)]) *
               static_cast<size_t>(place.width) +
           static_cast<size_t>(column);
  }
  // For callers that change any part of the line.
  Cell* AreaLine(int line) {
    Reach(area_.line + line) = kWhole;
    return StartOf(line);
  }
  Cell* StartOf(int areaLine) { return &cells_[Index(area_.column, area_.line + areaLine)]; }
  uint8_t& Reach(int line) { return reach_[rows_[static_cast<size_t>(line)]]; }
  Cell Blank() const { return {attributes, ' '}; }
  void Mark(int firstAreaLine, int lastAreaLine);
  void BlankLine(int line);
  // Moves the lines from this one on by one line, up or down. The new line is blank.
  void RollUp(int first);
  void RollDown(int first);

  struct Additions {
    Additions() = default;
    Additions(const Additions&) {}  // a copy of a window contains only its text
    Additions(Additions&&) = default;
    Additions& operator=(Additions&&) = default;
    std::vector<std::unique_ptr<WindowAddition>> all;
  };

  Rectangle area_;
  int column_ = 0, line_ = 0;
  Additions additions_;
  std::vector<Cell> cells_;
  std::vector<Cell> blanks_;  // a blank line in the current attributes
  // For each line in cells_: the number of columns that may differ from a blank line.
  static constexpr uint8_t kWhole = 255;
  std::vector<uint8_t> reach_;
  std::vector<uint8_t> rows_;  // index in cells_ of each line: scrolling moves only these
  Lines changes_;
};

}  // namespace vlt
