// Runs random lines from the grammar. Functions among their operands change everything that a
// statement may be using: variables, arrays, layouts, objects and channels. None may end the
// process or access freed memory. The results depend on chance, so only ./test sanitize and ./test
// long run this test.
#include <sys/wait.h>

#include <fstream>

#include "channels/program.h"
#include "core/code.h"
#include "core/moved_values.h"
#include "core/random_lines.h"
#include "keyed/channel/keyed.h"
#include "long_run.h"

namespace vlt {
namespace {

constexpr char kBefore[] = R"basic(
SETERR *PROCEED
PRECISION 4
DIM A$(20),B[1:3,0:2],B$[1:3](5),CUST$:"X:C(3),A:N(4),Y:C(*)"
A=1; N%=2; CUST.NO=3
H=NEW("Thing",A$)
KEYED "keyed",4,0,50; OPEN (1)"keyed"
WRITE (1,KEY="A")"one",2
OPEN (2)"*MEMORY*"
WRITE (2,KEY="B")A$,A
FOR I=1 TO 2
)basic";

constexpr char kBehind[] = R"basic(
NEXT I
END
LOOP: RETURN
MAKE: ENTER X$
RETURN
DEF CLASS "Thing" CREATE MAKE
PROPERTY A,A$,B
PROPERTY N%=FNEMPTY
METHOD TEXT$(A$)=A$+FNSHORT$
END_DEF
DEF FNEMPTY
PERFORM "clears"
RETURN 1
END_DEF
DEF FNDIM
DIM A,A$,B[1],B$[1],CUST$,CUST$:"Z:C(9)"
RETURN 2
END_DEF
DEF FNREDIM(A)
REDIM B[1:2],B$[1:9]
RETURN A
END_DEF
DEF FNSHORT$
LOCAL A$
A$="",CUST$="",B$[1]="",X$=""
RETURN "B"
END_DEF
DEF FNCLOSE$(A$)
CLOSE (1),(2)
RETURN A$
END_DEF
DEF FNDROP
DROP OBJECT H
RETURN 1
END_DEF
)basic";

// Skips all waits.
class NoWait : public WaitPoint {
 public:
  int64_t Now() const override { return Ticks() + skipped_; }

 protected:
  void Sleep(std::span<Watched> watched, int milliseconds) override {
    WaitPoint::Sleep(watched, 0);
    skipped_ += std::max(milliseconds, 1);
  }

 private:
  int64_t skipped_ = 0;
};

// Stops endless runs.
struct HurryingHost : HostPort {
  explicit HurryingHost(Interpreter& i) : in(i) {}
  void BetweenStatements() override {
    if (++looks > 1) in.Request(kPendingStop);
  }
  WaitPoint& waitPoint() override { return wait; }
  Interpreter& in;
  NoWait wait;
  int looks = 0;
};

void RunOnce(const std::string& line) {
  BasicProgram program;
  program.in.host = std::make_unique<HurryingHost>(program.in);
  RegisterKeyed(program.in);
  // These statements affect files outside the test's folder, or memory by its address.
  for (Token token : {Token::Shell, Token::Erase, Token::Rename, Token::Directory, Token::Chdir})
    program.in.handlers.Set(token, StatementHandler{});
  for (Token token : {Token::FnMem, Token::FnLibraryCall})
    program.in.handlers.Set(
        token, [](Interpreter&, Cursor&) { return Value(0); }, Kind::Number);
  std::ofstream("clears") << "CLEAR\n";
  program.Run(kBefore + line + kBehind);
}

TEST(RandomStatements, ChangeWhatTheyWorkOn) {
  const int rounds = IsLongRun() ? 300 : kMovesValues ? 2 : 0;
  if (rounds == 0) GTEST_SKIP();
  LineWriter writer({"FNEMPTY", "FNDIM", "FNREDIM(1)", "FNDROP", "H'A", "H'N%", "I"},
                    {"FNSHORT$", "FNCLOSE$(A$)", "H'TEXT$(A$)", "CUST$", "CUST.X$"});
  for (size_t form = 0; form < writer.Forms(); ++form) {
    // Each form runs in a process of its own, so that a crash doesn't stop the others.
    std::vector<std::string> lines;
    for (int round = 0; round < rounds; ++round) {
      std::string line = writer.Line(form);
      if (!CompileLine(&ShippedLexicon(), {}, line).error) lines.push_back(std::move(line));
    }
    const pid_t child = fork();
    if (child == 0) {
      for (const std::string& line : lines) {
        std::ofstream("running") << line;
        alarm(60);
        RunOnce(line);
      }
      _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0) << FileBytes("running");
  }
}

}  // namespace
}  // namespace vlt
