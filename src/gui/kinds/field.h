// Fields for one line of text or several.
#pragma once

#include <optional>

#include "base/input_mask.h"
#include "gui/kinds/list_control.h"

namespace vlt::gui {

class Field : public ListControl, private ui::TypingRule {
 public:
  Field(Controls& owner, const ControlKind& kind, const ListRequest& request);

  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  void Lock(bool on) override;
  void ReportChange() override;
  void FocusGained() override;
  bool Take(const ui::Event& event) override;
  ui::ControlView* view() override { return view_.get(); }

  std::string Text() const;  // as the program gets it
  void SetText(std::string_view text);
  const ui::FieldText& EditedText() const override;
  void SetEditedText(const ui::FieldText& text) override;

  const std::string& format() const { return format_; }
  void SetFormat(std::string_view format);  // Error::Length
  std::string hint;
  int scrollBars = 0;
  bool isLocked, makesCapitals;
  bool isInCell = false;  // of a grid
  bool HasSeveralLines() const { return area.height >= 150; }
  void ShowSettings();

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  bool Type(ui::FieldText& field, std::string_view typed) const override;
  void Complete();

 private:
  bool TypeThroughMask(ui::FieldText& field, std::string_view typed) const;
  void ShowText();
  void KeepMask(const ui::FieldText& before);

  std::string format_;
  std::optional<InputMask> mask_;
  mutable std::string
      contents_;  // of the mask, with zeros in its empty places: typing changes them
  bool isNumber_ = false;
  mutable ui::FieldText edited_;  // what it shows; lines end with a line feed
  std::unique_ptr<ui::FieldView> view_;
};

}  // namespace vlt::gui
