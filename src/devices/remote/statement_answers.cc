// Answers requests to run statements and programs here.
//
//   $ E  text                            a statement. Those by which the interpreter itself asks for files, keys and
//                                        arrays are recognised by their words and need no permission to run anything
//   $ C  program, then its arguments     CALL; all of them come back (call_values.h)
//   $ c  program, how the caller calculates, then its arguments: the same from level 14 on. The answer begins with
//        FF FF FF FF, or, after an error or EXIT with a number, with that number twice (4 bytes each). If it is negative,
//        the first one is 15 instead. The arguments follow in any case. After a failure, older callers ignore them, and
//        older services send none, and the second number only if the first is 15
//   $ I  command, three numbers          SHELL
//   $ P  parameter, value                one of the few that concern both ends
#include <algorithm>
#include <deque>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/transactions.h"
#include "core/code.h"
#include "core/compiler.h"
#include "core/control.h"
#include "core/lexicon.h"
#include "core/ports.h"
#include "devices/remote/answers.h"
#include "devices/remote/call_values.h"
#include "devices/remote/link.h"
#include "platform/folder_handle.h"
#include "platform/path.h"

namespace vlt {
namespace {

// True if the code has only values, names that begin with "_", and the signs between them: nothing
// that runs or reads anything. If further statements may follow (`mayGoOn`), each must begin with
// such a name, and so assigns to it.
bool HasValuesOnly(const uint8_t* at, const uint8_t* end, bool mayGoOn) {
  constexpr Token kHarmless[] = {Token::LitString, Token::LitHex,        Token::LitInteger,
                                 Token::LitScaled, Token::LitExponent,   Token::OpenParen,
                                 Token::Comma,     Token::CloseParen,    Token::Equal,
                                 Token::Plus,      Token::Minus,         Token::Star,
                                 Token::Slash,     Token::OpenSubscript, Token::CloseSubscript,
                                 Token::Colon,     Token::Window,        Token::ColonSubscript,
                                 Token::OptBsz,    Token::OptSep,        Token::OptOpt};
  for (; !IsAt(at, Token::EndOfLine); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    const auto isName = [end](const uint8_t* name) {
      return (IsAt(name, Token::NumberName) || IsAt(name, Token::StringName)) &&
             !(name[1] & 0x80) && NameAt(name + 1, end).starts_with('_');
    };
    if (token == Token::Separator ? mayGoOn && isName(at + 1) : isName(at)) continue;
    if (std::ranges::find(kHarmless, token) == std::end(kHarmless)) return false;
  }
  return true;
}

// Returns true if the first argument ends here. A file's name that continues, as in "a"+"b", means
// another file.
bool IsEndOfName(const uint8_t* at) {
  constexpr Token kEnds[] = {Token::EndOfLine, Token::Comma, Token::OptBsz, Token::OptSep,
                             Token::OptOpt};
  return std::ranges::any_of(kEnds, [at](Token end) { return IsAt(at, end); });
}

// Returns the statement with another path between its quotes.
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
  const std::string text(call.fields.Text());
  const CompileResult compiled = CompileLine(in.lexicon.get(), {}, text);
  if (compiled.error) RaiseError(in, *compiled.error);
  const auto* const code = reinterpret_cast<const uint8_t*>(compiled.code.data());
  const uint8_t* const end = code + compiled.code.size();
  const uint8_t* const behind = SkipToken(code + 2, end);
  const Token word = TokenAt(code + 2, end);
  const bool isSetUp = std::ranges::find(kSetUpWords, word) != std::end(kSetUpWords);
  const bool isThere = word == Token::Erase || word == Token::Refile;
  const bool isOfFile = std::ranges::find(kFileWords, word) != std::end(kFileWords) &&
                        IsAt(behind, Token::LitString) && IsEndOfName(SkipToken(behind, end)) &&
                        (!isThere || IsAt(SkipToken(behind, end), Token::EndOfLine));
  const bool isPlain =
      compiled.code[0] == 0 && compiled.code[1] == 0 && HasValuesOnly(behind, end, isSetUp);
  if (isPlain && isOfFile) {
    const AllowedFile file = call.permissions.File(
        in, TextAt(behind + 1, end), isThere ? Permissions::kErase : Permissions::kMake);
    if (word == Token::Refile) return EmptyFile(in, file.path, {.links = Links::kRefused});
    if (file.path[0] != '/') return RunStatement(in, text);  // for example, a file in memory
    const FolderHandle folder(FolderPart(file.path));
    return RunStatement(in, WithPath(text, folder.PathOf(FileNamePart(file.path))));
  }
  if (isPlain && isSetUp)
    call.permissions.Prepare();
  else
    call.permissions.RunAnything();
  RunStatement(in, text);
}

// Undoes what a called program changes here, because the caller on the other machine can't.
class CallGuard {
 public:
  explicit CallGuard(Interpreter& in)
      : in_(in), arithmetic_(in.arithmetic), transaction_(OpenTransaction(in)) {
    ForEachChannel([&](Channel& channel) {
      open_.push_back({channel.serial, LockedPart(channel)});
    });
  }
  ~CallGuard() { TakeArithmetic(in_, arithmetic_); }
  CallGuard(const CallGuard&) = delete;

