// An object of another program, reached over a message bus.
#pragma once

#include <deque>
#include <set>

#include "vltocx64/bus.h"
#include "vltocx64/interface_description.h"

namespace vlt::ocx {

class BusObject : public Component {
 public:
  BusObject(std::shared_ptr<Bus> bus, Address address)
      : bus_(std::move(bus)), address_(std::move(address)) {}
  ~BusObject() override;

  const ComponentType* type(Failure& why) override;
  uint32_t Get(size_t member, Variant& value, Failure& why) override;
  uint32_t Put(size_t member, const Variant& value, Failure& why) override;
  uint32_t Call(size_t member, std::span<const Variant> arguments, Variant& result,
                Failure& why) override;
  void Attend(size_t event, bool on) override;
  bool TakeEvent(size_t& event, std::vector<Variant>& arguments) override;
  uint32_t List(std::vector<Variant>& items, Failure& why) override;

  // False if its program doesn't respond within that time. D-Bus libraries answer this call by
  // themselves.
  bool Answers(int milliseconds);
  const Address& address() const { return address_; }
  Bus& bus() const { return *bus_; }
  // Throws a Failure.
  const InterfaceDescription& Describe();

 private:
  void Note(size_t event, sd_bus_message& signal);

  std::shared_ptr<Bus> bus_;
  const Address address_;
  std::string owner_;  // the program that answered last: signals of others don't count
  std::shared_ptr<const InterfaceDescription> description_;
  std::map<size_t, int> signals_;  // of the events that are wanted, by their numbers on the bus
  int ownerChanges_ = 0;
  using Event = std::pair<size_t, Message>;
  std::deque<Event> outside_;  // events that run program code, until that may run
  std::deque<Event> events_;
};

// Returns the object for an address that came from its service: an object there, or one of this
// program's own.
std::shared_ptr<Component> ComponentAt(Bus& bus, const Address& address);

// `name` is "org.example.Calc" or "org.example.Calc/sheets/1". Starts the service if necessary.
std::shared_ptr<BusObject> OpenService(Bus& bus, std::string_view name);
bool IsRunning(Bus& bus, std::string_view name);

}  // namespace vlt::ocx
