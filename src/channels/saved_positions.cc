/*
 * Holds a single mark, in moved_, for the channel that the statement moved last, and a list of
 * restorers, in all_, for what must outlive that mark. Another channel's move, a printed item or a
 * call of Secure turns the mark into a list entry. When a statement inside a function ends, its
 * entries become ended ones, and TakeOver hands these to the calling statement by lowering their
 * run by one. After a failure, Take empties the list of the statement's entries, and GoBack runs
 * them from the newest to the oldest.
 */
#include "channels/saved_positions.h"

#include <cassert>
#include <ranges>

#include "channels/loop_positions.h"
#include "channels/statements.h"

namespace vlt {
namespace {

Channel* ChannelOf(Interpreter& in, const SavedPosition& position) {
  return LiveOne(in, position.number, position.serial);
}

// A restorer can point into its channel, as that of ReplayBuffer does, so it must not run once the
// channel is closed or its number has passed to another one.
void Lead(Interpreter& in, const SavedPosition& position, const PositionRestorer& way) {
  if (way && ChannelOf(in, position)) CatchError(in, way);
}

// Removes the positions that pass the test from the list, and returns them.
template <typename Test>
PositionList TakeOut(PositionList& list, Test test) {
  PositionList taken;
  std::erase_if(list, [&](const auto& position) {
    const bool isOut = test(*position);
    if (isOut) taken.push_back(position);
    return isOut;
  });
  return taken;
}

}  // namespace

Channel* LiveOne(Interpreter& in, int number, uint64_t serial) {
  Channel* const channel = number == kDataLines ? &DataLines(in) : FindChannel(in, number);
  return channel && channel->serial == serial ? channel : nullptr;
}

// The newest restorer runs first, as in GoBack. At the limit the whole chain is dropped, not just
// its oldest part. ToKeep then finds `back` empty and adds nothing more to this position.
void SavedPosition::Add(PositionRestorer way) {
  if (!way) return;
  if (back)
    back = [before = std::move(back), last = std::move(way)] { last(), before(); };
  else
    back = std::move(way);
  if (++ways == kMostRecords) back = nullptr;
}

bool SavedPositions::IsSound(Interpreter& in) const {
  // Code that closes a channel calls Forget. Of the DATA lines, only those of the running program can be found.
  if (moved_ && number_ != kDataLines && LiveOne(in, number_, serial_) != moved_) return false;
  // A channel that can go back has at most one restorer for each run, counted separately for ended
  // and running statements. Forward-only channels are exempt, since each of their records has its
  // own.
  return std::ranges::all_of(all_, [&](const auto& position) {
    const Channel* const channel = ChannelOf(in, *position);
    if (!position->back || !channel || channel->kind.isForwardOnly) return true;
    return std::ranges::count_if(all_, [&](const auto& other) {
             return other->back && other->run == position->run &&
                    other->serial == position->serial && other->hasEnded == position->hasEnded;
           }) == 1;
  });
}

void SavedPositions::Note(Interpreter& in, Channel& channel) {
  // There is only one mark, so the previous one must become a restorer before MarkPosition and the
  // assignments below overwrite it.
  Secure(in, true);
  if (HasRestorer(in, channel)) return;
  channel.MarkPosition();
  moved_ = &channel;
  step_ = in.step;
  run_ = in.nestedRuns;
  isNamed_ = false;
  number_ = channel.number;
  serial_ = channel.serial;
  hasRead_ = false;
  // A channel clause ends the statement before it, except for the clause of a function. So a statement whose function
  // reads has to end by itself.
  if (!in.errors.functions.empty()) in.RequestBrief(kPendingAgain);
}

bool SavedPositions::HasRestorer(const Interpreter& in, const Channel& channel) const {
  return !channel.kind.isForwardOnly && std::ranges::any_of(all_, [&](const auto& position) {
    return !position->hasEnded && position->run == in.nestedRuns &&
           position->serial == channel.serial && position->back;
  });
}

void SavedPositions::MakeRestorer(Interpreter& in, bool anyway) {
  // The mark is from an earlier statement or another run, so it is no position of the running
  // statement. LeaveMoved keeps it only if it belongs to a function's run that is still the
  // current one.
  if (!IsNow(in)) return LeaveMoved(in);
  Channel& channel = *std::exchange(moved_, nullptr);
  PositionRestorer back = channel.SavePosition(anyway);
  if (!back) return;
  all_.push_back(std::make_shared<SavedPosition>(SavedPosition{
      .run = in.nestedRuns, .number = number_, .serial = serial_, .back = std::move(back)}));
  in.Request(kPendingAgain);
}

SavedPosition* SavedPositions::FindEnded(int run, uint64_t serial) const {
  const auto found = std::ranges::find_if(all_, [&](const auto& position) {
    return position->hasEnded && position->run == run && position->serial == serial;
  });
  return found == all_.end() ? nullptr : found->get();
}

// Returns the position to which a restorer of a statement that ends is added, or null if that restorer isn't needed.
SavedPosition* SavedPositions::ToKeep(Interpreter& in, int run, const Channel& channel) {
  // A write in this run or in one inside it forbids a retry of its reads: with written_ 2, runs 1
  // and 2 keep nothing more.
  if (written_ >= run) return nullptr;
  // For a channel that can go back, the first position suffices. A forward-only one collects
  // further restorers, unless its chain was dropped at the limit.
  if (SavedPosition* const first = FindEnded(run, channel.serial))
    return channel.kind.isForwardOnly && first->back ? first : nullptr;
  std::erase_if(
      all_, [&](const auto& position) { return position->hasEnded && !ChannelOf(in, *position); });
  return all_
      .emplace_back(std::make_shared<SavedPosition>(SavedPosition{
          .run = run, .number = channel.number, .serial = channel.serial, .hasEnded = true}))
      .get();
}

// Removes and returns the positions of the running statement, and of code within it. Within a function, the list keeps
// the first one of each channel for the statement around the function.
PositionList SavedPositions::TakeOwn(Interpreter& in) {
  PositionList own = TakeOut(all_, [&](const SavedPosition& position) {
    return !position.hasEnded && position.run >= in.nestedRuns;
  });
  for (const auto& position : own) {
    // Run 0 has no function around it, and positions of deeper runs belong to code that was left,
    // so neither is kept for a caller.
    if (position->run == 0 || position->run != in.nestedRuns || !position->back) continue;
    const Channel* const channel = ChannelOf(in, *position);
    if (SavedPosition* const kept = channel ? ToKeep(in, position->run, *channel) : nullptr)
      kept->Add(position->back);
  }
  assert(IsSound(in));
  return own;
}

void SavedPositions::KeepMoved(Interpreter& in) {
  Channel* const channel = LiveOne(in, number_, serial_);
  // ToKeep makes an entry even for a named record. Its empty `back` keeps later statements from
  // registering a position as the channel's first, which a retry doesn't need.
  SavedPosition* const kept = channel ? ToKeep(in, run_, *channel) : nullptr;
  if (kept && !isNamed_) kept->Add(channel->SavePosition(true));
}

void SavedPositions::BeginInner(Interpreter& in) {
  // Forgets writes of earlier functions at this depth. With written_ 2 and nestedRuns 1 it becomes
  // 1, so the new run 2 starts as one that has written nothing.
  written_ = std::min(written_, in.nestedRuns);
  if (!all_.empty())
    std::erase_if(all_, [&](const auto& position) {
      return position->hasEnded && position->run > in.nestedRuns;
    });
}

void SavedPositions::Writes(Interpreter& in) {
  // The maximum keeps a write of an inner run in force for the runs around it.
  written_ = std::max(written_, in.nestedRuns);
}

void SavedPositions::TakeOver(Interpreter& in) {
  // The run of the function that has just returned; nestedRuns is the caller's again.
  const int run = in.nestedRuns + 1;
  const auto isNew = [&](const Channel* channel) {
    return channel && written_ < run && !HasRestorer(in, *channel);
  };
  // Most functions read a single record, and leave the channel there.
  if (moved_ && run_ == run) {
    if (FindEnded(run, serial_)) {
      KeepMoved(in);
      moved_ = nullptr;
    } else if (isNamed_ || !isNew(LiveOne(in, number_, serial_))) {
      moved_ = nullptr;
    } else {
      // The function's only mark passes to the calling statement as it is, which saves making a
      // restorer.
      step_ = in.step;
      run_ = in.nestedRuns;
      in.RequestBrief(kPendingAgain);
    }
  }
  if (all_.empty()) return;
  // Positions of still deeper runs are removed here as well, and the loop below passes over them.
  const PositionList ended = TakeOut(all_, [&](const SavedPosition& position) {
    return position.hasEnded && position.run >= run;
  });
  if (ended.empty()) return;
  for (const auto& position : ended) {
    const Channel* const channel = ChannelOf(in, *position);
    if (position->run != run || !position->back || !isNew(channel)) continue;
    // The position of the statement that failed in the function leads back less far.
    if (!channel->kind.isForwardOnly)
      std::erase_if(all_, [&](const auto& other) {
        return other->run == run && other->serial == position->serial;
      });
    position->run = in.nestedRuns;
    position->hasEnded = false;
    all_.push_back(position);
    in.Request(kPendingAgain);
  }
  // GoBack goes through the list backwards, so deeper runs must come last to be undone first. The
  // sort is stable because the order within a run matters, too.
  if (!std::ranges::is_sorted(all_, {}, &SavedPosition::run))
    std::ranges::stable_sort(all_, {}, &SavedPosition::run);
}

void SavedPositions::EndItem(Interpreter& in) {
  // Makes `back` from the old mark before the loop moves the mark to where the channel stands now.
  Secure(in, true);
  for (const auto& position : all_) {
    if (position->hasEnded || position->run != in.nestedRuns) continue;
    Channel* const channel = ChannelOf(in, *position);
    if (!channel) continue;
    channel->MarkPosition();
    position->forward = channel->SavePosition(true);
  }
}

PositionList SavedPositions::UpToHere(const Interpreter& in) const {
  PositionList items;
  for (const auto& position : all_)
    if (!position->hasEnded && position->run == in.nestedRuns && position->forward)
      items.push_back(position);
  return items;
}

void SavedPositions::GoForward(Interpreter& in, const PositionList& items) {
  for (const auto& position : items) {
    Lead(in, *position, position->forward);
    // The statement may fail again after these items, so their positions rejoin the list under the
    // current run, with `back` unchanged.
    position->run = in.nestedRuns;
    all_.push_back(position);
  }
  if (!items.empty()) in.Request(kPendingAgain);
}

PositionList SavedPositions::Take(Interpreter& in) {
  if (all_.empty()) return {};
  // Finds only what is in the list: a mark still in moved_ has to go through Secure first. Copies
  // for the calling statement are made in here, before the loop restorers are added below.
  PositionList taken = TakeOwn(in);
  for (const auto& position : taken)
    if (const Channel* const channel = position->back ? ChannelOf(in, *position) : nullptr)
      position->back = LoopsOf(in).WithLoops(*channel, std::move(position->back));
  return taken;
}

void SavedPositions::GoBack(Interpreter& in, const PositionList& taken) {
  // The order matters for ReplayBuffer. If records 1 and 2 were read, the second restorer puts
  // back 2, then the first puts back 1, and both are repeated. The other way round, the second
  // would erase record 1 again.
  for (const auto& position : taken | std::views::reverse) Lead(in, *position, position->back);
  assert(IsSound(in));
}

// Nothing has been read from the channel before, so it stands where the restorers of the old one lead.
void SavedPositions::Replace(const Channel& old, Channel& now) {
  // The restorers made below lead to this mark, so it has to be set first.
  now.MarkPosition();
  if (moved_ == &old) {
    moved_ = &now;
    serial_ = now.serial;
  }
  for (const auto& position : all_) {
    if (position->hasEnded || position->serial != old.serial) continue;
    position->serial = now.serial;
    // It leads to a place in the old channel, which means nothing for the new one; EndItem makes
    // another.
    position->forward = nullptr;
    if (position->back) position->back = now.SavePosition(true);
  }
}

}  // namespace vlt
