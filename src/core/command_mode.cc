#include "core/command_mode.h"

#include <algorithm>

#include "base/bytes.h"
#include "core/control.h"
#include "core/executed_text.h"
#include "core/lexicon.h"
#include "core/lint.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_editing.h"
#include "core/source.h"
#include "core/stops.h"

namespace vlt {
namespace {

int NumberOf(const std::string& code) {
  return ReadBig<uint16_t>(code.data());
}

// Shows a line that doesn't compile, from the place where the compiler stopped. Returns false for a
// mistyped search command, such as 100[text: stored as a line, it would replace line 100.
bool ShowCompileError(Interpreter& in, const std::string& source, const CompileResult& compiled) {
  std::string text = CompileErrorText(in, source, compiled);
  // The text of such a line follows its number and a 0.
  bool isCommand = compiled.code.size() > 4 &&
                   std::string_view(",*[{").find(compiled.code[3]) != std::string::npos;
  if (isCommand) text += " <ignored>";
  in.host->ReportFault(text);
  if (isCommand) return false;
  const std::string advice = CompileAdvice(in, source, compiled);
  if (!advice.empty()) in.host->ReportFault(advice);
  return true;
}

void AddStopLine(Interpreter& in, int number, bool isNew) {
  std::vector<int>& lines = in.debugging->stopLines;
  bool isListed = std::find(lines.begin(), lines.end(), number) != lines.end();
  if (isListed && isNew) RaiseError(in, Error::Listed);
  if (isListed) return;
  if (lines.size() == Debugging::kMostStopLines) RaiseError(in, Error::LineNumber);
  lines.push_back(number);
}

// > removes all stop lines, >100 adds one and runs, >+100 adds one, >-100 removes it.
void StopLineCommand(Interpreter& in, Cursor& c, bool& runs) {
  std::vector<int>& lines = in.debugging->stopLines;
  runs = false;
  if (c.AtEnd()) {
    lines.clear();
  } else {
    Token way = c.At(Token::Plus) || c.At(Token::Minus) ? c.Take() : Token::None;
    int number = c.LineOnly().number;
    if (!number || !in.level->program->FindExactly(number) || number == kEndLine)
      RaiseError(in, Error::LineNumber);
    if (way == Token::Minus) {
      auto at = std::find(lines.begin(), lines.end(), number);
      if (at == lines.end()) RaiseError(in, Error::LineNumber);
      lines.erase(at);
    } else {
      AddStopLine(in, number, way == Token::Plus);
      runs = way == Token::None;
    }
  }
  PutStops(in);
}

// Returns true if something returns to the line: a loop, RETRY, a string that it executes, or a program that it
// has called and that has stopped. Compares steps by address only, since those of other lines may no longer exist.
bool IsComeBackTo(const Interpreter& in, const Line& line) {
  const auto isThere = [&line](const Step* step) {
    return step && line.prepared &&
           std::ranges::any_of(line.prepared->steps,
                               [step](const auto& own) { return own.get() == step; });
  };
  const auto leadsThere = [&isThere](const std::unique_ptr<Line>& text) {
    return isThere(text->executed->statement) || isThere(text->executed->behind);
  };
  if (std::ranges::any_of(in.leftTexts, leadsThere)) return true;
  for (const Level* level = in.level.get(); level; level = level->caller.get()) {
    if (isThere(level->errors.retry) || isThere(level->callingStep) || isThere(level->returnStep) ||
        std::ranges::any_of(level->texts, leadsThere) ||
        std::ranges::any_of(level->frames, isThere, &ControlFrame::back))
      return true;
  }
  return false;
}

// Runs a compiled line that isn't part of the program.
void RunLine(Interpreter& in, std::string code) {
  const std::shared_ptr<Program> program = in.level->program;
  const auto line = std::make_shared<Line>(std::move(code), program.get());
  try {
    RunStatements(in, FirstStep(in, *line));
  } catch (...) {  // it belonged to a run that ends
    program->Retire(line);
    throw;
  }
  if (IsComeBackTo(in, *line)) return program->Retire(line);
  // Statements of the next line may get the same addresses as those of this one.
  in.errors.attempt = {};
  in.errors.origin.reached = in.fileNames.lookedFor = nullptr;
  in.errors.adviceOf = -1;
}

// Frees lines that were typed or replaced, unless something may still return to them.
void ForgetLines(Interpreter& in) {
  const Level& level = *in.level;
  const bool isIdle = !in.step && in.nestedRuns == 0;
  if (isIdle && level.frames.empty() && !level.caller && !level.errors.retry)
    level.program->ForgetRetiredLines();
}

// With parameter EX, a line that is typed while a called program has stopped goes into the main program.
std::unique_ptr<Level>& LevelOfTypedLines(Interpreter& in) {
  std::unique_ptr<Level>* level = &in.level;
  while (in.parameters[param::kTypedLinesToMain] && (*level)->caller) level = &(*level)->caller;
  return *level;
}

// Makes a caller the running program for the lifetime of this object.
class LevelOnTop {
 public:
  LevelOnTop(Interpreter& in, std::unique_ptr<Level>& caller) : in_(in), place_(caller) {
    std::swap(in.level, place_);
    RefreshCells(in);
  }
  ~LevelOnTop() {
    std::swap(in_.level, place_);
    RefreshCells(in_);
  }

