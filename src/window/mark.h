// The user's text selection: a block of screen cells, displayed with inverted colours.
#pragma once

#include <string>
#include <vector>

#include "drawing/canvas.h"
#include "terminal/screen.h"

namespace vlt {

class Mark {
 public:
  void Set(Box cells) { isNew_ = isNew_ || cells != cells_, cells_ = cells; }
  bool IsEmpty() const { return cells_.IsEmpty(); }
  bool IsNew() const { return isNew_; }  // changed since it was last displayed
  void Shown() { isNew_ = false; }

  // Returns a line of the window, with inverted colours where it is selected.
  const Cell* RowOf(const TextWindow& window, int line);
  // Returns the selected text, without trailing spaces in each line.
  std::string Text(Screen& screen) const;

 private:
  Box cells_;
  bool isNew_ = false;
  std::vector<Cell> row_;
};

}  // namespace vlt
