/*
 * Keeps the place where a program has stopped as a step, together with the number of its line. The
 * step counts only while the same line object is in the program; otherwise the number leads to a
 * new one. GoOn() hands the saved state back and clears it.
 */
#include "core/standing.h"

#include "core/control.h"

namespace vlt {

void Standing::Stop(const Interpreter& in, const Step* place,
                    std::shared_ptr<RetryState> retryState) {
  // Must come first: for a place without a line number it forgets everything, including the retry
  // state and the error that are set below.
  Renumber(place);
  retryState_ = std::move(retryState);
  error_ = std::make_shared<LastError>(in.errors);
}

void Standing::MoveTo(const Step* place) {
  if (!place || !place->line || place->line->Number() != number_) retryState_ = nullptr;
  Renumber(place);
}

void Standing::Renumber(const Step* place) {
  if (!place || !place->line || !place->line->Number()) return Forget();
  place_ = place;
  program_ = place->line->program;
  number_ = place->line->Number();
  // A line that was removed while it ran no longer belongs to the program.
  const std::shared_ptr<Line>& now = program_->Lines()[program_->IndexAt(number_)];
  line_ = now.get() == place->line ? now : nullptr;
}

const Line* Standing::InLine() const {
  return program_ ? &program_->LineAt(number_) : nullptr;
}

const Step* Standing::Place(Interpreter& in) const {
  if (!program_) return nullptr;
  Line& now = program_->LineAt(number_);
  // The comparison comes before any use of place_, which is invalid once its line is gone.
  return line_.lock().get() == &now ? place_ : FirstStep(in, now);
}

const Step* Standing::Next(Interpreter& in) const {
  const Step* place = Place(in);
  return place ? PassLineEnd(in, place) : nullptr;
}

const Step* Standing::GoOn(Interpreter& in) {
  const Step* next = Next(in);
  if (error_) static_cast<LastError&>(in.errors) = *error_;
  if (retryState_) BeginAgain(in, next, retryState_);
  Forget();
  return next;
}

}  // namespace vlt
