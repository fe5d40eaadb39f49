// One running interpreter. All its state hangs here; there is nothing global.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/number_text.h"
#include "base/pattern.h"
#include "core/attempt.h"
#include "core/callable.h"
#include "core/cursor.h"
#include "core/error_texts.h"
#include "core/file_names.h"
#include "core/level.h"
#include "core/messages.h"
#include "core/parameters.h"
#include "core/scratch.h"
#include "core/shared_names.h"

namespace vlt {

struct OsError;
class ChannelPort;  // the ports of the other rooms: ports.h
class ObjectPort;
class HostPort;
class Lexicon;
struct Debugging;
class InnerPrompt;
struct BuiltinsState;
struct ChannelsState;
struct DevicesState;
struct KeyedState;
struct NetworkState;
namespace sql {
struct State;
}

// A statement's handler starts behind its token and leaves the cursor on the token that ends it. To
// go elsewhere it calls Goto or sets in.jump.
using StatementHandler = void (*)(Interpreter& in, Cursor& c);
// A function's handler starts on its first argument. It need not go on to the last one.
using FunctionHandler = Value (*)(Interpreter& in, Cursor& c);
using VariableHandler = Value (*)(Interpreter& in);  // of a system variable

// A function that wants its operands resolved once makes a node of its own for each of its calls.
using FunctionPreparer = std::unique_ptr<Expression> (*)(Interpreter& in, Line& line,
                                                         const uint8_t* arguments);

struct FunctionEntry {
  FunctionHandler handler = nullptr;
  Kind kind = Kind::Number;  // Kind::Either where the arguments decide
  FunctionPreparer prepare = nullptr;
};
struct VariableEntry {
  VariableHandler handler = nullptr;
  Kind kind = Kind::Number;
};

// Rooms enter their handlers here at start-up. An empty slot is something not built yet: error 99.
struct HandlerTables {
  StatementHandler statements[256] = {};          // by token
  StatementHandler prefixedStatements[256] = {};  // by the second byte
  FunctionEntry functions[256] = {};
  FunctionEntry prefixedFunctions[256] = {};
  FunctionEntry moreFunctions[256] = {};
  VariableEntry variables[256] = {};
  VariableEntry prefixedVariables[256] = {};
  struct Form {
    Token token, next;
    StatementHandler handler;
  };
  std::vector<Form> forms;

  void Set(Token token, StatementHandler handler);
  // The same statement when this word follows; the handler starts on it.
  void Set(Token token, Token next, StatementHandler handler);
  StatementHandler Statement(Token token, Token next) const;
  void Set(Token token, FunctionHandler handler, Kind kind);
  void Set(Token token, FunctionPreparer prepare);
  void Set(Token token, VariableHandler handler, Kind kind);
  const FunctionEntry& Function(Token token) const;
  const VariableEntry& Variable(Token token) const;
};

// What waits to be done between two statements.
enum Pending : uint32_t {
  kPendingIncrements = 1,
  kPendingStep = 2,  // single steps
  kPendingTrace = 4,
  kPendingBreakpoints = 8,
  kPendingStop = 16,   // the run ends
  kPendingTexts = 32,  // of EXECUTE, which nothing runs any more
  kPendingMemory = 64,
  kPendingObjects = 128,  // that have nobody left, and delete methods to run
  kPendingAgain = 256,    // what was kept for the case that the statement runs again
  kPendingBrief = kPendingIncrements | kPendingAgain,  // takes next to no time
};

struct ErrorInfo;

// What is known of the last error. Nested runs share it with the statement around them.
struct LastError {
  int number = 0;          // ERR
  int line = 0;            // ERROR_LINE
  int systemError = 0;     // the operating system's number
  int systemErrorOf = -1;  // the error that it belongs to; -1: one that has been dealt with
  ErrorTexts texts;
  std::shared_ptr<ErrorInfo> info;  // of the last one that a handler or the user got to see
  std::string file;                 // that was not there, or was there already (Error::NoFile)
  // What people read below the message: which name, value or file was wrong, and what to do.
  std::string advice;
  int adviceOf = -1;
  const Step* adviceAt = nullptr;  // the statement that it was raised in

