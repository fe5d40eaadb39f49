// Base of lists and fields: a value that the user changes, and a queue of codes that tell the program how.
#pragma once

#include <deque>

#include "controls/controls.h"

namespace vlt::gui {

// The user's action in a control. Keys that end the input report their own code: 13 Enter, 9 Tab.
enum EventCode : char { kNothing = 0, kClicked = 1, kDoubleClicked = 2, kCopied = 3 };

// Returns the new text and selection when a program writes into a focused field. If everything was selected,
// or the field was empty, the new text is selected, so that typing replaces it. Otherwise the cursor keeps
// its position, or stays at the end.
ui::FieldText Rewritten(const ui::FieldText& before, std::string text);

class ListControl : public Control {
 public:
  ListControl(Controls& owner, const ControlKind& kind, const ListRequest& request);

  void Do(ListRequest& request) override;
  char NextCode() const { return codes_.empty() ? '\0' : codes_.front(); }
  char TakeCode();
  std::string Codes() const { return {codes_.begin(), codes_.end()}; }
  void SetCode(char code) { codes_.assign(1, code); }
  void ForgetEvents() override { codes_.clear(); }
  void Retry() override { isChanged_ = true; }

  char separator;            // between fields or lines
  char loadSeparator = '|';  // between items
  bool reportsAll;           // reports every change at once, not only when the control is left
  bool signalsExit = false;
  int wheel;  // effect of the mouse wheel; 0: none

  void ObserveEvent(const ui::Event& event) override;
  bool IsChanged() const override { return isChanged_; }
  bool ReportsWhenLeft() const override { return isChanged_ || signalsExit; }
  void ReportChange() override { Report(); }

  virtual void Read(ListRequest& request) = 0;
  virtual void Write(const ListRequest& request) = 0;
  // Returns true while the user is typing. If that is still so after a Write, the typed text has stayed.
  virtual bool IsUnfinished() const { return false; }
  virtual std::string ItemText(int /*item*/) { Fail(Error::ValueKind); }
  virtual void Load(ListRequest&) { Fail(Error::ValueKind); }
  virtual void Lock(bool) { Fail(Error::ValueKind); }

  // For controls that accept typed text: the displayed text with its selection.
  int limit = 0;
  virtual const ui::FieldText& EditedText() const { Fail(Error::NoMember); }
  virtual void SetEditedText(const ui::FieldText&) { Fail(Error::NoMember); }

 protected:
  void Report();   // with the action recorded last
  void Changed();  // call it when the user has changed the value
  std::string_view Trimmed(std::string_view text) const;

  bool isChanged_ = false;
  char nextCode_ = kNothing;

 private:
  std::deque<char> codes_;
};

}  // namespace vlt::gui
