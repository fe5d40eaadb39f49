// One function for each kind that a std::variant may hold: std::visit(ByKind{…}, drawing).
#pragma once

namespace vlt {

template <typename... Cases>
struct ByKind : Cases... {
  using Cases::operator()...;
};

}  // namespace vlt
