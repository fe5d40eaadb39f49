// Programs that call each other: what a call passes, the level that it runs on, and the way back.
//
// CALL, PERFORM, methods, triggers and events all enter a program here. A plain call only changes
// the level and where the statement loop goes on; RunProgram runs a program inside a statement.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "builtins/program/program_cache.h"
#include "builtins/program/variable_sets.h"
#include "core/interpreter.h"

namespace vlt {

struct Object;

struct Argument {
  Kind kind = Kind::Number;
  bool isArray = false;
  vlt::Number number;
  std::string text;              // of a value, or of a record: see hasJoined
  std::shared_ptr<Array> array;  // of one that is passed a second time
  Variable* source = nullptr;    // the caller's, when it is passed by reference
  Variable* receiver = nullptr;  // what ENTER has bound to it
  bool isCopied = false;         // the receiver outlives the call, and has only the value
  bool isToSplit = false;        // `text` goes back once the fields of `source` are the caller's

  Argument() = default;
  explicit Argument(vlt::Number n) : number(n) {}
  explicit Argument(std::string_view t) : kind(Kind::Text), text(t) {}
  Value Get() const;  // of one that is no array
};
using Arguments = std::vector<Argument>;

// Reads a list up to the closing parenthesis, ERR= or the end of the statement.
Arguments ReadArguments(Cursor& c);

ProgramEntry FindEntry(Interpreter& in, std::string_view name);  // Error::NoFile, Error::NoLine

enum class Lend { Nothing, Variables };  // PERFORM lends the caller's variables

// Where it begins. Whatever can go wrong with a program goes wrong here, before its level is there.
const Step* FirstStep(Interpreter& in, const ProgramEntry& entry);
// Puts the program on top, for a method with its object.
void PushLevel(Interpreter& in, LoadedProgramPtr loaded, Arguments arguments, Lend lend,
               Object* object = nullptr);
// Both. The caller goes on at in.level->returnStep.
const Step* EnterProgram(Interpreter& in, const ProgramEntry& entry, Arguments arguments,
                         Lend lend);
// Takes it away again: arguments by reference return to the caller, who has his level back. Never throws. If a record
// doesn't fit, the caller keeps the one that it had, and the result is the error.
std::optional<Error> LeaveLevel(Interpreter& in);
// The same for a program that an error ends. A transaction that it has begun is taken back: nobody else knows of it, and
// all that follows would become a part of it. So are the records free that it has extracted on channels of its own, whose
// numbers may be gone with its variables.
void LeaveFailedLevel(Interpreter& in);
// The same at the end of a scope, whatever way that is left.
class LevelGuard {
 public:
  explicit LevelGuard(Interpreter& in) : in_(in), level_(in.level.get()) {}
  ~LevelGuard() {
    if (in_.level.get() == level_) LeaveLevel(in_);
  }

 private:
  Interpreter& in_;
  Level* const level_;
};
// Lets the arguments go that ENTER has bound; the caller gets his texts and arrays back.
void ReturnArguments(Interpreter& in, Level& level);

// For a statement that calls a program: the caller goes on behind it, or at the prompt when the call was typed there.
void Call(Interpreter& in, Cursor& c, std::string_view name, Arguments arguments, Lend lend);

// How a program that ran inside a statement has ended.
struct Outcome {
  static constexpr int kEnded = -1, kWithValue = -2;
  int code = kEnded;    // or the error that nothing took, or that it left with
  bool hasRun = true;   // false: the error arose before it began
  bool isExit = false;  // EXIT has given the number: a negative one is an error for CALL alone
  Value value;          // of RETURN; a text is in in.scratch
  bool IsError() const { return code >= 0; }
};

// Runs the program that was just entered until it returns, and leaves it. With `value` it may
// return one.
Outcome RunEntered(Interpreter& in, const Step* first, bool mayReturnValue);

// The whole of it for callers that only know a name: an error of any kind is the outcome.
Outcome RunProgram(Interpreter& in, std::string_view name, Arguments arguments = {},
                   Lend lend = Lend::Nothing, bool mayReturnValue = false);

// The program that runs before all others.
Outcome RunStartUp(Interpreter& in, std::string_view name);

// How a level came to be, and how its run has ended.
struct CallState {
  bool isNested = false;  // its end is the end of a run inside a statement
  bool mayReturnValue = false;
  int outcome = Outcome::kEnded;  // of that run
  bool isExit = false;            // EXIT has said so
  bool isErrorProgram = false;
  bool refusedByErrorProgram = false;  // it passed the error on: it is not called for it again
  bool hasForeignCells = false;        // some names lead out of the level's own variables
  bool usesCallersNames = false;       // for the fields of an argument
  bool setsForAll = false;             // what it sets for numbers holds for its caller too
  bool wasInTransaction = false;       // one was open when the call began
  bool hasJoined = false;              // records in the arguments are as they go back
  uint64_t lastChannel = 0;            // that was opened before it
  size_t received = 0;                 // arguments, by ENTER so far
  int32_t object = 0;                  // whose method runs
  std::string_view method;             // its name
};

// What the calls keep with a level.
struct CallData : CallState {
  Arguments arguments;
  LoadedProgramPtr loaded;
  size_t fileHash = 0;  // without it: of the program's file when it was read or saved last
  std::vector<VariableSetPtr> sets;        // the one loaded last comes first in a search
  std::shared_ptr<VariableTables> own;     // set aside while the level shares the caller's
  std::unique_ptr<VariableTables> pseudo;  // _OBJ and the like
  ProgramArithmetic callerArithmetic;

  // Names of the program whose cells lead to a property. Those of the other names hold for every
  // object of the class.
  struct PropertyCell {
    uint32_t name;
    int slot;
  };
  std::vector<PropertyCell> properties;
  uint32_t classId = 0;

  // Makes it ready for the next call; what was found out about names stays.
  void Reset() {
    static_cast<CallState&>(*this) = {};
    arguments.clear();
    sets.clear();
    pseudo.reset();
  }
};
CallData& CallDataOf(Level& level);
// The program of a level, as something to hold on to.
const LoadedProgramPtr& LoadedProgramOf(Level& level);

void RegisterCalls(HandlerTables& t);

}  // namespace vlt
