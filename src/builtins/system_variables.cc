// System variables: values of the interpreter that programs read by name.
#include "builtins/functions.h"
#include "builtins/state.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {
namespace {

// Errors
// -------------------------------------------------------------------------------------------------

// Returns "0", the program's file name in 16 bytes, then line, error and system error, each in five
// digits.
Value ErrorStatus(Interpreter& in) {
  std::string name(FileNamePart(ProgramName(in, *in.level)));
  name.resize(16);
  return in.scratch.Copy("0" + name + FiveDigits(in.errors.line) + FiveDigits(in.errors.number) +
                         FiveDigits(in.errors.systemError));
}

// The terminal
// -------------------------------------------------------------------------------------------------

// Text colours, background colours, then functions of windows, in the order of their tokens.
constexpr std::string_view kMnemonics[] = {"\33F0", "\33F1", "\33F2", "\33F3", "\33F4", "\33F5",
                                           "\33F6", "\33F7", "\33B0", "\33B1", "\33B2", "\33B3",
                                           "\33B4", "\33B5", "\33B6", "\33B7", "\33WR", "\33WC",
                                           "\33WS", "\33BK", "\33DF"};

template <size_t... index>
void RegisterMnemonics(HandlerTables& t, std::index_sequence<index...>) {
  const int first = static_cast<int>(Token::VarColourBlack);
  (t.Set(
       static_cast<Token>(first + static_cast<int>(index)),
       [](Interpreter&) -> Value { return kMnemonics[index]; }, Kind::Text),
   ...);
}

Value InputPosition(Interpreter& in) {
  std::string text;
  for (int place : {in.inputColumn, in.inputLine}) {
    text += static_cast<char>('0' + place / 10);
    text += static_cast<char>('0' + place % 10);
  }
  return in.scratch.Copy(text);
}

std::string_view UserId(Interpreter& in) {
  std::string& user = in.builtins->userId;
  if (user.empty()) user = LoginName();
  if (user.empty()) user = HostName();
  if (user.empty()) user = EnvironmentValue("USER").value_or("*");
  if (user.size() > kMostUserId) user.resize(kMostUserId);
  return user;
}

}  // namespace

std::string_view ProgramName(Interpreter& in, const Level& level) {
  const Program& program = *level.program;
  if (!in.parameters[param::kProgramsByPath] || program.path.empty()) return program.name;
  return PathForProgram(in, program.path);
}

void RegisterSystemVariables(HandlerTables& t) {
  auto number = [&](Token token, VariableHandler value) { t.Set(token, value, Kind::Number); };
  auto text = [&](Token token, VariableHandler value) { t.Set(token, value, Kind::Text); };
  using In = Interpreter&;

  number(Token::VarErr, [](In in) -> Value { return in.errors.number; });
  number(Token::VarRet, [](In in) -> Value { return in.errors.systemError + 256; });
  number(Token::VarErrorLine, [](In in) -> Value { return in.errors.line; });
  text(Token::VarErrorStatus, ErrorStatus);

  number(Token::VarCtl, [](In in) -> Value { return in.control; });
  text(Token::VarInputTerminator, [](In in) -> Value { return std::string_view(in.terminator); });
  text(Token::VarInputPosition, InputPosition);
  RegisterMnemonics(t, std::make_index_sequence<std::size(kMnemonics)>());

  text(Token::VarPgn, [](In in) -> Value { return ProgramName(in, *in.level); });
  number(Token::VarProgramSize,
         [](In in) -> Value { return static_cast<int64_t>(in.level->program->Size()); });
  text(Token::VarStartProgram, [](In in) -> Value { return std::string_view(in.start.program); });
  number(Token::VarArgCount,
         [](In in) -> Value { return static_cast<int64_t>(in.start.arguments.size()); });
  number(Token::VarStartedHidden, [](In in) -> Value { return in.start.hidden; });
  number(Token::VarThisObject, [](In in) -> Value { return in.objects->Current(); });

  number(Token::VarCurrentPrecision, [](In in) -> Value { return in.arithmetic.precision; });
  number(Token::VarFreeMemory, [](In in) -> Value { return in.memory.limit - CountMemory(in); });
  text(Token::VarParameters, [](In in) -> Value { return in.scratch.Copy(ListParameters(in)); });
  number(Token::VarRnd, [](In in) -> Value { return RandomFraction(in.builtins->random); });
  number(Token::VarMatchLength, [](In in) -> Value { return in.matchLength; });
  number(Token::VarClockSecond, [](In in) -> Value { return in.builtins->clock->Seconds() % 60; });
  text(Token::VarSep,
       [](In in) -> Value { return OneByte(in, in.parameters[param::kFieldSeparator]); });
  text(Token::VarQuoteMark, [](In) -> Value { return std::string_view("\""); });
  text(Token::VarEsc, [](In) -> Value { return std::string_view("\x1B"); });
  text(Token::VarPathMark, [](In in) -> Value { return OneByte(in, PathMark(in)); });

  text(Token::VarFilePrefix,
       [](In in) -> Value { return std::string_view(in.fileNames.prefixes[0].text); });
  text(Token::VarStartDir, [](In in) -> Value { return PathForProgram(in, in.start.folder); });
  text(Token::VarCurrentDir, [](In in) -> Value { return PathForProgram(in, CurrentFolder()); });

  text(Token::VarStationName, [](In in) -> Value {
    return in.scratch.Copy(in.parameters[param::kHostNameAsUser] ? HostName()
                                                                 : std::string(UserId(in)));
  });
  text(Token::VarUserId, [](In in) -> Value { return UserId(in); });
  text(Token::VarComputerName, [](In in) -> Value { return in.scratch.Copy(HostName()); });
  text(Token::VarProcessId,
       [](In in) -> Value { return TwoBytes(in, static_cast<uint16_t>(ProcessId())); });
  text(Token::VarSystemName, [](In) -> Value { return std::string_view("MS-WINDOWS"); });
  text(Token::VarDosName, [](In) -> Value { return std::string_view("MSDOS"); });
}

}  // namespace vlt
