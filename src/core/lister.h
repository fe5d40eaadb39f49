// Turns token code back into source text.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vlt {

class Lexicon;

// What a piece of a listed line is, for those who colour it.
enum class TextKind { None, Name, Literal, Remark, BadLine, Mnemonic, Line, Sign };

struct ListSettings {
  bool indent = false;      // each statement on a line of its own, blocks set in with tabs
  bool hideLet = false;     // NL
  bool smallWords = false;  // LD
  bool smallNames = false;  // LC
  int width = 0;            // BL: long statements go on in a new line behind a sign; 0: never
  // The colour letter of each TextKind; a blank leaves it without. ESC F and the letter begin a
  // colour, ESC R M ends it. Empty: no escapes at all.
  std::string_view colours;
  // The place in the code of the running statement, which ESC B R marks.
  size_t running = std::string_view::npos;
};

// The line's number in four digits or five, a blank, and its text; a line at the prompt has no
// number. Raises Error::Code for code that has no form.
std::string ListLine(const Lexicon& lexicon, const ListSettings& settings, std::string_view code);

}  // namespace vlt
