/*
 * Carries out commands that a caller passes in a VltBlock and writes the answer, or a text saying
 * why it was refused, into the same block. CarryOut passes a command with a handle to
 * CommandObject and one without to CommandInterpreter; CarryOutInside does the same within an
 * InnerRun. RunApart serves commands that need program lines: it compiles them into a small
 * program, runs it with the block's arguments and copies changed ones back. Texts placed in a
 * block come from calloc and are released with free, so both sides must use the same allocator.
 */
#include "builtins/commands/command_entry.h"

#include <cmath>
#include <cstdlib>
#include <map>

#include "base/foreign_number.h"
#include "builtins/program/calls.h"
#include "builtins/program/program_cache.h"
#include "builtins/state.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/inner_run.h"
#include "core/ports.h"
#include "core/source.h"

namespace vlt {
namespace {

// Fields of these types can't be added, widened or moved. The check notices a change of size, but
// not two fields of equal size that trade places.
static_assert(sizeof(VltValue) == 20 && sizeof(VltBlock) == 440,
              "callers were compiled with these");

// A null pointer or a negative length gives an empty text.
std::string_view TextOf(const VltValue& value) {
  return {value.v.text, value.v.text ? static_cast<size_t>(std::max(value.length, 0)) : 0};
}

// Only a number with scale 0 that fits 32 bits is passed as an integer; 2147483648 already goes as
// a float. The length and status stay as they are, since PutBack still needs the status.
void PutNumber(VltValue& value, const Number& number) {
  const bool isWhole =
      number.scale == 0 && number.mantissa >= INT32_MIN && number.mantissa <= INT32_MAX;
  value.type = isWhole ? VLT_INTEGER : VLT_FLOAT;
  if (isWhole) {
    value.v.integer = static_cast<int32_t>(number.mantissa);
  } else {
    value.v.real = ToForeign(number);
  }
}

// The extra zero byte ends the text for callers that read it as a C string. The memory passes to
// the block and has to be released with std::free.
char* NewText(std::string_view text) {
  auto* memory = static_cast<char*>(std::calloc(text.size() + 1, 1));
  if (!memory) Fail(Error::Memory);
  std::copy(text.begin(), text.end(), memory);
  return memory;
}

// The text must contain "%d": without it, find returns npos and replace throws std::out_of_range.
std::string WithNumber(std::string text, int number) {
  return text.replace(text.find("%d"), 2, std::to_string(number));
}

// Names count from 1: the first argument is A1 if it is a number and A1$ if it is a string.
std::string NameOf(size_t argument, const VltValue& value) {
  return "A" + std::to_string(argument + 1) + (IsText(value) ? "$" : "");
}

// Copies a method's argument back if it was passed by reference.
void PutBack(VltValue& value, const Variable& variable) {
  if (!IsText(value)) {
    PutNumber(value, variable.number);
  } else {
    const size_t room = TextOf(value).size();
    // An unchanged string returns before the status is set, so the caller doesn't see it as
    // changed. A number is marked even if its value is the same.
    if (variable.text == TextOf(value)) return;
    // The known room is the length of the old text. A longer one gets new memory, allocated before
    // the old is freed, so that a failed allocation leaves the argument intact. The caller's text
    // must therefore come from malloc or calloc.
    if (variable.text.size() > room) {
      char* longer = NewText(variable.text);
      std::free(value.v.text);
      value.v.text = longer;
    } else {
      std::copy(variable.text.begin(), variable.text.end(), value.v.text);
      // A zero byte is added only if the new text is shorter, since at equal length there is no
      // known room for it.
      if (variable.text.size() < room) value.v.text[variable.text.size()] = '\0';
    }
    value.length = static_cast<int32_t>(variable.text.size());
  }
  value.status |= VLT_CHANGED;
}

// "VltCommand: handle = 0, fc = 1001 (Ocx_Do_Execute: PRINT 1)"
void Trace(Interpreter& in, const VltBlock& block) {
  static const std::map<uint32_t, std::string_view> kNames = {
      {VLT_GET, "Ocx_Get_Property"},
      {VLT_SET, "Ocx_Set_Property"},
      {VLT_CALL, "Ocx_Do_Method"},
      {VLT_GET_OR_CALL, "Ocx_Get_or_Method"},
      {VLT_FREE_ANSWER, "Ocx_Free_otArg"},
      {VLT_QUERY_NAME, "Ocx_Query_Name"},
      {VLT_REFERENCES, "Ocx_Get_RefCnt"},
      {VLT_DROP, "Ocx_Drop_Object"},
      {VLT_ORDINAL, "Ocx_Get_Ordinal"},
      {VLT_EXECUTE, "Ocx_Do_Execute"},
      {VLT_EVALUATE, "Ocx_Do_Evaluate"},
      {1003, "Ocx_Do_Evaluate_Str"},
      {1004, "Ocx_Do_Evaluate_Num"},
      {1005, "Ocx_Do_Run"},
      {1006, "Ocx_Do_GET_Variable"},
      {1007, "Ocx_Do_SET_Variable"},
      {1008, "Ocx_Do_Enum_Variable"},
      {VLT_GET_PARAMETER, "Ocx_Do_Get_Parameter"},
      {VLT_SET_PARAMETER, "Ocx_Do_Set_Parameter"},
      {1011, "Ocx_Do_Quit"},
      {1012, "Ocx_Do_Interrupt"},
      {VLT_NEW_OBJECT, "Ocx_Do_NewObject"}};
  constexpr int32_t kLongestLine = 239;
  const auto name = kNames.find(block.code);
  std::string line = "VltCommand: handle = " + std::to_string(block.handle) +
                     ", fc = " + std::to_string(block.code) + " (";
  line += name == kNames.end() ? "Unknown Command" : name->second;
  // The line to execute is added only if it has 1 to 239 bytes; a longer one is left out entirely
  // rather than cut.
  const VltValue& first = block.arguments[0];
  if (block.code == VLT_EXECUTE && IsText(first) && first.length > 0 &&
      first.length <= kLongestLine)
    line.append(": ").append(TextOf(first));
  line += ")";
  if (block.name) line.append(", Name = ").append(block.name);
  in.host->Trace(line);
}

}  // namespace

// Decides whether v.text or one of the numeric members of v is in use. Reading, copying back and
// naming arguments all depend on this one test.
bool IsText(const VltValue& value) {
  return value.type == 5 || value.type == VLT_STRING || value.type > VLT_OBJECT;
}

// A string is returned as a view of the caller's memory, so it must not outlive the block's text.
// Types that are neither text, unsigned nor float are read as integers.
Value ValueOf(const Interpreter& in, const VltValue& argument) {
  if (IsText(argument)) return TextOf(argument);
  if (argument.type == VLT_UNSIGNED) return static_cast<int64_t>(argument.v.natural);
  if (argument.type == VLT_FLOAT) return FromForeign(in.arithmetic, argument.v.real);
  return static_cast<int64_t>(argument.v.integer);
}

// An earlier answer is overwritten and not freed; its text is the caller's to release with
// VLT_FREE_ANSWER. An empty string leaves the answer cleared, without any memory to release. For
// an object, the number is its handle, and only the type is replaced.
void PutAnswer(VltBlock& block, const Value& value, bool isObject) {
  block.answer = {};
  if (!value.IsText()) {
    PutNumber(block.answer, value.number);
    if (isObject) block.answer.type = VLT_OBJECT;
  } else if (!value.text.empty()) {
    block.answer.type = VLT_STRING;
    block.answer.length = static_cast<int32_t>(value.text.size());
    block.answer.v.text = NewText(value.text);
  }
}

// A number and a string give "(A1,A2$)", and no arguments give an empty string. The names match
// those that RunApart enters, so its lines can use this list.
std::string ArgumentList(const VltBlock& block) {
  std::string list;
  for (size_t i = 0; i < static_cast<size_t>(block.count); ++i)
    list += (i ? "," : "(") + NameOf(i, block.arguments[i]);
  return list.empty() ? list : list + ")";
}

// With a number, a string and handle 7, the program begins "1 ENTER A1,A2$" and "2 H=7", and the
// given lines follow from 3. The text in `wrong` needs a "%d" for the error's number.
Value RunApart(Interpreter& in, VltBlock& block, const std::vector<std::string>& lines,
               const std::string& wrong) {
  const auto count = static_cast<size_t>(block.count);
  std::vector<Variable> variables;  // passed by reference; no other code sees them
  // Each argument keeps a pointer to its variable, so the vector must not reallocate while it is
  // filled.
  variables.reserve(count);
  Arguments arguments;
  std::string names;
  for (size_t i = 0; i < count; ++i) {
    const VltValue& given = block.arguments[i];
    const Value value = ValueOf(in, given);
    Variable& variable = variables.emplace_back(value.kind, NameOf(i, given));
    if (value.IsText()) variable.text = value.text;
    variable.number = value.number;
    Argument argument = value.IsText() ? Argument(value.text) : Argument(value.number);
    argument.source = &variable;
    arguments.push_back(std::move(argument));
    names += (i ? "," : "") + NameOf(i, given);
  }

  std::vector<std::string> text;
  if (count) text.push_back("ENTER " + names);
  if (block.handle) text.push_back("H=" + std::to_string(block.handle));
  text.insert(text.end(), lines.begin(), lines.end());
  auto loaded = std::make_shared<LoadedProgram>();
  loaded->program = std::make_shared<Program>();
  for (size_t i = 0; i < text.size(); ++i) {
    CompileResult compiled =
        CompileSource(in, std::to_string(i + 1) + " " + text[i], *loaded->program);
    // All lines are compiled before any runs, so a failure here has had no effect.
    if (compiled.error) throw CommandFailure{"<Property/Method name is invalid>"};
    loaded->program->Store(std::move(compiled.code));
  }
  const Outcome outcome =
      RunEntered(in, EnterProgram(in, {loaded, 0}, std::move(arguments), Lend::Nothing), true);
  // An error leaves here before anything is copied back, so the caller's arguments keep their
  // values.
  if (outcome.IsError()) throw CommandFailure{WithNumber(wrong, outcome.code)};
  for (size_t i = 0; i < variables.size(); ++i) {
    VltValue& given = block.arguments[i];
    // The mark may remain from an earlier call, so it is cleared for every argument before PutBack
    // sets it anew.
    given.status &= ~static_cast<uint32_t>(VLT_CHANGED);
    if (given.status & VLT_BY_REFERENCE) PutBack(given, variables[i]);
  }
  return outcome.value;
}

// Returns 1 on success, or 0 with the reason as the answer's text.
int CarryOut(Interpreter& in, VltBlock& block) {
  const bool isTraced = in.tracing.IsOn();
  if (isTraced) Trace(in, block);
  if (block.code == VLT_FREE_ANSWER) {
    if (block.answer.type == VLT_STRING) std::free(block.answer.v.text);
    // With the pointer cleared, a second request to free the answer does nothing.
    block.answer.v.text = nullptr;
    return 1;
  }
  ++in.builtins->commands;
  // Cleared here, since no other code does it while no program runs.
  const Scratch::Mark mark = in.scratch.Top();
  std::string refused;
  const std::optional<Error> failed = CatchError(in, [&] {
    try {
      // This has to precede the handlers, because RunApart and ArgumentList convert the count to
      // size_t, where a negative one would become huge.
      if (block.count < 0 || block.count > VLT_MOST_ARGUMENTS)
        throw CommandFailure{"<Invalid number of parameters>"};
      block.handle ? CommandObject(in, block) : CommandInterpreter(in, block);
    } catch (const CommandFailure& failure) {
      refused = failure.text;
    }
  });
  // Results in scratch memory end here, so an answer must already be copied into the block, as
  // PutAnswer does.
  in.scratch.GoBack(mark);
  if (failed) refused = "<Execute Error: " + std::to_string(static_cast<int>(*failed)) + ">";
  if (refused.empty()) return 1;
  if (isTraced) in.host->Trace("VltCommand return error: " + refused);
  PutAnswer(block, std::string_view(refused));
  return 0;
}

// When Resume arrives, unwinding has already destroyed the InnerRun, so the stop is requested for
// the run outside it. The block gets no error text in this case.
int CarryOutInside(Interpreter& in, VltBlock& block) {
  try {
    InnerRun inner(in);
    return CarryOut(in, block);
  } catch (const Resume&) {  // the command has ended the whole program
    in.Request(kPendingStop);
    return 0;
  }
}

}  // namespace vlt
