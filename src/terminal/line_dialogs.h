// Questions at a terminal that takes only lines, such as an editor's: the answer is typed. Files and menus cannot be
// chosen there.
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
