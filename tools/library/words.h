// Reads the words of the language from library/keywords.tsv, and makes the lexical table from them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vlt::library {

struct Word {
  std::string kind;  // operator, statement, function, ...
  uint16_t slot;
  uint8_t first, second;  // the token's bytes; `second` is 0 for a token of one byte
  std::string text;
  uint8_t flags;
};

std::vector<Word> ReadWords(std::string_view tsv);

// Returns the longest word at the start of the text, or null.
const Word* LongestWord(const std::vector<Word>& words, std::string_view text);

// Returns the contents of "_lextbl.en", in the format that core/lexicon.h describes.
std::string LexicalTable(const std::vector<Word>& words);

[[noreturn]] void Complain(const std::string& message);

}  // namespace vlt::library
