// The XML by which objects on the bus describe themselves, and what it says.
#pragma once

#include <map>
#include <memory>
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

// What cannot be read is left out. Where several interfaces have a member of one name, the name means that of the interface
// named like the service, or else the first one. Each of them is listed once more by its full name: org.example.Calc.Volume.
InterfaceDescription ReadDescription(const std::string& service, std::string_view xml);

// A loop may get thousands of objects whose descriptions are the same: they share it.
class SharedDescriptions {
 public:
  std::shared_ptr<const InterfaceDescription> Read(const std::string& service,
                                                   std::string_view xml);

 private:
  std::map<std::string, std::weak_ptr<const InterfaceDescription>> known_;
};

// One interface with all members and events, and the names of the objects below.
std::string WriteDescription(const ComponentType& type, const std::string& interface,
                             const std::vector<std::string>& children);

// Whether the same system is at the other end.
bool IsOurs(std::string_view interface);
// The bus allows no dots in the names of members: Net.Total is Net_2eTotal there. Only ours are read back.
std::string MemberOnBus(std::string_view name);
std::string MemberFromBus(std::string_view name);

std::string EscapeXml(std::string_view text);
std::string OnBus(std::string type);  // a component's type; dates are plain numbers there

}  // namespace vlt::ocx
