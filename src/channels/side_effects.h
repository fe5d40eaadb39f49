// What a statement has done before it came to its end.
//
// One that fails may run again: by RETRY, SETERR *RETRY or ERR=*RETRY, by RUN at the prompt, or by itself because
// something was busy. Then it begins from where it began the first time:
// - Its channels go back to where it found them (saved_positions.h).
// - What it has written, removed, emptied or locked before a label such as POST_WRITE refused is done. Only that label runs
//   again, unless the program has changed the record or the file meanwhile.
// - One that is interrupted while it waits for others goes on with the values that it has, when functions or labels have
//   run for them.
// How far the statement itself has come stands in core/attempt.h.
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

// So often the running program has changed a file, by whatever channel, and taken back a transaction.
struct FileChanges {
  uint64_t writes = 0, removals = 0, rollBacks = 0;
};

struct SideEffect {
  // Work that is not done twice.
  enum Kind : uint8_t {
    kSupplied,  // the record came from the label PRE_READ
    kWritten,
    kDone,  // removed, emptied, locked or unlocked: of that statement only the label behind it is left
    kPrinted,
    kSent,       // a part of a text, to a device that has kept what it was (kinds/device.cc)
    kWorkedOut,  // nothing but its values
  };

  Kind kind{};
  const Step* step = nullptr;  // the statement that has done it,
  int run = 0;                 // and in which run: Interpreter::nestedRuns

  // On which channel, and which record of it. The texts of a request live no longer than its statement, so what they
  // say is kept beside it.
  Request request;
  std::string key;
  uint64_t serial = 0;  // of the channel: another one may get its number
  std::string path;

  PositionRestorer forward;  // takes the channel to where the work left it

  std::string given;    // what the statement was to write
  std::string record;   // what the label PRE_WRITE has made of it, or PRE_READ has given
  FileChanges changes;  // when the statement failed: has the program changed more since?
  bool isOver = false;  // the label behind the work has run, and had no objection

  bool isEarlier = false;  // the statement runs again, and this was done the time before
  bool isFound = false;    // and now it has come to this work again

  PositionList moves;  // only of kPrinted and kWorkedOut: how items and values have moved channels

  // Only of kWorkedOut: what else the request points to.
  std::vector<std::string> texts;
  WorkedOut workedOut;
  std::shared_ptr<SelectionLoop> selection;
  LineReference branch;  // ERR=
};
using SideEffectPtr = std::shared_ptr<SideEffect>;

class SideEffects {
 public:
  // The statement reads its channel clause, or NEXT RECORD goes on to another record.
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
  // The same was done the time before. Null: it was not.
  SideEffectPtr Earlier(const Interpreter& in, SideEffect::Kind kind) const {
    return all_.empty() ? nullptr : FindEarlier(in, kind);
  }

  // It has failed.
  void NotePrinted(Interpreter& in);
  SideEffectList Take(Interpreter& in);
  void PutBack(const SideEffectList& taken) { all_.insert(all_.end(), taken.begin(), taken.end()); }
  // It runs again; the step that it had may be another one now.
  void TakeUp(Interpreter& in, const SideEffectList& before, const Step* was, const Step* now);
  void AreOf(const Step* was, const Step* now);
  // It is interrupted while it waits for others.
  void KeepValues(Interpreter& in);
  // It goes on with the values that it had then, if there are any.
  SideEffectPtr Interrupted(Interpreter& in) {
    return all_.empty() ? nullptr : FindInterrupted(in);
  }
  bool GoesOn(Interpreter& in, Request& request);  // which is filled
  bool IsEmpty() const { return all_.empty(); }
  // A SELECT that passes over records would keep something for each of them.
  bool AreMany(Interpreter& in) const {
    return all_.size() + PositionsOf(in).Size() >= kMostRecords;
  }
  void Replace(const Channel& old, const Channel& now);  // while it is read

 private:
  SideEffectPtr FindInterrupted(Interpreter& in);
  SideEffect& AddFor(Interpreter& in, SideEffect::Kind kind, const Request& request);
  SideEffectPtr FindEarlier(const Interpreter& in, SideEffect::Kind kind) const;
  void Drop(Interpreter& in, bool alsoEarlier);
  // What is true whenever a statement ends, fails or begins again: for debug builds.
  void CheckState() const;

  std::vector<SideEffectPtr> all_;
};

inline SideEffects& SideEffectsOf(Interpreter& in) {
  return *StateOf(in).sideEffects;
}

// Has the end of the running statement drop what is kept for a retry, if anything is.
void RequestEnd(Interpreter& in);

// The texts of a request live until the end of the statement, and now as long as these.
void KeepTexts(Request& request, std::vector<std::string>& texts);

// The label that has its say behind the work, unless it had it the time before.
void RunLabelBehind(Interpreter& in, Channel& channel, SideEffectPtr sideEffect, Label label);
void RunLabelBehind(Interpreter& in, Channel& channel, Label label);
// The statement at the cursor did its work the time before, and nothing but the label is left to do.
bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Label label);
// The file still has what was written there, and the request means the same record.
bool StandsStill(Interpreter& in, const SideEffect& written, const Request& request);

}  // namespace vlt
