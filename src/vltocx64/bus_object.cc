/*
 * Makes an object of another program usable as a component. Member numbers are looked up in the
 * description that the object gives of itself, which is fetched on first use and kept, and Get,
 * Put and Call turn them into D-Bus calls that wait for an answer. Answers also tell which program
 * is behind the service, and only its signals count. Signals take another way: Attend subscribes,
 * Note queues the matching messages unread, and TakeEvent converts their arguments later.
 * OpenService finds the object to begin with by climbing from a path made of the service name
 * toward the root.
 */
#include "vltocx64/bus_object.h"

#include <algorithm>

#include "vltocx64/bus_values.h"
#include "vltocx64/exported_objects.h"

namespace vlt::ocx {
namespace {

void AppendText(sd_bus_message& message, const std::string& text) {
  if (sd_bus_message_append(&message, "s", text.c_str()) < 0) throw Failure{kWrongType};
}

// Removes the interface if the member is listed by its full name. Members of our own interfaces may
// have dots in their names.
std::string NameOnBus(const ComponentMember& member, const std::string& interface) {
  if (IsOurs(interface)) return MemberOnBus(member.name);
  // For the interface org.example.Calc, a member listed as org.example.Calc.Add loses its first 17
  // characters and goes out as Add. A plain Add loses none.
  return member.name.substr(member.name.starts_with(interface + ".") ? interface.size() + 1 : 0);
}

}  // namespace

// The callbacks of these subscriptions hold a bare pointer to this object, so they must not
// outlive it.
BusObject::~BusObject() {
  for (const auto& [event, signal] : signals_) bus_->Forget(signal);
  if (ownerChanges_) bus_->Forget(ownerChanges_);
}

// Members
// ------------------------------------------------------------------------------------------------

const InterfaceDescription& BusObject::Describe() {
  // Once read, the description is never replaced, so member and event numbers keep their meaning.
  // A failure leaves it unset, and the next use asks again.
  if (!description_) {
    const Message answer = bus_->Call(bus_->NewCall(address_, kIntrospectable, "Introspect"));
    const char* xml = nullptr;
    if (sd_bus_message_read(answer.get(), "s", &xml) < 0) throw Failure{kNoInterface};
    // The sender is the unique name of the program, such as :1.42, even if the call went to a
    // service name. Note compares the senders of signals with it.
    owner_ = TextOrEmpty(sd_bus_message_get_sender(answer.get()));
    description_ = bus_->descriptions().Read(address_.service, xml);
  }
  return *description_;
}

bool BusObject::Answers(int milliseconds) {
  Failure failure;
  Guarded(failure, [&] {
    bus_->Call(bus_->NewCall(address_, "org.freedesktop.DBus.Peer", "Ping"), milliseconds);
  });
  // A refusal also shows that the program responds, so any failure but kCallCancelled counts as an
  // answer.
  return failure.code != kCallCancelled;
}

const ComponentType* BusObject::type(Failure& why) {
  const ComponentType* type = nullptr;
  // The pointer leads into description_, so it is valid only as long as that description is held.
  // On failure it stays null.
  Guarded(why, [&] { type = &Describe().type; });
  return type;
}

uint32_t BusObject::Get(size_t member, Variant& value, Failure& why) {
  return Guarded(why, [&] {
    const std::string& interface = Describe().memberInterfaces[member];
    Message call = bus_->NewCall(address_, kProperties, "Get");
    AppendText(*call, interface);
    AppendText(*call, NameOnBus(Describe().type.members[member], interface));
    const Message answer = bus_->Call(std::move(call));
    value = ReadValue(*bus_, *answer);
  });
}

uint32_t BusObject::Put(size_t member, const Variant& value, Failure& why) {
  return Guarded(why, [&] {
    const ComponentMember& property = Describe().type.members[member];
    if (property.isMethod || !property.canWrite) throw Failure{kNoMember};
    const std::string& interface = Describe().memberInterfaces[member];
    Message call = bus_->NewCall(address_, kProperties, "Set");
    AppendText(*call, interface);
    AppendText(*call, NameOnBus(property, interface));
    // Set expects the value inside a variant, whose content has the declared type. The 1 passed
    // below names the parameter to blame if the value doesn't fit.
    if (sd_bus_message_open_container(call.get(), 'v', property.result.c_str()) < 0)
      throw Failure{kWrongType};
    AppendValue(*bus_, *call, property.result, value, 1);
    sd_bus_message_close_container(call.get());
    // The answer is only awaited so that a refusal by the service ends up in `why`.
    bus_->Call(std::move(call));
  });
}

uint32_t BusObject::Call(size_t member, std::span<const Variant> arguments, Variant& result,
                         Failure& why) {
  return Guarded(why, [&] {
    const ComponentMember& method = Describe().type.members[member];
    const std::string& interface = Describe().memberInterfaces[member];
    const size_t count = method.parameters.size();
    // Methods of our own programs take any arguments that fit them.
    if (arguments.size() != count && !IsOurs(interface)) throw Failure{kWrongCount};
    Message call = bus_->NewCall(address_, interface.c_str(), NameOnBus(method, interface).c_str());
    // Declared parameters give the types. Extra arguments, possible only with our own interfaces,
    // go as variants that carry their own type: with two parameters and three arguments, the third
    // is sent as v.
    for (size_t i = 0; i < arguments.size(); ++i)
      AppendValue(*bus_, *call, i < count ? method.parameters[i].type : "v", arguments[i],
                  static_cast<int>(i) + 1);
    const Message answer = bus_->Call(std::move(call));
    owner_ = TextOrEmpty(sd_bus_message_get_sender(answer.get()));
    result = ReadValues(*bus_, *answer);
  });
}

// Returns the service's own list, or else the objects below this one.
uint32_t BusObject::List(std::vector<Variant>& items, Failure& why) {
  return Guarded(why, [&] {
    const std::vector<std::string>& interfaces = Describe().memberInterfaces;
    if (std::find(interfaces.begin(), interfaces.end(), kObjectManager) != interfaces.end()) {
      const Message answer =
          bus_->Call(bus_->NewCall(address_, kObjectManager, "GetManagedObjects"));
      const Variant all = ReadValue(*bus_, *answer);
      // The answer maps object paths to their interfaces. As its keys aren't plain strings, it is
      // read as a list of pairs, and the first of each pair is the object.
      for (size_t i = 0; all.array && i < all.array->Count(); ++i) {
        const Variant entry = all.array->At(i);
        if (entry.array && entry.array->Count()) items.push_back(entry.array->At(0));
      }
      return;
    }
    // The root must not add a second slash: its child sheets is at /sheets, not //sheets.
    const std::string above = address_.path == "/" ? "" : address_.path;
    for (const std::string& child : Describe().children)
      items.push_back(Variant::Object(ComponentAt(*bus_, {owner_, above + "/" + child})));
  });
}

// Signals
// ------------------------------------------------------------------------------------------------

namespace {

// Returns a rule that says which signals the bus is to send here.
std::string Rule(std::initializer_list<std::pair<const char*, std::string>> conditions) {
  std::string rule = "type='signal'";
  for (const auto& [name, value] : conditions)
    rule.append(",").append(name).append("='").append(value).append("'");
  return rule;
}

}  // namespace

void BusObject::Attend(size_t event, bool on) {
  // Event numbers refer to the description, so without one there is nothing to subscribe to.
  if (!description_) return;
  if (const auto known = signals_.find(event); known != signals_.end()) {
    if (on) return;
    bus_->Forget(known->second);
    signals_.erase(known);
    return;
  }
  if (!on) return;
  const std::string rule = Rule({{"sender", address_.service},
                                 {"path", address_.path},
                                 {"interface", description_->eventInterfaces[event]},
                                 {"member", description_->type.events[event].name}});
  signals_[event] =
      bus_->OnSignal(rule, [this, event](sd_bus_message& signal) { Note(event, signal); });
  // One subscription of this kind serves all events and stays until the destructor. Unique names,
  // which begin with a colon, don't pass to another program and need none.
  if (ownerChanges_ || address_.service.starts_with(':')) return;
  // A service that is restarted answers by another name than the known one.
  ownerChanges_ = bus_->OnSignal(
      Rule({{"sender", kDaemon}, {"member", "NameOwnerChanged"}, {"arg0", address_.service}}),
      [this](sd_bus_message& signal) {
        // When the service ends, `now` is empty. Then no sender matches owner_, and signals are
        // ignored until a new owner is announced or answers a call.
        const char *name = "", *before = "", *now = "";
        if (sd_bus_message_is_signal(&signal, kDaemon, "NameOwnerChanged") > 0 &&
            sd_bus_message_read(&signal, "sss", &name, &before, &now) > 0 &&
            name == address_.service)
          owner_ = now;
      });
}

void BusObject::Note(size_t event, sd_bus_message& signal) {
  // Both queues together hold at most this many signals. Further ones are dropped until some have
  // been taken.
  constexpr size_t kMostWaiting = 100'000;
  const bool isIt = TextOrEmpty(sd_bus_message_get_sender(&signal)) == owner_ &&
                    TextOrEmpty(sd_bus_message_get_path(&signal)) == address_.path &&
                    sd_bus_message_is_signal(&signal, description_->eventInterfaces[event].c_str(),
                                             description_->type.events[event].name.c_str()) > 0;
  if (!isIt || outside_.size() + events_.size() >= kMostWaiting) return;
  const bool isVisit = runsProgram && runsProgram(event);
  (isVisit ? outside_ : events_).emplace_back(event, Message(sd_bus_message_ref(&signal)));
  // This runs later, when the object may be gone, hence the weak pointer. Each entry of outside_
  // gets one such call, which moves one entry, so the queue has a front and keeps its order.
  const auto tell = [isVisit, known = weak_from_this()] {
    const std::shared_ptr<Component> held = known.lock();
    if (!held) return;
    auto& object = static_cast<BusObject&>(*held);
    if (isVisit) {
      object.events_.push_back(std::move(object.outside_.front()));
      object.outside_.pop_front();
    }
    if (const auto onEvents = object.onEvents) onEvents();
  };
  if (isVisit)
    bus_->host().ScheduleCallback({"signals of " + address_.service}, tell, {});
  else
    bus_->host().Soon(tell);
}

bool BusObject::TakeEvent(size_t& event, std::vector<Variant>& arguments) {
  if (events_.empty()) return false;
  const Message signal = std::move(events_.front().second);
  event = events_.front().first;
  events_.pop_front();
  // Another handler may have read from this message already, and reading would go on where that
  // one stopped.
  sd_bus_message_rewind(signal.get(), true);
  Failure unreadable;
  // If an argument can't be read, those before it are kept and the event still counts as taken.
  Guarded(unreadable, [&] {
    while (sd_bus_message_at_end(signal.get(), false) == 0)
      arguments.push_back(ReadValue(*bus_, *signal));
  });
  return true;
}

// Finding them
// ------------------------------------------------------------------------------------------------

std::shared_ptr<Component> ComponentAt(Bus& bus, const Address& address) {
  if (std::shared_ptr<Component> own = bus.offered().Find(address.path)) return own;
  return std::make_shared<BusObject>(bus.shared_from_this(), address);
}

namespace {

// With org.example.Calc/sheets/1 the path is /sheets/1. Alone, org.example.my-app gives
// /org/example/my_app, because paths can't contain hyphens, and :1.42 gives the root.
Address AddressOf(std::string_view name) {
  const size_t slash = std::min(name.find('/'), name.size());
  Address address{std::string(name.substr(0, slash)), std::string(name.substr(slash))};
  if (address.service.starts_with(':') && address.path.empty()) address.path = "/";
  if (address.path.empty()) {
    address.path = "/" + address.service;
    std::replace(address.path.begin(), address.path.end(), '.', '/');
    std::replace(address.path.begin(), address.path.end(), '-', '_');
  }
  if (!sd_bus_service_name_is_valid(address.service.c_str()) ||
      !sd_bus_object_path_is_valid(address.path.c_str()))
    throw Failure{kNoClass, "This is not a valid service name"};
  return address;
}

// True if the service isn't there and can't be started, so that no other path would help.
bool IsMissing(const Failure& failure) {
  // These three errors come from a program that runs but lacks something at this path, so a path
  // above may still work.
  const std::string& error = failure.source;
  return error != "org.freedesktop.DBus.Error.UnknownMethod" &&
         error != "org.freedesktop.DBus.Error.UnknownObject" &&
         error != "org.freedesktop.DBus.Error.UnknownInterface";
}

}  // namespace

std::shared_ptr<BusObject> OpenService(Bus& bus, std::string_view name) {
  const bool isExact = name.find('/') != name.npos;
  std::shared_ptr<BusObject> first;
  Failure why;
  // For org.example.Calc this tries /org/example/Calc, /org/example, /org and /. The first object
  // with members of its own wins, or else the first that could be described at all. If there is
  // none, the first failure is thrown, as it concerns the most specific path. A path given by the
  // caller is tried alone.
  for (Address address = AddressOf(name);;) {
    auto object = std::make_shared<BusObject>(bus.shared_from_this(), address);
    try {
      if (object->Describe().hasOwnMembers || isExact) return object;
      if (!first) first = object;
    } catch (const Failure& failure) {
      if (isExact || IsMissing(failure)) throw;
      if (!why.code) why = failure;
    }
    if (address.path == "/") break;
    // In /org/example the last slash is at 4, which leaves /org. In /org it is at 0, and the
    // minimum of 1 keeps the root.
    address.path.resize(std::max<size_t>(address.path.rfind('/'), 1));  // the path above
  }
  if (!first) throw why;
  return first;
}

// This asks the bus and not the service, so it starts nothing. An unreadable answer counts as not
// running, but an invalid name throws.
bool IsRunning(Bus& bus, std::string_view name) {
  const Message answer = bus.Ask("NameHasOwner", AddressOf(name).service);
  int isRunning = 0;
  sd_bus_message_read(answer.get(), "b", &isRunning);
  return isRunning != 0;
}

}  // namespace vlt::ocx
