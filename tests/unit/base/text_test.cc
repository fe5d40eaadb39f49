/*
 * Covers the small helpers for byte strings: case tables, translation, integers, string masks,
 * padding, tokens and hex. They work on single bytes, so accented letters appear as hex escapes in
 * the literals.
 */
#include "base/text.h"

#include <gtest/gtest.h>

namespace vlt {
namespace {

TEST(Text, CaseTablesKnowAccentedLetters) {
  // a e-acute multiply-sign sharp-s y-diaeresis
  EXPECT_EQ(MapBytes("a\xE9\xD7\xDF\xFF", kUpperCase), "A\xC9\xD7\xDF\x9F");
  EXPECT_EQ(MapBytes("A\xC9\xF7\x8A", kLowerCase), "a\xE9\xF7\x9A");
  EXPECT_EQ(MapBytes("\xC0\xE9n", kWithoutAccents), "Aen");
  // Each byte that has a capital must come back from it; \xFF, for example, goes to \x9F and back.
  for (int i = 0; i < 256; ++i) {
    char c = static_cast<char>(i);
    char upper = MapByte(c, kUpperCase);
    if (upper != c) EXPECT_EQ(MapByte(upper, kLowerCase), c) << i;
  }
  EXPECT_TRUE(EqualIgnoringCase("Caf\xC9", "cAF\xE9"));
  EXPECT_TRUE(LessIgnoringCase()("ab", "ABC"));
  EXPECT_FALSE(LessIgnoringCase()("b", "ABC"));
}

TEST(Text, TranslatesThroughATable) {
  // The first byte of the table is ANDed with each input byte, and the rest is indexed from 0:
  // 0x81 & 0x7F is 1, which gives b. 3 is past the end, so that byte stays.
  EXPECT_EQ(TranslateBytes("\x81\x02\x03", std::string_view("\x7F"
                                                            "abc",
                                                            4)),
            "bc\x03");
  EXPECT_EQ(TranslateBytes("abc", ""), "abc");
}

TEST(Text, IntegersAtTheStart) {
  // Reading stops at the first character that doesn't belong to an integer, and a value too large
  // for int gives 0.
  const std::pair<const char*, int> cases[] = {
      {"12 mm", 12}, {" -7", -7}, {"+05", 5}, {"", 0}, {"4,2", 4}, {"mm", 0}, {"99999999999", 0}};
  for (const auto& [text, value] : cases) EXPECT_EQ(ToInt(text), value) << text;
}

TEST(Text, StringMasks) {
  const struct {
    const char *text, *mask, *result;
    std::optional<Error> error;
  } cases[] = {
      {"1234", "00-00", "12-34", {}},
      {"1234", "0(3)", "", Error::Length},
      {"1234", "0(4)", "1234", {}},
      {"b1", "A0", "B1", {}},
      {"1a", "00", "", Error::Mask},
      {"ab", "aZx(3)", "aB   ", {}},
      {"", "0", "", Error::Mask},
      {"12", "\\00(x)0", "01(2", Error::Mask},
      {"12", "\\00(-)0", "01(-)2", {}},
      {"1", "0-(3)", "1---", {}},
      {"1", "0(99999999999999999999)", "", Error::Length},
  };
  for (const auto& c : cases) {
    // ApplyStringMask() reports errors in two ways, as a return value and as an exception. Either
    // way the result must stay untouched, so the result column of a case with an error isn't used.
    std::string result = "unchanged";
    std::optional<Error> error;
    try {
      error = ApplyStringMask(c.text, c.mask, result);
    } catch (const ValueError& e) {
      error = e.error;
    }
    EXPECT_EQ(error, c.error) << c.mask;
    EXPECT_EQ(result, c.error ? "unchanged" : c.result) << c.mask;
  }
}

TEST(Text, SmallForms) {
  EXPECT_EQ(QuoteBasicString("say \"hi\""), "\"say \"\"hi\"\"\"");
  EXPECT_EQ(FormatLineNumber(7), "0007");
  EXPECT_EQ(FormatLineNumber(10000), "10000");
  EXPECT_EQ(PadRight("ab", 4), "ab  ");
  EXPECT_EQ(PadRight("abcdef", 4), "abcd");
  EXPECT_EQ(TrimLeft("   "), "");
  EXPECT_EQ(TrimRight("  a "), "  a");

  // Each call removes the token and its comma from the list. Nothing follows the last comma, so
  // the fourth call finds no token instead of an empty one.
  std::string_view list = "  A , B,,";
  EXPECT_EQ(NextDelimitedToken(list, ','), "A");
  EXPECT_EQ(NextDelimitedToken(list, ','), "B");
  EXPECT_EQ(NextDelimitedToken(list, ','), "");
  EXPECT_EQ(NextDelimitedToken(list, ','), std::nullopt);

  EXPECT_EQ(BytesToHex("J\xFF"), "4AFF");
  EXPECT_EQ(HexToBytes("4a4B"), "JK");
  EXPECT_THROW(HexToBytes("4G"), ValueError);
  EXPECT_THROW(HexToBytes("4A4"), ValueError);
}

}  // namespace
}  // namespace vlt
