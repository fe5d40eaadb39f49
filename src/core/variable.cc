/*
 * Finds variables by name in sorted tables, one for numbers and one for strings, and creates them
 * on demand. A name with a point is tried as a field of a string's record before it is taken as an
 * ordinary variable. The search for values and the list of all variables descend into records in
 * the same way.
 */
#include "core/variable.h"

#include <algorithm>

namespace vlt {

bool Variable::HasValue() const {
  if (array || !text.empty() || !number.IsZero() || (flags & kAssigned)) return true;
  if (!record) return false;
  auto hasOne = [](const VariableTable& table) {
    return std::any_of(table.begin(), table.end(),
                       [](const auto& at) { return at.second.HasValue(); });
  };
  return hasOne(record->fields.numbers) || hasOne(record->fields.texts);
}

Variable* VariableTable::Find(std::string_view name) {
  auto at = variables_.find(name);
  return at == variables_.end() ? nullptr : &at->second;
}

Variable& VariableTable::FindOrMake(std::string_view name) {
  auto at = variables_.lower_bound(name);
  // The search gives the first name that isn't less than this one. If this one is less than it,
  // the name is missing and belongs exactly there.
  if (at == variables_.end() || LessIgnoringCase{}(name, at->first))
    at = variables_.emplace_hint(at, std::piecewise_construct, std::forward_as_tuple(name),
                                 std::forward_as_tuple(kind_, name));
  return at->second;
}

Variable* VariableTables::Find(Kind kind, std::string_view name) {
  // A.B.C is tried as field B.C of A, then as field C of A.B.
  for (size_t dot = name.find('.'); dot != name.npos; dot = name.find('.', dot + 1)) {
    const Variable* owner = texts.Find(name.substr(0, dot));
    if (!owner || !owner->record) continue;
    if (Variable* field = owner->record->Find(kind, name.substr(dot + 1))) return field;
  }
  return Of(kind).Find(name);
}

std::vector<Variable*> VariableTables::All(Kind kind) {
  std::vector<Variable*> all;
  for (auto& [name, variable] : Of(kind)) all.push_back(&variable);
  const size_t plain = all.size();
  for (auto& [name, owner] : texts) {
    if (!owner.record) continue;
    const std::vector<Variable*> fields = owner.record->fields.All(kind);
    all.insert(all.end(), fields.begin(), fields.end());
  }
  // The table is sorted already; added fields break the order.
  if (all.size() > plain)
    std::ranges::sort(all, LessIgnoringCase{},
                      [](const Variable* v) { return std::string_view(v->name); });
  return all;
}

}  // namespace vlt
