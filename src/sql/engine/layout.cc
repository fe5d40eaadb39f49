#include "sql/engine/layout.h"

#include <algorithm>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/engine/packed.h"

namespace vlt::sql {
namespace {

constexpr int kUsualTextMax = 4096;
constexpr int kTimeLength = 19, kIndexLength = 8;
constexpr int kLongestSegment = 127, kLongestKey = 240;
constexpr size_t kMostSegments = 16;
constexpr int kSignAndPoint = 3;
constexpr Error kNoType{38}, kNoTypeToWrite{39};  // no pattern fits the record

using Type = ColumnFacts::Type;
using Form = Column::Form;

bool IsPlain(char c) {
  return IsLetter(c) || IsDigit(c) || c == '_';
}

// As programs write numbers, large ones with an exponent: .1E+21.
bool IsNumber(std::string_view text) {
  const auto skipSign = [](std::string_view& rest) {
    if (rest.starts_with('-') || rest.starts_with('+')) rest.remove_prefix(1);
  };
  skipSign(text);
  if (const size_t e = text.find_first_of("Ee"); e != text.npos) {
    std::string_view exponent = text.substr(e + 1);
    skipSign(exponent);
    if (exponent.empty() || !std::ranges::all_of(exponent, IsDigit)) return false;
    text = text.substr(0, e);
  }
  size_t digits = 0, points = 0;
  for (char c : text) {
    digits += IsDigit(c);
    points += c == '.';
    if (!IsDigit(c) && c != '.') return false;
  }
  return digits > 0 && points < 2;
}

// Of a layout, up to the "," or "+" behind it; those in quotes or brackets are its own.
std::string_view TakeItem(std::string_view& text, bool& isFixed) {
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
  text.remove_prefix(std::min(end + 1, text.size()));
  return TrimRight(TrimLeft(item));
}

// . is any character, [a-c] one of these, [^a-c] one of the others, [] the end of the text.
bool FitsStart(std::string_view text, std::string_view pattern) {
  while (!pattern.empty()) {
    const char wanted = pattern[0];
    pattern.remove_prefix(1);
    if (wanted == '[') {
      std::string_view set = TakePart(pattern, "]");
      if (set.empty()) return text.empty();
      const bool isOther = set.size() > 1 && set[0] == '^';
      if (isOther) set.remove_prefix(1);
      bool isIn = false;
      for (size_t i = 0; i < set.size() && !text.empty(); ++i) {
        const bool isRange = i + 2 < set.size() && set[i + 1] == '-';
        const auto byte = [](char c) { return static_cast<uint8_t>(c); };
        const uint8_t low = byte(set[i]), high = byte(set[isRange ? i + 2 : i]);
        isIn |= byte(text[0]) >= low && byte(text[0]) <= high;
        if (isRange) i += 2;
      }
      if (text.empty() || isIn == isOther) return false;
    } else if (text.empty() || (wanted != '.' && wanted != text[0])) {
      return false;
    }
    text.remove_prefix(1);
  }
  return true;
}

std::string VariableName(const Column& column) {
  std::string name = MapBytes(column.name, kUpperCase);
  for (char& c : name)
    if (!IsPlain(c)) c = '_';
  if (IsDigit(name[0])) name.insert(0, 1, '_');
  const bool isBytes = column.form == Form::kPacked && column.decimals > 0;
  return column.IsNumber() && !isBytes ? name : name + '$';
}

// How a column shares its field with others, as the lists of channels have it.
std::string FormatOf(const Column& column, bool isLast) {
  const std::string length = std::to_string(column.length);
  if (column.IsBinary()) {  // its bytes may be separators, so what ends the field is passed over
    const bool isWhole = column.form == Form::kPacked && column.decimals == 0;
    return (isWhole ? ":[INT(" : ":[CHR(") + length + (isLast ? ")],*" : ")]");
  }
  if (!column.IsNumber())
    return isLast ? ":[LEN(SEP,SIZ=" + length + ")]" : ":[LEN(" + length + ",SEP=SEP)]";
  if (column.decimals == 0)
    return isLast ? ":[NUM(" + length + ",SEP=SEP)]" : ":[NUM(" + length + ")]";
  const std::string decimals = ',' + std::to_string(column.decimals) + ")]";
  return (isLast ? ":[DEC(SEP,SIZ=" : ":[DEC(") + length + decimals;
}

// As many as there are.
std::string_view DigitPairs(std::string_view text) {
  const size_t digits = std::min(text.find_first_not_of("0123456789ABCDEFabcdef"), text.size());
  return text.substr(0, digits / 2 * 2);
}

// They would end the field.
void HideSeparators(std::string& record, size_t begin, char separator) {
  for (size_t at = begin; (at = record.find(separator, at)) != record.npos;) record[at] = '?';
}

[[noreturn]] void FailLength(const std::string& key, int length) {
  throw KeyTooLong{"The key " + key + " takes " + std::to_string(length) +
                   " characters. A column may have " + std::to_string(kLongestSegment) +
                   " in a key, and the whole key " + std::to_string(kLongestKey) +
                   ": in REC= a column can be given fewer, such as REC=email:80,name"};
}

}  // namespace

Layout::Layout(const Options& options, const std::vector<ColumnFacts>& facts,
               const Database& database, const Prefix& prefix)
    : options_(options), database_(database), prefix_(prefix) {
  if (facts.empty()) Fail(Error::NoFile);
  if (options_.textMax == 0) options_.textMax = kUsualTextMax;
  if (options_.keyIsApart) AddLayout(options_.keys[0], facts, true);
  if (!options_.indexColumn.empty()) columns_[0].length = kIndexLength;
  if (!options_.layout.empty()) {
    AddLayout(options_.layout, facts, false);
  } else {
    for (const ColumnFacts& one : facts) fields_.push_back({.column = AddColumn(one, "")});
  }
  AddTypeColumns(options_.typeColumns);
  for (const std::string& key : options_.keys) AddKey(key);
}

// A column that stands in a layout twice has the form of its first place.
size_t Layout::AddColumn(const ColumnFacts& facts, std::string_view form) {
  auto known = std::ranges::find(columns_, facts.name, &Column::name);
  if (known != columns_.end()) return static_cast<size_t>(known - columns_.begin());
  Column column{.name = facts.name, .facts = facts, .decimals = facts.decimals};
  if (prefix_.hidesTimes && facts.type == Type::kTime && facts.decimals == 0)
    column.facts.type = Type::kDate;
  column.quoted = options_.quotes.empty()
                      ? ExactName(facts.name, database_, prefix_.quotesAll)
                      : options_.quotes.front() + facts.name + options_.quotes.back();
  const bool isText = facts.type == Type::kText || facts.type == Type::kBytes;
  column.length = column.facts.type == Type::kDate ? kDateLength
                  : column.facts.type == Type::kTime
                      ? kTimeLength + (facts.decimals > 0 ? 1 + facts.decimals : 0)
                  : column.IsNumber() ? static_cast<int>(std::clamp<int64_t>(facts.size, 1, 40)) +
                                            (options_.hasExactWidths ? 0 : kSignAndPoint)
                  : isText && facts.size > 0 && facts.size < options_.textMax
                      ? static_cast<int>(facts.size)
                      : options_.textMax;
  column.sorted = column.quoted;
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
  column.hasLength = length > 0;
  switch (letter) {
    case '\0':
      if (point != form.npos) column.decimals = ToInt(form.substr(point + 1));
      column.length = length;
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
      if (!column.facts.IsDate()) column.facts.type = letter == 'D' ? Type::kDate : Type::kTime;
      return;
    default:
      Fail(Error::FieldList);
  }
}

void Layout::AddLayout(std::string_view text, const std::vector<ColumnFacts>& facts, bool isApart) {
  int type = -1;
  while (!text.empty()) {
    bool isFixed = false;
    std::string_view item = TakeItem(text, isFixed);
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
    const size_t colon = std::min(item.find(':', isQuoted ? item.find('"', 1) : 0), item.size());
    std::string_view name = item.substr(0, colon);
    if (isQuoted) name = name.substr(1, name.size() - 2);
    std::string_view form = item.substr(std::min(colon + 1, item.size()));
    // What is a key too has other letters behind its columns, and items without one.
    if (isApart && item.starts_with('*')) continue;
    if (isApart && !form.empty() && !IsDigit(form[0])) form = {};
    auto known = std::ranges::find_if(
        facts, [name](const ColumnFacts& one) { return EqualIgnoringCase(one.name, name); });
    if (known == facts.end())
      throw UnknownColumn{std::string(name), isApart ? Error::Key : Error::Name};
    const size_t column = AddColumn(*known, form);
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
    const int start = ToInt(TakePart(item, ",")), length = ToInt(item);
    typeParts_.push_back({Find(name, Error::Name), static_cast<size_t>(std::max(start, 1)) - 1,
                          length > 0 ? static_cast<size_t>(length) : std::string::npos});
  }
}

// column[:letters],... D lets it run backwards; with C programs see upper case, with L lower case.
// *NAME: and *INDEX: name the key and its index, * stands for all columns.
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
      const size_t colon = std::min(item.find(':'), item.size());
      const std::string letters = MapBytes(item.substr(colon), kUpperCase);
      const size_t letter = letters.find_first_of("CL");
      key.segments.push_back({Find(item.substr(0, colon), Error::Key),
                              letters.find('D') != letters.npos,
                              letter == letters.npos ? '\0' : letters[letter]});
    }
  }
  for (const Key::Segment& segment : key.segments) {
    Column& column = columns_[segment.column];
    // By this way nobody can tell a missing text from an empty one.
    if (!prefix_.knowsNull && column.facts.takesNull && column.facts.type == Type::kText) {
      column.sorted = "COALESCE(" + column.quoted + ",'')";
      column.facts.takesNull = false;
    }
    // Keys are short, also those in a column without a limit.
    if (column.facts.size == 0) column.length = std::min(column.length, kLongestSegment);
    if (column.length > kLongestSegment) FailLength(column.name, column.length);
  }
  if (key.segments.empty() || key.segments.size() > kMostSegments) Fail(Error::Key);
  if (KeyLength(key) > kLongestKey) FailLength(std::string(whole), KeyLength(key));
  keys_.push_back(std::move(key));
}

