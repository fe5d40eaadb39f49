/*
 * Tells from the current frame's address whether the running thread still uses the upper half of
 * its stack.
 */
#include "platform/stack.h"

#include <pthread.h>

namespace vlt {
namespace {

const char* MiddleOfStack() {
  pthread_attr_t attributes;
  void* lowest = nullptr;
  size_t size = 0;
  if (pthread_getattr_np(pthread_self(), &attributes) != 0) return nullptr;
  pthread_attr_getstack(&attributes, &lowest, &size);
  pthread_attr_destroy(&attributes);
  return static_cast<const char*>(lowest) + size / 2;
}

}  // namespace

bool HasStackToNest(size_t more) {
  // Stacks grow downwards here, so higher addresses mean less use.
  static thread_local const char* const middle = MiddleOfStack();
  return static_cast<const char*>(__builtin_frame_address(0)) > middle + more;
}

}  // namespace vlt
