// Reads and writes the XML by which objects on the bus describe themselves.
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
  // For each member and event, by its index there.
  std::vector<std::string> memberInterfaces, eventInterfaces;
  std::vector<std::string> children;  // names of objects below this one
  bool hasOwnMembers = false;         // besides those that all objects have
};

// Skips what can't be read. If several interfaces have a member of the same name, the name means
// that of the interface named like the service, or else the first one. Each of them is listed once
// more by its full name: org.example.Calc.Volume.
InterfaceDescription ReadDescription(const std::string& service, std::string_view xml);

// Cache: a loop may create thousands of objects with the same description, which they share.
class SharedDescriptions {
 public:
  std::shared_ptr<const InterfaceDescription> Read(const std::string& service,
                                                   std::string_view xml);

 private:
  std::map<std::string, std::weak_ptr<const InterfaceDescription>> known_;
};

// Returns the XML for one interface with all members and events, and the names of the objects
// below.
std::string WriteDescription(const ComponentType& type, const std::string& interface,
                             const std::vector<std::string>& children);

// True if the other end is this system, too.
bool IsOurs(std::string_view interface);
// The bus allows no dots in the names of members: Net.Total is Net_2eTotal there. Only names of our
// own interfaces are decoded.
std::string MemberOnBus(std::string_view name);
std::string MemberFromBus(std::string_view name);

std::string EscapeXml(std::string_view text);
// Returns a component's type as the bus has it: dates are plain numbers there.
std::string OnBus(std::string type);

}  // namespace vlt::ocx
