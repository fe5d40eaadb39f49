// The terminal as channel 0.
#pragma once

#include "channels/channel.h"
#include "terminal/terminal.h"

namespace vlt {

class TerminalChannel : public Channel, public TerminalHolder {
 public:
  TerminalChannel(Interpreter& in, Terminal& terminal);

  Answer Read(const Request& request, std::string_view& record) override;
  // Records are written unchanged, with their separators and without a line end.
  Answer Write(const Request&, std::string_view record) override {
    PutText(record);
    return Answer::kDone;
  }
  // IND= only sets the cursor position in a text that the user can edit.
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }
  // IND( returns the cursor position at which the last input ended.
  Answer Index(const Request&, vlt::Number& index) override {
    index = cursor_;
    return Answer::kDone;
  }
  void PutText(std::string_view text) override { Ready().Write(text); }
  void Mnemonic(uint16_t code) override { Ready().Mnemonic(code); }
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override { Ready().MoveToColumn(column); }
  int Column() override { return terminal_.column(); }
  int Line() override { return terminal_.line(); }
  DeviceFacts AsDevice() override;
  std::optional<std::string> Fact(std::string_view name) override;
  std::string Fonts(std::string_view query) override;
  Size TextSize(std::string_view text, std::string_view font, int width) override;
  void BeginInput() override { terminal_.DropUnfinished(); }
  void EndInput() override;
  void Purge(const Request&) override {}  // there is nothing to erase
  // A text terminal that is about to read shows the input position itself.
  void Flush() override {
    if (!isAboutToRead_ || terminal_.kind() != Terminal::Kind::kText) terminal_.Flush();
  }
  void FlushIfDue() override { terminal_.FlushIfDue(); }
  void Reset() override;
  // Leaves the windows that are visible now open until the end.
  void KeepWindows() { keepsWindows_ = true; }

  Terminal& terminal() override { return terminal_; }
  // Called when there is no more input. Returns the end of the file if the program may continue. If
  // the program has to end, or its terminal is gone, raises an error instead: the program must not
  // act on an answer that no user has given.
  virtual Answer EndOfInput();

 private:
  Terminal& Ready();  // applies the parameters that concern the terminal

  Terminal& terminal_;
  Screen& screen_;
  Mnemonics& mnemonics_;
  std::string typed_;
  int cursor_ = 0;
  bool isAboutToRead_ = false;
  bool keepsWindows_ = false;
};

// Returns true if the program ends when its terminal is lost.
bool EndsWith(const Interpreter& in, const Terminal& terminal);

// Returns the terminal of channel 0.
Terminal& TerminalOf(Interpreter& in);
// Return the terminal of a channel, or null if it isn't one.
TerminalChannel* TerminalChannelOf(Interpreter& in, Channel& channel);
Terminal* TerminalOf(Interpreter& in, Channel& channel);

}  // namespace vlt
