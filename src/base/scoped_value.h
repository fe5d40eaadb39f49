// Gives a variable another value until the end of the scope.
#pragma once

#include <utility>

namespace vlt {

template <typename T>
class ScopedValue {
 public:
  ScopedValue(T& place, T value) : place_(place), before_(std::exchange(place, std::move(value))) {}
  ~ScopedValue() { place_ = std::move(before_); }
  ScopedValue(const ScopedValue&) = delete;

 private:
  T& place_;
  T before_;
};

}  // namespace vlt
