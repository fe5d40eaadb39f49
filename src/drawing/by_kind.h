// Calls std::visit with a lambda for each type of a std::variant: std::visit(ByKind{…}, drawing).
#pragma once

namespace vlt {

template <typename... Cases>
struct ByKind : Cases... {
  using Cases::operator()...;
};

}  // namespace vlt
