#include "vltxml/tree.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace vlt::xml {

Index Tree::Append() {
  if (size_ == UINT32_MAX) throw std::bad_alloc();
  if (size_ % kBlock == 0)
    blocks_.push_back(
        static_cast<Element*>(memory_->free.allocate(kBlock * sizeof(Element), alignof(Element))));
  new (&(*this)[size_]) Element;
  return size_++;
}

Index Tree::Add(Index parent, Index name) {
  const Index index = Append();
  Element& element = (*this)[index];
  element.name = name;
  element.parent = parent;
  if (!parent) return index;
  Element& above = (*this)[parent];
  if (above.firstChild) {
    Element& first = (*this)[above.firstChild];
    element.previous = first.previous;
    (*this)[first.previous].next = index;
    first.previous = index;
  } else {
    above.firstChild = element.previous = index;
  }
  return index;
}

Index Tree::LastChild(Index parent) const {
  const Index first = (*this)[parent].firstChild;
  return first ? (*this)[first].previous : 0;
}

Index Tree::PreviousSibling(Index i) const {
  const Element& element = (*this)[i];
  return (*this)[element.parent].firstChild == i ? 0 : element.previous;
}

Index Tree::Name(std::string_view name) {
  if (Index known = FindName(name)) return known;
  const Index index = static_cast<Index>(names_.size());
  names_.push_back(Keep(name));
  indexes_.emplace(names_.back(), index);
  return index;
}

Index Tree::FindName(std::string_view name) const {
  const auto at = indexes_.find(name);
  return at == indexes_.end() ? 0 : at->second;
}

std::string_view Tree::Keep(std::string_view text) {
  if (text.empty()) return {};
  if (text.size() > UINT32_MAX) throw std::bad_alloc();
  char* copy = static_cast<char*>(memory_->free.allocate(text.size(), 1));
  std::memcpy(copy, text.data(), text.size());
  return {copy, text.size()};
}

const Attribute* Tree::Keep(const std::vector<Attribute>& attributes) {
  if (attributes.empty()) return nullptr;
  auto* copy = static_cast<Attribute*>(
      memory_->free.allocate((attributes.size() + 1) * sizeof(Attribute), alignof(Attribute)));
  std::uninitialized_copy(attributes.begin(), attributes.end(), copy);
  new (copy + attributes.size()) Attribute;
  return copy;
}

}  // namespace vlt::xml
