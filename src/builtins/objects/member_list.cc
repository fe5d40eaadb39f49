#include "builtins/objects/member_list.h"

#include <algorithm>
#include <set>

#include "base/text.h"

namespace vlt {
namespace {

enum class ArgumentsShown { kNone, kLetters, kWords };

std::string ParameterKinds(const MethodDef& method, ArgumentsShown shown) {
  const char* const number = shown == ArgumentsShown::kWords ? "number" : "N";
  const char* const text = shown == ArgumentsShown::kWords ? "string" : "S";
  if (method.signature == kAnyArguments) return "*";
  std::vector<std::string> kinds;
  for (uint64_t s = method.signature, a = method.arrays; s > 1; s >>= 1, a >>= 1)
    kinds.push_back(std::string(s & 1 ? number : text) + (a & 1 ? "{ALL}" : ""));
  std::string list;
  for (auto kind = kinds.rbegin(); kind != kinds.rend(); ++kind)
    list += (list.empty() ? "" : ",") + *kind;
  return list;
}

class MemberList {
 public:
  // `name`: lists only members with this name; empty: all.
  MemberList(bool isOwn, ArgumentsShown arguments, std::string_view name = {})
      : isOwn_(isOwn), arguments_(arguments), name_(name) {}

  // Adds the members of a class and its parents. For each name, the most derived one counts.
  void Add(const ClassDef& type) {
    for (auto at = type.properties.rbegin(); at != type.properties.rend(); ++at)
      if (!(*at)->isPrivate && IsWanted((*at)->name) &&
          known_.insert(MemberKey((*at)->kind, (*at)->name)).second)
        items_.push_back(Shown((*at)->kind, (*at)->name));
    for (auto at = type.methods.rbegin(); at != type.methods.rend(); ++at) {
      const MethodDef& method = **at;
      if ((method.isPrivate && !isOwn_) || !IsWanted(method.name)) continue;
      std::string arguments = "(";
      if (arguments_ != ArgumentsShown::kNone) arguments += ParameterKinds(method, arguments_);
      arguments += ")";
      if (known_.insert(MemberKey(method.kind, method.name) + arguments).second)
        items_.push_back(Shown(method.kind, method.name) + arguments);
    }
    for (const ClassDef* parent : type.parents) Add(*parent);
  }

  // Returns the sorted items. A comma between parameters is sorted as "~".
  std::vector<std::string> Items() {
    for (std::string& item : items_) std::replace(item.begin(), item.end(), ',', '~');
    std::sort(items_.begin(), items_.end());
    for (std::string& item : items_) std::replace(item.begin(), item.end(), '~', ',');
    return std::move(items_);
  }

 private:
  bool IsWanted(const std::string& name) const {
    return name_.empty() || EqualIgnoringCase(name, name_);
  }
  static std::string Shown(Kind kind, const std::string& name) {
    return kind == Kind::Text ? name + "$" : name;
  }

  const bool isOwn_;
  const ArgumentsShown arguments_;
  const std::string_view name_;
  std::set<std::string> known_;
  std::vector<std::string> items_;
};

std::vector<std::string> List(const Objects& objects, const Object& object,
                              ArgumentsShown arguments, std::string_view name = {}) {
  MemberList list(objects.CurrentIndex() == object.index, arguments, name);
  list.Add(*object.type);
  return list.Items();
}

std::string WithCommas(const std::vector<std::string>& items) {
  std::string text;
  for (const std::string& item : items) text += item + ",";
  return text;
}

}  // namespace

std::string ListMemberNames(const Objects& objects, const Object& object) {
  return WithCommas(List(objects, object, ArgumentsShown::kNone));
}

std::string ListMemberTypes(const Objects& objects, const Object& object) {
  return WithCommas(List(objects, object, ArgumentsShown::kLetters));
}

std::string AdviceOnMembers(const Objects& objects, const Object& object, std::string_view name) {
  constexpr size_t kLongest = 300;
  std::vector<std::string> items = List(objects, object, ArgumentsShown::kWords, name);
  if (items.empty()) items = List(objects, object, ArgumentsShown::kWords);
  if (items.empty()) return object.type->name + " has no members that can be used here";
  std::string advice = object.type->name + " has ";
  for (const std::string& item : items) {
    if (&item != &items.front()) advice += ", ";
    if (advice.size() + item.size() > kLongest) return advice + "...";
    advice += item;
  }
  return advice;
}

}  // namespace vlt
