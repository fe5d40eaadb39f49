#pragma once

#include <functional>
#include <thread>

namespace vlt {

// Signals stay with the threads that were there before.
std::thread StartThread(std::function<void()> work);

}  // namespace vlt
