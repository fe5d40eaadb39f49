// Turns a line of source text into token code.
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
  bool keepCase = false;       // MC: names are not made capital
  bool noLineNumbers = false;  // NN: lines are named by labels only
  char separator = '\x8A';     // FS: ends the text
  // The source text, with its number, of a line that the program has, or nothing. "10 : text" adds
  // to that line.
  std::function<std::string(int number)> lineText;
};

// A value of the wrong kind at the place where the compiler stopped.
enum class Misfit { kNone, kTextForNumber, kNumberForText, kMixed };

struct CompileResult {
  // Line number (two bytes, high one first; 0 for a line without one), tokens, 255. A line that has
  // no form keeps its text: number, 0, text, 255. Without statements it is number and 255.
  std::string code;
  std::optional<Error> error;
  size_t stop = 0;  // where in the source the compiler came to a halt; its end when all is well
  Misfit misfit = Misfit::kNone;
};

// Raises Error::StatementTooLong for a source beyond all measure; every other error is in the
// result. Without a lexicon that is Error::NoLexicon.
CompileResult CompileLine(const Lexicon* lexicon, const CompileSettings& settings,
                          std::string_view source);

}  // namespace vlt
