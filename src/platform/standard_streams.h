// Standard input and output where they are files or pipes. A terminal is for console.h.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/console.h"

namespace vlt {

// Writes all of it to standard output, whatever that is. 0, or the Linux errno of what stopped it.
int WriteToStandardOutput(std::string_view bytes);

// Messages for people, in UTF-8. What files are called, or somebody elsewhere says, may stand in them: a terminal gets
// no control characters.
void WriteToStandardError(std::string_view text);
// A text on its way to standard output or standard error (1, 2), with "?" for these where that is a terminal.
std::string ForPeople(std::string_view text, int stream);
bool IsTerminal(int stream);

// Both as a line to another program. What this process and its commands read there from then on is empty, and
// what they write goes to standard error.
std::unique_ptr<TerminalLine> TakeStandardStreams();

class StandardStreams {
 public:
  static constexpr int kInput = 0;  // the descriptor to watch (wait.h)

  // What is there, waiting for the first byte; empty at the end.
  std::string Read();
  // All of it, or OsError. Once the reader has gone away, the rest goes nowhere.
  void Write(std::string_view bytes);
  bool ReaderIsGone() const { return readerIsGone_; }

 private:
  bool readerIsGone_ = false;
};

}  // namespace vlt
