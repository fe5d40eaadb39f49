// Saves the state of a widget in a file: 'VltSave writes it, "[design]name" creates the widget
// again.
//
//     <Object CLSID="QLabel">              the class
//     <P_text VT="8">a&lt;b</P_text>       a property, the type of its value by number, and the value as text
//     </Object>
//
// UTF-8; every line ends with CR and LF. Names ignore case.
#pragma once

#include <string>
#include <vector>

#include "ui/component.h"

namespace vlt::ocx {

struct WidgetState {
  std::string type;
  std::vector<std::pair<std::string, Variant>> properties;
};

std::string StateFileName(std::string_view name);  // with ".xml" added, unless it is there
std::string WriteState(const WidgetState& state);
WidgetState ReadState(std::string_view xml);  // throws a Failure if this is no saved widget

}  // namespace vlt::ocx
