// Several processes use the same files.
#include <unistd.h>

#include "channels/program.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

struct SharedFiles : ScratchFolder {
  BasicProgram ours;
};

constexpr char kNewFiles[] = R"basic(
INDEXED "ORDERS",0,40; SERIAL "LOG"
OPEN (1)"ORDERS"; WRITE (1)0; CLOSE (1)
)basic";

// The trigger program marks every order, and refuses orders without a name.
constexpr char kTrigger[] = R"basic(PRE_WRITE:
ENTER T.BY,T.KEY$,T.INDEX,T.RECORD$
IF T.BY<>2 THEN EXIT
IF T.RECORD$(1,1)<>"P" THEN EXIT 50
RETURN T.RECORD$+"ok"+$8A$
)basic";

// Takes the next number from record 0, and writes a record with that number and a line to a text
// file.
constexpr char kOrderEntry[] = R"basic(
OPEN (1)"ORDERS"; SET_CHANNEL (1)PROGRAM "CHECKS"
OPEN (3)"*MEMORY*"
FOR I=1 TO 300
EXTRACT (1,IND=0,RETRY=2000)LAST
LAST=LAST+1; WRITE (1)LAST
WRITE (1,IND=LAST)WHO$,LAST,I
WRITE (3,KEY=STR(LAST))I
OPEN LOCK (2,RETRY=2000)"LOG"
PRINT (2)WHO$,LAST; CLOSE (2)
NEXT I
WRITE (1,IND=1,ERR=REFUSED)"nobody"
REFUSED: IF ERR<>50 THEN A=1/0
READ (3,IND=299)I; CLOSE (1),(3)
)basic";

constexpr char kCheck[] = R"basic(
OPEN (1)"ORDERS"; READ (1)LAST
FOR I=1 TO LAST
READ (1)WHO$,N,TURN,MARK$; IF N<>I OR TURN<1 OR MARK$<>"ok" THEN BAD=BAD+1
NEXT I
OPEN (2)"LOG"
LOOP: READ (2,END=DONE)A$; LINES=LINES+1
IF A$(1,1)<>"P" THEN BAD=BAD+1
GOTO LOOP
DONE: CLOSE (1),(2)
)basic";

TEST_F(SharedFiles, LoseNothingBetweenProcesses) {
  constexpr int kProcesses = 4;
  WriteWholeFile("CHECKS", kTrigger);
  ASSERT_EQ(ours.Run(kNewFiles), -1);
  pid_t children[kProcesses];
  for (int p = 0; p < kProcesses; ++p) {
    children[p] = fork();
    if (children[p] != 0) continue;
    BasicProgram theirs;
    _exit(theirs.Run("WHO$=\"P" + std::to_string(p) + "\"" + kOrderEntry) == -1 ? 0 : 1);
  }
  for (pid_t child : children) {
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(ours.Run(kCheck), -1);
  EXPECT_EQ(ours.Number("LAST"), kProcesses * 300);
  EXPECT_EQ(ours.Number("LINES"), kProcesses * 300);
  EXPECT_EQ(ours.Number("BAD"), 0);
}

// Channels from 64 on stay open when the program ends.
constexpr char kHold[] = R"basic(
SERIAL "T"; OPEN LOCK (1)"T"; PRINT (1)"one"; PRINT (1)"two"; CLOSE (1)
INDEXED "I",0,20; OPEN (71)"I"; WRITE (71)"first"; WRITE (71)"second"
OPEN (70)"T"; READ (70)A$
EXTRACT (71,IND=0)A$
)basic";

TEST_F(SharedFiles, AreRefusedWhileSomebodyElseHasThem) {
  // Returns the error that the program raises in another process, or 255 for none.
  auto theirs = [](const char* text) {
    return InOtherProcess([&] { return BasicProgram().Run(text); });
  };
  ASSERT_EQ(ours.Run(kHold), -1);
  EXPECT_EQ(theirs("OPEN (1)\"T\"; LOCK (1,RETRY=0)"), 0);
  EXPECT_EQ(theirs("OPEN LOCK (1,RETRY=0)\"T\""), 0);
  EXPECT_EQ(theirs("OPEN (1)\"T\"; READ (1)A$"), 255);
  EXPECT_EQ(theirs("ERASE \"T\""), 0);
  EXPECT_EQ(theirs("OPEN (1)\"I\"; READ (1,RETRY=0)A$"), 0);
  EXPECT_EQ(theirs("OPEN (1)\"I\"; EXTRACT (1,IND=0,RETRY=0)A$"), 0);
  EXPECT_EQ(theirs("OPEN (1)\"I\"; READ (1,IND=1)A$"), 255);

  ASSERT_EQ(ours.Run("WRITE (71)\"new\"; READ (70)B$; CLOSE (70)"), -1);
  EXPECT_EQ(ours.Text("B"), "two");
  EXPECT_EQ(theirs("OPEN (1)\"I\"; EXTRACT (1)A$; IF A$=\"new\" THEN A=1/0"), 40);
  EXPECT_EQ(theirs("OPEN (1)\"T\"; LOCK (1)"), 255);
}

}  // namespace
}  // namespace vlt
