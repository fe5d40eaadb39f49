// Text fields of one or several lines.
#pragma once

#include <optional>

#include "base/number_field.h"
#include "controls/kinds/list_control.h"
#include "controls/kinds/masked_text.h"

namespace vlt::gui {

class DateChoice;
class SuggestionList;

class Field : public ListControl, private ui::TypingRule {
 public:
  Field(Controls& owner, const ControlKind& kind, const ListRequest& request);
  ~Field() override;

  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  bool IsUnfinished() const override { return isUnfinished_; }
  void Lock(bool on) override;
  void ReportChange() override;
  void FinishEntry() override;
  void FocusGained(bool marks) override;
  void FocusLost() override;
  void ShowChanges() override;
  void ShowLook() override;
  bool Close() override;
  bool IsChanged() const override;
  bool ReportsWhenLeft() const override { return IsChanged() || signalsExit; }
  bool IsTypedInto() const override { return isChanged_ || isUnfinished_; }
  bool Owns(ui::Id id) override;
  bool HandleEvent(const ui::Event& event) override;
  void OnContextMenu(const ui::Event& click) override;
  bool TakeTab(bool back) override;
  ui::ControlView* view() override { return view_.get(); }

  std::string Text() const;             // as returned to the program
  void SetText(std::string_view text);  // as written by the program
  // Returns the number in a numeric field, without converting it to a localised string. Returns nothing for
  // text fields.
  std::optional<Number> ReadNumber() const;
  const ui::FieldText& EditedText() const override;
  void SetEditedText(const ui::FieldText& text) override;
  void Replace(std::string_view typed);  // replaces the selected text, as if typed

  const std::string& format() const { return format_; }
  void SetFormat(std::string_view format);  // throws Error::Length
  std::string hint;
  int scrollBars;  // flags: 1 vertical, 2 horizontal
  bool isLocked, makesCapitals, impliesDecimals;
  bool isInCell = false;  // the editor of a grid cell
  int reportsWheel = 0;   // 0: the mouse wheel isn't reported
  // Event queued at each change, for a program that fills the list of suggestions itself.
  int offersValue = 0;
  int widthWithFocus = 0, heightWithFocus = 0;  // size while focused, in hundredths; 0: unchanged

  // Created on first use.
  SuggestionList* offers() const { return offers_.get(); }
  SuggestionList& NeedOffers();
  void DropOffers();
  DateChoice& dates();
  void TakeOffer(const std::string& text);  // the user has chosen this suggestion
  bool IsSecret() const override { return HasOption('$') || font == "$"; }
  bool HasSeveralLines() const { return area.height >= 150 && !IsOnBar(); }
  void ShowSettings();

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override;
  void ShowState() override;
  bool Type(ui::FieldText& field, std::string_view typed) const override;
  bool TakeBack(const ui::FieldText& field) const override;
  Erasing Erase(ui::FieldText& field, bool back) const override;
  bool Undo(ui::FieldText& field, bool again) const override;
  int TypedEnd(const ui::FieldText& field) const override;
  void Complete();

 private:
  bool TakesTyped(ui::FieldText& field, std::string_view typed) const;
  void Rewrite(std::string text, bool wasEmpty);
  void Rewrite(Number x);
  bool IsBeingTyped(Number x) const;
  ui::FieldText Entered(std::string text) const;
  void ShowText();
  void ShowIdle();
  std::string WithImpliedPoint(std::string text) const;
  void SetAttributes(std::string_view sections);

  std::string format_;
  mutable std::optional<MaskedText> mask_;  // mutable because typing changes it
  mutable RefusedKeys refused_;
  std::optional<TypingRoom> room_;  // room for the digits of a number
  mutable ui::FieldText edited_;    // displayed text; lines end with a line feed
  // True if typed text hasn't been completed yet. With option A, the program may have read it already.
  bool isUnfinished_ = false;
  bool hasFocusSize_ = false, looksForOffers_ = false;
  std::unique_ptr<ui::FieldView> view_;
  std::unique_ptr<SuggestionList> offers_;
  std::unique_ptr<DateChoice> dates_;
};

}  // namespace vlt::gui
