// Functions that ask a channel for a key, an index or a record. The statement around them keeps its own channel and
// options.
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trigger.h"
#include "core/waiting.h"

namespace vlt {
namespace {

// Reads the clause of such a function. Its ERR= stands among the options, within the parentheses.
void ReadFunctionClause(Interpreter& in, Cursor& c) {
  if (!in.errors.functions.empty() && c.At(Token::OpenParen))
    in.errors.functions.back() = c.Code() + 1;
  ReadChannelClause(in, c, Token::Read);
}

// The trigger program may have replaced the operation. The value that it returns must be of the right kind.
template <typename Ask>
Value AskChannel(Interpreter& in, Cursor& c, Label label, Kind kind, Ask ask) {
  RequestGuard guard(in);
  ReadFunctionClause(in, c);
  const Request& request = CurrentRequest(in);
  Channel& channel = LiveChannel(in, request);
  if (auto answer = RunTrigger(in, channel, label)) {
    if (answer->kind != kind) RaiseError(in, Error::ValueKind);
    return *answer;
  }
  Value value;
  Answer answer{};
  // The function itself waits: RETRY= and TIM= are known only here.
  RetryWhileBusy(in, [&] { answer = ask(LiveChannel(in, request), request, value); });
  if (answer != Answer::kDone) EndAt(in, answer);
  if (value.IsText()) value.text = in.scratch.Copy(value.text);
  return value;
}

template <KeyOf which, Label label>
Value KeyFunction(Interpreter& in, Cursor& c) {
  return AskChannel(in, c, label, Kind::Text, [](Channel& channel, const Request& r, Value& value) {
    value.kind = Kind::Text;
    return channel.Key(r, which, value.text);
  });
}

Value IndexFunction(Interpreter& in, Cursor& c) {
  return AskChannel(in, c, Label::kPreInd, Kind::Number,
                    [](Channel& channel, const Request& r, Value& value) {
                      return channel.Index(r, value.number);
                    });
}

Value RecordNumberFunction(Interpreter& in, Cursor& c) {
  return AskChannel(in, c, Label::kPreRno, Kind::Number,
                    [](Channel& channel, const Request& r, Value& value) {
                      return channel.RecordNumber(r, value.number);
                    });
}

Value ReadRecordFunction(Interpreter& in, Cursor& c) {
  RequestGuard guard(in);
  ReadFunctionClause(in, c);
  std::string_view record;
  const Request& request = CurrentRequest(in);
  Answer answer{};
  RetryWhileBusy(in, [&] { answer = ReadRecord(in, request, record); });
  if (answer != Answer::kDone) EndAt(in, answer);
  return in.scratch.Copy(record);
}

}  // namespace

void RegisterKeyFunctions(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::FnKec, KeyFunction<KeyOf::kCurrent, Label::kPreKec>, Kind::Text);
  t.Set(Token::FnKey, KeyFunction<KeyOf::kNext, Label::kPreKey>, Kind::Text);
  t.Set(Token::FnKep, KeyFunction<KeyOf::kPrevious, Label::kPreKep>, Kind::Text);
  t.Set(Token::FnKef, KeyFunction<KeyOf::kFirst, Label::kPreKef>, Kind::Text);
  t.Set(Token::FnKel, KeyFunction<KeyOf::kLast, Label::kPreKel>, Kind::Text);
  t.Set(Token::FnKen, KeyFunction<KeyOf::kStep, Label::kPreKen>, Kind::Text);
  t.Set(Token::FnInd, IndexFunction, Kind::Number);
  t.Set(Token::FnRno, RecordNumberFunction, Kind::Number);
  t.Set(Token::FnReadRecord, ReadRecordFunction, Kind::Text);
}

}  // namespace vlt
