// The terminal of a pipe, a file or a service: only what is printed, in plain lines of UTF-8.
//
// Within a line a program may move to and fro, and later text overwrites; a line feed or a move to
// another line ends it. Colours, clears and windows leave no trace, nor does the screen's own
// wrapping of long lines.
#pragma once

#include <functional>
#include <string>

#include "terminal/view.h"

namespace vlt {

class StreamView : public View {
 public:
  using Output = std::function<void(std::string_view)>;
  explicit StreamView(Output output) : output_(std::move(output)) {}

  void Show(Screen&) override;
  void ShowMeanwhile(Screen&) override { SendLines(); }  // the last line may still change
  void Printed(std::string_view characters) override;
  void MovedAlong(int from, int to) override;
  void MovedAway(int column) override;
  void EndedLine() override;
  bool IsWithinLine() const override { return lineBegun_ || !line_.empty(); }

 private:
  void EndPart();
  void SendLines();

  Output output_;
  std::string ready_;  // whole lines
  std::string line_;
  size_t at_ = 0;           // where in line_ the next character goes
  bool lineBegun_ = false;  // a part of the line has been written already
  bool isOver_ = false;     // and what comes next stands over it
};

}  // namespace vlt
