// How the main window is to open. Where nothing is said, it opens as it was left.
#pragma once

namespace vlt {

enum class WindowState { kAsLeft, kRestored, kMinimised, kMaximised, kHidden };

constexpr bool IsUnseen(WindowState state) {
  return state == WindowState::kMinimised || state == WindowState::kHidden;
}

}  // namespace vlt
