#include "builtins/program/variable_sets.h"

#include <algorithm>

#include "base/bytes.h"
#include "builtins/program/program_files.h"
#include "builtins/program/program_image.h"
#include "builtins/program/program_library.h"
#include "builtins/program/programs.h"
#include "core/file_names.h"
#include "core/ports.h"
#include "platform/native_mark.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

const std::string kDataTag = NativeMark("vdf");
constexpr size_t kShortLength = 8, kLength = 96;  // in the header
constexpr size_t kLongestShort = 65408;
constexpr size_t kLongestText = 0xFFFF;
constexpr int kMantissaBytes = 6;
constexpr int64_t kMantissaLimit = int64_t{1} << 47;

// Saving
// ------------------------------------------------------------------------------------------------

void AppendVariable(Interpreter& in, Variable& variable, std::string& data) {
  data += static_cast<char>(variable.kind);
  data += static_cast<char>(variable.name.size());
  data += variable.name;
  if (variable.kind == Kind::Text) {
    std::string text =
        variable.flags & kTemplated ? in.channels->JoinRecord(variable) : variable.text;
    if (text.size() > kLongestText) RaiseError(in, Error::Length);
    AppendBig<uint16_t>(data, text.size());
    data += text;
    return;
  }
  vlt::Number number = variable.number;
  while (number.mantissa >= kMantissaLimit || number.mantissa < -kMantissaLimit)
    number = ScaleNumber(number, number.scale - 1, ScaleMode::kTruncate);
  data += static_cast<char>(number.scale);
  char mantissa[kMantissaBytes];
  WriteBigField(mantissa, kMantissaBytes, static_cast<uint64_t>(number.mantissa));
  data.append(mantissa, kMantissaBytes);
}

// A plain variable may have the same name as an array.
bool HasSingleValue(const Variable& variable) {
  if (!variable.array) return variable.HasValue();
  return !variable.number.IsZero() || !variable.text.empty();
}

void AppendAll(Interpreter& in, VariableTables& variables, std::string& data) {
  for (Kind kind : {Kind::Number, Kind::Text})
    for (Variable* variable : variables.All(kind))
      if (HasSingleValue(*variable)) AppendVariable(in, *variable, data);
}

}  // namespace

void SaveDataStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::Data);
  std::string name(c.Text());
  c.ErrClause();
  std::string file(kDataTag);
  file.resize(kNativeHeader);
  if (c.At(Token::Comma)) {
    while (c.Accept(Token::Comma)) {
      Variable& variable = c.Name();
      AppendVariable(in, variable, file);
      if (variable.flags & kTemplated) AppendAll(in, variable.record->fields, file);
    }
  } else {
    AppendAll(in, *in.level->variables, file);
  }
  size_t length = file.size() - kNativeHeader;
  WriteBig<uint16_t>(&file[kShortLength], length <= kLongestShort ? length : 0);
  WriteBig<uint32_t>(&file[kLength], length);

  if (std::string path = FindOnSearchPath(in, name); path.empty())
    CreateFile(in, name, file);
  else if (ReadFileTag(path) == kDataTag)
    WriteWholeFile(path, file);
  else
    RaiseError(in, Error::FileType);
}

// Loading
// ------------------------------------------------------------------------------------------------

namespace {

class DataReader {
 public:
  explicit DataReader(std::string_view data) : rest_(data) {}

  void Read(VariableTables& variables) {
    while (!rest_.empty()) {
      Kind kind = static_cast<Kind>(Take(1)[0]);
      if (kind != Kind::Number && kind != Kind::Text) Fail(Error::FileType);
      std::string_view name = Take(static_cast<uint8_t>(Take(1)[0]));
      if (name.empty()) Fail(Error::FileType);
      bool isNew = !variables.Of(kind).Find(name);
      Variable& variable = variables.Of(kind).FindOrMake(name);
      vlt::Number number;
      std::string_view text;
      if (kind == Kind::Number) {
        number.scale = static_cast<int8_t>(Take(1)[0]);
        number.mantissa = ReadSignedBigField(Take(kMantissaBytes));
      } else {
        text = Take(ReadBig<uint16_t>(Take(2).data()));
      }
      if (!isNew) continue;  // the first one counts
      variable.number = number;
      variable.text = text;
      variable.flags |= kReadOnly | kAssigned;
    }
  }

 private:
  std::string_view Take(size_t length) {
    if (length > rest_.size()) Fail(Error::FileType);
    std::string_view bytes = rest_.substr(0, length);
    rest_.remove_prefix(length);
    return bytes;
  }

  std::string_view rest_;
};

VariableSetPtr ReadSet(const std::string& path) {
  auto set = std::make_shared<VariableSet>();
  set->path = path;
  if (auto info = FindFile(path)) set->file = FileState(*info);
  const std::string file = ReadWholeFile(path);
  if (!file.starts_with(kDataTag) || file.size() < kNativeHeader) Fail(Error::FileType);
  size_t length = ReadBig<uint16_t>(&file[kShortLength]);
  if (length == 0) length = ReadBig<uint32_t>(&file[kLength]);
  if (length > file.size() - kNativeHeader) Fail(Error::FileType);
  DataReader(std::string_view(file).substr(kNativeHeader, length)).Read(set->variables);
  return set;
}

// Returns a set that this program or a caller has loaded, if its file hasn't changed since.
VariableSetPtr FindSet(Interpreter& in, const std::string& path) {
  const std::optional<FileInfo> info = FindFile(path);
  for (Level* level = in.level.get(); level && info; level = level->caller.get())
    for (const VariableSetPtr& set : CallDataOf(*level).sets)
      if (set->path == path && set->file.IsStill(*info)) return set;
  return nullptr;
}

}  // namespace

void LoadDataStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::Data);
  std::string name(c.Text());
  c.ErrClause();
  std::string path = FindOnSearchPath(in, name);
  if (path.empty()) RaiseNoFile(in);
  VariableSetPtr set = FindSet(in, path);
  if (!set) set = ReadSet(path);
  CallDataOf(*in.level).sets.push_back(std::move(set));
  in.level->InvalidateVariableCache();
}

void DropDataStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::Data);
  std::string name(c.Text());
  c.ErrClause();
  std::vector<VariableSetPtr>& sets = CallDataOf(*in.level).sets;
  for (FileName file(in, name); file.Next();) {
    auto at = std::find_if(sets.rbegin(), sets.rend(),
                           [&](const VariableSetPtr& set) { return set->path == file.Path(); });
    if (at == sets.rend()) continue;
    in.level->InvalidateVariableCache();
    sets.erase(std::next(at).base());
    return;
  }
  RaiseError(in, Error::FileType);
}

}  // namespace vlt
