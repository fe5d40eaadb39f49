// Cells of the screen that a person has marked, to be copied. They are shown with their colours exchanged.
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
  bool IsNew() const { return isNew_; }  // since it was shown last
  void Shown() { isNew_ = false; }

  // A line of a window as it is shown.
  const Cell* RowOf(const TextWindow& window, int line);
  // Rows lose the blanks at their end.
  std::string Text(Screen& screen) const;

 private:
  Box cells_;
  bool isNew_ = false;
  std::vector<Cell> row_;
};

}  // namespace vlt
