// State that the built-in functions keep between calls.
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
  // The random seed differs in each process, unless a program sets its own.
  BuiltinsState() { random.Seed(std::random_device()()); }

  // Tables by which UPPER, LOWER and TRANSFORM map bytes; DEF sets them.
  ByteTable upper = kUpperCase;
  ByteTable lower = kLowerCase;
  ByteTable plain = kWithoutAccents;

  std::unique_ptr<Clock> clock = std::make_unique<Clock>();
  ProgramClock programClock;
  std::optional<int64_t> timerStart;  // when TIMER was started, in Ticks(); empty: midnight counts
  std::string dateMask;               // set by DATEMASK; empty: MM/DD/YY
  std::string dateNames;              // set by DEF DTE; empty: those of the system's language
  Random random;

  GlobalStrings globals;
  std::map<std::string, std::string, std::less<>> messageTexts;  // set by DEF MSG, by key
  std::string userId;  // USER_ID; empty: not determined yet
  bool userIdLocked = false;
  std::vector<std::string> fileMarks;  // for FILE_MAGIC; listed by SET_CHANNEL
  Libraries libraries;

  int64_t commands = 0;  // received from other programs
  // Counters by their number in SYSTEM_INFO. Other modules add theirs.
  std::map<int, const int64_t*> counters = {{120, &commands}};
  std::map<int, std::function<int64_t()>> measures;  // values that are computed on request

  int functionDepth = 0;          // nesting of user functions
  uint64_t functionVersions = 0;  // last version number given out, see UserFunctions
  // FN%...: functions for all programs. Each is stored as its DEF statement, compiled as a line.
  struct GlobalFunction {
    std::string code;
    std::string program;  // contains the lines of its body; empty for a single expression
    int firstLine = 0;    // of the body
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

std::string DateNames(const Interpreter& in);  // in the form that FormatDateTime takes

// Returns a fraction below 1 with eight decimal places.
Number RandomFraction(Random& random);

}  // namespace vlt
