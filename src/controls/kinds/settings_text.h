// Settings in a string, as used by some properties: "DATAFILE=names;READONLY=NO".
#pragma once

#include <string>
#include <string_view>

#include "base/text.h"

namespace vlt::gui {

// Calls `visit` with each name and its value. Names without a value are skipped.
template <typename Visit>
void ForEachSetting(std::string_view text, Visit visit) {
  while (!text.empty()) {
    std::string_view value = TakePart(text, ";");
    const std::string_view name = TakePart(value, "=");
    if (!value.empty()) visit(name, value);
  }
}

inline std::string Setting(std::string_view name, std::string_view value) {
  return std::string(name).append("=").append(value).append(";");
}
inline std::string Setting(std::string_view name, bool isOn) {
  return Setting(name, std::string_view(isOn ? "YES" : "NO"));
}

}  // namespace vlt::gui
