// The data of a grid: cells in columns and rows, their appearance and their sizes. It depends on neither
// windows nor programs.
//
// Columns and rows count from 0. Column -1 contains the headings of the rows, row -1 those of the columns.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "controls/kinds/grid/look.h"
#include "controls/sort_keys.h"

namespace vlt::gui {

struct CellPosition {  // position of a cell
  int column = -1, row = -1;
  friend bool operator==(CellPosition, CellPosition) = default;
};

struct Block {  // a rectangle of cells, from the first to the last column and row
  CellPosition first, last;

  int width() const { return last.column - first.column + 1; }
  int height() const { return last.row - first.row + 1; }
  bool Holds(CellPosition at) const {
    return at.column >= first.column && at.column <= last.column && at.row >= first.row &&
           at.row <= last.row;
  }
  Block Around(Block other) const;
  friend bool operator==(Block, Block) = default;
};

// Returns the new position of a cell, or nothing if it was deleted.
using Moved = std::function<std::optional<CellPosition>(CellPosition)>;

struct Cell {
  std::string value;
  std::unique_ptr<CellStyle> style;  // only what was set for this cell
};

class Sheet {
 public:
  static constexpr int kMostColumns = 32000, kMostRows = 5'000'000;
  static constexpr Block kAll{{0, 0}, {kMostColumns, kMostRows}};

  // `size`: default size of new columns and rows.
  explicit Sheet(Size size) : standard_(size) {}

  int columnCount() const { return static_cast<int>(columns_.size()); }
  int rowCount() const { return static_cast<int>(rows_.size()); }
  bool Has(CellPosition at) const { return at.column < columnCount() && at.row < rowCount(); }
  bool IsBody(CellPosition at) const { return at.column >= 0 && at.row >= 0 && Has(at); }
  void SetColumnCount(int count);  // cells beyond the count are deleted
  void SetRowCount(int count);
  void InsertColumn(int at);
  void InsertRow(int at);
  void DeleteColumn(int at);
  void DeleteRow(int at);
  // `to`: position after the column was removed from its old place. Returns the new position of each column.
  std::vector<int> MoveColumn(int from, int to);

  // --- Cells ---

  const std::string& ValueOf(CellPosition at) const;
  void SetValue(CellPosition at, std::string value) { Make(at).value = std::move(value); }
  void Clear(CellPosition at);
  const Cell* Find(CellPosition at) const;  // null for a cell that was never written
  CellStyle& OwnStyle(CellPosition at);
  CellStyle& Standard(int column) { return columns_[static_cast<size_t>(column)].standard; }

  // Returns the value set for a cell, or else for its column. Null if neither is set.
  template <typename Value>
  const Value* Get(std::optional<Value> CellStyle::*property, CellPosition at) const {
    if (const Cell* cell = Find(at); cell && cell->style && (*cell->style).*property)
      return &*((*cell->style).*property);
    if (at.column < 0 || at.row < 0 || at.column >= columnCount()) return nullptr;
    const auto& standard = columns_[static_cast<size_t>(at.column)].standard.*property;
    return standard ? &*standard : nullptr;
  }
  template <typename Value>
  Value Get(std::optional<Value> CellStyle::*property, CellPosition at, Value otherwise) const {
    const Value* value = Get(property, at);
    return value ? *value : otherwise;
  }
  const CellType& TypeOf(CellPosition at) const {
    return *Get(&CellStyle::type, at, &kCellTypes[0]);
  }
  bool IsLocked(CellPosition at) const { return Get(&CellStyle::isLocked, at, false); }

  // --- Sizes in points; 0: hidden ---

  Size standardSize() const { return standard_; }
  void SetStandardSize(Size size) { standard_ = size; }
  int WidthOf(int column) const { return columns_[static_cast<size_t>(column)].width; }
  int HeightOf(int row) const { return rows_[static_cast<size_t>(row)].height; }
  void SetWidth(int column, int width) { columns_[static_cast<size_t>(column)].width = width; }
  void SetHeight(int row, int height) { rows_[static_cast<size_t>(row)].height = height; }
  bool& HasFixedWidth(int column) { return columns_[static_cast<size_t>(column)].hasFixedWidth; }
  void Scale(Size from, Size to);  // adjusts all sizes to another character size

  // --- Joined cells: a block displayed as its first cell ---

  void Join(Block block);
  void Part(CellPosition at);
  const Block* JoinedAt(CellPosition at) const;
  CellPosition FirstOf(CellPosition at) const;  // first cell of its block, or the cell itself
  Block BlockOf(CellPosition at) const;         // the joined block, or the cell itself as a block

  // --- Sorting ---

  struct SortOptions {
    bool downwards = false;
    bool emptyLast = false;  // in both directions
    SortOrder order;
    // Returns the text to compare; null: the value.
    std::function<std::string(CellPosition at)> textOf;
  };
  // Returns the new position of each row.
  std::vector<int> Sort(int column, const SortOptions& options);
  bool IsSorted(int column, const SortOptions& options) const;

 private:
  struct Column {
    int width = 0;
    bool hasFixedWidth = false;  // the user can't resize it
    Cell heading;
    CellStyle standard;
  };
  struct Row {  // only as long as its last written cell
    std::vector<Cell> cells;
    std::unique_ptr<Cell> heading;
    int height = 0;
  };
  Cell& Make(CellPosition at);
  SortKey KeyOf(CellPosition at, const SortOptions& options) const;
  // Applies a change to all joined blocks. Blocks for which it returns false, or that are left with one cell,
  // are removed.
  template <typename Change>
  void ChangeJoined(Change change);

  Size standard_;
  std::vector<Column> columns_;
  std::vector<Row> rows_;
  Cell corner_;
  std::vector<Block> joined_;  // sorted by their first row
  int tallest_ = 0;            // height of the tallest block, to limit searches
};

}  // namespace vlt::gui