ValueKind Layout::KindOf(const Column& column) const {
  switch (column.facts.type) {
    case Type::kNumber:
      return ValueKind::kNumber;
    case Type::kBytes:
      return ValueKind::kBytes;
    case Type::kDate:
    case Type::kTime:
      return prefix_.hasPlainDates ? ValueKind::kText : ValueKind::kDate;
    default:
      return ValueKind::kText;
  }
}

std::string Layout::FieldList(int type) const {
  std::string list;
  bool isShared = false;
  for (const Field& field : fields_) {
    if (field.type >= 0 && field.type != type) continue;
    if (!list.empty()) list += ',';
    if (field.column == kLiteral) {
      list += '*';  // passed over
      continue;
    }
    const Column& column = columns_[field.column];
    list += VariableName(column);
    if (field.isFixed || isShared || column.IsBinary()) list += FormatOf(column, !field.isFixed);
    isShared = field.isFixed;
  }
  return list;
}

int Layout::RecordSize() const {
  int size = 0;
  for (const Field& field : fields_)
    size += 1 + (field.column == kLiteral ? static_cast<int>(field.literal.size())
                                          : columns_[field.column].length);
  return size;
}

// --- Records

int Layout::FindType(std::string_view text) const {
  for (size_t i = 0; i < patterns_.size(); ++i)
    if (patterns_[i] == "~" || FitsStart(text, patterns_[i])) return static_cast<int>(i);
  return -1;
}

