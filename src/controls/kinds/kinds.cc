/*
 * Builds the table of control kinds at the first lookup and searches it by number; the table is
 * const and static, so returned references stay valid until the program ends.
 */
#include "controls/kinds/kinds.h"

#include <algorithm>

namespace vlt::gui {

const ControlKind& KindOf(int number) {
  static const Kinds kinds = [] {
    Kinds all;
    AddButtons(all);
    AddCombos(all);
    AddFields(all);
    AddLists(all);
    AddListViews(all);
    AddScrollBars(all);
    AddTrees(all);
    AddGrids(all);
    AddCharts(all);
    return all;
  }();
  const auto kind = std::find_if(kinds.begin(), kinds.end(),
                                 [&](const ControlKind& k) { return k.number == number; });
  if (kind == kinds.end()) Fail(Error::NotAvailable);
  return *kind;
}

}  // namespace vlt::gui
