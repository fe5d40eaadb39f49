// Random actions of a user while a program is stopped: lines are typed, deleted, merged and
// renumbered, commands fail, the program continues freely or in steps, ends or starts again.
// Whether it has stopped in its own code, in a function or in a called program, it must continue
// where this model says, with the lines that exist by then.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "long_run.h"

namespace vlt {
namespace {

using Lines = std::map<int, std::string>;  // by number

const Lines kMain = {
    {10, "PRINT \"begin\""}, {20, "ESCAPE"},   {30, "A=FNA(0)"},      {40, "CALL \"sub\""},
    {50, "PRINT \"on\""},    {60, "A=FNA(0)"}, {900, "END"},          {1000, "DEF FNA(Q)"},
    {1010, "PRINT \"f\""},   {1020, "ESCAPE"}, {1030, "PRINT \"g\""}, {1100, "RETURN 0"},
    {1110, "END_DEF"}};
const Lines kSub = {{10, "PRINT \"sub\""}, {20, "ESCAPE"}, {30, "PRINT \"back\""}};
const Lines kPart = {{20, "PRINT \"merged\""}, {45, "PRINT \"more\""}};

std::string Listed(int number, const std::string& text) {
  char digits[12];
  std::snprintf(digits, sizeof digits, "%04d ", number);
  return digits + text;
}

// Plays the user and predicts the output. Run walks through the lines and calls TakeCommands at a
// stop, which edits them until the program continues, so a stop inside a function or called
// program stands on this class's own call stack. typed collects the input and expected the lines
// that should answer it.
class Model {
 public:
  Model(unsigned seed, int commands) : random_(seed), left_(commands) {}

  // A RUN after the program has ended starts at the first line, with the edits kept. Ended keeps
  // them too, while Started puts the lines of kMain back, and Over finishes the game.
  void Play() {
    Type("LOAD \"main\"");
    Program main{kMain};
    try {
      for (;;) {
        main.place = {};
        try {
          TakeCommands(main);
          Run(main, main.place);
        } catch (const Ended&) {
        } catch (const Started&) {
          Type("LOAD \"main\"");
          main = {kMain};
          steppedLine_ = 0;
        }
      }
    } catch (const Over&) {
    }
  }

  std::string typed;
  std::vector<std::string> expected;
  std::vector<size_t> typedBefore;  // number of typed lines before each of these lines

 private:
  // Thrown out of nested calls of Run, which are thereby left together, however deep the program
  // stands.
  struct Ended {};
  struct Started {};
  struct Over {};    // there are no more commands
  struct Failed {};  // with the error that the caller gets
  struct Place {
    int line = 0;
    bool isBehind = false;  // the statement has run
  };
  struct Program {
    Lines lines;
    bool isCalled = false, isOwn = false;
    bool inFunction = false;
    Place place = {};

    // Finds the line to run next even if the one at the place is gone: behind 20 comes 30, or 40
    // once 30 is deleted.
    auto At(Place at) const {
      return at.isBehind ? lines.upper_bound(at.line) : lines.lower_bound(at.line);
    }
    // A line with that beginning must exist, since the result is dereferenced; DeleteOne therefore
    // spares END, DEF and RETURN. The first match counts, so END finds 900 and not END_DEF.
    int NumberOf(std::string_view word) const {
      return std::ranges::find_if(lines, [&](auto& line) { return line.second.starts_with(word); })
          ->first;
    }
  };

  void Type(const std::string& command) { typed += command + "\n"; }
  void Expect(const std::string& line) {
    expected.push_back(line);
    // Stores the length of the typed text in characters, which the failure message uses to cut
    // that text behind the last command that matters.
    typedBefore.push_back(typed.size());
  }
  int Any(int below) { return static_cast<int>(random_() % static_cast<unsigned>(below)); }

  // --- Typed commands, until the program continues ---

  Place Stand(Program& program, Place place, const std::string& shown) {
    Expect(shown);
    // The commands work on program.place, which may come back changed by a new line or RENUMBER;
    // the caller must go on from the returned place and not from its own.
    program.place = place;
    TakeCommands(program);
    return program.place;
  }

