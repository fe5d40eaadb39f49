/*
 * Appends one stamped line for each call to the log file, until the first failure to write.
 */
#include "host/log_file.h"

#include <algorithm>
#include <cstdio>

#include "base/terminal_text.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/whole_file.h"

namespace vlt {

void LogFile::Write(const Clock& clock, std::string_view program, int line, std::string_view text) {
  constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                     "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  if (path_.empty()) return;
  LocalTime now = ToLocalTime(clock.Seconds());
  char stamp[40];
  std::snprintf(stamp, sizeof stamp, "%s %2d %02d:%02d", kMonths[now.month - 1], now.day, now.hour,
                now.minute);
  std::string entry = stamp;
  entry.append(" [").append(program.empty() ? "<noprog>" : program);
  entry.append(":").append(std::to_string(line)).append("] ").append(text);
  // Line ends become blanks before WithoutControls runs, so the words on both sides stay apart and
  // the entry remains one line.
  std::ranges::replace_if(
      entry, [](char c) { return c == '\n' || c == '\r'; }, ' ');
  try {
    AppendToFile(path_, WithoutControls(NameToNative(entry)) + "\n");
  } catch (const OsError&) {
    // The empty path makes each later call return at once.
    path_.clear();
  }
}

}  // namespace vlt
