// A document's elements as programs see them: names, values and attributes in the encoding of
// programs (Windows-1252), and the positions in the file that new elements need.
//
// An element takes 56 bytes and its strings. The whole tree is freed at once.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/large_memory.h"

namespace vlt::xml {

using Index = uint32_t;  // of an element or a name; 0 for none

constexpr bool IsBlank(char c) {
  return c == ' ' || (c >= '\t' && c <= '\r');
}
// Returns a value without the blanks around it.
std::string_view Trimmed(std::string_view text);

struct Attribute {
  Attribute(Index name, std::string_view kept)
      : name(name), length(static_cast<uint32_t>(kept.size())), text(kept.data()) {}

  Index name;
  uint32_t length : 31;
  uint32_t isLast : 1 = false;  // the last one of its element
  const char* text;
  std::string_view Value() const { return {text, length}; }
  const Attribute* Next() const { return isLast ? nullptr : this + 1; }
};

struct Element {
  Index name = 0;
  Index parent = 0;
  Index firstChild = 0;
  Index next = 0;
  Index previous = 0;  // for the first child: the last one
  uint32_t valueLength = 0;
  const char* value = nullptr;
  const Attribute* attributes = nullptr;  // null for none
  uint64_t begin = 0;                     // where its start tag is
  uint64_t end : 61 = 0;                  // where its end tag is, or what follows "<a/>"
  uint64_t isEmptyTag : 1 = false;        // written as <a/>
  uint64_t hasText : 1 = false;           // other than blanks
  uint64_t isFromEntity : 1 = false;      // expanded from an entity, so it isn't in the file

  std::string_view Value() const { return {value, valueLength}; }
  void SetValue(std::string_view kept) {
    value = kept.data();
    valueLength = static_cast<uint32_t>(kept.size());
    hasText = !kept.empty();
  }
};

// Memory pool for strings. All of them are freed at once, or back to a mark.
class TextMemory {
 public:
  struct Mark {
    size_t pieces = 0;
    char* free = nullptr;
  };

  TextMemory() = default;
  TextMemory(const TextMemory&) = delete;
  ~TextMemory() { BackTo({}); }

  void* Take(size_t size, size_t alignment) {
    void* place = free_;
    size_t left = end_ - free_;
    if (!std::align(alignment, size, place, left)) place = AddPiece(size);
    free_ = static_cast<char*>(place) + size;
    return place;
  }
  Mark Now() const { return {pieces_.size(), free_}; }
  void BackTo(const Mark& mark);

 private:
  char* AddPiece(size_t atLeast);

  LargeMemory memory_;
  std::vector<std::span<char>> pieces_;
  char *free_ = nullptr, *end_ = nullptr;  // of the last piece
};

class Tree {
 public:
  Tree() { Add(0); }  // index 0 stands for none

  Element& operator[](Index i) { return blocks_[i / kBlock][i % kBlock]; }
  const Element& operator[](Index i) const { return blocks_[i / kBlock][i % kBlock]; }
  Index Size() const { return size_; }

  Index Add(Index name);
  void Hang(Index i, Index parent);  // adds it as the last child
  Index LastChild(Index parent) const;
  Index PreviousSibling(Index i) const;

  Index Name(std::string_view name);            // adds the name if it is new
  Index FindName(std::string_view name) const;  // 0 if no element or attribute has it
  std::string_view NameText(Index name) const { return names_[name]; }

  std::string_view Keep(std::string_view text);  // a copy that lives as long as the tree
  const Attribute* Keep(const std::vector<Attribute>& attributes);

  // BackTo removes everything that has been added since Now, except for names.
  struct Mark {
    Index size = 0;
    TextMemory::Mark texts;
  };
  Mark Now() const { return {size_, memory_->texts.Now()}; }
  void BackTo(const Mark& mark) {
    size_ = mark.size;
    memory_->texts.BackTo(mark.texts);
  }

 private:
  static constexpr Index kBlock = 1 << 10;

  // All of it is freed with the tree at once, so nothing in it may need a destructor.
  struct Memory {
    LargeMemory large;
    std::pmr::monotonic_buffer_resource elements{1 << 16, &large};  // and names
    TextMemory texts;
  };
  std::unique_ptr<Memory> memory_ = std::make_unique<Memory>();
  std::vector<Element*> blocks_;
  Index size_ = 0;
  std::vector<std::string_view> names_ = {""};
  std::unordered_map<std::string_view, Index> indexes_;
  mutable std::array<Index, 256> lastFound_{};  // cache, by a few letters of the name
};

}  // namespace vlt::xml
