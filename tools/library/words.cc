#include "words.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <sstream>

#include "base/bytes.h"
#include "core/grammar.h"
#include "core/lexicon.h"

namespace vlt::library {
namespace {

using grammar::SlotOf;

// Returns true for tokens that the compiler produces itself, from [ and a quote mark and from TABLE
// within a line.
bool IsMadeByCompiler(const Word& word) {
  return word.slot == SlotOf(Token::LitText) || word.slot == SlotOf(Token::Member) ||
         word.slot == SlotOf(Token::WordTable);
}

bool IsLetter(char c) {
  return c >= 'A' && c <= 'Z';
}

// Statements, clause words and operators made of letters are separated by blanks. Statements and
// clause words can also name variables and labels, unless the table says otherwise.
uint8_t Flags(const Word& word, const std::string& names) {
  bool letters = IsLetter(word.text[0]);
  if (word.text == ";") return kBlankAfter;
  if (!letters) return word.text == "!" ? kBlankBefore : 0;
  if (word.kind == "operator") return kBlankBefore | kBlankAfter;
  if (word.kind != "statement" && word.kind != "clause") return 0;
  uint8_t flags = kBlankBefore | kBlankAfter;
  if (names != "none") flags |= kMayBeVariable;
  if (names.empty()) flags |= kMayBeLabel;
  return flags;
}

// Marks the positions where the source may have a blank within a word: after the comma and before
// the = of an option, before the parenthesis of a function, within {ALL}. AND( has none, so that "A
// AND (B)" is the operator.
std::string WithBlanks(const Word& word) {
  std::string text = word.text;
  if (word.kind == "option") text.insert(1, " ");
  if (word.kind == "option" || text == "IOL=") text.insert(text.size() - 1, " ");
  if (word.slot == SlotOf(Token::All)) text.insert(text.size() - 1, " ").insert(1, " ");
  if (word.kind == "function" && text.back() == '(' && text != "AND(")
    text.insert(text.size() - 1, " ");
  return text;
}

}  // namespace

void Complain(const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  std::exit(1);
}

std::vector<Word> ReadWords(std::string_view tsv) {
  std::vector<Word> words;
  std::istringstream lines{std::string(tsv)};
  std::string line;
  std::getline(lines, line);  // skips the headings
  while (std::getline(lines, line)) {
    std::istringstream fields(line);
    std::string kind, token, enumerator, text, names;
    std::getline(fields, kind, '\t');
    std::getline(fields, token, '\t');
    std::getline(fields, enumerator, '\t');
    std::getline(fields, text, '\t');
    std::getline(fields, names, '\t');
    int first = 0, second = 0;
    if (std::sscanf(token.c_str(), "%d %d", &first, &second) < 1 || text.empty())
      Complain("keywords.tsv: " + line);
    Word word{kind, 0, static_cast<uint8_t>(first), static_cast<uint8_t>(second), text, 0};
    int code = second ? Two(first, second) : first;
    word.slot = SlotOf(static_cast<Token>(code));
    word.flags = Flags(word, names);
    // A second word for the same token gets no enumerator.
    if (!enumerator.empty() && std::ranges::find(words, word.slot, &Word::slot) != words.end())
      Complain("keywords.tsv: another word has the number of " + text);
    words.push_back(word);
  }
  return words;
}

const Word* LongestWord(const std::vector<Word>& words, std::string_view text) {
  const Word* longest = nullptr;
  for (const Word& word : words) {
    if (IsMadeByCompiler(word) || !text.starts_with(word.text)) continue;
    if (!longest || word.text.size() > longest->text.size()) longest = &word;
  }
  return longest;
}

std::string LexicalTable(const std::vector<Word>& words) {
  struct Entry {
    const Word* word;
    std::string sorting, text;
  };
  std::vector<Entry> entries;
  for (const Word& word : words) {
    if (!IsMadeByCompiler(word)) entries.push_back({&word, word.text, WithBlanks(word)});
  }
  std::sort(entries.begin(), entries.end(),
            [](const Entry& a, const Entry& b) { return a.sorting < b.sorting; });

  std::string table, texts;
  std::vector<size_t> listed(grammar::kSlots, 0xFFFF);
  for (int prefix : {12, 35, 72, 132, 149, 251, 254}) listed[prefix] = 0xFFFE;
  for (const Entry& entry : entries) {
    const Word& word = *entry.word;
    // If a token has two words, listings show the first one in the list.
    auto sameToken = [&](const Word& other) { return other.slot == word.slot; };
    if (&*std::find_if(words.begin(), words.end(), sameToken) == &word)
      listed[word.slot] = table.size();
    table += static_cast<char>(word.first);
    table += static_cast<char>(word.second);
    table += static_cast<char>(word.flags);
    table += static_cast<char>(entry.text.size());
    AppendBig<uint16_t>(table, texts.size());
    texts += entry.text;
  }
  std::string places;
  for (size_t place : listed) AppendBig<uint16_t>(places, place);

  std::string file;
  for (const std::string& block : {table, texts, places}) {
    AppendBig<uint16_t>(file, block.size());
    file += block;
  }
  return file;
}

}  // namespace vlt::library
