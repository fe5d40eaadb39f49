// Positions of SELECT loops in their files.
//
// A channel has a single position, and whatever the body of a loop does on the channel moves it. So each loop has a
// position of its own, after the record that it got last:
// - A WRITE, a REMOVE, another loop, and a READ of that same record leave it there.
// - A READ of another record in the body takes the loop along, so that programs can read on or skip a group. A READ in
//   the condition, or in a function or trigger that runs while the loop fetches a record, doesn't.
// - The loop skips a record that the program moves ahead, through any channel, while the loop stands at it. It also
//   skips those that its own channel has added since the loop began.
//
// Usually the channel still stands where the loop does. Only if something else moves it, the loop gets a function that
// restores its position.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/text_set.h"
#include "channels/state.h"

namespace vlt {

struct LoopPlace {
  // Moves the channel to the loop's position. Empty while the channel stands there.
  PositionRestorer back;
  // First key of the record at which the loop stands, and the record's place in the order of the loop's key. Known as
  // soon as something may move the channel or change the file.
  std::string record, place;
  // The record that the loop got last, if a READ in the body has taken the loop to another one.
  std::string left;
};

struct LoopPosition : LoopPlace {
  uint32_t number = 0;  // see Request::loop
  uint64_t serial = 0;  // of the channel
  // The loop is always where the channel stands: the kind can't tell its records apart, or another machine has them and
  // keeps the loop's position itself.
  bool followsChannel = false;
  std::string path;        // of its file
  int key = 0;             // the loop reads in the order of this one
  bool inTrigger = false;  // the channel's trigger program has begun it
  bool hasBegun = false;
  bool isFetching = false;   // a record; otherwise the body runs
  bool hasFetched = true;    // false if an error has kept the loop from its next record
  bool awaitsRetry = false;  // the error came after the record: RETRY gets that one again

  // For a file on another machine: the number by which that machine knows this loop, or 0 until it knows it.
  uint32_t announced = 0;
  // With the next request, that machine moves its channel back to the loop's record.
  bool mustReturn = false;

  // Records to skip, by their first keys. Changes to this set within a transaction are recorded until its end.
  TextSet done;
  struct Change {
    std::string record;
    bool isAdded;
  };
  std::vector<Change> changes;

  // Returns true if nothing has changed its position, or the records that it skips.
  bool IsUndisturbed() const { return hasBegun && !back && left.empty() && done.IsEmpty(); }
};

// Sent with each request to the machine that has the file.
struct LoopsOfPartner {
  static constexpr int kMost = 1000;
  struct Loop {
    uint32_t number = 0;
    int key = 0;
  };
  // The loops on the channel, the innermost last. If there are too many, the outermost ones are missing.
  std::vector<Loop> open;
  // Before the request, the channel returns to the record of the loop with this number. 0 means none.
  uint32_t returnsTo = 0;
  bool isFetching = false;  // the innermost loop is fetching a record
  bool reads = false;       // the innermost loop makes this request

  template <class Fields>  // FieldWriter or FieldReader (devices/remote/fields.h)
  void Describe(Fields& f) {
    int count = static_cast<int>(open.size());
    f.Short(count);
    open.resize(static_cast<size_t>(std::clamp(count, 0, kMost)));
    for (Loop& loop : open) {
      f.Long(loop.number);
      f.Short(loop.key);
    }
    f.Long(returnsTo);
    for (bool* is : {&isFetching, &reads}) f.Byte(*is);
  }
};

class LoopPositions {
 public:
  // Returns the position of a new loop. The loop is over when the caller releases it.
  std::shared_ptr<LoopPosition> Begin(const Channel& channel, int key);

  // Returns the number by which the machine that has the file knows the loop with this Request::loop, or 0 if it
  // doesn't.
  uint32_t AnnouncedNumber(uint32_t loop) const;
  // A retried SELECT is a new loop. If it gets the record that the earlier loop has read, without a new request, it
  // takes over that loop's number.
  void TakeOver(uint32_t loop, uint32_t announced);
  // The same for the loop that is about to get that record, while a trigger program runs before.
  void TakeOver(const Channel& channel, uint32_t announced);
  // For the channel's trigger program: returns true if it runs while a loop is about to get a record.
  bool IsInterrupted(const Channel& channel) const;
  // Call this exactly once for each request to the machine that has the file: it marks the loops as announced.
  LoopsOfPartner Describe(const Channel& channel, const Request& request);
  // Opens and closes loops on the channel to match those of the machine that sends the request, and moves the channel
  // back to the record of the loop `returnsTo`. Returns the Request::loop.
  uint32_t Synchronize(Channel& channel, const LoopsOfPartner& loops);

  // Call this before a loop reads. Moves the channel to the loop's position.
  void Resume(Channel& channel, const Request& request) {
    if (request.loop != 0) GoToLoop(channel, request);
  }
  // Returns a function for the retry of a failed statement: it calls `back`, which moves the channel back, and restores
  // the positions of the channel's loops.
  PositionRestorer WithLoops(const Channel& channel, PositionRestorer back) const;

  // Reads for a statement or, with Request::loop, for a loop.
  Answer Read(Channel& channel, const Request& request, std::string_view& record);
  // Call this after a READ has moved the channel further, as by POSITION=. The loop in whose body it stands goes along.
  void TakeAlong(const Channel& channel);

  // Call this before something other than a READ moves the channel: a function, or IND= before the statement's own
  // work.
  void BeforeMove(Channel& channel) {
    if (!open_.empty()) [[unlikely]]
      NoteBeforeMove(channel);
  }
  // Call these around each WRITE and REMOVE, the second one only after success: those that fail leave all loops where
  // they are.
  void BeforeChange(Channel& channel) {
    if (!open_.empty()) [[unlikely]]
      NoteBeforeChange(channel);
  }
  void AfterWrite(Channel& channel) {
    if (!open_.empty()) [[unlikely]]
      NoteWritten(channel);
  }
  void AfterRemove(Channel& channel) {
    if (!open_.empty()) [[unlikely]]
      KeepPlaces(channel, nullptr, {});
  }

  // Call these at the end of a transaction.
  void Commit();
  void RollBack();

  // Moves the channel to the loop's position if something else has moved it away.
  void GoBack(Channel& channel, LoopPosition& loop);

 private:
  void ForgetOver();
  void GoToLoop(Channel& channel, const Request& request);
  LoopPosition* Innermost(const Channel& channel) const;
  LoopPosition* Find(uint32_t number) const;
  void RememberAll(Channel& channel);
  PositionRestorer NoteBeforeRead(Channel& channel, LoopPosition* mover);
  void NoteFetched(Channel& channel, LoopPosition& loop);
  void Follow(Channel& channel, LoopPosition& loop);
  void NoteBeforeMove(Channel& channel);
  void NoteBeforeChange(Channel& channel);
  void NoteWritten(Channel& channel);
  bool StandsOther(const Channel& channel, const LoopPosition* mover) const;
  void KeepPlaces(Channel& channel, const LoopPosition* mover, PositionRestorer back);

  std::vector<std::shared_ptr<LoopPosition>> open_;  // the innermost loop last
  uint32_t lastNumber_ = 0;
};

inline LoopPositions& LoopsOf(Interpreter& in) {
  return *StateOf(in).loops;
}

}  // namespace vlt
