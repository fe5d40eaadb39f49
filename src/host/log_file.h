// The log file named by [Config] LogFile, with one line for each entry:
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

  // An empty program name means none. The file is closed after every line, so that others can read
  // and move it at any time. Log texts may come from untrusted sources, so control characters and
  // line ends are removed. If the file can't be written, logging stops for the rest of the run: it
  // must never stop a program.
  void Write(const Clock& clock, std::string_view program, int line, std::string_view text);
  const std::string& Path() const { return path_; }

 private:
  std::string path_;
};

}  // namespace vlt
