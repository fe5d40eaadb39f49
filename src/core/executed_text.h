// The texts that EXECUTE runs. Each is one more line of the program, without a number: the loop that
// runs the program runs it too, and its last step leads behind the EXECUTE. As no line is current
// then, no call or loop can begin in a text, and nothing comes back to it once it has been left.
#pragma once

#include <string_view>

#include "core/control.h"

namespace vlt {

struct ExecutedText {
  const Step* statement;  // that runs the text, and raises the errors that it does not take itself
  const Step* behind;     // where the program goes on after the text; a GOTO in it changes that
  int run;                // Interpreter::nestedRuns
  int depth;              // texts around this one, and itself
};

// Gives the text's first step, or `behind` when there is nothing to run: a numbered line is stored.
const Step* StartText(Interpreter& in, std::string_view text, const Step* behind);

// Below the error that has arisen in a text of EXECUTE or EVAL_NUM people read the text: the statement shows at most in
// which variable it stood.
void AdviseOfText(Interpreter& in, Error error, std::string_view text);

// The end of a text.
const Step* RunTextEnd(Interpreter& in, const Step& step);

// A step in a text that leads into the program does so when the rest of the text has run.
template <Step::Run kRun>
const Step* RunInText(Interpreter& in, const Step& step) {
  const Step* next = kRun(in, step);
  if (next->line == step.line) return next;
  step.line->executed->behind = next;
  return Following(in, step);
}

// Where the program goes on when `step` and what follows it in its text are left out.
const Step* BehindTexts(const Step* step);

}  // namespace vlt
