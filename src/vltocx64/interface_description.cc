#include "vltocx64/interface_description.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <set>

#include "base/encoding.h"
#include "base/text.h"
#include "vltocx64/bus_values.h"
#include "vltocx64/xml_walk.h"

namespace vlt::ocx {
namespace {

constexpr size_t kMostMembers = 10'000;
constexpr std::string_view kForAll = "org.freedesktop.DBus.";

class Parser : private XmlWalk {
 public:
  explicit Parser(const std::string& service) : service_(service) {}

  InterfaceDescription Parse(std::string_view xml) {
    Walk(xml);
    Sort(members_, result_.type.members, result_.memberInterfaces);
    Sort(events_, result_.type.events, result_.eventInterfaces);
    AddFullNames();
    return std::move(result_);
  }

 private:
  static std::string Attribute(const char** attributes, const char* name) {
    for (; *attributes; attributes += 2)
      if (!std::strcmp(attributes[0], name)) return FromUtf8(attributes[1]);
    return {};
  }

  // node > interface > method, signal or property > arg; a node in a node is another object.
  void Start(std::string_view element, const char** attributes) override {
    const std::string name = Attribute(attributes, "name");
    const std::string type = Attribute(attributes, "type");
    if (depth_ == 2 && element == "node") {
      if (!name.empty() && result_.children.size() < kMostMembers) result_.children.push_back(name);
    } else if (depth_ == 2 && element == "interface") {
      interface_ = name;
    } else if (depth_ == 3 && !interface_.empty()) {
      StartMember(element, name, type, Attribute(attributes, "access"));
    } else if (depth_ == 4 && element == "arg" && IsValidType(type)) {
      const bool isOut = Attribute(attributes, "direction") == "out";
      if (in_ == kMethod && isOut) {
        members_.back().first.result += type;
      } else if (in_ == kMethod) {
        members_.back().first.parameters.push_back({name, type});
      } else if (in_ == kSignal) {
        events_.back().first.parameters.push_back({name, type});
      }
    }
  }

  void StartMember(std::string_view element, const std::string& name, const std::string& type,
                   const std::string& access) {
    in_ = kNothing;
    if (name.empty() || members_.size() + events_.size() >= kMostMembers) return;
    if (element == "signal") {
      in_ = kSignal;
      events_.push_back({{name, {}}, interface_});
      return;
    }
    ComponentMember member{IsOurs(interface_) ? MemberFromBus(name) : name, element == "method"};
    if (element == "property" && IsValidType(type)) {
      member.canRead = access != "write";
      member.canWrite = access != "read";
      member.result = type;
    } else if (!member.isMethod) {
      return;
    }
    if (member.isMethod) in_ = kMethod;
    result_.hasOwnMembers |= !interface_.starts_with(kForAll);
    members_.push_back({std::move(member), interface_});
  }

  // If two members have the same name, the first one counts: those of the service's own interface
  // come first, and those that every object has come last.
  template <typename T>
  void Sort(std::vector<std::pair<T, std::string>>& found, std::vector<T>& sorted,
            std::vector<std::string>& interfaces) const {
    std::ranges::stable_sort(found, {}, [&](const auto& one) {
      return one.second == service_ ? 0 : one.second.starts_with(kForAll) ? 2 : 1;
    });
    for (auto& [one, interface] : found) {
      sorted.push_back(std::move(one));
      interfaces.push_back(std::move(interface));
    }
  }

  void AddFullNames() {
    std::vector<ComponentMember>& members = result_.type.members;
    std::vector<std::string>& interfaces = result_.memberInterfaces;
    std::map<std::string, std::set<std::string>> owners;
    const auto key = [&](size_t i) { return MapBytes(members[i].name, kUpperCase); };
    for (size_t i = 0; i < interfaces.size(); ++i) owners[key(i)].insert(interfaces[i]);
    for (size_t i = 0, count = interfaces.size(); i < count; ++i) {
      if (owners[key(i)].size() == 1 || IsOurs(interfaces[i])) continue;
      ComponentMember member = members[i];
      member.name = interfaces[i] + "." + member.name;
      members.push_back(std::move(member));
      interfaces.push_back(std::string(interfaces[i]));
    }
  }

