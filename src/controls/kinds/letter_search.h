// Finds the row that people mean by typing how its label begins. In a window, letters that follow each other within a
// second belong together, and the same one again means the next such row.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "platform/clock.h"
#include "terminal/dialogs.h"
#include "terminal/terminal.h"

namespace vlt::gui {

class LetterSearch {
 public:
  using LabelOf = std::function<std::string(int row)>;

  // -1: there is none. `current` is the row from which it goes on, -1 for none.
  int Find(std::string_view typed, int current, int rows, const LabelOf& labelOf,
           Terminal& terminal) {
    constexpr int64_t kPause = 1000;
    const int64_t now = Ticks();
    const bool isWindow = terminal.kind() == Terminal::Kind::kWindow;
    const int boxes = std::exchange(boxes_, terminal.dialogs().opened);
    if (!isWindow || now - typedAt_ > kPause || current != found_ || boxes != boxes_) End();
    typedAt_ = now;
    typed_ += typed;
    const bool goesOn = typed_.find_first_not_of(typed_[0]) != typed_.npos;
    const std::string_view wanted = std::string_view(typed_).substr(0, goesOn ? typed_.npos : 1);
    const int from = std::max(0, current + !goesOn);
    found_ = current;
    // On a text terminal one that has the letter as it was typed comes first.
    for (const bool isExact : {!isWindow, false}) {
      for (int i = 0; i < rows; ++i) {
        const int row = (from + i) % rows;
        const std::string label = labelOf(row);
        if (isExact ? label.starts_with(wanted) : BeginsIgnoringCase(label, wanted))
          return found_ = row;
      }
    }
    return -1;
  }
  // Whatever comes between two letters parts them: another key, another control, a choice of the program, a box.
  void End() { typed_.clear(); }

 private:
  std::string typed_;
  int64_t typedAt_ = 0;
  int found_ = -1;  // where the letters so far have led
  int boxes_ = 0;   // that had opened by then
};

}  // namespace vlt::gui
