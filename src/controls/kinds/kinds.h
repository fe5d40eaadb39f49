// The kinds of controls. Each file in this folder implements one of the Add functions.
#pragma once

#include <vector>

#include "controls/controls.h"

namespace vlt::gui {

enum KindNumber {
  kButton = 1,
  kCheckBox = 2,
  kTristateBox = 3,
  kListBox = 4,
  kVarlistBox = 5,
  kDropBox = 6,
  kVardropBox = 7,
  kMultiLine = 8,
  kRadioButton = 9,
  kListView = 11,
  kTreeView = 12,
  kGrid = 13,
  kChart = 14,
  kVerticalBar = 16,
  kHorizontalBar = 32,
};

using Kinds = std::vector<ControlKind>;
void AddButtons(Kinds& kinds);
void AddCombos(Kinds& kinds);
void AddFields(Kinds& kinds);
void AddLists(Kinds& kinds);
void AddListViews(Kinds& kinds);
void AddScrollBars(Kinds& kinds);
void AddTrees(Kinds& kinds);
void AddGrids(Kinds& kinds);
void AddCharts(Kinds& kinds);

const ControlKind& KindOf(int number);  // throws Error::NotAvailable for an unknown kind

}  // namespace vlt::gui
