#include "core/syntax_advice.h"

#include <algorithm>
#include <vector>

#include "base/characters.h"
#include "base/text.h"

namespace vlt {
namespace {

// Words of other languages that people try first.
struct ForeignWord {
  std::string_view word, advice;
};
constexpr ForeignWord kForeignWords[] = {
    {"LEFT$", "the first 3 characters of A$ are A$(1,3)"},
    {"RIGHT$", "the last 3 characters of A$ are MID(A$,-3)"},
    {"MID$", "3 characters of A$ from the second on are A$(2,3), or MID(A$,2,3)"},
    {"UCASE$", "capitals are UPPER(A$)"},
    {"LCASE$", "small letters are LOWER(A$)"},
    {"TRIM$", "blanks at both ends go by STRIP(A$)"},
    {"STR$", "a number as text is STR(X)"},
    {"CHR$", "the character 65 is CHR(65)"},
    {"INSTR", "the place of \"b\" in A$ is POS(\"b\"=A$)"},
    {"VAL", "a text as number is NUM(A$)"},
    {"MOD", "the remainder is X|Y, or MOD(X,Y)"},
    {"DO", "loops are WHILE ... WEND and REPEAT ... UNTIL"},
    {"LOOP", "loops are WHILE ... WEND and REPEAT ... UNTIL"},
    {"ELSEIF", "write ELSE IF"},
    {"ELIF", "write ELSE IF"},
    {"ENDIF", "a block ends with }, a line's IF with END_IF"},
    {"SUB", "functions are made by DEF FN, subroutines by a label and RETURN"},
    {"FUNCTION", "functions are made by DEF FN"},
    {"IMPORT", "programs call each other by CALL"},
    {"CLS", "the screen is emptied by PRINT 'CS',"},
    {"SLEEP", "a pause of 2 seconds is WAIT 2"},
    {"HELP", "QUIT leaves the prompt, docs/language.md has every word"},
};

// Signs of other languages. The compiler stops in front of one or, where its beginning has a meaning, inside.
constexpr ForeignWord kForeignSigns[] = {
    {"'", "Texts stand in double quotes: \"abc\""},
    {"#", "Remarks begin with !, and PRINT (1) writes to channel 1"},
    {"!=", "\"Not equal\" is <>; ! begins a remark"},
    {"==", "\"Equal\" is a single ="},
    {"**", "A power is X^2"},
    {"//", "The whole part is INT(X/2)"},
    {"%", "The remainder is X|2, or MOD(X,2)"},
    {"&&", "\"And\" is AND"},
    {"||", "\"Or\" is OR"},
    {"&", "Texts are joined by +"},
};

bool IsNameByte(char c) {
  return IsNameCharacter(c) || c == '$';
}

std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  return TrimRight(text);
}

// The source cut into its statements, with the one in which the compiler came to a halt.
class Reading {
 public:
  Reading(std::string_view source, size_t stop) : stop_(std::min(stop, source.size())) {
    size_t start = 0;
    while (start < source.size() && IsDigit(source[start])) ++start;  // the line's number
    bool isQuoted = false;
    for (size_t at = start; at <= source.size(); ++at) {
      const bool isEnd = at == source.size() || (!isQuoted && source[at] == ';');
      if (at < source.size() && source[at] == '"') isQuoted = !isQuoted;
      if (!isEnd) continue;
      if (start <= stop_) {
        before = statement;
        statement = Trimmed(source.substr(start, at - start));
      }
      start = at + 1;
    }
    hasOpenQuote = isQuoted;
    rest = source.substr(stop_);
    done = TrimRight(source.substr(0, stop_));
  }

  // Names that look like words: where the compiler stopped, at the start of the statement, and those of functions.
  std::vector<std::string> Words() const {
    std::vector<std::string> words = {NameAt(rest), NameAt(statement)};
    bool isQuoted = false;
    for (size_t at = 0; at < statement.size(); ++at) {
      isQuoted ^= statement[at] == '"';
      if (isQuoted || !IsNameByte(statement[at])) continue;
      std::string name = NameAt(statement.substr(at));
      at += name.size();
      if (at < statement.size() && statement[at] == '(') words.push_back(std::move(name));
      --at;
    }
    return words;
  }
  bool StopsAt(std::string_view sign) const {
    for (size_t read = 0; read < sign.size(); ++read)
      if (done.ends_with(sign.substr(0, read)) && rest.starts_with(sign.substr(read))) return true;
    return false;
  }
  static std::string NameAt(std::string_view text) {
    return MapBytes(text.substr(0, std::ranges::find_if_not(text, IsNameByte) - text.begin()),
                    kUpperCase);
  }

