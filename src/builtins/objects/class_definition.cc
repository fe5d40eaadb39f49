/*
 * Looks up members in a class and its parents, nearest declaration first: the class itself, then
 * its parents depth first. Properties are flattened once into a slot list with a map from key to
 * position, while methods and ancestors are searched recursively on each call. The slot cache is
 * never rebuilt, so a class needs its final properties and parents before the first call of Slots
 * or FindSlot.
 */
#include "builtins/objects/class_definition.h"

#include "base/text.h"
#include "builtins/objects/objects.h"

namespace vlt {

ClassDef::ClassDef() = default;
ClassDef::~ClassDef() = default;

std::string MemberKey(Kind kind, std::string_view name) {
  std::string key(1, static_cast<char>(kind));
  for (char c : name) key += c >= 'a' && c <= 'z' ? c - 32 : c;
  return key;
}

// A key that is already in the map makes emplace fail, so a nearer property keeps its slot and an
// inherited one of the same kind and name gets none.
static void AddSlots(const ClassDef& from, std::vector<const PropertyDef*>& slots,
                     std::unordered_map<std::string, int>& names) {
  // The property declared last comes first, as in the list that programs see.
  for (auto property = from.properties.rbegin(); property != from.properties.rend(); ++property)
    if (names.emplace(MemberKey((*property)->kind, (*property)->name), slots.size()).second)
      slots.push_back(property->get());
  for (const ClassDef* parent : from.parents) AddSlots(*parent, slots, names);
}

const std::vector<const PropertyDef*>& ClassDef::Slots() const {
  if (!hasSlots_) {
    AddSlots(*this, slots_, slotsByName_);
    hasSlots_ = true;
  }
  return slots_;
}

int ClassDef::FindSlot(Kind kind, std::string_view name) const {
  // Slots() has to run before the search, because it also fills slotsByName_.
  if (Slots().empty()) return -1;
  auto at = slotsByName_.find(MemberKey(kind, name));
  return at == slotsByName_.end() ? -1 : at->second;
}

const MethodDef* ClassDef::FindMethod(Kind kind, std::string_view wanted,
                                      const CallPattern& pattern, bool& nameExists) const {
  // Searching backwards lets a later "*" method win over an exact match declared before it.
  for (auto at = methods.rbegin(); at != methods.rend(); ++at) {
    const MethodDef& method = **at;
    if (method.kind != kind || !EqualIgnoringCase(method.name, wanted)) continue;
    // Stays set if no signature fits, which tells wrong arguments from an unknown name.
    nameExists = true;
    if (method.signature == kAnyArguments ||
        (method.signature == pattern.signature && method.arrays == pattern.arrays))
      return &method;
  }
  for (const ClassDef* parent : parents)
    if (const MethodDef* found = parent->FindMethod(kind, wanted, pattern, nameExists))
      return found;
  return nullptr;
}

const ClassDef* ClassDef::FindAncestor(std::string_view ancestor) const {
  if (EqualIgnoringCase(name, ancestor)) return this;
  for (const ClassDef* parent : parents)
    if (const ClassDef* found = parent->FindAncestor(ancestor)) return found;
  return nullptr;
}

}  // namespace vlt
