// The words of the language, and which tokens they stand for.
//
// The file "_lextbl." and a language code in the library folder, made by the build from
// library/keywords.tsv. Three blocks, each behind its length (two bytes, high one first, as all
// numbers here):
//
//   1  the words, 6 bytes each, in the order of their texts without blanks:
//      token, second byte or 0, flags, length of the text, place of the text in block 2 (2 bytes)
//   2  the texts, upper case. A blank in a text may also stand in the source.
//   3  768 places in block 1, of the word that a token is listed with: one-byte tokens, then the
//      second bytes behind the prefixes below 240, then those behind 251 and 254; 0xFFFE for a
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
  kListBlanks = 4,  // the blanks in the text are listed
  kMayBeLabel = 8,
  kMayBeVariable = 16,
  kOnlyListed = 64,  // never read, it only gives a listing its text
};

class Lexicon {
 public:
  struct Word {
    std::string_view text;
    uint16_t slot = 0;   // grammar::SlotOf its token
    uint8_t prefix = 0;  // of its token; 0 when it has one byte
    uint8_t token = 0;   // its byte, or the one behind the prefix
    uint8_t flags = 0;
    // The word without the parenthesis at its end where that is a word too: AND( and AND.
    const Word* shorter = nullptr;
  };
  struct Found {
    const Word* word = nullptr;  // null: no word begins there
    const char* end = nullptr;   // behind it in the source
  };

  // Reads the contents of such a file. Raises Error::NotAllowed when they end early.
  explicit Lexicon(std::string_view file);

  // The word that begins at `at`, which is no blank. With short names words need no blanks.
  Found Find(const char* at, const char* end, bool shortNames) const;
  const std::vector<Word>& words() const { return words_; }
  // What a token is listed with; null when it has no word.
  const Word* WordOf(uint16_t slot) const { return listed_[slot]; }

  // A further word for an existing one, given by its text in the table. Raises Error::TextNotFound.
  // The newest one wins, also over the table's own words.
  void AddAlias(std::string_view alias, std::string_view existing);
  void ClearAliases() { aliases_.clear(); }

 private:
  std::string texts_;
  std::vector<Word> words_;
  std::array<uint16_t, 257> first_{};  // words_ by their first character
  std::string seconds_;  // the second one of each, blanks left out; 0 for a word of one
  std::array<const Word*, grammar::kSlots> listed_{};
  struct Alias {
    std::string text;
    Word word;
  };
  std::vector<std::unique_ptr<Alias>> aliases_;
};

}  // namespace vlt
