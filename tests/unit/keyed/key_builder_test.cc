/*
 * Compares keys, byte for byte, with the form they have in files, without opening a file: records
 * are short strings in memory. Field describes one part of a key, and Built passes such parts, the
 * rules and a record to BuildKey and returns the bytes as hexadecimal text. Other tests lead from
 * a caller's key to the stored form and from the stored form back to text. The last ones pack key
 * definitions into a table and unpack them again, and compare checksums of the tables that fold
 * letters.
 */
#include "keyed/common/key_builder.h"

#include <gtest/gtest.h>

#include "base/crc.h"
#include "base/text.h"

namespace vlt {
namespace {

// Four different bytes, so that the expected texts show where the address begins and in which
// order its bytes are.
constexpr uint32_t kAddress = 0x0A0B0C0D;

KeySegment Field(uint16_t field, uint8_t length, uint16_t options = 0, char pad = 0) {
  return {field, 0, length, pad, options};
}

// Returns the length byte and all bytes of the key in hexadecimal digits.
std::string Built(const FileKey& definition, const KeyRules& rules, const RecordView& record,
                  bool hasSuffix = true) {
  KeyValue key;
  BuildKey(definition, rules, record, hasSuffix ? std::optional(kAddress) : std::nullopt, key);
  // The width of the key, one byte for its length and, with a suffix, four for the address. This
  // includes the filling behind shorter keys: a part of 4 bytes gives 9.
  return BytesToHex({key.bytes, definition.Width() + (hasSuffix ? 5 : 1)});
}

TEST(KeyBuilder, MakesTheBytesThatFilesHold) {
  // Without padding, the address follows directly behind the last field: "AB" in a part of 4 gives
  // length 06, then 41 42, the address and two zeros. With padding, the zeros come before the
  // address and count, so the length is 08. Parts before the last one are filled in both cases.
  KeyRules bars{'|'}, padded{'|', true}, tagged;
  RecordView r{"EXT", "AB|12  |\xE9t\xE9|   |x"};
  struct Case {
    FileKey key;
    KeyRules rules;
    const char* expected;
  } cases[] = {
      {{"", {Field(1, 4)}}, bars, "0641420A0B0C0D0000"},
      {{"", {Field(1, 4)}}, padded, "08414200000A0B0C0D"},
      {{"", {Field(1, 4), Field(5, 2)}}, bars, "0941420000780A0B0C0D00"},
      {{"", {Field(1, 3, kDescending)}}, bars, "06BEBD0A0B0C0DFF"},
      {{"", {Field(1, 3, kDescending)}}, padded, "07BEBDFF0A0B0C0D"},
      {{"", {Field(3, 3, kUpper)}}, bars, "07C954C90A0B0C0D"},
      {{"", {Field(3, 3, kUpper | kPlainLetters)}}, bars, "074554450A0B0C0D"},
      {{"", {Field(1, 2, kReversed)}}, bars, "0642410A0B0C0D"},
      {{"", {Field(1, 2, kSigned)}}, bars, "06C1420A0B0C0D"},
      {{"", {Field(4, 3, kNoneIfPad, ' ')}}, bars, "0000000000000000"},
      {{"", {Field(1, 2), Field(4, 1, kNoneIfPad, ' ')}}, bars, "0000000000000000"},
      {{"", {Field(4, 3, kEmptyIfPad, ' ')}}, bars, "0000000000000000"},
      {{"", {Field(1, 2), Field(4, 1, kEmptyIfPad, ' ')}}, bars, "074142200A0B0C0D"},
      {{"", {Field(9, 2)}}, bars, "040A0B0C0D0000"},
      {{"", {{2, 1, 4, 0, 0}}}, bars, "073220200A0B0C0D00"},
      {{"", {Field(KeySegment::kExternalKey, 4)}}, bars, "074558540A0B0C0D00"},
      {{"", {Field(0, 3)}}, bars, "0741427C0A0B0C0D"},
  };
  // In a descending part each byte is turned round, 41 into BE, and so is its filling, 00 into FF.
  // A length of 00 means that the record gets no entry for this key.
  for (const Case& c : cases) EXPECT_EQ(Built(c.key, c.rules, r), c.expected);

  // "AB", 5, 1.25, a number above 2^48 and "Z", each with its own type and length.
  std::string fields(
      "\x02"
      "AB\x81\x05\x91\x02\x7D\x88\x01\0\0\0\0\0\0\0\x01Z",
      19);
  auto built = [&](uint16_t field, const KeyRules& rules) {
    return Built({"", {Field(field, 2)}}, rules, {"", fields}, false);
  };
  EXPECT_EQ(built(1, tagged), "024142");
  EXPECT_EQ(built(2, tagged), "010500");
  // The byte for the decimal places stays in the key: 1.25 is stored as 02 7D, 2 places and 125.
  EXPECT_EQ(built(3, tagged), "02027D");
  EXPECT_EQ(built(5, tagged), "015A00");
  KeyRules old = tagged;
  old.oldNumbers = true;
  EXPECT_EQ(built(5, old), "010000") << "as old files have it";
}

TEST(KeyBuilder, LeadsFromAKeyToItsStoredFormAndBack) {
  FileKey key{"", {Field(1, 2, kDescending), Field(2, 2, kReversed | kSigned)}};
  KeyRules rules{'|'};
  KeyValue built, asked;
  BuildKey(key, rules, {"", "AB|\x01\x80"}, std::nullopt, built);
  // A caller gives the key as plain bytes. ConvertKey must turn round and reorder them exactly as
  // BuildKey does with the record's fields, or a search would miss the entry.
  asked.SetLength(4);
  std::memcpy(asked.bytes + 1, "AB\x01\x80", 4);
  ConvertKey(key, asked, 4, KeyUse::kMatch);
  EXPECT_EQ(BytesToHex({built.bytes, 5}), BytesToHex({asked.bytes, 5}));

  BuildKey(key, rules, {"", "AB|x"}, kAddress, built);
  // The text has the letters of the descending part turned back, and the address is left out.
  EXPECT_EQ(KeyText(key, rules, built.bytes, true), "ABx");
  rules.padded = true;
  BuildKey(key, rules, {"", "AB|"}, kAddress, built);
  // The zeros that fill the second part don't appear in the text.
  EXPECT_EQ(KeyText({"", {Field(1, 2), Field(2, 2)}}, rules,
                    "\x04"
                    "AB\0\0",
                    false),
            "AB");
}

TEST(KeyBuilder, JoinsTheParts) {
  FileKey key{"", {Field(1, 4), Field(2, 3)}};
  // A part that is too short is filled with zeros unless it is the last, one that is too long is
  // cut, and one beyond the definition is ignored.
  EXPECT_EQ(JoinKeyParts(key, {"AB", "C"}), std::string("AB\0\0C", 5));
  EXPECT_EQ(JoinKeyParts(key, {"AB", "C", "D"}), std::string("AB\0\0C", 5));
  EXPECT_EQ(JoinKeyParts(key, {"ABCDEF", "GHIJ"}), "ABCDGHI");
}

TEST(FileKey, SurvivesItsPackedForm) {
  FileKeys keys = {{"", {Field(KeySegment::kExternalKey, 10)}},
                   {"", {{2, 1000, 8, '\x20', kUnique | kDescending | kNoneIfPad}, Field(3, 4)}},
                   {"", {Field(0, 127, kDescending)}}};
  std::string table = PackKeyTable(keys);
  // Each group of four bytes begins with the key's number in the low digit. The position 1000 is
  // 3E8: its 3 is the high digit of 31, and E8 is the third byte. The length 8 shares its byte
  // with a flag, which gives 88. FE begins a group that continues the one before it, here with the
  // pad character 20.
  EXPECT_EQ(BytesToHex(table.substr(0, 12)), "00FF000A3102E888FE410020");
  EXPECT_EQ(UnpackKeyTable(table), keys);

  FileKeys many(40, {"", {Field(1, 1)}});
  EXPECT_EQ(UnpackKeyTable(PackKeyTable(many)), many);
  // A table that begins with a continuation has nothing to continue, and gives no keys.
  EXPECT_TRUE(UnpackKeyTable("\xFE\x01\x02\x03").empty());
}

// Keys in existing files were folded with these tables. If a letter changes, their records are no
// longer found.
TEST(KeyBuilder, FoldsLettersAsItAlwaysDid) {
  auto check = [](const ByteTable& table) { return Crc16Update({table.data(), table.size()}); };
  EXPECT_EQ(check(kUpperCase), 28469);
  EXPECT_EQ(check(kLowerCase), 39129);
  EXPECT_EQ(check(kWithoutAccents), 2486);
}

}  // namespace
}  // namespace vlt
