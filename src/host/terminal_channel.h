// The terminal as channel 0.
#pragma once

#include "channels/channel.h"
#include "terminal/terminal.h"

namespace vlt {

class TerminalChannel : public Channel, public TerminalHolder {
 public:
  TerminalChannel(Interpreter& in, Terminal& terminal);

  Answer Read(const Request& request, std::string_view& record) override;
  // Records go out as they are, with their separators and without a line end.
  Answer Write(const Request&, std::string_view record) override {
    PutText(record);
    return Answer::kDone;
  }
  // IND= only says where the cursor starts in an offered text.
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }
  // IND( is where the cursor was when the last input ended.
  Answer Index(const Request&, vlt::Number& index) override {
    index = cursor_;
    return Answer::kDone;
  }
  void PutText(std::string_view text) override { Ready().Write(text); }
  void Mnemonic(uint16_t code) override { Ready().Mnemonic(code); }
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override { Ready().MoveToColumn(column); }
  int Column() const override { return terminal_.column(); }
  int Line() const override { return terminal_.line(); }
  DeviceFacts AsDevice() override;
  std::optional<std::string> Fact(std::string_view name) override;
  std::string Fonts(std::string_view query) override;
  Size TextSize(std::string_view text, std::string_view font, int width) override;
  void BeginInput() override { terminal_.DropUnfinished(); }
  void EndInput() override;
  void Purge(const Request&) override {}  // nothing is kept that could go
  // A text terminal that is about to read shows by itself where somebody types.
  void Flush() override {
    if (!isAboutToRead_ || terminal_.kind() != Terminal::Kind::kText) terminal_.Flush();
  }
  void FlushNowAndThen() override { terminal_.FlushNowAndThen(); }
  void Reset() override;
  // What people see now is to stay until the end.
  void KeepWindows() { keepsWindows_ = true; }

  Terminal& terminal() override { return terminal_; }
  // Where it gives no more input: the end of a file, as long as the program may go on. One that is to end, or whose
  // terminal has gone, does nothing with an answer that nobody has given.
  virtual Answer EndOfInput();

 private:
  Terminal& Ready();  // with the parameters that concern it

  Terminal& terminal_;
  Screen& screen_;
  Mnemonics& mnemonics_;
  std::string typed_;
  int cursor_ = 0;
  bool isAboutToRead_ = false;
  bool keepsWindows_ = false;
};

// Whether the terminal's end is the program's.
bool EndsWith(const Interpreter& in, const Terminal& terminal);

// Channel 0's terminal.
Terminal& TerminalOf(Interpreter& in);
// The terminal that a channel is, or null.
TerminalChannel* TerminalChannelOf(Interpreter& in, Channel& channel);
Terminal* TerminalOf(Interpreter& in, Channel& channel);

}  // namespace vlt
