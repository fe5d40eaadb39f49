// The wait point of a terminal in a window. Windows keep working while the interpreter sleeps.
#pragma once

#include <deque>
#include <vector>

#include "platform/wait.h"
#include "ui/system.h"

namespace vlt {

class WindowWait : public WaitPoint {
 public:
  explicit WindowWait(ui::System& system) : system_(system) {}

  // Returns the user's actions since the last call, in order.
  bool NextEvent(ui::Event& next);
  // Calls the handler at the next wait after an event. The handler may run program code, because no function
  // of the window system is on the stack then.
  int OnEvents(Handler handler);

  // Called instead of sleeping when the program waits for the user and there is nothing left to do. Returns
  // true if it did something.
  std::function<bool()> onIdle;

 protected:
  void Sleep(std::span<Watched> watched, int milliseconds) override;
  bool CollectEvents(std::vector<Watched>& outside, int milliseconds);

 private:
  int HoldKeys(int milliseconds);

  ui::System& system_;
  std::deque<ui::Event> events_;
  // Milliseconds spent in timed waits since the program last waited for the user.
  int64_t idle_ = 0;
};

}  // namespace vlt
