#include "host/terminal_channel.h"

namespace vlt {

Answer TerminalChannel::Read(const Request& request, std::string_view& record) {
  LineRequest wanted;
  wanted.limit = request.inputLimit ? request.inputLimit : request.size;
  wanted.mask = request.inputMask;
  wanted.text = request.inputOffer;
  wanted.timeLimit = request.timeLimit;
  wanted.arithmetic = &in.arithmetic;
  LineInput input = terminal_.ReadLine(wanted);
  switch (input.end) {
    case LineInput::End::kEndOfInput:
      return Answer::kEnd;
    case LineInput::End::kTimeLimit:
      RaiseError(in, Error::Busy);
    case LineInput::End::kInterrupted:
      RaiseError(in, Error::Interrupted);
    case LineInput::End::kKey:
      break;
  }
  in.control = input.control;
  in.terminator = input.terminator;
  typed_ = std::move(input.text);
  record = typed_;
  return Answer::kDone;
}

// A stream shows nothing of what it reads, so there is no line to end.
void TerminalChannel::EndInput() {
  if (terminal_.kind() != Terminal::Kind::kStream) terminal_.Mnemonic(MnemonicCode("LF"));
}

}  // namespace vlt
