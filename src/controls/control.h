// One control, with what all kinds share. It lives without a view in a script, where nothing is shown;
// so what it holds never depends on one.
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
  int member = 0;               // of a radio button
  bool standsForGroup = false;  // the one of its group that properties mean
  TextWindow* window;
  Area area;  // from the corner of the window's usable part

  bool IsHidden() const { return isHidden_; }
  bool IsWithinReach() const { return isWithinReach_; }  // no window keeps people from it
  bool StaysHidden() const { return HasOption('h'); }
  bool IsDisabled() const { return isDisabled_; }
  bool IsUsable() const { return !isDisabled_ && isWithinReach_; }
  virtual bool CanHaveFocus() const { return !isHidden_ && !isDisabled_; }
  void Hide(bool hide);
  void Disable(bool disable);
  void SetWithinReach(bool within);  // while no other window lies above its own

  // What a statement asks of it. Each kind knows the requests of its own statements and refuses others.
  virtual void Do(ButtonRequest&) { Fail(Error::ValueKind); }
  virtual void Do(ListRequest&) { Fail(Error::NotAllowed); }
  virtual void Do(GridRequest&) { Fail(Error::NotAllowed); }
  virtual void Do(ChartRequest&) { Fail(Error::NotAllowed); }
  virtual void Do(ScrollBarRequest&) { Fail(Error::ValueKind); }

  int focusValue = 0;  // queued when it gets the focus
  int menuValue;       // ... and at a right click
  char key = 0;        // Alt and this letter lead here
  std::string font, message, tip, spokenName;
  ui::Colours colours;
  std::string propertyList;  // '_PropList
  char propertySeparator;

  // Everything that is done in one of its views is noted first, keys that the program takes too.
  virtual void Note(const ui::Event& /*event*/) {}
  // What was done in one of its views. False for a key that the program should have.
  virtual bool Take(const ui::Event& event) = 0;
  virtual void FocusLost() {}
  virtual ui::View* focusView() { return view(); }       // what gets the keyboard
  virtual bool TakeTab(bool /*back*/) { return false; }  // true while it moves on inside
  // Somebody has chosen something elsewhere, such as an item of a menu: what he was typing here is done.
  virtual void FinishEntry() {
    if (IsChanged()) ReportChange();
  }
  // The program gets the key that was pressed here.
  virtual void LeaveByKey(const ui::Event&) {}
  virtual void MenuWished(const ui::Event& /*click*/) {}  // a right click
  virtual void ForgetEvents() {}                          // of which the program has not heard
  virtual void AllowDrag() {}                             // of its items to another control
  virtual void Dropped(Point /*at*/) {}                   // something from another one
  virtual void Retry() {}                                 // SET_FOCUS RETRY has led back to it
  virtual void ShowChanges() {}    // after MarkStale, once before somebody looks
  virtual void RenewPictures() {}  // that a program goes on drawing
  // Somebody has changed it, and the program has not heard of it yet.
  virtual bool IsChanged() const { return false; }
  virtual bool ReportsWhenLeft() const { return false; }
  virtual void ReportChange() {}
  // Somebody is in the middle of an entry. A window that opens above only interrupts him.
  virtual bool IsTypedInto() const { return false; }
  virtual void FocusGained(bool /*marks*/) {}  // its text, which the next letter then replaces
  // What hangs open, such as a list. True when there was something.
  virtual bool Close() { return false; }

  // While it does what somebody has asked for, nothing may destroy it: program code runs at the wait point alone.
  class Busy {
   public:
    explicit Busy(Control& control) : control_(control) { ++control_.busy_; }
    ~Busy() { --control_.busy_; }
    Busy(const Busy&) = delete;

   private:
    Control& control_;
  };

  void MakeView();  // where somebody can see it
  // Makes what stands beside its view. Null where a bar is wanted and there is none: on a text terminal.
  std::unique_ptr<ui::ControlMaker> NewMaker() const;
  bool IsShown();             // or nothing is: scripts have the same controls
  virtual Picture Capture();  // empty where nothing is shown
  virtual ui::ControlView* view() = 0;
  int ViewNumber() { return view() ? view()->id() : 0; }   // as programs know its window
  virtual ui::ControlView* listView() { return nullptr; }  // a second one, below that
  virtual bool Owns(ui::Id id) { return view() && view()->id() == id; }
  void Place();                                           // after its area has changed
  virtual void CellsChanged() { Place(), ShowLook(); }    // they have another size
  virtual int SeenHeight() const { return area.height; }  // without a list that drops
  // As high as the control on its left, and with `moves` right at its edge.
  void StandBeside(bool moves);
  virtual bool IsIcon() const { return false; }  // of the desktop's bar: it stands in no window
  virtual bool IsSecret() const { return false; }
  Box PlaceInPoints() const;
  Point CellBelow() const;  // of its window, where a menu of its own opens
  virtual void ShowLook();
  virtual void ShowState();

 protected:
  // Without a ground of their own, texts stand on the desktop's. Programs chose their colours for a white one.
  ui::Colours OnDesktop(ui::Colours set) const;
  virtual ui::Colours ColoursInView() const { return OnDesktop(colours); }
  virtual void NewView(ui::ControlMaker& maker, Box place) = 0;
  virtual void PlaceViews(Box place) { view()->Place(place); }
  virtual bool UsesWindowFont() const { return true; }
  // In the desktop's font, where it does not use the window's.
  virtual bool HasCaptions() const { return true; }
  // In letters of the usual size: its lines are as far apart as those of the window.
  bool HasUsualFont() const { return font.empty() || font == "*"; }
  // Does what is asked of all kinds alike. True when it was that; then the control may be gone.
  bool DoAsAnyControl(const ControlRequest& request);
  bool HasOption(char letter) const { return options_.find(letter) != std::string::npos; }
  // On one of the bars around the text windows, which stand above and below line 0.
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
