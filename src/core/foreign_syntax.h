// What people type who come from other languages, or are tired, and what it is called here.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace vlt {

// A name that other languages have for something. Its advice goes on behind a colon. Empty for any other name.
std::string_view AdviceForForeignWord(std::string_view word);
// The same of one that has parentheses, and of one that begins a statement.
std::string_view AdviceForForeignFunction(std::string_view word);
std::string_view AdviceForForeignStatement(std::string_view word);

// "There is no function CHR$(: ..." for the variable that a line takes apart where such a function was meant. Empty for
// any other name.
std::string AdviceForForeignCall(const std::string& name);

// The advice on a variable that has a value there without ever getting one, such as DATE$.
std::string_view AdviceForForeignValue(std::string_view name);

// What a statement or function with that name looks like; empty for those that few people use.
std::string_view FormOf(std::string_view word);

// A statement as people write it from habit, and the same as it is written here: regular expressions, in which capitals
// stand for small letters, too. It was that when the line compiles with it.
struct ForeignSyntax {
  const char *typed, *meant;
  std::string_view reason = {};  // with a colon behind it; else the statement is said alone
  bool beginsWithName = false;   // and not with a word of the language
};
std::span<const ForeignSyntax> Habits();

}  // namespace vlt
