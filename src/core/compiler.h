// The compiler: turns a line of source text into token code.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"

namespace vlt {

class Lexicon;

struct CompileSettings {
  bool shortNames = false;     // SF: a name is a letter and digits, and words need no blanks
  bool keepCase = false;       // MC: names are not converted to capitals
  bool noLineNumbers = false;  // NN: lines are referred to by labels only
  char separator = '\x8A';     // FS: ends the text
  // Returns the source text of a line of the program, with its number, or an empty string if there
  // is none. Used for "10 : text", which adds to line 10.
  std::function<std::string(int number)> lineText;
};

// Type mismatch at the place where the compiler stopped.
enum class Misfit { kNone, kTextForNumber, kNumberForText, kMixed };

struct CompileResult {
  // Line number (two bytes, high byte first; 0 for a line without one), tokens, 255. A line that
  // doesn't compile keeps its text: number, 0, text, 255. Without statements: number, 255.
  std::string code;
  std::optional<Error> error;
  size_t stop = 0;  // where in the source the compiler stopped; its end if all is well
  Misfit misfit = Misfit::kNone;
};

// Raises Error::StatementTooLong for a source that is far too long. All other errors are in the
// result, such as Error::NoLexicon if there is no lexicon.
CompileResult CompileLine(const Lexicon* lexicon, const CompileSettings& settings,
                          std::string_view source);

}  // namespace vlt