  void TakeCommands(Program& program) {
    for (;;) {
      if (left_-- <= 0) throw Over();
      const int choice = Any(20);
      // The last command decides, as nothing runs between them: 0 to 3 continue in steps, 4 to 6
      // freely.
      steps_ = choice < 4;
      if (choice < 7) return Type(steps_ ? "." : "RUN");
      switch (choice) {
        case 7:
          Type("PRINT B$[7]");
          Expect("Subscript out of range");
          Expect("B$ has no elements: DIM B$[10] creates some");
          break;
        case 8:
          Type("OPEN (9)\"none\"");
          Expect("File not found: none");
          break;
        case 9:
          Type("MERGE \"part\"");
          for (const auto& [number, text] : kPart) Store(program, number, text);
          break;
        case 10:
          Renumber(program);
          break;
        case 11:
          if (Any(3)) break;
          if (Any(2)) {
            Type("END");
            throw Ended();
          }
          Type("START");
          throw Started();
        case 12:
        case 13:
          DeleteOne(program);
          break;
        default:
          TypeLine(program);
      }
    }
  }

  void Own(Program& program) {
    // exchange sets the mark as it tests it, so the message is expected at the first change of a
    // called program and not again for that copy.
    if (!std::exchange(program.isOwn, true) && program.isCalled)
      Expect("Further calls run the old lines until you save the program");
  }
  void Store(Program& program, int number, const std::string& text) {
    Own(program);
    program.lines[number] = text;
    // A new line in the place of the one just run has not run itself: if the ESCAPE at 20 is
    // replaced while the program stands behind it, the new 20 comes next.
    if (program.place.line == number) program.place.isBehind = false;
  }

  void DeleteOne(Program& program) {
    const auto line = std::next(program.lines.begin(), Any(static_cast<int>(program.lines.size())));
    for (const char* fixed : {"END", "DEF", "RETURN"})
      if (line->second.starts_with(fixed)) return;
    if (program.lines.size() == 1) return;
    Type(std::to_string(line->first));
    Own(program);
    if (program.place.line == line->first) program.place.isBehind = false;
    program.lines.erase(line);
  }

  void TypeLine(Program& program) {
    int first = 0, behind = 100;
    const bool inFunction = !program.isCalled && Any(2);
    if (inFunction) first = program.NumberOf("DEF"), behind = program.NumberOf("RETURN");
    if (!inFunction && !program.isCalled) behind = program.NumberOf("END");
    if (behind - first < 2) return;
    // Between DEF 1000 and RETURN 1100 this gives 1001 to 1099; before END 900 it gives 1 to 100.
    const int number = first + 1 + Any(std::min(behind - first - 1, 100));
    const char* const kOthers[] = {"ESCAPE", "A=1/0", "A=FNA(0)", "CALL \"sub\""};
    std::string text = "PRINT \"" + std::to_string(++printed_) + "\"";
    // Inside the function and in the called program the choice ends at A=1/0, so calls don't nest
    // there. Call relies on this: its guard sets inFunction to false and wouldn't restore the mark
    // of an outer call.
    if (Any(3) == 0) text = kOthers[Any(inFunction || program.isCalled ? 2 : 4)];
    Type(std::to_string(number) + " " + text);
    Store(program, number, text);
  }

  void Renumber(Program& program) {
    Type("RENUMBER");
    if (program.inFunction) return Expect("Line is in use by an open structure");
    Own(program);
    if (program.place.line && !program.lines.contains(program.place.line)) {
      const auto next = program.At(program.place);
      // The line at the place is gone, so the next one takes over as not yet run, or 65000 if
      // there is none. The new numbers stay far below 65000, and At then still finds the end.
      program.place = {next == program.lines.end() ? 65000 : next->first};
    }
    Lines lines;
    int number = 0, place = program.place.line;
    for (const auto& [before, text] : program.lines) {
      lines[number += 10] = text;
      if (before == program.place.line) place = number;
    }
    program.place.line = place;
    program.lines = lines;
  }

  // --- The running program ---

  // The program's name is shown if it isn't the one of the last stop.
  std::string Stop(const Program& program, const std::string& line) {
    if (std::exchange(stoppedInSub_, program.isCalled) == program.isCalled) return line;
    return (program.isCalled ? "sub " : "main ") + line;
  }

  bool StopsAt(int number) {
    // Without steppedLine_ a step would stop at the same line again instead of running it.
    if (!steps_ || number == steppedLine_) return false;
    steppedLine_ = number;
    return true;
  }

