// Creates components from the names that programs give.
#include "platform/whole_file.h"
#include "vltocx64/bus_object.h"
#include "vltocx64/buses.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/picture.h"
#include "vltocx64/registration.h"
#include "vltocx64/small_objects.h"
#include "vltocx64/state_file.h"

namespace vlt::ocx {
namespace {

// What a way of creation needs to know. It holds references, so it must not outlive the call of
// MakeComponentObject. Part 0 is the prefix, or the name itself if there is no prefix.
struct Creation {
  Library& library;
  const ObjectName& name;
  ComponentHost& host;
  Box place;

  // The index isn't checked. The ways that use it call NeedParts first.
  const std::string& Part(size_t i) const { return name.parts[i]; }
  // Both limits are included and count the prefix: "[running" with one service has 2 parts.
  void NeedParts(size_t low, size_t high) const {
    if (name.parts.size() < low || name.parts.size() > high) throw Failure{kNoParameter};
  }
};
using Made = std::shared_ptr<Component>;

// The name of a service has a dot or begins with a colon. Any other name means a widget.
bool IsService(std::string_view name) {
  return name.find('.') != name.npos || name.starts_with(':');
}

// Turns the host's null into an exception with its reason, so callers get a widget or don't
// return.
Made NewWidget(Creation& creation, const std::string& name) {
  Failure why;
  Made widget = creation.host.NewWidget(name, creation.place, why);
  if (!widget) throw why;
  return widget;
}

// Most services are on the user's bus. If one isn't, it may be on the system's.
template <typename Action>
Made OnAnyBus(Creation& creation, const std::string& machine, Action action) {
  // The action may run twice, once for each bus, so a first try that fails must not hinder the
  // second. The bus is opened inside the try block, so a missing user's bus leads on to the
  // system's too.
  Buses& buses = creation.library.buses();
  Failure first;
  try {
    return action(buses.Open(creation.host, true, machine));
  } catch (const Failure& failure) {
    // A cancelled call ends the search; the other bus isn't asked.
    if (failure.code == kCallCancelled) throw;
    first = failure;
  }
  try {
    return action(buses.Open(creation.host, false, machine));
  } catch (const Failure&) {
    // If both fail, the first reason is reported, as it comes from the bus where the service was
    // expected.
    throw first;
  }
}

Made Open(Creation& creation, const std::string& name) {
  // A lone "*" as first part goes to Choose and doesn't get here. Any other name with a star in
  // front is refused.
  if (name.starts_with('*')) throw Failure{kNoClass};
  if (!IsService(name)) return NewWidget(creation, name);
  return OnAnyBus(creation, "", [&](Bus& bus) { return OpenService(bus, name); });
}

Made OpenPlain(Creation& creation) {
  creation.NeedParts(1, 1);
  return Open(creation, creation.Part(0));
}

// Serves two prefixes. Unlike OpenRunning it doesn't ask whether the service runs, and it takes
// widgets too.
Made OpenSecond(Creation& creation) {
  creation.NeedParts(2, 2);
  return Open(creation, creation.Part(1));
}

Made OpenRunning(Creation& creation) {
  creation.NeedParts(2, 2);
  return OnAnyBus(creation, "", [&](Bus& bus) {
    // The test is part of the action, so a service that doesn't run on the user's bus is still
    // looked for on the system's.
    if (!IsRunning(bus, creation.Part(1))) throw Failure{kNotRunning};
    return OpenService(bus, creation.Part(1));
  });
}

// Registers how the bus starts the service: from now on it does so by itself.
Made Register(Creation& creation) {
  // The program comes before the service in the name.
  creation.NeedParts(3, 3);
  const std::string &program = creation.Part(1), &service = creation.Part(2);
  RegisterService(ServiceFolder(true), service, program);
  Bus& bus = creation.library.buses().User(creation.host);
  // The daemon has to read the new registration before OpenService can rely on it.
  bus.Call(bus.NewCall({kDaemon, "/org/freedesktop/DBus"}, kDaemon, "ReloadConfig"));
  return OpenService(bus, service);
}

Made OpenRemote(Creation& creation) {
  creation.NeedParts(3, 3);
  const std::string& machine = creation.Part(1);
  // An empty machine means this one, where the name may also be a widget. On another machine only
  // services can be opened.
  if (machine.empty()) return Open(creation, creation.Part(2));
  return OnAnyBus(creation, machine, [&](Bus& bus) { return OpenService(bus, creation.Part(2)); });
}

Made OpenGlobal(Creation& creation) {
  creation.NeedParts(2, 2);
  // OfferGlobally is used with the user's bus, so no other is searched.
  return FindGlobal(creation.library.buses().User(creation.host), creation.Part(1));
}

Made OpenPicture(Creation& creation) {
  creation.NeedParts(2, 3);
  // The third part is only checked against the known types; the picture is found by its source
  // alone.
  if (creation.name.parts.size() == 3) {
    const std::string& type = creation.Part(2);
    const bool isKnown = EqualIgnoringCase(type, "bmp") || EqualIgnoringCase(type, "ico") ||
                         EqualIgnoringCase(type, "cur");
    if (!isKnown) throw Failure{kWrongType};
  }
  const std::string& source = creation.Part(1);
  // "*" alone makes an empty picture. In "*name" the star is removed and the host looks for
  // "name".
  if (source == "*") return std::make_shared<PictureObject>(Picture());
  Failure why;
  const Picture picture =
      creation.host.FindPicture(source.starts_with('*') ? source.substr(1) : source, why);
  // The returned picture doesn't show a failure, so the code in why decides.
  if (why.code) throw why;
  return std::make_shared<PictureObject>(picture);
}

Made OpenFile(Creation& creation) {
  creation.NeedParts(2, 32);
  // The host gets prefix and path as one widget name.
  return NewWidget(creation, "[file]" + creation.host.FilePath(creation.Part(1), false));
}

// The counterpart of ComponentObject::Save: makes a widget of the saved type, then sets the saved
// properties.
Made OpenDesign(Creation& creation) {
  creation.NeedParts(2, 32);
  const std::string path = creation.host.FilePath(StateFileName(creation.Part(1)), false);
  if (path.empty()) throw Failure{kNoParameter, "There is no saved widget of this name"};
  const WidgetState state = ReadState(ReadWholeFile(path));
  Made widget = NewWidget(creation, state.type);
  Failure why;
  const ComponentType* const type = widget->type(why);
  if (!type) throw why;
  // Names must match exactly. A property that the type doesn't have is skipped, and the code that
  // Put returns isn't tested, so one refused value doesn't stop the rest.
  for (const auto& [name, value] : state.properties)
    for (size_t i = 0; i < type->members.size(); ++i)
      if (!type->members[i].isMethod && type->members[i].name == name) widget->Put(i, value, why);
  return widget;
}

Made Choose(Creation& creation) {
  const std::vector<std::string> names = creation.host.WidgetNames();
  // An empty list is reported as a missing window, an empty choice as an abort.
  if (names.empty()) throw Failure{kNoClass, "The list of widgets needs a window"};
  const std::string name = creation.host.Choose(names);
  if (name.empty()) throw Failure{kAborted};
  return NewWidget(creation, name);
}

// The prefix is compared with the whole first part, not with its beginning, so "[running" and
// "[running or new" don't get in each other's way.
constexpr struct {
  std::string_view prefix;
  Made (*make)(Creation& creation);
} kWays[] = {
    {"[design", OpenDesign},   {"[getobject", OpenSecond},
    {"[picture", OpenPicture}, {"[file", OpenFile},
    {"[dcom", OpenRemote},     {"[register", Register},
    {"[running", OpenRunning}, {"[running or new", OpenSecond},
    {"[global", OpenGlobal},   {"*", Choose},
};

}  // namespace

std::shared_ptr<Object> MakeComponentObject(Library& library, const ObjectName& name,
                                            ComponentHost& host, Box place) {
  Creation creation{library, name, host, place};
  // Stays if no prefix fits: the first part is then the component's name. The name must have at
  // least one part.
  auto* make = OpenPlain;
  for (const auto& way : kWays)
    if (EqualIgnoringCase(way.prefix, name.parts[0])) make = way.make;
  const bool isPicture = make == OpenPicture;
  Made component = make(creation);
  // The object is named after the last part: "[running" with "org.example.App" gives
  // "org.example.App". Pictures share one fixed name, as their last part may be a type.
  auto object = std::make_shared<ComponentObject>(
      library, isPicture ? "PICTURE" : name.parts.back(), std::move(component));
  // ComponentObject::Leave calls the method of this name.
  object->finalizer = name.Option("finalize");
  return object;
}

}  // namespace vlt::ocx
