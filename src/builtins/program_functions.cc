// Functions on program code, call levels and the last error.
#include "base/bytes.h"
#include "base/characters.h"
#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "core/call_levels.h"
#include "core/code.h"
#include "core/executed_text.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "core/source.h"

namespace vlt {
namespace {

Value Compile(Interpreter& in, Cursor& c) {
  CompileResult compiled = CompileSource(in, c.Text());
  if (compiled.error) RaiseError(in, *compiled.error);
  return in.scratch.Copy(compiled.code);
}

Value Listing(Interpreter& in, Cursor& c) {
  if (!in.lexicon) RaiseError(in, Error::NoLexicon);
  ListSettings settings = ListingSettings(in);
  settings.indent = c.Accept(Token::Edit);
  std::string colours;
  if (c.Accept(Token::Star)) colours = in.channels->ListingColours();
  settings.colours = colours;
  return in.scratch.Copy(ListLine(*in.lexicon, settings, c.Text()));
}

Value LineNumber(Interpreter&, Cursor& c) {
  return c.LineOnly().number;
}

// Call levels
// -------------------------------------------------------------------------------------------------

Value CallLevel(Interpreter& in, Cursor& c) {
  const CallLevels levels(in);
  int number = c.Integer(1 - levels.Count(), levels.Last());
  if (number < levels.first) number += levels.Last();
  std::string text = FiveDigits(levels.LineOf(number));
  return in.scratch.Copy(text.append(ProgramName(in, levels.At(number))));
}

// Bits of a level's access mask that allow reading a program: any of these, and the one that also
// shows lines that begin with a separator.
constexpr int kMayRead = 0x7000, kMayReadHidden = 0x4000;

Value CompiledLine(Interpreter& in, const Level& level, int number, bool isOwn) {
  const Program& program = *level.program;
  if (!(isOwn && in.IsRunningProgram())) {
    if (program.isProtected) RaiseError(in, Error::Protected);
    if (!(level.accessMask & kMayRead)) RaiseError(in, Error::Access);
  }
  const Line* line = &program.LineAt(number);
  while (IsAt(line->FirstToken(), Token::Separator) && !(level.accessMask & kMayReadHidden))
    line = &program.After(*line);
  return std::string_view(line->code);
}

// Returns a compiled line, for LISTING, or a name: 0 and -2 stand for the program's name, -1 for
// that of the first program, -3 for the path of the program's file.
Value ProgramLine(Interpreter& in, Cursor& c) {
  int line = c.Integer();
  if (line < -3 || line > 65000) RaiseError(in, Error::LineNumber);
  const CallLevels levels(in);
  bool hasLevel = c.Accept(Token::Comma);
  int number = hasLevel ? c.Integer(levels.first, levels.Last()) : levels.Last();
  if (line == -1) {
    if (hasLevel) RaiseError(in, Error::LineNumber);
    number = levels.first;
  }
  const Level& level = levels.At(number);
  if (line == -3) return PathForProgram(in, level.program->path);
  if (line <= 0) return ProgramName(in, level);
  return CompiledLine(in, level, line, !hasLevel);
}

// ERR("name"), ERR(11,12)
// -------------------------------------------------------------------------------------------------

Value ErrorItem(Interpreter& in, std::string_view name) {
  const ErrorInfo none, &info = in.errors.info ? *in.errors.info : none;
  const struct {
    std::string_view name;
    Value value;
  } items[] = {
      {"Err", info.number},
      {"Erx", info.number * 10000},
      {"Ret", info.system},
      {"OSerr", std::string_view(info.libraryText)},
      {"Program", PathForProgram(in, info.program)},
      {"EntryPoint", 0},
      {"Stno", info.line},
      {"Obj", info.object},
      {"Method", std::string_view(info.method)},
      {"Lfa", info.lastChannel},
      {"Lfo", info.lastOpened},
      {"LastPath", PathForProgram(in, info.path)},
      {"LastKey", std::string_view(info.key)},
  };
  std::string names;
  for (const auto& item : items) {
    if (EqualIgnoringCase(item.name, name))
      return item.value.IsText() ? in.scratch.Copy(item.value.text) : item.value;
    names.append(item.name) += ',';
  }
  return name == "*" ? in.scratch.Copy(names) : std::string_view();
}

Value Err(Interpreter& in, Cursor& c) {
  Value first = c.Any();
  if (first.IsText()) return ErrorItem(in, first.text);
  int64_t number = ToInt64(first.number);
  int found = 0;
  for (int place = 1;; ++place) {
    if (number == in.errors.number) found = place;
    if (!c.Accept(Token::Comma)) return found;
    number = c.Integer();
  }
}

// Lists a program in memory, the most recent one first: number of its names (2 bytes), 1 if it is
// resident (1), number of its users (2), its id plus 2^28 (4), 7 zero bytes, the path of its file.
Value ListEntry(Interpreter& in, Cursor& c) {
  int number = c.Integer(0, 30000);
  for (const LoadedProgramPtr& loaded : ProgramsOf(in).cache.Programs()) {
    if (number-- > 0) continue;
    std::string entry;
    AppendBig<uint16_t>(entry, static_cast<uint16_t>(loaded->program->names.Size()));
    entry += loaded->isResident ? '\1' : '\0';
    AppendBig<uint16_t>(entry, static_cast<uint16_t>(loaded.use_count() - 1));
    AppendBig<uint32_t>(entry, loaded->id + (1 << 28));
    entry.append(7, '\0').append(PathForProgram(in, loaded->path));
    return in.scratch.Copy(entry);
  }
  RaiseError(in, Error::Range);
}

// CALL_EVAL("PROGRAM",expression): runs the program, then evaluates the expression.
Value CallEvaluate(Interpreter& in, Cursor& c) {
  std::string_view name = c.Text();
  if (name.size() > kMostText) RaiseError(in, Error::Length);
  c.Expect(Token::Comma);
  Outcome outcome = RunProgram(in, name);
  if (outcome.IsError()) RaiseError(in, outcome.code);
  return c.Any();
}

// CHANGED("A,B$"): returns the variables that have been assigned since the last such call.
// -------------------------------------------------------------------------------------------------

struct ListedName {
  Kind kind = Kind::Number;
  std::string name;
};

ListedName CheckName(Interpreter& in, std::string_view text) {
  const Kind kind = text.ends_with('$') ? Kind::Text : Kind::Number;
  if (kind == Kind::Text) text.remove_suffix(1);
  if (text.size() > kLongestName || !IsVariableName(text)) RaiseError(in, Error::ValueKind);
  return {kind, MapBytes(text, kUpperCase)};
}

Value Changed(Interpreter& in, Cursor& c) {
  bool keep = c.Accept(Token::Read);
  std::string_view list = c.Text();
  std::string result;
  while (!list.empty()) {
    std::string_view text = list.substr(0, list.find(','));
    list.remove_prefix(std::min(text.size() + 1, list.size()));
    if (text.empty()) continue;
    ListedName listed = CheckName(in, text);
    Variable& variable = FindVariable(in, listed.kind, listed.name);
    if (variable.accessMask & ~in.level->accessMask) RaiseError(in, Error::Access);
    if (!(variable.flags & kAssigned)) continue;
    if (!keep) variable.flags &= static_cast<uint8_t>(~kAssigned);
    if (!result.empty()) result += ',';
    result += listed.name;
    if (listed.kind == Kind::Text) result += '$';
  }
  return in.scratch.Copy(result);
}

// EVAL_NUM, EVAL_STR
// -------------------------------------------------------------------------------------------------

// Finds the ERR= of a function in the evaluated text. The text is compiled as a line of its own,
// where the usual search doesn't look.
class TextBranch {
 public:
  TextBranch(Interpreter& in, const Line& line, const uint8_t*& clause)
      : in_(in), line_(line), clause_(clause), size_(in.errors.functions.size()) {}
  ~TextBranch() {
    const std::vector<const uint8_t*>& functions = in_.errors.functions;
    for (size_t i = functions.size(); !clause_ && i-- > size_;)
      if (functions[i] >= line_.Begin() && functions[i] < line_.End())
        clause_ = FindErrClause(functions[i], line_.End());
  }

