// Auto-completion: a list below a field with suggestions for the typed text.
#pragma once

#include "controls/kinds/field.h"
#include "controls/kinds/input_history.h"

namespace vlt::gui {

class SuggestionList : private ui::Rows {
 public:
  SuggestionList(Controls& owner, Field& field) : owner_(owner), field_(field) {}

  InputHistory entries;

  void Update();  // call it when the user has changed the text
  std::string Items() const;
  void SetItems(std::string_view text);
  bool IsOpen() const { return rows_ != nullptr; }
  void Close() { rows_.reset(), current_ = -1; }

  bool Owns(ui::Id id) const { return rows_ && rows_->id() == id; }
  bool HandleEvent(const ui::Event& event);  // returns false for keys of the field
  bool TakeMarked();                         // returns false if no item is selected

 private:
  struct Item {
    std::string text, more;  // displayed in a second column
  };
  void Show();
  void TakeItem(int row);

  int Count() const override { return static_cast<int>(items_.size()); }
  std::string Text(int row, int column) const override;
  bool IsSelected(int row) const override { return row == current_; }

  Controls& owner_;
  Field& field_;
  std::vector<Item> items_;
  int current_ = -1;
  std::unique_ptr<ui::RowsView> rows_;
};

}  // namespace vlt::gui
