// Byte fields, self-describing fields, checksums, random numbers.
#include "base/bytes.h"

#include <gtest/gtest.h>

#include "base/crc.h"
#include "base/random.h"
#include "base/tagged_field.h"
#include "base/text.h"

namespace vlt {
namespace {

TEST(Bytes, BigEndianFields) {
  std::string bytes;
  AppendBig<uint16_t>(bytes, 0x0102);
  AppendBig<int32_t>(bytes, -2);
  AppendBig<uint64_t>(bytes, 3);
  // Two, four and eight bytes follow each other without padding, and -2 appears as FFFFFFFE.
  EXPECT_EQ(BytesToHex(bytes), "0102FFFFFFFE0000000000000003");
  EXPECT_EQ(ReadBig<uint16_t>(bytes.data()), 0x0102);
  EXPECT_EQ(ReadBig<int32_t>(bytes.data() + 2), -2);
  // Fields may have widths that no integer type has: the three bytes 01 02 FF are read as one
  // number.
  EXPECT_EQ(ReadBigField(std::string_view(bytes).substr(0, 3)), 0x0102FFu);
  EXPECT_EQ(ReadSignedBigField("\xFF\xFF\xFD"), -3);
  // Overwrites three bytes in place. The fourth, FF from the -2, must survive.
  WriteBigField(bytes.data(), 3, 0x0A0B0C);
  EXPECT_EQ(BytesToHex(bytes.substr(0, 4)), "0A0B0CFF");
}

TEST(TaggedField, NumbersTakeTheFewestBytes) {
  // The low digit of the first byte is the length of the mantissa; 9 instead of 8 in front means
  // that a scale byte follows. The sign needs room too, so -129 takes two bytes and 40000 takes
  // four.
  const struct {
    Number x;
    const char* hex;
  } cases[] = {
      {{5}, "8105"},
      {{-1}, "81FF"},
      {{-129}, "82FF7F"},
      {{125, 2}, "91027D"},
      {{40000}, "8400009C40"},
      {{int64_t{1} << 40}, "86010000000000"},
      {{INT64_MIN, -1}, "98FF8000000000000000"},
  };
  for (const auto& c : cases) {
    std::string bytes;
    AppendTaggedField(bytes, c.x);
    EXPECT_EQ(BytesToHex(bytes), c.hex);
    std::string_view rest = bytes;
    TaggedField field = TakeTaggedField(rest);
    EXPECT_TRUE(field.isNumber);
    EXPECT_EQ(field.number.mantissa, c.x.mantissa);
    EXPECT_EQ(field.number.scale, c.x.scale);
    EXPECT_TRUE(rest.empty());
  }
}

TEST(TaggedField, TextsOfEveryLengthFollowOneAnother) {
  std::string bytes;
  for (size_t length : {0, 1, 127, 128, 32767, 32768})
    AppendTaggedField(bytes, std::string(length, 'x'));
  // Besides the characters, the three shortest texts have one byte in front, the next two have
  // three, and the longest has five.
  EXPECT_EQ(bytes.size(), 0 + 1 + 127 + 128 + 32767 + 32768 + 3 * 1 + 2 * 3 + 5u);
  std::string_view rest = bytes;
  for (size_t length : {0, 1, 127, 128, 32767, 32768})
    EXPECT_EQ(TakeTaggedField(rest).text, std::string(length, 'x'));
  // Reading on after the last field gives an empty text and does not throw.
  EXPECT_EQ(TakeTaggedField(rest).text, "");
}

TEST(TaggedField, RefusesDamagedFields) {
  for (const char* hex : {"0341", "80", "8300", "90", "91", "F2", "F20005AA", "F4FFFFFFFF", "FF"}) {
    std::string bytes = HexToBytes(hex);
    std::string_view rest = bytes;
    EXPECT_THROW(TakeTaggedField(rest), ValueError) << hex;
  }
}

TEST(CheckValues, KnownResults) {
  EXPECT_EQ(Crc16Update("abc"), 0x9738);
  // Passing the earlier result continues the checksum, so data in pieces gives the same value as
  // the whole.
  EXPECT_EQ(Crc16Update("c", Crc16Update("ab")), 0x9738);
  EXPECT_EQ(HashUpdate(""), 0);
  // 'A' enters 0; 0x41 turns once to 0x82, whose low bit is 0, so again to 0x104; 'B' gives 0x146.
  EXPECT_EQ(HashUpdate("AB"), 0x0146);
  EXPECT_EQ(XorOfBytes("AB"), 3);
  // 'A' has two bits set and 'C' three. With false the count becomes even, so 'C' gains the top
  // bit; with true it becomes odd, so 'A' does.
  EXPECT_EQ(WithParity("AC", false), "A\xC3");
  EXPECT_EQ(WithParity("AC", true),
            "\xC1"
            "C");
}

TEST(Random, SameNumbersEverywhere) {
  Random standard;
  standard.Seed(Number{15});
  EXPECT_EQ(standard.Next(), 87);
  // 1.5 has the same mantissa as 15 and starts the same sequence.
  standard.Seed(Number{15, 1});
  EXPECT_EQ(standard.Next(), 87);

  Random alternative(true);
  alternative.Seed(0);
  EXPECT_EQ(alternative.Next(), 0);
  EXPECT_EQ(alternative.Next(), 346);
}

}  // namespace
}  // namespace vlt
