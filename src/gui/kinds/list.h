// Lists of items, always in view or dropping from a line that shows the chosen one.
#pragma once

#include "gui/kinds/list_control.h"

namespace vlt::gui {

class List : public ListControl, private ui::Rows {
 public:
  List(Controls& owner, const ControlKind& kind, const ListRequest& request);

  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  std::string ItemText(int item) override;
  void Load(const ListRequest& request) override;
  bool Take(const ui::Event& event) override;
  ui::ControlView* view() override;
  bool Owns(ui::Id id) override;
  void FocusLost() override;

  // Items count from 1 here, as in programs.
  int count() const { return static_cast<int>(items_.size()); }
  void SetItemText(int item, std::string_view text);
  bool IsChosen(int item) const { return item >= 1 && item <= count() && at(item).isSelected; }
  void Choose(int item, bool on = true);  // the only one, unless several may be
  void ChooseNone();
  int ChosenCount() const;
  int Chosen(int index = 1) const;            // the first, second ... one; 0: none
  int current = 0;                            // the one that keys move from
  int item = 0;                               // the one that 'ItemText means
  int selectIndex = 0;                        // which of the chosen ones 'SelectItem tells
  const std::string& TextOf(int item) const;  // Error::NoRecord

  bool TakesSeveral() const { return !drops_ && HasOption('#'); }
  virtual std::string Format() const { return format_; }
  virtual void SetFormat(std::string_view format);
  void ShowItems();

  std::string table;  // codes that stand for the items in READ, FIND and WRITE
  int tableWidth = 1;

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;

  struct Item {
    std::string text;
    bool isSelected = false;
  };
  const Item& at(int item) const { return items_[static_cast<size_t>(item - 1)]; }
  Item& at(int item) { return items_[static_cast<size_t>(item - 1)]; }
  struct Column {
    int field;  // of the item's text; -1: none
    int width;  // in hundredths of a cell
    int align;
    std::string heading;
  };
  std::vector<Column> columns_;
  std::vector<Item> items_;
  bool hasHeadings_ = false;

  virtual int SortMark(int /*column*/) const { return 0; }  // as ui::Column has it
  void CheckItem(int item) const;                           // Error::NoRecord
  std::string Text(int row, int column) const override;

 private:
  std::string CodeOf(int item) const;
  int FindCode(std::string_view code) const;  // Error::NoRecord

  int Count() const override { return count(); }
  bool IsSelected(int row) const override { return items_[static_cast<size_t>(row)].isSelected; }

  void Drop(bool open);
  void MoveTo(int item, int modifiers);
  bool TakeKey(const ui::Event& event);
  bool TakeLetter(std::string_view typed);

  const bool drops_;
  std::string format_;
  std::unique_ptr<ui::RowsView> rows_;    // of a list that drops, while it is open
  std::unique_ptr<ui::FieldView> field_;  // of a list that drops
};

}  // namespace vlt::gui
