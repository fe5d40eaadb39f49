// Programs that call each other: the arguments, the call level that a program runs on, and the
// return.
//
// CALL, PERFORM, methods, triggers and events all enter a program here. A plain call changes only
// the level and where the statement loop continues; RunProgram runs a program inside a statement.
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
  std::string text;              // value of a string or record; see hasJoined
  std::shared_ptr<Array> array;  // copy of an array that is passed a second time
  Variable* source = nullptr;    // the caller's variable, if passed by reference
  Variable* receiver = nullptr;  // variable to which ENTER has bound it
  bool isCopied = false;   // the receiver outlives the call, so it has only a copy of the value
  bool isToSplit = false;  // `text` is split into the fields of `source` after the level has ended

  Argument() = default;
  explicit Argument(vlt::Number n) : number(n) {}
  explicit Argument(std::string_view t) : kind(Kind::Text), text(t) {}
  Value Get() const;  // Requires: not an array.
};
using Arguments = std::vector<Argument>;

// Reads arguments up to the closing parenthesis, ERR= or the end of the statement.
Arguments ReadArguments(Cursor& c);

// Throws Error::NoFile, Error::NoLine.
ProgramEntry FindEntry(Interpreter& in, std::string_view name);

enum class Lend { Nothing, Variables };  // PERFORM lends the caller's variables

// Returns the step where the program begins. Errors of a program that can't start are raised here,
// before its level exists.
const Step* FirstStep(Interpreter& in, const ProgramEntry& entry);
// Makes the program the running one, on a new call level. `object`: the object whose method runs.
void PushLevel(Interpreter& in, LoadedProgramPtr loaded, Arguments arguments, Lend lend,
               Object* object = nullptr);
// FirstStep and PushLevel. The calling program continues at in.level->returnStep.
const Step* EnterProgram(Interpreter& in, const ProgramEntry& entry, Arguments arguments,
                         Lend lend);
// Ends the running level: arguments passed by reference are returned to the caller, whose level
// runs again. Never throws. If a returned record doesn't fit the caller's variable, that keeps its
// old value, and the result is the error.
std::optional<Error> LeaveLevel(Interpreter& in);
// Ends the level of a program that an error has ended. Also rolls back a transaction that the
// program has begun: no other code knows of it, and all later changes would become part of it.
// Unlocks the records that the program has extracted on channels that it has opened itself, since
// their numbers may be lost with its variables.
void LeaveFailedLevel(Interpreter& in);
// Calls LeaveLevel at the end of a scope, also when an exception ends it.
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
// Unbinds the arguments that ENTER has bound, and returns strings and arrays to the caller.
void ReturnArguments(Interpreter& in, Level& level);

// For a statement that calls a program. The caller continues after the statement, or at the prompt
// if the statement was typed there.
void Call(Interpreter& in, Cursor& c, std::string_view name, Arguments arguments, Lend lend);

// How a program that ran inside a statement ended.
struct Outcome {
  static constexpr int kEnded = -1, kWithValue = -2;
  int code = kEnded;    // or the number of an error that no code handled, or that EXIT gave
  bool hasRun = true;   // false: the error was raised before the program began
  bool isExit = false;  // EXIT has given the number; a negative one is an error only for CALL
  Value value;          // of RETURN; a string is in in.scratch
  bool IsError() const { return code >= 0; }
};

// Runs the program that was just entered until it returns, then leaves its level. With
// `mayReturnValue`, RETURN may have a value.
Outcome RunEntered(Interpreter& in, const Step* first, bool mayReturnValue);

// Finds a program by its name and runs it. The outcome also reports the error if it isn't found.
Outcome RunProgram(Interpreter& in, std::string_view name, Arguments arguments = {},
                   Lend lend = Lend::Nothing, bool mayReturnValue = false);

// Runs the start-up program, before all others.
Outcome RunStartUp(Interpreter& in, std::string_view name);

// How a level was entered, and how its run has ended.
struct CallState {
  bool isNested = false;  // its end also ends a run inside a statement
  bool mayReturnValue = false;
  int outcome = Outcome::kEnded;  // of that run
  bool isExit = false;            // `outcome` comes from EXIT
  bool isErrorProgram = false;
  bool refusedByErrorProgram = false;  // it has used EXIT, so it isn't called again for this error
  // Some cached names refer to variables outside the level's own tables.
  bool hasForeignCells = false;
  // Finds fields of a record argument by the caller's name of the record.
  bool usesCallersNames = false;
  bool setsForAll = false;        // its number settings also apply to its caller
  bool wasInTransaction = false;  // a transaction was open when the call began
  bool hasJoined = false;    // record arguments are already in the form in which they are returned
  uint64_t lastChannel = 0;  // serial of the last channel opened before the call
  size_t received = 0;       // number of arguments that ENTER has taken so far
  int32_t object = 0;        // object whose method runs
  std::string_view method;   // its name
};

// Data of a call, kept with its level.
struct CallData : CallState {
  Arguments arguments;
  LoadedProgramPtr loaded;
  // If `loaded` is null: hash of the program's file when it was last read or saved.
  size_t fileHash = 0;
  std::vector<VariableSetPtr> sets;        // the set loaded last is searched first
  std::shared_ptr<VariableTables> own;     // the level's own variables while it shares the caller's
  std::unique_ptr<VariableTables> pseudo;  // _OBJ and the like
  ProgramArithmetic callerArithmetic;

  // Names of the program whose cached cells refer to a property. The cells of all other names are
  // valid for every object of the class.
  struct PropertyCell {
    uint32_t name;
    int slot;
  };
  std::vector<PropertyCell> properties;
  uint32_t classId = 0;

  // Prepares it for the next call. What is known about names stays.
  void Reset() {
    static_cast<CallState&>(*this) = {};
    arguments.clear();
    sets.clear();
    pseudo.reset();
  }
};
CallData& CallDataOf(Level& level);
// Returns a shared pointer that keeps the level's program loaded.
const LoadedProgramPtr& LoadedProgramOf(Level& level);

void RegisterCalls(HandlerTables& t);

}  // namespace vlt
