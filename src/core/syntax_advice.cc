/*
 * Turns a failed compile into one sentence of advice. Reading cuts the source line into statements
 * and marks where the compiler stopped; Advisor then tries its rules in a fixed order, and the
 * first text that isn't empty wins. Most rules build a changed line and give it to the caller's
 * `compiles`, so that a proposal is shown only if it would repair the line. Statement, rest and
 * the other parts are views into the caller's source, and offsets come from subtracting their
 * pointers, so they must never point into a copy.
 */
#include "core/syntax_advice.h"

#include <algorithm>
#include <numeric>
#include <regex>
#include <vector>

#include "base/characters.h"
#include "base/text.h"
#include "core/code.h"
#include "core/foreign_syntax.h"
#include "core/lexicon.h"

namespace vlt {
namespace {

// Operators and other signs of foreign languages. The compiler stops before such a sign or, if its
// beginning has a meaning here, within it.
struct ForeignSign {
  std::string_view sign, advice;
};
// The first match wins in OfHabits. So && must stand before &, which would also match where the
// compiler stops at &&.
constexpr ForeignSign kForeignSigns[] = {
    {"'", "Strings have double quotes, \"abc\", and remarks begin with !"},
    {"#", "Remarks begin with !, and PRINT (1) writes to channel 1"},
    {"!=", kUnequalAdvice},
    {"==", "Write a single = for \"equal\""},
    {"**", "Write X^2 for a power"},
    {"//", "Write (X-MOD(X,2))/2 for the whole part"},
    {"\\", "Write (X-MOD(X,2))/2 for the whole part"},
    {"%", "Write X|2, or MOD(X,2), for the remainder"},
    {"&&", "Write AND instead of &&"},
    {"||", "Write OR instead of ||"},
    {"&", "Join strings with +"},
    {"->", "Write a single quote before an object's member: H'Total"},
};

// The $ belongs to the name, so that A$ is read, replaced and reported as a whole.
bool IsNameByte(char c) {
  return IsNameCharacter(c) || c == '$';
}

// The result is a view into the same text. Reading and OfSeparators depend on that when they
// compute offsets from its data pointer.
std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
  return TrimRight(text);
}

// A name in the statement that isn't a word of the language.
struct OwnName {
  // Offset in Reading::statement, not in the source line.
  size_t at;
  std::string text;  // in upper case
  bool isCalled;     // followed by a parenthesis
};

// Splits a source line into statements and finds the one in which the compiler stopped.
class Reading {
 public:
  // Takes each statement that begins at or before `stop`, so the last one taken holds the mistake.
  // In 10 A=1;B= with the stop at the end, A=1 becomes `before` and B= the statement. A stop on a
  // semicolon belongs to the statement that the semicolon ends.
  Reading(std::string_view source, size_t stop) : source_(source) {
    stop = std::min(stop, source.size());
    size_t start = 0;
    while (start < source.size() && IsDigit(source[start])) ++start;  // skips the line number
    bool isQuoted = false;
    // Runs one step past the last character, since the end of the line also ends a statement, even
    // within an open string.
    for (size_t at = start; at <= source.size(); ++at) {
      const bool isEnd = at == source.size() || (!isQuoted && source[at] == ';');
      if (at < source.size() && source[at] == '"') isQuoted = !isQuoted;
      if (!isEnd) continue;
      if (start <= stop) {
        // Skips values that are string literals: in PRINT "a";"b";5 `before` stays PRINT "a" when
        // 5 is the statement, so IsParted still sees the PRINT.
        if (!statement.starts_with('"')) before = statement;
        statement = Trimmed(source.substr(start, at - start));
      }
      start = at + 1;
    }
    hasOpenQuote = isQuoted;
    rest = source.substr(stop);
    // Blanks before the stop are in neither `done` nor `rest`. So `done` may end before `rest`
    // begins, and tests of its last character needn't skip blanks.
    done = TrimRight(source.substr(0, stop));
  }

  // Returns the whole line with `other` in place of the statement.
  std::string With(std::string_view other) const {
    // Requires that the statement is a view into source_. A label that Advisor has cut off stays
    // in the line, because it lies before this offset.
    const auto at = static_cast<size_t>(statement.data() - source_.data());
    std::string line(source_.substr(0, at));
    return line.append(other).append(source_.substr(at + statement.size()));
  }
  std::string With(size_t at, size_t size, std::string_view other) const {
    return With(std::string(statement).replace(at, size, other));
  }

