// Channels that are implemented by a user's library.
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

// A statement that is retried gets the same records, though the library returns each of them only
// once.
TEST(UserLibrary, GivesTheSameRecordsAgain) {
  BasicProgram program;
  FindVariable(program.in, Kind::Text, "LIBRARY").text = BuiltPath("tests/libuser_library.so");
  ASSERT_EQ(program.Run(R"basic(
OPEN (1)"[dll:"+LIBRARY$+";Numbers]"; DIM V[0]; SETERR AGAIN
BAD=1; A$=FNTWO$+READ_RECORD(1)+STR(V[BAD])
BAD=1; READ (1)N,V[BAD]
BAD=1; SELECT M FROM 1 WHERE V[BAD]+1
EXIT_TO DONE
NEXT RECORD
AGAIN: BAD=0; RETRY
DEF FNTWO$
LOCAL X$,Y$; READ (1)X$; READ (1)Y$
RETURN X$+Y$
END_DEF
DONE: BAD=0
)basic"),
            -1);
  EXPECT_EQ(program.Text("A"), "1230");
  EXPECT_EQ(program.Number("N"), 4);
  EXPECT_EQ(program.Number("M"), 5);
}

}  // namespace
}  // namespace vlt
