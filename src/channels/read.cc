// READ, FIND and EXTRACT, and how the fields of a record are assigned to variables.
#include "base/text.h"
#include "channels/callback_locks.h"
#include "channels/field_format.h"
#include "channels/field_list.h"
#include "channels/loop_positions.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trace.h"
#include "channels/trigger.h"
#include "core/parameter_names.h"

namespace vlt {

Channel& LiveChannel(Interpreter& in, const Request& request) {
  if (!request.channel || request.channel->closed) RaiseError(in, Error::Channel);
  return *request.channel;
}

Answer WaitForRecord(Channel& channel, const Request& request, std::string_view& record) {
  SavedPositions& positions = PositionsOf(channel.in);
  positions.Moves(channel.in, channel);  // also if a label has run since the statement began
  Waiting waiting(channel);
  const Answer answer = channel.Read(request, record);
  positions.HasRead(channel);
  return answer;
}

Answer ReadRecord(Interpreter& in, const Request& request, std::string_view& record) {
  Channel& channel = *request.channel;
  SideEffects& sideEffects = SideEffectsOf(in);
  const bool extract = request.statement == Token::Extract;
  const bool triggered = !channel.trigger.empty();
  const bool inOrder = request.by == RecordBy::kOrder;
  LoopsOf(in).Resume(channel, request);
  PositionsOf(in).Moves(in, channel);
  if (Traces(in, kTraceRecords)) TraceRecord(in, request);
  if (triggered) {
    if (const SideEffectPtr before =
            inOrder ? sideEffects.Earlier(in, SideEffect::kSupplied) : nullptr) {
      record = in.scratch.Copy(before->record);
      return Answer::kDone;
    }
    auto answer = RunLabelBefore(in, channel, extract ? Label::kPreExtract : Label::kPreRead);
    if (answer) {
      if (!answer->IsText()) RaiseError(in, Error::ValueKind);
      record = answer->text;
      if (inOrder) sideEffects.Add(in, SideEffect::kSupplied, {}, record);
      return Answer::kDone;
    }
  }
  ++StateOf(in).counters.reads;
  Answer answer{};
  RunOrRetryWhileBusy(
      in, [&] { answer = LoopsOf(in).Read(LiveChannel(in, request), request, record); });
  Channel& now = *request.channel;  // the read may have replaced it by another kind
  if (answer != Answer::kDone) PositionsOf(in).HasUsed(in, now);
  if (extract && answer == Answer::kDone)
    OnRecordLocked(now);
  else
    OnRecordUnlocked(now);
  CurrentRequest(in).isLabelOver = false;  // the next record has its own labels
  if (answer == Answer::kDone && triggered) {
    record = in.scratch.Copy(record);
    // The program may return another record in its place.
    if (auto other =
            RunTrigger(in, now, extract ? Label::kPostExtract : Label::kPostRead, record)) {
      if (!other->IsText()) RaiseError(in, Error::ValueKind);
      record = other->text;
    }
  }
  return answer;
}

std::optional<std::string> ReadByKey(Interpreter& in, Channel& channel, std::string_view key) {
  RequestGuard guard(in);
  Request& request = CurrentRequest(in);
  request = {.channel = &channel,
             .number = channel.number,
             .statement = Token::Read,
             .by = RecordBy::kKey,
             .key = in.scratch.Copy(key)};
  std::optional<std::string> found;
  CatchError(in, [&] {
    std::string_view record;
    if (channel.MoveToKey(request) == Answer::kDone &&
        ReadRecord(in, request, record) == Answer::kDone)
      found = record;
  });
  return found;
}

void StoreField(Interpreter& in, Cursor& c, const Place& place, const Value& field) {
  if (place.IsText() == field.IsText()) {
    Store(in, place, field);
  } else if (place.IsText()) {
    Store(in, place, TextOfNumber(in, c, field.number));
  } else {
    Store(in, place, NumberFromField(in, field.text, place.variable));
  }
}

namespace {

void AssignWhole(Interpreter& in, Cursor& c, Request& request, std::string_view record) {
  FieldListWalk walk(in, c, request);
  if (!walk.Next()) return;
  if (c.Accept(Token::Star)) return;
  if (!c.At(Token::StringName)) RaiseError(in, Error::ValueKind);
  Place place = c.Target();
  if (request.size > 0) record = record.substr(0, static_cast<size_t>(request.size));
  Store(in, place, record);
  if (walk.Next()) RaiseError(in, Error::FieldList);
}

}  // namespace

void AssignFields(Interpreter& in, Cursor& c, Request& request, std::string_view record) {
  if (request.wholeRecord) return AssignWhole(in, c, request, record);
  const std::string_view whole = record;
  if (request.separator > 0) record = TrimRight(record, '\0');
  FieldListWalk walk(in, c, request);
  while (walk.Next()) {
    if (c.Accept(Token::Star)) {
      TakeField(in, c, request, whole, record);
      continue;
    }
    if (!c.At(Token::NumberName) && !c.At(Token::StringName)) RaiseError(in, Error::FieldList);
    walk.ForEachElement([&] {
      Place place = c.Target();
      StoreField(in, c, place, TakeField(in, c, request, whole, record));
    });
  }
}

namespace {

void ReadStatement(Interpreter& in, Cursor& c, Token statement) {
  const bool edit = c.Accept(Token::Edit);
  const uint8_t* clause = c.Code();
  if (!ReadChannelClause(in, c, statement)) return;
  Request& request = CurrentRequest(in);
  if (request.number == 0 && in.parameters[param::kTerminalReadsFields]) {
    c.Move(clause);
    return InputFields(in, c, edit, false);
  }
  if (edit) RaiseError(in, Error::FieldList);

  std::string_view record;
  Answer answer = ReadRecord(in, request, record);
  if (answer != Answer::kDone) return EndAt(in, answer);
  // A function among the variables may do anything on the channel, which owns the record.
  record = in.scratch.Copy(request.table.empty() ? record : TranslateBytes(record, request.table));
  AssignFields(in, c, request, record);
  if (request.position != 1 && statement != Token::Extract) {
    PositionsOf(in).Secure(in, true);
    LiveChannel(in, request).MoveBy(request, request.position - 1);
    LoopsOf(in).TakeAlong(*request.channel);
  }
}

}  // namespace

void RegisterReadStatements(Interpreter& in) {
  in.handlers.Set(Token::Read, [](Interpreter& i, Cursor& c) { ReadStatement(i, c, Token::Read); });
  in.handlers.Set(Token::Find, [](Interpreter& i, Cursor& c) { ReadStatement(i, c, Token::Find); });
  in.handlers.Set(Token::Extract,
                  [](Interpreter& i, Cursor& c) { ReadStatement(i, c, Token::Extract); });
}

}  // namespace vlt
