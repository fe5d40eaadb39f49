// Channel statements by their token code, where no program can look: the bytes that reach a file.
#include <gtest/gtest.h>

#include "channels/channels.h"
#include "core/control.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

// Takes int values, so that bytes above 127 can be listed without a cast each.
std::string Code(std::initializer_list<int> bytes) {
  std::string code;
  for (int b : bytes) code += static_cast<char>(b);
  return code;
}
// A string constant: token 5, a length of two bytes, then the text. The high byte is fixed at 0,
// so the text may have at most 255 characters. "AB" gives 05 00 02 41 42.
std::string Text(std::string_view text) {
  return Code({5, 0, static_cast<int>(text.size())}) + std::string(text);
}
// A whole number from 0 to 65535 after token 11, high byte first: 5 gives 0B 00 05.
std::string Whole(int n) {
  return Code({11, n >> 8, n & 255});
}
const std::string kChannel1 = Code({36, 11, 0, 1, 38});

struct ChannelStatements : ScratchFolder {
  ChannelStatements() {
    RegisterChannels(in);
    // Only the channel statements are registered in this interpreter, so the end of a program
    // needs a handler of its own here.
    in.handlers.Set(Token::End, [](Interpreter& i, Cursor&) { EndRun(i); });
  }

  // Runs statements one after the other; the error that one ends with, or -1.
  int Run(std::initializer_list<std::string> statements) {
    int number = 0;
    std::vector<std::string> lines;
    for (const std::string& statement : statements) {
      number += 10;
      // Adds what the compiler would supply: the line number in front, counted in tens, and the
      // closing 0xFF.
      lines.push_back(Code({number >> 8, number & 255}) + statement + '\xFF');
    }
    in.level->program->Replace(lines);
    auto error = RunNested(in, FirstStep(in, in.level->program->LineAt(0)));
    return error ? static_cast<int>(*error) : -1;
  }
  std::string TextOf(const char* name) { return FindVariable(in, Kind::Text, name).text; }

  Interpreter in;
};

TEST_F(ChannelStatements, WriteAndReadTextFiles) {
  WriteWholeFile("T1", "");
  EXPECT_EQ(Run({Code({196, 191}) + kChannel1 + Text("T1"),
                 Code({232}) + kChannel1 + Text("AB") + '%' + Code({3, 1, 0, 0, 0, 0, 0, 125}),
                 Code({199}) + kChannel1 + Text("A") + '%' + Whole(5),
                 Code({199}) + kChannel1 + Text("ABCDE") + '%' + Code({122}) + Whole(1) +
                     Code({38, 37}) + Text("X"),
                 Code({154}) + kChannel1}),
            -1);
  // Statement 232 ends each value with 0x8A and then the line, while 199 writes its values without
  // separators, the number with a blank before it. In the last line X has replaced the B, as the
  // position is applied before the bytes reach the file.
  EXPECT_EQ(ReadWholeFile("T1"),
            "AB\x8A"
            "12.5\x8A\r\nA 5\r\nAXCDE\r\n");
}

}  // namespace
}  // namespace vlt
