// Patterns that the LIKE operator and its function search for.
//
//   .  [a-z]  [^a-z]  \c      any byte, one of a class, one of none, c itself
//   ^  $                      the start and the end of the text
//   (...)                     a group; once it has matched it gives nothing back
//   ?  +  *                   up to once, at least once, any number of times
//   |                         alternatives within a group, or of single elements
//
// The first place where the pattern matches counts, and there the match that ends furthest. Time
// and memory grow with the length of the pattern times the length of the text, whatever they hold.
#pragma once

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

enum class PatternSyntax {
  kGroups,     // "|" parts whole alternatives: ab|cd is ab or cd
  kElements,   // "|" stands between two single elements: ab|cd is abd or acd (parameter OM)
  kWildcards,  // "*", "?" and [classes], over the whole text (parameter TL)
};

class Pattern {
 public:
  struct Match {
    size_t position = 0;
    size_t length = 0;
  };

  bool IsEmpty() const { return !compiled_; }

  // Error::Mask when the pattern is not well formed. Costs next to nothing when the same pattern
  // comes again.
  void Compile(std::string_view pattern, PatternSyntax syntax);

  // Nothing without a pattern or in an empty text.
  std::optional<Match> Search(std::string_view text) const;

 private:
  friend class PatternCompiler;
  friend class PatternMatcher;

  enum class Kind : uint8_t { kByte, kClass, kStart, kEnd, kGroup };
  enum class Repeat : uint8_t { kOnce, kOptional, kOneOrMore, kZeroOrMore, kOrNext };

  struct Node {
    Kind kind;
    Repeat repeat = Repeat::kOnce;
    char byte = 0;
    std::bitset<256> members;
    std::vector<Node> group;
  };

  std::string source_;
  PatternSyntax syntax_ = PatternSyntax::kGroups;
  bool compiled_ = false;
  bool wholeText_ = false;  // a wildcard pattern without wildcards: prefix_ is all of the text
  std::string prefix_;      // the bytes that every match begins with
  std::vector<Node> nodes_;
};

}  // namespace vlt
