// Reads library/properties.tsv, the properties of controls.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt::library {

struct PropertyLine {
  std::string name, american, kind, controls, access, meaning;
};
std::vector<PropertyLine> ReadProperties(std::string_view tsv);

std::string PropertyTable(const std::vector<PropertyLine>& lines);  // returns C++ source
// Returns a table for the reference: the properties that many kinds of controls have ("all"), or
// the others of "buttons", "fields", "lists", "grids", "charts" or "scrollbars".
std::string PropertyReference(const std::vector<PropertyLine>& lines, std::string_view group);
}  // namespace vlt::library
