// Type-to-select: finds the row whose label begins with the typed letters. In a window, letters typed within
// a second of each other are combined, and repeating the same letter moves to the next matching row.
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

  // Returns -1 if no row matches. `current`: the row from which the search continues, or -1.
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
    // On a text terminal, rows with the exact case are preferred.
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
  // Anything between two letters separates them: another key, another control, a selection by the program, a
  // message box.
  void End() { typed_.clear(); }

 private:
  std::string typed_;
  int64_t typedAt_ = 0;
  int found_ = -1;  // the row found with the letters so far
  int boxes_ = 0;   // number of message boxes opened by then
};

}  // namespace vlt::gui
