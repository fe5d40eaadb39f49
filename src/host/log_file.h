// The log that [Config] LogFile names: one line for each thing worth telling.
//
//     Jan  2 15:04 [program:line] text
#pragma once

#include <string>
#include <string_view>

#include "platform/clock.h"

namespace vlt {

class LogFile {
 public:
  LogFile() = default;  // writes nothing
  explicit LogFile(std::string path) : path_(std::move(path)) {}

  // An empty program name stands for none. The file is closed after every line, so others can read
  // and move it at any time. Strangers have a say in what it tells: control characters and line
  // ends go. Where it cannot be written the log falls silent for the rest of the run: it must never
  // stop a program.
  void Write(const Clock& clock, std::string_view program, int line, std::string_view text);
  const std::string& Path() const { return path_; }

 private:
  std::string path_;
};

}  // namespace vlt
