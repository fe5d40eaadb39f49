// Functions that measure, search, cut, replace, translate and sort strings, or choose one of
// several values.
#include <algorithm>

#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/sort_items.h"
#include "builtins/state.h"
#include "core/first_statement.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

Value Len(Interpreter&, Cursor& c) {
  return static_cast<int64_t>(c.Text().size());
}

Value IsBlank(Interpreter&, Cursor& c) {
  return c.Text().find_first_not_of(' ') == std::string_view::npos;
}

// POS
// -------------------------------------------------------------------------------------------------

// Tests whether the searched string has the given relation to the text at a position.
class PositionTest {
 public:
  PositionTest(std::string_view sought, Token relation) : sought_(sought), relation_(relation) {
    if (IsSet())
      for (char c : sought) members_[static_cast<unsigned char>(c)] = true;
  }

  bool operator()(std::string_view from) const {
    if (relation_ == Token::Colon) return members_[static_cast<unsigned char>(from[0])];
    if (relation_ == Token::Power) return !members_[static_cast<unsigned char>(from[0])];
    int order = sought_.compare(0, from.size(), from.substr(0, sought_.size()));
    // At the end of the text, a rest that is too short counts as greater.
    if (order == 0 && from.size() < sought_.size()) order = -1;
    return Holds(relation_, order);
  }

 private:
  bool IsSet() const { return relation_ == Token::Colon || relation_ == Token::Power; }

  std::string_view sought_;
  Token relation_;
  bool members_[256] = {};
};

// Returns a position from 1 on, or the number of occurrences if `wanted` is 0.
int64_t FindEqual(std::string_view text, std::string_view sought, int64_t wanted) {
  int64_t count = 0;
  for (size_t at = 0; (at = text.find(sought, at)) != text.npos; ++at)
    if (++count == wanted) return static_cast<int64_t>(at) + 1;
  return wanted ? 0 : count;
}

int64_t FindByTest(std::string_view text, const PositionTest& test, int64_t step, int64_t wanted) {
  int64_t length = static_cast<int64_t>(text.size());
  int64_t count = 0;
  for (int64_t at = step > 0 ? 0 : length + step; at >= 0 && at < length; at += step)
    if (test(text.substr(at)) && ++count == wanted) return at + 1;
  return wanted ? 0 : count;
}

Value Pos(Interpreter& in, Cursor& c) {
  std::string_view sought = c.Text();
  Token relation = c.Take();
  std::string_view text = c.Text();
  int64_t step = 1, wanted = 1;
  if (c.Accept(Token::Comma)) {
    step = c.Integer();
    if (step == 0) RaiseError(in, Error::Range);
    if (c.Accept(Token::Comma)) wanted = c.Integer(0, -1);
  }
  if (sought.empty() || text.empty()) return 0;
  if (relation == Token::Equal && step == 1) return FindEqual(text, sought, wanted);
  return FindByTest(text, PositionTest(sought, relation), step, wanted);
}

// Substrings
// -------------------------------------------------------------------------------------------------

Value Mid(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  const int64_t size = static_cast<int64_t>(text.size());
  c.Expect(Token::Comma);
  int64_t from = c.Integer();
  if (from == 0) RaiseError(in, Error::Range);
  from = from > 0 ? from - 1 : size + from;
  int64_t to = size;
  bool isCut = from < 0;
  from = std::max<int64_t>(from, 0);
  if (c.Accept(Token::Comma)) {
    to = from + c.Integer();
    if (to < from) std::swap(from, to);
  }
  isCut |= from < 0 || from > size || to > size;
  if (isCut && c.At(Token::OptErr)) RaiseError(in, Error::Substring);
  from = std::clamp<int64_t>(from, 0, size);
  return text.substr(from, std::clamp(to, from, size) - from);
}

Value Replace(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  c.Expect(Token::Comma);
  std::string_view old = c.Text();
  c.Expect(Token::Comma);
  std::string_view fresh = c.Text();
  int64_t wanted = c.Accept(Token::Comma) ? c.Integer() : 0;
  if (old.empty()) RaiseError(in, Error::Length);

  int64_t count = 0;
  for (size_t at = 0; (at = text.find(old, at)) != text.npos; at += old.size()) ++count;
  const bool all = wanted == 0;
  if (wanted < 0) wanted += count + 1;
  if (count == 0 || wanted > count || (wanted <= 0 && !all)) return text;

  int64_t grown = static_cast<int64_t>(fresh.size()) - static_cast<int64_t>(old.size());
  size_t length = text.size() + grown * (all ? count : 1);
  if (length > kTextLimit) RaiseError(in, Error::Length);
  char* result = in.scratch.Allocate(length);
  char* to = result;
  size_t done = 0, at = 0;
  for (int64_t i = 1; (at = text.find(old, at)) != text.npos; ++i) {
    if (all || i == wanted) {
      to = std::copy(&text[done], &text[at], to);
      to = std::copy(fresh.begin(), fresh.end(), to);
      done = at + old.size();
      if (!all) break;
    }
    at += old.size();
  }
  std::copy(text.begin() + done, text.end(), to);
  return std::string_view(result, length);
}

// Tables
// -------------------------------------------------------------------------------------------------

std::string_view TableLine(Interpreter& in, Cursor& c) {
  const Line& line = c.InLine().program->LineAt(c.LineOnly().number);
  const uint8_t* statement = FirstStatement(line);
  if (!IsAt(statement, Token::Table)) RaiseError(in, Error::LineNumber);
  return TextAt(statement + 1, line.End());
}

