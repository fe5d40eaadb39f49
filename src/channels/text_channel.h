// Channels that take text as a printer does: files, ports and the like. The terminal has a screen instead, and its own
// rules.
//
// The channel collects a line until the line or the statement ends. Until then, text can go back and overwrite what
// stands there. Text contains its mnemonics as everywhere (drawing/mnemonic_stream.h).
//
// Programs define what a mnemonic sends (MNEMONIC). Two definitions are tables instead: '@@' with 256 bytes translates
// every character, and 'GD' has the line drawing characters in the order of their letters A to K, which 'GS' switches
// on. Between 'BM' and 'EM', mnemonics stay in the text as they are, so that it can be printed later.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "channels/channel.h"
#include "drawing/mnemonic_stream.h"

namespace vlt {

class TextChannel : public Channel, private TextSink {
 public:
  using Channel::Channel;

  void PutText(std::string_view text) override { stream_.Write(text, *this); }
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  int Column() override { return column_; }
  int Line() override { return line_; }
  void BeginText() override;
  void EndText(const Request& request) override;
  bool TakeBackText() override;
  void Resize(int newColumns, int newLines) override;

  // Page size: lines break at the last column. 0: no limit.
  int columns = 0;
  int lines = 0;

 protected:
  // Called with each complete line, without its end.
  virtual void EndLine(std::string_view text) = 0;
  // Called with a part of a line, at the end of a statement that leaves the line open.
  virtual void PutPart(std::string_view text) = 0;

  // Returns true if the current mnemonic stood in a text, which may come from anywhere.
  bool IsWithinText() const { return stream_.IsWriting(); }
  std::string_view OpenLine() const { return text_; }
  bool StandsAtEnd() const { return at_ == text_.size(); }  // of the open line
  bool IsPrinting() const { return isPrinting_; }
  // Passes the lines that the statement has ended to EndLine. Every EndText calls this.
  void SendLines();
  // Removes the waiting text from this object, and returns it.
  std::string_view TakeText();
  void DropText();

 private:
  void Print(std::string_view text) override;
  void WindowMnemonic(uint8_t kind, std::string_view data) override;

  void PrintMapped(std::string_view text);
  bool RecordMnemonic(uint16_t code);
  bool RunSwitch(uint16_t code);
  void EndExpanded();
  void GoToEnd();                    // of the text so far
  void Send(std::string_view text);  // without regard to the column

  // State when the running statement began to print
  struct Before {
    size_t size = 0;                  // of the open line, which the statement continues
    std::optional<std::string> text;  // and its text, once a part of it is overwritten
    size_t at = 0;
    int column = 0, line = 0;
  };

  std::string text_;  // of the line
  size_t at_ = 0;     // where the next character goes
  std::string taken_;
  std::vector<std::string> ended_;  // lines of the running statement
  Before before_;
  bool isPrinting_ = false;
  int column_ = 0, line_ = 0;
  MnemonicStream stream_;

  bool expanded_ = false;   // PE, until the line ends
  bool graphics_ = false;   // GS
  bool records_ = false;    // BM
  bool lineStore_ = false;  // SL
};

}  // namespace vlt