  // Where an error arose that came up through calls or functions, and which statement it has reached.
  struct Origin {
    std::shared_ptr<Program> program;
    int line = 0, number = 0;
    const Step* reached = nullptr;
  } origin;
  bool CameUpTo(const Step* step) const {
    return step && origin.reached == step && origin.number == number;
  }
};

// What handles the errors of the code that is running, and what these take back. A nested run begins with none of it.
struct RunErrorState {
  LineReference branch;              // the running statement's ERR=, once read
  const uint8_t* clauses = nullptr;  // where to look for it otherwise; null: nowhere
  int traps = 0;                     // protected operations around the running code
  Attempt attempt;                   // of the running statement
  bool ranOutOfFiles = false;
  bool isLeft = false;  // the run ends, and so does the statement that waits for it
  std::optional<Error>* caught = nullptr;  // takes an error that nothing in the run has taken
};
struct RunErrors : RunErrorState {
  std::vector<const uint8_t*> functions;  // arguments of the functions in progress, innermost last
  std::vector<DeferredIncrement> increments;  // due behind the statement, unless it fails
};

struct ErrorState : LastError, RunErrors {};

// What Ctrl-C and ESCAPE do, besides the line that the program names for it.
struct Interrupts {
  bool off = false;
  bool lineAside = false;  // the program's line is not used
  bool noStops = false;    // ESCAPE alone does nothing
  std::string program;     // called instead
};

struct Tracing {
  int channel = -1;       // 0: the terminal; -1: none
  int lastLine = 0;       // the line listed last
  bool extended = false;  // TRACE ALWAYS
  bool errors = false;    // every error goes to the log
  bool IsOn() const { return channel >= 0; }
};

// The memory that a program may use. All that is kept for it is counted anew whenever the process has
// grown by a tenth of the limit: counting takes longer than most statements.
class Memory {
 public:
  int64_t limit = 32000 * 1024;
  std::vector<std::function<int64_t()>> others;  // what the rooms keep, in bytes

  // So much may have been added. Whoever adds little leaves it to the statement loop, which looks at
  // the process now and then.
  void Grow(Interpreter& in, int64_t bytes) {
    if (bytes > limit / 10) sizeCounted_ = 0;  // it may fill what others have just let go
    grown_ += bytes;
    if (grown_ > limit / 10) [[unlikely]]
      Look(in);
  }
  void LookNowAndThen(Interpreter& in);

 private:
  void Look(Interpreter& in);

  int64_t grown_ = 0;        // since the last look
  int64_t sizeCounted_ = 0;  // of the process, when all was counted
  int64_t mayGrow_ = 0;      // from there, before all must be counted again
  int64_t nextLook_ = 0;
};
int64_t CountMemory(const Interpreter& in);

// How the interpreter was started.
struct StartUp {
  std::string interpreter;             // its own program file, as it was called
  std::vector<std::string> words;      // all that stood behind it
  std::string program;                 // to be run first
  std::vector<std::string> arguments;  // of that program
  std::string settingsFile;
  std::string folder;  // the current one at that time
  bool hidden = false;
};

class Interpreter {
 public:
  Interpreter();
  ~Interpreter();
  Interpreter(const Interpreter&) = delete;

  Arithmetic arithmetic;
  Parameters parameters;
  FileNameSettings fileNames;
  Scratch scratch;

  std::unique_ptr<Level> level;  // the running program's; the callers hang on it
  Variable** cells = nullptr;    // its cells, for the fast path
  SharedNames sharedNames;
  VariableTables globals;  // names that begin with "%"

