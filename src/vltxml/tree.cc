/*
 * Stores the elements, names and texts of a document and links the elements to each other. Add
 * creates an element and Hang makes it the last child of another; Name and Keep copy strings, so
 * callers may reuse their buffers. Index 0 stands for "none" in links and lookups.
 */
#include "vltxml/tree.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace vlt::xml {

std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
  return text;
}

// Pieces double from 64 KB up to 32 MB; a larger request gets a piece of its own size.
char* TextMemory::AddPiece(size_t atLeast) {
  constexpr size_t kFirst = 1 << 16, kMost = 1 << 25;
  const size_t size =
      std::max(atLeast, pieces_.empty() ? kFirst : std::min(2 * pieces_.back().size(), kMost));
  // Makes room first, so that emplace_back can't throw and lose the new piece.
  pieces_.reserve(pieces_.size() + 1);
  char* piece = static_cast<char*>(memory_.allocate(size));
  pieces_.emplace_back(piece, size);
  end_ = piece + size;
  return piece;
}

// Whatever was taken after the mark becomes invalid, as do later marks.
void TextMemory::BackTo(const Mark& mark) {
  for (; pieces_.size() > mark.pieces; pieces_.pop_back())
    memory_.deallocate(pieces_.back().data(), pieces_.back().size());
  free_ = mark.free;
  end_ = pieces_.empty() ? nullptr : pieces_.back().data() + pieces_.back().size();
}

Index Tree::Add(Index name) {
  if (size_ == UINT32_MAX) throw std::bad_alloc();
  // Blocks stay where they are as the tree grows, so references to elements remain valid.
  if (size_ / kBlock == blocks_.size())
    blocks_.push_back(static_cast<Element*>(
        memory_->elements.allocate(kBlock * sizeof(Element), alignof(Element))));
  new (&(*this)[size_]) Element{.name = name};
  return size_++;
}

void Tree::Hang(Index i, Index parent) {
  Element &element = (*this)[i], &above = (*this)[parent];
  element.parent = parent;
  // The first child's `previous` is the last child, which saves a walk. With children 5 and 7,
  // hanging 9 links 7 to 9 and sets 5's `previous` to 9.
  if (above.firstChild) {
    Element& first = (*this)[above.firstChild];
    element.previous = first.previous;
    (*this)[first.previous].next = i;
    first.previous = i;
  } else {
    above.firstChild = element.previous = i;
  }
}

Index Tree::LastChild(Index parent) const {
  const Index first = (*this)[parent].firstChild;
  return first ? (*this)[first].previous : 0;
}

Index Tree::PreviousSibling(Index i) const {
  const Element& element = (*this)[i];
  // The first child's `previous` leads to the last one, so it must not count as a sibling before
  // it.
  return (*this)[element.parent].firstChild == i ? 0 : element.previous;
}

Index Tree::Name(std::string_view name) {
  if (Index known = FindName(name)) return known;
  const Index index = static_cast<Index>(names_.size());
  // The map's keys are views, so they need a copy that lasts.
  char* copy = static_cast<char*>(memory_->elements.allocate(name.size(), 1));
  names_.emplace_back(copy, name.copy(copy, name.size()));
  indexes_.emplace(names_.back(), index);
  return index;
}

Index Tree::FindName(std::string_view name) const {
  if (name.empty()) return 0;
  // A slot from 0 to 255: "ab" gives 62 + 679 + 98 = 839, cut to 71. Names that share a slot cost
  // a map lookup, since the name is compared.
  const uint8_t key = name.size() * 31 + name.front() * 7 + name.back();
  Index& last = lastFound_[key];
  if (names_[last] == name) return last;
  const auto at = indexes_.find(name);
  if (at == indexes_.end()) return 0;
  return last = at->second;
}

std::string_view Tree::Keep(std::string_view text) {
  if (text.empty()) return {};
  if (text.size() > INT32_MAX) throw std::bad_alloc();
  char* copy = static_cast<char*>(memory_->texts.Take(text.size(), 1));
  std::memcpy(copy, text.data(), text.size());
  return {copy, text.size()};
}

const Attribute* Tree::Keep(const std::vector<Attribute>& attributes) {
  if (attributes.empty()) return nullptr;
  auto* copy = static_cast<Attribute*>(
      memory_->texts.Take(attributes.size() * sizeof(Attribute), alignof(Attribute)));
  std::uninitialized_copy(attributes.begin(), attributes.end(), copy);
  // No count is stored; this flag ends the list.
  copy[attributes.size() - 1].isLast = true;
  return copy;
}

}  // namespace vlt::xml
