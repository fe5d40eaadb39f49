#include "devices/remote/answers.h"

#include "channels/channels.h"
#include "core/inner_run.h"
#include "devices/remote/link.h"
#include "platform/path.h"

namespace vlt {

namespace {

// The explanations of an error, in addition to its number.
struct Reasons {
  std::string own, advice, library;
  void Fields(auto& f) { f.Text(own), f.Text(advice), f.Text(library); }
};

std::string ReasonsOf(const Interpreter& in, Error error) {
  const LastError& last = in.errors;
  const int number = static_cast<int>(error);
  Reasons reasons;
  if (const std::string* own = last.texts.Own(number)) reasons.own = *own;
  if (last.adviceOf == number) reasons.advice = last.advice;
  if (last.texts.HasLibrary(number)) reasons.library = last.texts.Library();
  FieldWriter fields(kOwnLevel);
  reasons.Fields(fields);
  return std::move(fields.bytes);
}

// Forgets the explanations of an earlier error with the same number.
void ForgetReasons(Interpreter& in) {
  in.errors.texts.ForgetOwn();
  in.errors.texts.Settle();
  in.errors.adviceOf = -1;
}

// A program with a screen replaces this by a handler that reports more.
void DescribeNothing(RemoteCall& call) {
  call.answer.assign(kDescriptionSize, '\0');
  call.answer[kLevelInDescription] = kOwnLevel;
}

}  // namespace

void RegisterAnswers(Interpreter& in) {
  SetAnswer(in, '*', ' ', DescribeNothing);
  RegisterFileAnswers(in);
  RegisterStatementAnswers(in);
}

void SetAnswer(Interpreter& in, char command, char code, RemoteHandler handler) {
  RemoteStateOf(in).handlers[{command, code}] = handler;
}

AllowedFile Permissions::File(Interpreter& in, std::string_view name, Use use) {
  if (TrimRight(name).empty()) name = ".";
  const FileName meant(in, name);
  if (meant.IsSpecial() || IsPortName(name)) {  // a printer
    RunAnything();
    return {std::string(name)};
  }
  const std::string path = RealPath(meant.Prepared());
  // Refuses a file that the system would look for under yet another name, or whose name leads
  // elsewhere when it is parsed again: a native name may contain "\\", and letters that no byte
  // stands for.
  if (path.empty() || FileName(in, path).Prepared() != path || RealPath(path) != path)
    Fail(Error::Access);
  return Allow(path, use);
}

void TakeReasons(Interpreter& in, Error refusal, std::string_view reasons) {
  FieldReader fields(reasons);
  Reasons told;
  told.Fields(fields);
  if (!told.own.empty()) in.errors.texts.NoteOwn(refusal, std::move(told.own));
  if (!told.advice.empty()) Advise(in, refusal, std::move(told.advice));
  if (!told.library.empty()) in.errors.texts.NoteLibrary(refusal, std::move(told.library));
}

FileHere FileUsedHere(Interpreter& in, std::string_view name, Permissions::Use use) {
  Permissions* const permissions = RemoteStateOf(in).permissions;
  if (!permissions || name.empty()) return {std::string(name)};
  return {permissions->File(in, name, use).path, Links::kRefused};
}

RemoteAnswer AnswerFrame(Interpreter& in, Permissions& permissions, const Frame& frame) {
  const auto& handlers = RemoteStateOf(in).handlers;
  auto handler = handlers.find({frame.command, frame.code});
  if (handler == handlers.end()) handler = handlers.find({frame.command, kAnyCode});
  if (handler == handlers.end()) return {Error::NotAvailable, {}};
  FreeClosedChannels(in);
  RemoteCall call{in, permissions, frame.code, FieldReader(frame.payload), {}};
  const Scratch::Mark mark = in.scratch.Top();
  RemoteAnswer answer;
  {
    RequestGuard guard(in);
    Permissions*& asking = RemoteStateOf(in).permissions;
    Permissions* const before = std::exchange(asking, &permissions);
    const AttemptGuard attempt(in);
    ForgetReasons(in);
    answer.refusal = CatchError(in, [&] { handler->second(call); });
    asking = before;
  }
  in.scratch.GoBack(mark);
  answer.data = answer.refusal ? ReasonsOf(in, *answer.refusal) : std::move(call.answer);
  return answer;
}

}  // namespace vlt
