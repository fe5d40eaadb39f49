// What a statement has done to its channels before it came to its end.
//
// One that fails may run again: by RETRY, SETERR *RETRY or ERR=*RETRY, by RUN at the prompt, or by itself because
// something was busy. Then it begins from where it began the first time:
// - Channels that it has read go back, and the same records come again. Who goes on elsewhere finds them behind the
//   record that failed, and so leaves it out.
// - What it has written, removed, emptied or locked before a label such as POST_WRITE refused is done. Only that label runs
//   again, unless the program has changed the record or the file meanwhile.
// - A function or method that gives a value is a part of its statement, and so is what it has read, also by several
//   statements. One that has written something isn't taken back: it would do so twice.
// - One that is interrupted while it waits for others goes on with the values that it has, when functions or labels have
//   run for them.
// How far the statement itself has come stands in core/attempt.h.
//
// Nearly all statements come to their end. So a channel merely notes its place when it is moved. The way back is made
// when something else may move the channel: a program or function within the statement, or whoever deals with the error.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "channels/state.h"
#include "channels/trigger.h"

namespace vlt {

// So often the running program has changed a file, by whatever channel, and taken back a transaction.
struct FileChanges {
  uint64_t writes = 0, removals = 0, rollBacks = 0;
};

struct Deed {
  // Work that is not done twice.
  enum Kind : uint8_t {
    kMove,      // none: the channel only goes back
    kSupplied,  // the record came from the label PRE_READ
    kWritten,
    kDone,  // removed, emptied, locked or unlocked: of that statement only the label behind it is left
    kPrinted,
    kSent,       // a part of a text, to a device that has kept what it was (kinds/device.cc)
    kWorkedOut,  // nothing but its values
  };

  Kind kind = kMove;
  const Step* step = nullptr;  // the statement that has done it,
  int run = 0;                 // and in which run: Interpreter::nestedRuns

  // On which channel, and which record of it. The texts of a request live no longer than its statement, so what they
  // say is kept beside it.
  Request request;
  std::string key;
  uint64_t serial = 0;  // of the channel: another one may get its number
  std::string path;

  WayBack back;     // takes the channel to where it stood before the work
  WayBack forward;  // takes it to where the work left it

  std::string given;    // what the statement was to write
  std::string record;   // what the label PRE_WRITE has made of it, or PRE_READ has given
  FileChanges changes;  // when the statement failed: has the program changed more since?
  bool isOver = false;  // the label behind the work has run, and had no objection

  bool isEarlier = false;  // the statement runs again, and this was done the time before
  bool isFound = false;    // and now it has come to this work again

  DeedList moves;  // only of kPrinted and kWorkedOut: how items and values have moved channels

  // Only of kWorkedOut: what else the request points to.
  std::vector<std::string> texts;
  WorkedOut workedOut;
  std::shared_ptr<SelectionLoop> selection;
  LineReference branch;  // ERR=
};
using DeedPtr = std::shared_ptr<Deed>;

// That come only once and are kept for the case that their reader runs again: a server within a function would keep all.
constexpr size_t kMostRecords = 1000;

class Deeds {
 public:
  // The statement reads its channel clause, or NEXT RECORD goes on to another record.
  void Begin(Interpreter& in) {
    if (!all_.empty()) [[unlikely]]
      Drop(in, false);
    LeaveMoved(in);
  }
  // Before the running statement moves a channel.
  void Moves(Interpreter& in, Channel& channel) {
    if (moved_ == &channel && IsNow(in) && !hasRead_) return;
    Note(in, channel);
  }
  // To a record that it names, wherever the channel stood.
  void MovesToNamed(Interpreter& in, Channel& channel) {
    Moves(in, channel);
    isNamed_ = !channel.kind.comesOnce;
  }
  // Behind a record that comes only once the next one has a way back of its own.
  void HasRead(const Channel& channel) { hasRead_ = channel.kind.comesOnce; }
  // When it runs again, it gets something else: an end that was told, an answer to INPUT. Only a function around it begins
  // with the same.
  void HasUsed(Interpreter& in, const Channel& channel) {
    if (channel.kind.comesOnce) LeaveMoved(in);
  }
  // Something else may move it now; not `anyway`: it matters only if the statement has moved it already.
  void Secure(Interpreter& in, bool anyway) {
    if (moved_) MakeWayBack(in, anyway);
  }

  DeedPtr Add(Interpreter& in, Deed::Kind kind, std::string_view given, std::string_view record);
  // The same was done the time before. Null: it was not.
  DeedPtr Earlier(const Interpreter& in, Deed::Kind kind) const {
    return all_.empty() ? nullptr : FindEarlier(in, kind);
  }

