// Initial state of the main window. kAsLeft: as the user left it the last time.
#pragma once

namespace vlt {

enum class WindowState { kAsLeft, kRestored, kMinimised, kMaximised, kHidden };

constexpr bool IsUnseen(WindowState state) {
  return state == WindowState::kMinimised || state == WindowState::kHidden;
}

}  // namespace vlt
