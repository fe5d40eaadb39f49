#include "builtins/program/program_files.h"

#include <algorithm>
#include <functional>
#include <span>

#include "base/bytes.h"
#include "base/text.h"
#include "builtins/program/program_image.h"
#include "builtins/program/program_library.h"
#include "builtins/program/program_protection.h"
#include "builtins/program/program_text.h"
#include "builtins/program/programs.h"
#include "core/command_mode.h"
#include "core/control.h"
#include "core/file_names.h"
#include "core/inner_prompt.h"
#include "core/ports.h"
#include "core/program_editing.h"
#include "core/renumber.h"
#include "core/source.h"
#include "core/uncompiled_lines.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/followed_links.h"
#include "platform/native_mark.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/whole_file.h"

namespace vlt {

void ReplaceProgram(Interpreter& in, LoadedProgramPtr loaded) {
  Level& level = *in.level;
  CallData& call = CallDataOf(level);
  ClearControlStack(in);
  level.errors = {};
  level.interrupt = {};
  level.standing.Forget();
  level.data = {};
  ProgramsOf(in).lastLeft = std::exchange(level.program, loaded->program);
  level.accessMask |= level.program->accessMask;
  level.InvalidateVariableCache();
  RefreshCells(in);
  LoadedProgramPtr old = std::exchange(call.loaded, std::move(loaded));
  if (old) ProgramsOf(in).cache.Release(in, std::move(old));
}

namespace {

std::shared_ptr<Program> CopyProgram(const Program& program) {
  auto copy = std::make_shared<Program>();
  std::vector<std::string> codes;
  for (const auto& line : program.Lines()) codes.push_back(line->code);
  copy->Replace(std::move(codes));
  copy->name = program.name;
  copy->path = program.path;
  copy->changed = program.changed;
  copy->isProtected = program.isProtected;
  copy->isLocked = program.isLocked;
  copy->passwordDigest = program.passwordDigest;
  copy->encoding = program.encoding;
  copy->starter = program.starter;
  copy->lossyLines = program.lossyLines;
  copy->isUnnumbered = program.isUnnumbered;
  copy->accessMask = program.accessMask;
  return copy;
}

}  // namespace

void OwnProgram(Interpreter& in) {
  CallData& call = CallDataOf(*in.level);
  if (!call.loaded) return;
  LoadedProgramPtr loaded = std::move(call.loaded);
  call.fileHash = loaded->fileHash;
  const long inUse = 1 + loaded->isListed;  // references held here and by the cache
  if (loaded->isResident || loaded.use_count() > inUse) {
    loaded->program = CopyProgram(*loaded->program);
    loaded->spareLevels.clear();
  } else {
    loaded->isStale = true;
  }
  ProgramsOf(in).cache.Release(in, std::move(loaded));
}

const std::string kIndexedTag = NativeMark("ind"), kLinkTag = NativeMark("lnk");

// Loading
// ------------------------------------------------------------------------------------------------

namespace {

// At the prompt, RUN, LOAD and SAVE notice changes of files.
void RefreshAtPrompt(Interpreter& in) {
  if (!in.IsRunningProgram()) ProgramsOf(in).cache.Refresh();
}

void ShowName(Interpreter& in) {
  in.host->ShowLine(in.level->program->name);
}

// Groups lines with the same fault. The text before the first colon names the fault; after it, it
// says how one line was probably meant.
class Reasons {
 public:
  void Add(const std::string& advice, int line) {
    if (advice.empty()) return;
    const std::string kind = advice.substr(0, advice.find(": "));
    auto known = std::ranges::find(reasons_, kind, &Reason::kind);
    if (known == reasons_.end()) known = reasons_.insert(known, {kind, advice, {}});
    if (known->text != advice) known->text = kind;
    known->lines.push_back(line);
  }

  void Show(Interpreter& in) {
    constexpr size_t kMostReasons = 10, kMostLines = 3;
    std::ranges::stable_sort(reasons_, std::greater(),
                             [](const Reason& reason) { return reason.lines.size(); });
    for (const Reason& reason :
         std::span(reasons_).first(std::min(reasons_.size(), kMostReasons))) {
      std::string text = std::to_string(reason.lines.size()) + ": " + reason.text + " (";
      for (size_t i = 0; i < std::min(reason.lines.size(), kMostLines); ++i)
        text += (i ? ", " : "") + std::to_string(reason.lines[i]);
      in.host->ShowLine(text + (reason.lines.size() > kMostLines ? ", ...)" : ")"), true);
    }
  }

