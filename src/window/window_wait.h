// The wait point of a terminal in a window: while the interpreter sleeps, the window system lives on.
#pragma once

#include <deque>
#include <vector>

#include "platform/wait.h"
#include "ui/system.h"

namespace vlt {

class WindowWait : public WaitPoint {
 public:
  explicit WindowWait(ui::System& system) : system_(system) {}

  // What people did since the last call, in its order.
  bool Take(ui::Event& next);
  // Calls the handler at the next wait after somebody did something. It may run program code:
  // nothing of the window system is on the stack then.
  int OnEvents(Handler handler);

  // Called instead of sleeping while somebody waits for people, when nothing is left to do. True when it did something.
  std::function<bool()> onIdle;

 protected:
  void Sleep(std::span<Watched> watched, int milliseconds) override;
  bool Look(std::vector<Watched>& outside, int milliseconds);

 private:
  int HoldKeys(int milliseconds);

  ui::System& system_;
  std::deque<ui::Event> events_;
  int64_t idle_ = 0;  // milliseconds that the program has let pass since it waited for people
};

}  // namespace vlt