  // Returns the line up to a position in the statement.
  std::string_view Until(size_t at) const {
    // Includes the line number and the earlier statements, so that the result can be compiled as a
    // line.
    return source_.substr(0, static_cast<size_t>(statement.data() - source_.data()) + at);
  }

  std::vector<OwnName> OwnNames(const Lexicon& lexicon) const {
    std::vector<OwnName> names;
    const char* end = statement.data() + statement.size();
    bool isQuoted = false;
    for (size_t at = 0; at < statement.size(); ++at) {
      isQuoted ^= statement[at] == '"';
      if (isQuoted || !IsNameByte(statement[at])) continue;
      std::string name = NameAt(statement.substr(at));
      const size_t behind = at + name.size();
      // The search may read on to the end of the statement, since a word of the language can
      // contain blanks and so be longer than one name.
      const Lexicon::Found word = lexicon.Find(&statement[at], end, false);
      // A word counts only if it covers the whole name. Otherwise a variable such as TOTAL could
      // pass for the word TO.
      const bool isWord = word.word && word.end >= statement.data() + behind;
      if (!isWord && !IsDigit(name[0]))
        names.push_back(
            {at, std::move(name), behind < statement.size() && statement[behind] == '('});
      // The loop adds 1, so the next character read is the one behind the name.
      at = behind - 1;
    }
    return names;
  }
  // Returns the position after the parenthesis that closes the one at `open`, or 0 if none does.
  size_t EndOfCall(size_t open) const {
    // Parentheses within strings don't count. 0 can't be mistaken for a position, because the
    // result is at least open + 1.
    int depth = 0;
    bool isQuoted = false;
    for (size_t at = open; at < statement.size(); ++at) {
      isQuoted ^= statement[at] == '"';
      if (isQuoted) continue;
      depth += (statement[at] == '(') - (statement[at] == ')');
      if (depth == 0) return at + 1;
    }
    return 0;
  }
  // Returns the number of opening minus closing parentheses.
  int OpenParentheses() const {
    // Negative if there are too many closing ones. Only the totals count, so )( gives 0.
    int open = 0;
    bool isQuoted = false;
    for (const char c : statement) {
      isQuoted ^= c == '"';
      if (!isQuoted) open += (c == '(') - (c == ')');
    }
    return open;
  }
  // Tries each split of the sign between `done` and `rest`, with at least its last character in
  // `rest`. For == this finds a stop before the first = and also one between the two, where `done`
  // ends with = and `rest` begins with =.
  bool StopsAt(std::string_view sign) const {
    for (size_t read = 0; read < sign.size(); ++read)
      if (done.ends_with(sign.substr(0, read)) && rest.starts_with(sign.substr(read))) return true;
    return false;
  }
  // Gives "" if the text begins with another character. Digits count as part of a name, so callers
  // that need a real name check the first character.
  static std::string NameAt(std::string_view text) {
    return MapBytes(text.substr(0, std::ranges::find_if_not(text, IsNameByte) - text.begin()),
                    kUpperCase);
  }

  std::string_view statement;  // the statement with the mistake
  std::string_view before;     // the previous statement, ignoring string literals
  // The whole line before and after the position where the compiler stopped.
  std::string_view done, rest;
  // Refers to the whole line, not only to the statement: true if the number of quote marks is odd.
  bool hasOpenQuote = false;

