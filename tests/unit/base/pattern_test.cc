/*
 * Runs patterns in three syntaxes against short texts. Found() compiles and searches in one step
 * and turns the outcome into a string, so that matches, misses and refused patterns fit into the
 * same tables. Further tests cover malformed patterns, running time and the reuse of one Pattern
 * object.
 */
#include "base/pattern.h"

#include <gtest/gtest.h>

#include "base/error.h"

namespace vlt {
namespace {

using enum PatternSyntax;

// Returns position (from 1) and length, as programs see them; "0" without a match, "error" for an
// invalid pattern.
std::string Found(std::string_view text, std::string_view pattern, PatternSyntax syntax) {
  Pattern compiled;
  try {
    compiled.Compile(pattern, syntax);
  } catch (const ValueError& e) {
    // An invalid pattern has to raise Error::Mask; another code shows up as a failure.
    return e.error == Error::Mask ? "error" : "wrong error";
  }
  std::optional<Pattern::Match> match = compiled.Search(text);
  if (!match) return "0";
  return std::to_string(match->position + 1) + " " + std::to_string(match->length);
}

TEST(Pattern, FindsTheFirstPlaceAndTheFurthestEnd) {
  // Cases without a syntax use kGroups, where the longest alternative wins, whatever its order:
  // abcd over ab. In kElements the bar only joins its two neighbours, so ab|cd is a, then b or c,
  // then d, and finds acd. In kWildcards the point is an ordinary character.
  const struct {
    const char *text, *pattern, *found;
    PatternSyntax syntax = kGroups;
  } cases[] = {
      {"HELLO", "L+", "3 2"},
      {"HELLO", "LO$", "4 2"},
      {"HELLO", "^E", "0"},
      {"HELLO", "^H", "1 1"},
      {"HELLO", "", "1 0"},
      {"", "", "0"},
      {"", "x*", "0"},
      {"xxbcax", "[a-c]+", "3 3"},
      {"abc1", "[^a-z]", "4 1"},
      {"x-a", "[-a]+", "2 2"},
      {"a]", "[\\]]", "2 1"},
      {"a.c abc", "a\\.c", "1 3"},
      {"say cat or dog", "dog|cat", "5 3"},
      {"abcd", "ab|abcd|abc", "1 4"},
      {"xcdab", "(ab|cd)+", "2 2"},  // the "+" only applies to cd
      {"aaa", "(a*)a", "0"},         // the group doesn't backtrack
      {"aaa", "a*a", "1 3"},
      {"acd abd", "ab|cd", "1 3", kElements},
      {"abcd", "a|", "1 1", kElements},
      {"HELLO", "H*O", "1 5", kWildcards},
      {"HELLO", "H?LLO", "1 5", kWildcards},
      {"HELLO", "H?LO", "0", kWildcards},
      {"HELLO", "[G-I]*", "1 5", kWildcards},
      {"a.b", "a.b", "1 3", kWildcards},
      {"axb", "a.b", "0", kWildcards},
      {"a.bc", "a.b*", "1 4", kWildcards},
      {"", "", "1 0", kWildcards},
  };
  for (const auto& c : cases)
    EXPECT_EQ(Found(c.text, c.pattern, c.syntax), c.found) << c.text << " " << c.pattern;
}

TEST(Pattern, RefusesWhatIsNotWellFormed) {
  for (const char* pattern : {"a**", "^*", "(ab", "ab)", "*a", "(+a)", "[ab", "[a-", "a\\"})
    EXPECT_EQ(Found("ab", pattern, kGroups), "error") << pattern;
  EXPECT_EQ(Found("ab", "a||b", kElements), "error");
  EXPECT_EQ(Found("ab", "[ab", kWildcards), "error");
  // This pattern is well-formed and refused for its length alone.
  EXPECT_EQ(Found("ab", std::string(8193, 'a'), kGroups), "error");
  EXPECT_EQ(Found("ab", std::string(8000, '('), kGroups), "error");
}

// With unlimited backtracking, each of these patterns would take very long.
TEST(Pattern, NoPatternHangs) {
  // The text has no b, so patterns that need one must fail from every start.
  std::string text(20000, 'a');
  for (const char* pattern : {"(a*)+b", "((a+)+)+b", "(a|aa)+b", ".*.*.*.*.*.*b", "(a?)*b"})
    EXPECT_EQ(Found(text, pattern, kGroups), "0") << pattern;
  // The inner groups can match nothing, so a repetition has to end when it makes no progress.
  EXPECT_EQ(Found(text, "((a*)*)*", kGroups), "1 20000");
}

TEST(Pattern, TakesAnotherPatternAfterAnother) {
  Pattern pattern;
  EXPECT_FALSE(pattern.Search("a"));
  pattern.Compile("a", kGroups);
  pattern.Compile("b*c", kGroups);
  EXPECT_EQ(pattern.Search("abbc")->position, 1u);
  EXPECT_THROW(pattern.Compile("(", kGroups), ValueError);
  // The first pattern would match here, so a failed Compile() must not bring it back.
  EXPECT_FALSE(pattern.Search("a"));
}

}  // namespace
}  // namespace vlt
