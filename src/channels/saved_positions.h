// Saved positions: where a statement has found its channels, in case it is retried.
//
// A statement that fails may be retried (side_effects.h). Then its channels go back to where it found them, and it
// reads the same records again. An error handler that continues elsewhere finds them after the record that failed.
//
// A function or method that returns a value is a part of its statement, and so are all its reads. So within a function,
// the first position of each channel outlives the statement that moved it. But a function that has written something
// isn't undone, since a retry would write twice.
//
// Nearly all statements succeed. So a channel only marks its position before a move. The function that restores it is
// made when something else may move the channel: a program or function within the statement, or an error handler.
#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "channels/state.h"

namespace vlt {

struct SavedPosition {
  int run = 0;          // of the statement that moved the channel: Interpreter::nestedRuns
  int number = 0;       // of the channel
  uint64_t serial = 0;  // of the channel, whose number may be reused

  // Returns to where the statement found the channel. Empty if the statement has ended and went to a record that it
  // names: it would go there again.
  PositionRestorer back;
  // Goes to where the last item of a PRINT, or the values worked out so far, left the channel.
  PositionRestorer forward;

  // The statement has ended, but the statement around its function may still fail. Such a position is the first of its
  // channel in that run. On a forward-only channel, `back` combines several restorers: one for each record.
  bool hasEnded = false;
  size_t ways = 0;

  void Add(PositionRestorer way);
};

// Limit of the records of forward-only channels that are kept for a retry. Without it, a server within a function would
// keep all records.
constexpr size_t kMostRecords = 1000;

// Returns null if the channel is closed, also if its number belongs to another channel now.
Channel* LiveOne(Interpreter& in, int number, uint64_t serial);

class SavedPositions {
 public:
  // Call this before the running statement moves a channel.
  void Moves(Interpreter& in, Channel& channel) {
    if (moved_ == &channel && IsNow(in) && !hasRead_) return;
    Note(in, channel);
  }
  // Call this instead if the statement moves the channel to a record that it names, wherever the channel stood.
  void MovesToNamed(Interpreter& in, Channel& channel) {
    Moves(in, channel);
    isNamed_ = !channel.kind.isForwardOnly;
  }
  // Call this after a read. On a forward-only channel, the next record gets a restorer of its own.
  void HasRead(const Channel& channel) { hasRead_ = channel.kind.isForwardOnly; }
  // Call this if a retry of the statement gets something else: an end of file that was reported, or an answer to INPUT,
  // isn't repeated. It is repeated only if the statement around the running function is retried.
  void HasUsed(Interpreter& in, const Channel& channel) {
    if (channel.kind.isForwardOnly) LeaveMoved(in);
  }
  // Call this before something else may move the channel. Without `anyway`, it matters only if the statement has moved
  // the channel already.
  void Secure(Interpreter& in, bool anyway) {
    if (moved_) MakeRestorer(in, anyway);
  }

  // Call this when the statement, or a part of it, has ended or begins again.
  void EndStatement(Interpreter& in) {
    if (HasAny()) [[unlikely]]
      TakeOwn(in);
    LeaveMoved(in);
  }

  // Call this before other code runs within the statement, such as a function.
  void BeginInner(Interpreter& in);
  // Call this when the running code writes something.
  void Writes(Interpreter& in);
  int SetWritten(int run) { return std::exchange(written_, run); }
  // Call this when the code within the statement has returned a value. Its reads are a part of the statement then.
  void TakeOver(Interpreter& in);

  // Call this after each printed item. If the statement is retried after that item, channels go to where it left them.
  void EndItem(Interpreter& in);
  PositionList UpToHere(const Interpreter& in) const;
  void GoForward(Interpreter& in, const PositionList& items);

  // Call this when the statement has failed.
  PositionList Take(Interpreter& in);
  // The statement raises the same error again.
  void PutBack(const PositionList& taken) { all_.insert(all_.end(), taken.begin(), taken.end()); }
  // The statement is retried.
  void GoBack(Interpreter& in, const PositionList& taken);

  // Returns true if a statement that hasn't ended has a position to which a retry goes back.
  bool HasAny() const { return !std::ranges::all_of(all_, &SavedPosition::hasEnded); }
  size_t Size() const { return all_.size(); }
  void Replace(const Channel& old, Channel& now);  // during a read
  void Forget(const Channel& channel) {            // it is closed, or belongs to another owner
    if (moved_ == &channel) moved_ = nullptr;
  }

 private:
  bool IsNow(const Interpreter& in) const { return step_ == in.step && run_ == in.nestedRuns; }
  void Note(Interpreter& in, Channel& channel);
  void MakeRestorer(Interpreter& in, bool anyway);
  // A second restorer in the same statement would lead back less far. On a forward-only channel, each record needs its
  // own, so this returns false.
  bool HasRestorer(const Interpreter& in, const Channel& channel) const;
  void LeaveMoved(Interpreter& in) {
    if (moved_ && run_ > 0 && run_ == in.nestedRuns) KeepMoved(in);
    moved_ = nullptr;
  }
  PositionList TakeOwn(Interpreter& in);
  SavedPosition* FindEnded(int run, uint64_t serial) const;
  SavedPosition* ToKeep(Interpreter& in, int run, const Channel& channel);
  void KeepMoved(Interpreter& in);
  bool IsSound(Interpreter& in) const;  // always true when a statement ends, fails or is retried

  // The channel that this statement has moved last, if nothing else has happened since
  Channel* moved_ = nullptr;
  const Step* step_ = nullptr;
  int run_ = 0;
  bool isNamed_ = false, hasRead_ = false;
  int number_ = 0;  // of that channel
  uint64_t serial_ = 0;

  PositionList all_;
  int written_ = 0;  // the innermost run that has written something: see SetWritten in core/ports.h
};

inline SavedPositions& PositionsOf(Interpreter& in) {
  return *StateOf(in).positions;
}

}  // namespace vlt
