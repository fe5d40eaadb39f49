// Where a statement has found its channels, in case it is retried.
//
// A statement that fails may be retried (side_effects.h). Then its channels go back to where it found them, and it reads
// the same records again. An error handler that continues elsewhere finds them after the record that failed.
//
// A function or method that returns a value is a part of its statement, and so are all its reads. So within a function,
// the first position of each channel outlives the statement that moved it. But a function that has written something
// isn't undone, since a retry would write twice.
//
// Nearly all statements succeed. So a channel only notes its place before a move. The way back is made when something
// else may move the channel: a program or function within the statement, or an error handler.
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
  uint64_t serial = 0;  // another channel may get its number

  // To where the statement found the channel. Empty if the statement has ended and went to a record that it names: it
  // would go there again.
  PositionRestorer back;
  PositionRestorer
      forward;  // to where the last item of a PRINT, or the values worked out so far, left it

  // The statement has ended, but the one around its function may fail. Such a position is the first of its channel in
  // that run. If records come only once, its way back consists of several: one for each of them.
  bool hasEnded = false;
  size_t ways = 0;

  void Add(PositionRestorer way);
};

// So many records that come only once are kept for a retry. Without a limit, a server within a function would keep all.
constexpr size_t kMostRecords = 1000;

// Null if the channel is closed, or another one has its number.
Channel* LiveOne(Interpreter& in, int number, uint64_t serial);

class SavedPositions {
 public:
  // Call this before the running statement moves a channel.
  void Moves(Interpreter& in, Channel& channel) {
    if (moved_ == &channel && IsNow(in) && !hasRead_) return;
    Note(in, channel);
  }
  // The same if it moves to a record that it names, wherever the channel stood.
  void MovesToNamed(Interpreter& in, Channel& channel) {
    Moves(in, channel);
    isNamed_ = !channel.kind.isForwardOnly;
  }
  // If records come only once, the next one gets a way back of its own.
  void HasRead(const Channel& channel) { hasRead_ = channel.kind.isForwardOnly; }
  // A retry gets something else: an end of file that was reported, or an answer to INPUT, doesn't come again. Only a
  // function around the statement begins with the same.
  void HasUsed(Interpreter& in, const Channel& channel) {
    if (channel.kind.isForwardOnly) LeaveMoved(in);
  }
  // Call this before something else may move the channel. Without `anyway`, it matters only if the statement has moved
  // the channel already.
  void Secure(Interpreter& in, bool anyway) {
    if (moved_) MakeRestorer(in, anyway);
  }

  // The statement, or a part of it, has ended or begins anew.
  void EndStatement(Interpreter& in) {
    if (HasAny()) [[unlikely]]
      TakeOwn(in);
    LeaveMoved(in);
  }

  // Call this before other code runs within the statement, such as a function.
  void BeginInner(Interpreter& in);
  // The running code writes something.
  void Writes(Interpreter& in);
  int SetWritten(int run) { return std::exchange(written_, run); }
  // The code within the statement has returned a value. So its reads are a part of the statement.
  void TakeOver(Interpreter& in);

  // An item is printed. If the statement is retried after it, channels go to where it left them.
  void EndItem(Interpreter& in);
  PositionList UpToHere(const Interpreter& in) const;
  void GoBehind(Interpreter& in, const PositionList& items);

  // The statement has failed.
  PositionList Take(Interpreter& in);
  // It raises the same error again.
  void PutBack(const PositionList& taken) { all_.insert(all_.end(), taken.begin(), taken.end()); }
  // It is retried.
  void GoBack(Interpreter& in, const PositionList& taken);

  // A statement that hasn't ended has a position to which a retry goes back.
  bool HasAny() const { return !std::ranges::all_of(all_, &SavedPosition::hasEnded); }
  size_t Size() const { return all_.size(); }
  void Replace(const Channel& old, Channel& now);  // while it is read
  void Forget(const Channel& channel) {            // it is closed, or belongs to another owner
    if (moved_ == &channel) moved_ = nullptr;
  }

 private:
  bool IsNow(const Interpreter& in) const { return step_ == in.step && run_ == in.nestedRuns; }
  void Note(Interpreter& in, Channel& channel);
  void MakeRestorer(Interpreter& in, bool anyway);
  // A second way back in the same statement would lead less far. Not if records come only once: each has its own.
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
