// SERIAL, INDEXED, PROGRAM and DIRECTORY: statements that create files.
#include "channels/create.h"

#include "channels/field_format.h"
#include "channels/kinds/indexed.h"
#include "channels/kinds/kinds.h"
#include "channels/mistaken_name.h"
#include "channels/statements.h"
#include "core/parameter_names.h"
#include "platform/clock.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {

CreateOptions ReadCreateOptions(Interpreter& in, Cursor& c) {
  CreateOptions options;
  while (!c.AtEnd()) {
    if (c.ErrClause()) continue;
    switch (c.Take()) {
      case Token::OptBsz:
        options.blockKilobytes = c.Integer();
        break;
      case Token::OptOpt:
        options.options = c.Text();
        break;
      case Token::OptSep:
        options.separator = ReadSeparator(c);
        break;
      default:
        RaiseError(in, Error::Syntax);
    }
  }
  return options;
}

std::optional<int> ReadOptionalNumber(Cursor& c) {
  if (!c.Accept(Token::Comma)) return std::nullopt;
  switch (c.Peek()) {
    case Token::Comma:
    case Token::OptBsz:
    case Token::OptOpt:
    case Token::OptSep:
    case Token::OptErr:
      return std::nullopt;
    default:
      if (c.AtEnd()) return std::nullopt;
      return c.Integer();
  }
}

namespace {

// A path that can't be examined may be a file.
bool IsTaken(Interpreter& in, const std::string& path) {
  try {
    return FindFile(path).has_value();
  } catch (const OsError& error) {
    return error.number == kOsBusy || in.parameters[param::kStrictCreate];
  }
}

// Calls `make` for one place after the other, until one has a folder for the new name. A new folder goes to the first
// place where it can be created at all.
void MakeInPlace(Interpreter& in, std::string_view typed, const ChannelKind& kind,
                 const std::function<void(const std::string&)>& make) {
  const bool isFolder = &kind == &kDirectoryKind;
  FileName name(in, typed);
  if (!isFolder && FileNamePart(name.Prepared()).empty()) RaiseError(in, Error::FileName);
  while (name.Next()) {
    if (const ChannelKind* place = KindOfName(in, name.Path())) {
      if (!place->create) RaiseError(in, Error::FileName);
      if (place->create(in, name.Path(), kind)) return;
    } else if (IsTaken(in, name.Path())) {
      RaiseFileExists(in);
    }
  }
  std::optional<OsError> failure;
  for (name.RestartForCreation(); name.Next();) {
    if (KindOfName(in, name.Path())) continue;
    try {
      return make(name.Path());
    } catch (const OsError& error) {
      if (error.number == kOsExists) RaiseFileExists(in);
      if (error.number != kOsNotFound && !isFolder) throw;
      failure = error;
    }
  }
  if (failure) throw *failure;
  RaiseNoFile(in);
}

void SerialStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  ReadOptionalNumber(c);
  ReadOptionalNumber(c);
  ReadCreateOptions(in, c);
  CreateFile(in, name, kSerialKind, [](File&) {});
}

void IndexedStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  IndexedHeader header;
  const int records = ReadOptionalNumber(c).value_or(0);
  const int size = ReadOptionalNumber(c).value_or(0);
  if (records < 0 || size < 1 || size > INT16_MAX) RaiseError(in, Error::Range);
  header.capacity = static_cast<uint32_t>(records);
  header.recordSize = static_cast<uint16_t>(size);
  const CreateOptions options = ReadCreateOptions(in, c);
  if (options.separator) {
    header.flags =
        *options.separator < 0 ? IndexedHeader::kNoSeparator : IndexedHeader::kHasSeparator;
    if (*options.separator >= 0) header.separator = static_cast<char>(*options.separator);
  }
  CreateIndexedFile(in, name, header);
}

void ProgramStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  ReadOptionalNumber(c);
  ReadCreateOptions(in, c);
  CreateProgramFile(in, name);
}

void DirectoryStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  c.ErrClause();
  CreateDirectoryFile(in, name);
}

}  // namespace

namespace {

// Returns the statement that creates such a file. For that, this creates a temporary one and asks its channel.
std::string StatementFor(Interpreter& in, const std::function<void(File&)>& fill) {
  const std::string path = EnvironmentValue("TMPDIR").value_or("/tmp") + "/vlt" +
                           std::to_string(ProcessId()) + "-" + std::to_string(Ticks());
  File file = File::Create(path);
  fill(file);
  file.Publish();
  file.Close();
  std::string text;
  const std::optional<Error> failed = CatchError(in, [&] {
    Channel& channel = OpenFile(in, kFileWorkChannel, path);
    text = channel.CreationText();
    CloseChannel(in, channel);
  });
  EraseFile(path);
  if (failed) RaiseError(in, *failed);
  return text;
}

// Creates the file on another machine if the name means that. Returns false if it doesn't.
bool IsMadeThere(Interpreter& in, std::string_view name,
                 const std::function<std::string()>& statement) {
  const ChannelKind* there = KindOfName(in, name);
  if (!there || !there->runThere) return false;
  const std::string text = statement();
  in.fileNames.lastPath = name;
  in.fileNames.lookedFor = in.step;
  const size_t word = text.find(' '), quote = text.find('"', word + 2);
  there->runThere(in, name, text.substr(0, word), text.substr(quote + 1));
  return true;
}

}  // namespace

void CreateFile(Interpreter& in, std::string_view name, const ChannelKind& kind,
                const std::function<void(File&)>& fill) {
  RefuseMistakenName(in, name);
  if (IsMadeThere(in, name, [&] { return StatementFor(in, fill); })) return;
  MakeInPlace(in, name, kind, [&](const std::string& path) {
    File file = File::Create(path);
    fill(file);
    file.Publish();
  });
}

void CreateIndexedFile(Interpreter& in, std::string_view name, const IndexedHeader& header) {
  CreateFile(in, name, kIndexedKind, [&](File& file) {
    const uint64_t length = IndexedHeader::kSize + uint64_t{header.capacity} * header.recordSize;
    try {
      file.Reserve(length);  // a full disk shows now and not at some WRITE
      file.Resize(length);
    } catch (const OsError&) {
      RaiseError(in, Error::CannotExtend);
    }
    file.Write(0, header.Pack(in.fileNames.magic));
  });
}

void CreateProgramFile(Interpreter& in, std::string_view name) {
  CreateFile(in, name, kProgramKind,
             [&](File& file) { file.Write(0, EmptyProgramHeader(in, kProgramKind)); });
}

void CreateDirectoryFile(Interpreter& in, std::string_view name) {
  if (name.size() > 1 && (name.back() == '/' || name.back() == '\\')) name.remove_suffix(1);
  RefuseMistakenName(in, name);
  if (IsMadeThere(in, name, [] { return "DIRECTORY \"\""; })) return;
  MakeInPlace(in, name, kDirectoryKind, [](const std::string& path) { MakeFolder(path); });
}

void RegisterCreateStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Serial, SerialStatement);
  t.Set(Token::Indexed, IndexedStatement);
  t.Set(Token::Program, ProgramStatement);
  t.Set(Token::Directory, DirectoryStatement);
}

}  // namespace vlt
