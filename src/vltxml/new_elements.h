// Writes new elements into the text of a document.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "vltxml/encoding.h"
#include "vltxml/tree.h"

namespace vlt::xml {

// The text around a name in the document: <a and </a> of an element, a=" of an attribute. Empty if
// the string can't be a name there.
struct WrittenName {
  std::string begin, end, attribute;
};
WrittenName WriteName(const Encoding& encoding, std::string_view name);
using WrittenNames = std::vector<WrittenName>;  // by their index in the tree

// Returns what is wrong with a new string, or an empty string if a document can contain it.
std::string FaultOfText(std::string_view text);

// Where a new element goes. It stands on lines of its own, indented like its neighbours, unless its
// parent has text, which the blanks would change.
struct InsertPosition {
  uint64_t at = 0, to = 0;    // the bytes of the document that are replaced
  std::string line;           // a line end and the indentation; empty in the middle of a text
  std::string before, after;  // what must be added to the parent's tags
  size_t parentEnd = 0;       // in `after`: the end tag of a parent that had none
};

// Reads a document's bytes from an offset on. Returns fewer than asked for only at the end.
using ReadBytes = std::function<size_t(uint64_t at, char* to, size_t room)>;

InsertPosition FindInsertPosition(const Tree& tree, Index parent, const ReadBytes& read,
                                  const Encoding& encoding);

// Writes an element with its children, and stores in them where they will be in the document.
// Returns where the element ends in `out`.
size_t Write(Tree& tree, Index element, const WrittenNames& names, const InsertPosition& spot,
             const Encoding& encoding, std::string& out);

}  // namespace vlt::xml
