/*
 * Source lines are compiled to bytes and compared with expected decimal codes, and the bytes are
 * listed back as text. The central check is a round trip: a listing, compiled again, must give the
 * same code, even where its text differs from the source. The small helpers bind both directions
 * to the shipped lexicon and make code readable in failure messages. Fixed tables cover errors,
 * settings and ambiguous words; examples read from a file and random damage widen the range.
 */
#include "core/compiler.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "core/code.h"
#include "core/lexicon_file.h"
#include "core/lister.h"
#include "library/words.h"
#include "long_run.h"

namespace vlt {
namespace {

// The bytes are read as unsigned char, so the end byte prints as 255 and not as -1. The code 0,
// 10, 255 becomes "0 10 255", without a blank at either end, and empty code gives an empty string.
std::string Bytes(std::string_view code) {
  std::string text;
  for (unsigned char c : code) text += (text.empty() ? "" : " ") + std::to_string(c);
  return text;
}

CompileResult Compile(std::string_view source, const CompileSettings& settings = {}) {
  return CompileLine(&ShippedLexicon(), settings, source);
}

std::string List(std::string_view code, const ListSettings& settings = {}) {
  return ListLine(ShippedLexicon(), settings, code);
}

TEST(Compiler, EveryFormCompilesToItsCodeAndListsBack) {
  std::istringstream examples(ProjectFile("tests/unit/core/forms_examples.txt"));
  int count = 0;
  for (std::string line; std::getline(examples, line);) {
    // The last arrow divides the line, so a source may contain " => " itself. Lines without an
    // arrow are skipped.
    size_t arrow = line.rfind(" => ");
    if (arrow == std::string::npos) continue;
    std::string source = line.substr(0, arrow);
    CompileResult result = Compile(source);
    EXPECT_EQ(Bytes(result.code), line.substr(arrow + 4)) << source;
    // The code of a failed line is compared above, but it holds the source text instead of tokens,
    // so it is neither listed nor walked, nor does it count as an example.
    if (result.error) continue;
    std::string listed = List(result.code);
    EXPECT_EQ(Bytes(Compile(listed).code), Bytes(result.code)) << source << "\n" << listed;
    const uint8_t* code = reinterpret_cast<const uint8_t*>(result.code.data());
    // The walk starts behind the two bytes of the line number and ends at the last byte, the 255
    // that closes the line. A token whose length is misjudged would carry the pointer to the end
    // or past it. Behind a 206 or 207 nothing more is checked.
    for (const uint8_t *at = code + 2, *end = code + result.code.size(); at < end - 1;) {
      if (*at == 206 || *at == 207) break;
      at = SkipToken(at, end);
      EXPECT_LT(at, end) << source;
    }
    ++count;
  }
  // Without this lower limit the test would also pass if the examples file were empty or its
  // arrows were written differently.
  EXPECT_GT(count, 600);
}

// The expected code starts with the line number, high byte first: 64999 is 253 * 256 + 231. In a
// line that fails, a 0 and the unchanged source text follow, as in "0 10 0 80 82 78 84 32 88 255"
// for PRNT X. Small whole numbers take two bytes behind 11, so 1250 is 4 226; 12.50 has the same
// digits behind a 3 and its count of decimals, 2.
TEST(Compiler, LinesAndTheirErrors) {
  struct {
    const char* source;
    const char* code;
    int error;  // 0: none
  } cases[] = {
      {"10 X=1250", "0 10 1 1 88 39 11 4 226 255", 0},
      {"10 X=12.50", "0 10 1 1 88 39 3 2 0 0 0 0 4 226 255", 0},
      {"64999", "253 231 255", 0},
      {"65000", "0 0 255", 21},
      {"", "0 0 255", 0},
      {"10 PRNT X", "0 10 0 80 82 78 84 32 88 255", 20},
      {"10?PRINT", "0 10 199 255", 0},
      {"A=$41Z$", "0 0 0 65 61 36 52 49 90 36 255", 75},
      {"PRINT 'CSX", "0 0 0 80 82 73 78 84 32 39 67 83 88 255", 29},
      {"GOTO 65001", "0 0 0 71 79 84 79 32 54 53 48 48 49 255", 21},
      {"A=1\x1A 2", "0 0 1 1 65 39 11 0 1 255", 0},  // a control character: the line ends there
      {"A=1\x8A 2", "0 0 1 1 65 39 11 0 1 255", 0},  // it also ends at the field separator
      {"A=1\x96 2", "0 0 0 65 61 49 150 32 50 255", 20},
      {"A=65536", "0 0 1 1 65 39 3 0 0 0 0 1 0 0 255", 0},
      // Digits are dropped when the number comes close to 2^48.
      {"A=999999999999999", "0 0 1 1 65 39 3 255 90 243 16 122 63 255 255", 0},
  };
  for (auto& c : cases) {
    CompileResult result = Compile(c.source);
    EXPECT_EQ(Bytes(result.code), c.code) << c.source;
    EXPECT_EQ(result.error ? static_cast<int>(*result.error) : 0, c.error) << c.source;
  }
  // Without a lexicon the line number is still split off and the text is kept, just as in a line
  // with an error.
  CompileResult none = CompileLine(nullptr, {}, "10 END");
  EXPECT_EQ(none.error, Error::NoLexicon);
  EXPECT_EQ(Bytes(none.code), "0 10 0 69 78 68 255");
}

TEST(Compiler, SettingsChangeHowNamesAndReferencesAreRead) {
  CompileSettings shortNames, keepCase, noNumbers, append;
  shortNames.shortNames = keepCase.keepCase = noNumbers.noLineNumbers = true;
  // With short names a word ends as soon as it is recognised, so this reads as FOR I=A TO B1. The
  // digit still belongs to the name: 1 2 66 49 is a name of two characters.
  EXPECT_EQ(Bytes(Compile("FORI=ATOB1", shortNames).code),
            "0 0 178 1 1 73 39 1 1 65 67 1 2 66 49 255");
  EXPECT_EQ(Bytes(Compile("Ab=1", keepCase).code), "0 0 1 2 65 98 39 11 0 1 255");
  // The same reference is refused in a numbered line but accepted in a line without a number.
  EXPECT_EQ(Compile("10 GOTO 20", noNumbers).error, Error::LineReference);
  EXPECT_FALSE(Compile("GOTO 20", noNumbers).error);
  append.lineText = [](int number) { return number == 10 ? "0010 A=1" : std::string(); };
  EXPECT_EQ(Bytes(Compile("10:;B=2", append).code), Bytes(Compile("10 A=1;B=2").code));
  EXPECT_EQ(Bytes(Compile("20:B=2", append).code), Bytes(Compile("20 B=2").code));
}

// Texts for which one interpretation excludes another.
TEST(Compiler, WordsNamesAndSigns) {
  // What stands next to a word decides its meaning: PRINT before a bracket is an array, and DATA
  // can be a label, a jump target or a variable, while ELSE can't be a name. Blanks matter too:
  // "B- -C" is a subtraction of a negative value, but "B--C" is an error.
  struct {
    const char* source;
    const char* listed;  // null: it doesn't compile
  } cases[] = {
      {"print data+next", "PRINT DATA+NEXT"},
      {"DATA=5", "DATA=5"},
      {"PRINT[2]=5", "PRINT[2]=5"},
      {"DATA: GOTO DATA", "DATA:GOTO DATA"},
      {"IF A RETURN ELSE B=1", "IF A THEN RETURN ELSE B=1"},
      {"ELSE=5", nullptr},
      {"TIM=5", nullptr},
      {"A=B- -C", "A=B- -C"},
      {"A=B+ ++C", "A=B+ ++C"},
      {"A=B--C", nullptr},
      {"A=B AND(C)", "A=B AND (C)"},
      {"A=AND(B,C)", "A=AND(B,C)"},
      {"DROP KEY (A$),1", "DROP KEY (A$),1"},
      {"CALL \"P\",(ERR=12)", "CALL \"P\",(ERR=12)"},
      {"CALL \"P\",ERR=12", "CALL \"P\",ERR=0012"},
      {"A=1,NAME=5", "A=1,NAME=5"},
      {"DIM A[1:(N)]", "DIM A[1:(N)]"},
      {"A=B$", nullptr},
      {"A$=5", nullptr},
      {"A=B$+C", nullptr},
      {"A=B$=C$ AND D", "A=B$=C$ AND D"},
      {"A=LEN(B$=C$)", nullptr},
      {"A$=AND(B$,C$)+D$", "A$=AND(B$,C$)+D$"},
      {"A=AND(B,C)+1", "A=AND(B,C)+1"},
      {"A{ALL}=ABS(B{ALL})", "A{ALL}=ABS(B{ALL})"},
      {"A=ABS(B{ALL})", nullptr},
      {"X'Open(5)", "X'OPEN(5)"},
      {"PRINT 'CS',X'Len", "PRINT 'CS',X'LEN"},
      {"PRINT'CS'", "PRINT 'CS'"},
      {"IF A THEN { B=1 } ELSE { B=2 } C=3", "IF A THEN {B=1} ELSE {B=2}C=3"},
      {"IF A THEN B=1 ELSE { B=2 }", nullptr},
      {"A=1 B=2", nullptr},
      {"A$=\"say \"\"yes\"\"\"", "A$=\"say \"\"yes\"\"\""},
      {"A=1E3", "A=.1E+04"},
      {"A=.05+100.0", "A=.05+100.0"},
      {"100 ! a  remark ", "0100 ! a  remark "},
      {"0010 PRNT  X", "0010?PRNT  X"},
  };
  for (auto& c : cases) {
    CompileResult result = Compile(c.source);
    // These must fail as syntax errors; another error would mean that the line was rejected for a
    // different reason.
    if (!c.listed) {
      EXPECT_EQ(result.error, Error::Syntax) << c.source;
      continue;
    }
    std::string listed = List(result.code);
    EXPECT_EQ(listed, c.listed);
    // The listing may change the spelling, as from 1E3 to .1E+04, but never the code.
    EXPECT_EQ(Bytes(Compile(listed).code), Bytes(result.code)) << c.source;
  }
}

TEST(Lister, SetsBlocksIn) {
  ListSettings indent;
  indent.indent = true;
  // Each statement gets its own line, one tab deep behind a label. Behind THEN the next statements
  // go one tab deeper, and ELSE returns to the depth of its IF with one blank more.
  EXPECT_EQ(List(Compile("10 A: B=1; C=2").code, indent), "0010 A:\n\tB=1;\n\tC=2");
  EXPECT_EQ(List(Compile("10 IF A THEN B=1; C=2 ELSE D=1").code, indent),
            "0010 \tIF A\n\t THEN B=1;\n\t\tC=2\n\t ELSE D=1");
}

TEST(Lister, MarksPartsOfALineForTheTerminal) {
  ListSettings colours;
  colours.colours = " NLRBMIS";
  // The F is written as \x46 because in "\x1BF" it would be read as another hexadecimal digit of
  // the escape. The name, the sign and the number are each enclosed in their own colour and a
  // reset.
  EXPECT_EQ(List(Compile("10 A=5").code, colours),
            "0010 \x1B\x46NA\x1BRM\x1B\x46S=\x1BRM\x1B\x46L5\x1BRM");
}

// Nested functions with several forms must not be parsed again for every form: the number of
// attempts would double with each level.
TEST(Compiler, NestedFunctionsAreReadOnce) {
  int count = 0;
  for (const library::Word& function : library::ReadWords(ProjectFile("library/keywords.tsv"))) {
    if (function.kind != "function") continue;
    const std::string& word = function.text;
    // Each text moves the inner call to another argument position; "A$,1," makes it the third
    // argument. The calls are never closed, so other errors are fine here. With two attempts for
    // each level, 24 levels would need 16,777,216.
    for (const char* before : {"", "1,", "A$,", "A$,A$,", "A$,1,", "1,1,1,1,", "*"}) {
      std::string source = "A=";
      for (int i = 0; i < 24; ++i) source += word + before;
      EXPECT_NE(Compile(source + "1").error, Error::Nesting) << word << before;
      ++count;
    }
  }
  // With seven texts for each function, this takes at least 143 functions, so an empty word list
  // can't pass.
  EXPECT_GT(count, 1000);
}

// Any input from a file or keyboard either compiles or gives an error.
TEST(Compiler, SurvivesRandomInput) {
  // The fixed seed makes a failure appear again in the next run of the same build.
  std::mt19937 random(1);
  std::istringstream examples(ProjectFile("tests/unit/core/forms_examples.txt"));
  std::vector<std::string> sources;
  for (std::string line; std::getline(examples, line);) sources.push_back(line);
  int rounds = IsLongRun() ? 2000000 : 20000;
  for (int i = 0; i < rounds; ++i) {
    std::string text = sources[random() % sources.size()];
    text = text.substr(0, text.find(" => "));
    std::string other = sources[random() % sources.size()];
    // At a random place, the end included, up to 3 characters give way to up to 11 from another
    // example. The size of that example is a divisor, so the examples file must not contain empty
    // lines.
    text.replace(random() % (text.size() + 1), random() % 4, other, random() % other.size(),
                 random() % 12);
    text.insert(0, "10 ");
    std::string code = Compile(text).code;
    std::string listed = List(code);
    // Here texts are compared, not codes: whatever the first listing made of a broken line,
    // listing it again must not change it.
    EXPECT_EQ(List(Compile(listed).code), listed) << text;

    // From here on the code is damaged directly, as no compiler would write it: one byte changes,
    // and one code in four is also cut, possibly to nothing.
    code[random() % code.size()] = static_cast<char>(random());
    if (random() % 4 == 0) code.resize(random() % code.size());
    // The pointers are taken after the cut, so that the end belongs to the shortened code.
    const uint8_t* begin = reinterpret_cast<const uint8_t*>(code.data());
    const uint8_t* end = begin + code.size();
    // Damaged code may be listed or refused with a ValueError. Any other exception ends the test
    // as a failure.
    try {
      List(code);
    } catch (const ValueError&) {
    }
    try {
      // Both functions start behind the line number, so there must be at least one byte after its
      // two.
      if (code.size() > 2) SkipExpression(begin + 2, end);
      if (code.size() > 2) FindErrClause(begin + 2, end);
    } catch (const ValueError&) {
    }
  }
}

}  // namespace
}  // namespace vlt
