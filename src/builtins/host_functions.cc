// Functions that access the environment of the interpreter: start-up arguments, environment
// variables, drives, commands, memory and native libraries.
#include <algorithm>

#include "builtins/functions.h"
#include "builtins/state.h"
#include "core/code.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "core/statements.h"
#include "platform/folder.h"
#include "platform/native_mark.h"
#include "platform/own_memory.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {
namespace {

// Returns a start-up argument as ARG(-4) shows it. Quotes inside it aren't doubled.
std::string QuotedWord(const std::string& word) {
  constexpr const char* kSigns = "!\"#$%&'()*+,/<>?@[\\]`{|}~";
  if (word.find_first_of(kSigns) != word.npos) return "'" + word + "'";
  auto isPlain = [](char c) { return c > ' ' && c < 127 && c != ';'; };
  if (!word.empty() && std::all_of(word.begin(), word.end(), isPlain)) return word;
  return '"' + word + '"';
}

Value Arg(Interpreter& in, Cursor& c) {
  const StartUp& start = in.start;
  const int number = c.Integer(-4, INT32_MAX);
  if (number > std::ssize(start.arguments))
    RaiseErrorWithHint(in, Error::Range,
                       "The command line has no argument " + std::to_string(number));
  switch (number) {
    case -4: {
      bool quoted = start.interpreter.find(' ') != std::string::npos;
      std::string line = quoted ? '"' + start.interpreter + '"' : start.interpreter;
      for (const std::string& word : start.words) line.append(" ").append(QuotedWord(word));
      return in.scratch.Copy(line);
    }
    case -3:
      return std::string_view();
    case -2:
      return PathForProgram(in, in.fileNames.libraryFolder);
    case -1:
      return PathForProgram(in, start.settingsFile);
    case 0:
      return std::string_view(start.interpreter);
    default:
      return std::string_view(start.arguments[number - 1]);
  }
}

Value Env(Interpreter& in, Cursor& c) {
  Value which = c.Any();
  if (!which.IsText()) {
    const std::vector<std::string> all = Environment();
    uint64_t index = ToInt64(which.number);
    if (index >= all.size()) RaiseError(in, Error::Range);
    return in.scratch.Copy(all[index]);
  }
  if (which.text.empty()) RaiseError(in, Error::Length);
  std::optional<std::string> value = EnvironmentValue(which.text);
  if (!value && c.At(Token::OptErr)) RaiseError(in, Error::NoRecord);
  return in.scratch.Copy(value.value_or(""));
}

// Drives: 0 is "A"; without a number, the current drive.
// -------------------------------------------------------------------------------------------------

int Drive(Cursor& c) {
  int drive = DriveIndex(c);
  return drive == -1 ? kDrive : drive;
}

Value Dir(Interpreter& in, Cursor& c) {
  std::string folder = DriveFolder(Drive(c));
  return PathForProgram(in, folder.empty() ? "/" : "/" + folder + "/");
}

Value DriveName(Interpreter& in, Cursor& c) {
  int drive = Drive(c);
  DriveFolder(drive);
  if (c.Accept(Token::Comma)) return std::string_view();  // no drive here has a label
  return in.scratch.Copy(std::string{static_cast<char>('A' + drive), ':'});
}

Value System(Interpreter& in, Cursor& c) {
  Value command = c.Any();
  if (!command.IsText()) {
    if (c.Accept(Token::Comma)) c.Integer(0, 32000);
    return 0;
  }
  if (command.text.size() > kMostText) RaiseError(in, Error::Length);
  return in.host->RunCommand({.line = std::string(command.text), .waits = true});
}

// Memory
// -------------------------------------------------------------------------------------------------

int64_t AddressOf(std::string_view text) {
  return static_cast<int64_t>(reinterpret_cast<uintptr_t>(text.data()));
}

Value Mem(Interpreter& in, Cursor& c) {
  Value first = c.Any();
  if (first.IsText()) return AddressOf(first.text);
  const uint64_t address = ToInt64(first.number);
  std::string bytes;
  if (!c.Accept(Token::Comma)) {
    if (!ReadOwnMemory(address, 1, bytes)) RaiseError(in, Error::Range);
    return static_cast<signed char>(bytes[0]);
  }
  Value second = c.Any();
  if (second.IsText()) {
    if (!WriteOwnMemory(address, second.text)) RaiseError(in, Error::Range);
    return second;
  }
  const int64_t length = ToInt64(second.number);
  if (length < 0 || !(length ? ReadOwnMemory(address, length, bytes) : ReadOwnText(address, bytes)))
    RaiseError(in, Error::Range);
  return in.scratch.Copy(bytes);
}

// Libraries
// -------------------------------------------------------------------------------------------------

using CallArguments = std::array<int64_t, kMostCallArguments>;

// Returns true if the argument is a plain string variable, so that a library may write into its
// value.
bool IsPlainText(const Cursor& c) {
  if (!c.At(Token::StringName)) return false;
  const uint8_t* next = SkipToken(c.Code(), c.InLine().End());
  return IsAt(next, Token::Comma) || IsAt(next, Token::CloseParen) || IsAt(next, Token::OptErr);
}

int64_t CallArgument(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::FnInt)) {  // passed as 32 bits
    int32_t value = c.Integer();
    c.Expect(Token::CloseParen);
    return value;
  }
  if (IsPlainText(c)) return AddressOf(c.Name().text);
  Value value = c.Any();
  if (!value.IsText()) return ToInt64(value.number);
  return AddressOf(in.scratch.Copy(std::string(value.text) + '\0'));
}

