// What the name of a component can stand for.
#include <algorithm>

#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/whole_file.h"
#include "vltocx64/bus_object.h"
#include "vltocx64/buses.h"
#include "vltocx64/offered.h"
#include "vltocx64/picture.h"
#include "vltocx64/small_objects.h"

namespace vlt::ocx {
namespace {

struct Creation {
  Library& library;
  const ObjectName& name;
  ComponentHost& host;
  Box place;

  const std::string& Part(size_t i) const { return name.parts[i]; }
  void NeedParts(size_t low, size_t high) const {
    if (name.parts.size() < low || name.parts.size() > high) throw Failure{kNoParameter};
  }
};
using Made = std::shared_ptr<Component>;

// A service has a dot in its name, or begins with a colon. Without either it is a widget.
bool IsService(std::string_view name) {
  return name.find('.') != name.npos || name.starts_with(':');
}

Made NewWidget(Creation& creation, const std::string& name) {
  Failure why;
  Made widget = creation.host.NewWidget(name, creation.place, why);
  if (!widget) throw why;
  return widget;
}

// Most services are the user's. One that he doesn't have may be the system's.
template <typename Action>
auto OnAnyBus(Creation& creation, Action action) {
  Failure first;
  try {
    return action(creation.library.buses().User(creation.host));
  } catch (const Failure& failure) {
    if (failure.code == kCallCancelled) throw;
    first = failure;
  }
  try {
    return action(creation.library.buses().System(creation.host));
  } catch (const Failure&) {
    throw first;
  }
}

Made Open(Creation& creation, const std::string& name) {
  if (!IsService(name)) return NewWidget(creation, name);
  return OnAnyBus(creation, [&](Bus& bus) -> Made { return OpenService(bus, name); });
}

Made OpenPlain(Creation& creation) {
  creation.NeedParts(1, 1);
  return Open(creation, creation.Part(0));
}

Made OpenSecond(Creation& creation) {
  creation.NeedParts(2, 2);
  return Open(creation, creation.Part(1));
}

Made OpenRunning(Creation& creation) {
  creation.NeedParts(2, 2);
  return OnAnyBus(creation, [&](Bus& bus) -> Made {
    if (!IsRunning(bus, creation.Part(1))) throw Failure{kNotRunning};
    return OpenService(bus, creation.Part(1));
  });
}

// Writes down how the bus starts the service: from now on it does so by itself.
Made Register(Creation& creation) {
  creation.NeedParts(3, 3);
  const std::string &program = creation.Part(1), &service = creation.Part(2);
  RegisterService(service, program);
  Bus& bus = creation.library.buses().User(creation.host);
  bus.Call(bus.NewCall({kDaemon, "/org/freedesktop/DBus"}, kDaemon, "ReloadConfig"));
  return OpenService(bus, service);
}

Made OpenRemote(Creation& creation) {
  creation.NeedParts(3, 3);
  const std::string& machine = creation.Part(1);
  if (machine.empty()) return Open(creation, creation.Part(2));
  return OpenService(creation.library.buses().Remote(creation.host, machine), creation.Part(2));
}

Made OpenGlobal(Creation& creation) {
  creation.NeedParts(2, 2);
  return FindGlobal(creation.library.buses().User(creation.host), creation.Part(1));
}

Made OpenPicture(Creation& creation) {
  creation.NeedParts(2, 3);
  if (creation.name.parts.size() == 3) {
    const std::string& type = creation.Part(2);
    const bool isKnown = EqualIgnoringCase(type, "bmp") || EqualIgnoringCase(type, "ico") ||
                         EqualIgnoringCase(type, "cur");
    if (!isKnown) throw Failure{kWrongType};
  }
  const std::string& source = creation.Part(1);
  if (source == "*") return std::make_shared<PictureObject>(Picture());
  Failure why;
  const Picture picture =
      creation.host.FindPicture(source.starts_with('*') ? source.substr(1) : source, why);
  if (why.code) throw why;
  return std::make_shared<PictureObject>(picture);
}

Made OpenFile(Creation& creation) {
  creation.NeedParts(2, 32);
  return NewWidget(creation, "[file]" + creation.Part(1));
}

Made OpenDesign(Creation& creation) {
  creation.NeedParts(2, 32);
  return nullptr;
}

Made Choose(Creation& creation) {
  const std::string name = creation.host.Choose(creation.host.WidgetNames());
  if (name.empty()) throw Failure{kAborted};
  return NewWidget(creation, name);
}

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

static void MakeIfMissing(const std::string& folder) {
  try {
    MakeFolder(folder);
  } catch (const OsError& error) {
    if (error.number != kOsExists) throw;
  }
}

// The file is read by the bus: a line end in it would be another setting.
void RegisterService(const std::string& service, const std::string& program) {
  const auto isSafe = [](const std::string& text) {
    return !text.empty() && std::none_of(text.begin(), text.end(), [](char c) {
      return static_cast<uint8_t>(c) < ' ' || c == '\x7F';
    });
  };
  if (!isSafe(service) || service.find('/') != service.npos) throw Failure{kNoClass};
  const std::string path = NativePath(program);
  if (!path.starts_with('/') || !isSafe(path))
    throw Failure{kNoParameter, "The program of a service is named by its whole path"};
  std::string quoted = "\"";
  for (char c : path) {
    if (c == '"' || c == '\\' || c == '$' || c == '`') quoted += '\\';
    quoted += c;
  }
  const std::string home = EnvironmentValue("HOME").value_or("");
  const std::string data = EnvironmentValue("XDG_DATA_HOME").value_or(home + "/.local/share");
  try {
    const std::string folder = data + "/dbus-1/services";
    for (size_t end = folder.find('/', 1); end != folder.npos; end = folder.find('/', end + 1))
      MakeIfMissing(folder.substr(0, end));
    MakeIfMissing(folder);
    WriteWholeFile(folder + "/" + service + ".service",
                   "[D-BUS Service]\nName=" + service + "\nExec=" + quoted + "\"\n");
  } catch (const std::exception&) {
    throw Failure{kNotRunning, "The service cannot be registered below " + data};
  }
}

std::shared_ptr<Object> MakeComponentObject(Library& library, const ObjectName& name,
                                            ComponentHost& host, Box place) {
  Creation creation{library, name, host, place};
  auto* make = OpenPlain;
  for (const auto& way : kWays)
    if (EqualIgnoringCase(way.prefix, name.parts[0])) make = way.make;
  const bool isPicture = make == OpenPicture;
  Made component = make(creation);
  auto object = std::make_shared<ComponentObject>(
      library, isPicture ? "PICTURE" : name.parts.back(), std::move(component));
  object->finalizer = name.Option("finalize");
  return object;
}

}  // namespace vlt::ocx
