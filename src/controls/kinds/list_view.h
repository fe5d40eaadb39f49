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
  bool Take(const ui::Event& event) override;

  int columnCount() const { return static_cast<int>(columns_.size()); }
  int& WidthOf(int column) { return columns_[static_cast<size_t>(column - 1)].width; }
  int sortColumn() const { return sortColumn_; }
  void Sort(int column);  // from 1, negative: downwards; 0: as they come. Error::Range

  int column = 1;  // the one that properties mean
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
    char number = 0;   // 'N' with a point for the decimals, '#' as the interpreter has it
    std::string date;  // the order of Y, M and D
  };
  void SortRows();
  SortOrder SortedHow() const;  // by the column by which it is sorted now
  SortKey KeyOf(const Item& item, const SortOrder& how) const;
  void PutInPlace(int item);  // all others are in order
  int PictureFor(std::string_view text) override;
  Picture Icon(int row) const override;
  bool IsMeant(const Item& item, std::string_view text) const override;

  std::vector<Order> orders_;
  int sortColumn_ = 0;
  int pictureField_ = -1;  // of an item's text: it names a picture, and no column shows it
};

}  // namespace vlt::gui
