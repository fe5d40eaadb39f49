// Push buttons, check boxes and radio buttons.
#pragma once

#include "controls/kinds/kinds.h"

namespace vlt::gui {

// Values of pressedBy, in addition to key codes.
enum PressedBy : char { kByMouse = 1, kByDropKey = 40 };

class Button : public Control {
 public:
  Button(Controls& owner, const ControlKind& kind, const ButtonRequest& request);

  void Do(ButtonRequest& request) override;
  void SetState(int state);
  int state() const { return state_; }
  std::string StateText() const;  // as returned by READ, with the characters of TBL=
  void SetCaption(std::string_view caption);
  const std::string& caption() const { return caption_; }

  std::string states;    // characters that represent its states
  char pressedBy = 0;    // 1: the mouse, otherwise the key
  int picturePlace = 0;  // 1 to 4: left, right, above, below; 0: as in the caption
  int pictureCount() const { return pictureCount_ ? pictureCount_ : !pictures_.empty(); }
  void SetPictureCount(int count) { pictureCount_ = count; }
  bool signalsOnly = false;
  void SetStateText(std::string_view text);  // for a check box, as written to its property 'Value
  void ShowFace();
  void RenewPictures() override;

  bool HandleEvent(const ui::Event& event) override;
  bool KeepsFocus() const { return !HasOption('S'); }
  ui::ControlView* view() override { return view_.get(); }
  bool IsIcon() const override { return HasOption('Y') && kind.number != kRadioButton; }
  bool Owns(ui::Id id) override { return Control::Owns(id) || (icon_ && icon_->id() == id); }

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void ShowState() override;
  bool UsesWindowFont() const override { return false; }
  // A mark is drawn in the program's colours, because the program may have painted the background.
  ui::Colours ColoursInView() const override {
    return IsMark() ? colours : Control::ColoursInView();
  }

 private:
  // True if the caption is next to a box or circle. Otherwise the control looks like a push button.
  bool IsMark() const { return kind.number != kButton && !HasOption('P') && pictures_.empty(); }
  void ReadCaption(bool mustExist);
  void ShowPictures(ui::ButtonFace& face) const;
  void Write(std::string_view text);
  void Press(char by);
  void PressDropPart(char by);
  void TakeIconClick(const ui::Event& event);
  void Announce();
  void MoveInGroup(bool on);

  std::string caption_, text_;     // the program's caption, and its text without the pictures
  std::vector<Picture> pictures_;  // by state; some may be missing
  // Pages from which some of the pictures are drawn.
  std::vector<std::pair<size_t, std::string>> pages_;
  bool picturesBehind_ = false;
  int pictureCount_ = 0;
  int state_ = 0;  // for a radio button: 1 if it is on
  std::unique_ptr<ui::ButtonView> view_;
  std::unique_ptr<ui::TrayIcon> icon_;
};

}  // namespace vlt::gui
