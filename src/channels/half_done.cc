#include "channels/half_done.h"

#include <algorithm>
#include <cassert>
#include <ranges>

#include "channels/loop_positions.h"
#include "channels/state.h"
#include "channels/statements.h"

namespace vlt {
namespace {

Channel* LiveOne(Interpreter& in, int number, uint64_t serial) {
  Channel* channel = number == kDataLines ? &DataLines(in) : FindChannel(in, number);
  return channel && channel->serial == serial ? channel : nullptr;
}

Channel* ChannelOf(Interpreter& in, const Deed& deed) {
  return LiveOne(in, deed.request.number, deed.serial);
}

void Lead(Interpreter& in, const Deed& deed, const WayBack& way) {
  if (way && ChannelOf(in, deed)) Protected(in, way);
}

FileChanges ChangesOf(Interpreter& in, const std::string& path) {
  FileChanges changes{.rollBacks = StateOf(in).rollBacks};
  for (const auto& channel : StateOf(in).open) {
    if (channel->path != path) continue;
    changes.writes += channel->writes;
    changes.removals += channel->removals;
  }
  return changes;
}

}  // namespace

void Deeds::CheckState([[maybe_unused]] Interpreter& in) const {
  // Who closes a channel tells it here. Of DATA lines only those of the running program are at hand.
  assert(!moved_ || number_ == kDataLines || LiveOne(in, number_, serial_) == moved_);
  for ([[maybe_unused]] const DeedPtr& deed : all_) {
    assert(!deed->isFound || deed->isEarlier);
    assert(!deed->isEarlier || !deed->back);  // that way was gone before the statement began again
    // To where the channel stood first; a second way would lead less far.
    [[maybe_unused]] const Channel* const channel = LiveOne(in, deed->request.number, deed->serial);
    assert(!deed->back || !channel || channel->kind.comesOnce ||
           std::ranges::count_if(all_, [&](const DeedPtr& other) {
             return other->back && other->run == deed->run && other->serial == deed->serial;
           }) == 1);
  }
}

void Deeds::Note(Interpreter& in, Channel& channel) {
  Secure(in, true);
  if (HasWayBack(in, channel)) return;
  channel.NotePlace();
  moved_ = &channel;
  step_ = in.step;
  run_ = in.nestedRuns;
  isNamed_ = false;
  number_ = channel.number;
  serial_ = channel.serial;
  hasRead_ = false;
  // Where a function reads, no channel clause tells that the statement begins.
  if (!in.errors.functions.empty()) in.RequestBrief(kPendingAgain);
}

bool Deeds::HasWayBack(const Interpreter& in, const Channel& channel) const {
  return !channel.kind.comesOnce && std::ranges::any_of(all_, [&](const DeedPtr& deed) {
    return deed->run == in.nestedRuns && deed->serial == channel.serial && deed->back;
  });
}

void Deeds::AddMove(Interpreter& in, int number, uint64_t serial, WayBack back) {
  auto deed = std::make_shared<Deed>();
  deed->step = in.step;
  deed->run = in.nestedRuns;
  deed->request.number = number;
  deed->serial = serial;
  deed->back = std::move(back);
  in.Request(kPendingAgain);
  all_.push_back(std::move(deed));
}

void Deeds::MakeWayBack(Interpreter& in, bool anyway) {
  if (!IsNow(in)) return LeaveMoved(in);
  Channel& channel = *std::exchange(moved_, nullptr);
  if (WayBack back = channel.ToNotedPlace(anyway)) AddMove(in, number_, serial_, std::move(back));
}

DeedPtr Deeds::Add(Interpreter& in, Deed::Kind kind, std::string_view given,
                   std::string_view record) {
  Secure(in, true);
  auto deed = std::make_shared<Deed>();
  deed->kind = kind;
  deed->step = in.step;
  deed->run = in.nestedRuns;
  const Request& request = CurrentRequest(in);
  deed->request = {.channel = request.channel,
                   .number = request.number,
                   .statement = request.statement,
                   .by = request.by,
                   .index = request.index,
                   .keyNumber = request.keyNumber,
                   .hasErr = request.hasErr,
                   .busy = request.busy,
                   .branch = request.branch};
  deed->key = request.key;
  deed->request.key = deed->key;
  deed->given = given;
  deed->record = record;
  if (Channel* channel = deed->request.channel) {
    deed->serial = channel->serial;
    deed->path = channel->path;
    channel->NotePlace();
    deed->forward = channel->ToNotedPlace(true);
  }
  all_.push_back(deed);
  in.Request(kPendingAgain);
  return deed;
}

DeedPtr Deeds::FindEarlier(const Interpreter& in, Deed::Kind kind) const {
  for (const DeedPtr& deed : all_) {
    if (!deed->isEarlier || deed->isFound || deed->kind != kind || deed->step != in.step) continue;
    deed->isFound = true;
    return deed;
  }
  return nullptr;
}

void Deeds::Drop(Interpreter& in, bool alsoEarlier) {
  KeepWaysForOuter(in);
  std::erase_if(all_, [&](const DeedPtr& deed) {
    return deed->run >= in.nestedRuns && (alsoEarlier || !deed->isEarlier);
  });
  CheckState(in);
}

Deeds::Kept* Deeds::FindKept(int run, uint64_t serial) {
  const auto found = std::ranges::find_if(
      kept_, [&](const Kept& kept) { return kept.run == run && kept.serial == serial; });
  return found == kept_.end() ? nullptr : &*found;
}

// Null: nothing more is wanted of that one.
Deeds::Kept* Deeds::ToKeep(Interpreter& in, int run, const Channel& channel) {
  if (written_ >= run) return nullptr;
  if (Kept* const kept = FindKept(run, channel.serial))
    return channel.kind.comesOnce && kept->back ? kept : nullptr;
  std::erase_if(kept_, [&](const Kept& kept) { return !LiveOne(in, kept.number, kept.serial); });
  return &kept_.emplace_back(Kept{run, channel.number, channel.serial, nullptr});
}

void Deeds::Kept::Add(WayBack way) {
  if (!way) return;
  if (back)
    back = [before = std::move(back), last = std::move(way)] { last(), before(); };
  else
    back = std::move(way);
  if (++ways == kMostRecords) back = nullptr;
}

void Deeds::KeepWaysForOuter(Interpreter& in) {
  if (in.nestedRuns == 0) return;
  for (const DeedPtr& deed : all_) {
    if (deed->run != in.nestedRuns || !deed->back) continue;
    const Channel* const channel = ChannelOf(in, *deed);
    if (Kept* const kept = channel ? ToKeep(in, deed->run, *channel) : nullptr)
      kept->Add(deed->back);
  }
}

void Deeds::KeepForOuter(Interpreter& in) {
  Channel* const channel = LiveOne(in, number_, serial_);
  Kept* const kept = channel ? ToKeep(in, run_, *channel) : nullptr;
  if (kept && !isNamed_) kept->Add(channel->ToNotedPlace(true));
}

void Deeds::BeginInner(Interpreter& in) {
  written_ = std::min(written_, in.nestedRuns);
  if (!kept_.empty())
    std::erase_if(kept_, [&](const Kept& kept) { return kept.run > in.nestedRuns; });
}

void Deeds::Writes(Interpreter& in) {
  written_ = std::max(written_, in.nestedRuns);
}

void Deeds::TakeOver(Interpreter& in) {
  const int run = in.nestedRuns + 1;
  const auto isNew = [&](const Channel* channel) {
    return channel && written_ < run && !HasWayBack(in, *channel);
  };
  // Mostly it has read a single record, and the channel stands there still.
  if (moved_ && run_ == run) {
    if (FindKept(run, serial_)) {
      KeepForOuter(in);
      moved_ = nullptr;
    } else if (isNamed_ || !isNew(LiveOne(in, number_, serial_))) {
      moved_ = nullptr;
    } else {
      step_ = in.step;
      run_ = in.nestedRuns;
      in.RequestBrief(kPendingAgain);
    }
  }
  if (kept_.empty()) return;
  for (Kept& kept : kept_) {
    const Channel* const channel = LiveOne(in, kept.number, kept.serial);
    if (kept.run != run || !kept.back || !isNew(channel)) continue;
    // That of the statement which has failed there leads less far.
    if (!channel->kind.comesOnce)
      std::erase_if(all_, [&](const DeedPtr& deed) {
        return deed->run == run && deed->kind == Deed::kMove && deed->serial == kept.serial;
      });
    AddMove(in, kept.number, kept.serial, std::move(kept.back));
  }
  std::erase_if(kept_, [&](const Kept& kept) { return kept.run >= run; });
  const auto runOf = [](const DeedPtr& deed) { return deed->run; };
  if (!std::ranges::is_sorted(all_, {}, runOf)) std::ranges::stable_sort(all_, {}, runOf);
}

DeedList Deeds::Take(Interpreter& in) {
  // One that names its record finds it from anywhere.
  Secure(in, CurrentRequest(in).by == RecordBy::kOrder);
  NotePrinted(in);
  if (all_.empty()) return {};
  KeepWaysForOuter(in);  // the function may deal with the error, and go on elsewhere
  const auto own = std::ranges::stable_partition(
      all_, [&](const DeedPtr& deed) { return deed->run < in.nestedRuns; });
  DeedList taken(std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
  all_.erase(own.begin(), own.end());
  for (const DeedPtr& deed : taken) {
    if (!deed->path.empty()) deed->changes = ChangesOf(in, deed->path);
    if (const Channel* const channel = deed->back ? ChannelOf(in, *deed) : nullptr)
      deed->back = LoopsOf(in).WithLoops(*channel, std::move(deed->back));
  }
  CheckState(in);
  return taken;
}

void Deeds::PutBack(Interpreter& in, const DeedList& taken) {
  all_.insert(all_.end(), taken.begin(), taken.end());
  in.Request(kPendingAgain);
}

void Deeds::TakeUp(Interpreter& in, const DeedList& before, const Step* was, const Step* now) {
  for (const DeedPtr& deed : before | std::views::reverse) Lead(in, *deed, deed->back);
  for (const DeedPtr& deed : before) {
    // Another line that has come in its place begins anew.
    const bool isOfStatement =
        deed->kind == Deed::kDone || deed->kind == Deed::kWorkedOut || deed->kind == Deed::kSent;
    if (deed->kind == Deed::kMove || (isOfStatement && was != now)) continue;
    if (deed->step == was) deed->step = now;
    deed->run = in.nestedRuns;
    deed->back = nullptr;
    deed->isEarlier = true;
    deed->isFound = false;
    all_.push_back(deed);
  }
  CheckState(in);
}

void Deeds::AreOf(const Step* was, const Step* now) {
  for (const DeedPtr& deed : all_)
    if (deed->step == was) deed->step = now;
}

Deed& Deeds::AddFor(Interpreter& in, Deed::Kind kind, const Request& request) {
  auto deed = std::make_shared<Deed>();
  deed->kind = kind;
  deed->step = in.step;
  deed->run = in.nestedRuns;
  deed->request = request;
  if (request.channel) deed->serial = request.channel->serial;
  in.Request(kPendingAgain);
  return *all_.emplace_back(std::move(deed));
}

// The program may print something else there before the statement goes on.
void Deeds::NotePrinted(Interpreter& in) {
  const Progress& at = in.errors.attempt.at;
  if (!at.HasBegun() || !at.channel) return;
  Channel* const channel = FindSerial(in, at.channel);
  if (!channel) return;
  std::erase_if(all_, [&](const DeedPtr& deed) {  // of the time before
    return deed->kind == Deed::kPrinted && deed->step == in.step;
  });
  Deed& deed = AddFor(in, Deed::kPrinted, {.channel = channel, .number = channel->number});
  deed.changes.writes = channel->texts;
  deed.moves = MovesUpToHere(in);
}

DeedList Deeds::MovesUpToHere(const Interpreter& in) const {
  DeedList moves;
  for (const DeedPtr& deed : all_)
    if (deed->kind == Deed::kMove && deed->run == in.nestedRuns && deed->forward)
      moves.push_back(deed);
  return moves;
}

void Deeds::EndItem(Interpreter& in) {
  Secure(in, true);
  for (const DeedPtr& deed : all_) {
    if (deed->kind != Deed::kMove || deed->run != in.nestedRuns) continue;
    Channel* const channel = ChannelOf(in, *deed);
    if (!channel) continue;
    channel->NotePlace();
    deed->forward = channel->ToNotedPlace(true);
  }
}

void Deeds::GoBehind(Interpreter& in, const Deed& done) {
  for (const DeedPtr& deed : done.moves) {
    Lead(in, *deed, deed->forward);
    deed->run = in.nestedRuns;
    all_.push_back(deed);
  }
  if (!done.moves.empty()) in.Request(kPendingAgain);
}

void KeepTexts(Request& request, std::vector<std::string>& texts) {
  std::string_view* const all[] = {
      &request.key,   &request.lastKey,          &request.recordName,
      &request.table, &request.open.layoutItems, &request.open.options};
  texts.reserve(std::size(all));
  for (std::string_view* text : all) *text = texts.emplace_back(*text);
}

void Deeds::KeepValues(Interpreter& in) {
  const Request& request = CurrentRequest(in);
  const bool isOpen = request.statement == Token::Open;
  if (request.step != in.step || !in.errors.functions.empty() || !request.behind) return;
  if (!isOpen && (!request.channel || request.channel->number == 0)) return;
  KeepIncrements(in);
  // What they were worked out from is dealt with. That of printed items is noted with them.
  const bool prints = in.errors.attempt.at.channel != 0;
  if (!prints) EndItem(in);
  Deed& deed = AddFor(in, Deed::kWorkedOut, request);
  if (!prints) deed.moves = MovesUpToHere(in);
  deed.branch = in.errors.branch;
  Request& kept = deed.request;
  if (kept.workedOut) deed.workedOut = *std::exchange(kept.workedOut, &deed.workedOut);
  if (deed.workedOut.selection) deed.selection = *deed.workedOut.selection;
  deed.workedOut.value = deed.given = deed.workedOut.value;
  deed.workedOut.record = deed.record = deed.workedOut.record;
  KeepTexts(kept, deed.texts);
}

DeedPtr Deeds::FindInterrupted(Interpreter& in) {
  DeedPtr before = FindEarlier(in, Deed::kWorkedOut);
  if (!before) return nullptr;
  if ((in.errors.branch = before->branch)) in.errors.clauses = nullptr;
  in.errors.attempt.ranCode = true;
  GoBehind(in, *before);
  return before;
}

bool Deeds::GoesOn(Interpreter& in, Request& request) {
  const DeedPtr before = Interrupted(in);
  if (!before) return false;
  request = before->request;  // whose texts live as long as the statement
  request.step = in.step;
  if (request.channel && !(request.channel = ChannelOf(in, *before)))
    RaiseError(in, Error::Channel);
  return true;
}

// Nothing has been read of it before: it stands where the ways back of the old one lead.
void Deeds::Replace(const Channel& old, Channel& now) {
  now.NotePlace();
  if (moved_ == &old) {
    moved_ = &now;
    serial_ = now.serial;
  }
  for (const DeedPtr& deed : all_) {
    if (deed->serial != old.serial) continue;
    deed->serial = now.serial;
    deed->forward = nullptr;
    if (deed->back) deed->back = now.ToNotedPlace(true);
  }
}

void RunLabelBehind(Interpreter& in, Channel& channel, DeedPtr deed, Label label) {
  if (deed->isEarlier) Lead(in, *deed, deed->forward);
  if (!deed->isOver) RunTrigger(in, channel, label, deed->record);
  deed->isOver = true;
}

void RunLabelBehind(Interpreter& in, Channel& channel, Label label) {
  if (!channel.trigger.empty())
    RunLabelBehind(in, channel, DeedsOf(in).Add(in, Deed::kDone, {}, {}), label);
}

bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Label label) {
  const DeedPtr deed = DeedsOf(in).Earlier(in, Deed::kDone);
  if (!deed) return false;
  // The program may have put back what is to go.
  const FileChanges now = ChangesOf(in, deed->path);
  const bool isNamed = deed->request.by != RecordBy::kOrder;
  if (now.rollBacks != deed->changes.rollBacks || (isNamed && now.writes != deed->changes.writes))
    return false;
  Channel* const channel = ChannelOf(in, *deed);
  const bool isOfLocks = label == Label::kPostLock || label == Label::kPostUnlock;
  if (isOfLocks && channel && channel->exclusive != (label == Label::kPostLock)) return false;
  const uint8_t* const end = SkipStatement(c.Code(), c.InLine().End());
  if (c.Accept(Token::OpenParen)) in.errors.clauses = c.Code();
  c.Move(end);
  if (!channel) return true;
  Request& request = CurrentRequest(in);
  request = deed->request;
  request.channel = channel;
  request.step = in.step;
  RunLabelBehind(in, *channel, deed, label);
  return true;
}

bool StandsStill(Interpreter& in, const Deed& written, const Request& request) {
  const FileChanges now = ChangesOf(in, written.path);
  const bool isSame = request.by == written.request.by && request.key == written.request.key &&
                      request.index == written.request.index;
  return isSame && now.removals == written.changes.removals &&
         now.rollBacks == written.changes.rollBacks &&
         (request.by == RecordBy::kOrder || now.writes == written.changes.writes);
}

}  // namespace vlt
