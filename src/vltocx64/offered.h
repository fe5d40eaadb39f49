// Components that other programs reach over the bus: what VltMakeGlobal has named, and what was handed to
// somebody there.
#pragma once

#include <map>

#include "vltocx64/bus.h"

namespace vlt::ocx {

constexpr const char* kObjectInterface = "Varlenta.Object";
constexpr const char* kGlobalPrefix = "Varlenta.Global.";
constexpr const char* kObjectIsGone = "Varlenta bound object is no longer available.";

class Offered {
 public:
  explicit Offered(Bus& bus);

  void Offer(const std::string& path, const std::string& interface,
             std::shared_ptr<Component> component);
  void Withdraw(const std::string& path);

  // The path by which that one finds it. Its own objects go back as they came.
  std::string PathOf(const std::shared_ptr<Component>& component, const std::string& destination);
  std::shared_ptr<Component> Find(const std::string& path) const;  // null when it is none of these

  bool IsForAll() const;  // and not only handed to somebody

  void Take(Message call);  // to be answered at the wait point
  void Emit(const std::string& path, const ComponentEvent& event,
            std::span<const Variant> arguments);
  std::function<void(const std::string& caller)> onCall;      // when the call arrives
  std::function<void(const std::string& caller)> onAnswered;  // which may be much later
  const std::string& caller() const { return caller_; }       // of what is being answered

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

bool TakeName(Bus& bus, const std::string& service);  // false when another program has it
// Lets everybody find it by that name, until it is withdrawn. Error: kNameTaken.
std::string OfferGlobally(Bus& bus, std::string_view name, std::shared_ptr<Component> component);
void WithdrawGlobal(Bus& bus, const std::string& service);
void EmitGlobal(Bus& bus, const std::string& service, const ComponentEvent& event,
                std::span<const Variant> arguments);
std::vector<std::string> GlobalNames(Bus& bus);

}  // namespace vlt::ocx
