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
  void MenuWished(const ui::Event& click) override {
    if (!drops_) List::MenuWished(click);
  }
  void FocusGained(bool marks) override;
  bool Close() override;
  void FocusLost() override { Drop(false), List::FocusLost(); }
  ui::ControlView* view() override { return field_.get(); }
  ui::ControlView* listView() override { return rows_.get(); }
  Picture Capture() override;
  int SeenHeight() const override { return drops_ ? 100 : area.height; }
  bool Owns(ui::Id id) override;

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override;
  void MoveTo(int row, Choice choice) override;
  bool TakeKey(const ui::Event& event) override;
  bool TakeText(std::string_view typed) override;

 private:
  bool Type(ui::FieldText& field, std::string_view typed) const override;
  void Drop(bool open);
  void GoBack();
  void ChooseTyped(std::string_view text);
  void Typed();
  void ShowChosen();
  int LineHeight() const;
  Box PlaceOfRows(Box place) const;  // below the line

  const bool drops_, isEditable_;
  mutable ui::FieldText edited_;  // what the line shows
  // What somebody had there when the program loaded another list: it will write a text next.
  std::optional<ui::FieldText> loadedOver_;
  std::unique_ptr<ui::FieldView> field_;
  struct Before {
    int chosen;
    ui::FieldText text;
    bool isChanged;
  };
  // What Escape brings back: it stood there when the list dropped. Nothing once the program has put something else there,
  // or has heard of what was typed since.
  std::optional<Before> before_;
};

}  // namespace vlt::gui
