// Channels that take text as a printer does: files, ports and the like. The terminal has a screen
// instead and its own rules.
//
// A line is put together here until it ends or the statement does: until then text can go back and
// overwrite what stands there. Text carries mnemonics as ESC and two letters. ESC 1 column moves and
// so does ESC 2 column line; ESC @ 1 and ESC @ 2 mean the same.
//
// What a mnemonic sends is up to the program (MNEMONIC). Two definitions are tables instead: '@@'
// with 256 bytes translates every character, and 'GD' has the line drawing characters in the order
// of their letters A to K, which 'GS' switches on. Between 'BM' and 'EM' mnemonics are kept in the
// text as they are, for whoever prints it later.
#pragma once

#include <string>

#include "channels/channel.h"

namespace vlt {

class TextChannel : public Channel {
 public:
  using Channel::Channel;

  void PutText(std::string_view text) override;
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  int Column() const override { return column_; }
  int Line() const override { return line_; }
  void EndText(const Request& request) override;

  // The page: lines break at the last column. 0: there is no edge.
  int columns = 0;
  int lines = 0;

 protected:
  // A line is complete, its end not included.
  virtual void EndLine(std::string_view text) = 0;
  // A part of a line, at the end of a statement that leaves the line open.
  virtual void PutPart(std::string_view text) = 0;

  // What is waiting: it is taken away from here.
  std::string_view TakeText();
  void DropText();

 private:
  enum class Escape : uint8_t { kNone, kFirst, kSecond, kColumn, kPosition, kLine };

  void PutByte(char c);
  void Print(std::string_view text);
  void PrintMapped(std::string_view text);
  void TakeEscape(char c);
  bool RecordMnemonic(uint16_t code);
  bool RunSwitch(uint16_t code);
  void EndExpanded();
  void GoToEnd();                    // of the text so far
  void Send(std::string_view text);  // without a look at the column

  std::string text_;  // of the line
  size_t at_ = 0;     // where the next character goes
  std::string taken_;
  int column_ = 0, line_ = 0;
  Escape escape_ = Escape::kNone;
  char escapeByte_ = 0;

  bool expanded_ = false;   // PE, until the line ends
  bool graphics_ = false;   // GS
  bool records_ = false;    // BM
  bool lineStore_ = false;  // SL
};

}  // namespace vlt
