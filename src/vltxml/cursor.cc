/*
 * Moves a cursor, which is an element's index, through a tree, either by one step or by a search.
 * MoveTo picks the kind of move; searches end in MoveToChild, which tries the children in order
 * with a Matcher. Names are looked up once and then compared as indexes. Index 0 means that there
 * is no element.
 */
#include "vltxml/cursor.h"

namespace vlt::xml {
namespace {

// Compares elements with the wanted one, whose name is looked up in the tree once.
class Matcher {
 public:
  // Keeps references to the tree and the target, so both must outlive the matcher.
  Matcher(const Tree& tree, const SearchTarget& wanted)
      : tree_(tree), wanted_(wanted), name_(tree.FindName(wanted.name)) {}

  bool Fits(Index element) const {
    switch (wanted_.type) {
      case NodeType::kElement:
        return FitsElement(tree_[element]);
      case NodeType::kAttribute:
        return FitsAttribute(element);
      default:
        return false;
    }
  }

 private:
  bool FitsElement(const Element& element) const {
    const bool byName = wanted_.by == Match::kName || wanted_.by == Match::kNameAndValue;
    const bool byValue = wanted_.by == Match::kValue || wanted_.by == Match::kNameAndValue;
    // Neither name nor value is compared: kAny fits, and a number outside the enum does not.
    if (!byName && !byValue) return wanted_.by == Match::kAny;
    return (!byName || element.name == name_) && (!byValue || element.Value() == wanted_.value);
  }

  // An element fits by its attributes. A search by value alone finds nothing here.
  bool FitsAttribute(Index element) const {
    if (wanted_.by == Match::kAny) return tree_[element].attributes;
    if (wanted_.by != Match::kName && wanted_.by != Match::kNameAndValue) return false;
    const Attribute* found = FindAttribute(tree_, element, wanted_.name);
    return found && (wanted_.by == Match::kName || found->Value() == wanted_.value);
  }

  const Tree& tree_;
  const SearchTarget& wanted_;
  const Index name_;
};

// Changes the cursor only when a child fits, and takes the first one.
bool MoveToChild(const Tree& tree, Index& cursor, const SearchTarget& wanted) {
  const Matcher matcher(tree, wanted);
  for (Index child = tree[cursor].firstChild; child; child = tree[child].next) {
    if (!matcher.Fits(child)) continue;
    cursor = child;
    return true;
  }
  return false;
}

bool MoveIf(Index& cursor, Index to) {
  if (to) cursor = to;
  return to;
}

// Searches all children of the parent, so it may find the element itself.
bool MoveToSibling(const Tree& tree, Index& cursor, const SearchTarget& wanted) {
  // The outermost element has no parent, so it is the only candidate. Otherwise the cursor is now
  // on the parent, whose children are searched next.
  if (!MoveIf(cursor, tree[cursor].parent)) return Matcher(tree, wanted).Fits(cursor);
  return MoveToChild(tree, cursor, wanted);
}

}  // namespace

const Attribute* FindAttribute(const Tree& tree, Index element, std::string_view name) {
  const Index wanted = tree.FindName(name);
  const Attribute* attribute = tree[element].attributes;
  while (attribute && attribute->name != wanted) attribute = attribute->Next();
  return attribute;
}

Index FindChild(const Tree& tree, Index element, std::string_view name) {
  const Index wanted = tree.FindName(name);
  // A name that isn't in the tree can't belong to a child, which saves the walk.
  if (!wanted) return 0;
  Index child = tree[element].firstChild;
  while (child && tree[child].name != wanted) child = tree[child].next;
  return child;
}

bool MoveTo(const Tree& tree, Index& cursor, Move move, const SearchTarget& wanted) {
  switch (move) {
    case Move::kParent:
      // With kAny the parent itself is the goal, whatever node type is wanted. Otherwise the
      // parent and its siblings are searched, and a failure can leave the cursor on the
      // grandparent.
      return MoveIf(cursor, tree[cursor].parent) &&
             (wanted.by == Match::kAny || MoveToSibling(tree, cursor, wanted));
    case Move::kChild:
      return MoveToChild(tree, cursor, wanted);
    case Move::kSibling:
      return MoveToSibling(tree, cursor, wanted);
    case Move::kPrevious:
      return MoveIf(cursor, tree.PreviousSibling(cursor));
    case Move::kNext:
      return MoveIf(cursor, tree[cursor].next);
    default:
      return false;
  }
}

}  // namespace vlt::xml
