// Lines about the use of files, for whoever looks for a fault in a program. They go to the log when
// TraceWdwToLogfile under [Config] in the settings is 1; DebugPlusOpt beside it says which are
// wanted.
#pragma once

#include <string>
#include <string_view>

#include "channels/state.h"

namespace vlt {

// DebugPlusOpt is the sum of these.
enum TraceOption {
  kTraceGets = 0x1,  // of properties of controls
  kTraceOpens = 0x2,
  kTraceFailedOpens = 0x4,  // also at the places where a file is looked for in vain
  kTraceSets = 0x8,
  kTraceRecords = 0x10,   // every READ, WRITE ... and what the system says when an OPEN fails
  kTraceCallers = 0x100,  // every line names the calling programs too
};

inline bool Traces(const Interpreter& in, TraceOption option) {
  return (in.channelsState->traceOptions & option) != 0;
}

// Any text, with the place in the program.
void TraceText(Interpreter& in, std::string text);
// The path of a file or device between two texts, with the place in the program.
void TracePath(Interpreter& in, std::string_view before, std::string_view path,
               std::string_view behind = {});
// A statement that is about to work on a record.
void TraceRecord(Interpreter& in, const Request& request);

}  // namespace vlt
