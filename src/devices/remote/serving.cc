#include "devices/remote/serving.h"

#include "channels/channels.h"
#include "core/ports.h"
#include "platform/folder.h"
#include "platform/signals.h"
#include "platform/wait.h"

namespace vlt {
namespace {

// Who asks more before he has his answer has pressed Ctrl+C: what is busy is waited for no longer. His question has its
// turn behind the answer.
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
  std::string answer;  // the last one, for who asks once more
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
        // A program may have gone to another one. The caller's names still count from here.
        if (FolderChanges() != changes) Protected(in, [&] { ChangeFolder(folder); });
        answer = made.refusal ? RefusalText(static_cast<int>(*made.refusal))
                              : AnswerText(made.data, LinkKind::kPrograms);
      }
      channel.Write(request, answer);
    }
  }
}

}  // namespace vlt
