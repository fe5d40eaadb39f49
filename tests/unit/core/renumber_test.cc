/*
 * Programs are written as source, compiled, renumbered as code and listed again for comparison.
 * The settings are the first new number, the step and, if given, the first and last line to
 * change. The result carries the lines, the line where renumbering got stuck, and the remarks
 * whose wish was refused. If it gets stuck, the program must come back unchanged.
 */
#include "core/renumber.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "core/compiler.h"
#include "core/lexicon_file.h"
#include "core/lister.h"

namespace vlt {
namespace {

std::vector<std::string> Compile(const std::vector<std::string>& sources) {
  std::vector<std::string> lines;
  for (const std::string& source : sources)
    lines.push_back(CompileLine(&ShippedLexicon(), {}, source).code);
  return lines;
}

std::vector<std::string> List(const std::vector<std::string>& lines) {
  std::vector<std::string> texts;
  for (const std::string& line : lines) texts.push_back(ListLine(ShippedLexicon(), {}, line));
  return texts;
}

using Lines = std::vector<std::string>;

TEST(Renumber, MendsReferencesAlsoToLinesThatDoNotExist) {
  Lines lines = Compile({"100 GOTO 150", "200 GOSUB 100;PRINT 100,ERR=0300", "300 GOTO 400"});
  EXPECT_EQ(List(Renumber(lines, {1000, 10}).lines),
            (Lines{"1000 GOTO 1005", "1010 GOSUB 1000; PRINT 100,ERR=1020", "1020 GOTO 1030"}));
}

TEST(Renumber, MovesARangeBetweenOtherLinesButNeverOverOne) {
  Lines lines = Compile({"10 GOTO 300", "20 END", "300 A=1", "310 GOTO 300"});
  EXPECT_EQ(List(Renumber(lines, {12, 2, 300, 310}).lines),
            (Lines{"0010 GOTO 0012", "0012 A=1", "0014 GOTO 0012", "0020 END"}));
  RenumberedProgram blocked = Renumber(lines, {15, 5, 300, 310});
  EXPECT_EQ(blocked.stuck, 310);
  EXPECT_EQ(blocked.lines, lines);
  // The second line would get 65000, one more than the highest line number.
  EXPECT_EQ(Renumber(lines, {64990, 10}).stuck, 20);
  try {
    Renumber(lines, {100, 0});
    FAIL();
  } catch (const ValueError& error) {
    EXPECT_EQ(error.error, Error::Range);
  }
}

TEST(Renumber, RemarksAskForNumbers) {
  Lines lines = Compile({"1 A=1", "2 REM 1000,5 Totals", "3 B=1", "4 X: ! ^100 Print", "5 REM 500",
                         "6000 REM 0", "6001 C=1"});
  RenumberedProgram result = Renumber(lines, {10, 10});
  // "1000,5" sets the number and the step, so 1005 follows. "^100" goes up to the next multiple of
  // 100, and the step is 10 again. 500 has been passed by then, so that remark is refused and gets
  // 1110. A 0 keeps the old numbers from there on.
  EXPECT_EQ(List(result.lines),
            (Lines{"0010 A=1", "1000 REM 1000,5 Totals", "1005 B=1", "1100 X:! ^100 Print",
                   "1110 REM 500", "6000 REM 0", "6001 C=1"}));
  EXPECT_EQ(result.refused, std::vector<int>{1110});
  // Lines that keep their numbers never get a number that an earlier line has by now.
  for (const char* kept : {"15 REM 0", "20 REM 0"}) {
    lines = Compile({"5 A=1", "7 B=1", kept});
    EXPECT_EQ(Renumber(lines, {10, 10}).stuck, std::stoi(kept));
    EXPECT_EQ(Renumber(lines, {10, 10}).lines, lines);
  }
}

}  // namespace
}  // namespace vlt
