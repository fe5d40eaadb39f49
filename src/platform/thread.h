#pragma once

#include <functional>
#include <thread>

namespace vlt {

// Signals stay with the threads that were there before. A machine or a login may have no more of them: OsError.
std::thread StartThread(std::function<void()> work);

}  // namespace vlt
