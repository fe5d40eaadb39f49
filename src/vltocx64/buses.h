// The connections of this process, each made when it is needed first.
#pragma once

#include <map>

#include "vltocx64/bus.h"

namespace vlt::ocx {

class Buses {
 public:
  Bus& User(ComponentHost& host);
  Bus& System(ComponentHost& host);
  Bus& Remote(ComponentHost& host, const std::string& machine);

 private:
  template <typename Open>
  Bus& Find(const std::string& name, Open open) {
    std::shared_ptr<Bus>& bus = buses_[name];
    if (!bus || !bus->IsOpen()) {
      std::shared_ptr<Bus> opened = open();
      buses_[name] = opened;
      return *opened;
    }
    return *bus;
  }
  std::map<std::string, std::shared_ptr<Bus>> buses_;
};

inline Bus& Buses::User(ComponentHost& host) {
  return Find("user", [&] { return Bus::OpenUser(host); });
}
inline Bus& Buses::System(ComponentHost& host) {
  return Find("system", [&] { return Bus::OpenSystem(host); });
}
inline Bus& Buses::Remote(ComponentHost& host, const std::string& machine) {
  return Find("ssh " + machine, [&] { return Bus::OpenRemote(host, machine); });
}

}  // namespace vlt::ocx
