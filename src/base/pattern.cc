/*
 * Compiles a pattern to a tree of nodes and searches strings with it. Pattern::Compile lets
 * PatternCompiler parse the text by recursive descent, after translating wildcards, and collects
 * the plain bytes at its start in prefix_. Pattern::Search uses this prefix to skip to the first
 * place where a match can begin, and only then runs PatternMatcher over the rest of the string.
 * Until Compile has succeeded, Search finds nothing.
 */
#include "base/pattern.h"

#include <algorithm>
#include <numeric>

#include "base/error.h"

namespace vlt {
namespace {

constexpr size_t kMostPattern = 8192;

// Translates a wildcard pattern to the syntax with groups.
std::string TranslateWildcards(std::string_view pattern) {
  // The anchors make the pattern cover the whole string: a*.c becomes ^a.*\.c$.
  std::string result = "^";
  while (!pattern.empty()) {
    size_t length = 1;
    char c = pattern[0];
    if (c == '*') {
      result += ".*";
    } else if (c == '?') {
      result += '.';
    } else if (c == '[') {
      // Without a "]", the whole rest of the pattern is copied, and PatternCompiler then fails on
      // the open class.
      length = std::min(pattern.find(']'), pattern.size() - 1) + 1;
      result += pattern.substr(0, length);
    } else {
      if (std::string_view("$()+.^|").find(c) != std::string_view::npos) result += '\\';
      result += c;
    }
    pattern.remove_prefix(length);
  }
  return result += '$';
}

}  // namespace

class PatternCompiler {
 public:
  using Node = Pattern::Node;
  using Kind = Pattern::Kind;
  using Repeat = Pattern::Repeat;

  PatternCompiler(std::string_view source, bool groupsOfAlternatives)
      : rest_(source), groupsOfAlternatives_(groupsOfAlternatives) {}

  std::vector<Node> Run() {
    std::vector<Node> nodes = Sequence(0);
    if (!rest_.empty()) Fail(Error::Mask);  // a ")" too many
    return nodes;
  }

 private:
  char Take() {
    if (rest_.empty()) Fail(Error::Mask);
    char c = rest_[0];
    rest_.remove_prefix(1);
    return c;
  }

  // Stops at the end or before a ")".
  std::vector<Node> Sequence(int depth) {
    std::vector<Node> nodes;
    while (!rest_.empty() && rest_[0] != ')' && !(rest_[0] == '|' && groupsOfAlternatives_)) {
      char c = Take();
      switch (c) {
        case '(':
          Group(depth, nodes);
          break;
        case '?':
          Modify(nodes, Repeat::kOptional);
          break;
        case '+':
          Modify(nodes, Repeat::kOneOrMore);
          break;
        case '*':
          Modify(nodes, Repeat::kZeroOrMore);
          break;
        // Gets here only in the kElements syntax. With groups of alternatives, the loop has
        // already stopped at the "|".
        case '|':
          Modify(nodes, Repeat::kOrNext);
          break;
        case '.':
          nodes.push_back({Kind::kClass});
          nodes.back().members.set();
          break;
        case '^':
          nodes.push_back({Kind::kStart});
          break;
        case '$':
          nodes.push_back({Kind::kEnd});
          break;
        case '[':
          nodes.push_back(Class());
          break;
        default:
          nodes.push_back({Kind::kByte, Repeat::kOnce, c == '\\' ? Take() : c});
      }
    }
    return nodes;
  }

  // Alternatives become consecutive groups. A repetition after the ")" belongs to the last of them.
  void Group(int depth, std::vector<Node>& nodes) {
    constexpr int kMostDepth = 100;
    // Limits the recursion here and in PatternMatcher, which goes as deep as the groups are
    // nested.
    if (depth == kMostDepth) Fail(Error::Mask);
    while (true) {
      Node group{Kind::kGroup};
      group.group = Sequence(depth + 1);
      bool isLast = Take() == ')';
      if (!isLast) group.repeat = Repeat::kOrNext;
      nodes.push_back(std::move(group));
      if (isLast) return;
    }
  }

