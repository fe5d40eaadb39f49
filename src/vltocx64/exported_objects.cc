/*
 * Makes components reachable for other programs on a bus and answers their messages. The table
 * entries_ links each path to a component and is shared by calls, descriptions and signals. An
 * incoming call is first handed to the host by ScheduleCall; later Answer has it carried out and
 * sends a result or an error. Components get into the table in two ways: Offer keeps them alive
 * until Withdraw, while PathOf gives a path to one that is merely passed in a message. The
 * functions at the end build global names on this: a name that programs choose becomes a service
 * name and a path.
 */
#include "vltocx64/exported_objects.h"

#include <algorithm>

#include "base/encoding.h"
#include "base/text.h"
#include "vltocx64/bus_object.h"
#include "vltocx64/bus_values.h"
#include "vltocx64/object.h"
#include "vltocx64/type_names.h"

namespace vlt::ocx {

// Exported objects
// ------------------------------------------------------------------------------------------------

ExportedObjects::ExportedObjects(Bus& bus) : bus_(bus) {}

// Stores the component twice: the first is a weak reference, the second keeps it alive until
// Withdraw. An entry that the path already has is replaced.
void ExportedObjects::Offer(const std::string& path, const std::string& interface,
                            std::shared_ptr<Component> component) {
  entries_[path] = {component, component, interface};
}

// May release the last reference to the component. An unknown path changes nothing.
void ExportedObjects::Withdraw(const std::string& path) {
  entries_.erase(path);
}

std::string ExportedObjects::PathOf(const std::shared_ptr<Component>& component,
                                    const std::string& destination) {
  // If the component is itself an object of the receiver on this bus, the receiver gets its own
  // path back and not a detour through this process.
  if (auto* const other = dynamic_cast<BusObject*>(component.get());
      other && &other->bus() == &bus_ && bus_.AreSame(other->address().service, destination))
    return other->address().path;
  // Entries from PathOf don't keep their component, so those that have gone are cleared here;
  // otherwise the table would only grow.
  std::erase_if(entries_, [](const auto& entry) { return entry.second.component.expired(); });
  for (const auto& [path, entry] : entries_)
    if (entry.component.lock() == component) return path;
  // No other program has such a path, so a component that comes back is recognised.
  const std::string path =
      "/Varlenta/Object/" + EncodeName(bus_.name()) + "/" + std::to_string(++lastNumber_);
  // The empty second field means that a path alone keeps nothing alive. Once the component is
  // gone, calls to the path fail with kObjectIsGone.
  entries_[path] = {component, nullptr, kObjectInterface};
  return path;
}

// Returns null both for an unknown path and for a component that no longer exists.
std::shared_ptr<Component> ExportedObjects::Find(const std::string& path) const {
  const auto entry = entries_.find(path);
  return entry == entries_.end() ? nullptr : entry->second.component.lock();
}

// True if an entry came through Offer, as PathOf leaves kept empty.
bool ExportedObjects::IsForAll() const {
  return std::any_of(entries_.begin(), entries_.end(),
                     [](const auto& entry) { return entry.second.kept != nullptr; });
}

std::string ExportedObjects::Describe(const std::string& path) const {
  // The slash at the end keeps "/ab" from counting as a child of "/a". The root already ends with
  // one.
  const std::string below = path == "/" ? path : path + "/";
  std::vector<std::string> children;
  for (const auto& [other, entry] : entries_) {
    if (!other.starts_with(below) || other == path) continue;
    // Takes just the next step of the path: below "/a", the entries "/a/b/c" and "/a/b/d" both
    // give "b". Only the last child is compared, so equal ones must follow each other to be listed
    // once.
    const std::string child =
        other.substr(below.size(), other.find('/', below.size()) - below.size());
    if (children.empty() || children.back() != child) children.push_back(child);
  }
  Failure why;
  const std::shared_ptr<Component> component = Find(path);
  // A path without a component still gets a description with its children, so that programs can
  // find their way down from the root.
  const ComponentType* const type = component ? component->type(why) : nullptr;
  return WriteDescription(type ? *type : ComponentType(),
                          component ? entries_.at(path).interface : kObjectInterface, children);
}

// Calls
// ------------------------------------------------------------------------------------------------

void ExportedObjects::ScheduleCall(Message call) {
  const CallbackSource source = {"calls", true};
  const std::string caller = TextOrEmpty(sd_bus_message_get_sender(call.get()));
  // Counterpart of onAnswered, which Answer calls with the same sender.
  if (onCall) onCall(caller);
  // The callback can be copied, which needs shared ownership of the message. When it runs, Answer
  // gets a further reference of its own. The bus is held weakly: if it has gone by then, the call
  // is dropped.
  const std::shared_ptr<sd_bus_message> kept(call.release(), sd_bus_message_unref);
  const auto answer = [kept, known = bus_.weak_from_this()] {
    if (const std::shared_ptr<Bus> bus = known.lock())
      bus->offered().Answer(Message(sd_bus_message_ref(kept.get())));
  };
  bus_.host().ScheduleCallback(source, answer, caller);
}

namespace {

// Uses the standard error names where one fits, as other programs can test for them. Anything else
// gets the general name, and the text tells the reason.
const char* ErrorName(uint32_t code) {
  switch (code) {
    case kNoMember:
    case kUnknownName:
      return "org.freedesktop.DBus.Error.UnknownMethod";
    case kReleased:
      return "org.freedesktop.DBus.Error.UnknownObject";
    case kWrongCount:
    case kWrongType:
      return "org.freedesktop.DBus.Error.InvalidArgs";
    default:
      return "Varlenta.Error";
  }
}

}  // namespace

void ExportedObjects::Answer(const Message& call) {
  // The call may run program code that drops the connection, so the bus is held until the answer
  // is sent.
  const std::shared_ptr<Bus> bus = bus_.shared_from_this();
  // Calls can be nested: if B's call is answered while A's still runs, caller_ becomes B and then
  // A again.
  const std::string outer =
      std::exchange(caller_, TextOrEmpty(sd_bus_message_get_sender(call.get())));
  Message answer;
  Failure failure;
  // A failure becomes an error message to the caller and doesn't leave this method.
  if (Guarded(failure, [&] { answer = AnswerTo(*call); }) != kDone) {
    sd_bus_message* error = nullptr;
    sd_bus_message_new_method_errorf(call.get(), &error, ErrorName(failure.code), "%s",
                                     ToUtf8(TextOf(failure)).c_str());
    answer.reset(error);
  }
  const std::string caller = std::exchange(caller_, outer);
  // The answer is empty if not even the error could be made. onAnswered is called all the same, so
  // that it matches onCall.
  if (answer) bus->Send(std::move(answer));
  if (onAnswered) onAnswered(caller);
}

Message ExportedObjects::AnswerTo(sd_bus_message& call) {
  const std::string path = TextOrEmpty(sd_bus_message_get_path(&call));
  const std::string interface = TextOrEmpty(sd_bus_message_get_interface(&call));
  const std::string member = TextOrEmpty(sd_bus_message_get_member(&call));
  sd_bus_message* made = nullptr;
  if (sd_bus_message_new_method_return(&call, &made) < 0) throw Failure{kFailed};
  Message answer(made);
  // Comes before the search for the component, because paths without one can be described too.
  if (interface == kIntrospectable && member == "Introspect") {
    sd_bus_message_append(answer.get(), "s", Describe(path).c_str());
    return answer;
  }
  const std::shared_ptr<Component> component = Find(path);
  if (!component) throw Failure{kReleased, kObjectIsGone};
  Failure why;
  const ComponentType* const type = component->type(why);
  if (!type) throw why;
  // Properties have an interface of their own. For methods the caller may leave the interface out,
  // which the bus allows; if it is given, it must be that of the entry.
  if (interface == kProperties) {
    UseProperty(call, *answer, *component, *type, member);
  } else if (interface.empty() || interface == entries_.at(path).interface) {
    CallMember(call, *answer, *component, *type);
  } else {
    throw Failure{kNoMember};
  }
  return answer;
}

namespace {

// Compares the names in the form they have on the bus, ignoring case. isMethod separates a
// property from a method of the same name.
size_t FindMember(const ComponentType& type, std::string_view name, bool isMethod) {
  for (size_t i = 0; i < type.members.size(); ++i)
    if (type.members[i].isMethod == isMethod &&
        EqualIgnoringCase(MemberOnBus(type.members[i].name), name))
      return i;
  throw Failure{kNoMember};
}

void Check(uint32_t code, const Failure& why) {
  if (code != kDone) throw why;
}

}  // namespace

void ExportedObjects::CallMember(sd_bus_message& call, sd_bus_message& answer, Component& component,
                                 const ComponentType& type) {
  const size_t member = FindMember(type, TextOrEmpty(sd_bus_message_get_member(&call)), true);
  // A copy, since the call may change the type while the result is still to be written.
  const std::string results = type.members[member].result;
  std::vector<Variant> arguments;
  while (sd_bus_message_at_end(&call, false) == 0) arguments.push_back(ReadValue(bus_, call));
  Failure why;
  Variant result;
  Check(component.Call(member, arguments, result, why), why);
  std::string_view rest = results;
  const std::string_view first = TakeType(rest);
  // A method without a result type gets an empty answer. With one type the result is written as it
  // is.
  if (first.empty()) return;
  if (rest.empty()) return AppendValue(bus_, answer, first, result);
  // TakeType has cut off the first type, so the list starts over. For "si", item 0 is written as
  // "s" and item 1 as "i". Items that the result lacks are written from an empty value, so that
  // the answer keeps its promised types.
  rest = results;
  for (size_t i = 0; !rest.empty(); ++i) {
    const bool isThere = result.array && i < result.array->Count();
    AppendValue(bus_, answer, TakeType(rest), isThere ? result.array->At(i) : Variant());
  }
}

void ExportedObjects::UseProperty(sd_bus_message& call, sd_bus_message& answer,
                                  Component& component, const ComponentType& type,
                                  std::string_view verb) {
  const char *interface = "", *name = "";
  // The interface stands before the property's name in the message, so it has to be read first.
  if (sd_bus_message_read(&call, "s", &interface) < 0) throw Failure{kWrongType};
  const auto append = [&](size_t member) {
    const std::string own = OnBus(type.members[member].result);  // the program may change its type
    Failure why;
    Variant value;
    Check(component.Get(member, value, why), why);
    // A property travels inside a variant that names its type. The value is then written as
    // exactly this type.
    if (sd_bus_message_open_container(&answer, 'v', own.c_str()) < 0) throw Failure{kWrongType};
    AppendValue(bus_, answer, own, value);
    sd_bus_message_close_container(&answer);
  };
  if (verb == "GetAll") {
    // A dictionary from names to variants. If reading one property fails, the exception drops the
    // half-written answer and the caller gets an error.
    sd_bus_message_open_container(&answer, 'a', "{sv}");
    for (size_t i = 0; i < type.members.size(); ++i) {
      if (type.members[i].isMethod || !type.members[i].canRead) continue;
      sd_bus_message_open_container(&answer, 'e', "sv");
      sd_bus_message_append(&answer, "s", MemberOnBus(type.members[i].name).c_str());
      append(i);
      sd_bus_message_close_container(&answer);
    }
    sd_bus_message_close_container(&answer);
    return;
  }
  if (sd_bus_message_read(&call, "s", &name) < 0) throw Failure{kWrongType};
  const size_t member = FindMember(type, name, false);
  if (verb == "Get") return append(member);
  // What is neither Get nor GetAll must be Set, and the property must be writable.
  if (verb != "Set" || !type.members[member].canWrite) throw Failure{kNoMember};
  Failure why;
  Check(component.Put(member, ReadValue(bus_, call), why), why);
}

void ExportedObjects::Emit(const std::string& path, const ComponentEvent& event,
                           std::span<const Variant> arguments) {
  const auto entry = entries_.find(path);
  // Without an entry there is no interface to send under, so the event is dropped.
  if (entry == entries_.end()) return;
  Message signal = bus_.NewSignal(path, entry->second.interface, event.name);
  // The declared parameters decide what the signal holds: missing arguments are written from empty
  // values, surplus ones are left out.
  for (size_t i = 0; i < event.parameters.size(); ++i)
    AppendValue(bus_, *signal, event.parameters[i].type,
                i < arguments.size() ? arguments[i] : Variant());
  bus_.Send(std::move(signal));
}

// Names
// ------------------------------------------------------------------------------------------------

std::string EncodeName(std::string_view name) {
  // Lower-case letters stay, and so do digits except at the start, where bus names don't allow
  // them. Other bytes become "_" and two hex digits: "My App1" gives "my_20app1", "2x" gives
  // "_32x". As "_" itself becomes "_5f", the result can be decoded, apart from the case of
  // letters.
  std::string encoded;
  for (char c : MapBytes(name, kLowerCase)) {
    const bool isLetter = c >= 'a' && c <= 'z', isDigit = c >= '0' && c <= '9';
    if (isLetter || (isDigit && !encoded.empty()))
      encoded += c;
    else
      encoded += "_" + MapBytes(BytesToHex({&c, 1}), kLowerCase);
  }
  return encoded;
}

std::string DecodeName(std::string_view name) {
  std::string decoded;
  for (size_t i = 0; i < name.size(); ++i) {
    // An underscore without two hex digits behind it is kept as it is.
    if (name[i] == '_' && i + 2 < name.size() && isxdigit(name[i + 1]) && isxdigit(name[i + 2])) {
      decoded += HexToBytes(name.substr(i + 1, 2));
      // Together with the loop's own step this passes all three characters.
      i += 2;
    } else {
      decoded += name[i];
    }
  }
  return decoded;
}

// "a.b.c" becomes "/a/b/c", so the path follows from the service name and needn't be stored.
static std::string PathOfService(std::string service) {
  std::replace(service.begin(), service.end(), '.', '/');
  return "/" + service;
}

bool TakeName(Bus& bus, const std::string& service) {
  // The daemon shall refuse at once, not put this connection in line for the name. A name that the
  // connection already has isn't answered with 1 either, so it counts as not taken.
  constexpr uint32_t kDoNotQueue = 4, kIsOwner = 1;
  Message call = bus.NewCall({kDaemon, "/org/freedesktop/DBus"}, kDaemon, "RequestName");
  if (sd_bus_message_append(call.get(), "su", service.c_str(), kDoNotQueue) < 0)
    throw Failure{kWrongType};
  const Message answer = bus.Call(std::move(call));
  // Stays 0 if the answer can't be read, which means failure.
  uint32_t owner = 0;
  sd_bus_message_read(answer.get(), "u", &owner);
  return owner == kIsOwner;
}

std::string OfferGlobally(Bus& bus, std::string_view name, std::shared_ptr<Component> component) {
  const std::string service = kGlobalPrefix + EncodeName(name);
  const std::string path = PathOfService(service);
  // Finds names that this process already offers on the bus. Names that differ only in case are
  // the same here, because EncodeName makes them equal.
  if (bus.offered().Find(path)) throw Failure{kNameTaken};
  bus.offered().Offer(path, kObjectInterface, std::move(component));  // before any program can ask
  if (TakeName(bus, service)) return service;
  // Another program has the name, so the entry made in advance is removed again.
  bus.offered().Withdraw(path);
  throw Failure{kNameTaken};
}

// Takes the service name that OfferGlobally returned, not the name that the program chose.
void WithdrawGlobal(Bus& bus, const std::string& service) {
  bus.offered().Withdraw(PathOfService(service));
  bus.Tell("ReleaseName", service);
}

void EmitGlobal(Bus& bus, const std::string& service, const ComponentEvent& event,
                std::span<const Variant> arguments) {
  bus.offered().Emit(PathOfService(service), event, arguments);
}

std::vector<std::string> GlobalNames(Bus& bus) {
  const Message answer =
      bus.Call(bus.NewCall({kDaemon, "/org/freedesktop/DBus"}, kDaemon, "ListNames"));
  const Variant all = ReadValue(bus, *answer);
  std::vector<std::string> names;
  // If the answer holds no list, the result is empty.
  for (size_t i = 0; all.array && i < all.array->Count(); ++i) {
    const std::string name = BytesOf(all.array->At(i));
    // The bus lists all its names; the prefix marks global objects. The rest is decoded, so
    // upper-case letters come back as lower-case ones.
    if (name.starts_with(kGlobalPrefix))
      names.push_back(
          DecodeName(std::string_view(name).substr(std::string_view(kGlobalPrefix).size())));
  }
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace vlt::ocx