int Layout::TypeOf(const Rows& rows, size_t row, char separator) const {
  if (patterns_.empty()) return 0;
  std::string text;
  for (const TypePart& part : typeParts_) {
    std::string made;
    const std::string_view field =
        FieldText(columns_[part.column], rows.At(row, part.column), made);
    text += field.substr(std::min(part.start, field.size()), part.length);
  }
  for (const Field& field : fields_)
    if (typeParts_.empty() && field.type < 0)
      text += field.column == kLiteral
                  ? field.literal
                  : FieldText(columns_[field.column], rows.At(row, field.column), separator) +
                        separator;
  const int type = FindType(text);
  if (type < 0) Fail(kNoType);
  return type;
}

void Layout::AddRecord(std::string& record, const Rows& rows, size_t row, char separator) const {
  const int type = TypeOf(rows, row, separator);
  std::string made;
  for (const Field& field : fields_) {
    if (field.type >= 0 && field.type != type) continue;
    if (field.column == kLiteral) {
      record += field.literal;
      if (!field.isFixed) record += separator;
      continue;
    }
    const Column& column = columns_[field.column];
    const std::string_view text = FieldText(column, rows.At(row, field.column), made);
    const size_t length = static_cast<size_t>(column.length);
    const size_t begin = record.size();
    record += text;
    if (!column.IsBinary()) HideSeparators(record, begin, separator);
    if (field.isFixed && text.size() < length)
      record.insert(column.IsNumber() ? begin : record.size(), length - text.size(),
                    column.IsBinary() ? '\0' : ' ');
    if (!field.isFixed) record += separator;
  }
}