  const Step* step = nullptr;  // the running statement
  const Step* jump = nullptr;  // set by a handler that goes elsewhere
  int budget = 0;              // statements until the next look at what is pending
  int budgetBehind = 0;        // what was left of them before RequestBrief; they go on behind that
  uint32_t pending = 0;
  std::atomic<int> interrupts = 0;      // Ctrl-C, counted by the signal handler
  class HeldText* heldText = nullptr;   // the innermost one
  Value held;                           // an operand whose kind only its evaluation told
  std::optional<Value> functionResult;  // of a function's RETURN; a text is kept in functionText
  std::string functionText;
  int64_t elementIndex = 0;  // in an assignment to a whole array or a slice
  int64_t elementCount = 0;
  Pattern pattern;  // the last one searched for
  int64_t matchLength = 0;
  // Moves on with everything by which the program may change or hear of something outside. What is
  // known of the disk holds as long as it stands still.
  uint64_t outside = 1;
  int nestedRuns = 0;
  const Level* interrupted = nullptr;  // the program in whose midst the event came that is answered
  std::vector<std::unique_ptr<Line>> leftTexts;  // of EXECUTE, in programs that were left
  int nesting = 0;  // these runs, and what else is worked out within an evaluation
  Memory memory;

  int control = 0;                     // CTL: what ended the last input on the terminal
  std::string terminator;              // and its bytes
  int inputColumn = 0, inputLine = 0;  // where it began
  Interrupts interruptSettings;
  Tracing tracing;
  bool recordsRunCode = false;  // reading one may change the variables whose texts are in use
  std::string errorProgram;

  ErrorState errors;
  HandlerTables handlers;
  std::shared_ptr<Lexicon> lexicon;
  Messages messages;
  std::map<int, std::string> messageTexts;  // given by the program for an error's number
  StartUp start;
  int exitCode = 0;

  std::shared_ptr<Debugging> debugging;
  InnerPrompt* innerPrompt = nullptr;  // the innermost one
  int automaticLine = 0;               // AUTO: the number that the prompt offers next; 0: none
  int typedLine = 0;                   // typed last at the prompt
  bool hasStarted = false;             // by RUN, and the program has not ended yet
  bool isEndLogged = false;            // that somebody has asked the process to end
  bool isEnding = false;               // all programs are over: what runs now runs to its own end
  size_t compileStop = 0;              // where the compiler came to a halt last

  std::unique_ptr<ChannelPort> channels;
  std::unique_ptr<ObjectPort> objects;
  std::unique_ptr<HostPort> host;

  // The state of the other rooms; each defines its own struct.
  std::shared_ptr<BuiltinsState> builtins;
  std::shared_ptr<ChannelsState> channelsState;
  std::shared_ptr<KeyedState> keyedState;
  std::shared_ptr<sql::State> sqlState;
  std::shared_ptr<DevicesState> devicesState;
  std::shared_ptr<NetworkState> networkState;

