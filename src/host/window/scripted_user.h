// A person played by a script, for tests and pictures: VLTUSER names a file with a step in each line.
//
//     type AB           key Ctrl+Shift+F3      paste FILE
//     click 12,3        right, double          drag 1,1 9,3      wheel down      (cells of the
//     menu File/Close   answer Yes             file a.txt                         current window)
//     size 100,30       close                  picture NAME
//
// One is played each time the program waits for a person and nothing else is left to do. So there is
// no sleeping, and a busy machine changes nothing. Behind the last one reads end as in a script.
#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "ui/system.h"

namespace vlt {

class InputRing;
class WindowView;

class ScriptedUser {
 public:
  ScriptedUser(ui::System& system, WindowView& view, InputRing& ring, std::string_view script);

  void PlayNext();

 private:
  void Play(std::string_view step);
  void Key(std::string_view name);
  void Mouse(std::string_view cell, int button, bool twice = false);
  void At(ui::Event::Kind kind, std::string_view cell, int button, bool twice = false);

  ui::System& system_;
  WindowView& view_;
  InputRing& ring_;
  std::deque<std::string> steps_;
};

}  // namespace vlt
