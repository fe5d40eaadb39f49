// Manages the keyboard focus of controls. Only this class moves it, and it remembers the previous control of
// each window.
//
// The focus is moved by the user with keys and clicks, by the program, and by a Tab that is queued until the
// program has been told of a changed value. If the program then sets the focus itself, even to the same
// control, that replaces the Tab: the control gets the focus in the usual way. The same applies after Enter.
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

enum class MovedBy { kProgram, kKeys, kMouse, kReturn };  // kReturn: a window above was closed

class FocusKeeper {
 public:
  FocusKeeper(Controls& controls, Terminal& terminal) : controls_(controls), terminal_(terminal) {}

  Control* now() const { return now_; }  // null: the terminal itself
  // True if the control has the focus, or will get it back when the prompt has read its command.
  bool IsIn(const Control& control) const { return now_ == &control || aside_ == &control; }
  void Give(Control* control, MovedBy by);
  void MoveOn(bool back);  // to the next or previous control, like Tab
  // Moves the focus to a newly opened window, and back to the previous control when that window is closed.
  void FollowWindows();
  void KeepReachable();  // moves the focus to the terminal if the control can't have it any more
  void Drop();           // the focused control is about to be destroyed, and reports nothing
  void Forget(const Control& control);
  // While the prompt reads, all keys are meant for it. The program isn't told, because the user hasn't left
  // the control.
  void SetAside(bool on);
  bool Show();  // returns false if the terminal has the focus

  // Handles a key that the program has defined. If a value was changed, it is reported to the program first,
  // and the key is queued after the report. Returns true in that case.
  bool LeaveBy(std::string_view key);
  // Like LeaveBy, when the key reaches the program, unless LeaveBy has handled it already.
  bool TellFirst(std::string_view key);
  // Takes the key that is queued after such a report, so that a message box opened by the program doesn't get
  // it. Returns an empty string if there is none.
  std::string TakeWaitingKey();
  void ForgetKeys() { heard_.clear(), tab_ = kNoTab; }  // forgets queued keys
  void NoteTyping(bool isEnter) { tab_ = kNoTab, isEntered_ = isEnter; }
  // Returns the event value of the control that was focused by a click, when the mouse button is released; 0:
  // none.
  int TakeOwedValue() { return std::exchange(owedValue_, 0); }

  // Numbers of the controls that have gained and lost the focus last.
  int lastGained = 0, lastLost = 0;

 private:
  void Rest();
  // Returns true if it has queued a report, and the key after it.
  bool ReportChange(std::string_view key);
  void ShowMessage(const Control* before) const;
  void TellGain(const Control* before, MovedBy by);
  Control* NextStop(bool back) const;

  Controls& controls_;
  Terminal& terminal_;
  Control* now_ = nullptr;
  Control* aside_ = nullptr;
  Control* before_ = nullptr;  // the previous control: Tab continues from there
  struct LeftBehind {
    Control* control;
    std::string tab;  // a queued Tab that was pressed there
  };
  // By window: the focused control when another window was opened.
  std::map<int, LeftBehind> below_;
  int window_ = 0;  // serial number of the current window
  enum { kNoTab, kTabWaits, kTabIsDone } tab_ = kNoTab;
  bool isEntered_ = false;         // Enter was the user's last action
  std::deque<std::string> heard_;  // queued keys that were already handled by LeaveBy
  int owedValue_ = 0;
};

}  // namespace vlt::gui
