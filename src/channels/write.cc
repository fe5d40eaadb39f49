// WRITE: builds a record from the values of the list, and passes it to the channel in one piece.
#include <algorithm>
#include <utility>

#include "base/text.h"
#include "channels/callback_locks.h"
#include "channels/field_format.h"
#include "channels/field_list.h"
#include "channels/kinds/kinds.h"
#include "channels/loop_positions.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trace.h"
#include "channels/trigger.h"
#include "channels/update_logs.h"
#include "core/code.h"
#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {

void PrepareOutput(Channel& channel) {
  // This comes first, so a channel that refuses output leaves the loop positions as they were.
  RequireWritable(channel);
  if (channel.number != 0) PositionsOf(channel.in).Writes(channel.in);
  channel.PrepareOutput();
}

namespace {

Answer GiveToChannel(Interpreter& in, const Request& request, Channel& channel,
                     std::string_view record) {
  ++StateOf(in).counters.writes;
  // A record that is too long only brings advice here; the channel's Write decides. A size of 0
  // sets no limit for this test.
  if (channel.recordSize > 0 && record.size() > static_cast<size_t>(channel.recordSize))
    Advise(in, Error::Refused,
           "The record has " + std::to_string(record.size()) + " characters, the file allows " +
               std::to_string(channel.recordSize));
  LoopPositions& loops = LoopsOf(in);
  Answer answer{};
  RunOrRetryWhileBusy(in, [&] {
    // Checked in each attempt, as the channel can be closed during the wait after the last one.
    if (channel.closed) RaiseError(in, Error::Channel);
    loops.BeforeChange(channel);
    answer = channel.Write(request, record);
  });
  // The attempt is already in counters.writes; positions, channel.writes and locks follow only a
  // write that was done.
  if (answer != Answer::kDone) return answer;
  loops.AfterWrite(channel);
  ++channel.writes;
  request.keepLock ? OnRecordLocked(channel) : OnRecordUnlocked(channel);
  return answer;
}

// Writes a record, with the trigger labels before and after that.
Answer WriteWithLabels(Interpreter& in, Request request, Channel& channel,
                       std::string_view record) {
  SideEffects& sideEffects = SideEffectsOf(in);
  // The view given stays as the list has built it, to be compared if the statement is repeated;
  // record can be replaced by the label.
  const std::string_view given = record = in.scratch.Copy(record);
  PositionsOf(in).Moves(in, channel);
  if (const SideEffectPtr before = sideEffects.Earlier(in, SideEffect::kWritten);
      before && StandsStill(in, *before, request)) {
    // An earlier run of this statement has written the same record, so only POST_WRITE is left to
    // do. Writing again could add it twice.
    if (before->given == given) {
      RunLabelAfter(in, channel, before, Label::kPostWrite);
      return Answer::kDone;
    }
    // The program has changed the record. INSERT and DOM= would refuse it, since it exists already.
    if (request.by == RecordBy::kKey) {
      request.statement = Token::Write;
      request.branch.missing = {};
    }
  }
  Request& current = CurrentRequest(in);
  if (current.isLabelOver) {
    record = current.workedOut->record;
  } else if (auto answer = RunTrigger(in, channel, Label::kPreWrite, record)) {
    if (!answer->IsText()) return Answer::kDone;  // the program has done the work
    record = answer->text;
    // For a file of 80 characters, a text of 81 from PRE_WRITE is an error, while a record from
    // the list only brings advice.
    if (channel.recordSize > 0 && record.size() > static_cast<size_t>(channel.recordSize))
      RaiseError(in, Error::Refused);
  }
  // Stored before the file is touched: if the write is interrupted, the repeated statement takes
  // this record and does not run PRE_WRITE again.
  if (current.workedOut) {
    current.isLabelOver = true;
    current.workedOut->record = record;
  }
  const Answer answer = GiveToChannel(in, request, channel, record);
  // The side effect is added before POST_WRITE runs. If that label fails, a repeat finds it and
  // does not write the same record again.
  if (answer == Answer::kDone)
    RunLabelAfter(in, channel, sideEffects.Add(in, SideEffect::kWritten, given, record),
                  Label::kPostWrite);
  return answer;
}

}  // namespace

Answer WriteRecord(Interpreter& in, const Request& request, Channel& channel,
                   std::string_view record) {
  return channel.trigger.empty() ? GiveToChannel(in, request, channel, record)
                                 : WriteWithLabels(in, request, channel, record);
}

namespace {

// If "RS" is on, a value with more decimals than the precision is rounded to that first.
void AddValue(Interpreter& in, Cursor& c, const Request& request, std::string& record) {
  const uint8_t* const item = c.Code();
  Value value = c.Any();
  if (!value.IsText() && in.parameters[param::kRoundWhatLeaves])
    value.number = RoundToPrecision(in.arithmetic, value.number);
  AppendField(in, c, item, request, value, record);
}

}  // namespace

void BuildRecord(Interpreter& in, Cursor& c, Request& request, std::string& record,
                 const std::vector<const Variable*>* wanted) {
  // With the list A$,B$,C$ and only A$ and C$ wanted, B$ becomes an empty field, so C$ keeps its
  // place. Variables are compared by address, and the cursor is copied so that looking ahead does
  // not move it.
  auto isLeftOut = [&] {
    if (!wanted || (!c.At(Token::NumberName) && !c.At(Token::StringName))) return false;
    Cursor name = c;
    return std::ranges::find(*wanted, &name.Name()) == wanted->end();
  };
  FieldListWalk walk(in, c, request);
  if (request.wholeRecord) {
    if (walk.Next()) record = c.Text();
    if (walk.Next()) RaiseError(in, Error::FieldList);
    return;
  }
  while (walk.Next()) {
    if (c.Accept(Token::Star)) {
      AppendField(in, c, c.Code(), request, std::string_view(), record);
    } else if (isLeftOut()) {
      walk.ForEachElement([&] {
        c.Skip();
        AppendField(in, c, c.Code(), request, std::string_view(), record);
      });
    } else {
      walk.ForEachElement([&] { AddValue(in, c, request, record); });
    }
  }
}

