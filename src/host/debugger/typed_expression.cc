/*
 * Compiles typed text as the right side of an assignment and evaluates only that side, so nothing
 * is assigned. Evaluate first calls Compile, which keeps its outcome until another program becomes
 * current, and then runs a cursor from the start of the value. Fault and NameMissingIn compile the
 * text afresh and use no stored state.
 */
#include "host/debugger/typed_expression.h"

#include "base/scoped_value.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/compiler.h"
#include "core/source.h"

namespace vlt {
namespace {

constexpr std::string_view kBefore[] = {"X=", "X$="};  // for a number or a string

struct Compiled {
  CompileResult result;
  size_t stop = 0;  // position in the expression
};

Compiled CompileExpression(Interpreter& in, const std::string& source) {
  Compiled compiled;
  for (std::string_view before : kBefore) {
    CompileResult result = CompileSource(in, std::string(before) + source);
    const size_t stop = result.stop > before.size() ? result.stop - before.size() : 0;
    if (!result.error) return {std::move(result), stop};
    // Positions are counted without the prefix, so the two attempts can be compared. If both fail,
    // the one that got further is kept, and on a tie the one for a string.
    if (stop >= compiled.stop) compiled = {std::move(result), stop};
  }
  return compiled;
}

// Returns the names of variables in a line, with a $ for strings. Requires: names are stored as
// text, not as the indexes of a program file.
std::vector<std::string> NamesIn(const Line& line, const uint8_t* at) {
  std::vector<std::string> names;
  for (; at < line.End() && !EndsLine(at); at = SkipToken(at, line.End()))
    if (IsAt(at, Token::NumberName) || IsAt(at, Token::StringName))
      names.push_back(std::string(NameAt(at + 1, line.End())) +
                      (IsAt(at, Token::StringName) ? "$" : ""));
  return names;
}

}  // namespace

std::string TypedExpression::NameMissingIn(const Program& program, Interpreter& in,
                                           const std::string& source) {
  const Line typed(CompileExpression(in, source).result.code, nullptr);
  // Skips the X or X$ that CompileExpression has put in front, which the user didn't type.
  std::vector<std::string> wanted = NamesIn(typed, SkipToken(typed.FirstToken(), typed.End()));
  for (const auto& line : program.Lines())
    for (const std::string& name : NamesIn(*line, line->FirstToken())) std::erase(wanted, name);
  return wanted.empty() ? "" : wanted.front();
}

std::optional<size_t> TypedExpression::Fault(Interpreter& in, const std::string& source) {
  const Compiled compiled = CompileExpression(in, source);
  return compiled.result.error ? std::optional(compiled.stop) : std::nullopt;
}

void TypedExpression::Compile(Interpreter& in) {
  // Failures are kept too: an invalid expression isn't compiled again until the program changes.
  if (program_ == in.level->program) return;
  program_ = in.level->program;
  value_ = nullptr;
  withoutValue_ = kInvalid;
  Compiled compiled = CompileExpression(in, source_);
  if (compiled.result.error) return;
  line_ = std::make_unique<Line>(std::move(compiled.result.code), program_.get());
  const uint8_t* at = SkipToken(line_->FirstToken(), line_->End());
  if (!IsAt(at++, Token::Equal)) return;
  Cursor end(in, *line_, at);
  // Text may compile and still hold more than one expression, so the value must reach the end of
  // the line. Otherwise value_ stays null and the state kInvalid.
  const bool isWhole = !CatchError(in, [&] { end.Skip(); }) && IsAt(end.Code(), Token::EndOfLine);
  if (isWhole) value_ = at;
}

TypedExpression::Result TypedExpression::Evaluate(Interpreter& in) {
  const Scratch::Mark mark = in.scratch.Top();
  const LastError before = in.errors;
  Result result;
  {
    RequestGuard request(in);
    // The expression isn't part of the statement, which may be retried.
    const ScopedValue sideEffects(SideEffectsOf(in), SideEffects());
    const ScopedValue positions(PositionsOf(in), SavedPositions());
    NestedEvaluation nested(in);
    Compile(in);
    if (value_) {
      // Watches::Refresh returns at once while this is set, so an expression that leads back to it
      // starts no second round.
      const ScopedValue evaluating(in.debugging->evaluates, true);
      const std::optional<Error> failed = CatchError(in, [&] {
        const Value value = Cursor(in, *line_, value_).Any();
        result.isText = value.IsText();
        // The text is copied into the result here, before the scratch space is given back below.
        result.text = value.IsText() ? value.text : NumberText(in, value.number);
        result.isTrue = value.IsText() ? !value.text.empty() : !value.number.IsZero();
      });
      result.state = failed ? kFailed : kValue;
      // An endless loop wouldn't end the next time either.
      if (failed == Error::Interrupted) value_ = nullptr, withoutValue_ = kFailed;
    } else {
      result.state = withoutValue_;
    }
  }
  RequestEnd(in);
  static_cast<LastError&>(in.errors) = before;
  in.scratch.GoBack(mark);
  return result;
}

}  // namespace vlt
