// The selected cells of a grid: blocks in the order in which they were begun. Blocks may overlap. If whole
// rows are selected, each block covers its rows.
#pragma once

#include <optional>
#include <vector>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

class Selection {
 public:
  enum Mode { kNone, kCells, kRows };

  void SetMode(Mode mode) { mode_ = mode, Clear(); }
  Mode mode() const { return mode_; }

  void Clear() { blocks_.clear(), anchor_.reset(); }
  void Begin(CellPosition at);   // adds a block
  void Extend(CellPosition to);  // extends the last block
  // Like Extend, without hidden cells, because users select only what they see.
  void ExtendSeen(const Sheet& sheet, CellPosition to);
  bool IsEmpty() const { return blocks_.empty(); }
  bool Holds(CellPosition at) const;
  // Returns the cell where the last block was begun: the current cell.
  std::optional<CellPosition> Anchor() const { return anchor_; }
  void Follow(const Moved& moved);

  // Iterate over the selected cells, row by row, from the first one or after a given one. If whole rows are
  // selected, only their first cells are returned. Without a selection, the current cell counts.
  // From 1; {-1, -1} after the last one.
  CellPosition At(const Sheet& sheet, CellPosition current, int index) const;
  std::optional<CellPosition> First(const Sheet& sheet, CellPosition current) const;
  std::optional<CellPosition> Next(const Sheet& sheet, CellPosition behind) const;
  int Count(const Sheet& sheet) const;

 private:
  Block Area(CellPosition from, CellPosition to) const;
  // Adds a block whose columns and rows have moved or were deleted. Parts that are still adjacent stay in one
  // block.
  using Place = std::function<std::optional<int>(int)>;
  void AddParts(const Block& block, const Place& column, const Place& row);
  Block Inside(const Sheet& sheet, const Block& block) const;  // limits the block to the sheet
  // Returns all blocks from top to bottom, or nothing if two of them share a row.
  std::optional<std::vector<Block>> InOrder(const Sheet& sheet) const;

  Mode mode_ = kCells;
  std::vector<Block> blocks_;
  std::optional<CellPosition> anchor_;
  size_t last_ = 0;  // index where the last selection begins, which may consist of several blocks
};

}  // namespace vlt::gui
