#include "builtins/program/program_image.h"

#include <algorithm>
#include <unordered_map>

#include "base/bytes.h"
#include "base/text.h"
#include "builtins/program/program_protection.h"
#include "core/code.h"

namespace vlt {
namespace {

constexpr size_t kMostEntries = 0x8000;  // limit of a 15-bit index
constexpr size_t kLongestLine = 0xFFFF;
constexpr uint8_t kLongestName = 127;
constexpr size_t kWideImage = 0xFFFF;  // from this size on, the short fields are 0
constexpr size_t kConstantSize = 7;
constexpr int kOlderEndLine = 32000;

// Offsets in the header
enum Field : size_t {
  kShortSize = 8,
  kShortLines = 12,
  kShortNames = 14,
  kNameCount = 16,
  kUser = 18,
  kUserWidth = 12,
  kTime = 70,
  kDigest = 74,
  kForm = 84,
  kFlags = 89,
  kRandom = 90,
  kAccess = 94,
  kSize = 96,
  kLines = 100,
  kNames = 104,
  kVariant = 112,
};
constexpr char kWithPassword = 1;

// After this token, everything up to the end of the line is stored as it is.
bool IsLastToken(const uint8_t* at) {
  return EndsLine(at) || IsAt(at, Token::Table);
}

bool IsConstant(const uint8_t* at) {
  return IsAt(at, Token::LitScaled) || IsAt(at, Token::LitExponent);
}

// Writing
// ------------------------------------------------------------------------------------------------

// Strings of one kind, each stored once and identified by its index.
class Table {
 public:
  // Returns nothing if there is no room for another string.
  std::optional<uint16_t> Index(std::string_view text, size_t width) {
    auto at = indexes_.find(std::string(text));
    if (at != indexes_.end()) return at->second;
    if (entries_.size() == kMostEntries || size_ + width > kWideImage) return std::nullopt;
    size_ += width;
    indexes_.emplace(text, static_cast<uint16_t>(entries_.size()));
    entries_.emplace_back(text);
    return static_cast<uint16_t>(entries_.size() - 1);
  }
  const std::vector<std::string>& Entries() const { return entries_; }

 private:
  std::vector<std::string> entries_;
  std::unordered_map<std::string, uint16_t> indexes_;
  size_t size_ = 2;  // of the names with their offsets
};

class ImageWriter {
 public:
  explicit ImageWriter(const Program& program) : program_(program) {
    for (const auto& line : program.Lines())
      lineIndexes_.emplace(line->Number(), lineIndexes_.size());
    usesConstants_ = CollectConstants();
  }

  std::string Write(size_t& lineTable, size_t& nameTable) {
    std::vector<size_t> offsets;
    for (const auto& line : program_.Lines()) {
      offsets.push_back(image_.size());
      image_.append(2, '\0');
      WriteLine(*line);
      size_t length = image_.size() - offsets.back() - 2;
      if (length > kLongestLine) Fail(Error::StatementTooLong);
      WriteBig<uint16_t>(&image_[offsets.back()], length);
    }
    lineTable = image_.size();
    for (size_t offset : offsets) AppendBig<uint32_t>(image_, offset);
    nameTable = image_.size();
    size_t place = 2 * names_.Entries().size() + 2;
    for (const std::string& name : names_.Entries()) {
      AppendBig<uint16_t>(image_, place);
      place += name.size() + 1;
    }
    AppendBig<uint16_t>(image_, place);
    for (const std::string& name : names_.Entries()) image_.append(1, name.size()).append(name);
    if (usesConstants_)
      for (const std::string& constant : constants_.Entries()) image_ += constant;
    return std::move(image_);
  }
  size_t NameCount() const { return names_.Entries().size(); }

 private:
  // With a table of constants, the high bit of a scale marks an index, so numbers with a negative
  // scale can't be written out any more. Either all of them fit into the table, or there is no
  // table.
  bool CollectConstants() {
    bool fits = true;
    for (bool negative : {true, false})
      for (const auto& line : program_.Lines())
        for (const uint8_t* at = line->FirstToken(); !IsLastToken(at);
             at = SkipToken(at, line->End()))
          if (IsConstant(at) && (at[1] >= 128) == negative)
            fits &= constants_.Index({reinterpret_cast<const char*>(at + 1), kConstantSize}, 0)
                        .has_value() ||
                    !negative;
    return fits && !constants_.Entries().empty();
  }

