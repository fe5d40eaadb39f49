// Reads the lines of standard input for a terminal without a user.
#pragma once

#include "terminal/terminal_input.h"

namespace vlt {

class Terminal::Script : public Input {
 public:
  using Input::Input;

  LineInput ReadLine(const LineRequest& request) override;
  void EndLine() override;
  std::optional<uint8_t> ReadKey(int timeLimit) override;
  void PutEvent(int value) override { parts_.ahead.push_back({"", value}); }
  void PutEventFirst(int value) override {
    DropEvent(value);
    parts_.ahead.push_front({"", value});
  }
  bool DropEvent(int value) override {
    return std::erase_if(parts_.ahead, [&](const TypedAhead& line) {
             return line.text.empty() && line.code == value;
           }) > 0;
  }
  bool HasMore() const override { return at_ < text_.size(); }
  void Attend(bool on) override;
  void TypeThere() override;

 private:
  LineInput Read(const LineRequest& request);
  std::optional<size_t> FindLineEnd(int timeLimit, LineInput& input);
  std::string_view CutLine(size_t end, LineInput& input);
  std::pair<size_t, const KeyDefinition*> FindDefinedKey(std::string_view line) const;
  bool Fill(int timeLimit, Waited& waited);
  void ReadInput();
  void TakeNext();  // reads when input has arrived
  void Watch();

  std::string text_;  // input read but not yet taken, from at_ on
  size_t at_ = 0;
  bool hasEnded_ = false;
  bool isAttended_ = false;  // callbacks want to know about input before it is read
  int watch_ = 0;            // number at the wait point until input arrives; 0: none
};

}  // namespace vlt
