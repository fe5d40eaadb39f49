// Gives a variable another value until the end of the scope.
#pragma once

#include <utility>

namespace vlt {

template <typename T>
class Meanwhile {
 public:
  Meanwhile(T& place, T value) : place_(place), before_(std::exchange(place, std::move(value))) {}
  ~Meanwhile() { place_ = std::move(before_); }
  Meanwhile(const Meanwhile&) = delete;

 private:
  T& place_;
  T before_;
};

}  // namespace vlt