  void Index(Token token, uint16_t index, int mark) {
    image_ += static_cast<char>(token);
    AppendBig<uint16_t>(image_, index | mark);
  }

  void WriteLine(const Line& line) {
    const uint8_t* at = line.Begin();
    auto copy = [&](const uint8_t* to) {
      image_.append(reinterpret_cast<const char*>(at), to - at);
      at = to;
    };
    copy(at + 2);
    if (IsAt(at, Token::Label)) copy(SkipToken(at, line.End()));  // the line's own label
    while (!IsLastToken(at)) {
      const uint8_t* next = SkipToken(at, line.End());
      if (WriteIndexed(line, at))
        at = next;
      else
        copy(next);
    }
    copy(line.End());
  }

  bool WriteIndexed(const Line& line, const uint8_t* at) {
    switch (static_cast<Token>(*at)) {
      case Token::NumberName:
      case Token::StringName:
      case Token::Handle: {
        std::string_view name = NameAt(at + 1, line.End());
        auto index = names_.Index(name, name.size() + 3);
        if (index) Index(static_cast<Token>(*at), *index, 0x8000);
        return index.has_value();
      }
      case Token::LitScaled:
      case Token::LitExponent: {
        if (!usesConstants_) return false;
        auto index = constants_.Index({reinterpret_cast<const char*>(at + 1), kConstantSize}, 0);
        if (index) Index(static_cast<Token>(*at), *index, 0x8000);
        return index.has_value();
      }
      case Token::LineNumber: {
        auto target = lineIndexes_.find(ShortAt(at + 1));
        if (target == lineIndexes_.end() || target->second > 0xFFFF) return false;
        Index(Token::StoredLine, target->second, 0);
        return true;
      }
      case Token::Label: {
        const Line* target = program_.FindLabel(NameAt(at + 1, line.End()), line.Number());
        if (!target) return false;
        Index(Token::StoredLabel, lineIndexes_.at(target->Number()), 0);
        return true;
      }
      default:
        return false;
    }
  }

  const Program& program_;
  std::unordered_map<int, size_t> lineIndexes_;
  Table names_, constants_;
  bool usesConstants_;
  std::string image_;
};

}  // namespace

std::string MakeProgramFile(const Program& program, const SaveStamp& stamp) {
  size_t lineTable, nameTable;
  ImageWriter writer(program);
  std::string image = writer.Write(lineTable, nameTable);

  std::string header(kNativeHeader, '\0');
  char* h = header.data();
  kProgramTag.copy(h, kProgramTag.size());
  if (image.size() < kWideImage) {
    WriteBig<uint16_t>(h + kShortSize, image.size());
    WriteBig<uint16_t>(h + kShortLines, lineTable);
    WriteBig<uint16_t>(h + kShortNames, nameTable);
  }
  WriteBig<uint16_t>(h + kNameCount, writer.NameCount());
  PadRight(stamp.user, kUserWidth).copy(h + kUser, kUserWidth);
  WriteBig<uint32_t>(h + kTime, stamp.time);
  h[kForm] = 1;
  WriteBig<uint16_t>(h + kRandom, stamp.random);
  WriteBig<uint16_t>(h + kAccess, program.accessMask);
  WriteBig<uint32_t>(h + kSize, image.size());
  WriteBig<uint32_t>(h + kLines, lineTable);
  WriteBig<uint32_t>(h + kNames, nameTable);
  if (program.isProtected) {
    h[kFlags] = kWithPassword;
    h[kVariant] = static_cast<char>(stamp.random % kScramblings);
    MaskDigest(program.passwordDigest, header.substr(kTime, 4), header.substr(kRandom, 2))
        .copy(h + kDigest, kDigestSize);
    Scrambler(header, program.passwordDigest).Scramble(image);
  }
  return header + image;
}

// Reading
// ------------------------------------------------------------------------------------------------

namespace {

// Checks everything that comes from the file before it is used.
class ImageReader {
 public:
  ImageReader(std::string_view image, size_t lineTable, size_t nameTable, size_t nameCount,
              bool isOlder, const SharedNames& shared)
      : image_(image), lineTable_(lineTable), isOlder_(isOlder), shared_(shared) {
    if (lineTable > image.size() || nameTable > image.size()) Fail(Error::FileType);
    codeEnd_ = std::min(lineTable ? lineTable : image.size(), nameTable ? nameTable : image.size());
    ReadNames(nameTable, nameCount);
    FindLines();
  }

