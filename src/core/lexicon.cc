/*
 * Recognizes the words of the language at a position in the source and gives their tokens, from a
 * table that the constructor unpacks out of a binary file. The constructor also builds an index by
 * first and second character, which relies on the order of the words in the file. Find tries the
 * aliases and then the indexed table, and Compare decides for both whether a word is there.
 * AddAlias leaves the table alone, so pointers to its words stay valid.
 */
#include "core/lexicon.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/error.h"

namespace vlt {
namespace {

using grammar::SlotOf;

constexpr size_t kWordSize = 6;

int Short(std::string_view bytes, size_t at) {
  return ReadBig<uint16_t>(bytes.data() + at);
}

// Removes a block with its length from the front of the file, and returns the block.
std::string_view TakeBlock(std::string_view& file) {
  // Tests for 2 bytes first, since the unsigned subtraction would wrap. The bytes 00 03 and three
  // more give a block of 3 and move the file on by 5.
  if (file.size() < 2 || file.size() - 2 < static_cast<size_t>(Short(file, 0)))
    Fail(Error::NotAllowed);
  std::string_view block = file.substr(2, Short(file, 0));
  file.remove_prefix(2 + block.size());
  return block;
}

// Returns a value below 0 if the source sorts before the word, 0 if the word is here (`end` is then
// the position after it), and otherwise above 0.
int Compare(const Lexicon::Word& word, const char* at, const char* sourceEnd, bool shortNames,
            const char*& end) {
  bool onlyNameCharacters = true;
  for (size_t i = 0; i < word.text.size(); ++i) {
    char c = word.text[i];
    // A blank in the word matches any number of blanks, even none: "MAX (" fits "MAX(". With short
    // names, blanks may precede every character.
    if (shortNames || c == ' ') {
      while (at < sourceEnd && IsBlank(*at)) ++at;
    }
    if (c == ' ') continue;
    // Only the source is capitalized here, so the word must be in capitals already.
    int difference =
        (at < sourceEnd ? static_cast<uint8_t>(Capital(*at)) : 0) - static_cast<uint8_t>(c);
    if (difference) return difference;
    ++at;
    onlyNameCharacters = onlyNameCharacters && IsNameCharacter(c);
  }
  if (word.flags & kOnlyListed) return 1;
  // FN can be followed directly by any name.
  bool mustEnd = onlyNameCharacters && !shortNames && word.slot != SlotOf(Token::FnFn);
  // Without short names, PRINT isn't found in PRINTER, but a word with "(" may be followed by
  // anything.
  if (mustEnd && at < sourceEnd && (IsNameCharacter(*at) || *at == '$' || *at == '%')) return 1;
  end = at;
  return 0;
}

}  // namespace

Lexicon::Lexicon(std::string_view file) {
  std::string_view entries = TakeBlock(file);
  texts_ = TakeBlock(file);
  std::string_view listed = TakeBlock(file);
  if (listed.size() < grammar::kSlots * 2) Fail(Error::NotAllowed);

  words_.reserve(entries.size() / kWordSize);
  for (size_t at = 0; at + kWordSize <= entries.size(); at += kWordSize) {
    auto byte = [&](size_t i) { return static_cast<uint8_t>(entries[at + i]); };
    Word word;
    size_t text = Short(entries, at + 4);
    // An empty text is refused because the code below reads its first and last character.
    if (byte(3) == 0 || text + byte(3) > texts_.size()) Fail(Error::NotAllowed);
    word.text = std::string_view(texts_).substr(text, byte(3));
    // A second byte of 0 marks a token without prefix: 12 00 is token 12, while 12 34 is token 34
    // after prefix 12.
    word.prefix = byte(1) ? byte(0) : 0;
    word.token = byte(1) ? byte(1) : byte(0);
    word.slot = SlotOf(static_cast<Token>(Two(word.prefix, word.token)));
    word.flags = byte(2);
    words_.push_back(word);
  }
  for (int c = 0; c < 256; ++c) {
    auto begins = [](const Word& word, int first) {
      return static_cast<uint8_t>(word.text[0]) < first;
    };
    // The binary search needs words sorted by first byte. A character that begins no word gets an
    // empty range, as its entry equals the next one.
    first_[c] = static_cast<uint16_t>(std::lower_bound(words_.begin(), words_.end(), c, begins) -
                                      words_.begin());
  }
  first_[256] = static_cast<uint16_t>(words_.size());
  for (const Word& word : words_) {
    const size_t second = word.text.find_first_not_of(' ', 1);
    seconds_ += second == word.text.npos ? '\0' : word.text[second];
  }

  for (size_t slot = 0; slot < grammar::kSlots; ++slot) {
    // The file gives byte offsets into the entries: 12 leads to word 2.
    size_t place = Short(listed, slot * 2) / kWordSize;
    if (place < words_.size()) listed_[slot] = &words_[place];
  }
  for (Word& word : words_) {
    // Links "MAX (" to "MAX", if that is a word too.
    if (word.text.back() != '(' || word.text.size() < 2) continue;
    std::string_view shorter = word.text.substr(0, word.text.size() - 1);
    if (shorter.back() == ' ') shorter.remove_suffix(1);
    for (const Word& other : words_)
      if (other.text == shorter) word.shorter = &other;
  }
}

Lexicon::Found Lexicon::Find(const char* at, const char* end, bool shortNames) const {
  Found found;
  if (at >= end) return found;
  // The newest alias wins, even over a longer word of the table.
  for (size_t i = aliases_.size(); i-- > 0;) {
    if (Compare(aliases_[i]->word, at, end, shortNames, found.end) == 0) {
      found.word = &aliases_[i]->word;
      return found;
    }
  }
  const int c = static_cast<uint8_t>(Capital(*at));
  const size_t behind = first_[c + 1];
  size_t i = first_[c];
  // The last match wins, so a longer word must come after its own beginning. Words with the same
  // second character must be adjacent.
  auto tryAllWith = [&](char second) {
    for (; i < behind && seconds_[i] == second; ++i)
      if (Compare(words_[i], at, end, shortNames, found.end) == 0) found.word = &words_[i];
  };
  tryAllWith('\0');
  const char* next = at + 1;
  while (next < end && IsBlank(*next)) ++next;
  if (next == end) return found;
  const char second = Capital(*next);
  while (i < behind && seconds_[i] != second) ++i;
  tryAllWith(second);
  return found;
}

void Lexicon::AddAlias(std::string_view alias, std::string_view existing) {
  if (alias.empty()) Fail(Error::Length);
  // Blanks in the table are for listings: users write MAX( for "MAX (".
  auto isNamed = [&](const Word& word) {
    auto withoutBlanks = [](std::string_view text) {
      std::string plain;
      std::ranges::remove_copy(text, std::back_inserter(plain), ' ');
      return plain;
    };
    return withoutBlanks(word.text) == withoutBlanks(existing);
  };
  auto word = std::find_if(words_.begin(), words_.end(), isNamed);
  if (word == words_.end()) Fail(Error::TextNotFound);
  auto entry = std::make_unique<Alias>();
  for (char c : alias) entry->text += Capital(c);
  entry->word = *word;
  // The copied word must view the alias's own text, which stays in place when the list grows.
  entry->word.text = entry->text;
  std::erase_if(aliases_, [&](const auto& old) { return old->text == entry->text; });
  aliases_.push_back(std::move(entry));
}

}  // namespace vlt