CallArguments ReadArguments(Interpreter& in, Cursor& c) {
  CallArguments arguments{};
  for (size_t i = 0; c.Accept(Token::Comma); ++i) {
    if (i == arguments.size()) RaiseError(in, Error::Function);
    arguments[i] = CallArgument(in, c);
  }
  return arguments;
}

int64_t LoadLibrary(Interpreter& in, std::string_view name) {
  int64_t library = in.builtins->libraries.Load(name);
  if (library == 0) RaiseError(in, Error::SystemCall, in.builtins->libraries.LastFailure());
  return library;
}

void* FindEntry(Interpreter& in, int64_t library, std::string_view name) {
  void* entry = in.builtins->libraries.Find(library, name);
  if (!entry) RaiseError(in, Error::NoRecord);
  return entry;
}

// Loads a library for a single call.
struct PassingLibrary {
  PassingLibrary(Interpreter& in, std::string_view name)
      : libraries(in.builtins->libraries), handle(LoadLibrary(in, name)) {}
  ~PassingLibrary() { libraries.Free(handle); }

  Libraries& libraries;
  const int64_t handle;
};

Value Library(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Add)) return LoadLibrary(in, c.Text());
  if (c.Accept(Token::Drop)) {
    int64_t library = c.Integer64();
    in.builtins->libraries.Free(library);
    return library;
  }
  if (c.Accept(Token::Find)) {
    int64_t library = c.Integer64();
    c.Expect(Token::Comma);
    return static_cast<int64_t>(reinterpret_cast<uintptr_t>(FindEntry(in, library, c.Text())));
  }
  if (c.Accept(Token::Star)) {
    uint64_t address = c.Integer64();
    CallArguments arguments = ReadArguments(in, c);
    std::string code;
    if (!ReadOwnMemory(address, 1, code)) RaiseError(in, Error::Range);
    return CallEntry(reinterpret_cast<void*>(address), arguments);
  }
  Value library = c.Any();
  c.Expect(Token::Comma);
  std::string_view name = c.Text();
  std::optional<PassingLibrary> passing;
  if (library.IsText()) passing.emplace(in, library.text);
  void* entry = FindEntry(in, passing ? passing->handle : ToInt64(library.number), name);
  return CallEntry(entry, ReadArguments(in, c));
}

// Prefixes and file marks
// -------------------------------------------------------------------------------------------------

Value PrefixText(Interpreter& in, Cursor& c) {
  int number = c.Accept(Token::VarPgn) ? 10 : c.Integer(-1, 9);
  if (number < 0) return PathForProgram(in, in.channels->PrefixFile());
  const FilePrefix& prefix = in.fileNames.prefixes[number];
  if (!prefix.enabled) RaiseError(in, Error::Channel);
  return std::string_view(prefix.text);
}

Value FileMagic(Interpreter& in, Cursor& c) {
  const std::vector<std::string>& marks = in.builtins->fileMarks;
  int number = c.Integer(-1, 4096);
  if (number < 0) return std::string_view(NativeMagic());
  if (number >= static_cast<int>(marks.size())) RaiseError(in, Error::Range);
  return std::string_view(marks[number]);
}

}  // namespace

void RegisterHostFunctions(HandlerTables& t) {
  t.Set(Token::FnArg, Arg, Kind::Text);
  t.Set(Token::FnEnv, Env, Kind::Text);
  t.Set(Token::FnDir, Dir, Kind::Text);
  t.Set(Token::FnDrive, DriveName, Kind::Text);
  t.Set(Token::FnSystem, System, Kind::Number);
  t.Set(Token::FnMem, Mem, Kind::Either);
  t.Set(Token::FnLibrary, Library, Kind::Number);
  t.Set(Token::FnLibraryCall, Library, Kind::Number);
  t.Set(Token::FnPrefixText, PrefixText, Kind::Text);
  t.Set(Token::FnFileMagic, FileMagic, Kind::Text);
}

}  // namespace vlt
