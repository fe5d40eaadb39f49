// KEYED and SORT, which create keyed files, and the key definitions that ADD KEY uses as well.
#include <algorithm>

#include "base/text.h"
#include "channels/create.h"
#include "core/parameter_names.h"
#include "keyed/channel/keyed_channel.h"
#include "keyed/channel/state.h"
#include "keyed/channel/statements.h"
#include "keyed/common/definition_text.h"
#include "keyed/formats.h"

namespace vlt {
namespace {

constexpr int kMostRecordSize = 65535;
constexpr int kMostBlockKilobytes = 255;
constexpr int kLongestExternalKey = 127;
constexpr uint32_t kUsualRecordSize = 256;
constexpr int kMostNumber = 255;  // higher than any field number

// Reads [name:field:offset:length:options]. The cursor is on the [.
void ReadSegment(Interpreter& in, Cursor& c, KeyedDefinition& d) {
  // The segment goes into the last key, so ReadKeyDefinition must have added one before.
  FileKey& key = d.keys.back();
  c.Expect(Token::OpenSubscript, Error::Syntax);
  KeySegment segment;
  bool isExternal = c.Accept(Token::WordKey);
  // The first part may be the word KEY, a field number, or a name followed by either of them. KEY
  // means that the segment comes from the external key instead of a field of the record.
  if (!isExternal) {
    Value first = c.Any();
    if (first.IsText()) {
      if (first.text.starts_with('#')) RaiseError(in, Error::Key);
      // An empty name leaves the key as it is. If several segments of a key give a name, the last
      // one counts.
      if (!first.text.empty()) key.name = first.text;
      c.Expect(Token::Colon, Error::Syntax);
      isExternal = c.Accept(Token::WordKey);
      // The number after a name takes the place of the name, so both forms share the range check
      // below.
      if (!isExternal) first = Value(vlt::Number(c.Integer()));
    }
    if (!isExternal) {
      int field = ToInt32(first.number);
      if (field < 0 || field >= kMostNumber) RaiseError(in, Error::Key);
      segment.field = static_cast<uint16_t>(field);
    }
  }
  if (isExternal) segment.field = KeySegment::kExternalKey;
  c.Expect(Token::Colon, Error::Syntax);
  int offset = c.Integer(1, 0);
  c.Expect(Token::Colon, Error::Syntax);
  int length = c.Integer(1, 0);
  if (offset > UINT16_MAX || length > kLongestExternalKey)
    RaiseErrorWithHint(in, Error::Key, "A segment of a key has at most 127 characters");
  // Programs count characters from 1, segments from 0: 2:3:5 means field 2, stored offset 2 and
  // length 5. The limits checked above make both casts lossless.
  segment.offset = static_cast<uint16_t>(offset - 1);
  segment.length = static_cast<uint8_t>(length);
  if (c.Accept(Token::Colon)) ParseSegmentOptions(c.Text(), d.keys, segment);
  c.Expect(Token::CloseSubscript, Error::Syntax);
  key.segments.push_back(segment);
}

bool AcceptNextKey(Cursor& c) {
  // Looks ahead with a copy, because a comma may also introduce the number of records. In that
  // case c stays before the comma for ReadOptionalNumber.
  Cursor ahead = c;
  if (!ahead.Accept(Token::Comma) || !ahead.At(Token::OpenSubscript)) return false;
  c = ahead;
  return true;
}

void ReadKeys(Interpreter& in, Cursor& c, KeyedDefinition& d) {
  if (!c.At(Token::OpenSubscript)) {
    Value first = c.Any();
    // A string holds all definitions, so no keys in brackets are read after it.
    if (first.IsText()) return ParseKeyDefinitions(first.text, d);
    int length = ToInt32(first.number);
    if (length < 1 || length > kLongestExternalKey)
      RaiseErrorWithHint(in, Error::Range, "An external key has 1 to 127 characters");
    d.externalKeyLength = static_cast<uint32_t>(length);
    // A number alone makes the whole external key the first key. Definitions in brackets may
    // follow as further keys.
    d.keys.push_back(WholeExternalKey(d.externalKeyLength));
    if (!AcceptNextKey(c)) return;
  }
  do ReadKeyDefinition(in, c, d);
  while (AcceptNextKey(c));
}

void TakeOptions(Interpreter& in, const CreateOptions& options, KeyedDefinition& d) {
  // FormatFor picks out the digit, which is why the loop below merely accepts 0, 1 and 2. If both
  // C and Z are given, the later letter wins.
  d.format = FormatFor(in, options.options);
  d.paddedKeys = in.parameters[param::kPadKeys];
  for (char letter : options.options) {
    switch (MapByte(letter, kUpperCase)) {
      case 'C':
        d.packing = Packing::kRuns;
        break;
      case 'Z':
        d.packing = Packing::kZlib;
        break;
      case 'X':
        d.longRecords = true;
        // Reads recordSize, so callers must set it before they call TakeOptions.
        d.anyLength |= d.recordSize > 0;  // only records in blocks continue elsewhere
        break;
      default:
        if (letter < '0' || letter > '2')
          RaiseErrorWithHint(in, Error::Option, "OPT= takes 0, 1 or 2, and the letters C, Z and X");
    }
  }
  if (options.blockKilobytes < 0 || options.blockKilobytes > kMostBlockKilobytes)
    RaiseError(in, Error::Range);
  d.blockSizeKb = static_cast<uint32_t>(options.blockKilobytes);
  // In the older format, the program decides if none is given.
  bool isOlder = d.format == KeyedFormat::kKey1;
  // A separator given in the statement always wins. Otherwise the older format stores
  // kUsualSeparator, and the newer ones take the parameter's present value.
  d.separator =
      options.separator.value_or(isOlder ? kUsualSeparator : in.parameters[param::kFieldSeparator]);
}

void KeyedStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  c.Expect(Token::Comma, Error::Syntax);
  KeyedDefinition d;
  ReadKeys(in, c, d);
  d.records = ReadOptionalNumber(c).value_or(0);
  std::optional<int> size = ReadOptionalNumber(c);
  std::optional<int> fill = ReadOptionalNumber(c);
  if (size && std::abs(*size) > kMostRecordSize)
    RaiseErrorWithHint(in, Error::Range, "A record has at most 65535 characters");
  if (fill && (*fill < 0 || *fill > 100)) RaiseError(in, Error::Range);
  // A negative size means records of any length: -512 gives a recordSize of 512 and sets
  // anyLength, while 512 leaves it unset. Without a size it is 256.
  d.recordSize = size ? static_cast<uint32_t>(std::abs(*size)) : kUsualRecordSize;
  d.anyLength = size && *size < 0;
  // Without a number, the default of KeyedDefinition stays.
  if (fill) d.fillPercent = static_cast<uint32_t>(*fill);
  TakeOptions(in, ReadCreateOptions(in, c), d);
  MakeKeyedFile(in, name, d);
}

void SortStatement(Interpreter& in, Cursor& c) {
  std::string name(c.Text());
  c.Expect(Token::Comma, Error::Syntax);
  KeyedDefinition d;
  // Such a file has keys but no record data. The zero also keeps the option X from setting
  // anyLength.
  d.recordSize = 0;
  d.externalKeyLength = static_cast<uint32_t>(c.Integer(1, kLongestExternalKey));
  d.keys.push_back(WholeExternalKey(d.externalKeyLength));
  // Further numbers are read and ignored. The loop tests whether a number is present, not its
  // value, so a 0 doesn't end it.
  d.records = ReadOptionalNumber(c).value_or(0);
  while (ReadOptionalNumber(c)) continue;
  TakeOptions(in, ReadCreateOptions(in, c), d);
  MakeKeyedFile(in, name, d);
}

}  // namespace