 private:
  struct Reason {
    std::string kind, text;
    std::vector<int> lines;
  };
  std::vector<Reason> reasons_;
};

// Warns of lines that don't compile: they raise an error only when the program reaches them, which
// may be after an hour.
void TellOfUnreadLines(Interpreter& in) {
  constexpr int kMostExplained = 200;  // explaining takes time
  const Program& program = *in.level->program;
  if (program.isProtected) return;
  Reasons reasons;
  int count = 0;
  for (const auto& line : program.Lines())
    if (IsUnreadable(*line) && ++count <= kMostExplained)
      reasons.Add(FaultOf(in, *line).advice, line->Number());
  if (count == 0) return;
  in.host->ShowLine(count == 1
                        ? "1 line cannot be read: LIST marks it with ?"
                        : std::to_string(count) + " lines cannot be read: LIST marks them with ?",
                    true);
  reasons.Show(in);
}

void LoadStatement(Interpreter& in, Cursor& c) {
  const bool isNamed = !c.AtEnd();
  LoadForRun(c);
  const Step* end = FirstStep(in, in.level->program->LineAt(kEndLine));
  if (in.IsInsideProgram())
    in.jump = end;  // the program that was running has been replaced
  else
    in.level->standing.Forget();
  if (in.IsInsideProgram()) return;
  if (!isNamed) ShowName(in);
  TellOfUnreadLines(in);
}

void MergeStatement(Interpreter& in, Cursor& c) {
  if (in.level->program->isLocked) RaiseError(in, Error::Protected);
  Program merged;
  if (c.At(Token::OpenParen)) {
    ReadProgramText(in, in.channels->ReadLines(c), merged);
  } else {
    std::string name(c.Text());
    c.ErrClause();
    std::string path = FindOnSearchPath(in, name);
    if (path.empty()) RaiseNoFile(in);
    const std::string content = ReadLinkedFile(in, path);
    merged.path = path;
    ReadSourceFile(in, path, content, merged);
  }
  // Lines without numbers are appended to the existing ones.
  const auto& lines = in.level->program->Lines();
  const int behind =
      merged.isUnnumbered && lines.size() > 1 ? lines[lines.size() - 2]->Number() : 0;
  std::vector<std::string> codes;
  for (const auto& line : merged.Lines()) {
    if (line->Number() == kEndLine) break;
    const int number = line->Number() + behind;
    if (number > kLastLine) RaiseError(in, Error::LineNumber);
    RequireUnused(in, *in.level->program, {number, number});
    codes.push_back(line->code);
    WriteBig<uint16_t>(codes.back().data(), static_cast<uint16_t>(number));
    if (behind)
      ChangeReferences(codes.back(),
                       [&](int to) { return to ? std::min(to + behind, kLastLine) : 0; });
  }
  in.objects->OwnProgram();
  for (std::string& code : codes) in.level->program->Store(std::move(code));
}

}  // namespace

void ReadSourceFile(Interpreter& in, const std::string& path, std::string_view content,
                    Program& program) {
  const bool isIndexed = content.starts_with(kIndexedTag);
  if (!isIndexed && content.starts_with(NativeMagic())) Fail(Error::FileType);
  ReadProgramText(in, isIndexed ? in.channels->ReadLines(path) : content, program, isIndexed);
}

void LoadForRun(Cursor& c) {
  Interpreter& in = c.In();
  std::string name, asWritten;
  if (c.AtEnd()) {
    const Program& program = *in.level->program;
    asWritten = program.name;
    name = program.path.empty() ? asWritten : program.path;
    if (name.empty()) RaiseError(in, Error::FileName);
  } else {
    name = c.Text();
    c.ErrClause();
  }
  RefreshAtPrompt(in);
  ProgramEntry entry = FindEntry(in, name);
  LeaveRunsFirst(in);
  Program& program = *entry.loaded->program;
  if (!asWritten.empty()) program.name = asWritten;
  ReplaceProgram(in, std::move(entry.loaded));
  if (entry.line) in.level->standing.MoveTo(FirstStep(in, program.LineAt(entry.line)));
}

// Saving
// ------------------------------------------------------------------------------------------------

std::string FindOnSearchPath(Interpreter& in, std::string_view name) {
  for (FileName file(in, name); file.Next();)
    if (FindProgramFile(file.Path())) return file.Path();
  return {};
}

bool HasSystemProgram(Interpreter& in, std::string_view name) {
  for (FileName file(in, name); file.Next();)  // the first one is what CALL would take
    if (FindProgramFile(file.Path())) return file.Path() != FullPath(file.Prepared());
  return false;
}

std::string FollowLinks(Interpreter& in, std::string path, Access least) {
  constexpr int kMostLinks = 11;
  constexpr size_t kTarget = 8, kTargetWidth = 60;
  for (int links = 0; ReadFileTag(path) == kLinkTag; ++links) {
    if (links == kMostLinks) Fail(Error::FileName);
    const File link = File::Open(path);
    path = FindOnSearchPath(in, TrimRight(link.Read(kTarget, kTargetWidth)));
    if (path.empty()) RaiseNoFile(in);
    const std::optional<OsError> refusal = RequireReadableByLinkFile(link, FileOfProgram(path));
    if (refusal && least == Access::kReadWrite) throw *refusal;
  }
  return path;
}

std::string ReadLinkedFile(Interpreter& in, std::string& path) {
  std::string content = ReadProgramBytes(path);
  if (!content.starts_with(kLinkTag)) return content;
  path = FollowLinks(in, path);
  return ReadProgramBytes(path);
}

std::string CreateFile(Interpreter& in, std::string_view name, std::string_view content) {
  FileName file(in, name);
  for (file.RestartForCreation(); file.Next();) {
    if (IsInLibrary(file.Path()) ? !content.starts_with(kProgramTag)
                                 : !FindFile(FolderPart(file.Path())))
      continue;
    WriteProgramBytes(file.Path(), content, &in.host->waitPoint());
    return file.Path();
  }
  RaiseNoFile(in);
}

namespace {

SaveStamp StampNow() {
  int64_t now = Clock().Microseconds();
  int64_t seconds = now / 1000000;
  SaveStamp stamp;
  stamp.user = LoginName();
  stamp.time = static_cast<uint32_t>(seconds + ToLocalTime(seconds).secondsEast);
  stamp.random = static_cast<uint16_t>(static_cast<uint64_t>(now) * 40503 >> 4);
  return stamp;
}

enum class SaveForm { Program, Text, Records };

// A program is saved in the format of the existing file.
SaveForm FormOf(const std::string& path) {
  const std::string tag = ReadFileTag(path);
  if (tag == kProgramTag) return SaveForm::Program;
  if (tag == kIndexedTag) return SaveForm::Records;
  // A data file, which SAVE would destroy.
  if (tag.starts_with(NativeMagic())) Fail(Error::NotAllowed);
  return SaveForm::Text;
}

// Stores the lines as the records of an indexed file. They may not fit, so they are written to a
// copy first.
std::string WithRecords(Interpreter& in, const std::string& path, std::string_view lines) {
  const std::string copy = path + ".saving";
  WriteWholeFile(copy, ReadWholeFile(path));
  std::string content;
  std::optional<Error> failed = CatchError(in, [&] {
    in.channels->WriteLines(copy, lines);
    content = ReadWholeFile(copy);
  });
  EraseFile(copy);
  if (failed) RaiseError(in, *failed);
  return content;
}

void ReportMissing(Interpreter& in, const Program& program) {
  for (const MissingReference& missing : FindMissingReferences(program))
    in.host->ShowLine(ErrorText(in, static_cast<int>(Error::NoLine)) + ": " +
                      FormatLineNumber(missing.line) + " " + missing.target);
}

// Returns true if SAVE would overwrite changes that the file has received from elsewhere, such as
// an editor. Warns a user at the prompt once; for programs and scripts, SAVE always replaces the
// file.
bool WouldSurprise(Interpreter& in, const std::string& path) {
  if (in.IsInsideProgram() || !in.debugging->HasPerson()) return false;
  CallData& call = CallDataOf(*in.level);
  size_t& known = call.loaded ? call.loaded->fileHash : call.fileHash;
  const size_t now = TextHash()(ReadProgramBytes(path));
  if (!known || std::exchange(known, now) == now) return false;
  in.host->ShowLine(
      in.level->program->name + " has been changed since it was loaded: repeat SAVE to replace it",
      true);
  return true;
}

void SaveStatement(Interpreter& in, Cursor& c) {
  Program& program = *in.level->program;
  if (program.isLocked) RaiseError(in, Error::Protected);
  const bool asText = c.Accept(Token::Edit);
  const bool isNamed = !c.AtEnd();
  std::string name = program.path.empty() ? program.name : program.path;
  bool isNew = false;
  if (isNamed) {
    name = c.Text();
    isNew = c.Accept(Token::Comma);
    if (isNew) c.Integer();  // formerly a size; files grow automatically
    c.ErrClause();
  }
  if (name.empty()) RaiseError(in, Error::FileName);

  std::string path = FindOnSearchPath(in, name);
  if (!path.empty() && isNew) RaiseFileExists(in);
  if (!path.empty()) path = FollowLinks(in, path, Access::kReadWrite);
  if (!path.empty() && !isNamed && WouldSurprise(in, path)) return;
  SaveForm form = path.empty() ? SaveForm::Program : FormOf(path);
  if (asText && form == SaveForm::Program) form = SaveForm::Text;
  if (form != SaveForm::Program && program.isProtected) RaiseError(in, Error::Protected);
  // The whole content is created before the old file is touched.
  std::string content = form == SaveForm::Program ? MakeProgramFile(program, StampNow())
                                                  : WriteProgramText(in, program);
  if (form == SaveForm::Records) content = WithRecords(in, path, content);
  if (path.empty())
    path = CreateFile(in, name, content);
  else
    WriteProgramBytes(path, content, &in.host->waitPoint());

  OwnProgram(in);
  Program& saved = *in.level->program;
  if (saved.path == path) ReportLossyLines(in, saved);
  saved.lossyLines.clear();
  if (isNamed) saved.name = name;
  saved.path = path;
  saved.changed = false;
  CallDataOf(*in.level).fileHash = TextHash()(content);
  ProgramsOf(in).cache.Refresh();
  ReportMissing(in, saved);
  if (!isNamed && !in.IsRunningProgram()) ShowName(in);
}

// Residents and passwords
// ------------------------------------------------------------------------------------------------

void AddStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  c.ErrClause();
  ProgramsOf(in).cache.MakeResident(in, name);
}

void DropStatement(Interpreter& in, Cursor& c) {
  Value value = c.Any();
  if (!value.IsText()) {
    if (!ProgramsOf(in).linkControls) RaiseError(in, Error::NotAvailable);
    return ProgramsOf(in).linkControls(in, c, ToInt32(value.number));
  }
  std::string name(value.text);
  c.ErrClause();
  ProgramsOf(in).cache.DropResident(in, name);
}

// Slows down guessing: a wrong password is refused only after a delay.
[[noreturn]] void RefusePassword(Interpreter& in) {
  constexpr int kSecond = 100;
  in.host->Wait(kSecond);
  RaiseError(in, Error::Password);
}

void PasswordStatement(Interpreter& in, Cursor& c) {
  Programs& programs = ProgramsOf(in);
  const bool remembers = c.Accept(Token::Star);
  std::string digest;
  if (!c.AtEnd()) {
    std::string_view password = c.Text();
    if (!password.empty()) digest = PasswordDigest(password);
    c.ErrClause();
  } else if (!remembers) {
    RaiseError(in, Error::Code);
  }
  if (remembers) {
    programs.knownPassword = digest;
    return;
  }
  OwnProgram(in);
  Program& program = *in.level->program;
  if (program.isLocked) {
    if (digest.empty()) RaiseError(in, Error::Password);
    if (digest != program.passwordDigest) RefusePassword(in);
    program.isLocked = false;
    return;
  }
  program.isProtected = !digest.empty();
  program.passwordDigest = digest;
}

}  // namespace

void RegisterProgramFiles(HandlerTables& t) {
  t.Set(Token::Load, LoadStatement);
  t.Set(Token::Merge, MergeStatement);
  t.Set(Token::Save, SaveStatement);
  t.Set(Token::Add, AddStatement);
  t.Set(Token::Drop, DropStatement);
  t.Set(Token::Password, PasswordStatement);
  t.Set(Token::Save, Token::Data, SaveDataStatement);
  t.Set(Token::Load, Token::Data, LoadDataStatement);
  t.Set(Token::Drop, Token::Data, DropDataStatement);
}

}  // namespace vlt