  void Run(Program& program, Place at) {
    for (;;) {
      auto line = program.At(at);
      // Looks the line up again after a stop, because the commands may have deleted or replaced
      // it. In a function one stop is followed by running a line, whichever is found then.
      while (line != program.lines.end() && StopsAt(line->first)) {
        at = Stand(program, {line->first}, Stop(program, Listed(line->first, line->second)));
        line = program.At(at);
        if (program.inFunction) break;
      }
      if (line == program.lines.end()) return;
      // A copy: the commands at a stop further down may erase the line while its number and text
      // are still needed.
      const auto [number, text] = *line;
      at = {number, true};
      if (text == "END" || text == "RETURN 0") return;
      if (text == "ESCAPE") {
        at = Stand(program, at, Stop(program, Listed(number, text)));
      } else if (text.starts_with("PRINT")) {
        // Cuts off PRINT and the quotes, 7 characters in front and one at the end, so PRINT "f"
        // leaves 9-8=1 letter.
        Expect(text.substr(7, text.size() - 8));
      } else {
        try {
          Call(program, text);
        } catch (const Failed&) {
          // An error inside a function or a called program belongs to the line that called it. The
          // guard in Call has cleared inFunction by then, so the outer Run of the main program
          // takes the error, shows that line and stands before it; continuing tries the line
          // again.
          if (program.isCalled || program.inFunction) throw;
          Expect(Listed(number, text));
          at = Stand(program, {number}, "Division by zero or overflow");
        }
      }
    }
  }

  void Call(Program& program, const std::string& text) {
    if (text == "A=1/0") throw Failed();
    if (text == "A=FNA(0)") {
      // A destructor does this because Failed, Ended and the other exceptions leave Run too, and
      // the main program would otherwise stay marked.
      struct InFunction {
        Program& program;
        ~InFunction() { program.inFunction = false; }
      } function{program};
      program.inFunction = true;
      return Run(program, {program.NumberOf("DEF"), true});
    }
    // A fresh copy for each call, so edits to the called program last until it returns.
    Program sub{kSub, true};
    Run(sub, {});
  }

