// Lists of items, of which one or several can be chosen.
#pragma once

#include "controls/kinds/item_control.h"

namespace vlt::gui {

class List : public ItemControl {
 public:
  List(Controls& owner, const ControlKind& kind, const ListRequest& request);

  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  void Load(ListRequest& request) override;
  std::string ItemText(int item) override;

  int count() const override { return static_cast<int>(items_.size()); }
  std::string TextOf(int item) const override;
  void SetItemText(int item, std::string_view text) override;
  bool TakesSeveral() const override { return HasOption('#'); }
  bool IsChosen(int item) const { return item >= 1 && item <= count() && at(item).isSelected; }
  int ChosenCount() const override;
  int Chosen(int index = 1) const override;
  // Deselects all others, unless several may be chosen.
  void Choose(int item, bool on = true) override;
  void ChooseNone() override;
  int current = 0;  // the item from which keys move

  virtual std::string Format() const { return format_; }
  virtual void SetFormat(std::string_view format);
  void ShowItems() override;
  ui::RowsLook LookOfRows() const override;
  void CellsChanged() override;
  void ShowChanges() override;
  void ForgetEvents() override;

  // Items on demand: the program is asked for items that become visible or are chosen by the user, and for
  // all items before they are sorted. All items in the requested range are missing, because programs load the
  // whole range, and LOAD inserts a second item before an existing one.
  void SetCount(int count);  // throws Error::Range
  void AskAt(int value);     // sets the event that requests items
  int askedBy() const { return askedBy_; }
  // The program reads the two ends of the range in this order. Both are 0 if no items are needed. The user
  // may scroll between the two calls, which changes the range, so the end is remembered: a program on another
  // machine reads them one by one.
  int ReadWantedFrom() { return readTo_ = wantedTo_, wantedFrom_; }
  int ReadWantedTo() {
    const int to = std::exchange(readTo_, 0);
    return to ? to : wantedTo_;
  }

  std::optional<Rgb> secondRows, thirdRows;  // background colours
  std::string table;   // codes that represent the items in READ, FIND and WRITE
  int tableWidth = 1;  // length of each code

 protected:
  struct Item {
    std::string text;
    bool isSelected = false;
    bool isMissing = false;  // until the program has loaded it
    int picture = -1;
  };
  const Item& at(int item) const { return items_[static_cast<size_t>(item - 1)]; }
  Item& at(int item) { return items_[static_cast<size_t>(item - 1)]; }
  struct Column {
    int field;  // index in the item's text; -1: none
    int width;  // in hundredths of a cell
    int align;
    std::string heading;
    bool takesRest = false;  // also displays the rest of the text
    int line = 0;            // line within the item
  };
  std::vector<Column> columns_;
  std::vector<Item> items_;
  bool hasHeadings_ = false;

  virtual int SortMark(int /*column*/) const { return 0; }  // as ui::Column::sorted
  bool HasMissing() const { return missing_ > 0; }
  virtual bool NeedsAll() const { return false; }  // also items that aren't visible
  virtual void AllLoaded() {}                      // called when the last missing item was loaded
  void AskForNeeded();
  void Supply(int item, std::string_view text);
  void Clear();

  void CheckItem(int item) const;  // throws Error::NoRecord
  std::string_view FieldOf(int row, const Column& column) const {
    return FieldIn(at(row + 1).text, column);
  }
  std::string_view FieldIn(std::string_view text, const Column& column) const;
  virtual int PictureFor(std::string_view /*text*/) { return -1; }  // for an item with that text
  std::string Text(int row, int column) const override;
  std::string CodeOf(int item) const;
  std::string CodeEnd() const;
  // Returns true if WRITE with this text chooses the item.
  virtual bool IsMeant(const Item& item, std::string_view text) const;
  int FindCode(std::string_view code) const;  // 0: none
  int NeedCode(std::string_view code) const;  // throws Error::NoRecord

  int CurrentRow() const override { return current - 1; }
  void MoveTo(int row, Choice choice) override;
  // Adjusts stored item numbers after items have moved.
  template <typename To>
  void Renumber(To to) {
    current = to(current);
    begun_ = to(begun_);
  }
  std::string LabelOf(int row) const override { return at(row + 1).text; }
  bool TakeSpace() override;

 private:
  int Count() const override { return count(); }
  bool IsSelected(int row) const override { return at(row + 1).isSelected; }
  ui::Colours ColoursOf(int row) const override;
  std::vector<ui::ColouredPart> PartsOf(int row, int column) const override;
  void AskFor(int from, int to);
  void AskForMissing();
  void AskAround(int item);
  void AskForNone();
  void CountLoaded(int items);

  std::string format_;
  int begun_ = 0;  // item where a selection with Shift begins; 0: the current one
  int missing_ = 0;
  int askedBy_ = 0, wantedFrom_ = 0, wantedTo_ = 0;
  int readTo_ = 0;  // end of the range when the program has read its beginning
};

}  // namespace vlt::gui
