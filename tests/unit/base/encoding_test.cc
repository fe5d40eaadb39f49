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
  for (const char* invalid :
       {"\xC0\x80", "\xE2\x82", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\x80", "\xFF", "\xC3("})
    EXPECT_FALSE(IsUtf8(invalid));
}

TEST(Encoding, ProgramFilesKeepTheirForm) {
  const struct {
    std::string file, bytes;
  } cases[] = {
      {"PRINT \"caf\u00E9\"", "PRINT \"caf\xE9\""},
      {"PRINT \"caf\xE9\"", "PRINT \"caf\xE9\""},
      {"\xEF\xBB\xBFREM \u00E9", "REM \xE9"},
      {"REM \u0142", "REM \xC5\x82"},  // no byte for this letter: taken as it is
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
  // A settings file keeps its bytes, which are written again.
  EXPECT_EQ(DecodeExactly("! ł").bytes, "! ł");
}

}  // namespace
}  // namespace vlt
