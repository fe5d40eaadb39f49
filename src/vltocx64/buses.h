// The bus connections of this process, each made when it is first needed.
#pragma once

#include <map>

#include "vltocx64/bus.h"

namespace vlt::ocx {

class Buses {
 public:
  // Returns the user's bus or the system's, of another machine if one is named.
  Bus& Open(ComponentHost& host, bool ofUser, const std::string& machine = "") {
    std::shared_ptr<Bus>& bus = buses_[{machine, ofUser}];
    if (bus && bus->IsOpen()) return *bus;
    const std::shared_ptr<Bus> opened = !machine.empty() ? Bus::OpenRemote(host, machine, ofUser)
                                        : ofUser         ? Bus::OpenUser(host)
                                                         : Bus::OpenSystem(host);
    bus = opened;
    return *opened;
  }
  Bus& User(ComponentHost& host) { return Open(host, true); }
  void UseForUser(std::shared_ptr<Bus> bus) { buses_[{"", true}] = std::move(bus); }

 private:
  std::map<std::pair<std::string, bool>, std::shared_ptr<Bus>> buses_;
};

}  // namespace vlt::ocx
