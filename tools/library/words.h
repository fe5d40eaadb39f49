// The words of the language from library/keywords.tsv, and the lexical table made from them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vlt::library {

struct Word {
  std::string kind;  // operator, statement, function, ...
  uint16_t slot;
  uint8_t first, second;  // the token's bytes; second is 0 when it has one
  std::string text;
  uint8_t flags;
};

std::vector<Word> ReadWords(std::string_view tsv);

// The word at the start of the text, the longest one; null when there is none.
const Word* LongestWord(const std::vector<Word>& words, std::string_view text);

// The contents of "_lextbl.en", in the format that core/lexicon.h tells.
std::string LexicalTable(const std::vector<Word>& words);

[[noreturn]] void Complain(const std::string& message);

}  // namespace vlt::library
