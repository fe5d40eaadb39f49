// A list with headings, whose rows can be sorted by a column.
#pragma once

#include "controls/kinds/list.h"
#include "controls/sort_keys.h"

namespace vlt::gui {

class ListView : public List {
 public:
  ListView(Controls& owner, const ControlKind& kind, const ListRequest& request);

  std::string Format() const override;
  void SetFormat(std::string_view format) override;
  void Load(ListRequest& request) override;
  bool HandleEvent(const ui::Event& event) override;

  int columnCount() const { return static_cast<int>(columns_.size()); }
  int& WidthOf(int column) { return columns_[static_cast<size_t>(column - 1)].width; }
  int sortColumn() const { return sortColumn_; }
  void Sort(int column);  // from 1; negative: descending; 0: unsorted. Throws Error::Range

  int column = 1;  // the column to which properties refer
  int clicked = 0;
  bool sortsOnClick;

 protected:
  bool ChangesItems() const override { return true; }
  bool NeedsAll() const override { return sortColumn_ != 0; }
  void AllLoaded() override {
    if (sortColumn_) SortRows();
  }
  int SortMark(int column) const override;
  bool UsesWindowFont() const override { return false; }

 private:
  // How the texts of a column are compared.
  struct Order {
    bool ignoresCase = false;
    char number = 0;   // 'N': with a decimal point, '#': with the interpreter's decimal character
    std::string date;  // order of Y, M and D
  };
  void SortRows();
  SortOrder SortedHow() const;  // for the current sort column
  SortKey KeyOf(const Item& item, const SortOrder& how) const;
  void PutInPlace(int item);  // moves one item to its sorted place; all others are in order
  int PictureFor(std::string_view text) override;
  Picture Icon(int row) const override;
  bool IsMeant(const Item& item, std::string_view text) const override;

  std::vector<Order> orders_;
  int sortColumn_ = 0;
  // Index in an item's text of a picture name, which isn't displayed as a column.
  int pictureField_ = -1;
};

}  // namespace vlt::gui
