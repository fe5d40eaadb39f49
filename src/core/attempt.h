// The running statement's attempt: how far it has come, and whether it tries again.
//
// A statement that fails may run again: by RETRY, SETERR *RETRY or ERR=*RETRY, by RUN at the prompt, behind an
// interruption, or by itself because others hold what it needs. What it has done is not done again: it takes its
// RetryState along on all these ways, and begins where it failed.
//
// While something is busy it is looked at again and again, as long as MayWait says. Mostly the whole statement begins
// anew for that. Once code of the program has run in its midst, such as a function among its values, it waits where it
// is (RunOrRetryWhileBusy).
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

// `++` or `--` behind a name: due behind the statement, unless it fails.
struct DeferredIncrement {
  Place place;
  int by;
};

// The same, of a part that is done. If the statement fails behind it, it may run again much later: the value may be gone
// by then.
struct KeptIncrement : DeferredIncrement {
  std::weak_ptr<const LifetimeToken> existence;
  uint32_t arraysGone;
};

// Of a statement that does several things one after the other. It notes how far it is, and nothing when it comes to
// its end.
struct Progress {
  uint32_t part = 0;                      // it works on this one: a file of OPEN, an item of PRINT
  uint32_t element = 0;                   // and on this element of an array
  uint64_t channel = 0;                   // where PRINT has what is done: see Channel::serial
  LineReference branch;                   // ERR= of the parts before
  std::vector<KeptIncrement> increments;  // of these
  bool HasBegun() const { return part || element; }
};

// Where an error has led out of a text that EXECUTE runs.
struct LeftText {
  const Step* statement;  // that runs the text
  std::string code;
  const Step* step;  // the text's own statement that failed
  size_t place;      // where that stands in the code
  Progress at;
  std::shared_ptr<const LeftText> inner;  // of that statement, when it runs a text itself
};

using SideEffectList = std::vector<std::shared_ptr<SideEffect>>;   // see channels/side_effects.h
using PositionList = std::vector<std::shared_ptr<SavedPosition>>;  // see channels/saved_positions.h

// What a statement has done on its channels, and where it found them.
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

// Each run within another one has its own.
class Attempt {
 public:
  Progress at;                 // when it runs again: where it begins
  const Step* next = nullptr;  // the next statement, when that is the same once more
  bool ranCode = false;        // of the program, in the midst of the statement
  bool gaveUp = false;         // the waiting is over, whatever time is left

  // Whether what was busy is looked at once more: the one answer to that. The time begins with the first question.
  bool MayWait(int milliseconds);
  bool IsWaiting() const { return since_ != 0; }
  // Something in it must be cleared when the statement ends. Whoever sets `at` clears that himself.
  bool IsKept() const { return next || since_ || gaveUp; }
  void EndWaiting() {
    since_ = 0;
    gaveUp = false;
  }

 private:
  int64_t since_ = 0;
};

// Adds up what is due now. `before`: so many stay due.
void ApplyIncrements(Interpreter& in, size_t before);
// A part or element is done, and its increments count, whatever comes. `before`: so many stood in front of the parts.
void KeepIncrements(Interpreter& in, size_t before = 0);
// All parts are done.
void EndParts(Interpreter& in);

// What the running statement has done, now that it fails or is interrupted. Null for nothing.
std::shared_ptr<RetryState> TakeRetryState(Interpreter& in);
// The statement that failed comes next, and takes up what it has half done (null for nothing).
void BeginAgain(Interpreter& in, const Step* step, const std::shared_ptr<const RetryState>& before);
// The same error is raised once more.
void PutBack(Interpreter& in, const RetryState& taken);

// An error leads out of the text in which the running statement stands, to the one that runs the text.
void LeaveText(Interpreter& in);
// Where that one begins with the same text, when it runs again.
const Step* FirstStepOfText(Interpreter& in, Line& text);

}  // namespace vlt
