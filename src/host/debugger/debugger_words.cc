// Commands by which programs control the debugger's tools: 'OPTION'("DebugWindow","watch size=50
// add A$").
//
//     trace watch break command     selects the tool for the next words; as the last word, it opens the tool
//     open enable   close exit disable   clear reset   copy   on top
//     add TEXT                      adds a watch or breakpoint; TEXT is the rest of the string
//     halt step                     of the command window
//     size=1k 2k 8k 16k 32k         lines of the trace;   size=no 50 100: parts of watched strings
//     log all errors   suppress program trace
//     show property get   show property set   file opens   file open failures   file io operation trace
//     debugplus with backtrace
//
// After the words of the last three rows, "disable" switches the option off. Small words in them
// may be left out; unknown words are skipped.
#include "base/characters.h"
#include "base/text.h"
#include "channels/trace.h"
#include "core/command_mode.h"
#include "core/ports.h"
#include "host/debugger/debugger.h"
#include "platform/delayed_interrupts.h"
#include "platform/signals.h"

namespace vlt {
namespace {

class Words {
 public:
  explicit Words(std::string_view text) : rest_(text) {}

  bool More() {
    constexpr size_t kShortest = 3;
    while (!rest_.empty() && (static_cast<uint8_t>(rest_[0]) <= ' ' || rest_[0] == '\x7F'))
      rest_.remove_prefix(1);
    return rest_.size() >= kShortest;
  }
  bool IsLast() const { return rest_.empty(); }
  bool Accept(std::string_view word) {
    if (!BeginsIgnoringCase(rest_, word) || rest_.size() < word.size()) return false;
    rest_ = TrimLeft(rest_.substr(word.size()));
    return true;
  }
  template <typename... Word>
  bool AcceptAny(Word... words) {
    return (Accept(words) || ...);
  }
  // Skips these words, each of which is optional.
  template <typename... Word>
  void PassOver(Word... words) {
    (Accept(words), ...);
  }
  bool On() {  // false if "disable" follows
    if (Accept("disable")) return false;
    Accept("enable");
    return true;
  }
  void Skip() { rest_.remove_prefix(1); }
  std::string_view rest() const { return rest_; }

 private:
  std::string_view rest_;
};

// Returns 0 if the words name no trace option.
int TraceOptionOf(Words& words) {
  constexpr int kPropertyReads = 0x1, kPropertyWrites = 0x8;
  if (words.AcceptAny("debugplus", "backtrace")) {
    words.PassOver("backtrace", "with");
    return kTraceCallers;
  }
  if (words.Accept("show")) {
    words.PassOver("property");
    if (words.Accept("set")) return kPropertyWrites;
    words.PassOver("get");
    return kPropertyReads;
  }
  if (!words.Accept("file")) return 0;
  if (words.Accept("opens")) return kTraceOpens;
  if (words.Accept("open")) {
    words.PassOver("failures");
    return kTraceFailedOpens;
  }
  words.PassOver("io", "operation", "trace");
  return kTraceRecords;
}

}  // namespace

// Reports an invalid or doubtful definition to the user, who would otherwise wait for a stop.
void Debugger::AddBreakpoint(std::string_view definition) {
  const bool isTaken = breakpoints.Add(definition);
  if (!in_.debugging->HasPerson()) return;
  if (isTaken) {
    const std::string doubt = breakpoints.DoubtOf(definition);
    if (!doubt.empty()) in_.host->ShowLine(doubt, true);
    return;
  }
  in_.host->ShowLine("The following invalid breakpoint definition is being removed: " +
                     (definition.empty() ? "nothing follows \"add\"" : std::string(definition)));
  in_.host->ShowLine("Write a definition like this: Program=sale,Statement=20", true);
}

void Debugger::TellOfUnknown(std::string_view word) const {
  if (!word.empty() && in_.debugging->HasPerson())
    in_.host->ShowLine(std::string(word) + " is not a word of the debugger", true);
}

void Debugger::TakeWords(std::string_view text) {
  static constexpr struct {
    const char* word;
    Tool tool;
  } kToolWords[] = {{"break", kBreak}, {"command", kCommand}, {"trace", kTrace}, {"watch", kWatch}};
  Words words(text);
  std::string_view unknown;
  while (words.More()) {
    const std::string_view rest = words.rest();
    const auto skip = [&] {
      if (unknown.empty() && IsLetter(rest[0])) unknown = rest.substr(0, rest.find(' '));
      words.Skip();
    };
    bool isSelection = false;
    for (const auto& [word, tool] : kToolWords) {
      if (isSelection || !words.Accept(word)) continue;
      isSelection = true;
      selected_ = tool;
      if (words.IsLast()) Open(tool);
    }
    if (isSelection || words.AcceptAny("host", "with")) continue;
    if (selected_ < 0) {
      skip();
      continue;
    }
    const Tool tool = static_cast<Tool>(selected_);
    if (!tools_[tool].isOpen) Open(tool);
    if (words.Accept("add")) {
      if (tool == kWatch) watches.Add(words.rest());
      if (tool == kBreak) AddBreakpoint(words.rest());
      TellOfUnknown(unknown);
      return Changed(tool);
    }
    if (words.AcceptAny("open", "enable")) continue;
    if (words.AcceptAny("close", "exit", "disable")) {
      Close(tool);
    } else if (words.AcceptAny("clear", "reset")) {
      Clear(tool);
    } else if (words.Accept("copy")) {
      std::string lines;
      for (const std::string& line : LinesOf(tool)) lines += line + "\r\n";
      if (onCopy) onCopy(lines);
    } else if (words.Accept("halt")) {
      RequestInterrupt();
      DeliverInterrupts();
    } else if (words.Accept("step")) {
      PrepareSteps(in_, ".");
    } else if (words.AcceptAny("ontop", "always", "on top")) {
      words.PassOver("on top");
      SetOnTop(tool, words.On());
    } else if (words.Accept("size=")) {
      int size = 0;
      for (; !words.IsLast() && IsDigit(words.rest()[0]); words.Skip())
        size = std::min(size * 10 + (words.rest()[0] - '0'), 100);
      words.PassOver("no", "k");
      if (tool == kTrace && size > 0) SetTraceSize(std::min(size, 32) * 1024);
      if (tool == kWatch) watches.partSize = size;
    } else if (words.Accept("log")) {
      words.PassOver("all", "errors");
      logsErrors = words.On();
      ApplyTrace();
    } else if (words.Accept("suppress")) {
      words.PassOver("program", "trace");
      suppressesProgram = words.On();
      ApplyTrace();
    } else if (const int option = TraceOptionOf(words)) {
      SetTraceOption(option, words.On());
    } else {
      skip();
    }
  }
  TellOfUnknown(unknown);
}

}  // namespace vlt
