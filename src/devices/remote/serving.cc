#include "devices/remote/serving.h"

#include "channels/channels.h"
#include "core/ports.h"
#include "platform/folder.h"
#include "platform/signals.h"
#include "platform/wait.h"

namespace vlt {
namespace {

// A peer that sends another request before it has its answer has pressed Ctrl+C: this ends the wait
// for a busy record. The second request is answered after the first.
class Impatience {
 public:
  Impatience(WaitPoint& wait, int socket) : wait_(wait) {
    watch_ = wait.OnReadable(socket, [this] {
      wait_.Forget(std::exchange(watch_, 0));
      RequestInterrupt();
    });
  }
  ~Impatience() { watch_ ? wait_.Forget(watch_) : ClearInterrupt(); }
  Impatience(const Impatience&) = delete;

 private:
  WaitPoint& wait_;
  int watch_;
};

}  // namespace

void AnswerOver(Interpreter& in, Channel& channel, int socket, Permissions& permissions) {
  const Request request{.channel = &channel, .number = channel.number, .statement = Token::Read};
  FrameReader frames(static_cast<size_t>(in.memory.limit), LinkKind::kPrograms);
  std::string answer;  // the last one, in case the peer asks for it again
  const std::string folder = CurrentFolder();
  for (std::string_view piece; channel.Read(request, piece) == Answer::kDone;) {
    frames.Add(piece);
    for (Frame frame;;) {
      const FrameReader::Found found = frames.Take(frame);
      if (found == FrameReader::kNothing) break;
      if (found != FrameReader::kFrame) return;
      if (frame.command != kAnswerAgain) {
        std::optional<Impatience> impatience;
        if (frame.command == 'F') impatience.emplace(in.host->waitPoint(), socket);
        const int changes = FolderChanges();
        const RemoteAnswer made = AnswerFrame(in, permissions, frame);
        // A program may have changed the current folder. The caller's names are still relative to
        // this one.
        if (FolderChanges() != changes) CatchError(in, [&] { ChangeFolder(folder); });
        answer = made.refusal ? RefusalText(static_cast<int>(*made.refusal))
                              : AnswerText(made.data, LinkKind::kPrograms);
      }
      channel.Write(request, answer);
    }
  }
}

}  // namespace vlt
