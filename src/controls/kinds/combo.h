// A line with a list: below it all the time, or dropping from it. In some of them people can type.
#pragma once

#include "controls/kinds/list.h"

namespace vlt::gui {

class Combo : public List, private ui::TypingRule {
 public:
  Combo(Controls& owner, const ControlKind& kind, const ListRequest& request);

  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  void Load(ListRequest& request) override;
  bool TakesSeveral() const override { return false; }
  void Choose(int item, bool on = true) override;
  void ChooseNone() override;
  const ui::FieldText& EditedText() const override;
  void SetEditedText(const ui::FieldText& text) override;

  bool Take(const ui::Event& event) override;
  void FocusGained(bool byMouse) override;
  bool Close() override;
  void FocusLost() override { Drop(false); }
  ui::ControlView* view() override { return field_.get(); }
  ui::ControlView* listView() override { return rows_.get(); }
  Picture Capture() override;
  int SeenHeight() const override { return drops_ ? 100 : area.height; }
  bool Owns(ui::Id id) override;

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override;
  void MoveTo(int row, int modifiers) override;
  bool TakeKey(const ui::Event& event) override;
  bool TakeText(std::string_view typed) override;

 private:
  bool Type(ui::FieldText& field, std::string_view typed) const override;
  void Drop(bool open);
  void ChooseTyped(std::string_view text);
  void ShowChosen();
  int LineHeight() const;
  Box PlaceOfRows(Box place) const;  // below the line

  const bool drops_, isEditable_;
  mutable ui::FieldText edited_;  // what the line shows
  std::unique_ptr<ui::FieldView> field_;
};

}  // namespace vlt::gui