std::string_view Layout::TakeField(const Field& field, std::string_view& record,
                                   char separator) const {
  const bool isLiteral = field.column == kLiteral;
  const size_t length =
      isLiteral ? field.literal.size() : static_cast<size_t>(columns_[field.column].length);
  const size_t fieldEnd = std::min(record.find(separator), record.size());
  const bool isBinary = !isLiteral && columns_[field.column].IsBinary();
  const size_t end = isBinary        ? std::min(length, record.size())
                     : field.isFixed ? std::min(fieldEnd, length)
                                     : fieldEnd;
  const std::string_view text = record.substr(0, end);
  record.remove_prefix(end);
  if (!field.isFixed && record.starts_with(separator)) record.remove_prefix(1);
  return text;
}

std::vector<Layout::Found> Layout::Fields(std::string_view record, char separator) const {
  const std::string_view whole = record;
  std::vector<Found> found;
  auto textOf = [&found](size_t column) {
    auto known = std::ranges::find(found, column, &Found::column);
    return known == found.end() ? std::string_view() : known->text;
  };
  int type = -1;
  for (const Field& field : fields_) {
    if (field.type >= 0 && type < 0) {  // behind the fields that all records have
      std::string start(typeParts_.empty() ? whole : "");
      for (const TypePart& part : typeParts_) {
        const std::string_view text = textOf(part.column);
        start += text.substr(std::min(part.start, text.size()), part.length);
      }
      if ((type = FindType(start)) < 0) Fail(kNoTypeToWrite);
    }
    if (field.type >= 0 && field.type != type) continue;
    if (record.empty()) break;
    const std::string_view text = TakeField(field, record, separator);
    if (field.column != kLiteral && std::ranges::count(found, field.column, &Found::column) == 0)
      found.push_back({field.column, text});
  }
  // What has no column would be lost without a word.
  const char nothing[] = {separator, '\0', ' '};
  if (record.find_first_not_of(nothing, 0, sizeof nothing) != record.npos) Fail(Error::Refused);
  return found;
}

// --- Values

