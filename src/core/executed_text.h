// Strings that EXECUTE runs as code.
//
// Each string becomes one more line of the program, without a number. The loop that runs the program runs this
// line too, and its last step leads to the statement after the EXECUTE. Since no numbered line is current
// meanwhile, no loop or subroutine can begin in a string, and nothing returns to a string that has been left.
#pragma once

#include <string_view>

#include "core/control.h"

namespace vlt {

struct ExecutedText {
  const Step* statement;  // the EXECUTE; raises the errors that the string doesn't handle itself
  const Step* behind;     // where the program continues after the string; a GOTO in it changes that
  int run;                // Interpreter::nestedRuns
  int depth;              // how many strings run within each other, including this one
};

// Returns the first step of the string. If the string is a numbered line, stores that line and returns `behind`.
const Step* StartText(Interpreter& in, std::string_view text, const Step* behind);

// Adds the string to the hint of an error that arose in it, in EXECUTE or EVAL_NUM. The statement
// itself shows at most the name of the variable that contains the string.
void AdviseOfText(Interpreter& in, Error error, std::string_view text);

const Step* RunTextEnd(Interpreter& in, const Step& step);

// Runs a step in a string. If it jumps into the program, the jump happens after the rest of the string has run.
template <Step::Run kRun>
const Step* RunInText(Interpreter& in, const Step& step) {
  const Step* next = kRun(in, step);
  if (next->line == step.line) return next;
  step.line->executed->behind = next;
  return Following(in, step);
}

// Returns where the program continues if the rest of its string is skipped, beginning with `step`.
const Step* BehindTexts(const Step* step);

}  // namespace vlt
