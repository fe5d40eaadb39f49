/*
 * Keeps the list of deeds by which a failed statement runs again without repeating finished work.
 * Add and AddFor append to it while a statement runs; Take removes the deeds of the failed run and
 * notes how often their files had changed; TakeUp puts them back as earlier ones, and FindEarlier
 * then hands each out once. OnlyLabelIsLeft and StandsStill compare the noted counts with the
 * present ones to see whether the work still holds. KeepValues and GoesOn do the like for a
 * statement that was interrupted while waiting. Nested runs share one list, so the run number of a
 * deed tells whose it is.
 */
#include "channels/half_done.h"

#include <algorithm>
#include <cassert>

#include "channels/state.h"
#include "channels/statements.h"

namespace vlt {
namespace {

// Looks the channel up by number and serial instead of using the pointer in the request, which may
// be out of date. Callers must expect null.
Channel* ChannelOf(Interpreter& in, const Deed& deed) {
  return LiveOne(in, deed.request.number, deed.serial);
}

// A missing way or a channel that is gone is passed over without an error.
void Lead(Interpreter& in, const Deed& deed, const WayBack& way) {
  if (way && ChannelOf(in, deed)) Protected(in, way);
}

// Adds up all open channels on the path, since any of them may have changed the file: 3 writes on
// one and 2 on another give 5. The count of transactions taken back belongs to the whole
// interpreter, not to the path.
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

// A deed can be found only if it comes from an earlier attempt. The attribute avoids a warning
// where assert is compiled away.
void Deeds::CheckState() const {
  for ([[maybe_unused]] const DeedPtr& deed : all_) assert(!deed->isFound || deed->isEarlier);
}

DeedPtr Deeds::Add(Interpreter& in, Deed::Kind kind, std::string_view given,
                   std::string_view record) {
  // The way back must exist before a label runs behind this work and moves the channel.
  PositionsOf(in).Secure(in, true);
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
  // The view must point to the deed's own copy, or it would dangle when the statement's texts are
  // gone. The deed stays where it is on the heap, so even a short key held inside the string
  // object keeps its address.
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

// Deeds come in the order in which they were done, and each only once. If a statement wrote two
// records, the first call gets the first, the second call the other and a third call null.
DeedPtr Deeds::FindEarlier(const Interpreter& in, Deed::Kind kind) const {
  for (const DeedPtr& deed : all_) {
    if (!deed->isEarlier || deed->isFound || deed->kind != kind || deed->step != in.step) continue;
    deed->isFound = true;
    return deed;
  }
  return nullptr;
}

// In run 2 this removes the deeds of runs 2 and deeper, and leaves those of run 1 to the outer
// statement. Without alsoEarlier, what a repeated statement still has to find stays too.
void Deeds::Drop(Interpreter& in, bool alsoEarlier) {
  std::erase_if(all_, [&](const DeedPtr& deed) {
    return deed->run >= in.nestedRuns && (alsoEarlier || !deed->isEarlier);
  });
  CheckState();
}

DeedList Deeds::Take(Interpreter& in) {
  if (all_.empty()) return {};
  // Puts the deeds of outer runs in front and returns the rest. The partition must be stable
  // because FindEarlier relies on their order.
  const auto own = std::ranges::stable_partition(
      all_, [&](const DeedPtr& deed) { return deed->run < in.nestedRuns; });
  DeedList taken(std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
  // The moved pointers are null now, so they must go before CheckState follows them.
  all_.erase(own.begin(), own.end());
  // Deeds from AddFor have no path, so what was put into their changes stays.
  for (const DeedPtr& deed : taken)
    if (!deed->path.empty()) deed->changes = ChangesOf(in, deed->path);
  CheckState();
  return taken;
}

void Deeds::TakeUp(Interpreter& in, const DeedList& before, const Step* was, const Step* now) {
  for (const DeedPtr& deed : before) {
    // Another line that has come in its place begins anew.
    const bool isOfStatement =
        deed->kind == Deed::kDone || deed->kind == Deed::kWorkedOut || deed->kind == Deed::kSent;
    if (isOfStatement && was != now) continue;
    // Deeds of other steps, such as those within a function, keep their own step.
    if (deed->step == was) deed->step = now;
    // The statement may run again at another depth, and Drop and Take go by this number. Clearing
    // isFound lets a third attempt find the deed again.
    deed->run = in.nestedRuns;
    deed->isEarlier = true;
    deed->isFound = false;
    all_.push_back(deed);
  }
  CheckState();
}

void Deeds::AreOf(const Step* was, const Step* now) {
  for (const DeedPtr& deed : all_)
    if (deed->step == was) deed->step = now;
}

// Copies the request with its views, not the texts behind them. A caller that needs those beyond
// the statement must keep them itself, as KeepValues does.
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
  // One deed for each step is enough: a later failure replaces what was noted before.
  std::erase_if(all_, [&](const DeedPtr& deed) {  // of the time before
    return deed->kind == Deed::kPrinted && deed->step == in.step;
  });
  Deed& deed = AddFor(in, Deed::kPrinted, {.channel = channel, .number = channel->number});
  // Here the field holds the count of texts on the channel, not of records written.
  deed.changes.writes = channel->texts;
  deed.moves = PositionsOf(in).UpToHere(in);
}

void RequestEnd(Interpreter& in) {
  if (!DeedsOf(in).IsEmpty() || PositionsOf(in).HasAny()) in.Request(kPendingAgain);
}

void KeepTexts(Request& request, std::vector<std::string>& texts) {
  std::string_view* const all[] = {
      &request.key,   &request.lastKey,          &request.recordName,
      &request.table, &request.open.layoutItems, &request.open.options};
  // Without this the vector could grow and move its strings, and views of short ones would point
  // to freed memory. It expects the vector to be empty.
  texts.reserve(std::size(all));
  for (std::string_view* text : all) *text = texts.emplace_back(*text);
}

void Deeds::KeepValues(Interpreter& in) {
  const Request& request = CurrentRequest(in);
  const bool isOpen = request.statement == Token::Open;
  // Values are kept only for a request of this very step, with no function still running. OPEN may
  // lack a channel; others need one with a number other than 0.
  if (request.step != in.step || !in.errors.functions.empty() || !request.behind) return;
  if (!isOpen && (!request.channel || request.channel->number == 0)) return;
  KeepIncrements(in);
  // What they were worked out from is dealt with. That of printed items is noted with them.
  const bool prints = in.errors.attempt.at.channel != 0;
  if (!prints) PositionsOf(in).EndItem(in);
  Deed& deed = AddFor(in, Deed::kWorkedOut, request);
  if (!prints) deed.moves = PositionsOf(in).UpToHere(in);
  deed.branch = in.errors.branch;
  Request& kept = deed.request;
  // Turns the pointer to the deed's own member and copies what the old one pointed to.
  if (kept.workedOut) deed.workedOut = *std::exchange(kept.workedOut, &deed.workedOut);
  if (deed.workedOut.selection) deed.selection = *deed.workedOut.selection;
  // The text is copied into the deed first, and then the view is set to that copy; the record
  // below is treated the same way.
  deed.workedOut.value = deed.given = deed.workedOut.value;
  deed.workedOut.record = deed.record = deed.workedOut.record;
  KeepTexts(kept, deed.texts);
}

DeedPtr Deeds::FindInterrupted(Interpreter& in) {
  DeedPtr before = FindEarlier(in, Deed::kWorkedOut);
  if (!before) return nullptr;
  // A noted ERR= line takes the place of the clause, so the pointer to the clause is cleared.
  if ((in.errors.branch = before->branch)) in.errors.clauses = nullptr;
  in.errors.attempt.ranCode = true;
  PositionsOf(in).GoBehind(in, before->moves);
  return before;
}

bool Deeds::GoesOn(Interpreter& in, Request& request) {
  const DeedPtr before = Interrupted(in);
  if (!before) return false;
  request = before->request;  // whose texts live as long as the statement
  // TakeUp changes only the step of the deed, so the copied request may still name the old one.
  request.step = in.step;
  if (request.channel && !(request.channel = ChannelOf(in, *before)))
    RaiseError(in, Error::Channel);
  return true;
}

void Deeds::Replace(const Channel& old, const Channel& now) {
  for (const DeedPtr& deed : all_) {
    if (deed->serial != old.serial) continue;
    deed->serial = now.serial;
    // This way led the old channel. Lead skips an empty one.
    deed->forward = nullptr;
  }
}

// For an earlier deed the channel first goes to where the work left it, so that the label finds it
// there. If the label raises an error, isOver stays false and the label runs again the next time.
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
  // Writes matter only for a record that was named; one taken in order is judged by transactions
  // alone.
  if (now.rollBacks != deed->changes.rollBacks || (isNamed && now.writes != deed->changes.writes))
    return false;
  Channel* const channel = ChannelOf(in, *deed);
  const bool isOfLocks = label == Label::kPostLock || label == Label::kPostUnlock;
  // If the program has changed the lock since, the work no longer holds and the whole statement
  // runs.
  if (isOfLocks && channel && channel->exclusive != (label == Label::kPostLock)) return false;
  // The arguments aren't worked out again: the cursor only notes where the channel clause begins,
  // for ERR=, and jumps to the end.
  const uint8_t* const end = SkipStatement(c.Code(), c.InLine().End());
  if (c.Accept(Token::OpenParen)) in.errors.clauses = c.Code();
  c.Move(end);
  // On a closed channel no label can run, but the work was done, so the statement counts as
  // finished.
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
  // A removal anywhere in the file is enough to make the answer false. Further writes matter only
  // if the record was named.
  return isSame && now.removals == written.changes.removals &&
         now.rollBacks == written.changes.rollBacks &&
         (request.by == RecordBy::kOrder || now.writes == written.changes.writes);
}

}  // namespace vlt
