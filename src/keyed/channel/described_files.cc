// FILE, which creates the file that a string of FID( describes, and KEY_OF(, which takes a key out of a record by a
// table of keys. Both read what FIB(, FID( and FIN( write (file_information.cc).
#include <algorithm>

#include "base/bytes.h"
#include "base/text.h"
#include "channels/create.h"
#include "channels/file_information.h"
#include "channels/kinds/kinds.h"
#include "core/parameter_names.h"
#include "core/parameters.h"
#include "keyed/channel/statements.h"
#include "keyed/common/key_builder.h"
#include "keyed/key1/header.h"

namespace vlt {
namespace {

// Key tables with entries of 6 or 8 bytes: key, field, offset (2), length, descending, zeros. Keys
// may come in any order.
FileKeys UnpackWideKeyTable(std::string_view table, size_t entrySize) {
  FileKeys keys;
  // Ends when less than a whole entry is left, so odd bytes at the end are ignored.
  for (; table.size() >= entrySize; table.remove_prefix(entrySize)) {
    auto byte = [table](size_t i) { return static_cast<uint8_t>(table[i]); };
    // 0xFF in place of a key's number ends the table early.
    if (byte(0) == 0xFF) break;
    // Makes room up to this key's number. Entries for keys 0 and 2 alone give three keys, and key
    // 1 has no segments, which users of the table must expect.
    if (byte(0) >= keys.size()) keys.resize(byte(0) + 1u);
    KeySegment segment;
    segment.field = byte(1) == 0xFF ? KeySegment::kExternalKey : byte(1);
    segment.offset = ReadBig<uint16_t>(&table[2]);
    segment.length = byte(4);
    // Only the lowest bit says that the segment descends; the others are ignored.
    if (byte(5) & 1) segment.options = kDescending;
    keys[byte(0)].segments.push_back(segment);
  }
  return keys;
}

// --- FILE

struct Description {
  int code = 0;
  std::string name;
  KeyedDefinition definition;  // for other files only the sizes and the separator
};

// The values count up from 0, so kKeyedToo is 6; then they jump to 13. They are compared with the
// code in the description, so their order matters.
enum Code { kIndexed, kSerial, kKeyed, kSerialToo, kProgram, kDirectory, kKeyedToo, kFolder = 13 };

uint32_t ExternalKeyLength(const FileKeys& keys) {
  uint32_t length = 0;
  for (const FileKey& key : keys)
    for (const KeySegment& s : key.segments)
      if (s.field == KeySegment::kExternalKey)
        length = std::max(length, uint32_t{s.offset} + s.length);
  return length;
}

// A block of FIB( has most of what stands in the header of a keyed file.
Description DescribedByBlock(std::string_view text) {
  constexpr size_t kName = 24, kNameSize = 60, kTable = 84;
  auto number = [text](size_t at, size_t width) {
    return static_cast<uint32_t>(ReadBigField(text.substr(at, width)));
  };
  Description d;
  d.code = static_cast<int>(number(9, 1));
  d.name = text.substr(kName, kNameSize);
  // A header with only three bytes filled in lets Definition() decode them the same way as for a
  // real file. Everything set below replaces what the other, empty bytes gave, so it must come
  // after this call.
  Key1Header header;
  header.bytes[241] = text[16];
  header.bytes[247] = text[20];
  header.bytes[255] = text[17];
  d.definition = header.Definition();
  d.definition.fillPercent = KeyedDefinition().fillPercent;
  d.definition.blockSizeKb = 0;
  d.definition.enciphered = false;
  d.definition.recordSize = number(14, 2);
  d.definition.records = static_cast<int32_t>(number(11, 3));
  d.definition.keys = UnpackKeyTable(text.substr(kTable));
  // Depends on the keys unpacked just before.
  d.definition.externalKeyLength = ExternalKeyLength(d.definition.keys);
  if (text[18] == '2') d.definition.format = KeyedFormat::kKey2;
  return d;
}

Description Describe(Interpreter& in, std::string_view text, std::string_view keyTable) {
  constexpr size_t kBlock = 212, kLong = 22, kShort = 16, kPath = 8;
  constexpr size_t kTableOfFin = 385;
  constexpr uint32_t kManyRecords = 32768;
  const int layout = in.parameters[param::kFileInfoLayout];
  const size_t size = text.size();
  // Each layout has its own size. The check comes first because everything after it reads at fixed
  // positions; with kFidPath, it also ensures a name of at least one character.
  const bool hasSize = layout == kFidLong    ? size == kLong
                       : layout == kFidShort ? size == kShort
                       : layout == kFidBlock ? size >= kBlock
                                             : size > kPath;
  if (!hasSize) RaiseError(in, Error::Length);
  if (layout == kFidBlock) return DescribedByBlock(text);

  auto number = [text](size_t at, size_t width) {
    return static_cast<uint32_t>(ReadBigField(text.substr(at, width)));
  };
  Description d;
  KeyedDefinition& file = d.definition;
  // Without options, the parameter alone decides on the format.
  file.format = FormatFor(in, "");
  file.separator = in.parameters[param::kFieldSeparator];
  if (layout == kFidLong) {
    d.code = static_cast<int>(number(9, 1));
    // The name is in two pieces: six characters at 3 and the last two at 20.
    d.name = std::string(text.substr(3, 6)).append(text.substr(20));
    file.records = static_cast<int32_t>(number(11, 3));
    // The byte for the key's length includes 4 more, or 6 from 32768 records on. A byte of 24
    // means 20 with 1000 records, but 18 with 40000. The maximum keeps the unsigned subtraction
    // from wrapping: a byte of 3 gives 0.
    uint32_t added = number(11, 3) >= kManyRecords ? 6 : 4;
    file.externalKeyLength = std::max(number(10, 1), added) - added;
    file.recordSize = number(14, 2);
  } else if (layout == kFidShort) {
    d.code = static_cast<int>(number(6, 1));
    d.name = text.substr(0, 6);
    file.externalKeyLength = number(7, 1);
    file.records = static_cast<int32_t>(number(8, 2));
    file.recordSize = number(10, 2);
  } else {
    d.code = static_cast<int>(number(0, 1));
    d.name = text.substr(kPath);
    file.externalKeyLength = number(1, 1);
    file.records = static_cast<int32_t>(number(2, 4));
    file.recordSize = number(6, 2);
    // Only the size tells the two kinds of table apart: 385 bytes means entries of 8 bytes,
    // anything else entries of 6.
    file.keys = UnpackWideKeyTable(keyTable, keyTable.size() == kTableOfFin ? 8 : 6);
  }
  // Only the layout with a path reads a table. Otherwise, or if the table is empty, the external
  // key as a whole is the single key.
  if (file.keys.empty()) file.keys = {WholeExternalKey(file.externalKeyLength)};
  return d;
}

void FileStatement(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  std::string_view keyTable = c.Accept(Token::Comma) ? c.Text() : std::string_view();
  c.ErrClause();
  Description d = Describe(in, text, keyTable);
  std::string name(TrimRight(d.name));
  if (name.empty()) RaiseError(in, Error::FileName);
  switch (d.code) {
    case kIndexed: {
      IndexedHeader header;
      // A negative number of records counts as 0.
      header.capacity = static_cast<uint32_t>(std::max(d.definition.records, 0));
      header.recordSize = static_cast<uint16_t>(d.definition.recordSize);
      // The layouts read the size from two bytes, so the cast above loses nothing. Sizes from 1 to
      // 32767 are accepted.
      if (header.recordSize == 0 || header.recordSize > INT16_MAX) RaiseError(in, Error::Range);
      const int separator = d.definition.separator;
      // A value from 0 up is stored with its flag. A negative one sets kNoSeparator unless it is
      // kUsualSeparator, which sets neither flag.
      if (separator >= 0) {
        header.flags = IndexedHeader::kHasSeparator;
        header.separator = static_cast<char>(separator);
      } else if (separator != kUsualSeparator) {
        header.flags = IndexedHeader::kNoSeparator;
      }
      return CreateIndexedFile(in, name, header);
    }
    case kSerial:
    case kSerialToo:
      return CreateFile(in, name, kSerialKind, [](File&) {});
    case kKeyed:
    case kKeyedToo:
      return MakeKeyedFile(in, name, d.definition);
    case kProgram:
      return CreateProgramFile(in, name);
    case kDirectory:
    case kFolder:
      return CreateDirectoryFile(in, name);
    default:
      RaiseError(in, Error::Access);
  }
}

// --- KEY_OF(

Value KeyOfFunction(Interpreter& in, Cursor& c) {
  // The other options of a segment are masked out before the key is built.
  constexpr uint16_t kOptionsThatCount = kUpper | kLower | kPlainLetters | kReversed | kDescending;
  constexpr int kAscending = 256;  // added to a key's number: no segment descends
  std::string_view first = c.Text();
  c.Expect(Token::Comma, Error::Syntax);
  std::string_view second = c.Text();
  c.Expect(Token::Comma, Error::Syntax);
  // The type of the third argument selects the form: a number means record, table, number; a
  // string means external key, record, table, number.
  Value third = c.Any();
  const bool hasExternalKey = third.IsText();
  RecordView record = {"", first};
  std::string_view table = second;
  if (hasExternalKey) {
    record = {first, second};
    table = third.text;
    c.Expect(Token::Comma, Error::Syntax);
  }
  int number = hasExternalKey ? c.Integer() : ToInt32(third.number);

  const bool isWide = in.parameters[param::kFileInfoLayout] >= kFidPath;
  FileKeys keys = isWide ? UnpackWideKeyTable(table, 8) : UnpackKeyTable(table, true);
  // In a wide table, 258 asks for key 2 ascending; otherwise -2 does. 256 itself isn't converted
  // and fails the range check, since a wide table has at most 255 keys.
  const bool isAscending = isWide ? number > kAscending : number < 0;
  if (isAscending) number = isWide ? number - kAscending : -number;
  if (number < 0 || static_cast<size_t>(number) >= keys.size()) RaiseError(in, Error::Range);
  FileKey& definition = keys[static_cast<size_t>(number)];
  // Catches the gaps that unpacking leaves, and keys too wide to build.
  if (definition.segments.empty() || definition.Width() > kWidestKey) RaiseError(in, Error::Range);
  for (KeySegment& segment : definition.segments) {
    if (segment.field == KeySegment::kExternalKey && !hasExternalKey)
      RaiseError(in, Error::Substring);
    // For an ascending key, the mask also removes kDescending from each segment.
    segment.options &= kOptionsThatCount & ~(isAscending ? kDescending : 0);
  }
  KeyValue key;
  BuildKey(definition, {.separator = in.parameters[param::kFieldSeparator]}, record, std::nullopt,
           key);
  // The key is a local variable, so its characters, which start at the second byte, are copied to
  // memory that lasts beyond this call.
  return in.scratch.Copy({key.bytes + 1, key.Length()});
}

}  // namespace

void RegisterDescribedFiles(Interpreter& in) {
  in.handlers.Set(Token::File, FileStatement);
  in.handlers.Set(Token::FnKeyOf, KeyOfFunction, Kind::Text);
}

}  // namespace vlt
