// What lists and fields share: a value that people change, and a queue that tells the program how.
#pragma once

#include <deque>

#include "controls/controls.h"

namespace vlt::gui {

// What has happened to a control. Keys that end the work in it tell their own code: 13 Enter, 9 Tab.
enum EventCode : char { kNothing = 0, kClicked = 1, kDoubleClicked = 2, kCopied = 3 };

// What a program writes into a field where somebody is. What was marked is marked again, and so is all that comes into
// an empty one: what he types takes its place. Else the cursor stays behind as many letters, or at the end.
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
  bool reportsAll;           // every change at once, not only when it is left
  bool signalsExit = false;
  int wheel;  // what the mouse's wheel does; 0: nothing

  void Note(const ui::Event& event) override;
  bool IsChanged() const override { return isChanged_; }
  bool ReportsWhenLeft() const override { return isChanged_ || signalsExit; }
  void ReportChange() override { Report(); }

  virtual void Read(ListRequest& request) = 0;
  virtual void Write(const ListRequest& request) = 0;
  virtual std::string ItemText(int /*item*/) { Fail(Error::ValueKind); }
  virtual void Load(ListRequest&) { Fail(Error::ValueKind); }
  virtual void Lock(bool) { Fail(Error::ValueKind); }

  // Where people type: the text as they have it before them, with what is marked.
  int limit = 0;
  virtual const ui::FieldText& EditedText() const { Fail(Error::NoMember); }
  virtual void SetEditedText(const ui::FieldText&) { Fail(Error::NoMember); }

 protected:
  void Report();   // with what was noted last
  void Changed();  // by somebody
  std::string_view Trimmed(std::string_view text) const;

  bool isChanged_ = false;
  char nextCode_ = kNothing;

 private:
  std::deque<char> codes_;
};

}  // namespace vlt::gui
