/*
 * Checks the conversion between the text of key definitions and KeyedDefinition in both
 * directions. Texts in their normal form must survive parsing and formatting unchanged, while
 * looser spellings come back in the normal form. Malformed texts must raise a ValueError with the
 * expected number.
 */
#include "keyed/common/definition_text.h"

#include <gtest/gtest.h>

#include "base/error.h"

namespace vlt {
namespace {

TEST(DefinitionText, ComesBackAsItWas) {
  for (const char* text : {
           "20",
           "10,[2:1:8:\"DU\"]+[3:1:4]",
           "[\"MAIN\":1:1:6]+[0:5:2],[\"OTHER\":3:1:100:\"CT\"]",
           "4,[KEY:2:2],[1:1:3:\"N:20\"],[2:1:3:\"UZK:00\"]",
           "[0:1:4:\"IS\"],[1:1:3:\"-\"]",
           "[1:1:3:\"+\"]",
           "[\"A \"\"B\"\"\":1:1:3]",
       }) {
    KeyedDefinition d;
    ParseKeyDefinitions(text, d);
    EXPECT_EQ(FormatKeyDefinitions(d), text);
  }
  // Lower case and missing quotes are accepted, but not kept: key becomes KEY, d becomes "D", and
  // cl is reduced to "L".
  KeyedDefinition d;
  ParseKeyDefinitions("10,[key:1:3:d],[1:1:2:cl]", d);
  EXPECT_EQ(FormatKeyDefinitions(d), "10,[KEY:1:3:\"D\"],[1:1:2:\"L\"]");
}

TEST(DefinitionText, SaysWhatIsWrong) {
  struct Case {
    const char* text;
    int error;
  } cases[] = {
      {"", 46},
      {"128", 41},
      {"10;", 20},
      {"10,", 46},
      {"[1:1:6", 46},
      {"[1:0:6]", 41},
      {"[1:1:200]", 41},
      {"[1:1:127]+[2:1:127]", 41},
      {"[\"#A\":1:1:6]", 80},
      {"[1:1:3:\"N\"]", 80},
      {"4,[1:1:3:\"NK\"]", 80},
      {"4,[1:1:3:\"N:2G\"]", 75},
      {"[1:1:3:\"M\"]", 80},
      {"[1:1:3:\"-C\"]", 80},
      {"[1:1:2:\"I\"]", 80},
      {"[0:1:3:\"I\"]", 80},
      {"[1:1:3:\"+\"],[2:1:3:\"#\"]", 80},
      {"[1:1:3]x", 20},
  };
  for (const Case& c : cases) {
    // Stays 0 if the parser accepts the text, which fails the comparison, because no case expects
    // 0.
    int error = 0;
    try {
      KeyedDefinition d;
      ParseKeyDefinitions(c.text, d);
    } catch (const ValueError& e) {
      error = static_cast<int>(e.error);
    }
    EXPECT_EQ(error, c.error) << c.text;
  }
}

}  // namespace
}  // namespace vlt
