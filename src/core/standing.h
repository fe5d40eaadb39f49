// Where a program stands still: the statement with which RUN and single steps go on.
//
// Lines come and go while it stands. So the place holds as long as its line is part of the program; after that it
// is the beginning of whatever stands at the line's number by then.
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
  // The program stops here. What it knows of its last error is its own: commands may fail meanwhile.
  // `retryState`: the statement there has failed, and runs again.
  void Stop(const Interpreter& in, const Step* place,
            std::shared_ptr<RetryState> retryState = nullptr);
  // Somebody wants it to go on there.
  void MoveTo(const Step* place);
  void Renumber(const Step* place);  // which is where it stands
  void Forget() {
    if (program_ || error_) *this = {};
  }
  void ForgetError() { error_ = nullptr; }

  // Null where it does not stand: RUN begins then. The place may be the end of a line, behind ESCAPE; the next
  // statement is then the first one of whatever line follows by now.
  const Step* Place(Interpreter& in) const;
  const Step* Next(Interpreter& in) const;
  // The same, and the program has its last error again: it goes on now.
  const Step* GoOn(Interpreter& in);
  const Line* InLine() const;

 private:
  const Step* place_ = nullptr;  // as long as there is its line
  std::weak_ptr<Line> line_;
  Program* program_ = nullptr;
  int number_ = 0;  // of that line
  std::shared_ptr<RetryState> retryState_;
  std::shared_ptr<const LastError> error_;
};

}  // namespace vlt
