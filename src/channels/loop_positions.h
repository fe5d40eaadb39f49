// Where SELECT loops stand in their files.
//
// A channel has a single position, and whatever the body of a loop does on the channel moves it. So each loop has a
// position of its own, after the record that it got last:
// - A WRITE, a REMOVE, another loop, and a READ of that same record leave it there.
// - A READ of another record in the body takes the loop along, so that programs can read on or skip a group. A READ in
//   the condition, or in a function or trigger that runs while the loop fetches a record, doesn't.
// - The loop passes over a record that the program moves ahead, through any channel, while the loop stands at it. It also
//   passes over those that its own channel has added since the loop began.
//
// Usually the channel still stands where the loop does. Only when something else moves it, the loop gets a way back.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/text_set.h"
#include "channels/state.h"

namespace vlt {

struct LoopPlace {
  PositionRestorer
      back;  // leads the channel to the loop's position; empty while the channel stands there
  // The record at which the loop stands, by its first key, and its place in the order of the loop's key. Known as soon as
  // something may move the channel or change the file.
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
  std::string path;  // of its file
  int key = 0;       // the loop reads in the order of this one
  bool hasBegun = false;
  bool isFetching = false;  // a record; otherwise the body runs
  bool hasFetched = true;   // false if an error has kept the loop from its next record

  // Records to pass over, by their first keys. What a transaction has changed in the set is noted until its end.
  TextSet done;
  struct Change {
    std::string record;
    bool isAdded;
  };
  std::vector<Change> changes;

  // Nothing has changed its position, or what it passes over.
  bool IsUndisturbed() const { return hasBegun && !back && left.empty() && done.IsEmpty(); }
};

// What the machine that has the file is told with each request.
struct LoopsOfPartner {
  int count = 0;  // of the loops that are open on the channel
  int key = 0;    // of the innermost one
  bool isFetching = false;
  bool reads = false;   // the request is that loop's own
  bool begins = false;  // and its first one

  template <class Fields>  // devices/remote/fields.h: one that writes or one that reads
  void Describe(Fields& f) {
    f.Short(count);
    f.Short(key);
    for (bool* is : {&isFetching, &reads, &begins}) f.Byte(*is);
  }
};

class LoopPositions {
 public:
  // The loop is over when the caller releases its position.
  std::shared_ptr<LoopPosition> Begin(const Channel& channel, int key);

  LoopsOfPartner Describe(const Channel& channel, const Request& request) const;
  // Opens and closes the channel's loops accordingly. Returns the Request::loop.
  uint32_t Take(Channel& channel, const LoopsOfPartner& loops);

  // Before a loop reads: leads the channel to the loop's position.
  void Resume(Channel& channel, const Request& request) {
    if (request.loop != 0) GoToLoop(channel, request);
  }
  // The running statement has failed. If it is retried, this way takes the channel back, and the loops with it.
  PositionRestorer WithLoops(const Channel& channel, PositionRestorer back) const;

  // A read by a statement or, with Request::loop, by a loop.
  Answer Read(Channel& channel, const Request& request, std::string_view& record);
  // The channel moves on after a READ, as by POSITION=.
  void TakeAlong(const Channel& channel);

  // Before something else than a READ moves the channel: a function, or IND= ahead of the statement's own work.
  void BeforeMove(Channel& channel) {
    if (!open_.empty()) [[unlikely]]
      NoteBeforeMove(channel);
  }
  // Around each WRITE and REMOVE. Those that fail leave all loops where they are.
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

  // At the end of a transaction
  void Commit();
  void RollBack();

  // Leads the channel to the loop's position if something else has moved it.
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

  std::vector<std::shared_ptr<LoopPosition>> open_;  // the innermost one last
  uint32_t lastNumber_ = 0;
};

inline LoopPositions& LoopsOf(Interpreter& in) {
  return *StateOf(in).loops;
}

}  // namespace vlt