  std::vector<std::string> Lines() {
    std::vector<std::string> codes;
    codes.reserve(lines_.size());
    for (const StoredLine& line : lines_) codes.push_back(Expand(line));
    return codes;
  }

 private:
  struct StoredLine {
    size_t offset;  // of the line's length field
    std::string_view code;
    int Number() const { return ShortAt(reinterpret_cast<const uint8_t*>(code.data())); }
  };

  void ReadNames(size_t table, size_t count) {
    if (!table) return;
    std::string_view area = image_.substr(table);
    if (area.size() < 2 * count + 2) Fail(Error::FileType);
    for (size_t i = 0; i < count; ++i) {
      size_t at = ReadBig<uint16_t>(&area[2 * i]);
      if (at >= area.size()) Fail(Error::FileType);
      names_.push_back(ReadName(area.substr(at)));
    }
    size_t constants = ReadBig<uint16_t>(&area[2 * count]);
    if (constants > area.size()) Fail(Error::FileType);
    constants_ = area.substr(constants);
  }

  // Returns a name with its length byte, as it is stored in a line.
  std::string ReadName(std::string_view at) const {
    constexpr uint8_t kShared = 255;
    std::string name(at.substr(1, static_cast<uint8_t>(at[0])));
    if (static_cast<uint8_t>(at[0]) == kShared && at.size() >= 5)
      name = shared_.Name(at[1], ReadBigField(at.substr(2, 3)));
    else if (name.size() < static_cast<uint8_t>(at[0]))
      Fail(Error::FileType);
    if (name.empty() || name.size() > kLongestName) Fail(Error::FileType);
    return static_cast<char>(name.size()) + name;
  }

  void FindLines() {
    int before = 0;
    for (size_t at = 0;;) {
      if (at + 2 > codeEnd_) Fail(Error::FileType);
      size_t length = ReadBig<uint16_t>(&image_[at]);
      if (length < 4 || at + 2 + length > codeEnd_) Fail(Error::FileType);
      StoredLine line{at, image_.substr(at + 2, length)};
      at += 2 + length;
      if (line.code.back() != '\xFF' || line.Number() <= before) Fail(Error::FileType);
      before = line.Number();
      lines_.push_back(line);
      if (before == (isOlder_ ? kOlderEndLine : kEndLine)) break;
      if (before > kEndLine) Fail(Error::FileType);
    }
    if (lines_.back().code.substr(2) != "\xA6\xFF") Fail(Error::FileType);
  }

  const StoredLine& LineByIndex(size_t index) const {
    size_t entry = lineTable_ + 4 * index;
    if (lineTable_ && entry + 4 > image_.size()) Fail(Error::FileType);
    size_t offset = lineTable_ ? ReadBig<uint32_t>(&image_[entry]) : index;
    auto at = std::lower_bound(lines_.begin(), lines_.end(), offset,
                               [](const StoredLine& line, size_t o) { return line.offset < o; });
    if (at == lines_.end() || at->offset != offset) Fail(Error::FileType);
    return *at;
  }

  std::string Expand(const StoredLine& line) const {
    std::string code(line.code.substr(0, 2));
    auto* at = reinterpret_cast<const uint8_t*>(line.code.data()) + 2;
    auto* const end = reinterpret_cast<const uint8_t*>(line.code.data()) + line.code.size();
    while (!IsLastToken(at)) {
      bool isConstant = IsConstant(at) && !constants_.empty() && at[1] >= 128;
      const uint8_t* next = isConstant ? at + 3 : SkipToken(at, end);
      // All code that reads a line relies on this: its last byte belongs to no token.
      if (next >= end) Fail(Error::FileType);
      if (isConstant) {
        code += static_cast<char>(*at);
        code += Constant(ShortAt(at + 1) & 0x7FFF);
      } else if (!ExpandIndexed(code, at)) {
        code.append(reinterpret_cast<const char*>(at), next - at);
      }
      at = next;
    }
    if (IsAt(at, Token::EndOfLine) && at + 1 != end) Fail(Error::FileType);
    code.append(reinterpret_cast<const char*>(at), end - at);
    if (line.Number() == kOlderEndLine && isOlder_) WriteBig<uint16_t>(code.data(), kEndLine);
    return code;
  }

  std::string_view Constant(size_t index) const {
    if ((index + 1) * kConstantSize > constants_.size()) Fail(Error::FileType);
    return constants_.substr(index * kConstantSize, kConstantSize);
  }

