#include "sql/engine/layout.h"

#include <algorithm>
#include <cstdlib>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

constexpr int kDateLength = 10, kTimeLength = 19;
constexpr int kLongestSegment = 127, kLongestKey = 240;
constexpr size_t kMostSegments = 16;
constexpr int kSignAndPoint = 3;

bool IsPlain(char c) {
  return IsLetter(c) || IsDigit(c) || c == '_';
}

int LengthOf(const ColumnFacts& facts, int textMax) {
  switch (facts.type) {
    case ColumnFacts::Type::kDate:
      return kDateLength;
    case ColumnFacts::Type::kTime:
      return kTimeLength;
    case ColumnFacts::Type::kNumber:
      return static_cast<int>(std::clamp<int64_t>(facts.size, 1, 40)) + kSignAndPoint;
    default:
      return facts.size > 0 && facts.size < textMax ? static_cast<int>(facts.size) : textMax;
  }
}

bool IsNumber(std::string_view text) {
  size_t digits = 0, points = 0;
  if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
  for (char c : text) {
    digits += IsDigit(c);
    points += c == '.';
    if (!IsDigit(c) && c != '.') return false;
  }
  return digits > 0 && points < 2;
}

std::string VariableName(const Column& column) {
  std::string name = MapBytes(column.name, kUpperCase);
  for (char& c : name)
    if (!IsPlain(c)) c = '_';
  if (IsDigit(name[0])) name.insert(0, 1, '_');
  return column.facts.type == ColumnFacts::Type::kNumber ? name : name + '$';
}

// How a column shares its field with others, as the lists of channels have it.
std::string FormatOf(const Column& column, bool isLast) {
  const std::string length = std::to_string(column.length);
  if (column.facts.type != ColumnFacts::Type::kNumber)
    return isLast ? ":[LEN(SEP,SIZ=" + length + ")]" : ":[LEN(" + length + ",SEP=SEP)]";
  if (column.facts.decimals == 0)
    return isLast ? ":[NUM(" + length + ",SEP=SEP)]" : ":[NUM(" + length + ")]";
  const std::string decimals = ',' + std::to_string(column.facts.decimals) + ")]";
  return (isLast ? ":[DEC(SEP,SIZ=" : ":[DEC(") + length + decimals;
}

}  // namespace

Layout::Layout(const Options& options, const std::vector<ColumnFacts>& facts,
               const Database& database)
    : options_(options), database_(database) {
  if (options_.keyIsApart) AddLayout(options_.keys[0], facts, true);
  if (!options_.layout.empty()) {
    AddLayout(options_.layout, facts, false);
  } else {
    for (const ColumnFacts& one : facts) AddColumn(one, false);
  }
  for (const std::string& key : options_.keys) AddKey(key);
}

Column& Layout::AddColumn(const ColumnFacts& facts, bool isApart) {
  return columns_.emplace_back(Column{.name = facts.name,
                                      .quoted = QuoteName(facts.name, database_),
                                      .facts = facts,
                                      .length = LengthOf(facts, options_.textMax),
                                      .isApart = isApart});
}

// name[:length[.decimals]], parted by "," or, within a field, by "+".
void Layout::AddLayout(std::string_view text, const std::vector<ColumnFacts>& facts, bool isApart) {
  while (!text.empty()) {
    const bool isQuoted = text[0] == '"';
    const size_t end =
        std::min(text.find_first_of(",+", isQuoted ? text.find('"', 1) : 0), text.size());
    std::string_view item = text.substr(0, end);
    const bool isFixed = end < text.size() && text[end] == '+';
    text.remove_prefix(std::min(end + 1, text.size()));
    const size_t colon = isApart ? item.npos : item.find(':');
    std::string_view form = colon == item.npos ? "" : item.substr(colon + 1);
    std::string_view name = item.substr(0, std::min(colon, item.find(':')));
    if (isQuoted) name = name.substr(1, name.size() - 2);
    auto known = std::ranges::find_if(
        facts, [name](const ColumnFacts& one) { return EqualIgnoringCase(one.name, name); });
    if (known == facts.end()) Fail(isApart ? Error::Key : Error::Name);
    if (!form.empty() && !IsDigit(form[0]))
      Fail(Error::NotAvailable);  // packed, binary and the like
    Column& column = AddColumn(*known, isApart);
    column.isFixed = isFixed;
    if (!form.empty()) column.length = std::atoi(std::string(form).c_str());
  }
}

size_t Layout::Find(std::string_view name, Error otherwise) const {
  auto found = std::ranges::find_if(
      columns_, [name](const Column& one) { return EqualIgnoringCase(one.name, name); });
  if (found == columns_.end()) Fail(otherwise);
  return static_cast<size_t>(found - columns_.begin());
}

