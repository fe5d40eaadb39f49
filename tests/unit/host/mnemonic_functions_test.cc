// The bytes that the mnemonic functions return are a contract: programs store them, and terminals,
// printers and documents read them.
#include <gtest/gtest.h>

#include <sstream>

#include "builtins/functions.h"
#include "builtins/program/programs.h"
#include "channels/channels.h"
#include "core/parameter_names.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "platform/wait.h"

namespace vlt {
namespace {

// Reading stops at the first thing that isn't a number, so the decimals are parted by blanks
// alone: "72 105" gives the two bytes of Hi. A value up to 255 keeps its bits in the cast.
std::string Bytes(const std::string& decimals) {
  std::istringstream numbers(decimals);
  std::string bytes;
  for (int n; numbers >> n;) bytes += static_cast<char>(n);
  return bytes;
}

// The reverse of Bytes. The cast to uint8_t comes first because char may be signed, and byte 255
// would then show as -1.
std::string Decimals(std::string_view bytes) {
  std::string decimals;
  for (char c : bytes)
    decimals += (decimals.empty() ? "" : " ") + std::to_string(static_cast<uint8_t>(c));
  return decimals;
}

// Runs token code in an interpreter that has a hidden terminal, so no compiler and no screen take
// part. Members are destroyed in reverse order: the interpreter, which holds the channel, before
// the terminal that the channel refers to, and that before the wait point it was opened with. Keep
// this order of declaration.
class MnemonicFunctions : public testing::Test {
 protected:
  MnemonicFunctions() {
    RegisterFunctions(in);
    RegisterPrograms(in);
    RegisterChannels(in);
    SetTerminal(in, std::make_unique<TerminalChannel>(in, *terminal));
    RegisterTerminal(in.handlers);
  }

  // Returns the value of an expression in token code: a number, the bytes of a string, or "error
  // N".
  std::string Give(const std::string& code) {
    // Supplies what surrounds an expression in a line, two zero bytes in front and 255 at the end,
    // so that the tables hold nothing but its tokens.
    Line line(std::string(2, 0) + Bytes(code) + "\xFF", in.level->program.get());
    std::string result;
    std::optional<Error> failed = CatchError(in, [&] {
      Cursor c(in, line, line.FirstToken());
      Value value = c.Any();
      // The result doesn't tell the types apart: the number 53 and a string of the one byte 53
      // both come back as 53.
      result = value.IsText() ? Decimals(value.text) : std::string(NumberText(in, value.number));
    });
    return failed ? "error " + std::to_string(static_cast<int>(*failed)) : result;
  }

