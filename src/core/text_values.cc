// Numbers as text with the program's settings, and the search for patterns.
#include "core/interpreter.h"

namespace vlt {

NumberTextStyle TextStyle(const Interpreter& in) {
  NumberTextStyle style;
  style.dropLeadingZero = in.parameters["LZ"];
  style.commasAsPlaces = in.parameters["F,"];
  style.overflowFill = static_cast<char>(in.parameters["FO"]);
  style.plainTextOnOverflow = in.parameters["FI"];
  return style;
}

std::string_view NumberText(Interpreter& in, Number x) {
  char* text = in.scratch.Allocate(kMostNumberText);
  char* end = WriteNumber(in.arithmetic, TextStyle(in), x, text);
  return {text, static_cast<size_t>(end - text)};
}

Number MatchText(Interpreter& in, std::string_view text, std::string_view pattern) {
  PatternSyntax syntax = in.parameters["TL"]   ? PatternSyntax::kWildcards
                         : in.parameters["OM"] ? PatternSyntax::kElements
                                               : PatternSyntax::kGroups;
  in.pattern.Compile(pattern, syntax);
  return MatchText(in, text);
}

Number MatchText(Interpreter& in, std::string_view text) {
  std::optional<Pattern::Match> match = in.pattern.Search(text);
  if (!match) return 0;
  in.matchLength = static_cast<int64_t>(match->length);
  return static_cast<int64_t>(match->position) + 1;
}

}  // namespace vlt
