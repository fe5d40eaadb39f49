// Sorts rows by the texts of a column. Each text is converted to a key once, not at each comparison.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt::gui {

struct SortOrder {
  bool ignoresCase = false;
  char point = 0;          // decimal point of numbers; 0: texts aren't numbers
  std::string date;        // order of Y, M and D
  std::string monthNames;  // three letters each
};

struct SortKey {
  int rank = 0;  // compared first, independently of the direction
  long double number = 0;
  std::string text;
};
SortKey SortKeyOf(std::string_view text, const SortOrder& order);
bool ComesBefore(const SortKey& first, const SortKey& second, bool downwards);

// Returns the previous indexes of the rows in their new order. Equal rows keep their order.
std::vector<size_t> InOrder(const std::vector<SortKey>& keys, bool downwards);

template <typename Row>
void Rearrange(std::vector<Row>& rows, const std::vector<size_t>& places) {
  std::vector<Row> arranged;
  arranged.reserve(rows.size());
  for (size_t place : places) arranged.push_back(std::move(rows[place]));
  rows = std::move(arranged);
}

// Extracts the short month names from the interpreter's list of date names.
std::string MonthNames(std::string_view dateNames);

}  // namespace vlt::gui
