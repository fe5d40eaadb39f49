// The prompt: asks for commands and remembers them.
#pragma once

#include <deque>
#include <optional>
#include <string>

#include "core/interpreter.h"
#include "host/terminal_channel.h"

namespace vlt {

class Prompt {
 public:
  explicit Prompt(Interpreter& in) : in_(in) {}

  // The values of keys that the prompt answers itself; see also the recall keys (EditCode).
  enum Key { kRepeatStep = 2, kRecall = 3, kRunKey = 32003 };

  // The next command, empty when there is nothing to do; nothing at the end of the input.
  std::optional<std::string> Read();

 private:
  Terminal& terminal() const { return TerminalOf(in_); }
  void Show();
  std::string Depth() const;
  bool MayLeave();
  bool HoldsBack(const std::string& command);
  bool Drops(const std::string& command);
  void Recall();
  std::string TakeCommand(LineInput input);

  Interpreter& in_;
  std::deque<std::string> history_;      // newest first
  std::optional<std::string> heldBack_;  // the last command that was; empty: Ctrl+D
  size_t next_ = 0;                      // to be recalled, from 1 on; 0 when nothing is
  std::string unfinished_;               // what was typed before somebody recalled one
};

}  // namespace vlt
