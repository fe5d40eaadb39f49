/*
 * Compiles a string at run time, keeps its line on the level's stack of texts, and gives the run
 * loop the steps to enter and leave it. StartText pushes a line that remembers its statement and
 * the step behind it; RunTextEnd pops it and hands that step back. Strings left midway stay on the
 * stack until a later StartText or RunTextEnd drops them.
 */
#include "core/executed_text.h"

#include "core/command_mode.h"
#include "core/source.h"

namespace vlt {
namespace {

constexpr int kMostTexts = 100;  // nested

// Frees strings that were left before their end, by an error or with the whole program. A string
// that runs the new one inside it stays.
void ForgetLeftTexts(Interpreter& in) {
  if (in.nestedRuns && !in.IsInsideProgram()) return;  // a string may have stopped for this prompt
  std::vector<std::unique_ptr<Line>>& texts = in.level->texts;
  while (!texts.empty() && texts.back()->executed->run >= in.nestedRuns &&
         texts.back().get() != in.step->line)
    texts.pop_back();
}

}  // namespace

void AdviseOfText(Interpreter& in, Error error, std::string_view text) {
  constexpr size_t kMostShown = 200;
  if (in.level->program->isProtected) return;
  const LastError& last = in.errors;
  // Earlier advice is kept only if it was given for this error at this step.
  const bool isKnown = last.adviceOf == static_cast<int>(error) && last.adviceAt == in.step;
  std::string advice = isKnown ? last.advice + '\n' : "";
  Advise(in, error, advice.append("The string was ").append(text.substr(0, kMostShown)));
}

const Step* StartText(Interpreter& in, std::string_view text, const Step* behind) {
  CompileResult compiled = CompileSource(in, text);
  const bool isNumbered = compiled.code[0] || compiled.code[1];
  // A numbered line is stored even if it has an error, which is raised afterwards.
  if (isNumbered) StoreProgramLine(in, std::move(compiled.code));
  if (compiled.error) {
    if (const std::string advice = CompileAdvice(in, text, compiled); !advice.empty())
      Advise(in, *compiled.error, advice);
    AdviseOfText(in, *compiled.error, text);
    RaiseError(in, *compiled.error);
  }
  if (isNumbered) return behind;

  const ExecutedText* around = in.step->line->executed.get();
  const int depth = around ? around->depth + 1 : 1;
  // A string started from a numbered line has depth 1, one started inside it 2; the 101st raises
  // the error.
  if (depth > kMostTexts) RaiseError(in, Error::Nesting);
  ForgetLeftTexts(in);
  std::vector<std::unique_ptr<Line>>& texts = in.level->texts;
  texts.push_back(std::make_unique<Line>(std::move(compiled.code), in.level->program.get()));
  Line& line = *texts.back();
  line.executed = std::make_unique<ExecutedText>(in.step, behind, in.nestedRuns, depth);
  return FirstStepOfText(in, line);
}

const Step* RunTextEnd(Interpreter& in, const Step& step) {
  const Line* line = step.line;
  // Read before the pops, which free the line and its record.
  const Step* behind = line->executed->behind;
  in.step = line->executed->statement;
  std::vector<std::unique_ptr<Line>>& texts = in.level->texts;
  while (texts.back().get() != line) texts.pop_back();
  texts.pop_back();
  return behind;
}

const Step* BehindTexts(const Step* step) {
  while (step->line && step->line->executed) step = step->line->executed->behind;
  return step;
}

bool Interpreter::IsInsideProgram() const {
  // Follows the statements outwards, so a string started at the prompt ends at a line without a
  // number and gives false.
  const Step* at = step;
  while (at && at->line && at->line->executed) at = at->line->executed->statement;
  return at && at->line && at->line->Number();
}

}  // namespace vlt
