#include "builtins/objects/member_list.h"

#include <algorithm>
#include <set>

namespace vlt {
namespace {

std::string ParameterKinds(const MethodDef& method) {
  if (method.signature == kAnyArguments) return "*";
  std::vector<std::string> kinds;
  for (uint64_t s = method.signature, a = method.arrays; s > 1; s >>= 1, a >>= 1)
    kinds.push_back(std::string(s & 1 ? "N" : "S") + (a & 1 ? "{ALL}" : ""));
  std::string text;
  for (auto kind = kinds.rbegin(); kind != kinds.rend(); ++kind)
    text += (text.empty() ? "" : ",") + *kind;
  return text;
}

class MemberList {
 public:
  MemberList(bool isOwn, bool withTypes) : isOwn_(isOwn), withTypes_(withTypes) {}

  // The most derived one of each name wins.
  void Add(const ClassDef& type) {
    for (auto at = type.properties.rbegin(); at != type.properties.rend(); ++at)
      if (!(*at)->isPrivate && known_.insert(MemberKey((*at)->kind, (*at)->name)).second)
        items_.push_back(Shown((*at)->kind, (*at)->name));
    for (auto at = type.methods.rbegin(); at != type.methods.rend(); ++at) {
      const MethodDef& method = **at;
      if (method.isPrivate && !isOwn_) continue;
      std::string arguments = "(" + (withTypes_ ? ParameterKinds(method) : "") + ")";
      if (known_.insert(MemberKey(method.kind, method.name) + arguments).second)
        items_.push_back(Shown(method.kind, method.name) + arguments);
    }
    for (const ClassDef* parent : type.parents) Add(*parent);
  }

  // Commas between parameters count as "~" in the order.
  std::string Text() {
    for (std::string& item : items_) std::replace(item.begin(), item.end(), ',', '~');
    std::sort(items_.begin(), items_.end());
    std::string text;
    for (std::string& item : items_) {
      std::replace(item.begin(), item.end(), '~', ',');
      text += item + ",";
    }
    return text;
  }

 private:
  static std::string Shown(Kind kind, const std::string& name) {
    return kind == Kind::Text ? name + "$" : name;
  }

  const bool isOwn_, withTypes_;
  std::set<std::string> known_;
  std::vector<std::string> items_;
};

std::string List(const Objects& objects, const Object& object, bool withTypes) {
  MemberList list(objects.CurrentIndex() == object.index, withTypes);
  list.Add(*object.type);
  return list.Text();
}

}  // namespace

std::string ListMemberNames(const Objects& objects, const Object& object) {
  return List(objects, object, false);
}

std::string ListMemberTypes(const Objects& objects, const Object& object) {
  return List(objects, object, true);
}

}  // namespace vlt
