// Converts token code back to source text.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vlt {

class Lexicon;

// Kind of a piece of a listed line, for syntax colours.
enum class TextKind { None, Name, Literal, Remark, BadLine, Mnemonic, Line, Sign };

struct ListSettings {
  bool indent = false;      // each statement on a line of its own, blocks indented with tabs
  bool hideLet = false;     // NL
  bool smallWords = false;  // LD
  bool smallNames = false;  // LC
  int width = 0;            // BL: with `indent`, breaks longer lines after , + AND OR; 0: never
  // The colour letter of each TextKind, or a blank for no colour. ESC F and the letter begin a
  // colour, ESC R M ends it. If the string is empty, there are no colours.
  std::string_view colours;
  // Offset of the running statement in the code, which is marked with ESC B R.
  size_t running = std::string_view::npos;
};

// Returns the line number with at least four digits, a blank and the text. A line typed at the
// prompt has no number. Raises Error::Code for code that doesn't follow the grammar.
std::string ListLine(const Lexicon& lexicon, const ListSettings& settings, std::string_view code);

}  // namespace vlt
