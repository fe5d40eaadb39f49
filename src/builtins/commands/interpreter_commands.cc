// Commands to the interpreter itself: lines, expressions, parameters and new objects.
#include "base/scoped_value.h"
#include "builtins/commands/command_entry.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/cursor.h"
#include "core/parameters.h"
#include "core/source.h"

namespace vlt {
namespace {

// Codes inside this range that have no case in CommandInterpreter are answered as not yet
// implemented, those outside it as out of range.
constexpr uint32_t kFirst = 1001, kLast = 1013;

// Checks the type and length before the argument is converted, and returns a copy that the caller
// may alter, as ParameterCode does.
std::string FirstText(const Interpreter& in, const VltBlock& block) {
  if (block.count < 1 || block.arguments[0].type != VLT_STRING)
    throw CommandFailure{"<Parameter type invalid>"};
  if (block.arguments[0].length < 1) throw CommandFailure{"<Length of Parameter is invalid>"};
  return std::string(ValueOf(in, block.arguments[0]).text);
}

void Execute(Interpreter& in, VltBlock& block) {
  const std::string line = FirstText(in, block);
  // Both settings hold until the function ends. `caught` is a local variable, so in.errors.caught
  // must not point to it any longer than that.
  const ScopedValue commanding(in.debugging->isCommanded, true);
  std::optional<Error> caught;  // error that would be reported at a prompt
  const ScopedValue catching(in.errors.caught, &caught);
  std::optional<Error> failed = TryCommand(in, line);
  // An error can arrive in two ways: returned by TryCommand, or left in `caught`. The returned one
  // takes precedence.
  if (!failed) failed = caught;
  if (failed)
    throw CommandFailure{"<Execute Error: " + std::to_string(static_cast<int>(*failed)) + ">"};
  PutAnswer(block, std::string_view("<Execute successful>"));
}

// Requires: one value, in the form that could follow PRINT.
void Evaluate(Interpreter& in, VltBlock& block) {
  // The "? " makes the text a PRINT statement, so that it compiles as a line. The code below then
  // skips that first word and reads the expression itself.
  CompileResult compiled = CompileSource(in, "? " + FirstText(in, block));
  const std::optional<Error> failed = CatchError(in, [&] {
    // A compile error is raised in here so that it ends in the same answer as an error during
    // evaluation.
    if (compiled.error) Fail(*compiled.error);
    Line line(std::move(compiled.code), in.level->program.get());
    Cursor c(in, line, line.FirstToken());
    c.Take();
    const Value value = c.Any();
    // Refuses whatever follows the value: "1,2" would leave ",2" unread.
    if (!c.AtEnd()) Fail(Error::Syntax);
    PutAnswer(block, value);
  });
  if (failed) throw CommandFailure{"<Invalid Expression>"};
}

// Returns the two characters of a parameter's name. An apostrophe or ESC may precede them, as in a
// program.
std::string ParameterCode(const Interpreter& in, const VltBlock& block) {
  std::string code = FirstText(in, block);
  // Three characters are needed before a prefix is removed: "'AB" becomes "AB", while a code of
  // two characters that starts with an apostrophe stays whole.
  if (code.size() > 2 && (code[0] == '\'' || code[0] == '\x1b')) code.erase(0, 1);
  if (code.size() < 2) throw CommandFailure{"<Length of Parameter is invalid>"};
  // Longer text is not refused; the callers use just the first two characters.
  return code;
}

void SetParameterTo(Interpreter& in, VltBlock& block) {
  const std::string code = ParameterCode(in, block);
  if (block.count < 2) throw CommandFailure{"<Invalid number of parameters>"};
  const Value given = ValueOf(in, block.arguments[1]);
  Number number = given.number;
  // A number is taken as it is. A string must parse as one, and ParseNumber then replaces
  // `number`.
  const bool isNumber = !given.IsText() || ParseNumber(in.arithmetic, given.text, number);
  if (!isNumber || !SetParameter(in, code[0], code[1], ToInt32(number)))
    throw CommandFailure{"<Set_Param Error: 41>"};
  PutAnswer(block, std::string_view("<Set_Param successful>"));
}

void MakeObject(Interpreter& in, VltBlock& block) {
  const std::string name = block.name ? block.name : "";
  if (name.empty()) throw CommandFailure{"<Class Name is invalid>"};
  std::string arguments = ArgumentList(block);
  // Joins the arguments to the name inside one pair of parentheses: for the class Box, "(A1,A2$)"
  // becomes ",A1,A2$)" and the line RETURN NEW("Box",A1,A2$). Without arguments it is RETURN
  // NEW("Box").
  arguments = arguments.empty() ? ")" : "," + arguments.substr(1);
  const std::string line = "RETURN NEW(" + QuoteBasicString(name) + arguments;
  PutAnswer(block, RunApart(in, block, {line}, "<NewObject Error: %d>"), true);
}

}  // namespace

void CommandInterpreter(Interpreter& in, VltBlock& block) {
  if (block.code < kFirst || block.code > kLast)
    throw CommandFailure{"<Command out of range: " + std::to_string(block.code) + ">"};
  switch (block.code) {
    case VLT_EXECUTE:
      return Execute(in, block);
    case VLT_EVALUATE:
      return Evaluate(in, block);
    case VLT_GET_PARAMETER: {
      const std::string code = ParameterCode(in, block);
      return PutAnswer(block, GetParameter(in, code[0], code[1]));
    }
    case VLT_SET_PARAMETER:
      return SetParameterTo(in, block);
    case VLT_NEW_OBJECT:
      return MakeObject(in, block);
    default:
      throw CommandFailure{"<Function not yet implemented>"};
  }
}

}  // namespace vlt
