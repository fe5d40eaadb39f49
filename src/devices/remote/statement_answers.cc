// Statements and programs that another interpreter has run here.
//
//   $ E  text                            a statement. Those by which the system itself asks for files, keys and
//                                        arrays are known by their words and need no trust
//   $ C  program, then its arguments     CALL; all of them come back (call_values.h)
//   $ I  command, three numbers          SHELL
//   $ P  parameter, value                of those few that concern both ends
#include <algorithm>
#include <deque>

#include "base/text.h"
#include "core/code.h"
#include "core/compiler.h"
#include "core/control.h"
#include "core/lexicon.h"
#include "core/ports.h"
#include "devices/remote/answers.h"
#include "devices/remote/call_values.h"

namespace vlt {
namespace {

// Values and words alone, and names that begin with "_": nothing that runs or reads anything.
bool HasValuesOnly(const uint8_t* at, const uint8_t* end) {
  constexpr uint8_t kActive = kFunctionToken | kVariableToken | kStatementToken;
  for (; !IsAt(at, Token::EndOfLine); at = SkipToken(at, end)) {
    if (IsAt(at, Token::NumberName) || IsAt(at, Token::StringName)) {
      if (at[1] & 0x80 || !NameAt(at + 1, end).starts_with('_')) return false;
    } else if (kTokenClasses[*at] & kActive && !IsAt(at, Token::Window)) {
      return false;
    }
  }
  return true;
}

// The word, a name in quotes, and the rest.
std::string WithPath(std::string_view text, std::string_view path) {
  const size_t begin = text.find('"');
  size_t end = begin + 1;
  while (end < text.size() && (text[end] != '"' || text.substr(end, 2) == "\"\""))
    end += text[end] == '"' ? 2 : 1;
  return std::string(text.substr(0, begin)) + QuoteBasicString(path) +
         std::string(text.substr(std::min(end + 1, text.size())));
}

void Execute(RemoteCall& call) {
  constexpr Token kFileWords[] = {Token::Serial,    Token::Indexed, Token::Keyed, Token::Sort,
                                  Token::Directory, Token::Program, Token::Erase, Token::Refile};
  constexpr Token kSetUpWords[] = {Token::Dim, Token::Defctl, Token::Palette, Token::TerminalSize};
  Interpreter& in = call.in;
  std::string text(call.fields.Text());
  const CompileResult compiled = CompileLine(in.lexicon.get(), {}, text);
  if (compiled.error) RaiseError(in, *compiled.error);
  const auto* const code = reinterpret_cast<const uint8_t*>(compiled.code.data());
  const uint8_t* const end = code + compiled.code.size();
  const uint8_t* const behind = SkipToken(code + 2, end);
  const Token word = TokenAt(code + 2, end);
  const bool isPlain = compiled.code[0] == 0 && compiled.code[1] == 0 && HasValuesOnly(behind, end);
  const bool isOfFile = std::ranges::find(kFileWords, word) != std::end(kFileWords);
  if (isPlain && isOfFile && IsAt(behind, Token::LitString)) {
    const bool isThere = word == Token::Erase || word == Token::Refile;
    const AllowedFile file = call.permissions.File(
        TextAt(behind + 1, end), isThere ? Permissions::kErase : Permissions::kMake);
    text = WithPath(text, file.path);
  } else if (isPlain && std::ranges::find(kSetUpWords, word) != std::end(kSetUpWords)) {
    call.permissions.Prepare();
  } else {
    call.permissions.RunAnything();
  }
  RunStatement(in, text);
}

void CallProgram(RemoteCall& call) {
  const std::string program = call.permissions.Program(call.fields.Text());
  std::deque<Variable> variables;  // each stays where it is
  Arguments arguments;
  while (!call.fields.AtEnd()) {
    SentValue value = TakeValue(call.fields);
    Variable& variable = variables.emplace_back(value.kind, "_");
    variable.number = value.number;
    variable.text = std::move(value.text);
    variable.array = std::move(value.array);
    Argument& argument = arguments.emplace_back();
    argument.kind = value.kind;
    argument.isArray = value.isArray;
    argument.number = value.number;
    argument.source = &variable;
  }
  std::vector<bool> areArrays;
  for (const Argument& argument : arguments) areArrays.push_back(argument.isArray);
  const Outcome outcome = RunProgram(call.in, program, std::move(arguments));
  if (outcome.IsError()) RaiseError(call.in, outcome.code);
  FieldWriter answer(call.fields.level);
  for (size_t i = 0; i < variables.size(); ++i) AppendVariable(answer, variables[i], areArrays[i]);
  call.answer = std::move(answer.bytes);
}

void RunCommand(RemoteCall& call) {
  call.permissions.RunAnything();
  HostPort::Command command;
  command.line = call.fields.Text();
  command.waits = call.fields.Short() != 0;
  if (const int error = call.in.host->RunCommand(command)) RaiseSystemError(call.in, error);
}

void TakeParameter(RemoteCall& call) {
  const int code = call.fields.Short();
  const char name[] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  const bool isShared = std::ranges::find(kSharedParameters, std::string_view(name, 2)) !=
                        std::end(kSharedParameters);
  if (isShared) SetParameter(call.in, name[0], name[1], call.fields.Short());
}

}  // namespace

void RunStatement(Interpreter& in, std::string_view text) {
  CompileResult compiled = CompileLine(in.lexicon.get(), {}, text);
  if (compiled.error) RaiseError(in, *compiled.error);
  const bool isNumbered = compiled.code[0] != 0 || compiled.code[1] != 0;
  if (isNumbered) RaiseError(in, Error::LineNumber);
  Line line(std::move(compiled.code), in.level->program.get());
  if (const std::optional<Error> failed = RunNested(in, FirstStep(in, line)))
    RaiseError(in, *failed);
}

void RegisterStatementAnswers(Interpreter& in) {
  SetAnswer(in, '$', 'E', Execute);
  SetAnswer(in, '$', 'C', CallProgram);
  SetAnswer(in, '$', 'I', RunCommand);
  SetAnswer(in, '$', 'P', TakeParameter);
}

}  // namespace vlt
