/*
 * Checks the text that is traced while programs work with files. Each case runs a single line in a
 * new interpreter, whose host collects the traced lines, and the options select opens, failed
 * opens or record access. The current folder is then cut from the result, so that the expected
 * texts hold bare names.
 */
#include "channels/trace.h"

#include "channels/program.h"
#include "platform/path.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

struct Listener : BriefHost {
  void Trace(std::string_view text) override { lines.append(text).push_back('\n'); }
  std::string lines;
};

struct Tracing : ScratchFolder {
  // Returns the trace of a program with a single line, without folder names.
  std::string Lines(int options, const std::string& text) {
    BasicProgram program;
    // Takes the place of the host that BasicProgram made; the cast below depends on it.
    program.in.host = std::make_unique<Listener>();
    SetTraceOptions(program.in, options);
    EXPECT_EQ(program.Run(text), -1);
    std::string lines = static_cast<Listener&>(*program.in.host).lines;
    const std::string folder = CurrentFolder() + "/";
    for (size_t at; (at = lines.find(folder)) != lines.npos;) lines.erase(at, folder.size());
    return lines;
  }
};

// Run gives the only line the number 10, and the program has no name.
constexpr char kPlace[] = "   [Pgm=<N/A> Stno=00010]\n";

TEST_F(Tracing, TellsWhatIsDoneOnFiles) {
  // The prefix is tried first, which gives the failed attempt, and then the plain name.
  EXPECT_EQ(Lines(kTraceOpens | kTraceFailedOpens,
                  "SERIAL \"T\"; PREFIX \"none/\"; OPEN (1)\"T\"; READ (1,END=*NEXT)A$"),
            std::string("Tried to open none/T and failed") + kPlace + "Open file:T" + kPlace);
  EXPECT_EQ(Lines(kTraceFailedOpens, "OPEN (1,ERR=*NEXT)\"a;PWD=secret;b\""),
            std::string("Tried to open a;PWD=***;b and failed") + kPlace);
  // The key has 43 bytes: a, two control bytes and 40 times b. The trace shows the first 40, with
  // 0x95 and 0x81 for the control bytes, and 0x85 where the rest is cut off.
  EXPECT_EQ(Lines(kTraceRecords,
                  "OPEN (1)\"*MEMORY*\"; WRITE (1,KEY=\"a\"+$8A07$+PAD(\"\",40,\"b\"))1; "
                  "READ (1,IND=0)A$; A$=READ_RECORD(1,KEY=KEC(1))"),
            "Write issued to *memory* (1) KEY=\"a\x95\x81" + std::string(37, 'b') + "\x85\"" +
                kPlace + "Read issued to *memory* (1) IND=0" + kPlace +
                "Internal IO issued to *memory* (1) KEY=\"a\x95\x81" + std::string(37, 'b') +
                "\x85\"" + kPlace);
}

}  // namespace
}  // namespace vlt
