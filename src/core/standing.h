// Position at which a program has stopped: RUN and single steps continue there.
//
// The program can be edited while it is stopped. The position remains valid as long as its line is
// part of the program. After that, it is the beginning of the line that now has this number, or of
// the next one.
#pragma once

#include <memory>

namespace vlt {

class Interpreter;
class Program;
struct RetryState;
struct LastError;
struct Line;
struct Step;

class Standing {
 public:
  // The program stops here. Saves its last error, because commands can fail meanwhile.
  // `retryState`: the statement here has failed and will be retried.
  void Stop(const Interpreter& in, const Step* place,
            std::shared_ptr<RetryState> retryState = nullptr);
  // Sets another position, for example by GOTO at the prompt.
  void MoveTo(const Step* place);
  void Renumber(const Step* place);  // the same position after the lines have new numbers
  void Forget() {
    if (program_ || error_) *this = {};
  }
  void ForgetError() { error_ = nullptr; }

  // Null if the program isn't stopped: RUN then starts it from the beginning. Place() can be the
  // end of a line, after ESCAPE; Next() is then the first statement of the line that now follows.
  const Step* Place(Interpreter& in) const;
  const Step* Next(Interpreter& in) const;
  // Returns Next() and restores the program's last error: the program continues now.
  const Step* GoOn(Interpreter& in);
  const Line* InLine() const;

 private:
  const Step* place_ = nullptr;  // valid as long as line_ is
  std::weak_ptr<Line> line_;
  Program* program_ = nullptr;
  int number_ = 0;  // of that line
  std::shared_ptr<RetryState> retryState_;
  std::shared_ptr<const LastError> error_;
};

}  // namespace vlt
