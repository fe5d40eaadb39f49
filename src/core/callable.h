// A function that somebody else calls before the caller goes on: what CatchError and RetryWhileBusy run.
#pragma once

#include <type_traits>

namespace vlt {

// In place of a std::function, which would take memory for it.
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
