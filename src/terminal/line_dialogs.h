// Message boxes for a terminal that accepts only whole lines, such as one in an editor: the user types the
// answer. File dialogs and menus aren't available there.
#pragma once

#include "terminal/dialogs.h"

namespace vlt {

class Terminal;

class LineDialogs : public Dialogs {
 public:
  explicit LineDialogs(Terminal& terminal) : terminal_(terminal) {}
  Answer Ask(const ui::Question& question, int milliseconds = -1) override;

 private:
  Terminal& terminal_;
};

}  // namespace vlt
