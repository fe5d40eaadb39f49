#include "builtins/sort_items.h"

#include <algorithm>
#include <vector>

#include "base/error.h"

namespace vlt {
namespace {

std::string Join(std::vector<std::string_view>& items, size_t length, std::string_view delimiter) {
  std::sort(items.begin(), items.end());
  std::string result;
  result.reserve(length);
  for (std::string_view item : items) result.append(item).append(delimiter);
  return result;
}

}  // namespace

std::string SortFixedItems(std::string_view text, int64_t size) {
  if (size < 1) Fail(Error::Range);
  if (text.size() % size) Fail(Error::Length);
  std::vector<std::string_view> items;
  for (size_t i = 0; i < text.size(); i += size) items.push_back(text.substr(i, size));
  return Join(items, text.size(), {});
}

std::string SortDelimitedItems(std::string_view text, char delimiter) {
  if (text.empty()) return {};
  if (text.back() != delimiter) Fail(Error::TextNotFound);
  std::vector<std::string_view> items;
  for (size_t start = 0; start < text.size();) {
    size_t end = text.find(delimiter, start);
    items.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  return Join(items, text.size(), {&delimiter, 1});
}

}  // namespace vlt
