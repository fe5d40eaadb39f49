#pragma once

namespace vlt {

inline constexpr const char* kVersion = "0.9";

}  // namespace vlt
