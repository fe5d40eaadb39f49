// Which cells of a grid are selected: blocks in the order in which they were begun, which may overlap. Where
// whole rows are selected each block covers its rows.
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
  void Begin(Spot at);   // another block
  void Extend(Spot to);  // the last one
  // The same without what is hidden: people choose what they see.
  void ExtendSeen(const Sheet& sheet, Spot to);
  bool IsEmpty() const { return blocks_.empty(); }
  bool Holds(Spot at) const;
  // Where the last block was begun: that cell is the current one.
  std::optional<Spot> Anchor() const { return anchor_; }
  void Follow(const Moved& moved);

  // One cell after the other, row by row, from the first one or behind another; of whole rows their
  // first cells. Where nothing is selected the current one counts.
  Spot At(const Sheet& sheet, Spot current, int index) const;  // from 1; {-1, -1} beyond the last
  std::optional<Spot> First(const Sheet& sheet, Spot current) const;
  std::optional<Spot> Next(const Sheet& sheet, Spot behind) const;
  int Count(const Sheet& sheet) const;

 private:
  Block Area(Spot from, Spot to) const;
  // A block whose columns and rows are somewhere else now, or nowhere. Those that still stand together stay one.
  using Place = std::function<std::optional<int>(int)>;
  void AddParts(const Block& block, const Place& column, const Place& row);
  Block Inside(const Sheet& sheet, const Block& block) const;  // what the sheet has of it
  // All of them from top to bottom. Nothing when two have the same row.
  std::optional<std::vector<Block>> InOrder(const Sheet& sheet) const;

  Mode mode_ = kCells;
  std::vector<Block> blocks_;
  std::optional<Spot> anchor_;
  size_t last_ = 0;  // where the last one begins: it may have been taken apart
};

}  // namespace vlt::gui
