// Output to a pipe, a file or a log: only the printed text, as plain lines of UTF-8.
//
// Within a line, a program may move the cursor back and forth, and later text overwrites earlier text. A line
// feed or a move to another line ends the line. Colours, clears and windows have no effect. Long lines aren't
// wrapped.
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
  std::string ready_;  // complete lines
  std::string line_;
  size_t at_ = 0;           // index in line_ of the next character
  bool lineBegun_ = false;  // part of the line was already written
  bool isOver_ = false;     // the next text overwrites that part
};

}  // namespace vlt
