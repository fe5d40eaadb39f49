// The words of the language and their tokens.
//
// They are read from the file "_lextbl." plus a language code in the library folder, which the
// build makes from library/keywords.tsv. It has three blocks. Each one begins with its length in
// two bytes; all numbers here are big-endian:
//
//   1  the words, 6 bytes each, sorted by their texts without blanks:
//      token, second byte or 0, flags, length of the text, offset of the text in block 2 (2 bytes)
//   2  the texts, in upper case. Where a text has a blank, the source may have blanks too.
//   3  768 offsets in block 1, of the word with which a token is listed: one-byte tokens, then the
//      second bytes after the prefixes below 240, then those after 251 and 254; 0xFFFE for a
//      prefix, 0xFFFF for a token without a word
#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/grammar.h"
#include "core/token.h"

namespace vlt {

enum WordFlag : uint8_t {
  kBlankBefore = 1,
  kBlankAfter = 2,
  kListBlanks = 4,  // blanks in the text appear in listings
  kMayBeLabel = 8,
  kMayBeVariable = 16,
  kOnlyListed = 64,  // not recognised in a source, only used in listings
};

class Lexicon {
 public:
  struct Word {
    std::string_view text;
    uint16_t slot = 0;   // grammar::SlotOf() of its token
    uint8_t prefix = 0;  // first byte of a two-byte token, or 0
    uint8_t token = 0;   // the only or the second byte of the token
    uint8_t flags = 0;
    // The same word without the parenthesis at its end, if that exists too: AND( and AND.
    const Word* shorter = nullptr;
  };
  struct Found {
    const Word* word = nullptr;  // null: no word begins here
    const char* end = nullptr;   // position after the word in the source
  };

  // `file`: the contents of such a file. Raises Error::NotAllowed if it is truncated.
  explicit Lexicon(std::string_view file);

  // Returns the word that begins at `at`, which must not be a blank. With short names, words can be
  // written without blanks between them.
  Found Find(const char* at, const char* end, bool shortNames) const;
  const std::vector<Word>& words() const { return words_; }
  // Returns the word with which a token is listed, or null if it has none.
  const Word* WordOf(uint16_t slot) const { return listed_[slot]; }

  // Adds another name for an existing word, which is given by its text in the table. The newest
  // alias wins, even over the table's own words. Raises Error::TextNotFound.
  void AddAlias(std::string_view alias, std::string_view existing);
  void ClearAliases() { aliases_.clear(); }

 private:
  std::string texts_;
  std::vector<Word> words_;
  std::array<uint16_t, 257> first_{};  // for each first character, the index of its first word
  // The second character of each word without blanks; 0 for words of one character.
  std::string seconds_;
  std::array<const Word*, grammar::kSlots> listed_{};
  struct Alias {
    std::string text;
    Word word;
  };
  std::vector<std::unique_ptr<Alias>> aliases_;
};

}  // namespace vlt
