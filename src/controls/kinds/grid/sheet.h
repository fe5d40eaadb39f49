// What stands in a grid: cells in columns and rows, their looks and their sizes. It knows no window and no
// program.
//
// Columns and rows count from 0. Column -1 has the headings of the rows, row -1 those of the columns.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "controls/kinds/grid/look.h"
#include "controls/sort_keys.h"

namespace vlt::gui {

struct Spot {  // where a cell stands
  int column = -1, row = -1;
  friend bool operator==(Spot, Spot) = default;
};

struct Block {  // cells, from the first to the last column and row
  Spot first, last;

  int width() const { return last.column - first.column + 1; }
  int height() const { return last.row - first.row + 1; }
  bool Holds(Spot at) const {
    return at.column >= first.column && at.column <= last.column && at.row >= first.row &&
           at.row <= last.row;
  }
  Block Around(Block other) const;
  friend bool operator==(Block, Block) = default;
};

// Where a cell is now; nothing: it has gone.
using Moved = std::function<std::optional<Spot>(Spot)>;

struct Cell {
  std::string value;
  std::unique_ptr<Look> look;  // what was set for this cell alone
};

class Sheet {
 public:
  static constexpr int kMostColumns = 32000, kMostRows = 5'000'000;
  static constexpr Block kAll{{0, 0}, {kMostColumns, kMostRows}};

  // New columns and rows have the standard size.
  explicit Sheet(Size size) : standard_(size) {}

  int columnCount() const { return static_cast<int>(columns_.size()); }
  int rowCount() const { return static_cast<int>(rows_.size()); }
  bool Has(Spot at) const { return at.column < columnCount() && at.row < rowCount(); }
  bool IsBody(Spot at) const { return at.column >= 0 && at.row >= 0 && Has(at); }
  void SetColumnCount(int count);  // what is cut off is gone
  void SetRowCount(int count);
  void InsertColumn(int at);
  void InsertRow(int at);
  void DeleteColumn(int at);
  void DeleteRow(int at);
  // `to` as the others stand without it. Tells where each went.
  std::vector<int> MoveColumn(int from, int to);

  // --- Cells ---

  const std::string& ValueOf(Spot at) const;
  void SetValue(Spot at, std::string value) { Make(at).value = std::move(value); }
  void Clear(Spot at);
  const Cell* Find(Spot at) const;  // null for one that was never written
  Look& OwnLook(Spot at);
  Look& Standard(int column) { return columns_[static_cast<size_t>(column)].standard; }

  // What holds for a cell: its own, or its column's. Null when neither has it.
  template <typename Value>
  const Value* Get(std::optional<Value> Look::*property, Spot at) const {
    if (const Cell* cell = Find(at); cell && cell->look && (*cell->look).*property)
      return &*((*cell->look).*property);
    if (at.column < 0 || at.row < 0 || at.column >= columnCount()) return nullptr;
    const auto& standard = columns_[static_cast<size_t>(at.column)].standard.*property;
    return standard ? &*standard : nullptr;
  }
  template <typename Value>
  Value Get(std::optional<Value> Look::*property, Spot at, Value otherwise) const {
    const Value* value = Get(property, at);
    return value ? *value : otherwise;
  }
  const CellType& TypeOf(Spot at) const { return *Get(&Look::type, at, &kCellTypes[0]); }
  bool IsLocked(Spot at) const { return Get(&Look::isLocked, at, false); }

  // --- Sizes in points; 0 hides ---

  Size standardSize() const { return standard_; }
  void SetStandardSize(Size size) { standard_ = size; }
  int WidthOf(int column) const { return columns_[static_cast<size_t>(column)].width; }
  int HeightOf(int row) const { return rows_[static_cast<size_t>(row)].height; }
  void SetWidth(int column, int width) { columns_[static_cast<size_t>(column)].width = width; }
  void SetHeight(int row, int height) { rows_[static_cast<size_t>(row)].height = height; }
  bool& HasFixedWidth(int column) { return columns_[static_cast<size_t>(column)].hasFixedWidth; }
  void Scale(Size from, Size to);  // characters have another size

  // --- Joined cells: a block that shows as its first one ---

  void Join(Block block);
  void Part(Spot at);
  const Block* JoinedAt(Spot at) const;
  Spot FirstOf(Spot at) const;   // of its block, or the cell itself
  Block BlockOf(Spot at) const;  // the same

  // --- Order ---

  struct SortWish {
    bool downwards = false;
    bool emptyLast = false;  // in both directions
    SortOrder order;
    std::function<std::string(Spot at)> textOf;  // by which they are compared; null: their values
  };
  std::vector<int> Sort(int column, const SortWish& wish);  // where each row went
  bool IsSorted(int column, const SortWish& wish) const;

 private:
  struct Column {
    int width = 0;
    bool hasFixedWidth = false;  // people cannot change it
    Cell heading;
    Look standard;
  };
  struct Row {  // no longer than its last written cell
    std::vector<Cell> cells;
    std::unique_ptr<Cell> heading;
    int height = 0;
  };
  Cell& Make(Spot at);
  SortKey KeyOf(Spot at, const SortWish& wish) const;
  // Each of those that change becomes another one, or none when it is left with one cell.
  template <typename Change>
  void ChangeJoined(Change change);

  Size standard_;
  std::vector<Column> columns_;
  std::vector<Row> rows_;
  Cell corner_;
  std::vector<Block> joined_;  // by their first rows
  int tallest_ = 0;            // of them: no other one can reach so far down
};

}  // namespace vlt::gui