 private:
  Interpreter& in_;
  std::unique_ptr<Level>& place_;
};

bool StoreTypedLine(Interpreter& in, const std::string& code) {
  std::unique_ptr<Level>& level = LevelOfTypedLines(in);
  if (&level == &in.level) return StoreProgramLine(in, code);
  RequireUnused(in, *level->program, {NumberOf(code), NumberOf(code)});
  LevelOnTop main(in, level);
  return StoreProgramLine(in, code);
}

// Returns the program line that is lost to a mere number, or to text that doesn't compile. While a
// program has stopped, the user may have meant either as input for the program.
std::string LineLostTo(Interpreter& in, const CompileResult& typed) {
  constexpr size_t kMereNumber = 3;
  const bool isMeant = typed.code.size() != kMereNumber && !typed.error;
  if (isMeant || !in.hasStarted || !in.debugging->HasPerson()) return "";
  const Line* line = LevelOfTypedLines(in)->program->FindExactly(NumberOf(typed.code));
  return line ? ShownLine(in, *line) : "";
}

void Execute(Interpreter& in, const std::string& source, bool showsMistakes) {
  CompileResult compiled = CompileSource(in, source, *LevelOfTypedLines(in)->program);
  const std::string& code = compiled.code;
  Token first = static_cast<Token>(static_cast<uint8_t>(code[2]));
  bool isNumbered = code[0] || code[1];
  if (compiled.error) {
    if (!isNumbered && in.objects->RunUtility(source)) return;
    if (!showsMistakes) Fail(*compiled.error);
    if (!ShowCompileError(in, source, compiled)) return;
  } else if (first == Token::LitText || first == Token::Comma || first == Token::Star) {
    Line line(code, in.level->program.get());
    Cursor c(in, line, line.FirstToken());
    return in.host->SearchProgram(c);
  } else if (first == Token::Greater) {
    if (isNumbered) RaiseError(in, Error::LineNumber);
    Line line(code, in.level->program.get());
    Cursor c(in, line, line.FirstToken() + 1);
    bool runs;
    StopLineCommand(in, c, runs);
    if (runs)
      RunLine(in, {0, 0, static_cast<char>(Token::Run), static_cast<char>(Token::EndOfLine)});
    return;
  }
  if (isNumbered) {
    in.typedLine = NumberOf(code);
    const std::string lost = LineLostTo(in, compiled);
    if (!StoreTypedLine(in, code)) RaiseError(in, Error::LineNumber);
    if (lost.empty()) return;
    in.host->ShowLine("The program has lost this line; type it as shown here to restore it:", true);
    in.host->ShowLine(lost);
  } else if (!compiled.error) {
    RunLine(in, code);
    if (!showsMistakes || !in.debugging->HasPerson()) return;
    const std::string slip = LintLastRun(in, Line(code, in.level->program.get()));
    if (!slip.empty()) in.host->ShowLine(slip, true);
  }
}

}  // namespace

bool PrepareSteps(Interpreter& in, const std::string& line) {
  if (line.empty() || (line[0] != '.' && line[0] != ';')) return false;
  Debugging& d = *in.debugging;
  if (line == "...") {
    d.stepsLeft = 0;
    in.pending &= ~kPendingStep;
  } else {
    d.lastStep = line[0];
    d.byStatement = line[0] == ';';
    d.stepsLeft = line == ".." ? -1 : std::max(1, atoi(line.c_str() + 1)) + d.byStatement;
    d.level = in.level.get();
    d.frames = in.level->frames.size() - !in.level->frames.empty();
    in.Request(kPendingStep);
  }
  return true;
}

static std::optional<Error> Try(Interpreter& in, std::string line, bool showsMistakes) {
  if (line.empty()) return std::nullopt;
  if (line[0] == '/') line[0] = '\\';
  if (line[0] == '\'') line[0] = '`';
  if (PrepareSteps(in, line))
    line = "RUN";
  else if (showsMistakes)  // typed commands end single steps
    in.pending &= ~kPendingStep;
  const std::optional<Error> failed = CatchError(in, [&] { Execute(in, line, showsMistakes); });
  ForgetLines(in);
  return failed;
}

std::optional<Error> TryCommand(Interpreter& in, std::string line) {
  return Try(in, std::move(line), false);
}

void ExecuteCommand(Interpreter& in, std::string line) {
  std::optional<Error> failed = Try(in, std::move(line), true);
  if (failed) in.host->ReportFault(ErrorText(in, static_cast<int>(*failed)));
}

bool StoreProgramLine(Interpreter& in, std::string code) {
  if (!in.IsRunningProgram()) RequireChangeable(in);
  int number = NumberOf(code);
  RequireUnused(in, *in.level->program, {number, number});
  in.objects->OwnProgram();
  if (in.automaticLine) {
    // An empty line ends AUTO. Any other line sets where AUTO continues.
    bool ends = code.size() == 3 && number == in.automaticLine;
    in.automaticLine = ends ? 0 : NextAutomaticLine(in, number);
    if (ends) return true;
  }
  return in.level->program->Store(std::move(code));
}

}  // namespace vlt
