// Components that other programs can reach over the bus: those that VltMakeGlobal has named, and
// those that were passed to a program there.
#pragma once

#include <map>

#include "vltocx64/bus.h"

namespace vlt::ocx {

constexpr const char* kObjectInterface = "Varlenta.Object";
constexpr const char* kGlobalPrefix = "Varlenta.Global.";
constexpr const char* kObjectIsGone = "Varlenta bound object is no longer available.";

class ExportedObjects {
 public:
  explicit ExportedObjects(Bus& bus);

  void Offer(const std::string& path, const std::string& interface,
             std::shared_ptr<Component> component);
  void Withdraw(const std::string& path);

  // Returns the path by which that program finds the component. Its own objects keep the path that
  // they came with.
  std::string PathOf(const std::shared_ptr<Component>& component, const std::string& destination);
  std::shared_ptr<Component> Find(const std::string& path) const;  // null if it isn't offered here

  bool IsForAll() const;  // true if a component has a name, and wasn't only passed to a program

  void ScheduleCall(Message call);  // to be answered at the wait point
  void Emit(const std::string& path, const ComponentEvent& event,
            std::span<const Variant> arguments);
  std::function<void(const std::string& caller)> onCall;      // when the call arrives
  std::function<void(const std::string& caller)> onAnswered;  // which may be much later
  const std::string& caller() const { return caller_; }       // of the call that is being answered

 private:
  struct Entry {
    std::weak_ptr<Component> component;
    std::shared_ptr<Component> kept;  // as long as it is offered
    std::string interface;
  };
  void Answer(const Message& call);
  Message AnswerTo(sd_bus_message& call);
  void CallMember(sd_bus_message& call, sd_bus_message& answer, Component& component,
                  const ComponentType& type);
  void UseProperty(sd_bus_message& call, sd_bus_message& answer, Component& component,
                   const ComponentType& type, std::string_view verb);
  std::string Describe(const std::string& path) const;

  Bus& bus_;
  std::map<std::string, Entry> entries_;
  int lastNumber_ = 0;
  std::string caller_;
};

// "Müller & Co." as a part of a name on the bus, and back.
std::string EncodeName(std::string_view name);
std::string DecodeName(std::string_view name);

bool TakeName(Bus& bus, const std::string& service);  // false if another program has it
// Lets every program find the component by that name until it is withdrawn. Throws a Failure with
// kNameTaken.
std::string OfferGlobally(Bus& bus, std::string_view name, std::shared_ptr<Component> component);
void WithdrawGlobal(Bus& bus, const std::string& service);
void EmitGlobal(Bus& bus, const std::string& service, const ComponentEvent& event,
                std::span<const Variant> arguments);
std::vector<std::string> GlobalNames(Bus& bus);

}  // namespace vlt::ocx
