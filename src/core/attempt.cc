/*
 * Moves the progress of a statement between the running attempt and a saved state, so that a retry
 * continues at the part that failed. TakeRetryState empties the attempt and the channels into a
 * RetryState; PutBack restores it in place, while BeginAgain schedules another run from it.
 * LeaveText and FirstStepOfText do the same for strings of code, with one LeftText for each level
 * of nesting.
 */
#include "core/attempt.h"

#include <algorithm>

#include "core/control.h"
#include "core/executed_text.h"
#include "core/ports.h"
#include "platform/clock.h"

namespace vlt {

// If the first call is MayWait(500) at tick 1000, the answer is true up to tick 1499 and false
// from 1500.
bool Attempt::MayWait(int milliseconds) {
  const int64_t now = Ticks();
  if (!since_) since_ = now;
  return !gaveUp && now - since_ < milliseconds;
}

void KeepIncrements(Interpreter& in, size_t before) {
  std::vector<DeferredIncrement>& due = in.errors.increments;
  for (size_t i = before; i < due.size(); ++i) {
    std::shared_ptr<LifetimeToken>& existence = due[i].place.variable->existence;
    if (!existence) existence = std::make_shared<LifetimeToken>();
    in.errors.attempt.at.increments.push_back({due[i], existence, existence->arraysGone});
  }
  // The minimum keeps resize from adding empty increments if fewer than `before` are left.
  due.resize(std::min(before, due.size()));
}

void EndParts(Interpreter& in) {
  Progress& at = in.errors.attempt.at;
  for (const KeptIncrement& kept : at.increments) {
    const std::shared_ptr<const LifetimeToken> existence = kept.existence.lock();
    // An element's place is also given up if arraysGone has changed, since its index belonged to
    // the earlier array. A negative element needs no such check.
    if (!existence || (kept.place.element >= 0 && existence->arraysGone != kept.arraysGone))
      continue;
    in.errors.increments.push_back(kept);
    in.RequestBrief(kPendingIncrements);
  }
  at = {};
}

std::shared_ptr<RetryState> TakeRetryState(Interpreter& in) {
  ChannelWork work = in.channels->TakeSideEffects();
  const Progress at = std::exchange(in.errors.attempt.at, {});
  if (work.IsEmpty() && !at.HasBegun()) return nullptr;
  auto half = std::make_shared<RetryState>(RetryState{in.step, at, nullptr, std::move(work)});
  const std::shared_ptr<const LeftText>& text = in.level->leftText;
  if (at.part && text && text->statement == in.step) half->text = text;
  return half;
}

void PutBack(Interpreter& in, const RetryState& taken) {
  in.errors.attempt.at = taken.at;
  in.level->leftText = taken.text;
  in.channels->PutBack(taken.work);
}

void BeginAgain(Interpreter& in, const Step* step,
                const std::shared_ptr<const RetryState>& before) {
  Attempt& attempt = in.errors.attempt;
  attempt.next = step;
  attempt.at = {};
  if (before) {
    // The channel work moves to the new step even if the line was replaced, but the progress fits
    // only the same step.
    in.channels->TakeUp(before->work, before->step, step);
    // The line may have been replaced by another one.
    if (step == before->step) {
      attempt.at = before->at;
      in.level->leftText = before->text;
    }
  }
  in.Request(kPendingAgain);
}

void LeaveText(Interpreter& in) {
  const Line& line = *in.step->line;
  Progress& at = in.errors.attempt.at;
  std::shared_ptr<const LeftText>& left = in.level->leftText;
  // Determined before `left` and `at` are overwritten. If the failed statement is itself an
  // EXECUTE, its text becomes the inner one.
  const bool wasInText = at.part && left && left->statement == in.step;
  const auto place = static_cast<size_t>(in.step->code - line.Begin());
  left = std::make_shared<LeftText>(LeftText{line.executed->statement, line.code, in.step, place,
                                             at, wasInText ? left : nullptr});
  // Marks the EXECUTE as begun, which FirstStepOfText tests.
  at = {.part = 1};
}

const Step* FirstStepOfText(Interpreter& in, Line& text) {
  Attempt& attempt = in.errors.attempt;
  const bool runsAgain = std::exchange(attempt.at, {}).part;
  const std::shared_ptr<const LeftText> left =
      runsAgain ? std::exchange(in.level->leftText, nullptr) : nullptr;
  if (!left || left->statement != in.step || left->code != text.code) return FirstStep(in, text);
  const Step* const step = StepAt(in, text, text.Begin() + left->place);
  in.channels->AssignSideEffects(left->step, step);
  attempt.next = step;
  attempt.at = left->at;
  if (left->inner) {
    // The saved text is shared and const, so a copy gets the new step. Without it, the inner
    // EXECUTE wouldn't recognize its text.
    auto inner = std::make_shared<LeftText>(*left->inner);
    inner->statement = step;
    in.level->leftText = std::move(inner);
  }
  in.Request(kPendingAgain);
  return step;
}

}  // namespace vlt
