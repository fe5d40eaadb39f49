// Shared functions for the properties of grids.
#pragma once

#include "controls/kinds/grid/grid.h"
#include "controls/properties.h"

namespace vlt::gui {

inline Grid& GridOf(PropertyCall& c) {
  return static_cast<Grid&>(c.control);
}

// Returns a column to the program, as a number or name. Negative columns begin with "-".
void GiveColumn(PropertyCall& c, int column);
// Throws Error::NoMember for an empty name, and Error::Component for an unknown one.
int TakeColumn(PropertyCall& c);
void ValueOfColumn(PropertyCall& c, int& column);

void AddGridCellProperties(PropertyEntries& entries);
void AddGridLayoutProperties(PropertyEntries& entries);

}  // namespace vlt::gui