 private:
  std::string_view source_;
};

std::string ForMisfit(const Reading& line, Misfit misfit) {
  switch (misfit) {
    case Misfit::kTextForNumber: {
      std::string_view assignment = line.statement;
      if (Reading::NameAt(assignment) == "LET") assignment = Trimmed(assignment.substr(3));
      const std::string name = Reading::NameAt(assignment);
      const std::string_view behind = Trimmed(assignment.substr(name.size()));
      // The stop must be at the end of the assignment, so that the string is its whole value.
      // N="abc" then gets the advice to use N$, while a stop in the middle of an expression gets
      // the general one.
      const bool isWhole = line.rest.empty() || line.rest[0] == ';' || line.rest[0] == '}';
      if (isWhole && !name.empty() && name.back() != '$' && behind.starts_with('='))
        return "A string can't be stored in the number " + name +
               ": names of string variables end in $, " + name + "$";
      return "A number is needed here, not a string: NUM(A$) converts one";
    }
    case Misfit::kNumberForText:
      return "A string is needed here, not a number: STR(X) converts one";
    case Misfit::kMixed:
      return "A string and a number can't be combined: use STR(X) or NUM(A$)";
    case Misfit::kNone:
      break;
  }
  return "";
}

// Returns the edit distance: how many letters are missing, superfluous, wrong or swapped with their
// neighbour.
int Distance(std::string_view a, std::string_view b) {
  // Three rows of the usual table are enough: the current one, the last one, and the one before it
  // for swapped letters. Row 0 holds 0, 1, 2 and so on, the cost of adding each letter of `b`.
  std::vector<int> beforeLast, last(b.size() + 1), row(b.size() + 1);
  std::iota(last.begin(), last.end(), 0);
  for (size_t i = 1; i <= a.size(); ++i) {
    row[0] = static_cast<int>(i);
    for (size_t j = 1; j <= b.size(); ++j) {
      // The cheapest of three ways: drop a letter of `a`, add one of `b`, or put one in place of
      // the other, which is free if they are equal.
      row[j] = std::min({last[j] + 1, row[j - 1] + 1, last[j - 1] + (a[i - 1] != b[j - 1])});
      // Two swapped neighbours count as one slip: PIRNT is 1 away from PRINT, not 2. The test i >
      // 1 also protects beforeLast, which is empty in the first round.
      if (i > 1 && j > 1 && a[i - 1] == b[j - 2] && a[i - 2] == b[j - 1])
        row[j] = std::min(row[j], beforeLast[j - 2] + 1);
    }
    // Moves the rows up by one. `row` is copied and keeps its size, and the next round overwrites
    // all of it.
    beforeLast = std::exchange(last, row);
  }
  return last.back();
}

// Short names allow fewer slips, since almost any two of them are similar: none below 3
// characters, one for 3 to 5, two from 6 on.
int MostSlips(std::string_view name) {
  return name.size() < 3 ? 0 : name.size() < 6 ? 1 : 2;
}

// Returns the words for which a name may be a typing error, the most similar first.
std::vector<std::string> WordsLike(const Lexicon& lexicon, std::string name, bool isCalled) {
  // The parenthesis takes part in the comparison and in the length. So a called name of two
  // letters may have one slip, but a variable of two letters none.
  if (isCalled) name += '(';
  const int most = MostSlips(name);
  std::vector<std::pair<int, std::string>> found;
  for (const Lexicon::Word& word : lexicon.words()) {
    std::string text;
    // Without its blanks, a word of several parts can match a name that was typed in one piece.
    std::ranges::remove_copy(word.text, std::back_inserter(text), ' ');
    if (text.size() < 3 || !IsLetter(text[0]) || text.ends_with('(') != isCalled) continue;
    const int distance = Distance(name, text);
    // isCalled counts as 1 here and cuts off the parenthesis, which is still in the statement when
    // the caller inserts the word.
    if (distance <= most) found.emplace_back(distance, text.substr(0, text.size() - isCalled));
  }
  // Words at the same distance stay in the order of the lexicon.
  std::ranges::stable_sort(found, {}, &std::pair<int, std::string>::first);
  std::vector<std::string> words;
  for (auto& [distance, text] : found) words.push_back(std::move(text));
  return words;
}

class Advisor {
 public:
  Advisor(std::string_view source, const CompileResult& compiled, const Lexicon& lexicon,
          const std::function<bool(std::string_view)>& compiles)
      : line_(source, compiled.stop),
        misfit_(compiled.misfit),
        lexicon_(lexicon),
        compiles_(compiles) {
    // Must happen in the body, because WithoutLabel uses lexicon_ and compiles_, which are
    // initialized after line_. Without the label, the verb stands at position 0, where the rules
    // look for it.
    line_.statement = WithoutLabel(line_.statement);
    line_.before = WithoutLabel(line_.before);
  }

