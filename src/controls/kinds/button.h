// Push buttons, check boxes and radio buttons.
#pragma once

#include "controls/kinds/kinds.h"

namespace vlt::gui {

// What pressed a button, besides the keys.
enum PressedBy : char { kByMouse = 1, kByDropKey = 40 };

class Button : public Control {
 public:
  Button(Controls& owner, const ControlKind& kind, const ButtonRequest& request);

  void Do(ButtonRequest& request) override;
  void SetState(int state);
  int state() const { return state_; }
  std::string StateText() const;  // as READ gives it, by the letters of TBL=
  void SetCaption(std::string_view caption);
  const std::string& caption() const { return caption_; }

  std::string states;    // the letters that stand for its states
  char pressedBy = 0;    // 1 the mouse, or the key
  int picturePlace = 0;  // 1 to 4: left, right, above, below; 0: as the caption says
  int pictureCount() const { return pictureCount_ ? pictureCount_ : !pictures_.empty(); }
  void SetPictureCount(int count) { pictureCount_ = count; }
  bool signalsOnly = false;
  void SetStateText(std::string_view text);  // of a check box, as its property 'Value takes it
  void ShowFace();
  void RenewPictures() override;

  bool Take(const ui::Event& event) override;
  bool KeepsFocus() const { return !HasOption('S'); }
  ui::ControlView* view() override { return view_.get(); }
  bool IsIcon() const override { return HasOption('Y') && kind.number != kRadioButton; }
  bool Owns(ui::Id id) override { return Control::Owns(id) || (icon_ && icon_->id() == id); }

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void ShowState() override;
  bool UsesWindowFont() const override { return false; }
  // Who shows a mark knows the ground there: a program may have painted it.
  ui::Colours ColoursInView() const override {
    return IsMark() ? colours : Control::ColoursInView();
  }

 private:
  // Its caption stands on the window, beside a box or circle. Others look like push buttons.
  bool IsMark() const { return kind.number != kButton && !HasOption('P') && pictures_.empty(); }
  void ReadCaption(bool mustExist);
  void ShowPictures(ui::ButtonFace& face) const;
  void Write(std::string_view text);
  void Press(char by);
  void PressDropPart(char by);
  void TakeIconClick(const ui::Event& event);
  void Announce();
  void MoveInGroup(bool on);

  std::string caption_, text_;     // as the program gave it, and without its pictures
  std::vector<Picture> pictures_;  // by state; some may be missing
  std::vector<std::pair<size_t, std::string>> pages_;  // on which programs draw some of them
  bool picturesBehind_ = false;
  int pictureCount_ = 0;
  int state_ = 0;  // of a radio button: 1 when it is on
  std::unique_ptr<ui::ButtonView> view_;
  std::unique_ptr<ui::TrayIcon> icon_;
};

}  // namespace vlt::gui