  int CurrentLine() const { return step && step->line ? step->line->Number() : 0; }
  bool IsRunningProgram() const { return CurrentLine() != 0; }
  bool IsInsideProgram() const;  // also while a text runs that a line of it executes
  // Asks the statement loop to look at what is pending before the next statement.
  void Request(uint32_t what) {
    pending |= what;
    budget = budgetBehind = 0;
  }
  // For what takes next to no time: whatever takes more keeps its turn.
  void RequestBrief(uint32_t what) {
    if (!(pending & kPendingBrief)) budgetBehind = std::exchange(budget, 0);
    pending |= what;
  }
};

// Errors.

// Thrown by RaiseError when a protected operation is to take the error: nothing else happened yet.
struct TrappedError {
  Error error;
};
// Thrown by RaiseError when it has decided where the program goes on (in.jump; null ends the run).
struct Resume {};

[[noreturn]] void RaiseError(Interpreter& in, Error error);
// With what a library or the system says of it, for ERR("OSerr") and MSG(-1).
[[noreturn]] void RaiseErrorWithSystemText(Interpreter& in, Error error, std::string text);
// The same with the numbers of the call that has failed.
[[noreturn]] void RaiseError(Interpreter& in, Error error, std::string_view text, int code = 0);
std::string WithCallNumbers(const Interpreter& in, std::string_view text, int code = 0);
// With a text that tells more than the message of its number.
[[noreturn]] void RaiseErrorSaying(Interpreter& in, Error error, std::string text);
[[noreturn]] inline void RaiseError(Interpreter& in, int error) {
  RaiseError(in, static_cast<Error>(error));
}
// With what people should know of it: which name, value or file was wrong, and what to do.
[[noreturn]] void RaiseErrorWithHint(Interpreter& in, Error error, std::string advice);
// The same for an error that the statement may get from somebody who knows less.
void Advise(Interpreter& in, Error error, std::string advice);
// For what means nothing at the prompt.
[[noreturn]] void RaiseOnlyInProgram(Interpreter& in);
inline void RequireProgram(Interpreter& in) {
  if (!in.IsRunningProgram()) RaiseOnlyInProgram(in);
}
// From an errno in the numbering of the platform layer.
[[noreturn]] void RaiseSystemError(Interpreter& in, int number);
// The statement that called what has been left: an error raised now is one of its own.
void ReturnTo(Interpreter& in, const Step* calling);
// Remembers the number as the cause of the error that it stands for.
Error NoteSystemError(Interpreter& in, int number);
Error NoteSystemError(Interpreter& in, const OsError& error);

// Error::NoFile has two causes: nothing has the name, or something has it already.
[[noreturn]] void RaiseNoFile(Interpreter& in);
[[noreturn]] void RaiseFileExists(Interpreter& in);

// An error for which the statement has a branch (END=, DOM=): the handler returns at once, and nothing is unwound.
void BranchWithError(Interpreter& in, Error error, LineReference branch);

// Runs an operation that must survive an error; gives its number, or nothing when all went well.
// The evaluator is put back to where it stood; what else the operation began is the caller's to undo.
std::optional<Error> CatchError(Interpreter& in, Callable operation);

std::string ErrorText(Interpreter& in, int error);

// What ERR("name") tells of the last error, in the order in which "*" lists the names.
struct ErrorInfo {
  int number = 0, system = 0, line = 0, object = 0, lastChannel = 0, lastOpened = -1;
  std::string libraryText, program, method, path, key;
};
void SnapshotError(Interpreter& in);

// Control.

// Where the program goes on after this statement.
void Goto(Interpreter& in, LineReference target);
const Step* FindTarget(Interpreter& in, LineReference target);
void PushFrame(Interpreter& in, FrameKind kind, const Step* back);
void PopFrame(Interpreter& in);
void ClearControlStack(Interpreter& in);

// The place where a statement that ends at `code` goes on: the next one, or the next line's first.
const Step* StepBehind(Interpreter& in, Line& line, const uint8_t* code);
const Step* FirstStep(Interpreter& in, Line& line);
// Runs statements from a step until the run ends.
void RunStatements(Interpreter& in, const Step* from);
// The same inside a running statement: what that one needs is set aside and put back.
struct RunEnd {
  std::optional<Error> failed;  // the error that nothing in the run has taken
  bool isLeft;                  // the caller cleans up, and leaves its own statement by LeaveRun
};
RunEnd RunNested(Interpreter& in, const Step* from);
[[noreturn]] void LeaveRun(Interpreter& in);
bool HasRoomToNest(const Interpreter& in);
void CheckNesting(Interpreter& in);  // Error::Nesting well before the C++ stack ends
// Whatever evaluates texts, members or layouts within an evaluation counts itself by this.
class NestedEvaluation {
 public:
  // hasRoom: the caller has looked, and would not survive the error.
  explicit NestedEvaluation(Interpreter& in, bool hasRoom = false) : in_(in) {
    if (!hasRoom) CheckNesting(in);
    ++in.nesting;
  }
  ~NestedEvaluation() { --in_.nesting; }
  NestedEvaluation(const NestedEvaluation&) = delete;