 private:
  Interpreter& in_;
  const Line& line_;
  const uint8_t*& clause_;
  const size_t size_;
};

void EvaluateText(Interpreter& in, Line& line, std::string_view text,
                  const std::function<void()>& evaluate) {
  const uint8_t* clause = nullptr;
  const std::optional<Error> failed = CatchError(in, [&] {
    TextBranch branch(in, line, clause);
    evaluate();
  });
  if (!failed) return;
  if (clause && in.errors.traps == 0) {
    const LineReference branch = Cursor(in, line, clause + 1).Reference();
    in.errors.functions.clear();
    BranchWithError(in, *failed, branch);
    throw Resume{};
  }
  AdviseOfText(in, *failed, text);
  RaiseError(in, *failed);
}

// Compiles the text as the value of an assignment and evaluates it. The default replaces errors
// during evaluation, but not those of a text that isn't an expression.
template <Kind kind>
Value Evaluate(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  if (text.size() > kMostText) RaiseError(in, Error::Length);
  std::optional<Value> otherwise;
  if (c.Accept(Token::Comma)) otherwise = c.Any();

  const std::string source = std::string(kind == Kind::Text ? "X$=" : "X=").append(text);
  CompileResult compiled = CompileSource(in, source);
  if (compiled.error) {
    AdviseOfText(in, *compiled.error, text);
    RaiseError(in, *compiled.error);
  }
  Line line(std::move(compiled.code), in.level->program.get());
  const uint8_t* value = SkipToken(line.FirstToken(), line.End());
  if (!IsAt(value++, Token::Equal)) RaiseError(in, Error::Syntax);

  NestedEvaluation nested(in);
  Value result;
  Cursor end(in, line, value);
  end.Skip();
  if (!IsAt(end.Code(), Token::EndOfLine)) RaiseError(in, Error::Syntax);
  auto evaluate = [&] {
    result = Cursor(in, line, value).Any();
    // The string may be stored in the line, which is about to be destroyed.
    if (result.IsText()) result.text = in.scratch.Copy(result.text);
  };
  if (!otherwise)
    EvaluateText(in, line, std::string_view(source).substr(source.find('=') + 1), evaluate);
  else if (CatchError(in, evaluate))
    result = *otherwise;
  if (result.kind != kind) RaiseError(in, Error::ValueKind);
  return result;
}

}  // namespace

void RegisterProgramFunctions(HandlerTables& t) {
  t.Set(Token::FnCompile, Compile, Kind::Text);
  t.Set(Token::FnListing, Listing, Kind::Text);
  t.Set(Token::FnLineNumber, LineNumber, Kind::Number);
  t.Set(Token::FnCallLevel, CallLevel, Kind::Text);
  t.Set(Token::FnProgramLine, ProgramLine, Kind::Text);
  t.Set(Token::FnListEntry, ListEntry, Kind::Text);
  t.Set(Token::FnCallEval, CallEvaluate, Kind::Either);
  t.Set(Token::FnChanged, Changed, Kind::Text);
  t.Set(Token::FnErr, Err, Kind::Either);
  t.Set(Token::FnEvalNum, Evaluate<Kind::Number>, Kind::Number);
  t.Set(Token::FnEvalStr, Evaluate<Kind::Text>, Kind::Text);
}

}  // namespace vlt
