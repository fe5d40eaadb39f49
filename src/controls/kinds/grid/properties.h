// What the properties of grids have in common.
#pragma once

#include "controls/kinds/grid/grid.h"
#include "controls/properties.h"

namespace vlt::gui {

inline Grid& GridOf(PropertyCall& c) {
  return static_cast<Grid&>(c.control);
}

// A column, as a number or by its name; "-" stands before one that is negative.
void GiveColumn(PropertyCall& c, int column);
// Error::NoMember for an empty name, Error::Component for another one.
int TakeColumn(PropertyCall& c);
void ValueOfColumn(PropertyCall& c, int& column);

void AddGridCellProperties(PropertyEntries& entries);
void AddGridLayoutProperties(PropertyEntries& entries);

}  // namespace vlt::gui
