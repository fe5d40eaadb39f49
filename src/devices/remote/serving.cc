#include "devices/remote/serving.h"

#include "channels/channels.h"

namespace vlt {

void AnswerOver(Interpreter& in, Channel& channel, Permissions& permissions) {
  const Request request{.channel = &channel, .number = channel.number, .statement = Token::Read};
  FrameReader frames(static_cast<size_t>(in.memory.limit), LinkKind::kPrograms);
  std::string answer;  // the last one, for who asks once more
  for (std::string_view piece; channel.Read(request, piece) == Answer::kDone;) {
    frames.Add(piece);
    for (Frame frame;;) {
      const FrameReader::Found found = frames.Take(frame);
      if (found == FrameReader::kNothing) break;
      if (found != FrameReader::kFrame) return;
      if (frame.command != kAnswerAgain) {
        const RemoteAnswer made = AnswerFrame(in, permissions, frame);
        answer = made.refusal ? RefusalText(static_cast<int>(*made.refusal))
                              : AnswerText(made.data, LinkKind::kPrograms);
      }
      channel.Write(request, answer);
    }
  }
}

}  // namespace vlt
