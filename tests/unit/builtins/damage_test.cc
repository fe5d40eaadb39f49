// Damaged program and variable files: the interpreter raises errors, but never crashes, while it
// loads them or runs what it could load.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "builtins/functions.h"
#include "builtins/program/program_image.h"
#include "builtins/program/program_text.h"
#include "builtins/program/programs.h"
#include "core/command_mode.h"
#include "core/compiler.h"
#include "core/control.h"
#include "core/lexicon_file.h"
#include "core/ports.h"
#include "long_run.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

// Ends every run soon, doesn't wait, and has no effects outside.
struct ShortRuns : HostPort {
  explicit ShortRuns(Interpreter& i) : in(i) {}
  void BetweenStatements() override {
    // Asks for a stop at the third call. Run() has to set the counter back, or later programs
    // would be stopped at their first statement.
    if (++looks > 2) in.Request(kPendingStop);
  }
  bool WaitFor(const std::function<bool()>&, int, Awaited) override { return false; }
  Interpreter& in;
  int looks = 0;
};

struct Damage : ScratchFolder {  // random programs change the folder, too
  Damage() {
    RegisterFunctions(in);
    RegisterPrograms(in);
    in.host = std::make_unique<ShortRuns>(in);
    in.debugging = std::make_shared<Debugging>();
    in.memory.limit = 1 << 20;  // otherwise a single SORT( could take minutes
    // The aliasing constructor with an empty owner makes a pointer that never deletes the lexicon,
    // which belongs to ShippedLexicon().
    in.lexicon = std::shared_ptr<Lexicon>(std::shared_ptr<Lexicon>(),
                                          const_cast<Lexicon*>(&ShippedLexicon()));
    // Foreign code may crash with wrong arguments.
    for (Token function : {Token::FnLibrary, Token::FnLibraryCall, Token::FnMem})
      in.handlers.Set(
          function, [](Interpreter&, Cursor&) -> Value { return 0; }, Kind::Number);
    for (Token statement : {Token::Save, Token::Program})
      in.handlers.Set(statement, [](Interpreter&, Cursor&) {});
    in.handlers.Set(Token::Save, Token::Data, [](Interpreter&, Cursor&) {});
    // Evaluates the operands without printing them, so that damaged expressions still run. The
    // loop relies on Any() to advance or throw.
    in.handlers.Set(Token::Print, [](Interpreter&, Cursor& c) {
      while (!c.AtEnd()) {
        c.Any();
        c.Accept(Token::Comma);
      }
    });
  }

  // One interpreter serves all rounds of a test, so whatever could end or influence the next run
  // is reset first: a stop still pending from the last round, programs not yet left, and
  // variables. The error handler is set after the program is replaced.
  void Run(std::shared_ptr<Program> program) {
    static_cast<ShortRuns&>(*in.host).looks = 0;
    in.pending = 0;
    in.objects->LeaveAllPrograms();
    auto loaded = std::make_shared<LoadedProgram>();
    loaded->program = std::move(program);
    ReplaceProgram(in, std::move(loaded));
    ClearVariables(in);
    in.level->errors.handler = {0, Token::WordProceed};  // to run as much as possible
    try {
      RunStatements(in, FirstStep(in, in.level->program->LineAt(0)));
    } catch (const ValueError&) {  // the first line itself is invalid
    }
  }

  // Returns a copy with one to three changes of four equally likely kinds. Now and then the copy
  // is also cut short, possibly to nothing.
  std::string Damaged(const std::string& whole) {
    std::string file = whole;
    // Picks a position after the header, so that most damage reaches the contents. The file must
    // be longer than the header, or the modulo would be by zero.
    auto place = [&] { return kNativeHeader + random() % (file.size() - kNativeHeader); };
    for (int changes = 1 + random() % 3; changes > 0; --changes) {
      switch (random() % 4) {
        case 0:
          file[place()] = static_cast<char>(random());
          break;
        case 1:  // another token
          // Gives the codes 149 to 228 or 35 to 64.
          file[place()] =
              static_cast<char>(random() % 2 ? 149 + random() % 80 : 35 + random() % 30);
          break;
        case 2: {  // bytes from another position
          size_t from = place(), to = place(), length = 1 + random() % 8;
          // Stops at the end of the file for both positions. If the ranges overlap, bytes already
          // copied may be copied again.
          for (size_t i = 0; i < length && from + i < file.size() && to + i < file.size(); ++i)
            file[to + i] = file[from + i];
          break;
        }
        default:
          // Flips a single bit anywhere; of the four kinds, only this one can reach the header.
          file[random() % file.size()] ^= 1 << random() % 8;
      }
    }
    if (random() % 20 == 0) file.resize(random() % file.size());
    return file;
  }

  static int Rounds(int few, int many) { return IsLongRun() ? many : few; }

  Interpreter in;
  // The fixed seed gives the same damage in each run, so a failure can be repeated.
  std::mt19937 random{1};
};

TEST_F(Damage, InPrograms) {
  std::vector<std::string> files;
  for (const auto& entry :
       std::filesystem::recursive_directory_iterator(ProjectPath("tests/programs"))) {
    if (entry.path().extension() != ".bas") continue;
    const std::string text = FileBytes(entry.path().string());
    Program program;
    ReadProgramText(in, text, program);
    files.push_back(MakeProgramFile(program, {"me", 1, 2}));
  }
  // Without any file, the choice below would be a modulo by zero.
  ASSERT_FALSE(files.empty());
  std::ranges::sort(files);  // the same order on every machine
  for (int i = Rounds(3000, 1000000); i > 0; --i) {
    auto program = std::make_shared<Program>();
    try {
      // Many files are refused here already, and that is a valid outcome; only those that load are
      // run.
      ReadProgramFile(Damaged(files[random() % files.size()]), *program);
    } catch (const ValueError&) {
      continue;
    }
    Run(program);
  }
}

TEST_F(Damage, InVariableFiles) {
  std::string file = "[Vltvdf]";
  file.resize(kNativeHeader);
  // The length is given because the literal contains zero bytes. The same 28 goes into two bytes
  // of the header.
  file += std::string("\1\1A\1\0\0\0\0\0\x7D\2\1B\0\2XY\1\2C%\0\0\0\0\0\0\7", 28);
  file[9] = file[99] = 28;
  auto program = std::make_shared<Program>();
  for (const char* line : {"10 LOAD DATA \"damaged\"", "20 A$=B$+STR(A)+STR(C%)"})
    program->Store(CompileLine(in.lexicon.get(), {}, line).code);
  for (int i = Rounds(500, 100000); i > 0; --i) {
    // The last round, when i is 1, writes the file undamaged, so the check after the loop shows
    // that loading still works after all the failures. The temporary stream closes at the end of
    // this statement, before Run() needs the file.
    std::ofstream("damaged", std::ios::binary) << (i == 1 ? file : Damaged(file));
    Run(program);
  }
  EXPECT_EQ(FindVariable(in, Kind::Text, "A").text, "XY12.57");
}

}  // namespace
}  // namespace vlt