// column[:flags],... The flag D lets it run backwards. *NAME:... names the key.
void Layout::AddKey(std::string_view text) {
  constexpr std::string_view kName = "*NAME:";
  Key key;
  while (!text.empty()) {
    const size_t end = std::min(text.find(','), text.size());
    std::string_view item = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (BeginsIgnoringCase(item, kName)) {
      key.name = item.substr(kName.size());
    } else if (item == "*") {
      for (size_t i = 0; i < columns_.size(); ++i) key.segments.push_back({i});
    } else {
      const size_t colon = std::min(item.find(':'), item.size());
      const std::string flags = MapBytes(item.substr(colon), kUpperCase);
      key.segments.push_back(
          {Find(item.substr(0, colon), Error::Key), flags.find('D') != flags.npos});
    }
  }
  for (const Key::Segment& segment : key.segments) {
    Column& column = columns_[segment.column];
    // Keys are short, also those in a column without a limit.
    if (column.facts.size == 0) column.length = std::min(column.length, kLongestSegment);
    if (column.length > kLongestSegment) Fail(Error::Key);
  }
  if (key.segments.empty() || key.segments.size() > kMostSegments || KeyLength(key) > kLongestKey)
    Fail(Error::Key);
  keys_.push_back(std::move(key));
}

std::string Layout::FieldList() const {
  std::string list;
  bool isShared = false;
  for (const Column& column : columns_) {
    if (column.isApart) continue;
    if (!list.empty()) list += ',';
    list += VariableName(column);
    if (column.isFixed || isShared) list += FormatOf(column, !column.isFixed);
    isShared = column.isFixed;
  }
  return list;
}

int Layout::RecordSize() const {
  int size = 0;
  for (const Column& column : columns_) size += column.isApart ? 0 : column.length + 1;
  return size;
}

std::string Layout::Record(const Rows& rows, size_t row, char separator) const {
  std::string record;
  for (size_t i = 0; i < columns_.size(); ++i) {
    const Column& column = columns_[i];
    if (column.isApart) continue;
    std::string_view value = rows.At(row, i).value_or("");
    if (column.IsText() && !options_.keepsBlanks) value = TrimRight(value);
    value = value.substr(0, static_cast<size_t>(column.length));
    if (column.isFixed && !column.IsText())
      record.append(static_cast<size_t>(column.length) - value.size(), ' ');
    record += value;
    if (!column.isFixed)
      record += separator;
    else if (column.IsText())
      record.append(static_cast<size_t>(column.length) - value.size(), ' ');
  }
  return record;
}

std::vector<Layout::Part> Layout::Parts(std::string_view record, char separator) const {
  std::vector<Part> parts;
  for (size_t i = 0; i < columns_.size() && !record.empty(); ++i) {
    const Column& column = columns_[i];
    if (column.isApart) continue;
    const size_t fieldEnd = std::min(record.find(separator), record.size());
    const size_t end =
        column.isFixed ? std::min(fieldEnd, static_cast<size_t>(column.length)) : fieldEnd;
    parts.push_back({i, ToValue(column, record.substr(0, end))});
    record.remove_prefix(column.isFixed ? end : std::min(end + 1, record.size()));
  }
  return parts;
}

Value Layout::ToValue(const Column& column, std::string_view text) const {
  text = TrimRight(TrimRight(text, '\0'));
  if (text.find('\0') != text.npos) Fail(Error::ValueKind);  // databases would cut the value there
  if (!column.IsText()) text = TrimLeft(text);
  if (text.empty()) return column.IsText() && options_.writesEmptyTexts ? Value("") : std::nullopt;
  if (column.facts.type == ColumnFacts::Type::kNumber && !IsNumber(text)) Fail(Error::ValueKind);
  return std::string(text);
}

int Layout::KeyLength(const Key& key) const {
  int length = 0;
  for (const Key::Segment& segment : key.segments) length += columns_[segment.column].length;
  return length;
}

std::string Layout::KeyText(const Key& key, const std::vector<Value>& values) const {
  const char fill = options_.padsKeysWithZeros ? '\0' : ' ';
  std::string text;
  for (size_t i = 0; i < key.segments.size() && i < values.size(); ++i) {
    const Column& column = columns_[key.segments[i].column];
    const size_t length = static_cast<size_t>(column.length);
    const std::string value = values[i].value_or("").substr(0, length);
    const bool isNumber = column.facts.type == ColumnFacts::Type::kNumber;
    const bool isLast = i + 1 == key.segments.size();
    if (isNumber && !isLast) text.append(length - value.size(), '0');
    text += value;
    if (!isNumber && !isLast) text.append(length - value.size(), fill);
  }
  return text;
}

std::vector<Value> Layout::KeyValues(const Key& key, std::string_view text) const {
  if (text.size() > static_cast<size_t>(KeyLength(key))) Fail(Error::Length);
  std::vector<Value> values;
  for (const Key::Segment& segment : key.segments) {
    if (text.empty()) break;
    const Column& column = columns_[segment.column];
    const size_t length = std::min(text.size(), static_cast<size_t>(column.length));
    std::string_view part = text.substr(0, length);
    text.remove_prefix(length);
    if (column.facts.type == ColumnFacts::Type::kNumber)
      while (part.size() > 1 && part[0] == '0' && IsDigit(part[1])) part.remove_prefix(1);
    values.push_back(ToValue(column, part));
  }
  return values;
}

}  // namespace vlt::sql
