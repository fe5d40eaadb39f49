// Runs BASIC programs in an interpreter with channels and without a terminal.
#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "builtins/functions.h"
#include "builtins/program/programs.h"
#include "channels/channels.h"
#include "core/compiler.h"
#include "core/lexicon_file.h"
#include "core/ports.h"
#include "platform/wait.h"

namespace vlt {

// Makes time pass a hundred times faster during waits.
class BriefWait : public WaitPoint {
 public:
  // Adds the time that was skipped, so that a shortened wait seems to have lasted its full length.
  int64_t Now() const override { return Ticks() + skipped_; }

 protected:
  void Sleep(std::span<Watched> watched, int milliseconds) override {
    constexpr int kFaster = 100;
    const int64_t start = Ticks();
    // Rounds up, so that 1 ms stays 1 and 250 ms become 3, and a short wait never turns into none.
    // Zero and negative values keep their special meaning and pass unchanged.
    WaitPoint::Sleep(watched,
                     milliseconds > 0 ? (milliseconds + kFaster - 1) / kFaster : milliseconds);
    // Ten ticks asleep count as 1000: ten through Ticks and 990 here. A sleep that ends early is
    // scaled in the same way.
    skipped_ += (Ticks() - start) * (kFaster - 1);
  }

 private:
  int64_t skipped_ = 0;
};

struct BriefHost : HostPort {
  WaitPoint& waitPoint() override { return wait; }
  BriefWait wait;
};

struct BasicProgram {
  BasicProgram() {
    in.host = std::make_unique<BriefHost>();
    in.lexicon = std::make_shared<Lexicon>(FileBytes(BuiltPath("library/_lextbl.en")));
    RegisterFunctions(in);
    RegisterPrograms(in);
    RegisterChannels(in);
  }

  // Runs a program, whose lines get numbers. Returns the error that ends it, or -1.
  int Run(const std::string& text) {
    std::vector<std::string> codes;
    std::istringstream lines(text);
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
      if (line.empty()) continue;
      CompileResult compiled = CompileLine(&ShippedLexicon(), {}, line);
      EXPECT_FALSE(compiled.error) << line;
      number += 10;
      compiled.code[0] = static_cast<char>(number >> 8);
      compiled.code[1] = static_cast<char>(number);
      codes.push_back(std::move(compiled.code));
    }
    // Only the lines are replaced. Variables stay, so tests can set them before a run and look at
    // them afterwards.
    in.level->program->Replace(std::move(codes));
    auto error = RunNested(in, FirstStep(in, in.level->program->LineAt(0))).failed;
    return error ? static_cast<int>(*error) : -1;
  }
  std::string Text(std::string_view name) { return FindVariable(in, Kind::Text, name).text; }
  // Gives the mantissa alone, so it suits whole numbers only.
  int64_t Number(std::string_view name) {
    return FindVariable(in, Kind::Number, name).number.mantissa;
  }

  Interpreter in;
};

}  // namespace vlt