 private:
  Interpreter& in_;
};
// Ends the innermost run after this statement.
void EndRun(Interpreter& in);
// What has come up between two statements; each gives the step to go on with, null to end the run.
const Step* ServeInterrupt(Interpreter& in, const Step* next);
const Step* ServePending(Interpreter& in, const Step* next);

// Texts and variables.

constexpr size_t kTextLimit = 0x7FFFFFFF;
constexpr int64_t kMostElements = 10000000;

Variable& FindVariable(Interpreter& in, Kind kind, std::string_view name, uint32_t index = kNoName);
Variable& CellVariable(Interpreter& in, uint32_t name);  // by index in the running program's names
void CheckWritable(Interpreter& in, const Variable& variable);  // Error::Access
// What stands at a place now; a text is good until its variable changes. Error::Subscript or
// Error::Substring when program code has taken the place away since it was located. The same holds for
// stores.
Value ValueAt(Interpreter& in, const Place& place);
// With the rounding that an assignment does.
void AssignNumber(Interpreter& in, const Place& place, vlt::Number value);
void AssignNumber(Interpreter& in, Variable& variable, vlt::Number& slot, vlt::Number value);
// As an input does: only whole-number variables drop decimals. Error::ValueKind for the other kind.
void Store(Interpreter& in, const Place& place, const Value& value);
void Append(Interpreter& in, const Place& place, std::string_view tail);

// As if it had never been used.
void EmptyVariable(Interpreter& in, Variable& variable);
void EmptyVariables(Interpreter& in, VariableTables& variables);
// The same, and its fields are gone until it has a layout again: nobody has it now.
void RestVariable(Interpreter& in, Variable& variable);
// The level waits for the next call of its program: that finds all of its variables made and empty.
void RestVariables(Interpreter& in, Level& level);
// All of the running program. They stay where they are: loops, saved values and the arguments of
// calls point to them.
void ClearVariables(Interpreter& in);
void FreeArray(Interpreter& in, Variable& variable);
// Gives a variable fresh elements with these bounds (its numbers and texts are not looked at).
void MakeArray(Interpreter& in, Variable& variable, const Array& bounds);
// Gives a variable the elements that another one had; a whole-number variable drops the decimals of those
// that may have some.
void GiveArray(Interpreter& in, Variable& variable, std::unique_ptr<Array> array, bool isWhole);
// The index of a slice's element at a position. `parts` holds from and to in pairs, nulls for all.
size_t SliceElement(Interpreter& in, const Variable& variable,
                    const std::vector<std::unique_ptr<Expression>>& parts, int64_t position,
                    int64_t count);
// How many elements a whole array (A{ALL}) or a range has, to which the cursor points. Operands then mean the
// element in hand (Interpreter::elementIndex).
int64_t ElementsNamed(Interpreter& in, Cursor c);
// The field of a record by its own name; made when there is none, in a local record for as long as that.
Variable& FieldOf(Interpreter& in, Variable& owner, Kind kind, std::string_view name,
                  bool isLocal = false);
void SaveLocal(Interpreter& in, Variable& variable, bool array);
void RestoreLocals(Interpreter& in, Level& level, size_t downTo);
inline void RestoreLocals(Interpreter& in, size_t downTo) {
  RestoreLocals(in, *in.level, downTo);
}
// After the running program's names or the level have changed.
void RefreshCells(Interpreter& in);

std::string_view NumberText(Interpreter& in, vlt::Number x);  // the plain form, in in.scratch

// The errors of values that do not suit, with the value.
[[noreturn]] void RaiseMaskMismatch(Interpreter& in, std::string_view value, std::string_view mask);
[[noreturn]] void RaiseNoNumber(Interpreter& in, std::string_view text);

// The position of the pattern's first match, from 1 on, or 0; its length goes to MATCH_LENGTH.
// Without a pattern the last one counts again.
vlt::Number MatchText(Interpreter& in, std::string_view text, std::string_view pattern);
vlt::Number MatchText(Interpreter& in, std::string_view text);

}  // namespace vlt
