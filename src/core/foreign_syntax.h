// Hints for users who write what they know from other languages, or who make a typing error.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace vlt {

// Returns the hint for a name that other languages have for something, to stand after a colon. Empty for other names.
std::string_view AdviceForForeignWord(std::string_view word);
// The same for a name with parentheses, and for a name that begins a statement.
std::string_view AdviceForForeignFunction(std::string_view word);
std::string_view AdviceForForeignStatement(std::string_view word);

// Returns "Unknown function CHR$(): ..." for a variable CHR$ of which the line takes a
// substring, where the user meant the function. Empty for other names.
std::string AdviceForForeignCall(const std::string& name);

// Returns the hint for a variable that has a value in other languages without getting one, such as DATE$.
std::string_view AdviceForForeignValue(std::string_view name);

// Returns an example of a statement or function. Empty for those that few people use.
std::string_view FormOf(std::string_view word);

// A statement as users of other languages write it, and its translation. `typed` is a regular expression
// that ignores case, `meant` its replacement. The translation is right if the line compiles with it.
struct ForeignSyntax {
  const char *typed, *meant;
  std::string_view reason = {};  // with a colon after it; if empty, only the translation is shown
  bool beginsWithName = false;   // not with a word of the language
};
std::span<const ForeignSyntax> Habits();

}  // namespace vlt