  std::string Advice() const {
    using Rule = std::string (Advisor::*)() const;
    // The order matters: each rule may assume that the earlier ones found nothing. OfTheRest comes
    // last because its final sentence needs no test and so fits any line.
    for (const Rule rule :
         {&Advisor::OfSeparators, &Advisor::OfSigns, &Advisor::OfHabits, &Advisor::OfNames,
          &Advisor::OfBlocks, &Advisor::OfReservedWords, &Advisor::OfLists}) {
      std::string advice = (this->*rule)();
      if (!advice.empty()) return advice;
    }
    return OfTheRest();
  }

 private:
  std::string OfSeparators() const;
  std::string OfSigns() const;
  std::string OfHabits() const;
  std::string WithoutForeignCalls(const std::vector<OwnName>& names) const;
  std::string OfNames() const;
  std::string OfBlocks() const;
  std::string OfReservedWords() const;
  std::string OfLists() const;
  std::string OfJoinedStatements() const;
  std::string OfTheRest() const;
  std::string FormAtStop() const;
  bool IsParted() const;
  // Also used by OfHabits and OfNames, so that they don't blame a correct name when only the comma
  // before it is missing.
  bool LacksComma() const {
    return !line_.rest.empty() &&
           compiles_(std::string(line_.done) + "," + std::string(line_.rest));
  }
  // The question mark needs its own test, since it isn't part of a name and NameAt returns "" for
  // it.
  static bool Prints(std::string_view statement) {
    const std::string verb = Reading::NameAt(statement);
    return verb == "PRINT" || verb == "INPUT" || statement.starts_with('?');
  }
  static bool HasValues(std::string_view statement) {
    const std::string verb = Reading::NameAt(statement);
    return Prints(statement) || verb == "READ" || verb == "WRITE";
  }
  static std::string Shown(const std::string& line) {
    constexpr size_t kMost = 60;
    return line.size() > kMost ? line.substr(0, kMost) + "..." : line;
  }
  bool IsStatement(std::string_view text) const {  // true if it begins with the word of a statement
    const Lexicon::Found found = lexicon_.Find(text.data(), text.data() + text.size(), false);
    // The table is indexed by the first byte of the token: the prefix of a two-byte token, or else
    // the token itself. If no word was found, the index is 0, Token::None.
    const uint8_t first =
        found.word ? found.word->prefix ? found.word->prefix : found.word->token : 0;
    return kTokenClasses[first] & kStatementToken;
  }
  bool BeginsStatement(std::string_view text) const {
    // Expects text without leading blanks. Then `behind` is shorter than the text only if a name
    // stands at the beginning.
    const std::string_view behind = Trimmed(text.substr(Reading::NameAt(text).size()));
    return behind.size() < text.size() &&
           (IsStatement(text) || !AdviceForForeignStatement(Reading::NameAt(text)).empty() ||
            behind.starts_with('=') || behind.starts_with('('));
  }
  // Keeps END: PRINT 5 and CLS: LOCATE 5,5 whole, where the colon should separate two statements.
  std::string_view WithoutLabel(std::string_view text) const {
    const std::string name = Reading::NameAt(text);
    // The name and the character after it. It is a label only if that is a colon, a letter follows
    // later, the name has no meaning here or as a foreign statement, and the label compiles alone.
    const std::string_view label = text.substr(0, name.size() + 1);
    const std::string_view behind = Trimmed(text.substr(label.size()));
    const bool isLabel = label.ends_with(':') && !behind.empty() && IsLetter(behind[0]) &&
                         !IsWord(text) && AdviceForForeignStatement(name).empty() &&
                         compiles_(label);
    return isLabel ? behind : text;
  }
  // Returns the word of the language for which a name in the statement may be a typing error, or "".
  std::string WordMeantAt(size_t at, const std::string& name, bool isCalled) const {
    // The words come with the most similar first, and the first one that repairs the whole line
    // wins. If the line has a second mistake, no word passes the test.
    for (std::string& word : WordsLike(lexicon_, name, isCalled))
      if (compiles_(line_.With(at, name.size(), word))) return std::move(word);
    return "";
  }
  // True if its first name is a whole word of the language.
  bool IsWord(std::string_view text) const {
    // text[0] is read only after size > 0 has been checked, so an empty text gives false.
    const size_t size = Reading::NameAt(text).size();
    const char* begin = text.data();
    const Lexicon::Found found = lexicon_.Find(begin, begin + text.size(), false);
    return size > 0 && IsLetter(text[0]) && found.word && found.end >= begin + size;
  }

