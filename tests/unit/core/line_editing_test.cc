/*
 * Editing works on listed text: replacement in a line, a sequence of edit clauses, and the layout
 * for a screen of limited width. Each function returns a new text, and the tests compare it
 * character by character.
 */
#include "core/line_editing.h"

#include <gtest/gtest.h>

#include "base/error.h"

namespace vlt {
namespace {

TEST(LineEditing, ReplacesBehindTheNumberOnly) {
  EXPECT_EQ(ReplaceInLine("0100 GOTO 0100;PRINT 0100", "0100", "0200", false),
            "0100 GOTO 0200;PRINT 0200");
  // With true, case is ignored. Replaced text isn't searched again, or putting "aa" for "a" would
  // never end.
  EXPECT_EQ(ReplaceInLine("0100 A=a+a", "a", "aa", true), "0100 aa=aa+aa");
  EXPECT_EQ(ReplaceInLine("0100 A=1", "", "x", false), "0100 A=1");
}

TEST(LineEditing, AppliesClausesFromTheStartOfTheLine) {
  using C = EditClause;
  // The clauses share one position: copying runs through the "=", dropping takes the 5, the 6 is
  // inserted, and the unread rest "+B" follows.
  EXPECT_EQ(EditLine("0100 A=5+B", {{C::kCopy, "="}, {C::kDrop, "5"}, {C::kInsert, "6"}}),
            "0100 A=6+B");
  EXPECT_EQ(EditLine("0100 A=5", {{C::kOverwrite, "0200"}}), "0200 A=5");
  EXPECT_THROW(EditLine("0100 A=5", {{C::kCopy, "x"}}), ValueError);
  EXPECT_THROW(EditLine("0100 A", {{C::kOverwrite, "0100 A=5"}}), ValueError);
}

TEST(LineEditing, LaysOutTabsAndLongLines) {
  using Lines = std::vector<std::string>;
  // Tab stops are six columns apart, counted from the text behind the number, here columns 11 and
  // 17.
  EXPECT_EQ(LayOutLine("0100 \tA=1;\n\t\tB=2", 100, 79),
            (Lines{"0100       A=1;", ":                B=2"}));
  EXPECT_EQ(LayOutLine("0100 ABCDEFGH", 100, 10), (Lines{"0100 ABCDE", "0100:FGH"}));
  EXPECT_EQ(LayOutLine("12345 \tA", 12345, 79), (Lines{"12345       A"}));
  // Escape sequences take no room: five columns for the number and three letters just fit into
  // eight.
  EXPECT_EQ(LayOutLine("0100 \x1B\x46RAB\x1BRMC", 100, 8), (Lines{"0100 \x1B\x46RAB\x1BRMC"}));
}

}  // namespace
}  // namespace vlt
