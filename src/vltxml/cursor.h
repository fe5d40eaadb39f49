// Moves from element to element, and describes the element that is searched for.
#pragma once

#include <string_view>

#include "vltxml/tree.h"

namespace vlt::xml {

enum class NodeType { kNone, kAttribute, kElement };
enum class Move { kParent = 1, kChild, kSibling, kPrevious, kNext };
enum class Match { kAny, kName, kNameAndValue, kValue };

struct SearchTarget {
  NodeType type = NodeType::kNone;
  std::string_view name, value;
  Match by = Match::kAny;
};

const Attribute* FindAttribute(const Tree& tree, Index element, std::string_view name);
// Returns 0 if the element has no child of that name.
Index FindChild(const Tree& tree, Index element, std::string_view name);

// Returns false if there is no such element. The cursor then stays, with one exception: a search
// among the siblings that fails leaves it on their parent.
bool MoveTo(const Tree& tree, Index& cursor, Move move, const SearchTarget& wanted);

}  // namespace vlt::xml