  std::string_view statement, before;  // the one with the mistake, and the one in front of it
  std::string_view done, rest;         // of the whole line
  bool hasOpenQuote = false;

 private:
  size_t stop_;
};

std::string ForMisfit(const Reading& line, Misfit misfit) {
  switch (misfit) {
    case Misfit::kTextForNumber: {
      const std::string name = Reading::NameAt(line.statement);
      const std::string_view behind = Trimmed(line.statement.substr(name.size()));
      const bool isWhole = line.rest.empty() || line.rest[0] == ';' || line.rest[0] == '}';
      if (isWhole && !name.empty() && name.back() != '$' && behind.starts_with('='))
        return "A text does not go into the number " + name + ": variables for texts end in $, " +
               name + "$";
      return "A text stands where a number is needed: NUM(A$) makes one";
    }
    case Misfit::kNumberForText:
      return "A number stands where a text is needed: STR(X) makes one";
    case Misfit::kMixed:
      return "A text and a number do not go together: STR(X) makes a text, NUM(A$) a number";
    case Misfit::kNone:
      break;
  }
  return "";
}

}  // namespace

std::string SyntaxAdvice(std::string_view source, const CompileResult& compiled,
                         const std::function<bool(std::string_view)>& compiles) {
  const Reading line(source, compiled.stop);
  if (line.hasOpenQuote) return "A text has no quote mark at its end";
  // Out of a letter or a page come dashes and quote marks that only look like signs.
  if (!line.rest.empty() && static_cast<unsigned char>(line.rest[0]) >= 128)
    return std::string(1, line.rest[0]) + " means nothing outside of a text";
  for (const ForeignWord& sign : kForeignSigns)
    if (line.StopsAt(sign.word)) return std::string(sign.advice);
  for (const std::string& word : line.Words())
    for (const ForeignWord& foreign : kForeignWords)
      if (foreign.word == word) return word + " is no word here: " + std::string(foreign.advice);
  if (line.done.ends_with('=') && (line.rest.starts_with('[') || line.rest.starts_with('{')))
    return "Lists are made by DIM A[1:10], and OPEN (1)\"*memory*\" keeps values by name";
  const std::string verb = Reading::NameAt(line.statement), done = MapBytes(line.done, kUpperCase);
  const bool opensBlock = line.rest.starts_with('{') && !done.empty();
  if (verb == "ELSE")
    return "ELSE stands in the line of its IF, or directly behind the } of its block";
  if (opensBlock && done.ends_with("ELSE")) return "Where ELSE has a block, THEN needs { } too";
  if ((line.rest.empty() && done.ends_with("THEN")) || (opensBlock && verb == "IF"))
    return "A block needs { behind THEN, and } at its end";
  if (opensBlock) return "Only IF has blocks in { }: loops end with NEXT or WEND";

  // TO, STEP and their like stand inside of statements. Where any other name would do, one was meant for a variable.
  const std::string word = Reading::NameAt(line.rest);
  if (!word.empty() && IsLetter(word[0]) && !compiles(word + "=1"))
    for (const char* name : {"X=1", "X", "X THEN END", "X=1 TO 2"})
      if (compiles(std::string(line.done) + ' ' + name))
        return word + " is a word of the language: a variable needs another name";

  if (line.rest.ends_with(':'))
    return "No colon: blocks are IF ... THEN { ... }, loops WHILE ... WEND and FOR ... NEXT";

  const auto prints = [](std::string_view statement) {
    const std::string verb = Reading::NameAt(statement);
    return verb == "PRINT" || verb == "INPUT" || statement.starts_with('?');
  };
  const std::string_view list = line.statement.substr(Reading::NameAt(line.statement).size());
  if (prints(line.statement) && Trimmed(list).starts_with("(\""))
    return "Parentheses behind the word name a channel: leave them out";
  const bool isValue = std::ranges::all_of(line.statement, IsNameByte);
  if (prints(line.before) && isValue)
    return "Values are parted by commas; a semicolon ends the statement";
  if (std::string advice = ForMisfit(line, compiled.misfit); !advice.empty()) return advice;
  // A word that only lacks its operand is one.
  const bool isWord = compiles(std::string(line.done) + " 1");
  if (isValue && !isWord && !line.statement.empty() && line.rest.empty())
    return std::string(line.statement) + " is no statement";
  if (!line.rest.empty() && compiles(line.done))
    return '"' + std::string(line.rest.substr(0, 20)) +
           "\" is no part of the statement; two statements are parted by a semicolon";
  return "";
}

}  // namespace vlt
