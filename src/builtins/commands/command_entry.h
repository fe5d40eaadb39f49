// Executes the commands that other programs send to one interpreter (varlenta.h).
#pragma once

#include <exception>
#include <string>
#include <vector>

#include "core/interpreter.h"
#include "embed/varlenta.h"

namespace vlt {

// Thrown when a command is refused, with the text that its caller reads.
struct CommandFailure {
  std::string text;
};

// Returns 1, or 0 if the command failed. In both cases the block holds the answer.
int CarryOut(Interpreter& in, VltBlock& block);
// The same while a program is running that has called the code which sends the command.
int CarryOutInside(Interpreter& in, VltBlock& block);

// The two kinds of commands: to the interpreter and to an object. Both throw CommandFailure.
void CommandInterpreter(Interpreter& in, VltBlock& block);
void CommandObject(Interpreter& in, VltBlock& block);

void PutAnswer(VltBlock& block, const Value& value, bool isObject = false);
bool IsText(const VltValue& value);
Value ValueOf(const Interpreter& in, const VltValue& argument);

// Runs lines as a program of its own, in which H is the block's object and A1, A2$, ... are its
// arguments. Arguments passed by reference receive the changed values. Returns the value of the
// program's RETURN. Throws CommandFailure if an error ends the program; its text is `wrong`, with
// the error number in place of "%d".
Value RunApart(Interpreter& in, VltBlock& block, const std::vector<std::string>& lines,
               const std::string& wrong);
// Returns "(A1,A2$)" for the arguments of the block, or an empty string if there are none.
std::string ArgumentList(const VltBlock& block);

// Runs the action and stores any exception as an error text in the block: the caller may be written
// in a language without exceptions.
template <typename Action>
int Guarded(VltBlock* block, Action action) {
  std::string text;
  try {
    return action();
  } catch (const CommandFailure& failure) {
    text = failure.text;
  } catch (const std::exception& failure) {
    text = std::string("<") + failure.what() + ">";
  } catch (...) {
    text = "<Failed>";
  }
  if (block) PutAnswer(*block, std::string_view(text));
  return 0;
}

}  // namespace vlt
