// Scroll bars. The user's actions are only counted. READ calculates the new position, and the thumb moves
// when the program writes that position.
#pragma once

#include "controls/controls.h"

namespace vlt::gui {

class ScrollBar : public Control {
 public:
  ScrollBar(Controls& owner, const ControlKind& kind, const ScrollBarRequest& request);
  ~ScrollBar() override;

  void Do(ScrollBarRequest& request) override;
  int64_t Read(int64_t maximum, int64_t page, int64_t line);  // from 1; 0: uses the property below
  void Write(int64_t value, int64_t maximum);

  int highest = 0, page = 0, line = 0;  // 'MaxValue, 'BigJump, 'SmallJump
  int wheel;
  bool tracks;  // also reports while the thumb is moved, not only when it is released

  bool HandleEvent(const ui::Event& event) override;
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
  bool isAtEdge_ = false;  // at the edge of its window, next to the text
  int movedTo_ = 0;        // where the user has released the thumb, 1 to 1000
  int thumb_ = 1;          // position set by the program
  std::unique_ptr<ui::ScrollBarView> view_;
};

}  // namespace vlt::gui
