#include "builtins/program/returned_arguments.h"

#include <algorithm>

#include "core/ports.h"

namespace vlt {
namespace {

bool IsReturned(const Argument& argument) {
  return argument.receiver && argument.source && !(argument.source->flags & kReadOnly);
}

// Returns true if LOCAL hides the returned value, of the whole record or of a field.
bool IsHidden(const Level& level, const Variable& record) {
  if (level.locals.empty()) return false;
  const std::vector<Variable*>& fields = record.record->fields.used;
  return std::ranges::any_of(level.locals, [&](const SavedVariable& saved) {
    return saved.variable == &record || std::ranges::find(fields, saved.variable) != fields.end();
  });
}

void ReturnNumber(Argument& argument) {
  vlt::Number number = argument.receiver->number;
  if (argument.source->flags & kIntegerVariable) number = TruncateForStore(number);
  argument.source->number = number;
  argument.source->flags |= argument.receiver->flags & kAssigned;
}

void ReturnArray(Interpreter& in, Argument& argument, const Arguments& all) {
  std::unique_ptr<Array>& array = argument.receiver->array;
  const bool stays = argument.isCopied || IsInRecord(*argument.receiver, all);
  GiveArray(in, *argument.source, stays ? CopyOf(array.get()) : std::move(array),
            argument.receiver->flags & kIntegerVariable);
}

// Stores the returned value in the caller's record. The program had other fields or none, so the
// value may contain no number where the caller's record needs one.
void StoreWhole(Interpreter& in, Variable& source, std::string_view text) {
  const std::string before(ValueAt(in, {&source}).text);
  const std::optional<Error> failed = CatchError(in, [&] { Store(in, {&source}, text); });
  if (!failed) return;
  Store(in, {&source}, std::string_view(before));
  RaiseError(in, *failed);
}

}  // namespace

bool IsInRecord(const Variable& variable, const Arguments& arguments) {
  return variable.hasPoint && std::ranges::any_of(arguments, [](const Argument& argument) {
           return (argument.source && (argument.source->flags & kTemplated)) ||
                  (argument.receiver && (argument.receiver->flags & kTemplated));
         });
}

void JoinReturnedRecords(Interpreter& in) {
  CallData& call = CallDataOf(*in.level);
  for (Argument& argument : call.arguments) {
    if (!IsReturned(argument) || argument.isArray || !argument.receiver->record) continue;
    if (IsHidden(*in.level, *argument.receiver)) return;
    if (argument.receiver->flags & kTemplated)
      argument.text = in.channels->JoinRecord(*argument.receiver);
  }
  call.hasJoined = true;  // not earlier: after an error, the program may change any of them
}

ReturnedArguments::ReturnedArguments(Interpreter& in) : in_(in), call_(CallDataOf(*in.level)) {
  for (Argument& argument : call_.arguments) {
    if (!IsReturned(argument)) continue;
    if (argument.isArray)
      ReturnArray(in, argument, call_.arguments);
    else if (argument.kind == Kind::Text)
      ReturnText(argument);
    else
      ReturnNumber(argument);
  }
}

void ReturnedArguments::ReturnText(Argument& argument) {
  Variable &source = *argument.source, &receiver = *argument.receiver;
  if ((receiver.flags | source.flags) & kTemplated) return ReturnRecord(argument);
  if (argument.isCopied)
    Store(in_, {&source}, std::string_view(receiver.text));
  else if (IsInRecord(receiver, call_.arguments))
    source.text = receiver.text;
  else
    source.text = std::move(receiver.text);
  source.flags |= receiver.flags & kAssigned;
}

void ReturnedArguments::ReturnRecord(Argument& argument) {
  Variable& receiver = *argument.receiver;
  if (!(receiver.flags & kTemplated))
    argument.text = receiver.text;
  else if (!call_.hasJoined && !Try([&] { argument.text = in_.channels->JoinRecord(receiver); }))
    return;
  argument.isToSplit = true;
}

void ReturnedArguments::Split() {
  for (const Argument& argument : call_.arguments) {
    if (!argument.isToSplit) continue;
    Variable &source = *argument.source, &receiver = *argument.receiver;
    if ((receiver.flags & kTemplated) && !argument.isCopied)
      Try([&] {
        in_.channels->TakeLayout(source, receiver.record->layout);
        in_.channels->SplitRecord(source, argument.text);
      });
    else
      Try([&] { StoreWhole(in_, source, argument.text); });
  }
}

bool ReturnedArguments::Try(Callable operation) {
  const std::optional<Error> failed = CatchError(in_, operation);
  if (!failed_) failed_ = failed;
  return !failed;
}

}  // namespace vlt
