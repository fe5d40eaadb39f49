// Reference to a function that the callee runs before it returns, as CatchError and RetryWhileBusy do.
#pragma once

#include <type_traits>

namespace vlt {

// Doesn't allocate memory, as std::function would. Requires: the function outlives this object.
class Callable {
 public:
  template <class F>
  Callable(F&& f)
      : function_(&f), call_([](const void* at) {
          (*static_cast<std::remove_reference_t<F>*>(const_cast<void*>(at)))();
        }) {}
  void operator()() const { call_(function_); }

 private:
  const void* function_;
  void (*call_)(const void*);
};

}  // namespace vlt
