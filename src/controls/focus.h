// Which control has the keyboard. Only this moves it, and only this remembers where it was.
//
// Three want it: people, by keys and clicks; the program; and a Tab that waits until the program has heard of what was
// changed before it. Should the program then send the person somewhere, be it back to where he is, that Tab has done
// its work, and he comes there as by any other way. So he does behind Enter.
#pragma once

#include <deque>
#include <map>
#include <string>
#include <string_view>
#include <utility>

namespace vlt {
class Terminal;
}

namespace vlt::gui {

class Control;
class Controls;

enum class MovedBy { kProgram, kKeys, kMouse, kReturn };  // from a window above, which has gone

class FocusKeeper {
 public:
  FocusKeeper(Controls& controls, Terminal& terminal) : controls_(controls), terminal_(terminal) {}

  Control* now() const { return now_; }  // null: the terminal itself
  // Somebody is there, or will be again as soon as the prompt has read.
  bool IsIn(const Control& control) const { return now_ == &control || aside_ == &control; }
  void Give(Control* control, MovedBy by);
  void MoveOn(bool back);  // as Tab does
  // A window that opens above others takes the keyboard, and gives it back to the control that had it.
  void FollowWindows();
  void KeepReachable();  // a control that cannot be reached any more leaves it to the terminal
  void Drop();           // whoever has it is about to go, and reports nothing any more
  void Forget(const Control& control);
  // While the prompt reads, keys are meant for it alone. The program does not hear of it: nobody has left the control.
  void SetAside(bool on);
  bool Show();  // false where the terminal has it

  // A key of the program was pressed. What was changed before it is told first, and then it waits behind that: true.
  bool LeaveBy(std::string_view key);
  // The same when the program comes to it, unless that is done.
  bool TellFirst(std::string_view key);
  // The key that waits behind what it has told, out of the ring: a box that the program opens in between must not take
  // it. Empty: there is none.
  std::string TakeWaitingKey();
  void ForgetKeys() { heard_.clear(), tab_ = kNoTab; }  // that wait
  void NoteTyping(bool isEnter) { tab_ = kNoTab, isEntered_ = isEnter; }
  // The value of the one that a click has reached, once the mouse is let go; 0: none.
  int TakeOwedValue() { return std::exchange(owedValue_, 0); }

  int lastGained = 0, lastLost = 0;  // the numbers of those that had it last

 private:
  void Rest();
  bool ReportChange(std::string_view key);  // before that key
  void ShowMessage(const Control* before) const;
  void TellGain(const Control* before, MovedBy by);
  Control* NextStop(bool back) const;

  Controls& controls_;
  Terminal& terminal_;
  Control* now_ = nullptr;
  Control* aside_ = nullptr;
  Control* before_ = nullptr;  // had it last: Tab goes on from there
  struct LeftBehind {
    Control* control;
    std::string tab;  // that waited there
  };
  std::map<int, LeftBehind> below_;  // by window: what had it when another one was opened
  int window_ = 0;                   // the serial of the one that it follows
  enum { kNoTab, kTabWaits, kTabIsDone } tab_ = kNoTab;
  bool isEntered_ = false;         // Enter was the last that people did
  std::deque<std::string> heard_;  // keys that wait for the program, of which controls have heard
  int owedValue_ = 0;
};

}  // namespace vlt::gui