  static void Modify(std::vector<Node>& nodes, Repeat repeat) {
    // Refuses a modifier without an element, as in +a, and a second one on the same element, as in
    // a+*.
    if (nodes.empty() || nodes.back().repeat != Repeat::kOnce) Fail(Error::Mask);
    if (nodes.back().kind == Kind::kStart && repeat != Repeat::kOrNext) Fail(Error::Mask);
    nodes.back().repeat = repeat;
  }

  Node Class() {
    Node node{Kind::kClass};
    bool negated = !rest_.empty() && rest_[0] == '^';
    if (negated) Take();
    int previous = -1;
    for (char c = Take(); c != ']'; c = Take()) {
      int last = static_cast<unsigned char>(c == '\\' ? Take() : c);
      int first = last;
      // A "-" makes a range only after a member; as the first character it stands for itself. The
      // range begins behind previous, which is already a member, so a-c adds b and c, and c-a adds
      // nothing.
      if (c == '-' && previous >= 0) {
        first = previous + 1;
        last = static_cast<unsigned char>(Take());
        if (last < first) continue;
      }
      for (int member = first; member <= last; ++member)
        node.members.set(static_cast<size_t>(member));
      previous = last;
    }
    if (negated) node.members.flip();
    return node;
  }

  std::string_view rest_;
  bool groupsOfAlternatives_;
};

// Matches a sequence from its last element to its first, at all positions of the string at once,
// and without backtracking. For each position, a column contains the furthest end of a match that
// begins there with the elements done so far, or kNoMatch.
class PatternMatcher {
 public:
  using Node = Pattern::Node;
  using Kind = Pattern::Kind;
  using Repeat = Pattern::Repeat;
  using Column = std::vector<int>;
  static constexpr int kNoMatch = -1;

  PatternMatcher(std::string_view text, bool fromStart)
      : text_(text), length_(static_cast<int>(text.size())), fromStart_(fromStart) {}

  Column Sequence(const std::vector<Node>& nodes) const {
    Column ends(text_.size() + 1);
    // Without any elements a match ends where it begins, so the column starts as 0, 1, 2 and so
    // on.
    std::iota(ends.begin(), ends.end(), 0);
    Column behindChoice;
    for (size_t i = nodes.size(); i-- > 0;) {
      // All alternatives must continue with what follows the whole choice, so that column is saved
      // before the last alternative changes it. For ab|cd as elements, behindChoice describes d,
      // and both b and c continue there. A "|" at the very end, as in a|, leaves a choice between
      // a and nothing.
      bool isLastChoice = nodes[i].repeat == Repeat::kOrNext
                              ? i + 1 == nodes.size()
                              : i > 0 && nodes[i - 1].repeat == Repeat::kOrNext;
      if (isLastChoice) behindChoice = ends;
      Put(nodes[i], behindChoice, ends);
    }
    return ends;
  }

 private:
  void Put(const Node& node, const Column& behindChoice, Column& ends) const {
    auto put = [&](auto step) { PutRepeated(node.repeat, step, behindChoice, ends); };
    switch (node.kind) {
      case Kind::kByte:
        put([&](int p) { return p < length_ && At(p) == node.byte ? p + 1 : kNoMatch; });
        break;
      case Kind::kClass:
        put([&](int p) {
          return p < length_ && node.members[static_cast<unsigned char>(At(p))] ? p + 1 : kNoMatch;
        });
        break;
      case Kind::kStart:
        put([&](int p) { return p == 0 && fromStart_ ? p : kNoMatch; });
        break;
      case Kind::kEnd:
        put([&](int p) { return p == length_ ? p : kNoMatch; });
        break;
      case Kind::kGroup:
        // The group's column is computed once and then only looked up. It has a single end for
        // each position, the furthest, so a group gives nothing back to the elements behind it.
        put([group = Sequence(node.group)](int p) { return group[static_cast<size_t>(p)]; });
        break;
    }
  }

