// The terminal as channel 0.
#pragma once

#include "channels/channel.h"
#include "host/terminal/terminal.h"

namespace vlt {

class TerminalChannel : public Channel {
 public:
  TerminalChannel(Interpreter& in, Terminal& terminal)
      : Channel(in, ChannelType::kTerminal), terminal_(terminal) {}

  Answer Read(const Request& request, std::string_view& record) override;
  void PutText(std::string_view text) override { terminal_.Write(text); }
  void Mnemonic(uint16_t code) override { terminal_.Mnemonic(code); }
  void MoveTo(int column, int line) override { terminal_.MoveTo(column, line); }
  void MoveToColumn(int column) override { terminal_.MoveToColumn(column); }
  int Column() const override { return terminal_.column(); }
  int Line() const override { return terminal_.line(); }
  void EndInput() override;
  void Flush() override { terminal_.Flush(); }

 private:
  Terminal& terminal_;
  std::string typed_;
};

}  // namespace vlt
