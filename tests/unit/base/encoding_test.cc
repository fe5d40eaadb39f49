/*
 * Checks the conversion between UTF-8 and text with one byte per character, in which 0x80 is the
 * euro sign. Single strings, text arriving in pieces and whole program files are covered; files
 * must also remember their form so that they can be written back unchanged. Characters without a
 * byte become question marks, except where the exact functions keep the original bytes.
 */
#include "base/encoding.h"

#include <gtest/gtest.h>

namespace vlt {
namespace {

TEST(Encoding, EveryByteSurvivesTheWayOutAndBack) {
  std::string bytes;
  for (int i = 0; i < 256; ++i) bytes += static_cast<char>(i);
  std::string back;
  EXPECT_TRUE(FromUtf8Exactly(ToUtf8(bytes), back));
  EXPECT_EQ(back, bytes);
  EXPECT_EQ(ToUtf8("5 \x80 caf\xE9"), "5 \u20AC caf\u00E9");
}

TEST(Encoding, TextFromOutsideThatHasNoBytes) {
  EXPECT_EQ(FromUtf8("a\u0142b\U0001F600"), "a?b?");
  EXPECT_EQ(FromUtf8("caf\xE9!"), "caf\xE9!");
  // Letters with separate accents are joined first. No byte exists for x with two dots, so the x
  // stays and only its accent becomes a question mark.
  EXPECT_EQ(FromUtf8("Mu\u0308ller S\u030Cimek x\u0308 \u0308"), "M\xFCller \x8Aimek x? ?");
  for (const char* invalid :
       {"\xC0\x80", "\xE2\x82", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\x80", "\xFF", "\xC3("})
    EXPECT_FALSE(IsUtf8(invalid));
}

TEST(Encoding, PiecesMayPartACharacter) {
  // The text ends with 0xC3, which could begin a character, so TakeRest must hand it out at the
  // end.
  const std::string text = "ü€\U0001F600x\xFC\xC3";
  for (size_t size = 1; size <= text.size(); ++size) {
    Utf8Pieces pieces;
    std::string all;
    for (size_t at = 0; at < text.size(); at += size) all += pieces.Take(text.substr(at, size));
    EXPECT_EQ(all + pieces.TakeRest(), "\xFC\x80?x\xFC\xC3") << size;
  }
}

TEST(Encoding, ProgramFilesKeepTheirForm) {
  const struct {
    std::string file, bytes;
  } cases[] = {
      {"PRINT \"caf\u00E9\"", "PRINT \"caf\xE9\""},
      {"PRINT \"caf\xE9\"", "PRINT \"caf\xE9\""},
      {"\xEF\xBB\xBFREM \u00E9", "REM \xE9"},
      {"REM \u0142", "REM \xC5\x82"},  // no byte for this letter: the bytes stay as they are
      {"", ""},
  };
  for (const auto& c : cases) {
    DecodedText text = DecodeExactly(c.file);
    EXPECT_EQ(text.bytes, c.bytes);
    EXPECT_EQ(EncodeText(text.bytes, text.encoding), c.file);
  }
}

TEST(Encoding, CharactersWithoutAByteAreLostAlone) {
  DecodedText text = DecodeText("! ł\nA$=\"é€\"\n! ł\n");
  EXPECT_EQ(text.bytes, "! ?\nA$=\"\xE9\x80\"\n! ?\n");
  EXPECT_EQ(text.lossyLines, (std::vector{1, 3}));
}

TEST(Encoding, LinesInWindows1252SpoilNoOther) {
  DecodedText text = DecodeText("! ü\n! \xFC\n! ß\n");
  EXPECT_EQ(text.bytes, "! \xFC\n! \xFC\n! \xDF\n");
  EXPECT_EQ(text.otherLines, std::vector{2});
  EXPECT_TRUE(text.encoding.utf8);
  // Two of the three lines are not UTF-8 here, so the whole text counts as Windows-1252, and the
  // third line keeps both its bytes.
  text = DecodeText("! \xFC\n! \xDF\n! \xC3\xBC\n");
  EXPECT_EQ(text.bytes, "! \xFC\n! \xDF\n! \xC3\xBC\n");
  EXPECT_FALSE(text.encoding.utf8);
}

}  // namespace
}  // namespace vlt
