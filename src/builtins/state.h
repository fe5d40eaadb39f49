// What the built-in functions keep between calls.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <string>

#include "base/clock.h"
#include "base/random.h"
#include "base/text.h"
#include "builtins/global_strings.h"
#include "core/interpreter.h"
#include "platform/clock.h"
#include "platform/library.h"

namespace vlt {

constexpr size_t kMostUserId = 32;

struct BuiltinsState {
  // No two programs draw the same numbers unless they ask for it.
  BuiltinsState() { random.Seed(std::random_device()()); }

  // What UPPER, LOWER and TRANSFORM map bytes with; DEF sets them.
  ByteTable upper = kUpperCase;
  ByteTable lower = kLowerCase;
  ByteTable plain = kWithoutAccents;

  std::unique_ptr<Clock> clock = std::make_unique<Clock>();
  ProgramClock programClock;
  std::optional<int64_t> timerStart;  // of TIMER, as Ticks tells it; without one, the day's begin
  std::string dateMask;   // of DATEMASK; empty: MM/DD/YY
  std::string dateNames;  // of DEF DTE; empty: the system's
  Random random;

  GlobalStrings globals;
  std::map<std::string, std::string, std::less<>> messageTexts;  // of DEF MSG, by key
  std::string userId;  // USER_ID; empty: not asked for yet
  bool userIdLocked = false;
  std::vector<std::string> fileMarks;  // that SET_CHANNEL lists for FILE_MAGIC
  Libraries libraries;

  int64_t commands = 0;  // of other programs
  // Of other rooms too, by their numbers for SYSTEM_INFO.
  std::map<int, const int64_t*> counters = {{120, &commands}};
  std::map<int, std::function<int64_t()>> measures;  // those that are worked out when asked for

  int functionDepth = 0;          // user functions that are being worked out
  uint64_t functionVersions = 0;  // see UserFunctions
  // FN%...: for all programs, each with its DEF statement as a line of its own.
  struct GlobalFunction {
    std::string code;
    std::string program;  // that holds the lines of its body; empty for a single expression
    int firstLine = 0;    // of them
  };
  using GlobalFunctionTable = std::map<std::string, GlobalFunction, LessIgnoringCase>;
  GlobalFunctionTable globalNumbers, globalTexts;
  GlobalFunctionTable& GlobalFunctions(Kind kind) {
    return kind == Kind::Text ? globalTexts : globalNumbers;
  }
};

MachineTime Now(const BuiltinsState& state);
inline int TimeOfDayMs(const BuiltinsState& state) {
  return state.programClock.TimeOfDayMs(Now(state));
}
inline int Today(const BuiltinsState& state) {
  return state.programClock.Today(Now(state));
}

std::string DateNames(const Interpreter& in);  // the list that FormatDateTime wants

// A fraction below 1 with eight decimal places.
Number RandomFraction(Random& random);

}  // namespace vlt