  const std::string& service_;
  enum { kNothing, kMethod, kSignal } in_ = kNothing;
  std::string interface_;
  std::vector<std::pair<ComponentMember, std::string>> members_;
  std::vector<std::pair<ComponentEvent, std::string>> events_;
  InterfaceDescription result_;
};

void WriteArguments(std::string& xml, const std::vector<ComponentValue>& values,
                    const char* direction) {
  for (const ComponentValue& value : values)
    xml += "<arg name=\"" + EscapeXml(value.name) + "\" type=\"" + OnBus(value.type) + "\"" +
           direction + "/>";
}

}  // namespace

std::string OnBus(std::string type) {
  std::replace(type.begin(), type.end(), 'D', 'd');
  return type;
}

std::string EscapeXml(std::string_view text) {
  std::string escaped;
  for (char c : text) {
    if (c == '&')
      escaped += "&amp;";
    else if (c == '<')
      escaped += "&lt;";
    else if (c == '"')
      escaped += "&quot;";
    else if (c == '\r')  // a parser would drop it
      escaped += "&#13;";
    else
      escaped += c;
  }
  return escaped;
}

InterfaceDescription ReadDescription(const std::string& service, std::string_view xml) {
  return Parser(service).Parse(xml);
}

// The first element only contains the object's own name, so it doesn't count.
std::shared_ptr<const InterfaceDescription> SharedDescriptions::Read(const std::string& service,
                                                                     std::string_view xml) {
  const size_t node = std::min(xml.find("<node"), xml.size());
  const size_t begin = std::min(xml.find('>', node), xml.size());
  std::string key = service + "\n";
  key += xml.substr(begin);
  if (const auto known = known_.find(key); known != known_.end())
    if (std::shared_ptr<const InterfaceDescription> shared = known->second.lock()) return shared;
  std::erase_if(known_, [](const auto& entry) { return entry.second.expired(); });
  const auto fresh = std::make_shared<InterfaceDescription>(ReadDescription(service, xml));
  fresh->type.name = fresh->memberInterfaces.empty() ? service : fresh->memberInterfaces[0];
  known_[std::move(key)] = fresh;
  return fresh;
}

bool IsOurs(std::string_view interface) {
  return interface.starts_with("Varlenta.");
}

namespace {

// True if the text begins with something that MemberFromBus would decode.
bool IsEncoded(std::string_view text) {
  return EqualIgnoringCase(text.substr(0, 3), "_2e") || EqualIgnoringCase(text.substr(0, 3), "_5f");
}

}  // namespace

std::string MemberOnBus(std::string_view name) {
  std::string encoded;
  for (size_t i = 0; i < name.size(); ++i) {
    if (name[i] == '.')
      encoded += "_2e";
    else if (IsEncoded(name.substr(i)))
      encoded += "_5f";
    else
      encoded += name[i];
  }
  return encoded;
}

std::string MemberFromBus(std::string_view name) {
  std::string decoded;
  for (size_t i = 0; i < name.size(); ++i) {
    const bool isEncoded = IsEncoded(name.substr(i));
    decoded += !isEncoded ? name[i] : name[i + 1] == '2' ? '.' : '_';
    if (isEncoded) i += 2;
  }
  return decoded;
}

std::string WriteDescription(const ComponentType& type, const std::string& interface,
                             const std::vector<std::string>& children) {
  // Changes of a property aren't announced, so other programs must not cache its value.
  constexpr const char* kChangesSilently =
      "<annotation name=\"org.freedesktop.DBus.Property.EmitsChangedSignal\" value=\"false\"/>";
  std::string xml = "<node><interface name=\"" + interface + "\">";
  for (const ComponentMember& member : type.members) {
    if (!member.isMethod) {
      const char* access = member.canWrite ? member.canRead ? "readwrite" : "write" : "read";
      xml += "<property name=\"" + MemberOnBus(member.name) + "\" type=\"" + OnBus(member.result) +
             "\" access=\"" + access + "\">" + kChangesSilently + "</property>";
      continue;
    }
    xml += "<method name=\"" + MemberOnBus(member.name) + "\">";
    WriteArguments(xml, member.parameters, " direction=\"in\"");
    if (!member.result.empty())
      xml += "<arg type=\"" + OnBus(member.result) + "\" direction=\"out\"/>";
    xml += "</method>";
  }
  for (const ComponentEvent& event : type.events) {
    xml += "<signal name=\"" + EscapeXml(event.name) + "\">";
    WriteArguments(xml, event.parameters, "");
    xml += "</signal>";
  }
  xml += "</interface>";
  for (const std::string& child : children) xml += "<node name=\"" + EscapeXml(child) + "\"/>";
  return xml + "</node>";
}

}  // namespace vlt::ocx
