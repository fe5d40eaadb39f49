// New elements on their way into the text of a document.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "vltxml/encoding.h"
#include "vltxml/tree.h"

namespace vlt::xml {

// What stands around a name in the document: <a and </a> of an element, a=" of an attribute. Empty for
// what can't be a name there.
struct WrittenName {
  std::string begin, end, attribute;
};
WrittenName WriteName(const Encoding& encoding, std::string_view name);
using WrittenNames = std::vector<WrittenName>;  // by their index in the tree

// What is wrong with a new text; empty when a document can take it.
std::string FaultOfText(std::string_view text);

// Where a new element goes. It stands on lines of its own, indented like its neighbours, except where its
// parent has text: blanks would change that.
struct Spot {
  uint64_t at = 0, to = 0;    // the bytes of the document that give way
  std::string line;           // a new one with its first blanks; empty in the middle of a text
  std::string before, after;  // what the parent's tags need
  size_t parentEnd = 0;       // in `after`: the last tag of a parent that had none
};

// A document's bytes from a place on, fewer than asked for only at the end.
using ReadBytes = std::function<size_t(uint64_t at, char* to, size_t room)>;

Spot FindSpot(const Tree& tree, Index parent, const ReadBytes& read, const Encoding& encoding);

// Writes an element with its children, and notes in them where they will stand in the document. The result
// is where the element ends in `out`.
size_t Write(Tree& tree, Index element, const WrittenNames& names, const Spot& spot,
             const Encoding& encoding, std::string& out);

}  // namespace vlt::xml