  std::mt19937 random_;
  int left_;
  int steppedLine_ = 0, printed_ = 0;
  bool steps_ = false, stoppedInSub_ = false;
};

void Write(const char* name, const Lines& lines) {
  std::ofstream file(name);
  for (const auto& [number, text] : lines) file << Listed(number, text) << "\n";
}

std::vector<std::string> PrintedFor(const std::string& typed) {
  std::ofstream("typed") << typed;
  // VLT_BUILD must be set. Errors join the output, as the model predicts their messages too.
  const std::string command = std::string(std::getenv("VLT_BUILD")) + "/vltwin <typed 2>&1";
  FILE* run = popen(command.c_str(), "r");
  std::vector<std::string> lines;
  char bytes[1000];
  while (std::fgets(bytes, sizeof bytes, run)) {
    std::string line = bytes;
    line.erase(line.find_last_not_of(" \n") + 1);
    if (!line.starts_with("Raised in")) lines.push_back(line);
  }
  EXPECT_LT(WEXITSTATUS(pclose(run)), 2);
  return lines;
}

TEST(RandomStops, GoOnWhereTheProgramStands) {
  Write("main", kMain);
  Write("sub", kSub);
  Write("part", kPart);
  const unsigned rounds = IsLongRun() ? 5000 : 50;
  for (unsigned seed = 0; seed < rounds; ++seed) {
    Model model(seed, 80);
    model.Play();
    const std::vector<std::string> printed = PrintedFor(model.typed);
    // Stops at the shorter end if one list continues the other, hence the check of both ends.
    const auto [got, wanted] = std::ranges::mismatch(printed, model.expected);
    if (got == printed.end() && wanted == model.expected.end()) continue;
    // One index serves expected and typedBefore. If the program printed more than predicted, there
    // is no entry, and -1 as a length takes the whole text.
    const auto at = static_cast<size_t>(wanted - model.expected.begin());
    FAIL() << "seed " << seed << ": printed " << (got == printed.end() ? "nothing more" : *got)
           << ", not " << (wanted == model.expected.end() ? "that" : *wanted) << ", behind\n"
           << model.typed.substr(0, at < model.typedBefore.size() ? model.typedBefore[at] : -1);
  }
}

// The same in a program with classes, whose methods stop too. No model predicts the output: the
// test only checks that nothing crashes.
const Lines kClasses = {
    {10, "DEF CLASS \"C\" CREATE MAKES DELETE GOES"},
    {20, "PROPERTY V,REC$,O OBJECT"},
    {30, "METHOD M(N) ADDS"},
    {40, "METHOD PERFORM P() LENDS"},
    {50, "METHOD J(A)=FNB(A)"},
    {60, "END_DEF"},
    {70, "H=NEW(\"C\",1); DIM R$:\"A:C(3),B:N(3)\"; R$=\"ab 12\""},
    {80, "FOR I=1 TO 3; A=H'M(I); NEXT I"},
    {90, "ESCAPE"},
    {100, "H'P()"},
    {110, "CALL \"takes\",H,R$"},
    {120, "SELECT A$ FROM \"takes\" WHERE FNB(1)"},
    {130, "ESCAPE"},
    {140, "NEXT RECORD"},
    {150, "G=NEW(\"C\",2); G'O=NEW(\"C\",3); G'REC$=R$; DROP OBJECT G; A=H'J(4)"},
    {160, "END"},
    {200, "DEF FNB(LOCAL Q)"},
    {210, "LOCAL Z; Z=Q; ESCAPE"},
    {220, "RETURN Z"},
    {230, "END_DEF"},
    {300, "MAKES: ENTER V; DIM REC$:\"A:C(3),B:N(3)\"; REC.A$=\"new\"; ESCAPE"},
    {310, "EXIT"},
    {320, "GOES: ESCAPE"},
    {330, "EXIT"},
    {340, "ADDS: ENTER N; V=V+N"},
    {350, "ESCAPE"},
    {360, "IF N=3 THEN EXIT 33"},
    {370, "RETURN V"},
    {380, "LENDS: A=5; R.A$=\"p\"; ESCAPE"},
    {390, "EXIT"}};
const Lines kTakes = {{10, "ENTER X,Q$"}, {20, "ESCAPE"}, {30, "Q.A$=\"t\"; A=X'M(1)"}};

TEST(RandomStops, LeaveClassesInOrder) {
  const std::vector<std::string> commands = {"PRINT B$[7]",
                                             "MERGE \"part\"",
                                             "RENUMBER",
                                             "RENUMBER 100,5",
                                             "DELETE 350",
                                             "DELETE 340-370",
                                             "DELETE",
                                             "START",
                                             "LOAD \"classes\"",
                                             "RUN \"classes\"",
                                             "END",
                                             "CLEAR",
                                             "BEGIN",
                                             "A=H'M(2)",
                                             "DROP OBJECT H",
                                             "H=NEW(\"C\",9)",
                                             "CALL \"takes\",H,R$",
                                             "EXIT",
                                             "EXIT 5",
                                             "RETURN 5",
                                             "NEXT I",
                                             "NEXT RECORD",
                                             "GOTO 150",
                                             "GOTO 370",
                                             "EXECUTE \"350 PRINT 1\"",
                                             "DUMP",
                                             "SAVE \"saved\"",
                                             ">350",
                                             "LOCAL V",
                                             "DIM REC$:\"Z:C(1)\"",
                                             "H'REC$=\"abcdef\"",
                                             "DROP CLASS \"C\""};
  // The empty text leaves a bare line number, which deletes the line.
  const std::vector<std::string> texts = {
      "PRINT 1",  "ESCAPE", "A=H'M(1)",     "DROP OBJECT H",
      "RETURN 7", "EXIT 3", "IF",           "X=1/0",
      "END",      "CLEAR",  "FOR I=1 TO 2", "DIM REC$:\"A:C(5)\"",
      "START",    "QUIT",   "BEGIN",        "LOCAL R$",
      ""};
  Write("classes", kClasses);
  Write("takes", kTakes);
  Write("part", {{85, "PRINT \"merged\""}, {345, "PRINT \"merged\""}});
  for (unsigned seed = 0; seed < (IsLongRun() ? 3000u : 60u); ++seed) {
    std::mt19937 random(seed);
    const auto any = [&](const auto& of) {
      return std::next(of.begin(), static_cast<int>(random() % of.size()));
    };
    std::string typed = "LOAD \"classes\"\n";
    for (int i = 0; i < 60; ++i) {
      const unsigned choice = random() % 20;
      // Of twenty commands about nine run on, three step, four come from commands and four replace
      // or delete a line of kClasses.
      typed += choice < 9    ? "RUN"
               : choice < 12 ? "."
               : choice < 16 ? *any(commands)
                             : std::to_string(any(kClasses)->first) + " " + *any(texts);
      typed += "\n";
    }
    PrintedFor(typed);
    // PrintedFor records a bad exit status without stopping the test; this adds the seed and the
    // input that led to it.
    if (HasFailure()) FAIL() << "seed " << seed << ", behind\n" << typed;
  }
}

}  // namespace
}  // namespace vlt