KeyedFormat FormatFor(Interpreter& in, std::string_view options) {
  constexpr KeyedFormat kByDigit[] = {KeyedFormat::kKey1, KeyedFormat::kKey2,
                                      KeyedFormat::kKey2Wide};
  size_t digit = options.find_first_of("012");
  // The first digit found decides, so "Z1" gives kKey2. Without a digit the parameter is the
  // index, and it must be 0, 1 or 2.
  return kByDigit[digit == options.npos ? in.parameters[param::kKeyedFormat]
                                        : options[digit] - '0'];
}

void ReadKeyDefinition(Interpreter& in, Cursor& c, KeyedDefinition& d) {
  d.keys.emplace_back();
  // A plus adds a segment to the same key, while a comma, handled in ReadKeys, starts another key.
  do ReadSegment(in, c, d);
  while (c.Accept(Token::Plus));
}

void MakeKeyedFile(Interpreter& in, std::string_view name, const KeyedDefinition& definition) {
  // Checked before the file is created, so that a refused definition leaves no file behind.
  CheckDefinition(definition);
  const bool isOlder = definition.format == KeyedFormat::kKey1;
  // The lambda runs on the new file and writes the empty structure that the definition asks for.
  CreateFile(in, name, isOlder ? kKeyedKind : kKeyed2Kind,
             [&](File& file) { in.keyedState->files.MakeEmpty(file, definition); });
}

void RegisterKeyedCreation(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Keyed, KeyedStatement);
  t.Set(Token::KeyedFile, KeyedStatement);
  t.Set(Token::KeyedDefine, KeyedStatement);
  t.Set(Token::Create, KeyedStatement);
  t.Set(Token::Sort, SortStatement);
}

}  // namespace vlt