  Reading line_;
  const Misfit misfit_;
  const Lexicon& lexicon_;
  // Only a reference, so the caller's function must outlive the Advisor.
  const std::function<bool(std::string_view)>& compiles_;
};

// In other languages, a colon separates statements. If a statement could end at the first colon,
// that is the reported mistake, whatever else is wrong after it.
std::string Advisor::OfSeparators() const {
  if (IsParted()) return "Separate values with commas; a semicolon ends the statement";
  const std::string_view statement = line_.statement;
  std::string meant;
  bool isQuoted = false, isFound = false;
  int open = 0;
  for (size_t at = 0; at < statement.size(); ++at) {
    const char c = statement[at];
    isQuoted ^= c == '"';
    // Colons in parentheses or brackets are kept, as in DIM A[1:10], because they separate bounds
    // and not statements.
    if (!isQuoted) open += (c == '(' || c == '[') - (c == ')' || c == ']');
    const std::string_view behind = Trimmed(statement.substr(at + 1));
    if (isQuoted || open || c != ':' || !BeginsStatement(behind)) {
      meant += c;
      continue;
    }
    // Tested only at the first colon. If the text before it doesn't compile, the mistake lies
    // further left and another rule must find it.
    if (!isFound && !compiles_(line_.Until(at))) return "";
    isFound = true;
    meant = std::string(Trimmed(meant)) + "; ";
    // Jumps to just before the next statement, so the blanks after the colon are dropped: A=1 :
    // B=2 becomes A=1; B=2.
    at = static_cast<size_t>(behind.data() - statement.data()) - 1;
  }
  return isFound ? "Separate statements with a semicolon: " + Shown(meant) : "";
}

std::string Advisor::OfSigns() const {
  // Must come first: after an open quote the rest of the line counts as a string, and the later
  // tests would misread it.
  if (line_.hasOpenQuote) return "A string has no closing quote mark";
  // Text copied from a letter or web page contains dashes and quote marks that only look like ASCII
  // characters.
  if (!line_.rest.empty() && static_cast<unsigned char>(line_.rest[0]) >= 128)
    return std::string(1, line_.rest[0]) + " has no meaning outside a string";
  const int open = line_.OpenParentheses();
  // Adds all missing parentheses at the end: X=(A+(B is tested as X=(A+(B)). If that doesn't
  // compile, OfLists and OfTheRest can still report the parenthesis after other rules have had
  // their turn.
  if (open > 0 && compiles_(line_.With(std::string(line_.statement) + std::string(open, ')'))))
    return "A ( has no matching )";
  if (line_.done.ends_with('=') && (line_.rest.starts_with('[') || line_.rest.starts_with('{')))
    return "DIM A[1:10] creates an array, and OPEN (1)\"*memory*\" stores values by name";
  return "";
}

std::string Advisor::OfHabits() const {
  const std::string stopped = Reading::NameAt(line_.rest);
  if (const std::string_view foreign = AdviceForForeignWord(stopped);
      !foreign.empty() && !IsWord(line_.rest) && !LacksComma())
    return "Unknown word " + stopped + ": " + std::string(foreign);
  // A copy as std::string, because the regex functions below don't take a string_view.
  const std::string statement(line_.statement), verb = Reading::NameAt(statement);
  const std::string_view foreignVerb = AdviceForForeignStatement(verb);
  // UNTL K=3 isn't a name with a space, but NET PRICE=5 is.
  const bool isMistyped = verb.size() > 3 && !WordMeantAt(0, verb, false).empty();
  const bool beginsWithWord = IsWord(statement) || !foreignVerb.empty() || isMistyped;
  for (const ForeignSyntax& habit : Habits()) {
    // A habit that begins with a name would take a verb for a variable, so it is skipped if the
    // statement begins with a known, foreign or mistyped word.
    if (habit.beginsWithName && beginsWithWord) continue;
    const std::regex typed(habit.typed, std::regex::icase);
    if (!std::regex_match(statement, typed)) continue;
    const std::string meant = std::regex_replace(statement, typed, habit.meant);
    if (!compiles_(line_.With(meant))) continue;
    return (habit.reason.empty() ? "Write " : std::string(habit.reason) + ": ") + Shown(meant);
  }
  // Before = or ( the foreign verb may be a variable or a function, which OfNames judges.
  const std::string_view behindVerb = Trimmed(line_.statement.substr(verb.size()));
  if (!foreignVerb.empty() && !behindVerb.starts_with('=') && !behindVerb.starts_with('('))
    return "Unknown word " + verb + ": " + std::string(foreignVerb);
  // Must come before the table of signs, whose entry for the single quote would give the advice
  // about strings.
  if (line_.done.ends_with(']') && line_.rest.starts_with('\''))
    return "The quote mark follows the array's name: C'[2]Total";
  for (const ForeignSign& sign : kForeignSigns)
    if (line_.StopsAt(sign.sign)) return std::string(sign.advice);
  return "";
}

// Returns the line with a value in place of each call whose name has a meaning in other languages.
std::string Advisor::WithoutForeignCalls(const std::vector<OwnName>& names) const {
  std::string statement;
  size_t done = 0;
  for (const OwnName& name : names) {
    const size_t end = name.isCalled ? line_.EndOfCall(name.at + name.text.size()) : 0;
    // Skips names that aren't called, calls that don't close, and names within a call that was
    // already replaced. If F is foreign, X=F(G(2))+1 becomes X=1+1, and G is passed over.
    if (end == 0 || name.at < done || AdviceForForeignFunction(name.text).empty()) continue;
    statement += line_.statement.substr(done, name.at - done);
    // The value has the type that the name promises, so the replacement causes no new misfit.
    statement += name.text.ends_with('$') ? "\"\"" : "1";
    done = end;
  }
  return line_.With(statement.append(line_.statement.substr(done)));
}

std::string Advisor::OfNames() const {
  const std::vector<OwnName> names = line_.OwnNames(lexicon_);
  // Replaces all foreign calls at once. With two of them in a line, replacing only one would still
  // leave it faulty.
  const bool areCallsForeign = compiles_(WithoutForeignCalls(names));
  // If the compiler stopped in the blanks before the statement, the difference wraps to a huge
  // number, and the test stop < end below is false.
  const auto stop = static_cast<size_t>(line_.rest.data() - line_.statement.data());
  for (const OwnName& name : names) {
    // Any name can be a variable. So the name is the mistake if the line compiles without it.
    const bool isVerb =
        name.at == 0 && !Trimmed(line_.statement.substr(name.text.size())).starts_with('=');
    const size_t end = name.isCalled ? line_.EndOfCall(name.at + name.text.size()) : 0;
    // A name is to blame if it is a verb without an assignment, if it is a foreign call that the
    // stop or the test above points to, if a value in place of its call repairs the line, or if
    // the compiler stopped directly before or after it. So in X=FOO(2)+1, FOO is to blame if X=1+1
    // compiles.
    const bool isCulprit = isVerb ||
                           (end && !AdviceForForeignFunction(name.text).empty() &&
                            (areCallsForeign || (stop > name.at && stop < end))) ||
                           (end && (compiles_(line_.With(name.at, end - name.at, "1")) ||
                                    compiles_(line_.With(name.at, end - name.at, "\"\"")))) ||
                           line_.rest.data() == line_.statement.data() + name.at ||
                           line_.done.data() + line_.done.size() ==
                               line_.statement.data() + name.at + name.text.size();
    if (name.isCalled && name.text.find('.') != name.text.npos)
      return "A period calls nothing: write UPPER(A$), or H'Add(1) for an object's method";
    const std::string_view foreign =
        name.isCalled ? AdviceForForeignFunction(name.text) : AdviceForForeignWord(name.text);
    if (isCulprit && !foreign.empty() && (name.isCalled || !LacksComma()))
      return "Unknown word " + name.text + ": " + std::string(foreign);
    // A plain name is checked even if nothing points to it, because WordMeantAt proposes only a
    // word that repairs the line.
    if (isCulprit || !end)
      if (const std::string word = WordMeantAt(name.at, name.text, name.isCalled); !word.empty())
        return "Unknown word " + name.text + ": did you mean " + word + "?";
    // The compile test alone would also accept FNA(1), so the last condition makes sure that
    // nothing stands between the parentheses.
    if (isCulprit && end && name.text.starts_with("FN") &&
        compiles_(line_.With(name.at, end - name.at, name.text)) &&
        Trimmed(line_.statement.substr(name.at + name.text.size() + 1)).starts_with(')'))
      return "Omit the empty parentheses: " + name.text;
    // A verb is left out, since OfTheRest has a better sentence for it.
    if (isCulprit && end && !isVerb)
      return name.text.ends_with('$') ? "For part of a string, write " + name.text + "(2,3)"
                                      : "Unknown function " + name.text + "()";
  }
  return "";
}

std::string Advisor::OfBlocks() const {
  const std::string verb = Reading::NameAt(line_.statement),
                    done = MapBytes(line_.done, kUpperCase);
  const bool opensBlock = line_.rest.starts_with('{') && !done.empty();
  if (verb == "ELSE") return "ELSE belongs in the line of its IF, or directly after its }";
  // Must come before the test for IF: a line like IF A THEN B=1 ELSE { also has the verb IF, but
  // needs other advice.
  if (opensBlock && done.ends_with("ELSE")) return "If ELSE has a block, THEN needs { } too";
  if ((line_.rest.empty() && done.ends_with("THEN")) || (opensBlock && verb == "IF"))
    return "A block needs { after THEN, and } at its end";
  if (opensBlock) return "Only IF has blocks in { }: loops end with NEXT or WEND";
  return "";
}

// TO, STEP and similar words only occur within statements. If any other name would compile here,
// the word was probably meant as a variable.
std::string Advisor::OfReservedWords() const {
  const std::string word = Reading::NameAt(line_.rest);
  // If the word can be assigned to, it isn't reserved and the mistake is elsewhere.
  if (!IsWord(line_.rest) || compiles_(word + "=1")) return "";
  const std::string done = MapBytes(line_.done, kUpperCase);
  if (done.empty()) return word + " is a reserved word: choose another name for the variable";
  // Start of the last word in `done`. If `done` consists of letters only, npos + 1 gives 0, the
  // whole text.
  const size_t last = done.find_last_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ") + 1;
  const std::string_view before = std::string_view(done).substr(last);
  // After an operator a value is missing, not a better name: in IF A= THEN the stop is at THEN,
  // and `done` ends with =.
  if (before == "AND" || before == "OR" || done.find_last_of("+-*/^=<>") + 1 == done.size())
    return "Something is missing before " + word;
  // One form for each place where a variable can stand: an assignment, a value, the condition of
  // an IF and the counter of a FOR.
  for (const char* name : {"X=1", "X", "X THEN END", "X=1 TO 2"})
    if (compiles_(std::string(line_.done) + ' ' + name))
      return word + " is a reserved word: choose another name for the variable";
  return "";
}

// Returns true if PRINT, INPUT, READ or WRITE is followed by a semicolon and a value.
bool Advisor::IsParted() const {
  const std::string_view statement = line_.statement;
  if (!HasValues(line_.before) || statement.empty() || IsStatement(statement)) return false;
  if (statement[0] == '"') return true;
  const std::string name = Reading::NameAt(statement);
  const std::string_view behind = Trimmed(statement.substr(name.size()));
  if (behind.empty()) return !name.empty() && AdviceForForeignStatement(name).empty();
  // The sign = is absent on purpose: in PRINT A;B=2 the second part is a proper assignment, but in
  // PRINT A;B+2 it is a value.
  return !name.empty() && std::string_view(",:(+-*/^").find(behind[0]) != behind.npos;
}

std::string Advisor::OfLists() const {
  if (line_.rest.ends_with(':'))
    return "Omit the colon: write THEN { ... }, WHILE ... WEND or FOR ... NEXT";
  const std::string_view list = line_.statement.substr(Reading::NameAt(line_.statement).size());
  if (Prints(line_.statement) && Trimmed(list).starts_with("(\""))
    return "Omit the parentheses: they would name a channel";
  // With Misfit::kNone the result is "", and the search goes on to OfTheRest.
  return line_.OpenParentheses() > 0 ? "A ( has no matching )" : ForMisfit(line_, misfit_);
}

// A comma only separates assignments, as in X=5,Y=7. A string that stands alone would be a shell command.
std::string Advisor::OfJoinedStatements() const {
  const auto stop = static_cast<size_t>(line_.rest.data() - line_.statement.data());
  // The last comma at or before the stop. X=5,PRINT X is tested as X=5; PRINT X. Statements that
  // begin with a word of the language are left out, since their commas separate values.
  const size_t comma = line_.statement.rfind(',', stop);
  if (comma == 0 || comma == line_.statement.npos || IsWord(line_.statement)) return "";
  const std::string_view next = Trimmed(line_.statement.substr(comma + 1));
  const std::string meant =
      std::string(line_.statement.substr(0, comma)) + "; " + std::string(next);
  return !next.starts_with('"') && compiles_(line_.With(meant))
             ? "Separate statements with a semicolon: " + Shown(meant)
             : "";
}

// Returns the form of the function in whose parentheses the compiler stopped, or else of the
// statement.
std::string Advisor::FormAtStop() const {
  const size_t stop = line_.rest.data() - line_.statement.data();
  std::string word = Reading::NameAt(line_.statement);
  // Later matches replace earlier ones. An inner call opens after the outer one, so the innermost
  // call around the stop wins. A call is around it if it never closes or closes behind the stop.
  for (size_t at = 0; at < std::min(stop, line_.statement.size()); ++at) {
    const std::string name = Reading::NameAt(line_.statement.substr(at));
    if (name.empty()) continue;
    const size_t open = at + name.size();
    if (open < line_.statement.size() && line_.statement[open] == '(' && !FormOf(name).empty() &&
        open < stop && (line_.EndOfCall(open) == 0 || line_.EndOfCall(open) > stop))
      word = name;
    at = open - 1;
  }
  const std::string_view form = FormOf(word);
  return form.empty() ? "" : word + " is written like this: " + std::string(form);
}

std::string Advisor::OfTheRest() const {
  const std::string verb = Reading::NameAt(line_.statement);
  const bool isWord = IsWord(line_.statement);
  if (const int open = line_.OpenParentheses())
    return open > 0 ? "A ( has no matching )" : "A ) has no matching (";
  // Tries typical endings: a number, a string, a string variable and two values. This works only
  // if the compiler read the whole line.
  for (const char* more : {" 1", " \"a\"", " A$", " 1,1"})
    if (line_.rest.empty() && compiles_(std::string(line_.done) + more))
      return "Something is missing at the end";
  if (LacksComma()) return "A comma is missing before " + std::string(line_.rest.substr(0, 20));
  if (std::string advice = OfJoinedStatements(); !advice.empty()) return advice;
  if (const std::string form = FormAtStop(); !form.empty()) return form;
  // If the text before the stop compiles alone, the rest is superfluous; otherwise it is wrong in
  // this place. The last sentence below depends on this.
  const bool isComplete = compiles_(line_.done);
  if (isComplete && MapBytes(line_.rest, kUpperCase).starts_with(",ERR="))
    return "This statement has no ERR=: write SETERR before it to catch its error";
  if (!isComplete && !verb.empty() && IsLetter(verb[0]) && !isWord &&
      !Trimmed(line_.statement.substr(verb.size())).starts_with('='))
    return verb + " is not a statement";
  if (line_.rest.empty()) return "Something is missing at the end";
  const std::string_view part = line_.rest.substr(0, 20);
  // Text that begins with a quote mark gets no further ones around it.
  const std::string quote = part.starts_with('"') ? "" : "\"";
  return quote + std::string(part) + quote +
         (isComplete ? " is not part of the statement; separate statements with a semicolon"
                     : " is not allowed here");
}

}  // namespace

std::string SyntaxAdvice(std::string_view source, const CompileResult& compiled,
                         const Lexicon& lexicon,
                         const std::function<bool(std::string_view)>& compiles) {
  // The Advisor keeps references to the arguments, but lives only until the end of this
  // expression.
  return Advisor(source, compiled, lexicon, compiles).Advice();
}

// The length of the typed name sets the limit, not that of the word. WNED may stand for WEND: one
// swap, and four letters allow one slip.
bool MayBeTypedFor(std::string_view name, std::string_view word) {
  return Distance(name, word) <= MostSlips(name);
}

}  // namespace vlt
