// PROCESS SERVER: links to partners, each a TCP channel or one of a user's library. These channels
// aren't in the list of open ones, because only requests travel over them.
#include <algorithm>

#include "base/text.h"
#include "channels/channels.h"
#include "channels/kinds/kinds.h"
#include "channels/statements.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "devices/remote/answers.h"
#include "devices/remote/link.h"
#include "devices/tcp/tcp_channel.h"
#include "platform/signals.h"

namespace vlt {
namespace {

constexpr size_t kLongestName = 12;
constexpr int kUsualSize = 32000;  // for each read

class NamedLink : public RemoteLink {
 public:
  NamedLink(Interpreter& in, std::string_view name, std::unique_ptr<Channel> channel)
      : in_(in), name_(name), channel_(std::move(channel)) {}

  std::unique_ptr<Channel> TakeChannel() { return std::move(channel_); }

  // A partner that refuses the question, as a user's library may, has level 0.
  void AskLevel() override {
    if (std::exchange(wasAsked_, true)) return;
    std::string description;
    try {
      description = Exchange('*', ' ', {}, true);
    } catch (const ValueError& refusal) {
      if (refusal.error == Error::TerminalLost && !channel_->Is(kUserLibraryKind)) throw;
    }
    if (description.size() > kLevelInDescription)
      level = std::max<int>(static_cast<int8_t>(description[kLevelInDescription]), 0);
  }

 protected:
  // Waits for the answer to every request, whatever it is.
  std::string Exchange(char command, char code, std::string_view payload, bool) override {
    const bool closesFile = command == 'F' && code == 'C';
    if (!channel_) FailAsLost();
    RequestGuard guard(in_);
    CurrentRequest(in_) = {.channel = channel_.get(), .statement = Token::Write};
    const std::string frame = FrameText(command, code, payload);
    interrupts_ = 0;
    mayBeBusy_ = command == 'F' && channel_->Is(kTcpKind);
    try {
      return channel_->Is(kUserLibraryKind) ? OverLibrary(frame) : OverNetwork(frame);
    } catch (const Lost&) {
      if (closesFile) return {};
      FailAsLost();
    }
  }

 private:
  struct Lost {};

  [[noreturn]] void FailAsLost() {
    in_.errors.texts.NoteOwn(Error::TerminalLost, "The link to " + name_ + " is lost");
    Fail(Error::TerminalLost);
  }

  std::string_view Read() {
    const Request request = CurrentRequest(in_);
    for (;;) {
      std::string_view piece;
      Answer answer = Answer::kEnd;
      const std::optional<Error> failed =
          CatchError(in_, [&] { answer = channel_->Read(request, piece); });
      // Half an answer is of no use: the program is only interrupted by Ctrl+C when the whole
      // answer is there, and another request makes a partner hurry that waits for a record
      // (serving.cc). If the user presses Ctrl+C again, the partner is abandoned, so that nothing
      // that it sends later is taken for another answer.
      if (failed == Error::Interrupted && !EndRequested()) {
        if (++interrupts_ == 1) {
          if (mayBeBusy_) Write(FrameText('*', ' ', {}));
          continue;
        }
        channel_.reset();
        RaiseError(in_, Error::Interrupted);
      }
      if (failed || answer != Answer::kDone) throw Lost();
      return piece;
    }
  }

  void Write(std::string_view bytes) {
    Answer answer = Answer::kEnd;
    const Request request = CurrentRequest(in_);
    const std::optional<Error> failed =
        CatchError(in_, [&] { answer = channel_->Write(request, bytes); });
    if (failed || answer != Answer::kDone) throw Lost();
  }

  std::string OverNetwork(const std::string& frame) {
    Write(frame);
    std::string received;
    Answered answer = NextAnswer(received);
    if (mayBeBusy_ && interrupts_) NextAnswer(received);
    if (answer.kind == Answered::kRefused) Fail(static_cast<Error>(answer.error));
    if (answer.kind != Answered::kData) Fail(Error::TerminalLost);
    return std::move(answer.data);
  }

  Answered NextAnswer(std::string& received) {
    for (;; received += Read()) {
      received.erase(0, received.find_first_not_of('\0'));  // what may follow an empty answer
      std::optional<Answered> answer =
          ReadAnswer(received, LinkKind::kPrograms, static_cast<size_t>(in_.memory.limit));
      if (!answer) continue;
      received.erase(0, answer->length);
      return *std::move(answer);
    }
  }

  // A library gets the frame from its last mark on, and answers without any.
  std::string OverLibrary(const std::string& frame) {
    Write(std::string_view(frame).substr(2));
    const std::optional<Answered> answer =
        ReadAnswer("\x16" + std::string(Read()), LinkKind::kLibrary, kTextLimit);
    if (!answer) Fail(Error::TerminalLost);
    if (answer->kind == Answered::kRefused) Fail(static_cast<Error>(answer->error));
    return answer->data;
  }

  Interpreter& in_;
  const std::string name_;
  std::unique_ptr<Channel> channel_;
  bool wasAsked_ = false;
  // While an answer is awaited
  int interrupts_ = 0;
  bool mayBeBusy_ = false;  // the partner may be waiting for a record
};

auto FindNamed(RemoteState& state, std::string_view name) {
  return std::find_if(state.named.begin(), state.named.end(), [&](const RemoteState::Named& one) {
    return EqualIgnoringCase(TrimRight(one.name), TrimRight(name));
  });
}

void Close(Interpreter& in, const RemoteState::Named& named) {
  std::unique_ptr<Channel> channel = static_cast<NamedLink&>(*named.link).TakeChannel();
  if (!channel) return;
  Channel& closing = *channel;
  AddChannel(in, std::move(channel));
  CloseChannel(in, closing);
}

void Open(Interpreter& in, std::string_view name, std::string_view address, int size) {
  RemoteState& state = RemoteStateOf(in);
  if (FindNamed(state, name) != state.named.end()) RaiseError(in, Error::NoRecord);
  const Request request{
      .number = kFileWorkChannel, .statement = Token::Open, .size = size ? size : kUsualSize};
  Channel& channel = OpenNamed(in, request, address, {});
  if (!channel.Is(kTcpKind) && !channel.Is(kUserLibraryKind)) {
    CloseChannel(in, channel);
    RaiseError(in, Error::NotAllowed);
  }
  if (channel.Is(kTcpKind)) static_cast<TcpChannel&>(channel).NoticeLoss();
  auto link = std::make_shared<NamedLink>(in, name, TakeOutChannel(in, channel));
  state.named.insert(state.named.begin(), {std::string(name), std::move(link)});
}

void ProcessServer(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordServer);
  const std::string name(c.Text());
  if (name.empty() || name.size() > kLongestName) RaiseError(in, Error::FileName);
  if (!c.Accept(Token::Close)) {
    const std::string address(c.Text());
    const int size = c.Accept(Token::OptBsz) ? c.Integer(128, 32000) : 0;
    c.ErrClause();
    return Open(in, name, address, size);
  }
  c.ErrClause();
  RemoteState& state = RemoteStateOf(in);
  const auto found = FindNamed(state, name);
  if (found == state.named.end()) RaiseError(in, Error::NoFile);
  if (found->link.use_count() > 1) RaiseBusy(in);  // a file is open there
  const RemoteState::Named named = *found;
  state.named.erase(found);
  Close(in, named);
}

}  // namespace

void RegisterNamedLinks(Interpreter& in) {
  in.handlers.Set(Token::Process, Token::WordServer, ProcessServer);
}

}  // namespace vlt
