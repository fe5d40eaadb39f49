// Push buttons, check boxes and radio buttons.
#pragma once

#include "gui/controls.h"

namespace vlt::gui {

class Button : public Control {
 public:
  Button(Controls& owner, const ControlKind& kind, const ButtonRequest& request);

  void Do(ButtonRequest& request);
  void SetState(int state);
  int state() const { return state_; }
  std::string StateText() const;  // as READ gives it, by the letters of TBL=
  void SetCaption(std::string_view caption);
  const std::string& caption() const { return caption_; }

  std::string states;    // the letters that stand for its states
  char pressedBy = 0;    // 1 the mouse, or the key
  int picturePlace = 0;  // 1 to 4: left, right, above, below; 0: as the caption says
  int pictureCount = 0;
  bool signalsOnly = false;
  void SetStateText(std::string_view text);  // of a check box, as its property 'Value takes it
  void ShowFace();

  bool Take(const ui::Event& event) override;
  ui::ControlView* view() override { return view_.get(); }

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override {
    view_ = maker.NewButton(place);
    ShowFace();
  }
  bool UsesWindowFont() const override { return false; }

 private:
  void Write(std::string_view text);
  void Press(char by);

  std::string caption_;
  int state_ = 0;  // of a radio button: 1 when it is on
  std::unique_ptr<ui::ButtonView> view_;
};

}  // namespace vlt::gui
