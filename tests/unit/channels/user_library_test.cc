// Channels that a library of the user serves.
#include "channels/program.h"

namespace vlt {
namespace {

constexpr char kUse[] = R"basic(
OPEN (1)"[dll:"+LIBRARY$+"]text"
OPEN (3)"[dll:"+LIBRARY$+";Entry]"
READ RECORD (1,IND=5)A$; READ RECORD (3)B$; READ RECORD (1,KNO=1,RNO=3)C$
READ (1,IND=9,END=ENDED)D$
ENDED: WRITE (1,KEY="A",DOM=TWICE)"x"
TWICE: N=ERR
READ (1,IND=8,ERR=TOOLONG)D$
TOOLONG: M=ERR
)basic";

TEST(UserLibrary, IsAskedForEveryOperation) {
  BasicProgram program;
  FindVariable(program.in, Kind::Text, "LIBRARY").text = BuiltPath("tests/libuser_library.so");
  ASSERT_EQ(program.Run(kUse), -1);
  EXPECT_EQ(program.Text("A"), "77 2 5 -1 1");
  EXPECT_EQ(program.Text("B"), "77 0 0 -1 1");  // loaded once for all channels
  EXPECT_EQ(program.Text("C"), "77 3 3 1 1");
  EXPECT_EQ(program.Number("N"), 11);
  EXPECT_EQ(program.Number("M"), 46);
}

}  // namespace
}  // namespace vlt
