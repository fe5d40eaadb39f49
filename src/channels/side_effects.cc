/*
 * Lets a retried statement skip work that an earlier attempt has done, or continue with the values
 * it had. Work is noted in `all_` while a statement runs; when it fails, Take hands the entries
 * over together with the change counts of their files, and TakeUp puts them back, marked as
 * earlier, for the retry. The retry looks them up by kind and step, and gets each one once per
 * attempt. Entries also carry their nested run, so that a statement of an inner run leaves those
 * of the outer runs alone.
 */
#include "channels/side_effects.h"

#include <algorithm>
#include <cassert>

#include "channels/state.h"
#include "channels/statements.h"

namespace vlt {
namespace {

// The pointer stored in the request may be stale by the time of a retry, so the channel is looked
// up again by number and serial. The result can be null, and callers must test for it.
Channel* ChannelOf(Interpreter& in, const SideEffect& sideEffect) {
  return LiveOne(in, sideEffect.request.number, sideEffect.serial);
}

void Lead(Interpreter& in, const SideEffect& sideEffect, const PositionRestorer& way) {
  if (way && ChannelOf(in, sideEffect)) CatchError(in, way);
}

// Adds up the counts of the open channels with exactly this path: two channels with 3 and 2 writes
// give 5. The rollbacks are those of the whole interpreter, not of this file.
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

void SideEffects::CheckState() const {
  for ([[maybe_unused]] const SideEffectPtr& sideEffect : all_)
    assert(!sideEffect->isFound || sideEffect->isEarlier);
}

SideEffectPtr SideEffects::Add(Interpreter& in, SideEffect::Kind kind, std::string_view given,
                               std::string_view record) {
  PositionsOf(in).Secure(in, true);
  auto sideEffect = std::make_shared<SideEffect>();
  sideEffect->kind = kind;
  sideEffect->step = in.step;
  sideEffect->run = in.nestedRuns;
  const Request& request = CurrentRequest(in);
  // Members not named here keep their defaults. The key is left out because it is a view of a
  // string that ends with the statement; it is set below to the entry's own copy, which must not
  // change afterwards.
  sideEffect->request = {.channel = request.channel,
                         .number = request.number,
                         .statement = request.statement,
                         .by = request.by,
                         .index = request.index,
                         .keyNumber = request.keyNumber,
                         .hasErr = request.hasErr,
                         .busy = request.busy,
                         .branch = request.branch};
  sideEffect->key = request.key;
  sideEffect->request.key = sideEffect->key;
  sideEffect->given = given;
  sideEffect->record = record;
  if (Channel* channel = sideEffect->request.channel) {
    sideEffect->serial = channel->serial;
    sideEffect->path = channel->path;
    channel->MarkPosition();
    sideEffect->forward = channel->SavePosition(true);
  }
  all_.push_back(sideEffect);
  in.Request(kPendingAgain);
  return sideEffect;
}

SideEffectPtr SideEffects::FindEarlier(const Interpreter& in, SideEffect::Kind kind) const {
  for (const SideEffectPtr& sideEffect : all_) {
    if (!sideEffect->isEarlier || sideEffect->isFound || sideEffect->kind != kind ||
        sideEffect->step != in.step)
      continue;
    // Marking the entry makes the next call go on to the following one, so a statement that did
    // the same kind of work twice gets its entries back in the order in which it did them.
    sideEffect->isFound = true;
    return sideEffect;
  }
  return nullptr;
}

void SideEffects::Drop(Interpreter& in, bool alsoEarlier) {
  // With nestedRuns at 1, entries of run 0 stay, while those of runs 1 and 2 can go.
  std::erase_if(all_, [&](const SideEffectPtr& sideEffect) {
    return sideEffect->run >= in.nestedRuns && (alsoEarlier || !sideEffect->isEarlier);
  });
  CheckState();
}

SideEffectList SideEffects::Take(Interpreter& in) {
  if (all_.empty()) return {};
  // Entries of outer runs move to the front, and `own` is the rest. The partition must be stable
  // because FindEarlier relies on the order: runs 0, 1, 0, 1 with nestedRuns at 1 leave two
  // entries here and take two, both pairs in their old order.
  const auto own = std::ranges::stable_partition(
      all_, [&](const SideEffectPtr& sideEffect) { return sideEffect->run < in.nestedRuns; });
  SideEffectList taken(std::make_move_iterator(own.begin()), std::make_move_iterator(own.end()));
  all_.erase(own.begin(), own.end());
  // Counted now rather than in Add, so that the statement's own work is included and a later
  // difference comes from something else. Entries from AddFor have no path, which preserves the
  // number of texts that NotePrinted keeps in `changes`.
  for (const SideEffectPtr& sideEffect : taken)
    if (!sideEffect->path.empty()) sideEffect->changes = ChangesOf(in, sideEffect->path);
  CheckState();
  return taken;
}

void SideEffects::TakeUp(Interpreter& in, const SideEffectList& before, const Step* was,
                         const Step* now) {
  for (const SideEffectPtr& sideEffect : before) {
    // If another line has taken the statement's place, that line begins from the start.
    const bool isOfStatement = sideEffect->kind == SideEffect::kDone ||
                               sideEffect->kind == SideEffect::kWorkedOut ||
                               sideEffect->kind == SideEffect::kSent;
    if (isOfStatement && was != now) continue;
    if (sideEffect->step == was) sideEffect->step = now;
    // The retry may happen in a different nested run, and Drop and Take go by this number.
    sideEffect->run = in.nestedRuns;
    sideEffect->isEarlier = true;
    sideEffect->isFound = false;
    all_.push_back(sideEffect);
  }
  CheckState();
}

void SideEffects::Reassign(const Step* was, const Step* now) {
  for (const SideEffectPtr& sideEffect : all_)
    if (sideEffect->step == was) sideEffect->step = now;
}

// Unlike Add, this copies the whole request, including its views, and sets neither path nor
// `forward`. The reference stays valid while `all_` grows, because the vector holds only pointers,
// but not after the entry is dropped.
SideEffect& SideEffects::AddFor(Interpreter& in, SideEffect::Kind kind, const Request& request) {
  auto sideEffect = std::make_shared<SideEffect>();
  sideEffect->kind = kind;
  sideEffect->step = in.step;
  sideEffect->run = in.nestedRuns;
  sideEffect->request = request;
  if (request.channel) sideEffect->serial = request.channel->serial;
  in.Request(kPendingAgain);
  return *all_.emplace_back(std::move(sideEffect));
}

// The program may print something else there before the statement is retried, so this records how many texts the
// channel has had.
void SideEffects::NotePrinted(Interpreter& in) {
  const Progress& at = in.errors.attempt.at;
  if (!at.HasBegun() || !at.channel) return;
  Channel* const channel = FindSerial(in, at.channel);
  if (!channel) return;
  std::erase_if(all_, [&](const SideEffectPtr& sideEffect) {  // from an earlier attempt
    return sideEffect->kind == SideEffect::kPrinted && sideEffect->step == in.step;
  });
  SideEffect& sideEffect =
      AddFor(in, SideEffect::kPrinted, {.channel = channel, .number = channel->number});
  sideEffect.changes.writes = channel->texts;
  sideEffect.moves = PositionsOf(in).UpToHere(in);
}

void RequestEnd(Interpreter& in) {
  if (!SideEffectsOf(in).IsEmpty() || PositionsOf(in).HasAny()) in.Request(kPendingAgain);
}

void KeepTexts(Request& request, std::vector<std::string>& texts) {
  std::string_view* const all[] = {
      &request.key,   &request.lastKey,          &request.recordName,
      &request.table, &request.open.layoutItems, &request.open.options};
  // Without this, growing the vector would move the strings, and views of short ones, whose
  // characters lie inside the string object, would dangle.
  texts.reserve(std::size(all));
  for (std::string_view* text : all) *text = texts.emplace_back(*text);
}

void SideEffects::KeepValues(Interpreter& in) {
  const Request& request = CurrentRequest(in);
  const bool isOpen = request.statement == Token::Open;
  if (request.step != in.step || !in.errors.functions.empty() || !request.behind) return;
  if (!isOpen && (!request.channel || request.channel->number == 0)) return;
  KeepIncrements(in);
  // The reads that gave these values are done: a retry finds the channels where they are now. For printed items,
  // NotePrinted records that.
  const bool prints = in.errors.attempt.at.channel != 0;
  if (!prints) PositionsOf(in).EndItem(in);
  SideEffect& sideEffect = AddFor(in, SideEffect::kWorkedOut, request);
  if (!prints) sideEffect.moves = PositionsOf(in).UpToHere(in);
  sideEffect.branch = in.errors.branch;
  Request& kept = sideEffect.request;
  // The exchange points the kept request at the entry's own member and yields the old pointer,
  // from which the values are then copied.
  if (kept.workedOut) sideEffect.workedOut = *std::exchange(kept.workedOut, &sideEffect.workedOut);
  if (sideEffect.workedOut.selection) sideEffect.selection = *sideEffect.workedOut.selection;
  // Works from right to left: `given` takes the text first, then the value is set from that copy.
  // The next line does the same for the record.
  sideEffect.workedOut.value = sideEffect.given = sideEffect.workedOut.value;
  sideEffect.workedOut.record = sideEffect.record = sideEffect.workedOut.record;
  KeepTexts(kept, sideEffect.texts);
}

// Uses up the entry: a second call in the same attempt returns null.
SideEffectPtr SideEffects::FindInterrupted(Interpreter& in) {
  SideEffectPtr before = FindEarlier(in, SideEffect::kWorkedOut);
  if (!before) return nullptr;
  if ((in.errors.branch = before->branch)) in.errors.clauses = nullptr;
  in.errors.attempt.ranCode = true;
  PositionsOf(in).GoForward(in, before->moves);
  return before;
}

bool SideEffects::RestoreRequest(Interpreter& in, Request& request) {
  const SideEffectPtr before = Interrupted(in);
  if (!before) return false;
  request = before->request;  // its strings live as long as the statement
  // TakeUp updates the step of the entry but not that of the request inside it.
  request.step = in.step;
  if (request.channel && !(request.channel = ChannelOf(in, *before)))
    RaiseError(in, Error::Channel);
  return true;
}

void SideEffects::Replace(const Channel& old, const Channel& now) {
  for (const SideEffectPtr& sideEffect : all_) {
    if (sideEffect->serial != old.serial) continue;
    sideEffect->serial = now.serial;
    // This was made from the old channel's position. When it is empty, Lead does nothing.
    sideEffect->forward = nullptr;
  }
}

void RunLabelAfter(Interpreter& in, Channel& channel, SideEffectPtr sideEffect, Label label) {
  if (sideEffect->isEarlier) Lead(in, *sideEffect, sideEffect->forward);
  if (!sideEffect->isOver) RunTrigger(in, channel, label, sideEffect->record);
  // Reached only if the label raised no error; otherwise the entry stays unfinished and a retry
  // runs the label again.
  sideEffect->isOver = true;
}

void RunLabelAfter(Interpreter& in, Channel& channel, Label label) {
  // The entry is added before the label runs, so that it exists if the label fails.
  if (!channel.trigger.empty())
    RunLabelAfter(in, channel, SideEffectsOf(in).Add(in, SideEffect::kDone, {}, {}), label);
}

bool OnlyLabelIsLeft(Interpreter& in, Cursor& c, Label label) {
  const SideEffectPtr sideEffect = SideEffectsOf(in).Earlier(in, SideEffect::kDone);
  if (!sideEffect) return false;
  // The program may have written again what is to be removed.
  const FileChanges now = ChangesOf(in, sideEffect->path);
  // For kOrder, further writes don't matter. Otherwise, 4 writes at the failure and 5 now mean
  // that the statement does its work again.
  const bool isNamed = sideEffect->request.by != RecordBy::kOrder;
  if (now.rollBacks != sideEffect->changes.rollBacks ||
      (isNamed && now.writes != sideEffect->changes.writes))
    return false;
  Channel* const channel = ChannelOf(in, *sideEffect);
  const bool isOfLocks = label == Label::kPostLock || label == Label::kPostUnlock;
  // The lock must still be as the statement left it: held for kPostLock, not held for kPostUnlock.
  if (isOfLocks && channel && channel->exclusive != (label == Label::kPostLock)) return false;
  // The end is determined before Accept can move the cursor.
  const uint8_t* const end = SkipStatement(c.Code(), c.InLine().End());
  if (c.Accept(Token::OpenParen)) in.errors.clauses = c.Code();
  c.Move(end);
  if (!channel) return true;
  Request& request = CurrentRequest(in);
  request = sideEffect->request;
  request.channel = channel;
  request.step = in.step;
  RunLabelAfter(in, *channel, sideEffect, label);
  return true;
}

// Removals and rollbacks must be unchanged in any case, but writes count only if the request isn't
// by kOrder.
bool StandsStill(Interpreter& in, const SideEffect& written, const Request& request) {
  const FileChanges now = ChangesOf(in, written.path);
  const bool isSame = request.by == written.request.by && request.key == written.request.key &&
                      request.index == written.request.index;
  return isSame && now.removals == written.changes.removals &&
         now.rollBacks == written.changes.rollBacks &&
         (request.by == RecordBy::kOrder || now.writes == written.changes.writes);
}

}  // namespace vlt