  // Writes a token out if it is in its stored form. Returns false if it isn't.
  bool ExpandIndexed(std::string& code, const uint8_t* at) const {
    switch (static_cast<Token>(*at)) {
      case Token::NumberName:
      case Token::StringName:
      case Token::Handle: {
        if (at[1] < 128) return false;
        size_t index = ShortAt(at + 1) & 0x7FFF;
        if (index >= names_.size()) Fail(Error::FileType);
        code += static_cast<char>(*at);
        code += names_[index];
        return true;
      }
      case Token::LineNumber:
        if (!isOlder_ || at[1] < 128) return false;
        return ExpandLine(code, ShortAt(at + 1) & 0x7FFF);
      case Token::Label:
        if (at[1] < 128) return false;
        return ExpandLabel(code, ShortAt(at + 1) & 0x7FFF);
      case Token::StoredLine:
        return ExpandLine(code, ShortAt(at + 1));
      case Token::StoredLabel:
        return ExpandLabel(code, ShortAt(at + 1));
      default:
        return false;
    }
  }

  bool ExpandLine(std::string& code, size_t index) const {
    code += '\7';
    int number = LineByIndex(index).Number();
    AppendBig<uint16_t>(code, number == kOlderEndLine && isOlder_ ? kEndLine : number);
    return true;
  }

  bool ExpandLabel(std::string& code, size_t index) const {
    std::string_view line = LineByIndex(index).code;
    auto* at = reinterpret_cast<const uint8_t*>(line.data());
    if (!IsAt(at + 2, Token::Label)) Fail(Error::FileType);
    std::string_view name = NameAt(at + 3, at + line.size());
    code.append(1, '\n').append(1, name.size()).append(name);
    return true;
  }

  std::string_view image_, constants_;
  size_t lineTable_, codeEnd_;
  bool isOlder_;
  const SharedNames& shared_;
  std::vector<std::string> names_;  // with their length byte
  std::vector<StoredLine> lines_;
};

}  // namespace

void ReadProgramFile(std::string_view file, Program& program, const SharedNames& shared) {
  if (file.size() < kNativeHeader || !file.starts_with(kProgramTag)) Fail(Error::FileType);
  const char* h = file.data();
  size_t size = ReadBig<uint16_t>(h + kShortSize);
  size_t lineTable = ReadBig<uint16_t>(h + kShortLines);
  size_t nameTable = ReadBig<uint16_t>(h + kShortNames);
  if (size == 0) {
    size = ReadBig<uint32_t>(h + kSize);
    lineTable = ReadBig<uint32_t>(h + kLines);
    nameTable = ReadBig<uint32_t>(h + kNames);
  }
  std::string_view stored = file.substr(kNativeHeader);
  if (size == 0 || size > stored.size()) Fail(Error::EndOfFile);
  std::string image(stored.substr(0, size));

  const bool isOlder = h[kForm] == 0;
  const bool isScrambled = h[kFlags] & kWithPassword;
  if (isScrambled || (isOlder && ReadBig<uint16_t>(h + kDigest))) {
    program.passwordDigest = UnmaskDigest(file.substr(kDigest, kDigestSize), file.substr(kTime, 4),
                                          file.substr(kRandom, 2));
    program.isProtected = program.isLocked = true;
    if (isScrambled) Scrambler(file, program.passwordDigest).Unscramble(image);
  }
  program.accessMask = ReadBig<uint16_t>(h + kAccess);
  try {
    program.Replace(
        ImageReader(image, lineTable, nameTable, ReadBig<uint16_t>(h + kNameCount), isOlder, shared)
            .Lines());
  } catch (const ValueError&) {
    Fail(Error::FileType);  // also for code that ends within a token
  }
  program.changed = false;
}

std::vector<MissingReference> FindMissingReferences(const Program& program) {
  std::vector<MissingReference> missing;
  for (const auto& line : program.Lines()) {
    const uint8_t* at = line->FirstToken();
    if (IsAt(at, Token::Label)) at = SkipToken(at, line->End());
    for (; !IsLastToken(at); at = SkipToken(at, line->End())) {
      if (IsAt(at, Token::LineNumber) && ShortAt(at + 1) && !program.FindExactly(ShortAt(at + 1)))
        missing.push_back({line->Number(), FormatLineNumber(ShortAt(at + 1))});
      if (IsAt(at, Token::Label) && !program.FindLabel(NameAt(at + 1, line->End()), line->Number()))
        missing.push_back({line->Number(), std::string(NameAt(at + 1, line->End()))});
    }
  }
  return missing;
}

}  // namespace vlt
