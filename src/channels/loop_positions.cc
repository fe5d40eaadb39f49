#include "channels/loop_positions.h"

#include <algorithm>
#include <ranges>

#include "channels/callback_locks.h"
#include "channels/saved_positions.h"
#include "channels/state.h"
#include "channels/statements.h"

namespace vlt {
namespace {

bool IsOn(const LoopPosition& loop, const Channel& channel) {
  return loop.serial == channel.serial && !loop.followsChannel;
}

bool IsOnFileOf(const LoopPosition& loop, const Channel& channel) {
  return IsOn(loop, channel) ||
         (!channel.kind.isPrivate && !loop.followsChannel && loop.path == channel.path);
}

// Called when a READ takes the loop to another record, or to the place where that record would be.
void Leave(LoopPosition& loop) {
  if (loop.left.empty()) loop.left = loop.record;
  loop.record.clear();
  loop.back = nullptr;
}

void Change(LoopPosition& loop, const std::string& record, bool isDone, bool isInTransaction) {
  const bool hasChanged = isDone ? loop.done.Insert(record) : loop.done.Remove(record);
  if (hasChanged && isInTransaction) loop.changes.push_back({record, isDone});
}

// Records where the loop stands. A record that was removed is still known from before.
// Requires: the channel stands at the record that the loop got last.
void Remember(LoopPosition& loop, Channel& channel) {
  if (!loop.hasBegun) return;
  std::string record = channel.PlaceInKey(0);
  if (record.empty()) return;
  loop.place = loop.key == 0 ? record : channel.PlaceInKey(loop.key);
  loop.record = std::move(record);
}

bool HasMoved(const LoopPosition& loop, Channel& channel, const std::string& record) {
  return record != loop.record || (loop.key > 0 && channel.PlaceInKey(loop.key) != loop.place);
}

// Marks the channel's position. If the running statement has moved the channel already, it may have to go back to
// another position, which is secured first.
void MarkPosition(Channel& channel) {
  SavedPositions& positions = PositionsOf(channel.in);
  positions.Secure(channel.in, false);
  positions.Moves(channel.in, channel);
  channel.MarkPosition();
}

PositionRestorer WayToHere(Channel& channel) {
  MarkPosition(channel);
  PositionRestorer back = channel.SavePosition(true);
  channel.MarkPosition();
  return back;
}

}  // namespace

std::shared_ptr<LoopPosition> LoopPositions::Begin(const Channel& channel, int key) {
  ForgetOver();
  auto loop = std::make_shared<LoopPosition>();
  if (++lastNumber_ == 0) ++lastNumber_;
  loop->number = lastNumber_;
  loop->serial = channel.serial;
  loop->followsChannel = channel.HasLoopsElsewhere();
  loop->path = channel.path;
  loop->key = key;
  loop->inTrigger = channel.inTrigger;
  return open_.emplace_back(std::move(loop));
}

void LoopPositions::ForgetOver() {
  std::erase_if(open_, [](const auto& loop) { return loop.use_count() == 1; });
}

uint32_t LoopPositions::AnnouncedNumber(uint32_t loop) const {
  const LoopPosition* const found = Find(loop);
  return found ? found->announced : 0;
}

void LoopPositions::TakeOver(uint32_t loop, uint32_t announced) {
  LoopPosition* const found = Find(loop);
  if (found && announced) found->announced = announced;
}

void LoopPositions::TakeOver(const Channel& channel, uint32_t announced) {
  for (const auto& loop : open_)
    if (loop->serial == channel.serial && loop->isFetching && !loop->inTrigger &&
        loop->announced == 0)
      return TakeOver(loop->number, announced);
}

bool LoopPositions::IsInterrupted(const Channel& channel) const {
  return std::ranges::any_of(open_, [&](const auto& loop) {
    return loop->serial == channel.serial && loop->isFetching && !loop->inTrigger;
  });
}

LoopsOfPartner LoopPositions::Describe(const Channel& channel, const Request& request) {
  LoopsOfPartner loops;
  for (const auto& loop : open_) {
    if (loop->serial != channel.serial || loop.use_count() == 1) continue;
    if (loop->announced == 0) loop->announced = loop->number;
    loops.open.push_back({loop->announced, loop->key});
    loops.isFetching = loop->isFetching || loop->awaitsRetry || channel.inTrigger;
    loops.reads = loop->number == request.loop;
    if (std::exchange(loop->mustReturn, false) && !loops.reads) loops.returnsTo = loop->announced;
  }
  if (loops.open.size() > LoopsOfPartner::kMost)
    loops.open.erase(loops.open.begin(), loops.open.end() - LoopsOfPartner::kMost);
  return loops;
}

uint32_t LoopPositions::Synchronize(Channel& channel, const LoopsOfPartner& loops) {
  auto& open = channel.partnersLoops;
  auto rest = loops.open.begin();  // both lists have the same order
  std::erase_if(open, [&](const auto& loop) {
    const auto found =
        std::ranges::find(rest, loops.open.end(), loop->announced, &LoopsOfPartner::Loop::number);
    if (found == loops.open.end()) return true;
    rest = found + 1;
    return false;
  });
  const auto target = std::ranges::find(open, loops.returnsTo, &LoopPosition::announced);
  if (target != open.end()) GoBack(channel, **target);
  for (; rest != loops.open.end(); ++rest)
    open.emplace_back(Begin(channel, rest->key))->announced = rest->number;
  if (open.empty()) return 0;
  open.back()->isFetching = loops.isFetching;
  return loops.reads ? open.back()->number : 0;
}

LoopPosition* LoopPositions::Innermost(const Channel& channel) const {
  const auto found = std::ranges::find_if(open_ | std::views::reverse,
                                          [&](const auto& loop) { return IsOn(*loop, channel); });
  return found == open_.rend() ? nullptr : found->get();
}

LoopPosition* LoopPositions::Find(uint32_t number) const {
  if (number == 0 || open_.empty()) return nullptr;
  if (open_.back()->number == number) return open_.back().get();
  const auto found =
      std::ranges::find_if(open_, [&](const auto& loop) { return loop->number == number; });
  return found == open_.end() ? nullptr : found->get();
}

bool LoopPositions::StandsOther(const Channel& channel, const LoopPosition* mover) const {
  return std::ranges::any_of(open_, [&](const auto& loop) {
    return loop.get() != mover && !loop->back && IsOn(*loop, channel);
  });
}

// Called when the channel has left the place where loops stand: all of them but `mover` get a restorer for it.
void LoopPositions::KeepPlaces(Channel& channel, const LoopPosition* mover, PositionRestorer back) {
  for (const auto& loop : open_) {
    if (loop.get() == mover || loop->back || !IsOn(*loop, channel)) continue;
    if (!back) back = channel.SavePosition(true);
    loop->back = back;
  }
}

void LoopPositions::GoBack(Channel& channel, LoopPosition& loop) {
  if (!loop.back || !IsOn(loop, channel)) return;
  ForgetOver();
  if (StandsOther(channel, &loop)) KeepPlaces(channel, &loop, WayToHere(channel));
  std::exchange(loop.back, nullptr)();
}

void LoopPositions::GoToLoop(Channel& channel, const Request& request) {
  LoopPosition* const loop = Find(request.loop);
  if (!loop || !loop->hasBegun || !IsOn(*loop, channel)) return;
  if (channel.HasRecordLock()) {
    // The read would return the locked record again. That is right only if it is another record than the loop's own, to
    // which the body has looked ahead.
    const std::string held = channel.PlaceInKey(0);
    const bool isAhead = !loop->back && !loop->left.empty() && held != loop->left;
    if (!isAhead || loop->done.Contains(held)) OnRecordUnlocked(channel);
  }
  if (!loop->back) return;
  GoBack(channel, *loop);
  // If the record was locked when the position was saved, the next read would return it again.
  const bool isAhead = !loop->left.empty() && loop->record != loop->left;
  if (!isAhead) channel.ReleaseRecordLock();
}

PositionRestorer LoopPositions::WithLoops(const Channel& channel, PositionRestorer back) const {
  std::vector<std::pair<std::weak_ptr<LoopPosition>, LoopPlace>> places;
  for (const auto& loop : open_) {
    if (!IsOn(*loop, channel)) continue;
    places.emplace_back(loop, *loop);
    if (!loop->hasFetched)
      places.back().second.back = nullptr;  // it will stand where the channel does
  }
  if (places.empty()) return back;
  return [back = std::move(back), places = std::move(places)] {
    back();
    for (const auto& [loop, place] : places)
      if (const auto live = loop.lock()) static_cast<LoopPlace&>(*live) = place;
  };
}

Answer LoopPositions::Read(Channel& channel, const Request& request, std::string_view& record) {
  if (open_.empty()) [[likely]]
    return WaitForRecord(channel, request, record);
  LoopPosition* const own = Find(request.loop);
  if (own && own->IsUndisturbed() && open_.size() == 1)
    return WaitForRecord(channel, request, record);
  ForgetOver();
  LoopPosition* const inner = Innermost(channel);
  if (!own && !inner) return WaitForRecord(channel, request, record);
  const bool isInBody = inner && !inner->isFetching && !channel.inTrigger;
  LoopPosition* const mover = own ? own : isInBody ? inner : nullptr;  // the loop that goes along

  const PositionRestorer back = NoteBeforeRead(channel, mover);
  if (own && own->back) {  // a trigger has moved the channel since Resume
    KeepPlaces(channel, own, back);
    GoBack(channel, *own);
  }
  Answer answer = WaitForRecord(channel, request, record);
  const auto mustSkip = [&] {
    return answer == Answer::kDone && own && !own->done.IsEmpty() &&
           own->done.Contains(channel.PlaceInKey(0));
  };
  if (mustSkip()) {
    Request next = request;  // which may name the loop's first record
    next.by = RecordBy::kOrder;
    next.key = {};
    next.isBegin = false;
    do answer = WaitForRecord(channel, next, record);
    while (mustSkip());
  }

  if (answer == Answer::kDone) {
    KeepPlaces(channel, mover, back);
    if (own)
      NoteFetched(channel, *own);
    else if (mover)
      Follow(channel, *mover);
  } else if (answer == Answer::kNoRecord && request.by == RecordBy::kKey &&
             request.statement != Token::Find) {
    // The READ leaves its key where such a record would be. The channel's other keys stay where they are.
    KeepPlaces(channel, mover, back);
    const int key = request.keyNumber >= 0 ? request.keyNumber : channel.defaultKey;
    if (!own && mover && mover->key == key) Leave(*mover);
  } else if (answer == Answer::kEnd) {
    KeepPlaces(channel, own, back);  // the search for a record may have moved a table's channel
  }
  return answer;
}

// Returns a restorer for other loops that stand where the channel does. It is made in advance, since a READ by a key
// that doesn't exist would leave none.
PositionRestorer LoopPositions::NoteBeforeRead(Channel& channel, LoopPosition* mover) {
  if (StandsOther(channel, mover)) {
    RememberAll(channel);
    return WayToHere(channel);
  }
  if (mover && !mover->isFetching && !mover->back) {
    Remember(*mover, channel);
    MarkPosition(channel);
  }
  return {};
}

void LoopPositions::NoteFetched(Channel& channel, LoopPosition& loop) {
  if (!std::exchange(loop.hasBegun, true)) loop.followsChannel |= channel.PlaceInKey(0).empty();
  loop.left.clear();
}

// Called when the body has read a record.
void LoopPositions::Follow(Channel& channel, LoopPosition& loop) {
  const std::string record = channel.PlaceInKey(0);
  if (record.empty() || record != loop.record)
    Leave(loop);
  else if (!HasMoved(loop, channel, record))
    loop.back = nullptr;  // the channel stands where the loop does again
  else if (!loop.back)
    loop.back = channel.SavePosition(true);
}

void LoopPositions::TakeAlong(const Channel& channel) {
  LoopPosition* const inner = Innermost(channel);
  if (inner && !inner->isFetching && !channel.inTrigger) inner->back = nullptr;
}

void LoopPositions::Commit() {
  for (const auto& loop : open_) loop->changes.clear();
}

void LoopPositions::RollBack() {
  for (const auto& loop : open_) {
    for (auto& [record, isAdded] : loop->changes | std::views::reverse)
      isAdded ? loop->done.Remove(record) : loop->done.Insert(record);
    loop->changes.clear();
  }
}

void LoopPositions::RememberAll(Channel& channel) {
  for (const auto& loop : open_)
    if (!loop->back && IsOn(*loop, channel)) Remember(*loop, channel);
}

void LoopPositions::NoteBeforeMove(Channel& channel) {
  ForgetOver();
  if (!StandsOther(channel, nullptr)) return;
  RememberAll(channel);
  KeepPlaces(channel, nullptr, WayToHere(channel));
}

void LoopPositions::NoteBeforeChange(Channel& channel) {
  ForgetOver();
  bool standsHere = false;
  for (const auto& loop : open_) {
    if (loop->back || !IsOnFileOf(*loop, channel)) continue;
    Channel* const own = IsOn(*loop, channel) ? &channel : FindSerial(channel.in, loop->serial);
    if (own) Remember(*loop, *own);
    standsHere |= own == &channel;
  }
  if (standsHere) MarkPosition(channel);
}

void LoopPositions::NoteWritten(Channel& channel) {
  const std::string record = channel.PlaceInKey(0);
  for (const auto& loop : open_) {
    if (!IsOnFileOf(*loop, channel)) continue;
    const bool isOwn = IsOn(*loop, channel);
    const bool hasMoved = record.empty() || HasMoved(*loop, channel, record);
    const bool wasGot = record == loop->record ? hasMoved : record == loop->left;
    if (!record.empty() &&
        (wasGot || channel.hasMadeRecord))  // it may come in the place of one that was removed
      Change(*loop, record, wasGot || isOwn, channel.IsInTransaction());
    if (isOwn && hasMoved && !loop->back) loop->back = channel.SavePosition(true);
  }
}

}  // namespace vlt
