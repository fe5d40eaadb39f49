// Base class of all controls. In a script, which displays nothing, a control has no view, so its data never
// depends on one.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/error.h"
#include "controls/requests.h"
#include "ui/controls.h"

namespace vlt {
class Forms;
class TextWindow;
}  // namespace vlt

namespace vlt::gui {

class Controls;
struct ControlKind;

inline bool IsCopy(const ui::Event& event) {
  return event.kind == ui::Event::kKey && event.code == 'C' && event.modifiers == ui::kControl;
}

class Control {
 public:
  Control(Controls& owner, const ControlKind& kind, const ControlRequest& request);
  virtual ~Control();
  Control(const Control&) = delete;

  const ControlKind& kind;
  int number;
  int member = 0;               // number of a radio button in its group
  bool standsForGroup = false;  // properties refer to this member of the group
  TextWindow* window;
  Area area;  // relative to the corner of the window's usable area

  bool IsHidden() const { return isHidden_; }
  bool IsWithinReach() const { return isWithinReach_; }  // not blocked by a window above
  bool StaysHidden() const { return HasOption('h'); }
  bool IsDisabled() const { return isDisabled_; }
  bool IsUsable() const { return !isDisabled_ && isWithinReach_; }
  virtual bool CanHaveFocus() const { return !isHidden_ && !isDisabled_; }
  void Hide(bool hide);
  void Disable(bool disable);
  void SetWithinReach(bool within);  // false while another window is above that of the control

  // Executes the request of a statement. Each kind overrides the functions for its own statements, and the
  // others fail.
  virtual void Do(ButtonRequest&) { Fail(Error::ValueKind); }
  virtual void Do(ListRequest&) { Fail(Error::NotAllowed); }
  virtual void Do(GridRequest&) { Fail(Error::NotAllowed); }
  virtual void Do(ChartRequest&) { Fail(Error::NotAllowed); }
  virtual void Do(ScrollBarRequest&) { Fail(Error::ValueKind); }

  int focusValue = 0;  // event value queued when the control gets the focus
  int menuValue;       // event value queued at a right click
  char key = 0;        // access key: Alt and this character move the focus here
  std::string font, message, tip, spokenName;
  ui::Colours colours;
  std::string propertyList;  // '_PropList
  char propertySeparator;

  // Records every event of its views before it is handled, including keys that the program gets.
  virtual void ObserveEvent(const ui::Event& /*event*/) {}
  // Handles an event of its views. Returns false for a key that the program should get.
  virtual bool HandleEvent(const ui::Event& event) = 0;
  virtual void FocusLost() {}
  virtual ui::View* focusView() { return view(); }  // gets the keyboard focus
  // Returns true if Tab moves within the control.
  virtual bool TakeTab(bool /*back*/) { return false; }
  // Ends the input in this control, because the user has chosen something else, such as a menu item.
  virtual void FinishEntry() {
    if (IsChanged()) ReportChange();
  }
  // Called when the program gets a key that was pressed in this control.
  virtual void LeaveByKey(const ui::Event&) {}
  virtual void OnContextMenu(const ui::Event& /*click*/) {}  // called at a right click
  // Discards events that the program hasn't read.
  virtual void ForgetEvents() {}
  // Allows dragging its items to another control.
  virtual void AllowDrag() {}
  // Items of another control were dropped here.
  virtual void Dropped(Point /*at*/) {}
  // Called when SET_FOCUS RETRY has returned the focus to it.
  virtual void Retry() {}
  // After MarkStale: called once, before the next update of the display.
  virtual void ShowChanges() {}
  virtual void RenewPictures() {}  // updates pictures on which a program continues to draw
  // True if the user has changed the value and the program hasn't been told yet.
  virtual bool IsChanged() const { return false; }
  virtual bool ReportsWhenLeft() const { return false; }
  virtual void ReportChange() {}
  // True while the user is entering something. A window opened above then only interrupts the input.
  virtual bool IsTypedInto() const { return false; }
  // `marks`: selects the text, so that the next character replaces it.
  virtual void FocusGained(bool /*marks*/) {}
  // Closes a drop-down list or similar. Returns true if one was open.
  virtual bool Close() { return false; }

  // Prevents the control from being destroyed while it handles an event. Program code runs only at the wait
  // point, not in between.
  class Busy {
   public:
    explicit Busy(Control& control) : control_(control) { ++control_.busy_; }
    ~Busy() { --control_.busy_; }
    Busy(const Busy&) = delete;

   private:
    Control& control_;
  };

  void MakeView();  // if the terminal can display controls
  // Creates views next to its own. Null for a control on a bar if there are no bars, as on a text terminal.
  std::unique_ptr<ui::ControlMaker> NewMaker() const;
  bool IsShown();             // also true if nothing is displayed: scripts have the same controls
  virtual Picture Capture();  // empty if nothing is displayed
  virtual ui::ControlView* view() = 0;
  int ViewNumber() { return view() ? view()->id() : 0; }   // the window handle in programs
  virtual ui::ControlView* listView() { return nullptr; }  // a second view below the first
  virtual bool Owns(ui::Id id) { return view() && view()->id() == id; }
  void Place();  // call it after its area has changed
  // The size of the character cells has changed.
  virtual void CellsChanged() { Place(), ShowLook(); }
  virtual int SeenHeight() const { return area.height; }  // excludes a drop-down list
  // Adopts line and height of the control on its left. `moves`: also moves it directly to the edge of that
  // control.
  void StandBeside(bool moves);
  virtual bool IsIcon() const { return false; }  // a system tray icon, which isn't in a window
  virtual bool IsSecret() const { return false; }
  Box PlaceInPoints() const;
  Point CellBelow() const;  // cell of the window at which a menu of the control opens
  virtual void ShowLook();
  virtual void ShowState();

 protected:
  // Adjusts text colours without a background of their own to a dark desktop, because programs choose colours
  // for a white one.
  ui::Colours OnDesktop(ui::Colours set) const;
  virtual ui::Colours ColoursInView() const { return OnDesktop(colours); }
  virtual void NewView(ui::ControlMaker& maker, Box place) = 0;
  virtual void PlaceViews(Box place) { view()->Place(place); }
  virtual bool UsesWindowFont() const { return true; }
  // If the control doesn't use the window's font: whether it uses the desktop's.
  virtual bool HasCaptions() const { return true; }
  // With the default font, lines have the same spacing as those of the window.
  bool HasUsualFont() const { return font.empty() || font == "*"; }
  // Executes requests common to all kinds. Returns true if it has executed this one; the control may then be
  // destroyed.
  bool DoAsAnyControl(const ControlRequest& request);
  bool HasOption(char letter) const { return options_.find(letter) != std::string::npos; }
  // True on one of the bars around the text windows, whose lines are numbered below 0.
  bool IsOnBar() const { return isOnBar_; }
  void MarkStale();

  Controls& owner_;
  const std::string options_;

 private:
  int BarLine() const;
  Box PlaceOnBar(Forms& forms) const;

  const bool isOnBar_;
  int busy_ = 0;
  bool isHidden_, isDisabled_, isWithinReach_ = true;
};

}  // namespace vlt::gui
