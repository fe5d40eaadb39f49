// Converts numbers to strings with the program's settings, and searches for patterns.
#include "core/interpreter.h"
#include "core/parameter_names.h"
#include "core/text_style.h"

namespace vlt {

// The text lies in the interpreter's scratch memory, so the view is valid only as long as that
// memory is. A caller that keeps it longer must copy it.
std::string_view NumberText(Interpreter& in, Number x) {
  char* text = in.scratch.Allocate(kMostNumberText);
  char* end = WriteNumber(in.arithmetic, TextStyle(in), x, text);
  return {text, static_cast<size_t>(end - text)};
}

// Returns a value as error messages show it: at most 40 characters and "...".
static std::string Shortened(std::string_view text) {
  constexpr size_t kMost = 40;
  return text.size() <= kMost ? std::string(text) : std::string(text.substr(0, kMost)) + "...";
}

void RaiseMaskMismatch(Interpreter& in, std::string_view value, std::string_view mask) {
  RaiseErrorWithHint(in, Error::Mask,
                     Shortened(value) + " does not fit the mask " + Shortened(mask));
}

void RaiseNoNumber(Interpreter& in, std::string_view text) {
  RaiseErrorWithHint(in, Error::ValueKind, '"' + Shortened(text) + "\" is not a number");
}

Number MatchText(Interpreter& in, std::string_view text, std::string_view pattern) {
  // Wildcards win if both parameters are set; groups apply if neither is.
  PatternSyntax syntax = in.parameters[param::kWildcardPatterns]    ? PatternSyntax::kWildcards
                         : in.parameters[param::kPatternOfElements] ? PatternSyntax::kElements
                                                                    : PatternSyntax::kGroups;
  // The compiled pattern stays in the interpreter, where the other MatchText finds it. That one
  // can then search further texts without compiling again.
  in.pattern.Compile(pattern, syntax);
  return MatchText(in, text);
}

// Requires a compiled pattern. Positions count from 1, so a match at the very beginning gives 1,
// and 0 means none. Without a match, matchLength keeps its old value.
Number MatchText(Interpreter& in, std::string_view text) {
  std::optional<Pattern::Match> match = in.pattern.Search(text);
  if (!match) return 0;
  in.matchLength = static_cast<int64_t>(match->length);
  return static_cast<int64_t>(match->position) + 1;
}

}  // namespace vlt
