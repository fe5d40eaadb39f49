// Standard input and output if they are files or pipes. For terminals, see console.h.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/console.h"

namespace vlt {

// Writes everything to standard output, whatever that is. Returns 0, or the Linux errno of the failure.
int WriteToStandardOutput(std::string_view bytes);

// Writes a message for people, in UTF-8. It may contain names of files or text from other machines,
// so a terminal gets no control characters.
void WriteToStandardError(std::string_view text);
// Prepares a string for standard output or standard error (1 or 2): if that is a terminal, control
// characters become "?".
std::string ForPeople(std::string_view text, int stream);
bool IsTerminal(int stream);

// Takes both streams as a connection to another program. From then on, standard input is empty for
// this process and its commands, and what they write to standard output goes to standard error.
std::unique_ptr<TerminalLine> TakeStandardStreams();

class StandardStreams {
 public:
  static constexpr int kInput = 0;  // the descriptor to watch (wait.h)

  // Returns the bytes that are there, or waits for the first one. Returns an empty string at the end.
  std::string Read();
  // Writes everything or throws OsError. Once the reader has closed the pipe, the rest is dropped.
  void Write(std::string_view bytes);
  bool ReaderIsGone() const { return readerIsGone_; }

 private:
  bool readerIsGone_ = false;
};

}  // namespace vlt
