// The XML by which objects on the bus describe themselves, and what it says.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/component.h"

namespace vlt::ocx {

struct InterfaceDescription {
  ComponentType type;
  // Of each member and event, by their places there.
  std::vector<std::string> memberInterfaces, eventInterfaces;
  std::vector<std::string> children;  // names of objects below this one
  bool hasOwnMembers = false;         // besides those that all objects have
};

// What cannot be read is left out.
InterfaceDescription ReadDescription(std::string_view xml);

// One interface with all members and events, and the names of the objects below.
std::string WriteDescription(const ComponentType& type, const std::string& interface,
                             const std::vector<std::string>& children);

std::string EscapeXml(std::string_view text);
std::string OnBus(std::string type);  // a component's type; dates are plain numbers there

}  // namespace vlt::ocx
