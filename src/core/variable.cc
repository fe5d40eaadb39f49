#include "core/variable.h"

#include <algorithm>

namespace vlt {
namespace {

// Names hold only letters, digits, "_", "." and "%".
char Upper(char c) {
  return c >= 'a' && c <= 'z' ? c - 32 : c;
}

}  // namespace

bool CaseBlindLess::operator()(std::string_view a, std::string_view b) const {
  return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    return static_cast<uint8_t>(Upper(x)) < static_cast<uint8_t>(Upper(y));
  });
}

bool EqualCaseBlind(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return Upper(x) == Upper(y); });
}

Variable* VariableTable::Find(std::string_view name) {
  auto at = variables_.find(name);
  return at == variables_.end() ? nullptr : &at->second;
}

Variable& VariableTable::FindOrMake(std::string_view name) {
  auto at = variables_.lower_bound(name);
  if (at == variables_.end() || CaseBlindLess{}(name, at->first))
    at = variables_.emplace_hint(at, std::piecewise_construct, std::forward_as_tuple(name),
                                 std::forward_as_tuple(kind_, name));
  return at->second;
}

void VariableTable::Erase(std::string_view name) {
  auto at = variables_.find(name);
  if (at != variables_.end()) variables_.erase(at);
}

}  // namespace vlt