  void End(Interpreter& in) {  // of the statement, or of a part
    Drop(in, true);
    LeaveMoved(in);
  }

  // Something runs within the statement.
  void BeginInner(Interpreter& in);
  void Writes(Interpreter& in);
  int SetWritten(int run) { return std::exchange(written_, run); }
  // It has given the statement a value.
  void TakeOver(Interpreter& in);

  // An item is printed. What stands there may be taken back, and then channels go back to where the first one began;
  // else the next one begins here.
  void EndItem(Interpreter& in);
  void GoBehind(Interpreter& in, const Deed& done);

  // It has failed.
  void NotePrinted(Interpreter& in);
  DeedList Take(Interpreter& in);
  void PutBack(Interpreter& in, const DeedList& taken);
  // It runs again; the step that it had may be another one now.
  void TakeUp(Interpreter& in, const DeedList& before, const Step* was, const Step* now);
  void AreOf(const Step* was, const Step* now);
  // It is interrupted while it waits for others.
  void KeepValues(Interpreter& in);
  // It goes on with the values that it had then, if there are any.
  DeedPtr Interrupted(Interpreter& in) { return all_.empty() ? nullptr : FindInterrupted(in); }
  bool GoesOn(Interpreter& in, Request& request);  // which is filled
  bool IsEmpty() const { return all_.empty(); }
  bool AreMany() const { return all_.size() >= kMostRecords; }
  void Replace(const Channel& old, Channel& now);  // while it is read
  void Forget(const Channel& channel) {            // it is closed, or belongs to somebody else
    if (moved_ == &channel) moved_ = nullptr;
  }

 private:
  bool IsNow(const Interpreter& in) const { return step_ == in.step && run_ == in.nestedRuns; }
  DeedPtr FindInterrupted(Interpreter& in);
  void Note(Interpreter& in, Channel& channel);
  void MakeWayBack(Interpreter& in, bool anyway);
  // In the running statement, to where it stood first: a second one would lead less far. But what comes only once has a
  // way back for each record.
  bool HasWayBack(const Interpreter& in, const Channel& channel) const;
  Deed& AddFor(Interpreter& in, Deed::Kind kind, const Request& request);
  void AddMove(Interpreter& in, int number, uint64_t serial, WayBack back);
  DeedPtr FindEarlier(const Interpreter& in, Deed::Kind kind) const;
  void Drop(Interpreter& in, bool alsoEarlier);
  void LeaveMoved(Interpreter& in) {
    if (moved_ && run_ > 0 && run_ == in.nestedRuns) KeepForOuter(in);
    moved_ = nullptr;
  }
  // What is true whenever a statement ends, fails or begins again: for debug builds.
  void CheckState(Interpreter& in) const;
  DeedList MovesUpToHere(const Interpreter& in) const;
  void KeepForOuter(Interpreter& in);
  void KeepWaysForOuter(Interpreter& in);

  Channel* moved_ = nullptr;  // by this statement, and nothing else has happened since
  const Step* step_ = nullptr;
  int run_ = 0;
  bool isNamed_ = false, hasRead_ = false;
  int number_ = 0;  // of that channel
  uint64_t serial_ = 0;
  std::vector<DeedPtr> all_;

  // Where the channels stood that an inner run has moved by statements which are over. No way back: it has gone to a
  // named record first, and would do so again.
  struct Kept {
    int run = 0;
    int number = 0;
    uint64_t serial = 0;
    WayBack back;
    size_t ways = 0;  // that it consists of: see HasWayBack
    void Add(WayBack way);
  };
  Kept* FindKept(int run, uint64_t serial);
  Kept* ToKeep(Interpreter& in, int run, const Channel& channel);
  std::vector<Kept> kept_;
  int written_ = 0;  // the innermost run that has written something
};

inline Deeds& DeedsOf(Interpreter& in) {
  return *StateOf(in).deeds;
}

// The texts of a request live until the end of the statement, and now as long as these.
void KeepTexts(Request& request, std::vector<std::string>& texts);

// The label that has its say behind the work, unless it had it the time before.
void RunLabelBehind(Interpreter& in, Channel& channel, DeedPtr deed, Label label);
void RunLabelBehind(Interpreter& in, Channel& channel, Label label);
// The statement at the cursor did its work the time before, and nothing but the label is left to do.
bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Label label);
// The file still has what was written there, and the request means the same record.
bool StandsStill(Interpreter& in, const Deed& written, const Request& request);

}  // namespace vlt
