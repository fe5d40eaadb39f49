#include "core/uncompiled_lines.h"

#include <algorithm>
#include <vector>

#include "base/characters.h"
#include "base/text.h"
#include "core/code.h"
#include "core/first_statement.h"
#include "core/lexicon.h"
#include "core/source.h"
#include "core/syntax_advice.h"

namespace vlt {
namespace {

std::string_view FirstWord(std::string_view text) {
  return text.substr(0, std::ranges::find_if_not(text, IsNameCharacter) - text.begin());
}

std::string_view WordOf(const Interpreter& in, Token statement) {
  const Lexicon::Word* word = in.lexicon ? in.lexicon->WordOf(grammar::SlotOf(statement)) : nullptr;
  return word ? TrimRight(word->text) : "\n";  // never found in a line
}

// Returns true if the text begins with the word, even if that is misspelled: WENDD, WNED, END
// SWITCH. But NEXTNO=5 has nothing to do with NEXT.
bool IsLike(const Interpreter& in, std::string_view text, std::string_view word) {
  const std::string_view name = FirstWord(text), behind = TrimLeft(text.substr(name.size()));
  if (name.empty() || EqualIgnoringCase(name, word)) return !name.empty();
  if (!in.lexicon) return false;
  if (!behind.empty() && std::string_view("$%=[").find(behind[0]) != behind.npos) return false;
  std::string joined(text.substr(0, word.size()));
  std::ranges::replace(joined, ' ', '_');
  if (EqualIgnoringCase(joined, word)) return true;
  const Lexicon::Found known = in.lexicon->Find(name.data(), name.data() + name.size(), false);
  return !known.word && MayBeTypedFor(MapBytes(name, kUpperCase), word);
}

// Returns true if only other characters follow THEN or ELSE: a brace was left out, or mistyped.
bool LacksBrace(std::string_view statement) {
  while (!statement.empty() && !IsNameCharacter(statement.back())) statement.remove_suffix(1);
  return EndsIgnoringCase(statement, "THEN") || EndsIgnoringCase(statement, "ELSE");
}

// The statements and braces of a text, without its strings and remarks. Colons also count as
// separators, as in other languages.
struct Outline {
  explicit Outline(std::string_view text) {
    // Only the end of a block can begin like this. Its brace is missing or mistyped.
    const bool beginsElse =
        EqualIgnoringCase(FirstWord(text), "ELSE") && text.find('{') != text.npos;
    if (text.starts_with(')') || text.starts_with(']') || beginsElse) braces += '}';
    size_t start = 0;
    for (size_t at = 0; at <= text.size(); ++at) {
      const char c = at < text.size() ? text[at] : ';';
      if (c == '"') hasOpenQuote = !hasOpenQuote;
      if (hasOpenQuote && at < text.size()) continue;
      const bool isRemark = c == '!' && !text.substr(at).starts_with("!=");
      if (!isRemark && std::string_view("{};:").find(c) == std::string_view::npos) continue;
      statements.push_back(TrimLeft(text.substr(start, at - start)));
      if (c == '{' || c == '}')
        braces += c;
      else if (LacksBrace(statements.back()))
        braces += '{';
      if (isRemark || EqualIgnoringCase(FirstWord(statements.back()), "REM")) return;
      start = at + 1;
    }
  }

  std::vector<std::string_view> statements;
  std::string braces;
  bool hasOpenQuote = false;
};

bool Closes(const Interpreter& in, std::string_view statement, Token close, Token open) {
  if (!IsLike(in, statement, WordOf(in, close))) return false;
  const std::string_view behind = TrimLeft(statement.substr(FirstWord(statement).size()));
  const bool isRecord = BeginsIgnoringCase(behind, WordOf(in, Token::Record));
  return close != Token::Next || isRecord == (open == Token::Select);
}

}  // namespace

void RaiseUnreadable(Interpreter& in, const Line& line) {
  std::string advice = ShownLine(in, line);
  if (const std::string reason = FaultOf(in, line).advice; !reason.empty()) advice += '\n' + reason;
  RaiseErrorWithHint(in, Error::Syntax, std::move(advice));
}

bool BeginsLike(const Interpreter& in, const Line& line, Token statement) {
  const std::string_view word = WordOf(in, statement);
  return IsLike(in, UnreadableText(line), word) || IsLike(in, UnreadableStatement(line), word);
}

int PassUnreadable(Interpreter& in, const Line& line, Token close, Token open, int depth) {
  const std::string_view text = UnreadableText(line);
  const Outline outline(text);
  if (open == Token::OpenBrace) {
    if (outline.hasOpenQuote && text.find_first_of("{}") != text.npos) RaiseUnreadable(in, line);
    for (const char brace : outline.braces) {
      if (brace == '}' && depth == 0) RaiseUnreadable(in, line);
      depth += brace == '{' ? 1 : -1;
    }
    return depth;
  }
  for (const std::string_view statement : outline.statements) {
    if (EqualIgnoringCase(FirstWord(statement), WordOf(in, open))) ++depth;
    if (Closes(in, statement, close, open) && depth-- == 0) RaiseUnreadable(in, line);
  }
  return depth;
}

}  // namespace vlt