namespace {

// Borrows the buffer of a string, which statements within statements may want, too.
class BorrowedText {
 public:
  // An inner statement borrows what is left of the moved string and gives its own buffer back
  // first; the outer one then overwrites that. The home string must outlive this object.
  explicit BorrowedText(std::string& home) : text(std::move(home)), home_(home) { text.clear(); }
  ~BorrowedText() { home_ = std::move(text); }

  std::string text;

 private:
  std::string& home_;
};

Answer WriteList(Interpreter& in, Cursor& c, Request& request,
                 const std::vector<const Variable*>* wanted = nullptr) {
  Channel& channel = LiveChannel(in, request);
  if (channel.Is(kProgramKind)) RaiseError(in, Error::FileType);
  PrepareOutput(channel);
  // This follows PrepareOutput, so that a channel that can't be written is not listed. A write
  // that fails later leaves its file listed.
  MarkUpdated(in, channel);
  if (Traces(in, kTraceRecords)) TraceRecord(in, request);

  BorrowedText record(StateOf(in).record);
  // The statement was interrupted and runs again. Its values are taken as they were, since
  // evaluating them twice could repeat what they do, and the cursor skips the list.
  if (const WorkedOut* before = request.workedOut) {
    record.text = before->value;
    const Holding holding(request, {record.text, before->record});
    c.Move(SkipStatement(c.Code(), c.InLine().End()));
    return WriteRecord(in, request, LiveChannel(in, request), record.text);
  }
  // DOM= is for the file's answer. Evaluating a value may raise the same error, for example a list without a choice.
  const LineReference missing = std::exchange(request.branch.missing, {});
  BuildRecord(in, c, request, record.text, wanted);
  request.branch.missing = missing;
  // Translation takes the finished record, separators included. What is held for a repeat is
  // already translated, so the branch above must not do it again.
  if (!request.table.empty()) record.text = TranslateBytes(record.text, request.table);
  const Holding holding(request, {record.text, {}});
  // The channel is looked up again, since evaluating the list can run statements that close it.
  return WriteRecord(in, request, LiveChannel(in, request), record.text);
}

// WRITE DATA, INSERT and UPDATE write by the file's own field list.
void WriteByLayout(Interpreter& in, Request& request,
                   const std::vector<const Variable*>& variables) {
  Channel& channel = LiveChannel(in, request);
  RequireWritable(channel);
  if (!channel.fieldList) RaiseError(in, Error::NoLayout);
  // Holds the list while the cursor reads it, even if the channel is closed or gets another one
  // meanwhile.
  const std::shared_ptr<StoredFieldList> own = channel.fieldList;
  Cursor list = own->In(in);
  // No names means all fields. An empty vector passed on would leave out each variable instead.
  Answer answer = WriteList(in, list, request, variables.empty() ? nullptr : &variables);
  if (answer != Answer::kDone) EndAt(in, answer);
}

// Opens the file for this one record.
void WriteToFile(Interpreter& in, Cursor& c, Token statement,
                 const std::vector<const Variable*>& variables) {
  std::string name(c.Text());
  c.ErrClause();
  const int number = FreeChannelNumber(in, 1, MostUserChannel(in));
  if (number < 0) RaiseError(in, Error::Channel);
  Channel& channel = OpenFile(in, number, name);
  in.channels->SelectTerminal();
  Request& request = CurrentRequest(in);
  request.channel = &channel;
  request.statement = statement;
  request.separator = channel.separator;
  WorkAndClose(in, channel, [&] { WriteByLayout(in, request, variables); });
}

void LayoutStatement(Interpreter& in, Cursor& c, Token statement) {
  std::vector<const Variable*> variables;
  // INSERT (1) writes all fields; names come before TO, which leads to a channel in parentheses or
  // to a file name.
  if (!c.At(Token::OpenParen)) {
    do variables.push_back(&c.Name());
    while (c.Accept(Token::Comma));
    c.Expect(Token::To);
    if (!c.At(Token::OpenParen)) return WriteToFile(in, c, statement, variables);
  }
  if (ReadChannelClause(in, c, statement)) WriteByLayout(in, CurrentRequest(in), variables);
}

void WriteStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Data)) return LayoutStatement(in, c, Token::Write);
  const bool keepLock = c.Accept(Token::Lock);
  if (!ReadChannelClause(in, c, Token::Write)) return;
  Request& request = CurrentRequest(in);
  request.keepLock = keepLock;
  if (request.number == 0 && in.parameters[param::kTerminalReadsFields])
    return PrintFields(in, c, request);
  Answer answer = WriteList(in, c, request);
  if (answer != Answer::kDone) EndAt(in, answer);
}

}  // namespace

void RegisterWriteStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Write, WriteStatement);
  // Both share one path; the token in the request is what tells them apart.
  t.Set(Token::Insert, [](Interpreter& i, Cursor& c) { LayoutStatement(i, c, Token::Insert); });
  t.Set(Token::Update, [](Interpreter& i, Cursor& c) { LayoutStatement(i, c, Token::Update); });
}

}  // namespace vlt
