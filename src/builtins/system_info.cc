// SYSTEM_INFO: values of the running interpreter by number, and facts about its build by name.
#include "base/text.h"
#include "builtins/dump.h"
#include "builtins/functions.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "core/call_levels.h"
#include "core/parameter_names.h"
#include "platform/process.h"

namespace vlt {
namespace {

// Returns the last byte of the token that has opened a block; for a selection, that of FILE.
int FrameNumber(FrameKind kind) {
  return static_cast<int>(kind == FrameKind::Selection ? Token::File : FrameWord(kind)) & 0xFF;
}

// Returns the mantissa of the innermost loop's counter.
int64_t LoopCounter(const Level& level) {
  if (level.loops.empty()) return 0;
  const CountingLoop& loop = level.loops.back();
  return (loop.slot ? *loop.slot : loop.counter).mantissa;
}

int MemorySetting(const Interpreter& in) {
  int kilobytes = static_cast<int>(in.memory.limit / 1024);
  return in.parameters[param::kForeignPrograms] ? (kilobytes - 10240) / 256 : kilobytes;
}

// Returns the state of the running program as a sum of these flags.
int ProgramFlags(const Level& level) {
  enum { kProtected = 1, kFromPrompt = 8, kChanged = 0x1000, kPasswordNeeded = 0x4000 };
  const Program& program = *level.program;
  int flags = 0;
  if (program.isProtected) flags |= kProtected;
  if (level.caller && !level.returnStep) flags |= kFromPrompt;
  if (program.changed) flags |= kChanged;
  if (program.isLocked) flags |= kPasswordNeeded;
  return flags;
}

int ClientLevel(Interpreter& in) {
  const auto& client = ProgramsOf(in).distant;
  return client ? client->Level() : 0;
}

LocalTime LocalNow(const Interpreter& in) {
  return ToLocalTime(in.builtins->clock->Seconds());
}

// Values that this system doesn't have are 0, like those of unknown numbers.
int64_t InfoNumber(Interpreter& in, int number) {
  const Level& level = *in.level;
  switch (number) {
    case 3:
    case 10:
      return in.errors.systemError;
    case 4:
      return in.CurrentLine();
    case 5:
    case 30:
      return in.errors.line;
    case 6:
      return level.interrupt.number;
    case 7:
      return level.errors.handler.number;
    case 8:
      return level.frames.empty() ? 0 : FrameNumber(level.frames.back().kind);
    case 11:
      return level.errors.retryLine;
    case 90:  // a printer has been set up
      return in.devicesState != nullptr;
    case 12:
    case 13:
      return CallLevels(in).Last();
    case 14:
      return in.arithmetic.floating ? -1 : in.arithmetic.precision;
    case 15:
      return MemorySetting(in);
    case 17:
      return in.builtins->functionDepth;
    case 19:
      return LoopCounter(level);
    case 20:
      return CallLevels(in).Count() - 1;
    case 26:
    case 99:
      return ProgramFlags(level);
    case 29:
      return 9000003;
    case 39:
      return ProgramsOf(in).objects.LastHandle();
    case 40:
      return in.tracing.channel;
    case 43:
      return static_cast<int64_t>(in.compileStop);
    case 44:
      return ZoneSecondsWest() - (LocalNow(in).summerTime ? 3600 : 0);
    case 45:
      return LocalNow(in).summerTime;
    case 88:
      return ClientLevel(in);
    case 192:
      return std::max(ClientLevel(in) - 1, 0);
    case 89:
      return ProcessId();
    case 190:
    case 191:
    case 193:
    case 194:
    case 195:
    case 196:
    case 197:
    case 198:
    case 199:
    case 303:
      return 1;
    case 304:
    case 311:
    case 314:
      return 2;
    case 302:
    case 305:
    case 306:
    case 310:
    case 312:
      return 4;
    case 301:
    case 307:
    case 308:
    case 309:
    case 313:
    case 315:
    case 316:
      return 8;
    default: {
      const auto measure = in.builtins->measures.find(number);
      if (measure != in.builtins->measures.end()) return measure->second();
      auto counter = in.builtins->counters.find(number);
      return counter == in.builtins->counters.end() ? 0 : *counter->second;
    }
  }
}

// Returns the value for a name that begins with one of these words; the last match counts. Existing
// programs choose what they do by the system's name, so it stays the one that they know.
std::string_view BuildFact(std::string_view name) {
  constexpr struct {
    std::string_view word, value;
  } kFacts[] = {
      {"COMPILED_BITS", "64"},    {"COMPILED_ARCHITECTURE", "CISC"}, {"COMPILED_CPU", "x86"},
      {"COMPILED_OS", "Windows"}, {"COMPILED_OSVER", "600"},
  };
  std::string_view value;
  for (const auto& fact : kFacts)
    if (BeginsIgnoringCase(name, fact.word)) value = fact.value;
  return value;
}

Value SystemInfo(Interpreter& in, Cursor& c) {
  Value which = c.Any();
  if (!which.IsText()) {
    int64_t number = ToInt64(which.number);
    if (number < 0 || number > 500) RaiseError(in, Error::Range);
    return InfoNumber(in, static_cast<int>(number));
  }
  if (which.text.empty()) return std::string_view();
  if (c.Accept(Token::Comma)) {
    Value given = c.Any();
    if (!given.IsText()) return given;
  }
  return BuildFact(which.text);
}

}  // namespace

void RegisterSystemInfo(HandlerTables& t) {
  t.Set(Token::FnSystemInfo, SystemInfo, Kind::Either);
}

}  // namespace vlt
