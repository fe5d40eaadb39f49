// Simulates a user by a script, for tests and screenshots: VLTUSER names a file with one step in
// each line.
//
//     type AB           key Ctrl+Shift+F3      paste FILE
//     click 12,3        right, double          drag 1,1 9,3      wheel down      (cells of the
//     click Ctrl+12,3   with a key held down
//     cell 2,3          a click on that cell of the grid used last; `part 2,3` on its box or arrow,
//                       `heading 2` on a heading (-1: the corner), `edit 2,3` a double click
//     drag cell 1,2 11:2,1                     from that cell to one of grid 11
//     menu File/Close   answer Yes             file a.txt                         current window)
//     size 100,30       close                  picture NAME      screen NAME (all windows, in X)
//
// A step is played whenever the program waits for the user and has nothing else to do. So scripts
// need no sleeps, and don't depend on the speed of the machine. A step after "+ " is played
// together with the one before it, as by a user who types ahead. After the last step, reads return
// end of input, as in a script.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>

#include "ui/system.h"

namespace vlt {

class Terminal;
class WindowView;

class ScriptedUser {
 public:
  ScriptedUser(ui::System& system, WindowView& view, Terminal& terminal, std::string_view script);

  void PlayNext();

 private:
  void Play(std::string_view step);
  void Key(std::string_view name);
  void Mouse(std::string_view cell, int button, bool twice = false);
  void At(ui::Event::Kind kind, std::string_view cell, int button, bool twice = false);
  bool Grid(std::string_view verb, std::string_view cell);

  ui::System& system_;
  WindowView& view_;
  Terminal& terminal_;
  std::deque<std::string> steps_;
  std::optional<int64_t> screenWished_;
};

}  // namespace vlt
