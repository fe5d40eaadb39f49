// The prompt: reads commands and keeps their history.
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

  // Values of keys that the prompt handles itself; see also the recall keys (EditCode).
  enum Key { kRepeatStep = 2, kRecall = 3, kRunKey = 32003 };

  // Returns the next command, an empty string if there is nothing to do, or nothing at the end of
  // the input.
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
  std::deque<std::string> history_;  // newest first
  // The last command that was held back because of unsaved changes; empty: Ctrl+D.
  std::optional<std::string> heldBack_;
  size_t next_ = 0;         // entry to be recalled next, from 1 on; 0: none
  std::string unfinished_;  // text that the user had typed before recalling a command
};

}  // namespace vlt
