#pragma once

#include <functional>
#include <thread>

namespace vlt {

// Starts a thread that receives no signals: they stay with the existing threads. Throws OsError if
// the machine or the login allows no more threads.
std::thread StartThread(std::function<void()> work);

}  // namespace vlt
