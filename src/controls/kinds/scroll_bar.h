// Scroll bars. What people do is only counted: READ works out the new position, and the thumb moves when the
// program writes it back.
#pragma once

#include "controls/controls.h"

namespace vlt::gui {

class ScrollBar : public Control {
 public:
  ScrollBar(Controls& owner, const ControlKind& kind, const ScrollBarRequest& request);
  ~ScrollBar() override;

  void Do(ScrollBarRequest& request) override;
  int64_t Read(int64_t maximum, int64_t page, int64_t line);  // from 1; 0 means the property below
  void Write(int64_t value, int64_t maximum);

  int highest = 0, page = 0, line = 0;  // 'MaxValue, 'BigJump, 'SmallJump
  int wheel;
  bool tracks;  // reports while the thumb is moved, not only when it is let go

  bool Take(const ui::Event& event) override;
  ui::ControlView* view() override { return view_.get(); }

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override;

 private:
  bool IsUpright() const;
  bool Count(const ui::Event& event);
  void ShowThumb();

  int64_t position_ = 0;  // from 0
  int64_t pages_ = 0, lines_ = 0;
  bool isAtEdge_ = false;  // of its window, beside the text
  int movedTo_ = 0;        // where somebody has let the thumb go, 1 to 1000
  int thumb_ = 1;          // where the program has put it
  std::unique_ptr<ui::ScrollBarView> view_;
};

}  // namespace vlt::gui