std::string_view Layout::FieldText(const Column& column, std::optional<std::string_view> value,
                                   std::string& made) const {
  const size_t length = static_cast<size_t>(column.length);
  if (column.form == Form::kPacked)
    return made = PackNumber(value ? PlainNumber(*value, made) : "", length, column.decimals);
  if (column.form == Form::kYear) {
    const int year = value ? ToInt(value->substr(0, 4)) : 0;
    return made = year > 0 ? PackYear(year) : "  ";
  }
  if (column.facts.type == Type::kDate && value && prefix_.hidesTimes)
    value = value->substr(0, kDateLength);
  if (column.facts.IsDate()) return made = DateText(value.value_or(""));
  if (!value) return "";
  if (column.IsNumber()) {
    std::string shorter;
    if (column.facts.isSingle) *value = shorter = ShortSingle(std::string(*value));
    std::string_view text = PlainNumber(*value, made);
    if (column.facts.isSingle || options_.point != '.') text = made = std::string(text);
    std::ranges::replace(made, '.', options_.point);
    if (!options_.alignsNumbers || text.size() >= length) return text;
    return made = std::string(length - text.size(), ' ') + std::string(text);
  }
  if (column.form == Form::kHex && column.facts.type == Type::kText)
    return made = HexToBytes(DigitPairs(*value)).substr(0, length);
  if (column.facts.type == Type::kText && !options_.keepsBlanks) *value = TrimRight(*value);
  return value->substr(0, length);
}

std::string Layout::FieldText(const Column& column, std::optional<std::string_view> value,
                              char separator) const {
  std::string made;
  std::string text(FieldText(column, value, made));
  if (!column.IsBinary()) HideSeparators(text, 0, separator);
  return text;
}

Value Layout::ToValue(const Column& column, std::string_view text) const {
  if (column.form == Form::kPacked) return UnpackNumber(text, column.decimals);
  const bool isBytes = column.facts.type == Type::kBytes || column.form == Form::kHex;
  if (!isBytes) {
    text = TrimRight(text, '\0');
    if (!options_.writesEmptyTexts || column.facts.type != Type::kText) text = TrimRight(text);
    if (text.find('\0') != text.npos)
      Fail(Error::ValueKind);  // databases would cut the value there
  }
  if (column.facts.type != Type::kText && !isBytes) text = TrimLeft(text);
  if (text.empty()) {
    const bool takesNull = column.facts.takesNull || column.sorted != column.quoted;
    if (column.IsNumber() && !takesNull) return "0";
    const bool isEmpty = options_.writesEmptyTexts || !takesNull;
    return column.facts.type == Type::kText && isEmpty ? Value("") : std::nullopt;
  }
  if (column.form == Form::kYear) {
    if (text.size() != kYearLength) Fail(Error::ValueKind);
    return ZeroPadded(UnpackYear(text), 4);
  }
  if (column.facts.IsDate()) return DateValue(text);
  if (column.IsNumber()) {
    std::string number(text);
    std::ranges::replace(number, options_.point, '.');
    if (!IsNumber(number)) Fail(Error::ValueKind);
    return number;
  }
  if (column.form == Form::kHex && column.facts.type == Type::kText) return BytesToHex(text);
  return std::string(text);
}

bool Layout::ShowsAll(const Column& column, std::string_view value, char separator) const {
  if (column.IsNumber() && column.form == Form::kUsual) return true;
  try {
    std::string made, other;
    const Value back = ToValue(column, FieldText(column, value, separator));
    if (column.IsNumber()) return back && PlainNumber(*back, made) == PlainNumber(value, other);
    return TrimRight(back.value_or("")) == TrimRight(value);
  } catch (const ValueError&) {
    return false;
  }
}

// --- Keys

Value Layout::ToKeyValue(const Column& column, std::string_view text) const {
  const bool isText = column.facts.type == Type::kText && column.form == Form::kUsual;
  const Value value = ToValue(column, isText ? TrimRight(text) : text);
  return value ? value : BlankPart(column);
}

// Where a column always has a value, or nobody can tell, that is an empty text.
Value Layout::BlankPart(const Column& column) const {
  const bool isEmpty = !column.facts.takesNull || options_.writesEmptyTexts;
  return column.facts.type == Type::kText && isEmpty ? Value("") : std::nullopt;
}

int Layout::KeyLength(const Key& key) const {
  int length = 0;
  for (const Key::Segment& segment : key.segments) length += columns_[segment.column].length;
  return length;
}

