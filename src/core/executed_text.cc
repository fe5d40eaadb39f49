#include "core/executed_text.h"

#include "core/command_mode.h"
#include "core/source.h"

namespace vlt {
namespace {

constexpr size_t kMostTexts = 100;  // within each other

// A text may be left before its end, by an error or with the whole program. It may be freed when the
// next one begins, unless that one runs inside it.
void ForgetLeftTexts(Interpreter& in) {
  if (!in.IsInsideProgram()) return;  // at the prompt the program stands still, maybe in a text
  std::vector<std::unique_ptr<Line>>& texts = in.level->texts;
  while (!texts.empty() && texts.back()->executed->run >= in.nestedRuns &&
         texts.back().get() != in.step->line)
    texts.pop_back();
}

}  // namespace

const Step* StartText(Interpreter& in, std::string_view text, const Step* behind) {
  CompileResult compiled = CompileSource(in, text);
  const bool isNumbered = compiled.code[0] || compiled.code[1];
  if (isNumbered) StoreProgramLine(in, std::move(compiled.code));
  if (compiled.error) RaiseError(in, *compiled.error);
  if (isNumbered) return behind;

  ForgetLeftTexts(in);
  std::vector<std::unique_ptr<Line>>& texts = in.level->texts;
  if (texts.size() == kMostTexts) RaiseError(in, Error::Nesting);
  texts.push_back(std::make_unique<Line>(std::move(compiled.code), in.level->program.get()));
  Line& line = *texts.back();
  line.executed = std::make_unique<ExecutedText>(in.step, behind, in.nestedRuns);
  return FirstStep(in, line);
}

const Step* RunTextEnd(Interpreter& in, const Step& step) {
  const Line* line = step.line;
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
  const Step* at = step;
  while (at && at->line && at->line->executed) at = at->line->executed->statement;
  return at && at->line && at->line->Number();
}

}  // namespace vlt
