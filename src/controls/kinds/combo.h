// Combo box: a line with a list, which is permanently below it or drops down. Some kinds accept typed text.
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

  bool HandleEvent(const ui::Event& event) override;
  void OnContextMenu(const ui::Event& click) override {
    if (!drops_) List::OnContextMenu(click);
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
  mutable ui::FieldText edited_;  // contents of the line
  // The user's input when the program has loaded a new list. The program usually writes a text next.
  std::optional<ui::FieldText> loadedOver_;
  std::unique_ptr<ui::FieldView> field_;
  struct Before {
    int chosen;
    ui::FieldText text;
    bool isChanged;
  };
  // State when the list was opened, which Escape restores. Unset after the program has written another value,
  // or has been told of newer input.
  std::optional<Before> before_;
};

}  // namespace vlt::gui