std::string Layout::KeyText(const Key& key, const std::vector<Value>& values) const {
  std::vector<std::string> parts;
  for (size_t i = 0; i < key.segments.size() && i < values.size(); ++i) {
    const Key::Segment& segment = key.segments[i];
    std::string made;
    const Column& column = columns_[segment.column];
    const Value value = values[i] ? Value(BytesOf(*values[i])) : std::nullopt;
    // By some ways records have days alone.
    const bool isWhole = column.facts.type == Type::kTime && HasPlainDates(column);
    parts.emplace_back(isWhole ? value.value_or("") : FieldText(column, value, made));
    if (segment.letters)
      parts[i] = MapBytes(parts[i], segment.letters == 'C' ? kUpperCase : kLowerCase);
  }
  return JoinKey(key, std::move(parts));
}

std::string Layout::JoinKey(const Key& key, std::vector<std::string> parts) const {
  const char fill = options_.padsKeysWithZeros ? '\0' : ' ';
  std::string text;
  for (size_t i = 0; i < key.segments.size() && i < parts.size(); ++i) {
    const Column& column = columns_[key.segments[i].column];
    const size_t length = static_cast<size_t>(column.length);
    std::string& value = parts[i];
    if (column.IsNumber() && column.form == Form::kUsual) {
      value.erase(0, value.find_first_not_of(' '));
      if (value.size() > length) value.erase(0, value.size() - length);
      value.insert(0, length - value.size(), '0');
    } else if (i + 1 < key.segments.size()) {
      value.resize(length, fill);
    }
    text += value.substr(0, length);
  }
  return text;
}

std::vector<Value> Layout::KeyValues(const Key& key, std::string_view text, Bound bound) const {
  if (text.size() > static_cast<size_t>(KeyLength(key))) Fail(Error::Length);
  std::vector<Value> values;
  for (const Key::Segment& segment : key.segments) {
    if (text.empty()) break;
    const Column& column = columns_[segment.column];
    const size_t length = std::min(text.size(), static_cast<size_t>(column.length));
    std::string_view part = text.substr(0, length);
    text.remove_prefix(length);
    if (!column.IsBinary() && part.find_first_not_of("\xFE\xFF") == part.npos) {
      values.emplace_back(kBehindAll);
      break;
    }
    if (column.IsNumber() && column.form == Form::kUsual)
      while (part.size() > 1 && part[0] == '0' && part[1] != '.') part.remove_prefix(1);
    std::string day;
    if (bound != Bound::kNone && HasPlainDates(column) && !TrimRight(part).empty())
      part = day = DayWithin(TrimRight(part), bound, column.facts.type == Type::kTime);
    Value value = ToKeyValue(column, part);
    if (segment.letters && value)
      value = MapBytes(*value, segment.letters == 'C' ? kUpperCase : kLowerCase);
    values.push_back(std::move(value));
  }
  return values;
}

// As statements define the keys of a file: [field:position:length] for each segment.
std::string Layout::KeyDefinitions() const {
  std::string text;
  for (const Key& key : keys_) {
    if (options_.keyIsApart && text.empty()) {
      text = std::to_string(KeyLength(key));
      continue;
    }
    std::string name = key.name.empty() ? "" : '"' + key.name + "\":";
    if (!text.empty()) text += ',';
    for (const Key::Segment& segment : key.segments) {
      int position = 1;
      size_t field = 0;
      for (; field < fields_.size() && fields_[field].column != segment.column; ++field)
        position = fields_[field].isFixed ? position + columns_[fields_[field].column].length : 1;
      std::string place = std::to_string(field + 1);
      if (field == fields_.size()) {  // in the key that stands apart
        place = "KEY";
        position = 1;
        for (const Key::Segment& apart : keys_[0].segments) {
          if (apart.column == segment.column) break;
          position += columns_[apart.column].length;
        }
      }
      std::string letters = segment.letters ? std::string(1, segment.letters) : "";
      if (segment.isDescending) letters += 'D';
      text += (&segment == key.segments.data() ? "[" : "+[") + std::exchange(name, "") + place +
              ':' + std::to_string(position) + ':' +
              std::to_string(columns_[segment.column].length) +
              (letters.empty() ? "]" : ":\"" + letters + "\"]");
    }
  }
  return text;
}

}  // namespace vlt::sql
