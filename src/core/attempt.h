// How far the running statement has come, and whether it is retried.
//
// A failed statement can run again: by RETRY, SETERR *RETRY or ERR=*RETRY, by RUN at the prompt, after
// an interruption, or by itself because a record or file is busy. The retry must not repeat side
// effects. So on all these ways the statement takes its RetryState along, and continues where it failed.
//
// While something is busy, the statement tries again until MayWait returns false. Normally, each
// try begins the whole statement again. But once program code has run within the statement, such as
// a function among its values, the statement waits where it is (RunOrRetryWhileBusy).
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "core/cursor.h"

namespace vlt {

class Interpreter;
struct SideEffect;
struct LifetimeToken;
struct SavedPosition;
struct Step;

// `++` or `--` next to a name: applied after the statement, unless it fails.
struct DeferredIncrement {
  Place place;
  int by;
};

// The same, from a part of the statement that is done. If a later part fails, the retry may come
// much later, when the variable may no longer exist.
struct KeptIncrement : DeferredIncrement {
  std::weak_ptr<const LifetimeToken> existence;
  uint32_t arraysGone;
};

// Progress of a statement that does several things one after the other. Empty again at its end.
struct Progress {
  uint32_t part = 0;     // the current part: a file of OPEN, an item of PRINT
  uint32_t element = 0;  // the current element of an array
  uint64_t channel = 0;  // that PRINT has written the earlier parts to: Channel::serial
  LineReference branch;  // ERR= of the earlier parts
  std::vector<KeptIncrement> increments;  // of the earlier parts
  bool HasBegun() const { return part || element; }
};

// A string of EXECUTE that an error has left. A retry of the EXECUTE continues in it.
struct LeftText {
  const Step* statement;  // the EXECUTE
  std::string code;
  const Step* step;  // the statement in the string that failed
  size_t place;      // its offset in the code
  Progress at;
  std::shared_ptr<const LeftText> inner;  // if that statement is an EXECUTE itself
};

using SideEffectList = std::vector<std::shared_ptr<SideEffect>>;   // channels/side_effects.h
using PositionList = std::vector<std::shared_ptr<SavedPosition>>;  // channels/saved_positions.h

// The work of a statement on its channels, and the positions at which it found them.
struct ChannelWork {
  SideEffectList sideEffects;
  PositionList positions;
  bool IsEmpty() const { return sideEffects.empty() && positions.empty(); }
};

struct RetryState {
  const Step* step;  // the statement
  Progress at;
  std::shared_ptr<const LeftText> text;
  ChannelWork work;
};

// State of the running statement. Each nested run has its own.
class Attempt {
 public:
  Progress at;                 // where a retry begins
  const Step* next = nullptr;  // the statement itself, if it runs again next
  bool ranCode = false;        // program code has run within the statement
  bool gaveUp = false;         // the statement stops waiting, even if time is left

  // Returns true if the statement may try again what was busy. Nothing else decides that. The time
  // begins with the first call.
  bool MayWait(int milliseconds);
  bool IsWaiting() const { return since_ != 0; }
  // Returns true if the end of the statement must reset this object. Code that sets `at` resets it itself.
  bool IsKept() const { return next || since_ || gaveUp; }
  void EndWaiting() {
    since_ = 0;
    gaveUp = false;
  }

 private:
  int64_t since_ = 0;
};

// Applies the increments that are due, except for the first `before`.
void ApplyIncrements(Interpreter& in, size_t before);
// Call this after each part or element. Its increments are kept until EndParts applies them, also if
// a later part fails and the statement is retried. Without a retry, they are dropped. `before`: how
// many increments were due before the first part.
void KeepIncrements(Interpreter& in, size_t before = 0);
// Call this after the last part.
void EndParts(Interpreter& in);

// Takes what the running statement has done, because it fails or is interrupted. Null if there is nothing.
std::shared_ptr<RetryState> TakeRetryState(Interpreter& in);
// Has a failed statement run next. It continues from `before`, or from its beginning if that is null.
void BeginAgain(Interpreter& in, const Step* step, const std::shared_ptr<const RetryState>& before);
// Gives the statement its state back, because the error is raised in it again.
void PutBack(Interpreter& in, const RetryState& taken);

// Call this when an error leaves the string that EXECUTE runs. The EXECUTE then raises the error.
void LeaveText(Interpreter& in);
// Returns the first step of an EXECUTE's string. If a retry runs the same string again, that is the
// statement that failed.
const Step* FirstStepOfText(Interpreter& in, Line& text);

}  // namespace vlt
