#include "channels/half_done.h"

#include <algorithm>
#include <ranges>

#include "channels/state.h"

namespace vlt {
namespace {

Channel* LiveOne(Interpreter& in, int number, uint64_t serial) {
  Channel* channel = FindChannel(in, number);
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

void Deeds::Note(Interpreter& in, Channel& channel) {
  Secure(in, true);
  if (HasWayBack(in, channel.serial)) return;  // to where it stood first
  channel.NotePlace();
  moved_ = &channel;
  step_ = in.step;
  run_ = in.nestedRuns;
  isNamed_ = false;
  number_ = channel.number;
  serial_ = channel.serial;
  record_ = {};
  // Where a function reads, no channel clause tells that the statement begins.
  if (!in.errors.functions.empty()) in.RequestBrief(kPendingAgain);
}

bool Deeds::HasWayBack(const Interpreter& in, uint64_t serial) const {
  return std::ranges::any_of(all_, [&](const DeedPtr& deed) {
    return deed->run == in.nestedRuns && deed->serial == serial && deed->back;
  });
}

Deed& Deeds::AddMove(Interpreter& in, int number, uint64_t serial, WayBack back) {
  auto deed = std::make_shared<Deed>();
  deed->step = in.step;
  deed->run = in.nestedRuns;
  deed->request.number = number;
  deed->serial = serial;
  deed->back = std::move(back);
  in.Request(kPendingAgain);
  return *all_.emplace_back(std::move(deed));
}

void Deeds::MakeWayBack(Interpreter& in, bool anyway) {
  if (!IsNow(in)) return LeaveMoved(in);
  Channel& channel = *std::exchange(moved_, nullptr);
  WayBack back = channel.ToNotedPlace(anyway);
  // A device is asked for something new. What came from a file of another machine is lost if it isn't kept.
  const bool comesOnce = !back && record_.data() && channel.kind.hasKeys;
  if (!back && !comesOnce) return;
  Deed& deed = AddMove(in, channel.number, channel.serial, std::move(back));
  if (!comesOnce) return;
  deed.kind = Deed::kCame;
  deed.record = record_;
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
                   .busy = {.mostTries = request.busy.mostTries},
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
  if (in.nestedRuns > 0)
    for (const DeedPtr& deed : all_)
      if (deed->run == in.nestedRuns && deed->back)
        KeepForOuter(in, deed->request.number, deed->serial, deed->back);
  std::erase_if(all_, [&](const DeedPtr& deed) {
    return deed->run >= in.nestedRuns && (alsoEarlier || !deed->isEarlier);
  });
}

bool Deeds::IsKept(int run, uint64_t serial) const {
  return std::ranges::any_of(
      kept_, [&](const Kept& kept) { return kept.run == run && kept.serial == serial; });
}

void Deeds::KeepForOuter(Interpreter& in) {
  if (written_ >= run_ || IsKept(run_, serial_) || !LiveOne(in, number_, serial_)) return;
  KeepForOuter(in, number_, serial_, isNamed_ ? WayBack() : moved_->ToNotedPlace(true));
}

void Deeds::KeepForOuter(Interpreter& in, int number, uint64_t serial, WayBack back) {
  if (written_ >= in.nestedRuns || IsKept(in.nestedRuns, serial)) return;
  std::erase_if(kept_, [&](const Kept& kept) { return !LiveOne(in, kept.number, kept.serial); });
  kept_.push_back({in.nestedRuns, number, serial, std::move(back)});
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
  const auto isNew = [&](uint64_t serial) { return written_ < run && !HasWayBack(in, serial); };
  // Mostly it has read a single record, and the channel stands there still.
  if (moved_ && run_ == run) {
    if (isNamed_ || IsKept(run, serial_) || !isNew(serial_) || !LiveOne(in, number_, serial_)) {
      moved_ = nullptr;
    } else {
      step_ = in.step;
      run_ = in.nestedRuns;
      record_ = {};
      in.RequestBrief(kPendingAgain);
    }
  }
  if (kept_.empty()) return;
  for (Kept& kept : kept_)
    if (kept.run == run && kept.back && isNew(kept.serial))
      AddMove(in, kept.number, kept.serial, std::move(kept.back));
  std::erase_if(kept_, [&](const Kept& kept) { return kept.run >= run; });
}

std::shared_ptr<HalfDone> Deeds::Take(Interpreter& in) {
  // One that names its record finds it from anywhere.
  Secure(in, CurrentRequest(in).by == RecordBy::kOrder);
  if (all_.empty()) return nullptr;
  const auto own = std::ranges::stable_partition(
      all_, [&](const DeedPtr& deed) { return deed->run < in.nestedRuns; });
  auto half = std::make_shared<HalfDone>();
  half->step = in.step;
  half->deeds.assign(std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
  all_.erase(own.begin(), own.end());
  for (const DeedPtr& deed : half->deeds)
    if (!deed->path.empty()) deed->changes = ChangesOf(in, deed->path);
  return half;
}

void Deeds::PutBack(Interpreter& in, const HalfDone& taken) {
  all_.insert(all_.end(), taken.deeds.begin(), taken.deeds.end());
  in.Request(kPendingAgain);
}

void Deeds::TakeUp(Interpreter& in, const HalfDone& before, const Step* step) {
  for (const DeedPtr& deed : before.deeds | std::views::reverse) Lead(in, *deed, deed->back);
  for (const DeedPtr& deed : before.deeds) {
    if (deed->kind == Deed::kMove) continue;
    if (deed->step == before.step) deed->step = step;
    deed->run = in.nestedRuns;
    deed->back = nullptr;
    deed->isEarlier = true;
    deed->isFound = false;
    all_.push_back(deed);
  }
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

void RunLabelBehind(Interpreter& in, Channel& channel, Deed::Kind done, Label label) {
  if (!channel.trigger.empty())
    RunLabelBehind(in, channel, StateOf(in).deeds.Add(in, done, {}, {}), label);
}

bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Deed::Kind kind, Label label) {
  const DeedPtr deed = StateOf(in).deeds.Earlier(in, kind);
  if (!deed) return false;
  // The program may have put back what is to go.
  const FileChanges now = ChangesOf(in, deed->path);
  const bool isNamed = deed->request.by != RecordBy::kOrder;
  if (now.rollBacks != deed->changes.rollBacks || (isNamed && now.writes != deed->changes.writes))
    return false;
  Channel* const channel = ChannelOf(in, *deed);
  const bool isOfLocks = kind == Deed::kLocked || kind == Deed::kUnlocked;
  if (isOfLocks && channel && channel->exclusive != (kind == Deed::kLocked)) return false;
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