std::string_view Exchange(Interpreter& in, std::string_view text, std::string_view from,
                          std::string_view to) {
  if (from.size() != to.size()) RaiseError(in, Error::Length);
  ByteTable table;
  for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<char>(i);
  // If `from` contains a byte twice, its first position counts.
  for (size_t i = from.size(); i-- > 0;) table[static_cast<unsigned char>(from[i])] = to[i];
  return in.scratch.Copy(MapBytes(text, table));
}

Value Choose(Interpreter& in, Cursor& c, int64_t index) {
  if (index < 0) RaiseError(in, Error::Range);
  for (; c.Accept(Token::Comma); --index) {
    if (index == 0) return c.Any();
    c.Skip();
  }
  RaiseError(in, Error::Range);
}

Value Tbl(Interpreter& in, Cursor& c) {
  Value first = c.Any();
  if (!first.IsText()) return Choose(in, c, ToInt64(first.number));
  if (c.Accept(Token::OptTbl)) return in.scratch.Copy(TranslateBytes(first.text, TableLine(in, c)));
  c.Expect(Token::Comma);
  std::string_view table = c.Text();
  if (table.empty()) RaiseError(in, Error::Length);
  if (c.Accept(Token::Comma)) return Exchange(in, first.text, table, c.Text());
  return in.scratch.Copy(TranslateBytes(first.text, table));
}

Value IndexOf(Interpreter& in, Cursor& c) {
  Value sought = c.Any();
  for (int place = 1; c.Accept(Token::Comma); ++place) {
    Value value = c.Any();
    if (value.IsText() != sought.IsText()) RaiseError(in, Error::ValueKind);
    if (sought.IsText() ? value.text == sought.text
                        : Compare(in.arithmetic, value.number, sought.number) == 0)
      return place;
  }
  return 0;
}

// TRANSFORM
// -------------------------------------------------------------------------------------------------

enum TransformStep {
  kTrimStart = 1,
  kTrimEnd = 2,
  kToUpper = 4,
  kToLower = 8,
  kHideUnprintable = 16,
  kJoinPads = 32,
  kLocalize = 64,
  kUnlocalize = 128,
  kCapitalize = 256,
  kDropAccents = 512,
};

constexpr char kSharpS = '\xDF';  // a letter that has no capital

std::string Transform(const Interpreter& in, std::string_view text, int steps, char pad) {
  const BuiltinsState& tables = *in.builtins;
  if (steps & kTrimStart) text = TrimLeft(text, pad);
  if (steps & kTrimEnd) text = TrimRight(text, pad);
  std::string result;
  result.reserve(text.size());
  bool inWord = false;
  for (char c : text) {
    if (steps & kToUpper) c = MapByte(c, tables.upper);
    if (steps & kToLower) c = MapByte(c, tables.lower);
    if ((steps & kHideUnprintable) && (c < 32 || c > 126)) c = pad;
    if ((steps & kJoinPads) && c == pad && !result.empty() && result.back() == pad) continue;
    if (steps & kCapitalize) {
      c = MapByte(c, inWord ? tables.lower : tables.upper);
      inWord = MapByte(c, tables.lower) != MapByte(c, tables.upper) || c == kSharpS;
    }
    if (steps & kDropAccents) c = MapByte(c, tables.plain);
    result += c;
  }
  if (steps & kLocalize) LocalizeNumberText(in.arithmetic, result);
  if (steps & kUnlocalize) UnlocalizeNumberText(in.arithmetic, result);
  return result;
}

Value TransformText(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Star))
    return std::string_view(in.builtins->plain.data(), in.builtins->plain.size());
  std::string_view text = c.Text();
  while (c.Accept(Token::Comma)) {
    int steps = c.Integer(0, 4096);
    std::string_view pad = c.Accept(Token::Colon) ? c.Text() : " ";
    text = in.scratch.Copy(Transform(in, text, steps, pad.empty() ? ' ' : pad[0]));
  }
  return text;
}

Value SortItems(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  Value by = std::string_view();
  char separator = static_cast<char>(in.parameters[param::kFieldSeparator]);
  if (c.Accept(Token::Comma))
    by = c.Any();
  else
    by.text = {&separator, 1};
  if (text.empty()) return text;
  if (!by.IsText()) return in.scratch.Copy(SortFixedItems(text, ToInt64(by.number)));
  if (by.text.empty()) RaiseError(in, Error::Length);
  return in.scratch.Copy(SortDelimitedItems(text, by.text[0]));
}

Value Match(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  if (c.Accept(Token::Comma))
    in.pattern.Compile(c.Text(), in.parameters[param::kPatternOfElements] ? PatternSyntax::kElements
                                                                          : PatternSyntax::kGroups);
  return MatchText(in, text);
}

}  // namespace

void RegisterStringFunctions(HandlerTables& t) {
  t.Set(Token::FnLen, Len, Kind::Number);
  t.Set(Token::FnIsBlank, IsBlank, Kind::Number);
  t.Set(Token::FnPos, Pos, Kind::Number);
  t.Set(Token::FnMid, Mid, Kind::Text);
  t.Set(Token::FnReplace, Replace, Kind::Text);
  t.Set(Token::FnTbl, Tbl, Kind::Either);
  t.Set(Token::FnIndexOf, IndexOf, Kind::Number);
  t.Set(Token::FnTransform, TransformText, Kind::Text);
  t.Set(Token::FnSortItems, SortItems, Kind::Text);
  t.Set(Token::FnMatch, Match, Kind::Number);
}

}  // namespace vlt
