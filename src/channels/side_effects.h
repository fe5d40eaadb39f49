// Side effects of the running statement, which a retry must not repeat.
//
// A statement that fails may be retried: by RETRY, SETERR *RETRY or ERR=*RETRY, by RUN at the prompt, or automatically
// because something was busy. Then it begins where it began the first time:
// - Its channels go back to where it found them (saved_positions.h).
// - If a trigger label after the work, such as POST_WRITE, has refused, the work itself is done: a record or file has
//   been written, removed, emptied or locked. Only that label runs again, unless the program has changed the record or
//   the file in the meantime.
// - If the statement was interrupted while it waited for others, and functions or labels have run for its values, it
//   continues with those values.
// core/attempt.h records how far the statement itself has come.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "channels/saved_positions.h"
#include "channels/state.h"
#include "channels/trigger.h"

namespace vlt {

// How often this program has changed the file, through any of its channels, and rolled back a transaction.
struct FileChanges {
  uint64_t writes = 0, removals = 0, rollBacks = 0;
};

struct SideEffect {
  // Work that a retry doesn't repeat
  enum Kind : uint8_t {
    kSupplied,  // the label PRE_READ has returned the record
    kWritten,
    kDone,  // removed, emptied, locked or unlocked: only the label after that work is left
    kPrinted,
    kSent,       // a part of a string, to a device that remembers that part (kinds/device.cc)
    kWorkedOut,  // only the statement's values
  };

  Kind kind{};
  const Step* step = nullptr;  // the statement that has done it,
  int run = 0;                 // and its run: Interpreter::nestedRuns

  // Channel and record. The strings of a request live only as long as its statement, so this struct has copies of them.
  Request request;
  std::string key;
  uint64_t serial = 0;  // of the channel, whose number may be reused
  std::string path;

  PositionRestorer forward;  // moves the channel to where the work left it

  std::string given;    // what the statement was to write
  std::string record;   // the same after PRE_WRITE, or the record that PRE_READ has returned
  FileChanges changes;  // when the statement failed: has the program changed more since?
  bool isOver = false;  // the label after the work has run without an error

  bool isEarlier = false;  // done by an earlier attempt of a statement that is being retried
  bool isFound = false;    // and the retry has reached this work again

  PositionList moves;  // only for kPrinted and kWorkedOut: how items and values have moved channels

  // Only for kWorkedOut: what else the request refers to
  std::vector<std::string> texts;
  WorkedOut workedOut;
  std::shared_ptr<SelectionLoop> selection;
  LineReference branch;  // ERR=
};
using SideEffectPtr = std::shared_ptr<SideEffect>;

class SideEffects {
 public:
  // Call this when the statement reads its channel clause, or when NEXT RECORD continues with another record.
  void Begin(Interpreter& in) {
    if (!all_.empty()) [[unlikely]]
      Drop(in, false);
    PositionsOf(in).EndStatement(in);
  }
  void End(Interpreter& in) {  // of the statement, or of a part
    Drop(in, true);
    PositionsOf(in).EndStatement(in);
  }

  SideEffectPtr Add(Interpreter& in, SideEffect::Kind kind, std::string_view given,
                    std::string_view record);
  // Returns this work if an earlier attempt of the statement has done it, or null. Each attempt gets it only once.
  SideEffectPtr Earlier(const Interpreter& in, SideEffect::Kind kind) const {
    return all_.empty() ? nullptr : FindEarlier(in, kind);
  }

  // Call these when the statement has failed. Take() removes what it has done from this object.
  void NotePrinted(Interpreter& in);
  SideEffectList Take(Interpreter& in);
  void PutBack(const SideEffectList& taken) { all_.insert(all_.end(), taken.begin(), taken.end()); }
  // Call this when the statement is retried. Its step may have changed from `was` to `now`.
  void TakeUp(Interpreter& in, const SideEffectList& before, const Step* was, const Step* now);
  void Reassign(const Step* was, const Step* now);
  // Call this when the statement is interrupted while it waits for others.
  void KeepValues(Interpreter& in);
  // Returns the values with which the statement continues after such an interruption, or null if there are none.
  SideEffectPtr Interrupted(Interpreter& in) {
    return all_.empty() ? nullptr : FindInterrupted(in);
  }
  bool RestoreRequest(Interpreter& in, Request& request);  // fills the request
  bool IsEmpty() const { return all_.empty(); }
  // Returns true at the limit of what is kept for a retry: a SELECT that skips records would keep something for each.
  bool AreMany(Interpreter& in) const {
    return all_.size() + PositionsOf(in).Size() >= kMostRecords;
  }
  void Replace(const Channel& old, const Channel& now);  // during a read

 private:
  SideEffectPtr FindInterrupted(Interpreter& in);
  SideEffect& AddFor(Interpreter& in, SideEffect::Kind kind, const Request& request);
  SideEffectPtr FindEarlier(const Interpreter& in, SideEffect::Kind kind) const;
  void Drop(Interpreter& in, bool alsoEarlier);
  // Asserts what holds whenever a statement ends, fails or is retried, in debug builds.
  void CheckState() const;

  std::vector<SideEffectPtr> all_;
};

inline SideEffects& SideEffectsOf(Interpreter& in) {
  return *StateOf(in).sideEffects;
}

// If anything is kept for a retry, the end of the running statement will drop it.
void RequestEnd(Interpreter& in);

// Copies the strings of a request, which live until the end of the statement, and makes it refer to the copies.
// Requires: `texts` is empty, and lives as long as the request.
void KeepTexts(Request& request, std::vector<std::string>& texts);

// Runs the trigger label after the work, unless it has run without an error in an earlier attempt.
void RunLabelAfter(Interpreter& in, Channel& channel, SideEffectPtr sideEffect, Label label);
void RunLabelAfter(Interpreter& in, Channel& channel, Label label);
// If an earlier attempt of the statement at the cursor has done its work, runs only the label that is left (none if the
// channel is closed), skips the statement and returns true. Returns false if the program may have undone that work
// since.
bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Label label);
// Returns true if the file still has what was written there, and the request means the same record.
bool StandsStill(Interpreter& in, const SideEffect& written, const Request& request);

}  // namespace vlt
