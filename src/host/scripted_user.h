// A person played by a script, for tests and pictures: VLTUSER names a file with a step in each line.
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
// One is played each time the program waits for a person and nothing else is left to do. So there is
// no sleeping, and a busy machine changes nothing. A step behind "+ " is done together with the one before it, by
// somebody who types ahead. Behind the last one reads end as in a script.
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
