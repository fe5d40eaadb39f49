// WRITE: makes a record of the list's values and hands it to the channel in one piece.
#include "base/text.h"
#include "channels/field_format.h"
#include "channels/field_list.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trigger.h"

namespace vlt {

void PrepareOutput(Interpreter& in, Channel& channel) {
  if (channel.readOnly) RaiseError(in, Error::NotAllowed);
  channel.PrepareOutput();
}

Answer WriteRecord(Interpreter& in, const Request& request, Channel& channel,
                   std::string_view record) {
  const bool triggered = !channel.trigger.empty();
  if (triggered) {
    record = in.scratch.Copy(record);
    if (auto answer = RunTrigger(in, channel, Label::kPreWrite, record)) {
      if (!answer->IsText()) return Answer::kDone;  // the program has seen to it
      record = answer->text;
      if (channel.recordSize > 0 && record.size() > static_cast<size_t>(channel.recordSize))
        RaiseError(in, Error::Refused);
    }
    if (channel.closed) RaiseError(in, Error::Channel);
  }
  ++StateOf(in).writes;
  Answer answer = channel.Write(request, record);
  if (answer != Answer::kDone) return answer;
  if (!request.keepLock) channel.ReleaseRecordLock();
  if (triggered) RunTrigger(in, channel, Label::kPostWrite, record);
  return answer;
}

namespace {

// A value whose decimals go beyond the precision is cut to it first, when "RS" is on.
void AddValue(Interpreter& in, Cursor& c, const Request& request, Value value,
              std::string& record) {
  if (!value.IsText() && in.parameters["RS"]) RoundToPrecision(in.arithmetic, value.number);
  AppendField(in, c, request, value, record);
}

void BuildRecord(Interpreter& in, Cursor& c, Request& request, std::string& record) {
  FieldListWalk walk(in, c, request);
  while (walk.Next()) {
    if (request.wholeRecord) {
      record += c.Text();
    } else if (c.Accept(Token::Star)) {
      AppendField(in, c, request, std::string_view(), record);
    } else {
      walk.ForEachElement([&] { AddValue(in, c, request, c.Any(), record); });
    }
  }
}

// A text that is worked on while statements inside statements may want it too.
class BorrowedText {
 public:
  explicit BorrowedText(std::string& home) : home_(home), text(std::move(home)) { text.clear(); }
  ~BorrowedText() { home_ = std::move(text); }

 private:
  std::string& home_;

 public:
  std::string text;
};

void WriteStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Data)) return WriteByLayout(in, c, Token::Write);
  const bool keepLock = c.Accept(Token::Lock);
  if (!ReadChannelClause(in, c, Token::Write)) return;
  Request& request = CurrentRequest(in);
  request.keepLock = keepLock;
  Channel& channel = LiveChannel(in, request);
  if (channel.type == ChannelType::kProgram) RaiseError(in, Error::FileType);
  PrepareOutput(in, channel);
  MarkUpdated(in, channel);

  BorrowedText record(StateOf(in).record);
  BuildRecord(in, c, request, record.text);
  if (!request.table.empty()) record.text = TranslateBytes(record.text, request.table);
  Answer answer = WriteRecord(in, request, LiveChannel(in, request), record.text);
  if (answer != Answer::kDone) EndAt(in, answer);
}

}  // namespace

void RegisterWriteStatements(Interpreter& in) {
  in.handlers.Set(Token::Write, WriteStatement);
}

}  // namespace vlt
