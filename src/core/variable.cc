#include "core/variable.h"

namespace vlt {

Variable* VariableTable::Find(std::string_view name) {
  auto at = variables_.find(name);
  return at == variables_.end() ? nullptr : &at->second;
}

Variable& VariableTable::FindOrMake(std::string_view name) {
  auto at = variables_.lower_bound(name);
  if (at == variables_.end() || LessIgnoringCase{}(name, at->first))
    at = variables_.emplace_hint(at, std::piecewise_construct, std::forward_as_tuple(name),
                                 std::forward_as_tuple(kind_, name));
  return at->second;
}

}  // namespace vlt
