/*
 * Pins which characters WithoutControls() replaces: escape, delete, lone carriage returns and the
 * controls from 0x80 to 0x9F, raw or in UTF-8, but not newlines, tabs or CR LF.
 */
#include "base/terminal_text.h"

#include <gtest/gtest.h>

namespace vlt {
namespace {

TEST(TerminalText, NothingThatATerminalObeys) {
  const struct {
    std::string_view text, shown;
  } cases[] = {
      {"Müller €\U0001F600\n\tx\r\n", "Müller €\U0001F600\n\tx\r\n"},
      {"a\x1b]52;c;eA==\x07z", "a?]52;c;eA==?z"},
      {"half\rline\r", "half?line?"},
      {"\u009B6n \u0080\u009F\u00A0", "?6n ??\u00A0"},
      {"\x9B"
       "6n caf\xE9 \xC0\x9B\x7F",
       "?6n caf\xE9 \xC0??"},  // as a terminal without UTF-8 may interpret it
  };
  for (const auto& c : cases) EXPECT_EQ(WithoutControls(c.text, "?"), c.shown) << c.text;
  // Without a replacement, controls are simply dropped.
  EXPECT_EQ(WithoutControls("a\x1b[6nb"), "a[6nb");
}

}  // namespace
}  // namespace vlt