  // For a program that has failed: rolls back its transaction, or the next call would save half of
  // it, and releases its channels and locks, which would stay until the caller disconnects.
  void Undo() {
    if (transaction_ == 0 || OpenTransaction(in_) != transaction_)
      CatchError(in_, [&] { RollBackAll(in_); });
    std::vector<uint64_t>& abandoned = RemoteStateOf(in_).abandoned;
    ForEachChannel([&](Channel& channel) {
      const auto before = std::ranges::find(open_, channel.serial, &Before::serial);
      if (before == open_.end()) return abandoned.push_back(channel.serial);
      if (const LockedPart now(channel); now.isLocked && now != before->locked)
        CatchError(in_, [&] { UnlockChannel(channel); });
    });
  }

  // A channel that has changed a file in the transaction of an earlier call can't be closed before
  // that transaction ends.
  void CloseAbandoned() {
    std::erase_if(RemoteStateOf(in_).abandoned, [&](uint64_t serial) {
      Channel* const channel = FindSerial(in_, serial);
      if (channel && CatchError(in_, [&] { channel->CheckClose(); })) return false;
      if (channel) CloseAnyway(in_, *channel);
      return true;
    });
  }

 private:
  // The part of its file that a channel has locked: nothing, all of it or a record.
  struct LockedPart {
    explicit LockedPart(Channel& channel)
        : isLocked(channel.exclusive || channel.HasRecordLock()),
          record(isLocked && !channel.exclusive ? channel.PlaceInKey(0) : std::string()) {}
    bool operator==(const LockedPart&) const = default;

    bool isLocked;
    std::string record;
  };
  struct Before {
    uint64_t serial;
    LockedPart locked;
  };

  // Visits the programs' channels. The interpreter's own ones belong to its settings, which stay as
  // the call has left them.
  void ForEachChannel(const auto& handle) {
    for (int number = 1; Channel* channel = ChannelFrom(in_, number);
         number = channel->number + 1) {
      if (channel->number > kMostChannel) break;
      handle(*channel);
    }
  }

  Interpreter& in_;
  const ProgramArithmetic arithmetic_;
  const int64_t transaction_;  // 0 if none was open
  std::vector<Before> open_;
};

void CallProgram(RemoteCall& call) {
  const bool isExact = call.code == 'c';
  const std::string program = call.permissions.Program(call.in, call.fields.Text());
  CallGuard guard(call.in);
  if (isExact) {
    ProgramArithmetic callers;
    DescribeArithmetic(call.fields, callers);
    if (callers.precision > kMostPlaces) Fail(Error::Range);
    TakeArithmetic(call.in, callers);
  }
  std::deque<Variable> variables;  // a deque, so that pointers to them stay valid
  Arguments arguments;
  while (!call.fields.AtEnd()) {
    SentValue value = TakeValue(call.fields);
    Variable& variable = variables.emplace_back(value.kind, "_");
    variable.number = value.number;
    variable.array = std::move(value.array);
    Argument& argument = arguments.emplace_back();
    if (value.layout.empty()) {
      variable.text = std::move(value.text);
    } else {
      DefineRecord(call.in, variable, value);
      // If no ENTER receives the record, the caller gets it back unchanged.
      Store(call.in, {&variable}, std::string_view(value.text));
      argument.text = std::move(value.text);
    }
    argument.kind = value.kind;
    argument.isArray = value.isArray;
    argument.number = value.number;
    argument.source = &variable;
  }
  std::vector<bool> areArrays;
  for (const Argument& argument : arguments) areArrays.push_back(argument.isArray);
  const Outcome outcome = RunProgram(call.in, program, std::move(arguments));
  const bool hasFailed = outcome.IsError() || outcome.isExit;
  if (hasFailed) {
    if (!outcome.isExit && outcome.hasRun) call.in.host->ReportFailedCall(outcome.code);
    guard.Undo();
  }
  guard.CloseAbandoned();
  if (hasFailed && !isExact) RaiseError(call.in, outcome.code);
  FieldWriter answer(isExact ? kExactLevel : kFirstOwnLevel);
  if (hasFailed)
    answer.Long(outcome.IsError() ? outcome.code : static_cast<int>(Error::SystemCall));
  if (isExact) answer.Long(hasFailed ? outcome.code : -1);
  const auto append = [&] {
    for (size_t i = 0; i < variables.size(); ++i)
      AppendVariable(call.in, answer, variables[i], areArrays[i]);
  };
  if (hasFailed)
    CatchError(call.in, append);
  else
    append();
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
  call.permissions.Prepare();  // programs that partners call have parameters of their own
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
  const RunEnd end = RunNested(in, FirstStep(in, line));
  if (end.isLeft) LeaveRun(in);
  if (end.failed) RaiseError(in, *end.failed);
}

void RegisterStatementAnswers(Interpreter& in) {
  SetAnswer(in, '$', 'E', Execute);
  for (char code : {'C', 'c'}) SetAnswer(in, '$', code, CallProgram);
  SetAnswer(in, '$', 'I', RunCommand);
  SetAnswer(in, '$', 'P', TakeParameter);
}

}  // namespace vlt
