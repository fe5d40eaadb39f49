// Patterns of the LIKE operator and of MATCH(: regular expressions with a few differences.
//
//   .  [a-z]  [^a-z]  \c      any byte, one of a class, one outside a class, c itself
//   ^  $                      the start and the end of the string
//   (...)                     a group; each alternative takes as much as it can: (a+)ab doesn't match aab
//   ?  +  *                   at most once, at least once, any number of times
//   |                         alternatives within a group, or of single elements
//
// The first place where the pattern matches counts, and there the longest match. Time and memory grow
// with the length of the pattern times the length of the string, whatever they contain.
#pragma once

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

enum class PatternSyntax {
  kGroups,     // "|" separates whole alternatives: ab|cd is ab or cd
  kElements,   // "|" separates two single elements: ab|cd is abd or acd (parameter OM)
  kWildcards,  // "*", "?" and [classes], for the whole string (parameter TL)
};

class Pattern {
 public:
  struct Match {
    size_t position = 0;
    size_t length = 0;
  };

  bool IsEmpty() const { return !compiled_; }

  // Throws Error::Mask if the pattern isn't valid. Compiling the same pattern again costs next to nothing.
  void Compile(std::string_view pattern, PatternSyntax syntax);

  // Returns the first match, or nothing. An empty string matches only an empty wildcard pattern.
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
  bool wholeText_ = false;  // a wildcard pattern without wildcards: only prefix_ itself matches
  std::string prefix_;      // every match begins with these bytes
  std::vector<Node> nodes_;
};

}  // namespace vlt