  // Adds an element before those that the column describes. `step` returns where the element ends
  // if it begins at a position. The end is never before that position, so the column can be changed in place.
  template <typename Step>
  void PutRepeated(Repeat repeat, const Step& step, const Column& behindChoice,
                   Column& ends) const {
    auto after = [&step](int p, const Column& column) {
      int end = step(p);
      return end == kNoMatch ? kNoMatch : column[static_cast<size_t>(end)];
    };
    int* at = ends.data();
    switch (repeat) {
      case Repeat::kOnce:
        // Going up, at[p] reads entries at or after p, which still describe the elements behind,
        // so this element counts only once.
        for (int p = 0; p <= length_; ++p) at[p] = after(p, ends);
        break;
      case Repeat::kOptional:
        for (int p = 0; p <= length_; ++p) at[p] = std::max(at[p], after(p, ends));
        break;
      case Repeat::kOrNext:
        for (int p = 0; p <= length_; ++p) at[p] = std::max(at[p], after(p, behindChoice));
        break;
      case Repeat::kOneOrMore:
      case Repeat::kZeroOrMore:
        // Going down, the entries after p already contain further repetitions: with a* and the
        // string aaa, the column 0 1 2 3 becomes 3 3 3 3.
        for (int p = length_; p >= 0; --p) at[p] = std::max(at[p], after(p, ends));
        if (repeat == Repeat::kOneOrMore) PutRepeated(Repeat::kOnce, step, behindChoice, ends);
        break;
    }
  }

  char At(int p) const { return text_[static_cast<size_t>(p)]; }

  std::string_view text_;
  int length_;
  bool fromStart_;
};

void Pattern::Compile(std::string_view pattern, PatternSyntax syntax) {
  if (compiled_ && syntax == syntax_ && pattern == source_) return;
  *this = {};
  // If this or the parsing fails, the pattern stays empty, as compiled_ is set only at the end.
  // The same pattern then fails again instead of passing for a finished one.
  if (pattern.size() > kMostPattern) Fail(Error::Mask);
  source_ = pattern;
  syntax_ = syntax;
  if (syntax == PatternSyntax::kWildcards && pattern.find_first_of("*?[") == pattern.npos) {
    wholeText_ = true;
    prefix_ = pattern;
  } else if (syntax == PatternSyntax::kElements) {
    nodes_ = PatternCompiler(pattern, false).Run();
  } else {
    // The whole pattern becomes a group, so that "|" outside all other groups separates
    // alternatives, too.
    std::string text =
        syntax == PatternSyntax::kWildcards ? TranslateWildcards(pattern) : std::string(pattern);
    nodes_ = PatternCompiler("(" + text + ")", true).Run();
  }
  // Takes the elements out of a single group, such as the one added above, so that the loop below
  // sees their plain bytes. The temporary vector is needed because the assignment replaces the
  // node that owns the group.
  bool isOneGroup = nodes_.size() == 1 && nodes_[0].kind == Kind::kGroup;
  if (isOneGroup && nodes_[0].repeat == Repeat::kOnce)
    nodes_ = std::vector<Node>(std::move(nodes_[0].group));
  auto isPlain = [](const Node& n) { return n.kind == Kind::kByte && n.repeat == Repeat::kOnce; };
  // Stops at the first element that isn't exactly one given byte: abc+ has the prefix ab.
  for (const Node& node : nodes_) {
    if (!isPlain(node)) break;
    prefix_ += node.byte;
  }
  compiled_ = true;
}

std::optional<Pattern::Match> Pattern::Search(std::string_view text) const {
  if (!compiled_) return std::nullopt;
  if (wholeText_) return text == prefix_ ? std::optional<Match>({0, text.size()}) : std::nullopt;
  if (text.empty()) return std::nullopt;
  size_t first = text.find(prefix_);
  if (first == text.npos) return std::nullopt;
  if (prefix_.size() == nodes_.size()) return Match{first, prefix_.size()};

  // No match can begin before first. "^" must still mean the start of the whole string, so the
  // matcher is told whether its text begins there.
  PatternMatcher matcher(text.substr(first), first == 0);
  PatternMatcher::Column ends = matcher.Sequence(nodes_);
  // The first position with an end wins, and its column entry is the longest match there. For ab+
  // in xabb, the matcher gets abb, the column begins with 3, and the result is position 1, length
  // 3.
  for (size_t p = 0; first + p < text.size(); ++p) {
    if (ends[p] != PatternMatcher::kNoMatch)
      return Match{first + p, static_cast<size_t>(ends[p]) - p};
  }
  return std::nullopt;
}

}  // namespace vlt
