/*
 * Builds the SQL text and values of the statements that read and change one table; running them is
 * left to the caller. orders_ gives each key its columns, completed by those of key 0, and a Place
 * holds one value for each of them in that order. Select begins most of the reading statements,
 * the Add methods append conditions, and AddOrder and Limit come last, as SQL demands. Beyond is
 * the centre: it divides the rows behind a place into steps, each with a condition simple enough
 * for an index.
 */
#include "sql/engine/table.h"

#include <algorithm>
#include <utility>

#include "base/characters.h"
#include "base/text.h"
#include "sql/client/literal.h"
#include "sql/engine/packed.h"

namespace vlt::sql {
namespace {

// Returns a column in the form in which its values come complete.
std::string WholeForm(const Column& column, const Database& database) {
  const ColumnFacts& facts = column.facts;
  if (facts.isLiteral) return database.AsLiteral(column.quoted);
  // The first form that fits wins, so a column that is both a day and a moment gets the form of a
  // day.
  return column.quoted + std::string(facts.isSingle                           ? database.wholeSingle
                                     : facts.type == ColumnFacts::Type::kDate ? database.wholeDay
                                     : facts.isMoment                         ? database.wholeMoment
                                                                              : "");
}

// Adds a number to a statement for a database file, which might otherwise compare it as a string. With the "+" before
// CAST, the comparison remains exact and can use an index.
void AddNumber(Statement& s, const std::string& number) {
  s += "+CAST(";
  s.Add(number, ValueKind::kNumber);
  s += " AS NUMERIC)";
}

bool IsInteger(std::string_view text) {
  if (text.starts_with('-')) text.remove_prefix(1);
  return !text.empty() && std::ranges::all_of(text, IsDigit);
}

// For a place between values, only its side decides whether rows with the value belong there.
std::string Comparison(bool isLess, bool takesEqual, const Value& value) {
  // With kBehindValue, "less" becomes "<=" and "greater" becomes ">", since the value itself lies
  // before the place. With a place before the value, they become "<" and ">=".
  if (IsBetweenValues(value)) takesEqual = isLess == (value->form == Content::Form::kBehindValue);
  return std::string(isLess ? " <" : " >") + (takesEqual ? "= " : " ");
}

// Returns false only if every database distinguishes the two. Some regard "ä" as "a", "ß" as "ss" or "a-b" as "ab".
bool MayBeEqual(std::string_view a, std::string_view b) {
  constexpr auto isForeign = [](char c) { return (c & 0x80) != 0; };
  const auto sureBegin = [](std::string_view text) {
    const auto end = std::ranges::find_if(text, isForeign);
    std::string letters = MapBytes({text.begin(), end}, kLowerCase);
    std::erase_if(letters, [](char c) { return !IsLetter(c) && !IsDigit(c); });
    return letters;
  };
  const std::string left = sureBegin(a), right = sureBegin(b);
  // "a-b" and "AB" both shrink to "ab" and may be equal. With foreign letters, only the part
  // before the first one is sure: "Maß" leaves "ma", with which "mass" begins, so these may be
  // equal, too. "Tür" leaves "t" and can't be "Bar".
  if (std::ranges::none_of(a, isForeign) && std::ranges::none_of(b, isForeign))
    return left == right;
  return left.starts_with(right) || right.starts_with(left);
}

}  // namespace

std::string Table::NameFor(const Options& options, const Database& database, const Prefix& prefix) {
  // Quotes of "[]" turn the schema dbo and the table ITEMS into "[dbo].[ITEMS]". A single quote
  // character serves on both sides.
  auto quote = [&](const std::string& name) {
    if (!options.quotes.empty()) return options.quotes.front() + name + options.quotes.back();
    return options.tableIsExact ? ExactName(name, database, prefix.quotesAll)
                                : QuoteName(name, database, prefix.quotesAll);
  };
  return (options.schema.empty() ? "" : quote(options.schema) + '.') + quote(options.table);
}

Table::Table(const Options& options, const std::vector<ColumnFacts>& facts,
             const Database& database, const Prefix& prefix, const Paging& paging,
             const Arithmetic& arithmetic)
    : layout_(options, facts, database, prefix, arithmetic),
      database_(database),
      paging_(paging),
      name_(NameFor(options, database, prefix)),
      plainName_(options.table),
      indexHint_(options.indexHint),
      extractInside_(options.extract ? "" : database.extractInside),
      extract_(options.extract ? "" : database.extract) {
  // "$" at the beginning says that the words stand at the end.
  if (options.extract && options.extract->starts_with('$'))
    extract_ = options.extract->substr(1);
  else if (options.extract)
    (prefix.holdsBehindTable ? extractInside_ : extract_) = *options.extract;
  for (const Column& column : layout_.Columns())
    columns_.append(columns_.empty() ? "" : ",").append(WholeForm(column, database));
  for (const Key& key : layout_.Keys()) {
    // If key 1 has the column B and key 0 the column A, the order of key 1 is B, A. So rows with
    // the same B still have a fixed order, and a place in it means one row.
    std::vector<Key::Segment> order = key.segments;
    for (const Key::Segment& segment : layout_.Keys()[0].segments)
      if (std::ranges::find(order, segment.column, &Key::Segment::column) == order.end())
        order.push_back(segment);
    orders_.push_back(std::move(order));
  }
}

// Reuses the strings of the place, since this is done for every row that is read.
void Table::SetPlace(Place& place, size_t key, const sql::Rows& rows, size_t row) const {
  const auto& order = orders_[key];
  place.resize(order.size());
  for (size_t i = 0; i < order.size(); ++i) {
    // A text column that takes no NULL can still return one, where a database regards an empty
    // string as NULL. It becomes "" here, so that later conditions compare with a string. A value
    // that the answer gives inexactly is taken from Whole instead.
    const auto value = rows.At(row, order[i].column);
    const Column& column = ColumnOf(order[i]);
    if (rows.IsLossy(row, order[i].column))
      place[i] = rows.Whole(row, order[i].column);
    else if (!value && (column.facts.takesNull || column.facts.type != ColumnFacts::Type::kText))
      place[i].reset();
    else if (place[i])
      place[i]->SetBytes(value.value_or(""));
    else
      place[i].emplace(value.value_or(""));
  }
}

bool Table::MayBeAlike(size_t key, const sql::Rows& rows, size_t row, size_t other) const {
  // A single column that surely differs is enough to tell the rows apart, and that includes the
  // columns of key 0.
  return std::ranges::all_of(orders_[key], [&](const Key::Segment& segment) {
    return MayBeEqual(rows.At(row, segment.column).value_or(""),
                      rows.At(other, segment.column).value_or(""));
  });
}

Statement Table::Select(size_t rows, int key, bool isHeld) const {
  // 0 rows means no limit, and then the head is the one without paging. A database counts rows
  // either here, before the columns, or at the end by Limit, so callers give both the same number.
  Statement s(rows ? paging_.head : Paging().head);
  if (rows && !paging_.first.empty()) ((s += paging_.first) += std::to_string(rows)) += " ";
  if (key >= 0) {
    // The hint names an index that was given with the key, or that is named by a rule.
    std::string index = layout_.Keys()[static_cast<size_t>(key)].indexName;
    if (index.empty() && !indexHint_.empty()) {
      index = indexHint_;
      // The rule "%s_K%d" gives ITEMS_K2 for key 2 of ITEMS. Only the first of each mark is
      // replaced.
      if (const size_t at = index.find("%s"); at != index.npos) index.replace(at, 2, plainName_);
      if (const size_t at = index.find("%d"); at != index.npos)
        index.replace(at, 2, std::to_string(key));
    }
    if (!index.empty() && index.find("*/") == index.npos)
      (((s += "/*+ INDEX(") += name_) += " " + index) += ") */ ";
  }
  ((s += columns_) += " FROM ") += name_;
  return isHeld ? s += extractInside_ : s;
}

void Table::Limit(Statement& s, size_t rows) const {
  if (!paging_.last.empty()) ((s += paging_.last) += std::to_string(rows)) += paging_.end;
}

// Adds a value in the form that its column needs.
void Table::AddValue(Statement& s, const Column& column, const Value& value) const {
  // Bits are sent as text, and the database converts them to a number. NULL and the place behind
  // all values can't be converted and go on below.
  if (column.facts.isBits && value && !IsBehindAll(value)) {
    s += "CAST(";
    s.Add(value, ValueKind::kText);
    s += " AS UNSIGNED)";
    return;
  }
  // In a column of years, MariaDB regards "0" as 2000, and "0000" as no year. In other columns of numbers, both are the
  // same.
  if (!database_.types.empty() && column.IsNumber() && value == "0")
    return s.Add("0000", ValueKind::kNumber);
  if (!column.facts.isLiteral || !value || IsBehindAll(value))
    return s.Add(value, layout_.Values().KindOf(column));
  // In such a column, each value brings its own type. Bytes, strings and numbers must be sent as
  // what they are, or a comparison finds nothing.
  const Literal literal = ReadLiteral(value->text);
  if (literal.kind == Literal::Kind::kBytes) return s.Add(literal.text, ValueKind::kBytes);
  if (literal.kind == Literal::Kind::kText)
    return s.Add(Content(literal.text, value->form), ValueKind::kText);
  AddNumber(s, literal.text);
}

void Table::AddValue(Statement& s, const Key::Segment& segment, const Value& value) const {
  const Column& column = ColumnOf(segment);
  // In a view, a UNION gives a column the type of its first part, and the values of the others have none.
  if (database_.isFile && column.IsNumber() && !column.facts.isLiteral && value &&
      IsInteger(value->text))
    return AddNumber(s, value->text);
  // A database compares its numbers of single precision with those of double precision.
  const bool isSingle = column.facts.isSingle && value && !IsBehindAll(value);
  // As a double, the single 0.1 is about 0.10000000149, so a comparison with a plain 0.1 would
  // miss the row.
  AddValue(s, column, isSingle ? SingleAsDouble(value->text) : value);
}

void Table::AddEqual(Statement& s, const Key::Segment& segment, const Value& value) const {
  const Column& column = ColumnOf(segment);
  s += column.facts.isListed ? column.quoted : column.sorted;  // so that an index finds it
  // "= NULL" is true for no row.
  if (!value) {
    s += " IS NULL";
  } else {
    AddValue(s += " = ", segment, value);
  }
}

void Table::AddAllEqual(Statement& s, const std::vector<Key::Segment>& segments,
                        const Place& values) const {
  for (size_t i = 0; i < segments.size(); ++i)
    AddEqual(s += i ? " AND " : " WHERE ", segments[i], values[i]);
}

void Table::AddFirstKey(Statement& s, const Place& values) const {
  AddAllEqual(s, layout_.Keys()[0].segments, values);
}

// The columns before `same` are equal in all rows, so the order leaves them out; if that is all of
// them, there is no ORDER BY. For the columns before `settled`, the condition has already
// separated NULL from the other values, so they need no NULLS.
void Table::AddOrder(Statement& s, size_t key, bool backwards, size_t settled, size_t same) const {
  const char* before = " ORDER BY ";
  const auto& order = orders_[key];
  for (size_t i = same; i < order.size(); ++i) {
    // A descending column that is read backwards ascends, so two reversals cancel out.
    const bool runsBack = order[i].isDescending != backwards;
    (s += before) += ColumnOf(order[i]).sorted;
    if (runsBack) s += " DESC";
    // NULL comes before all other values, in every database.
    if (database_.sortsNullLast && i >= settled && ColumnOf(order[i]).facts.takesNull)
      s += runsBack ? " NULLS LAST" : " NULLS FIRST";
    before = ",";
  }
}

// If a key descends, the values that begin with a part of one come before it.
void Table::AddBegin(Statement& s, size_t key, const Key::Segment& segment,
                     const Value& value) const {
  const Column& column = ColumnOf(segment);
  // In a descending key, "ABC" stands before "AB", so a reading that begins at the part "AB" must
  // include it. This concerns text that is shorter than its column, in keys other than the first.
  const bool isPart = segment.isDescending && key > 0 && column.facts.isString &&
                      column.facts.type == ColumnFacts::Type::kText && !column.facts.isLiteral &&
                      value->text.size() < static_cast<size_t>(column.length);
  const std::string_view behind = column.facts.behindLetters;
  const bool hasEnd = isPart && !behind.empty() && value->form == Content::Form::kBytes;
  // Values with more trailing blanks come before it, too.
  Value first = segment.isDescending && !isPart ? layout_.Values().LastAlike(column, value) : value;
  if (hasEnd) first = Content(value->Utf8().append(behind), Content::Form::kUtf8);
  // With letters that sort behind all others, "AB" followed by them is one upper limit. Without
  // them, the condition is K <= 'AB', or the first 2 characters of K equal 'AB'.
  const bool needsBoth = isPart && !hasEnd;  // no index serves that
  ((s += needsBoth ? "(" : "") += column.sorted) += Comparison(segment.isDescending, true, value);
  AddValue(s, segment, first);
  if (!needsBoth) return;
  ((s += " OR ") += database_.substring) += column.sorted;
  AddValue(s += ",1," + std::to_string(value->text.size()) + ") = ", segment, value);
  s += ")";
}

// Ends at the last key that is wanted, of which the last parts may be left out. The columns before `from` are as in the
// key. `isPresent`: that column isn't NULL in any row of the step. Its condition then stands alone, so that databases
// find the rows by it.
void Table::AddBounds(Statement& s, size_t key, const Place& last, size_t from,
                      bool isPresent) const {
  // For the ascending columns A and B without NULL, the end (5, 7) and isPresent, this gives "A <=
  // 5 AND (A < 5 OR A = 5 AND (B <= 7))". The first condition follows from the rest, but it is the
  // one that an index can use. AND binds more tightly than OR, so the inner parts need no more
  // parentheses.
  std::string closing;
  for (size_t i = from; i < last.size(); ++i) {
    const Key::Segment& segment = orders_[key][i];
    // If the next part lies behind all values, every row with this beginning belongs, so the
    // comparison here includes the value.
    const bool isEnd = i + 1 == last.size() || IsBehindAll(last[i + 1]);
    const bool standsAlone = i == from && isPresent && last[i];
    const std::string& name = ColumnOf(segment).sorted;
    const auto before = [&](bool takesEqual) {
      return Comparison(!segment.isDescending, takesEqual, last[i]);
    };
    if (standsAlone) AddValue((s += name) += before(true), segment, last[i]);
    if (standsAlone && isEnd) return;
    s += standsAlone ? " AND (" : "(";
    closing += ')';
    if (!last[i]) {  // NULL comes first
      // In a descending column NULL comes last, so rows with other values lie before the end, too.
      if (segment.isDescending) ((s += name) += " IS NOT NULL OR ");
      (s += name) += " IS NULL";
      if (isEnd) break;
    } else {
      // Comparisons leave NULL out, though it precedes the end in an ascending column, so it is
      // added unless isPresent rules it out.
      AddValue((s += name) += before(isEnd), segment, last[i]);
      if (!standsAlone && !segment.isDescending && ColumnOf(segment).facts.takesNull)
        ((s += " OR ") += name) += " IS NULL";
      if (isEnd) break;
      AddValue(((s += " OR ") += name) += " = ", segment, last[i]);
    }
    s += " AND ";
  }
  s += closing;
}

// Tells which rows a step reads at its column. Going up from 5, the first step takes the values
// beyond 5 and the second nothing; going down, the second takes NULL, which comes last there.
// Without a value, the column is read whole, in one step if the database sorts NULL first and
// there is no end, otherwise in two: going up, NULL and then the others.
Table::Rest Table::RestAt(const Key::Segment& segment, const Value* value, bool isSecond,
                          bool goesUp, bool isBounded) const {
  const bool takesNull = ColumnOf(segment).facts.takesNull;
  if (!value || (IsBehindAll(*value) && !goesUp)) {
    if (!takesNull || !(database_.sortsNullLast || isBounded))
      return isSecond ? Rest::kNothing : Rest::kAll;
    return isSecond == goesUp ? Rest::kPresent : Rest::kMissing;
  }
  if (IsBehindAll(*value)) return Rest::kNothing;
  // Going up from NULL, all other values follow, in the second step. Going down, nothing follows.
  if (!*value) return isSecond && goesUp ? Rest::kPresent : Rest::kNothing;
  if (!isSecond) return Rest::kBeyond;
  return takesNull && !goesUp ? Rest::kMissing : Rest::kNothing;
}

bool Table::Beyond(Statement& s, size_t key, const Place& place, int step, bool backwards,
                   const Place& last, size_t rows, bool isBegin) const {
  const auto& order = orders_[key];
  // Each column has two steps, the odd one first. Taken from the highest step down to 0, they give
  // the rows in order: first those that share the most columns with the place, then those that
  // share fewer.
  const size_t depth = static_cast<size_t>(step / 2);
  const bool goesUp = order[depth].isDescending == backwards;
  const bool isBounded = !last.empty() && !IsBehindAll(last[0]);
  Rest rest = RestAt(order[depth], depth < place.size() ? &place[depth] : nullptr, step % 2 == 0,
                     goesUp, isBounded && depth == 0);
  // RestAt gives the rows behind a place, but a reading that begins at NULL includes the rows with
  // NULL.
  if (isBegin && !place.empty() && !place[depth]) rest = Rest::kMissing;
  if (rest == Rest::kNothing) return false;
  // With ranges, ORDER BY names all columns. An index serves it only if they have the same direction.
  bool hasRanges = database_.needsRanges && rest == Rest::kBeyond &&
                   std::ranges::count(order, order[0].isDescending, &Key::Segment::isDescending) ==
                       std::ssize(order);
  // A range can't find NULL, so a NULL in these columns demands plain conditions for the whole
  // step.
  for (size_t i = 0; i < depth; ++i)
    if (!place[i] || ColumnOf(order[i]).facts.isListed) hasRanges = false;
  s = Select(rows, static_cast<int>(key));
  const char* before = " WHERE ";
  for (size_t i = 0; i < depth; ++i) {
    // No row stands between two values, so none can be equal to such a place, and the step is
    // empty.
    if (IsBehindAll(place[i]) || IsBetweenValues(place[i])) return false;
    const std::string& name = ColumnOf(order[i]).sorted;
    // For the place (5, 7) at depth 1, ranges give "A >= 5 AND A <= 5 AND B > 7 ORDER BY A,B" with
    // ascending columns. Without ranges, it is "A = 5 AND B > 7 ORDER BY B".
    if (hasRanges) AddValue(((s += before) += name) += " >= ", order[i], place[i]);
    if (hasRanges) AddValue((s += " AND " + name) += " <= ", order[i], place[i]);
    if (!hasRanges) AddEqual(s += before, order[i], place[i]);
    before = " AND ";
  }
  if (rest != Rest::kAll) {
    s += before;
    before = " AND ";
  }
  const std::string& name = ColumnOf(order[depth]).sorted;
  if (rest == Rest::kMissing) (s += name) += " IS NULL";
  if (rest == Rest::kPresent) (s += name) += " IS NOT NULL";
  if (rest == Rest::kBeyond && isBegin)
    AddBegin(s, key, order[depth], place[depth]);
  else if (rest == Rest::kBeyond)
    AddValue((s += name) += Comparison(!goesUp, false, place[depth]), order[depth], place[depth]);
  if (isBounded) {
    const bool isMissing = depth ? !place[0] : rest == Rest::kMissing, endsMissing = !last[0];
    // If just one of the step and the end has NULL in the first column, the whole step lies on one
    // side of the end. In an ascending column, values other than NULL lie behind an end at NULL,
    // so nothing is left. In the opposite case, all rows belong, and no bound is added.
    if (isMissing != endsMissing && isMissing == order[0].isDescending) return false;
    // Columns that are the same in all rows of this step are left out, so that an index finds the end, too.
    size_t from = endsMissing ? 1 : 0;
    while (from < std::min(depth, last.size()) && place[from] == last[from]) ++from;
    // Before `depth`, the column has the value of the place. At `depth`, the condition of the step
    // excludes NULL, or, in the first column, RestAt has separated NULL because there is an end.
    const bool isPresent = from < depth
                               ? place[from].has_value()
                               : from == 0 || rest == Rest::kBeyond || rest == Rest::kPresent;
    if (isMissing == endsMissing && from < last.size() && !IsBehindAll(last[from]))
      AddBounds(s += before, key, last, from, isPresent);
  }
  // With ranges the order names the leading columns too, although they are the same in all rows.
  AddOrder(s, key, backwards, depth + 1, hasRanges ? 0 : depth);
  Limit(s, rows);
  return true;
}

Place Table::Complete(size_t key, Place values) const {
  const auto& segments = layout_.Keys()[key].segments;
  for (size_t i = values.size(); i < segments.size(); ++i)
    values.push_back(layout_.Values().BlankPart(ColumnOf(segments[i])));
  return values;
}

bool Table::MayLookAlike(const Key::Segment& segment, const Value& value) const {
  return layout_.Values().LastAlike(ColumnOf(segment), value) != value;
}

bool Table::MayLookAlike(size_t key, const Place& values) const {
  for (size_t i = 0; i < values.size(); ++i)
    if (MayLookAlike(orders_[key][i], values[i])) return true;
  return false;
}

void Table::AddLookAlike(Statement& s, const Key::Segment& segment, const Value& value) const {
  const Column& column = ColumnOf(segment);
  const Value least = value ? value : layout_.Values().EmptyString(column);
  if (!value) (s += "(" + column.sorted) += " IS NULL OR ";
  AddRangeAlike(s, segment, least, " >= ", least);
  if (!value) s += ")";
}

// Adds the condition for values that look like `given`. An index finds the range.
void Table::AddRangeAlike(Statement& s, const Key::Segment& segment, const Value& given,
                          std::string_view comparison, const Value& from) const {
  const Column& column = ColumnOf(segment);
  const std::string& name = column.sorted;
  const Value most = layout_.Values().LastAlike(column, given);
  // If nothing else looks like the value, a plain comparison is enough, and `comparison` and
  // `from` aren't used.
  if (most == given && !segment.letters) return AddValue((s += name) += " = ", segment, given);
  const std::string trimmed =
      std::string(database_.trimBegin) + name + std::string(database_.trimEnd);
  if (segment.letters) {
    s += (segment.letters == 'C' ? "UPPER(" : "LOWER(") + trimmed + ")";
  } else {
    // The range lets an index find the candidates. It may contain other values, so the trimmed
    // column is compared as well.
    AddValue((s += name) += comparison, segment, from);
    AddValue((s += " AND " + name) += " <= ", segment, most);
    s += " AND " + trimmed;
  }
  AddValue(s += " = ", segment, given);
}

bool Table::HasLetters(size_t key) const {
  return std::ranges::any_of(layout_.Keys()[key].segments, &Key::Segment::letters);
}

// Finds the first row in their order if several have that key.
Statement Table::WithKey(size_t key, const Place& given, size_t exact) const {
  const auto& segments = layout_.Keys()[key].segments;
  const Place values = Complete(key, given);
  exact = std::min(exact, segments.size());
  // Key 0 with all its columns compared exactly finds one row at most. In other cases a second row
  // is read, too, so that the caller can notice it.
  const bool maySeveral = key || exact < segments.size();
  Statement s = Select(maySeveral ? 2 : 0, static_cast<int>(key));
  for (size_t i = 0; i < segments.size(); ++i) {
    s += i ? " AND " : " WHERE ";
    if (i >= exact && MayLookAlike(segments[i], values[i])) {
      AddLookAlike(s, segments[i], values[i]);
    } else if (segments[i].letters && values[i]) {
      const std::string& name = ColumnOf(segments[i]).sorted;
      ((s += segments[i].letters == 'C' ? "UPPER(" : "LOWER(") += name) += ") = ";
      // The value is sent as it is, so it must already have the letters that UPPER or LOWER
      // produces.
      AddValue(s, segments[i], values[i]);
    } else {
      AddEqual(s, segments[i], values[i]);
    }
  }
  if (maySeveral) {
    // With UPPER or LOWER, columns that match the same value may still differ in case, so the
    // order has to name them all.
    AddOrder(s, key, false, exact, HasLetters(key) ? 0 : exact);
    Limit(s, 2);  // the second one may stand at the same place
  }
  return s;
}

// Without an order, PostgreSQL would read the whole table if it expects these values in most rows.
Statement Table::WithBegin(size_t key, const Place& begin) const {
  const auto& order = orders_[key];
  // `begin` must leave at least one column of the order free, since the first free one sorts the
  // result.
  Statement s = Select(1, static_cast<int>(key));
  for (size_t i = 0; i < begin.size(); ++i)
    AddEqual(s += i ? " AND " : " WHERE ", order[i], begin[i]);
  (s += " ORDER BY ") += ColumnOf(order[begin.size()]).sorted;
  Limit(s, 1);
  return s;
}

Statement Table::WithNextAlike(size_t key, const Place& begin, const Value& given) const {
  // The last value of `begin` is the one that was found before, so `begin` can't be empty. After
  // "AB", the search goes on with K > 'AB' up to the last value that looks like the given one.
  // After NULL it begins at the empty string and includes it, since that looks like NULL but
  // hasn't been read.
  const size_t last = begin.size() - 1;
  const Key::Segment& segment = orders_[key][last];
  Statement s = Select(1, static_cast<int>(key));
  for (size_t i = 0; i < last; ++i)
    AddEqual(s += i ? " AND " : " WHERE ", orders_[key][i], begin[i]);
  s += last ? " AND " : " WHERE ";
  const Value empty = layout_.Values().EmptyString(ColumnOf(segment));
  AddRangeAlike(s, segment, given ? given : empty,
                begin[last] ? " > " : " >= ", begin[last] ? begin[last] : empty);
  (s += " ORDER BY ") += ColumnOf(segment).sorted;
  if (segment.letters && segment.isDescending) s += " DESC";
  Limit(s, 1);
  return s;
}

Statement Table::WithFirstKey(const Place& values, bool isHeld) const {
  // Locking words stand behind the table or at the end of the statement, depending on the
  // database, so Select adds the one kind and the last line the other.
  Statement s = Select(0, 0, isHeld);
  AddFirstKey(s, values);
  return isHeld ? s += extract_ : s;
}

Statement Table::LikeNumber(const Column& column, const std::string& number, bool isLast) const {
  // Several doubles may be shown as the same number, so the whole range between the least and the
  // greatest is searched. A column of another type may also hold the number as a string.
  const DoubleRange range = AllShownAs(number);
  Statement s("SELECT " + WholeForm(column, database_) + " FROM " + name_ + " WHERE ");
  AddValue((s += column.quoted) += " BETWEEN ", column, range.least);
  AddValue(s += " AND ", column, range.most);
  if (!column.IsNumber())
    AddValue(((s += " OR ") += column.quoted) += " = ", column, InQuotes(number));
  ((s += " ORDER BY ") += column.quoted) += isLast ? " DESC" : "";
  Limit(s, 1);
  return s;
}

Statement Table::First(const Column& column) const {
  Statement s("SELECT " + WholeForm(column, database_) + " FROM " + name_ + " WHERE ");
  ((s += column.quoted) += " IS NOT NULL ORDER BY ") += column.quoted;
  Limit(s, 1);
  return s;
}

Statement Table::Default(const Column& column, const std::string& expression) const {
  // The expression takes the place of the column's name, so the default comes in the same form as
  // a stored value.
  Column calculated = column;
  calculated.quoted = "(" + expression + ")";
  calculated.facts.isLiteral = !database_.literalBegin.empty();  // otherwise bytes come as a string
  return Statement("SELECT " + WholeForm(calculated, database_));
}

Statement Table::WithPlace(size_t key, const Place& place) const {
  // The place must have a value for each column of the order. It then includes key 0 and needs no
  // limit.
  Statement s = Select(0, static_cast<int>(key));
  AddAllEqual(s, orders_[key], place);
  return s;
}

Statement Table::Numbered(size_t key, int64_t number) const {
  Statement s = Select(0);
  AddOrder(s, key, false, 0, 0);
  // Numbers begin at 1, so row 3 skips 2. That is "LIMIT 1 OFFSET 2" or "OFFSET 2 ROWS FETCH NEXT
  // 1 ROWS ONLY", and both mean a certain row only because of the ORDER BY.
  const std::string skipped = " OFFSET " + std::to_string(number - 1);
  if (database_.paging.last != " LIMIT ") return (s += skipped) += " ROWS FETCH NEXT 1 ROWS ONLY";
  return ((s += database_.paging.last) += "1") += skipped;
}

Statement Table::NumberedByProcedure(size_t key, int64_t number) const {
  const std::string which = key ? '_' + std::to_string(key) : "";
  return Statement("EXEC " + QuoteName("spRNO" + plainName_ + which, database_) + ' ' +
                   std::to_string(number));
}

Statement Table::All() const {
  return Select(0);
}

Statement Table::ByRow(const Value& last, size_t rows) const {
  Statement s("SELECT " + columns_ + ",_rowid_ FROM " + name_);
  // The row number is the last column of each answer. The caller passes that of the last row to
  // get the next part, and NULL to begin.
  if (last) (s += " WHERE _rowid_ > ").Add(last, ValueKind::kNumber);
  Limit(s += " ORDER BY _rowid_", rows);
  return s;
}

Statement Table::Count() const {
  return Statement("SELECT COUNT(*) FROM " + name_);
}

Statement Table::CountBefore(size_t key, const Place& place) const {
  // For the place (5, 7) in ascending columns without NULL, this counts the rows with "(A < 5) OR
  // A = 5 AND (B < 7)": each depth adds the rows that first differ from the place there.
  Statement s = Count();
  const auto& order = orders_[key];
  const char* before = " WHERE ";
  for (size_t depth = 0; depth < place.size(); ++depth) {
    if (!place[depth]) continue;
    s += before;
    for (size_t i = 0; i < depth; ++i) {
      AddEqual(s, order[i], place[i]);
      s += " AND ";
    }
    const Column& column = ColumnOf(order[depth]);
    ((s += "(") += column.sorted) += Comparison(!order[depth].isDescending, false, place[depth]);
    AddValue(s, order[depth], place[depth]);
    if (!order[depth].isDescending && column.facts.takesNull)
      ((s += " OR ") += column.sorted) += " IS NULL";
    s += ")";
    before = " OR ";
  }
  return s;
}

Statement Table::LastNumbered(const Column& column) const {
  Statement s = Select(0);
  return ((s += " WHERE " + column.quoted) += " = ") += database_.lastNumber;
}

Statement Table::Insert(const std::vector<Layout::Part>& parts, const std::vector<Implied>& implied,
                        bool givesRow) const {
  std::vector<const Implied*> others;
  for (const Implied& one : implied) {
    const auto isIt = [&](const Layout::Part& part) {
      return layout_.Columns()[part.column].name == one.name;
    };
    // A value in the record takes precedence over an implied one, and a column mustn't be named
    // twice.
    if (std::ranges::none_of(parts, isIt)) others.push_back(&one);
  }
  Statement s("INSERT INTO " + name_);
  const char* before = " ( ";
  for (const Layout::Part& part : parts) {
    (s += before) += layout_.Columns()[part.column].quoted;
    before = ", ";
  }
  for (const Implied* one : others) (s += std::exchange(before, ", ")) += one->quoted;
  before = " ) VALUES (";
  for (const Layout::Part& part : parts) {
    AddValue(s += before, layout_.Columns()[part.column], part.value);
    before = ",";
  }
  // This is SQL text and not a value to send, so it goes into the statement as it stands. Its
  // order must be that of the names above.
  for (const Implied* one : others) (s += std::exchange(before, ",")) += one->value;
  const bool isEmpty = parts.empty() && others.empty();
  // Without any column, neither parenthesis has been opened, and the database needs its own words
  // for a row of defaults.
  s += isEmpty ? database_.emptyRow : ")";
  return givesRow && !database_.returning.empty() ? (s += database_.returning) += columns_ : s;
}

Statement Table::Update(const std::vector<Layout::Part>& parts, const Place& firstKey) const {
  // At least one part must have changed, or nothing would stand between SET and WHERE. The row is
  // found by the key that is passed in, even if the parts contain a new one.
  Statement s("UPDATE " + name_ + " SET");
  const char* before = " ";
  for (const Layout::Part& part : parts) {
    if (part.isKept) continue;
    const Column& column = layout_.Columns()[part.column];
    AddValue(((s += before) += column.quoted) += "=", column, part.value);
    before = ", ";
  }
  AddFirstKey(s, firstKey);
  return s;
}

Statement Table::NeedsUnique() const {
  std::string columns;
  for (const Key::Segment& segment : layout_.Keys()[0].segments)
    (columns += columns.empty() ? "" : ",") += layout_.Columns()[segment.column].quoted;
  // PostgreSQL refuses ON CONFLICT unless a unique index covers just these columns, so success or
  // failure answers the question. EXPLAIN only plans the statement, so no row is inserted.
  return Statement("EXPLAIN INSERT INTO " + name_ + " (" + columns + ") SELECT " + columns +
                   " FROM " + name_ + " WHERE 1=0 ON CONFLICT (" + columns + ") DO NOTHING");
}

Statement Table::Remove(const Place& firstKey) const {
  // Without the condition that follows, this would delete all rows.
  Statement s = Purge();
  AddFirstKey(s, firstKey);
  return s;
}

Statement Table::Purge() const {
  return Statement("DELETE FROM " + name_);
}

}  // namespace vlt::sql
