// Carries out the commands of other programs (varlenta.h) in one interpreter.
#pragma once

#include <exception>
#include <string>
#include <vector>

#include "core/interpreter.h"
#include "embed/varlenta.h"

namespace vlt {

// Why a command was refused, as its caller reads it.
struct CommandFailure {
  std::string text;
};

// Whatever happens, an answer stands in the block.
int CarryOut(Interpreter& in, VltBlock& block);
// The same for code that a running program has called.
int CarryOutInside(Interpreter& in, VltBlock& block);

// For the two kinds of commands. They throw CommandFailure.
void CommandInterpreter(Interpreter& in, VltBlock& block);
void CommandObject(Interpreter& in, VltBlock& block);

void PutAnswer(VltBlock& block, const Value& value, bool isObject = false);
bool IsText(const VltValue& value);
Value ValueOf(const Interpreter& in, const VltValue& argument);

// Runs lines in a program of its own, in which H is the block's object and A1, A2$ ... are its arguments.
// Those passed by reference come back changed. The value is that of the program's RETURN. An error is a
// failure with this text, in which its number takes the place of "%d".
Value RunApart(Interpreter& in, VltBlock& block, const std::vector<std::string>& lines,
               const std::string& wrong);
// "(A1,A2$)" for the arguments of the block; empty without any.
std::string ArgumentList(const VltBlock& block);

// Nothing is thrown into a program that may not know exceptions: what went wrong stands in the block.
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
