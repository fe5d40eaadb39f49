// Trace of the use of files, for finding faults in a program. It goes to the log if TraceWdwToLogfile under [Config] in
// the settings is 1; DebugPlusOpt, also there, selects the lines.
#pragma once

#include <string>
#include <string_view>

#include "channels/state.h"

namespace vlt {

// DebugPlusOpt is the sum of these.
enum TraceOption {
  kTraceGets = 0x1,  // of properties of controls
  kTraceOpens = 0x2,
  kTraceFailedOpens = 0x4,  // also at the places where the file is not found
  kTraceSets = 0x8,
  kTraceRecords = 0x10,   // every READ, WRITE ... and the system's error if an OPEN fails
  kTraceCallers = 0x100,  // every line also names the calling programs
};

inline bool Traces(const Interpreter& in, TraceOption option) {
  return (in.channelsState->traceOptions & option) != 0;
}

// Logs any text, with the place in the program.
void TraceText(Interpreter& in, std::string text);
// Logs the path of a file or device between two texts, with the place in the program.
void TracePath(Interpreter& in, std::string_view before, std::string_view path,
               std::string_view behind = {});
// Logs a statement that is about to work on a record.
void TraceRecord(Interpreter& in, const Request& request);

}  // namespace vlt
