// New elements on their way into the text of a document.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "vltxml/encoding.h"
#include "vltxml/tree.h"

namespace vlt::xml {

struct NewElement {
  std::string name, value;
  std::vector<std::pair<std::string, std::string>> attributes;
};

// An element and the children behind it. Their memory serves those that are built next, too.
class NewElements {
 public:
  size_t Size() const { return size_; }
  NewElement& operator[](size_t i) { return elements_[i]; }
  const NewElement& operator[](size_t i) const { return elements_[i]; }
  void Clear() { size_ = 0; }
  void Add(std::string_view name, std::string_view value) {
    if (size_ == elements_.size()) elements_.emplace_back();
    NewElement& element = elements_[size_++];
    element.name = name;
    element.value = value;
    element.attributes.clear();
  }

 private:
  std::vector<NewElement> elements_;
  size_t size_ = 0;
};

// What is wrong with a new name or text; empty when the document can take it.
std::string FaultOfName(const Encoding& encoding, std::string_view name);
std::string FaultOfText(std::string_view text);

// Where a new element goes. It stands on lines of its own, indented like its neighbours, except where its
// parent has text: blanks would change that.
struct Spot {
  uint64_t at = 0, to = 0;      // the bytes of the document that give way
  std::string lineEnd, indent;  // empty in the middle of a text
  std::string before, after;    // what the parent's tags need
  size_t parentEnd = 0;         // in `after`: the last tag of a parent that had none
};

// A document's bytes from a place on, fewer than asked for only at the end.
using ReadBytes = std::function<size_t(uint64_t at, char* to, size_t room)>;

Spot FindSpot(const Tree& tree, Index parent, const ReadBytes& read, const Encoding& encoding);

// An element with its children, written for a spot.
struct Written {
  struct Place {
    size_t begin, end;  // as in Element
    bool isEmptyTag;
  };
  std::string text;
  std::vector<Place> places;  // in the text
  size_t end = 0;             // of the element
};

void Write(const NewElements& elements, const Spot& spot, const Encoding& encoding, Written& out);

}  // namespace vlt::xml
