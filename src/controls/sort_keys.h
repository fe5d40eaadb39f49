// How rows are put in order by the texts of a column. Each text is read once, not at each comparison.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt::gui {

struct SortOrder {
  bool ignoresCase = false;
  char point = 0;          // of numbers; 0: they are none
  std::string date;        // the order of Y, M and D
  std::string monthNames;  // three letters each
};

struct SortKey {
  int rank = 0;  // before everything else, also downwards
  long double number = 0;
  std::string text;
};
SortKey SortKeyOf(std::string_view text, const SortOrder& order);
bool ComesBefore(const SortKey& first, const SortKey& second, bool downwards);

// The places from which the rows come, in their new order. Equal ones stay as they were.
std::vector<size_t> InOrder(const std::vector<SortKey>& keys, bool downwards);

template <typename Row>
void Rearrange(std::vector<Row>& rows, const std::vector<size_t>& places) {
  std::vector<Row> arranged;
  arranged.reserve(rows.size());
  for (size_t place : places) arranged.push_back(std::move(rows[place]));
  rows = std::move(arranged);
}

// The short names out of the list that dates are written with.
std::string MonthNames(std::string_view dateNames);

}  // namespace vlt::gui
