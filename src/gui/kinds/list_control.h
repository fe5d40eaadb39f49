// What lists and fields share: a value that people change, and a queue that tells the program how.
#pragma once

#include <deque>

#include "gui/controls.h"

namespace vlt::gui {

// What has happened to a control, besides the keys.
enum EventCode : char { kNothing = 0, kClicked = 1, kDoubleClicked = 2, kEntered = 13 };

class ListControl : public Control {
 public:
  ListControl(Controls& owner, const ControlKind& kind, const ListRequest& request);

  void Do(ListRequest& request);
  char NextCode() const { return codes_.empty() ? '\0' : codes_.front(); }
  void SetCode(char code) { codes_.assign(1, code); }
  void ForgetEvents() override { codes_.clear(); }

  char separator;            // between fields or lines
  char loadSeparator = '|';  // between items
  bool reportsAll;           // every change at once, not only when it is left
  bool signalsExit = false;

  bool IsChanged() const override { return isChanged_; }
  void ReportChange() override { Report(kNothing); }
  void FocusLost() override;

  virtual void Read(ListRequest& request) = 0;
  virtual void Write(const ListRequest& request) = 0;
  virtual std::string ItemText(int /*item*/) { Fail(Error::ValueKind); }
  virtual void Load(const ListRequest&) { Fail(Error::ValueKind); }
  virtual void Lock(bool) { Fail(Error::ValueKind); }

 protected:
  void Report(char code);
  void Changed(char code = kNothing);  // by somebody
  std::string_view Trimmed(std::string_view text) const;

  bool isChanged_ = false;

 private:
  std::deque<char> codes_;
};

}  // namespace vlt::gui