  WaitPoint wait;
  std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  Interpreter in;
};

// In the code, 11 leads a number of two bytes, 5 a string behind a length of two bytes, 37 is a
// comma and 38 the closing parenthesis. Most results are 27 109 110, the function's number, a
// count of the bytes that follow, and the operands. For 'WINDOW' the count 12 covers 0 1 0 2 10 5
// 0, the string 2 72 105 and 255 255 for two texts left out. Sizes with fractions travel in
// hundredths: 1.5 gives 0 150, and 12.5 gives 4 226, which is 4*256+226=1250.
TEST_F(MnemonicFunctions, GiveTheirBytes) {
  const struct {
    // The source isn't compiled here; it names the case when the comparison fails. The code is
    // what runs.
    const char *source, *code, *bytes;
  } kCases[] = {
      {R"(@(5))", "122 11 0 5 38", "27 64 49 5"},
      {R"(@(5,10))", "122 11 0 5 37 11 0 10 38", "27 64 50 5 10"},
      {R"('WINDOW'(1,2,10,5,"Hi"))",
       "72 88 11 0 1 37 11 0 2 37 11 0 10 37 11 0 5 37 5 0 2 72 105 38",
       "27 109 110 1 12 0 1 0 2 10 5 0 2 72 105 255 255"},
      {R"('DIALOGUE'(1,2,10,5,3,"Hi",OPT="Z"))",
       "72 89 11 0 1 37 11 0 2 37 11 0 10 37 11 0 5 37 11 0 3 37 5 0 2 72 105 146 5 0 1 90 38",
       "27 109 110 2 13 0 1 0 2 10 5 3 2 72 105 255 1 90"},
      {R"('DROP'(3))", "72 90 11 0 3 38", "27 109 110 3 1 3"},
      {R"('GOTO'(3))", "72 91 11 0 3 38", "27 109 110 4 1 3"},
      {R"('WOPEN'(1,2,10,5))", "72 92 11 0 1 37 11 0 2 37 11 0 10 37 11 0 5 38",
       "27 109 110 1 10 0 1 0 2 10 5 0 255 255 255"},
      {R"('CHILD'(1,2,10,5,"Hi"))",
       "72 93 11 0 1 37 11 0 2 37 11 0 10 37 11 0 5 37 5 0 2 72 105 38",
       "27 109 110 27 12 0 1 0 2 10 5 0 2 72 105 255 255"},
      {R"('WDROP'(-1))", "72 94 46 11 0 1 38", "27 109 110 3 1 255"},
      {R"('WGOTO'(3))", "72 95 11 0 3 38", "27 109 110 4 1 3"},
      {R"('POINT'(100,-1))", "72 98 11 0 100 37 46 11 0 1 38", "27 109 110 5 4 0 100 255 255"},
      {R"('SCROLL'(0,0,80,20))", "72 99 11 0 0 37 11 0 0 37 11 0 80 37 11 0 20 38",
       "27 109 110 6 4 0 0 80 20"},
      {R"('SCROLL'("OFF"))", "72 99 5 0 3 79 70 70 38", "27 83 68"},
      {R"('CURSOR'(2))", "72 111 11 0 2 38", "27 109 110 23 1 2"},
      {R"('CURSOR'("OFF"))", "72 111 5 0 3 79 70 70 38", "27 67 48"},
      {R"('COLOUR'(2))", "72 117 11 0 2 38", "27 109 110 7 1 2"},
      {R"('WRAP'("OFF"))", "72 122 5 0 3 79 70 70 38", "27 69 87"},
      {R"('PICTURE'(0,0,160,100,"a.png"))",
       "254 73 11 0 0 37 11 0 0 37 11 0 160 37 11 0 100 37 5 0 5 97 46 112 110 103 38",
       "27 109 110 8 14 0 0 0 0 0 160 0 100 5 97 46 112 110 103"},
      {R"('LINE'(0,0,160,100))", "254 74 11 0 0 37 11 0 0 37 11 0 160 37 11 0 100 38",
       "27 109 110 9 8 0 0 0 0 0 160 0 100"},
      {R"('RECTANGLE'(0,0,160,100))", "254 75 11 0 0 37 11 0 0 37 11 0 160 37 11 0 100 38",
       "27 109 110 10 8 0 0 0 0 0 160 0 100"},
      {R"('POLYGON'(0,0,160,0,80,100))",
       "254 76 11 0 0 37 11 0 0 37 11 0 160 37 11 0 0 37 11 0 80 37 11 0 100 38",
       "27 109 110 11 12 0 0 0 0 0 160 0 0 0 80 0 100"},
      {R"('PIE'(100,100,50,1,0,90))",
       "254 77 11 0 100 37 11 0 100 37 11 0 50 37 11 0 1 37 11 0 0 37 11 0 90 38",
       "27 109 110 12 12 0 100 0 100 0 50 0 100 0 0 0 90"},
      {R"('CIRCLE'(100,100,50))", "254 78 11 0 100 37 11 0 100 37 11 0 50 38",
       "27 109 110 13 6 0 100 0 100 0 50"},
      {R"('ARC'(100,100,50,1,0,90))",
       "254 79 11 0 100 37 11 0 100 37 11 0 50 37 11 0 1 37 11 0 0 37 11 0 90 38",
       "27 109 110 14 12 0 100 0 100 0 50 0 100 0 0 0 90"},
      {R"('FLOOD'(10,10))", "254 80 11 0 10 37 11 0 10 38", "27 109 110 15 4 0 10 0 10"},
      {R"('PEN'(1,2,"RED"))", "254 81 11 0 1 37 11 0 2 37 5 0 3 82 69 68 38",
       "27 109 110 39 8 0 1 0 2 3 82 69 68"},
      {R"('BRUSH'(1,4))", "254 82 11 0 1 37 11 0 4 38", "27 109 110 17 4 0 1 0 4"},
      {R"('FONT'("Arial",1.5,"B"))",
       "254 83 5 0 5 65 114 105 97 108 37 3 1 0 0 0 0 0 15 37 5 0 1 66 38",
       "27 109 110 18 10 5 65 114 105 97 108 0 150 1 66"},
      {R"('TEXT'(10,20,"Hi"))", "254 84 11 0 10 37 11 0 20 37 5 0 2 72 105 38",
       "27 109 110 26 11 0 10 0 20 0 0 0 0 2 72 105"},
      {R"('TEXT'(0,0,160,32,"Hi","C"))",
       "254 84 11 0 0 37 11 0 0 37 11 0 160 37 11 0 32 37 5 0 2 72 105 37 5 0 1 67 38",
       "27 109 110 26 13 0 0 0 0 0 160 0 32 2 72 105 1 67"},
      {R"('PANEL'(1,2,10,5,"Hi"))",
       "254 87 11 0 1 37 11 0 2 37 11 0 10 37 11 0 5 37 5 0 2 72 105 38",
       "27 109 110 20 12 0 1 0 2 10 5 0 2 72 105 255 255"},
      {R"('MN21'("X"))", "254 89 5 0 1 88 38", "27 109 110 21 2 1 88"},
      {R"('MN22'(1))", "254 90 11 0 1 38", "27 109 110 22 2 0 1"},
      {R"('MN24'(1))", "254 91 11 0 1 38", "27 109 110 24 2 0 1"},
      {R"('MN24'(DEF 1))", "254 91 156 11 0 1 38", "27 109 110 29 2 0 1"},
      {R"('GROUP'("G"))", "254 92 5 0 1 71 38", "27 109 110 25 3 156 1 71"},
      {R"('GROUP'(DISABLE "G"))", "254 92 149 169 5 0 1 71 38", "27 109 110 25 3 169 1 71"},
      {R"('FRAME'(0,0,160,100,0,"Hi"))",
       "254 99 11 0 0 37 11 0 0 37 11 0 160 37 11 0 100 37 11 0 0 37 5 0 2 72 105 38",
       "27 109 110 28 13 0 0 0 0 0 160 0 100 0 0 2 72 105"},
      {R"('MN30'(1,2))", "254 107 11 0 1 37 11 0 2 38", "27 109 110 30 4 0 1 0 2"},
      {R"('LPI'(6))", "254 108 11 0 6 38", "27 109 110 32 2 2 88"},
      {R"('CPI'(12.5))", "254 109 3 1 0 0 0 0 0 125 38", "27 109 110 33 2 4 226"},
      {R"('MN34'(1,2))", "254 110 11 0 1 37 11 0 2 38", "27 109 110 34 4 0 1 0 2"},
      {R"('MN35'(1,2))", "254 111 11 0 1 37 11 0 2 38", "27 109 110 35 4 0 1 0 2"},
      {R"('MN37'(1,2))", "254 112 11 0 1 37 11 0 2 38", "27 109 110 37 4 0 1 0 2"},
      {R"('OPTION'("FONT","Arial"))", "254 118 5 0 4 70 79 78 84 37 5 0 5 65 114 105 97 108 38",
       "27 109 110 40 11 4 70 79 78 84 5 65 114 105 97 108"},
      {R"('MN42'(1))", "254 119 11 0 1 38", "27 109 110 42 2 0 1"},
      {R"('MN43'("RED"))", "254 120 5 0 3 82 69 68 38", "27 109 110 43 4 3 82 69 68"},
      {R"('MN44'(4))", "254 121 11 0 4 38", "27 109 110 44 2 0 4"},
  };
  for (auto& c : kCases) EXPECT_EQ(Give(c.code), c.bytes) << c.source;
}

// The count of operand bytes is a single byte in the common format, so 255 is the limit. The long
// 'TEXT' switches format: 0 0 1 56 counts 312 bytes, which are 8 for the coordinates, 4 for the
// length 0 0 1 44 and 300 letters.
TEST_F(MnemonicFunctions, RefuseWhatTheFormCannotHold) {
  // Makes the token code of a string of that many letters A; 300 becomes 5 1 44, as 1*256+44, and
  // then the letters.
  auto text = [](int length) {
    std::string code = " 5 " + std::to_string(length / 256) + " " + std::to_string(length % 256);
    for (int i = 0; i < length; ++i) code += " 65";
    return code;
  };
  // A long string uses the format with a length of four bytes.
  EXPECT_TRUE(Give("254 84 11 0 1 37 11 0 2 37" + text(300) + " 38")
                  .starts_with("27 109 120 41 0 0 1 56 0 1 0 2 0 0 0 0 0 0 1 44 65"));
  EXPECT_EQ(Give("254 73 11 0 1 37" + text(300) + " 38"), "error 46");
  // The operands would take 1 byte for 156, 1 for the length and 254 for the letters, 256 in all
  // and one too many.
  EXPECT_EQ(Give("254 92" + text(254) + " 38"), "error 46");
  EXPECT_EQ(Give("72 88 11 0 1 37 11 0 1 37 11 0 9 37 11 0 9 37" + text(250) + " 38"), "error 46");
  EXPECT_EQ(Give("72 117" + text(4) + " 38"), "error 46");
  EXPECT_EQ(Give("254 90 11 0 4 38"), "error 41");
  EXPECT_EQ(Give("72 91 46 11 0 1 38"), "error 57");
  EXPECT_EQ(Give("72 99 5 0 3 79 78 69 38"), "error 29");
  // With the parameter set, the same code returns its operand unchanged instead of error 29. The
  // parameter stays set for the lines below; the next test starts with a new fixture.
  in.parameters[param::kIgnoreMnemonicErrors] = 1;
  EXPECT_EQ(Give("72 99 5 0 3 79 78 69 38"), "79 78 69");
  // An operand of 0 is then sent as 1.
  in.parameters[param::kCountFromZero] = 1;
  EXPECT_EQ(Give("72 90 11 0 0 38"), "27 109 110 3 1 1");
}

TEST_F(MnemonicFunctions, AskTheTerminal) {
  EXPECT_EQ(Give("254 85 3 1 0 0 0 0 0 25 38"), "40");  // @X(2.5)
  EXPECT_EQ(Give("254 86 11 0 2 38"), "53");            // @Y(2)
  EXPECT_EQ(Give("254 85 11 0 2 37 11 0 5 38"), "error 14");
  EXPECT_EQ(Give("72 96 11 0 0 38"), "250");            // FREE_WINDOW(0)
  EXPECT_EQ(Give("72 97 11 0 0 37 5 0 1 13 38"), "0");  // KEY_CODE(0,"<Enter>")
  // KEY_CODE returns a number: the minus sign can't come from Decimals, which shows bytes without
  // a sign.
  EXPECT_EQ(Give("72 97 11 0 0 37 5 0 1 65 38"), "-1099");
  EXPECT_EQ(Give("72 97 204 11 0 0 37 11 0 2 38"), "3 0 0 113");  // the keys with code 2: F2
  EXPECT_EQ(Give("72 118 8 87 84 38"), "2");                      // PARAMETER('WT')
  EXPECT_EQ(Give("254 102 5 0 5 65 65 65 65 65 38"), "5");
}

}  // namespace
}  // namespace vlt
