// One text window: a rectangle of cells with a cursor, and the operations that stay inside it.
//
// Every window keeps all its cells, also where another one covers it; what the screen shows is made
// from the whole stack (screen.h). So closing a window or bringing one forward has nothing to
// restore.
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

// The terminal's mode word. Programs see it in the record of WINDOW_INFO; to 'ME' and 'BJ' it means nothing.
enum ModeSwitch : uint16_t {
  kCursorShapeMask = 0x0003,
  kNoWrap = 0x0100,
  kModeME = 0x0200,
  kUpperInput = 0x0800,
  kNoScroll = 0x1000,
  kModeBJ = 0x2000,
  kExtended = 0x4000,  // the window's own look keeps its switches, not only its colours
};

// What others keep with a window: its menus, drawings and controls.
struct WindowAddition {
  virtual ~WindowAddition() = default;
};

class TextWindow {
 public:
  TextWindow(int number, Rectangle place, Attributes attributes);

  int number;
  int serial = 0;                      // no other window of the screen ever has it
  Rectangle place;                     // on the screen; may lie partly outside
  Rectangle frameless;                 // the part inside the frame, seen from the window's corner
  bool standsAlone = false;            // a picture of the screen is one of this window then
  const TextWindow* inside = nullptr;  // one that stands alone and has this one in it
  // Who opens a window above others keeps people from their controls, unless it joins them.
  int group = 0;
  std::string title;
  std::string letters;  // the options with which a program has opened it
  bool HasLetter(char letter) const { return letters.find(letter) != std::string::npos; }
  bool IsJoined() const { return HasLetter('&'); }
  bool IsResizable() const { return HasLetter('Z') || HasLetter('*'); }
  // Of one that people may resize: as the program was told last.
  Size shownSize;
  int shownState = 0;
  bool hasUnreadSize = false;  // it has not looked yet
  bool passesFontOn = false;   // to windows that open above it
  uint16_t modes = 1;
  uint32_t switches = 0;  // WindowSwitch bits of the mnemonics
  Attributes attributes;  // what is printed next looks like this
  Attributes normal;      // what 'RM' and the clears go back to
  KeyDefinitions keys;
  std::vector<Layer*> layers;  // over its cells, the topmost last

  // The addition of that kind, made at the first call. It goes with the window.
  template <typename Kind>
  Kind& Addition() {
    for (const auto& addition : additions_.all)
      if (auto* found = dynamic_cast<Kind*>(addition.get())) return *found;
    additions_.all.push_back(std::make_unique<Kind>());
    return static_cast<Kind&>(*additions_.all.back());
  }
  // Another size or a fresh text. What hangs on the window stays, and may go on pointing to it.
  void Become(TextWindow next) {
    next.additions_ = std::move(additions_);
    next.layers = std::move(layers);
    next.serial = serial;
    *this = std::move(next);
  }

  // The usable part, in which the cursor moves and everything below works.
  const Rectangle& area() const { return area_; }
  void SetArea(Rectangle area);
  int column() const { return column_; }
  int line() const { return line_; }
  int lastColumn() const { return area_.width - 1; }
  int lastLine() const { return area_.height - 1; }
  void MoveTo(int column, int line) { column_ = column, line_ = line; }

  // A frame stands in its outermost cells, and nobody prints over it.
  bool HasFrame() const { return frameless.width < place.width && area_.column > 0; }

  // Characters from the cursor on, as many as fit on its line; gives their number. The cursor may
  // then stand behind the last column. The cells remember that they were written together. `continues`: with the end of
  // the line above, too.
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

  // A frame of line-drawing characters around the whole window, with its title in the top edge.
  void DrawFrame();
  void ClearFrame();  // the cells of one that is shown otherwise
  // A reversed line with the centred title along the top.
  void DrawTitleBar();

  // Cells by their place in the whole window.
  const Cell& At(int column, int line) const { return cells_[Index(column, line)]; }
  Cell& Change(int column, int line);
  const Cell* Row(int line) const { return &cells_[Index(0, line)]; }

  // The lines of the window changed since the last call: [first, last], empty when first > last.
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
  // For whoever changes it anywhere.
  Cell* AreaLine(int line) {
    Reach(area_.line + line) = kWhole;
    return StartOf(line);
  }
  Cell* StartOf(int areaLine) { return &cells_[Index(area_.column, area_.line + areaLine)]; }
  uint8_t& Reach(int line) { return reach_[rows_[static_cast<size_t>(line)]]; }
  Cell Blank() const { return {attributes, ' '}; }
  void Mark(int firstAreaLine, int lastAreaLine);
  void BlankLine(int line);
  // The lines from this one on move up or down by one; what comes in is blank.
  void RollUp(int first);
  void RollDown(int first);

  struct Additions {
    Additions() = default;
    Additions(const Additions&) {}  // a copy of a window has its text alone
    Additions(Additions&&) = default;
    Additions& operator=(Additions&&) = default;
    std::vector<std::unique_ptr<WindowAddition>> all;
  };

  Rectangle area_;
  int column_ = 0, line_ = 0;
  Additions additions_;
  std::vector<Cell> cells_;
  std::vector<Cell> blanks_;  // the last blank line
  // So many columns of each line in cells_ differ from it at most.
  static constexpr uint8_t kWhole = 255;
  std::vector<uint8_t> reach_;
  std::vector<uint8_t> rows_;  // where in cells_ each line is: scrolling only moves these
  Lines changes_;
};

}  // namespace vlt
