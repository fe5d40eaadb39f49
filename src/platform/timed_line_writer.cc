/*
 * Repeats Send until everything is taken or a deadline passes; progress moves the deadline, except
 * once the process is asked to end.
 */
#include "platform/timed_line_writer.h"

#include <algorithm>

#include "platform/os_error.h"
#include "platform/signals.h"

namespace vlt {

void TimedLineWriter::Write(std::string_view bytes) {
  constexpr int kPatience = 30'000, kPatienceAtEnd = 1000;  // milliseconds
  int64_t until = wait_.Now() + kPatience;
  bool isEnding = false;
  while (!bytes.empty() && !isGone_) {
    if (!isEnding && EndRequested()) {
      isEnding = true;
      // An earlier deadline stays: with 400 milliseconds left, the request doesn't extend them to
      // 1000.
      until = std::min(until, wait_.Now() + kPatienceAtEnd);
    }
    size_t taken = 0;
    try {
      taken = Send(bytes);
    } catch (const OsError&) {
      isGone_ = true;
    }
    bytes.remove_prefix(taken);
    if (taken > 0 && !isEnding) until = wait_.Now() + kPatience;
    isGone_ |= !bytes.empty() && wait_.Now() >= until;
    if (taken == 0 && !isGone_) wait_.Rest();
  }
}

}  // namespace vlt
