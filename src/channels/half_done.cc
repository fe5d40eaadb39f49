#include "channels/half_done.h"

#include <algorithm>
#include <cassert>
#include <ranges>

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

// It was done the time before, and the statement has not come to it yet. A record comes on its own channel; a file that
// is opened anew begins at its first one.
bool IsToCome(const Interpreter& in, const Deed& deed, Deed::Kind kind) {
  if (!deed.isEarlier || deed.isFound || deed.kind != kind || deed.step != in.step) return false;
  const Channel* const channel = in.channelsState->request.channel;
  return kind != Deed::kCame || (channel && channel->serial == deed.serial);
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
  assert(!moved_ || LiveOne(in, number_, serial_) == moved_);  // who closes a channel tells it here
  for ([[maybe_unused]] const DeedPtr& deed : all_) {
    assert(!deed->isFound || deed->isEarlier);
    assert(!deed->isEarlier || !deed->back);  // that way was gone before the statement began again
    // To where the channel stood first; a second way would lead less far.
    assert(!deed->back || std::ranges::count_if(all_, [&](const DeedPtr& other) {
                            return other->back && other->run == deed->run &&
                                   other->serial == deed->serial;
                          }) == 1);
  }
}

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
  Deed& deed = AddMove(in, number_, serial_, std::move(back));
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
    if (!IsToCome(in, *deed, kind)) continue;
    deed->isFound = true;
    return deed;
  }
  return nullptr;
}

bool Deeds::HasRecord(const Interpreter& in) const {
  return std::ranges::any_of(all_,
                             [&](const DeedPtr& deed) { return IsToCome(in, *deed, Deed::kCame); });
}

void Deeds::Drop(Interpreter& in, bool alsoEarlier) {
  if (in.nestedRuns > 0)
    for (const DeedPtr& deed : all_)
      if (deed->run == in.nestedRuns && deed->back)
        KeepForOuter(in, deed->request.number, deed->serial, deed->back);
  std::erase_if(all_, [&](const DeedPtr& deed) {
    return deed->run >= in.nestedRuns && (alsoEarlier || !deed->isEarlier);
  });
  CheckState(in);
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
  for (Kept& kept : kept_) {
    if (kept.run != run || !kept.back || !isNew(kept.serial)) continue;
    // That of the statement which has failed there leads less far.
    std::erase_if(all_, [&](const DeedPtr& deed) {
      return deed->run == run && deed->kind == Deed::kMove && deed->serial == kept.serial;
    });
    AddMove(in, kept.number, kept.serial, std::move(kept.back));
  }
  std::erase_if(kept_, [&](const Kept& kept) { return kept.run >= run; });
}

DeedList Deeds::Take(Interpreter& in) {
  // One that names its record finds it from anywhere.
  Secure(in, CurrentRequest(in).by == RecordBy::kOrder);
  NotePrinted(in);
  if (all_.empty()) return {};
  const auto own = std::ranges::stable_partition(
      all_, [&](const DeedPtr& deed) { return deed->run < in.nestedRuns; });
  DeedList taken(std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
  all_.erase(own.begin(), own.end());
  for (const DeedPtr& deed : taken)
    if (!deed->path.empty()) deed->changes = ChangesOf(in, deed->path);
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
    // Another line that has come in its place begins anew. Only the record that it was at is the same.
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
  const auto& open = StateOf(in).open;
  const auto found =
      std::ranges::find(open, at.channel, [](const auto& one) { return one->serial; });
  if (found == open.end()) return;
  Channel* const channel = found->get();
  std::erase_if(all_, [&](const DeedPtr& deed) {  // of the time before
    return deed->kind == Deed::kPrinted && deed->step == in.step;
  });
  DeedList moves;
  for (const DeedPtr& deed : all_)
    if (deed->kind == Deed::kMove && deed->run == in.nestedRuns && deed->forward)
      moves.push_back(deed);
  Deed& deed = AddFor(in, Deed::kPrinted, {.channel = channel, .number = channel->number});
  deed.changes.writes = channel->texts;
  deed.moves = std::move(moves);
}

void Deeds::EndItem(Interpreter& in) {
  Secure(in, true);
  for (const DeedPtr& deed : all_) {
    if (deed->run != in.nestedRuns) continue;
    // What stands there has used this record: the next item gets another one.
    if (deed->kind == Deed::kCame) deed->isOver = !deed->isEarlier || deed->isFound;
    if (deed->kind != Deed::kMove) continue;
    Channel* const channel = ChannelOf(in, *deed);
    if (!channel) continue;
    channel->NotePlace();
    deed->forward = channel->ToNotedPlace(true);
  }
}

void Deeds::GoBehindItems(Interpreter& in, const Deed& printed) {
  std::erase_if(all_, [&](const DeedPtr& deed) {
    return deed->kind == Deed::kCame && deed->isOver && deed->run == in.nestedRuns;
  });
  for (const DeedPtr& deed : printed.moves) {
    Lead(in, *deed, deed->forward);
    deed->run = in.nestedRuns;
    all_.push_back(deed);
  }
  if (!printed.moves.empty()) in.Request(kPendingAgain);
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
  Deed& deed = AddFor(in, Deed::kWorkedOut, request);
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
    RunLabelBehind(in, channel, StateOf(in).deeds.Add(in, Deed::kDone, {}, {}), label);
}

bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Label label) {
  const DeedPtr deed = StateOf(in).deeds.Earlier(in, Deed::kDone);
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
