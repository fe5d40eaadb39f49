// What Protected runs.
#pragma once

#include <type_traits>

namespace vlt {

// A function of the caller's. In place of a std::function, which would take memory for it.
class Attempt {
 public:
  template <class F>
  Attempt(F&& f)
      : function_(&f), call_([](const void* at) {
          (*static_cast<std::remove_reference_t<F>*>(const_cast<void*>(at)))();
        }) {}
  void operator()() const { call_(function_); }

 private:
  const void* function_;
  void (*call_)(const void*);
};

}  // namespace vlt
