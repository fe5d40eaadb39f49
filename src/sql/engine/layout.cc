/*
 * Turns the options for columns, record layout and keys, together with the facts about a table's
 * columns, into the lists that the rest of Layout works from. Fields, type parts and key segments
 * refer to a column by its index in columns_, so columns are appended and never moved or removed.
 * The constructor sets the order: a key that stands apart comes first, then the fields of the
 * record, and only then the type columns and keys, which look up columns already there. Widths
 * come last, since reading a key may still shorten a column.
 */
#include "sql/engine/layout.h"

#include <algorithm>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/engine/packed.h"

namespace vlt::sql {
namespace {

constexpr int kUsualTextMax = 4096;
// A time without decimals has the first length. AddColumn adds one for the point and one for each
// decimal, so three decimals make 23.
constexpr int kTimeLength = 19, kIndexLength = 8;
constexpr int kLongestKey = 240;
constexpr size_t kMostSegments = 16;
// Added to the length of a number unless hasExactWidths is set: a size of 10 gives 13.
constexpr int kSignAndPoint = 3;

using Type = ColumnFacts::Type;
using Form = Column::Form;

// Takes an item of a layout, up to the "," or "+" after it. Those in quotes or brackets belong to the item.
std::string_view TakeItem(std::string_view& text, bool& isFixed) {
  // The character that ends the quotes or brackets around the current position, or 0 outside of
  // them. Inside, only that character counts, so a comma in quotes doesn't end the item and a
  // bracket may contain a quote.
  char closing = 0;
  size_t end = 0;
  for (; end < text.size(); ++end) {
    const char c = text[end];
    if (closing) {
      if (c == closing) closing = 0;
    } else if (c == '"' || c == '\'') {
      closing = c;
    } else if (c == '[') {
      closing = ']';
    } else if (c == ',' || c == '+') {
      break;
    }
  }
  if (closing) Fail(Error::FieldList);
  const std::string_view item = text.substr(0, end);
  isFixed = end < text.size() && text[end] == '+';
  // The separator goes with the item. After the last item there is none, and remove_prefix must
  // not go beyond the text.
  text.remove_prefix(std::min(end + 1, text.size()));
  return TrimRight(TrimLeft(item));
}

// Returns the end of the column's name in an item. In quotes, a name may contain a colon.
size_t NameEnd(std::string_view item) {
  // The search starts at the closing quote: in "a:b":10 it is at 4, so the colon at 5 is found and
  // not the one at 2. Without a colon, the name is the whole item.
  return std::min(item.find(':', item.starts_with('"') ? item.find('"', 1) : 0), item.size());
}

[[noreturn]] void FailLength(const std::string& key, int length) {
  throw KeyTooLong{"The key " + key + " takes " + std::to_string(length) +
                   " characters. In a key, a column may have " + std::to_string(kLongestSegment) +
                   " and all columns together " + std::to_string(kLongestKey) +
                   ": REC= can limit a column, as in REC=email:80,name"};
}

}  // namespace

Layout::Layout(const Options& options, const std::vector<ColumnFacts>& facts,
               const Database& database, const Prefix& prefix, const Arithmetic& arithmetic)
    : options_(options),
      conversion_(options, kUsualTextMax, database, prefix, arithmetic),
      database_(database),
      prefix_(prefix) {
  if (facts.empty()) Fail(Error::NoFile);
  // The first key is read twice: here as a layout, which only creates its columns, and below by
  // AddKey, which needs them to exist.
  if (options_.keyIsApart) AddLayout(options_.keys[0], facts, true);
  // Here columns_ has just what the line before added, so index 0 is the first column of the key
  // that stands apart.
  if (!options_.indexColumn.empty()) columns_[0].length = kIndexLength;
  if (!options_.layout.empty()) {
    AddLayout(options_.layout, facts, false);
  } else {
    for (const ColumnFacts& one : facts) fields_.push_back({.column = AddColumn(one, "")});
  }
  AddTypeColumns(options_.typeColumns);
  // Has to follow the layout, because Find knows only columns that were added, and "*" takes those
  // that exist by now.
  for (const std::string& key : options_.keys) AddKey(key);
  FindWidths();
}

// A string stands complete in a field of its own: files have no widths, and drivers report wrong ones for some types.
void Layout::FindWidths() {
  for (Column& column : columns_) column.most = column.length;
  const Field* before = nullptr;
  std::vector<bool> isShared(columns_.size());
  for (const Field& field : fields_) {
    // In "a:10+b", a is fixed and b goes on in the same field, so both are shared and keep their
    // lengths. The types must be equal, since fields of different types don't follow each other in
    // a record.
    const bool goesOn = before && before->isFixed && before->type == field.type;
    if (field.column != kLiteral && (field.isFixed || goesOn)) isShared[field.column] = true;
    before = &field;
  }
  for (size_t i = 0; i < columns_.size(); ++i) {
    Column& column = columns_[i];
    // `length` stays as it is, for keys and padding; only `most` grows, to what the conversion
    // allows for a text.
    if (!isShared[i] && !column.hasLength && column.form == Form::kUsual)
      column.most = std::max(column.length, conversion_.TextMax());
  }
}

// A column that stands in a layout twice has the form of its first place.
size_t Layout::AddColumn(const ColumnFacts& facts, std::string_view form) {
  auto known = std::ranges::find(columns_, facts.name, &Column::name);
  if (known != columns_.end()) return static_cast<size_t>(known - columns_.begin());
  Column column{
      .name = facts.name, .takesNull = facts.takesNull, .facts = facts, .decimals = facts.decimals};
  // Changes the column's copy of the facts, which is why the length below is chosen by
  // column.facts.type and not by facts.type.
  if (prefix_.hidesTimes && facts.type == Type::kTime && facts.decimals == 0)
    column.facts.type = Type::kDate;
  const int textMax = conversion_.TextMax();
  column.quoted = options_.quotes.empty()
                      ? ExactName(facts.name, database_, prefix_.quotesAll)
                      : options_.quotes.front() + facts.name + options_.quotes.back();
  const bool isText = facts.type == Type::kText || facts.type == Type::kBytes;
  // Time with 3 decimals: 19 + 1 + 3 = 23. A number's size is brought into 1 to 40 first, so an
  // unknown size of 0 still gives a usable length. A text whose size is 0 or not below the maximum
  // gets the maximum.
  column.length = column.facts.type == Type::kDate ? kDateLength
                  : column.facts.type == Type::kTime
                      ? kTimeLength + (facts.decimals > 0 ? 1 + facts.decimals : 0)
                  : column.IsNumber() ? static_cast<int>(std::clamp<int64_t>(facts.size, 1, 40)) +
                                            (options_.hasExactWidths ? 0 : kSignAndPoint)
                  : isText && facts.size > 0 && facts.size < textMax ? static_cast<int>(facts.size)
                                                                     : textMax;
  // What statements sort by. AddKey replaces it with an expression for some columns.
  column.sorted = column.quoted;
  // Comes after the length was chosen, because a form may override that length or, with H, halve
  // it.
  SetForm(column, form);
  columns_.push_back(std::move(column));
  return columns_.size() - 1;
}

void Layout::SetForm(Column& column, std::string_view form) const {
  if (form.empty()) return;
  const char letter = IsDigit(form[0]) ? '\0' : MapByte(form[0], kUpperCase);
  if (letter) form.remove_prefix(1);
  const size_t point = form.find('.');
  const int length = ToInt(form.substr(0, point));
  // A length given in the layout keeps FindWidths from widening the column.
  column.hasLength = length > 0;
  switch (letter) {
    case '\0':
      if (point != form.npos) column.decimals = ToInt(form.substr(point + 1));
      column.length = length;
      // "8.2" gives 2 decimals and a length of 8 + 3 = 11, or 8 with exact widths. "8" alone stays
      // 8 either way.
      if (point != form.npos && !options_.hasExactWidths) column.length += kSignAndPoint;
      return;
    case 'P':
      if (length == 0) Fail(Error::FieldList);
      if (!column.IsNumber()) Fail(Error::ValueKind);
      column.form = Form::kPacked;
      column.length = length;
      return;
    case 'H':
      column.form = Form::kHex;
      // Two digits make one byte, so a column of 15 characters needs 8 bytes, rounded up.
      column.length = length ? length : (column.length + 1) / 2;
      return;
    case 'B':
      column.facts.type = Type::kBytes;
      if (length) column.length = length;
      return;
    case 'Y':
      column.form = Form::kYear;
      column.length = kYearLength;
      return;
    case 'D':
    case 'T':
      // A column that is a date or time already keeps its type.
      if (!column.facts.IsDate()) column.facts.type = letter == 'D' ? Type::kDate : Type::kTime;
      return;
    default:
      Fail(Error::FieldList);
  }
}

void Layout::AddLayout(std::string_view text, const std::vector<ColumnFacts>& facts, bool isApart) {
  // The number of the last pattern read. Items before the first pattern keep -1 and belong to all
  // records.
  int type = -1;
  while (!text.empty()) {
    bool isFixed = false;
    std::string_view item = TakeItem(text, isFixed);
    // Here "," counts as "+": every item but the last of the layout is followed by another in the
    // same field.
    if (options_.isFixed && !isApart) isFixed = !text.empty();
    if (item.starts_with('?')) {
      item.remove_prefix(1);
      if (item.starts_with('"')) item = item.substr(1, item.size() - 2);
      type = static_cast<int>(patterns_.size());
      patterns_.emplace_back(item);
      continue;
    }
    if (item.starts_with('\'')) {
      fields_.push_back({kLiteral, std::string(item.substr(1, item.size() - 2)), isFixed, type});
      continue;
    }
    const bool isQuoted = item.starts_with('"');
    const size_t colon = NameEnd(item);
    std::string_view name = item.substr(0, colon);
    if (isQuoted) name = name.substr(1, name.size() - 2);
    std::string_view form = item.substr(std::min(colon + 1, item.size()));
    // A layout that is a key, too, has other letters after its columns, and items without a column.
    if (isApart && item.starts_with('*')) continue;
    // Letters after a key's column, such as D for descending, would be read as a form, here a
    // date. AddKey reads them later; only a length, as in id:8, counts now.
    if (isApart && !form.empty() && !IsDigit(form[0])) form = {};
    auto known = std::ranges::find_if(
        facts, [name](const ColumnFacts& one) { return EqualIgnoringCase(one.name, name); });
    if (known == facts.end())
      throw UnknownColumn{std::string(name), isApart ? Error::Key : Error::Name};
    const size_t column = AddColumn(*known, form);
    // Columns of a key that stands apart get no field, as they aren't in the record.
    if (!isApart) fields_.push_back({column, "", isFixed, type});
  }
}

size_t Layout::Find(std::string_view name, Error otherwise) const {
  if (name.size() > 1 && name.starts_with('"')) name = name.substr(1, name.size() - 2);
  auto found = std::ranges::find_if(
      columns_, [name](const Column& one) { return EqualIgnoringCase(one.name, name); });
  if (found == columns_.end()) throw UnknownColumn{std::string(name), otherwise};
  return static_cast<size_t>(found - columns_.begin());
}

// name[,start[,length]], joined by "+".
void Layout::AddTypeColumns(std::string_view text) {
  while (!text.empty()) {
    std::string_view item = TakePart(text, "+");
    const std::string_view name = TrimRight(TrimLeft(TakePart(item, ",")));
    // The two parts must be taken in this order, since each shortens the item. Programs count from
    // 1, so "kind,2,1" is stored as start 1, length 1. Without a start it is 0, and without a
    // length the rest of the text counts.
    const int start = ToInt(TakePart(item, ",")), length = ToInt(item);
    typeParts_.push_back({Find(name, Error::Name), static_cast<size_t>(std::max(start, 1)) - 1,
                          length > 0 ? static_cast<size_t>(length) : std::string::npos});
  }
}

// column[:letters],... With D the column descends; with C programs see upper case, with L lower case. *NAME: and
// *INDEX: name the key and its index, * stands for all columns.
void Layout::AddKey(std::string_view text) {
  const std::string_view whole = text;
  constexpr std::string_view kName = "*NAME:", kIndex = "*INDEX:";
  Key key;
  while (!text.empty()) {
    bool isFixed = false;
    const std::string_view item = TakeItem(text, isFixed);
    if (BeginsIgnoringCase(item, kName)) {
      key.name = item.substr(kName.size());
    } else if (BeginsIgnoringCase(item, kIndex)) {
      key.indexName = item.substr(kIndex.size());
    } else if (item == "*") {
      for (size_t i = 0; i < columns_.size(); ++i) key.segments.push_back({i});
    } else {
      const size_t colon = NameEnd(item);
      // Includes the colon, or is empty without one. "name:dc" gives a descending segment with
      // letter C; of C and L, the first one written counts.
      const std::string letters = MapBytes(item.substr(colon), kUpperCase);
      const size_t letter = letters.find_first_of("CL");
      key.segments.push_back({Find(item.substr(0, colon), Error::Key),
                              letters.find('D') != letters.npos,
                              letter == letters.npos ? '\0' : letters[letter]});
    }
  }
  for (const Key::Segment& segment : key.segments) {
    // A reference: the changes below hold for the column everywhere, in records and in other keys
    // too.
    Column& column = columns_[segment.column];
    if (column.facts.isFraction) column.facts.isLiteral = true;
    if (column.facts.isListed) column.sorted = "CONCAT(" + column.quoted + ")";
    // This way to the database doesn't distinguish NULL from an empty string.
    const bool isString = column.facts.isString && column.facts.type == Type::kText;
    if (!prefix_.knowsNull && column.facts.takesNull && isString) {
      column.sorted = "COALESCE(" + column.quoted + ",'')";
      // NULL now sorts and compares as an empty string, so the rest of the program must not treat
      // the column as one with NULL.
      column.facts.takesNull = false;
    }
    // Keys are short, even in a column without a limit.
    if (column.facts.size == 0) column.length = std::min(column.length, kLongestSegment);
    // A column with a known size isn't cut silently; REC= has to shorten it.
    if (column.length > kLongestSegment) FailLength(column.name, column.length);
  }
  // A key with only *NAME: or *INDEX: has no segments and fails here.
  if (key.segments.empty() || key.segments.size() > kMostSegments) Fail(Error::Key);
  if (KeyLength(key) > kLongestKey) FailLength(std::string(whole), KeyLength(key));
  keys_.push_back(std::move(key));
}

}  // namespace vlt::sql
