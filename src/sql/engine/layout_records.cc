// The contents of records, and the columns to which they belong.
#include <algorithm>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/engine/layout.h"

namespace vlt::sql {
namespace {

// TypeOf fails with the first when a row is read, Fields with the second when a record is taken
// apart.
constexpr Error kNoType{38}, kNoTypeToWrite{39};  // no pattern fits the record

using Type = ColumnFacts::Type;
using Form = Column::Form;

bool IsPlain(char c) {
  return IsLetter(c) || IsDigit(c) || c == '_';
}

// . is any character, [a-c] one of these, [^a-c] any other one, [] the end of the text.
bool FitsStart(std::string_view text, std::string_view pattern) {
  // Ends with the pattern, not with the text: what follows in the text doesn't matter, and an
  // empty pattern fits everything.
  while (!pattern.empty()) {
    const char wanted = pattern[0];
    pattern.remove_prefix(1);
    if (wanted == '[') {
      std::string_view set = TakePart(pattern, "]");
      // Decides at once, so anything after [] in a pattern has no effect.
      if (set.empty()) return text.empty();
      // A "^" alone in brackets is an ordinary character.
      const bool isOther = set.size() > 1 && set[0] == '^';
      if (isOther) set.remove_prefix(1);
      bool isIn = false;
      for (size_t i = 0; i < set.size() && !text.empty(); ++i) {
        // A range needs a character on both sides: in [a-] the minus stands for itself.
        const bool isRange = i + 2 < set.size() && set[i + 1] == '-';
        // Compares without a sign; otherwise bytes from $80$ would come before the letters.
        const auto byte = [](char c) { return static_cast<uint8_t>(c); };
        const uint8_t low = byte(set[i]), high = byte(set[isRange ? i + 2 : i]);
        isIn |= byte(text[0]) >= low && byte(text[0]) <= high;
        if (isRange) i += 2;
      }
      // Even [^a-c] needs a character, so it doesn't fit the end of the text.
      if (text.empty() || isIn == isOther) return false;
    } else if (text.empty() || (wanted != '.' && wanted != text[0])) {
      return false;
    }
    text.remove_prefix(1);
  }
  return true;
}

std::string VariableName(const Column& column, const Layout::IsWord& isWord) {
  // The column order-no becomes ORDER_NO, and 2nd becomes _2ND, since a name can't begin with a
  // digit.
  std::string name = MapBytes(column.name, kUpperCase);
  for (char& c : name)
    if (!IsPlain(c)) c = '_';
  if (IsDigit(name[0])) name.insert(0, 1, '_');
  // A binary number with decimals is read as bytes, as FormatOf does with CHR, so it needs a
  // string variable.
  const bool isBytes = column.form == Form::kPacked && column.decimals > 0;
  if (!column.IsNumber() || isBytes) return name + '$';
  // Only numbers can collide with a word; the $ already sets strings apart.
  return isWord(name) ? name + '_' : name;
}

// Returns how a column shares its field with others, in the form of a channel's field list.
std::string FormatOf(const Column& column, bool isLast) {
  const std::string length = std::to_string(column.length);
  if (column.IsBinary()) {  // its bytes may be separators, so the end of the field is skipped
    const bool isWhole = column.form == Form::kPacked && column.decimals == 0;
    // A whole number of 4 bytes at the end of its field gives :[INT(4)],* and before another
    // column :[INT(4)].
    return (isWhole ? ":[INT(" : ":[CHR(") + length + (isLast ? ")],*" : ")]");
  }
  if (!column.IsNumber())
    return isLast ? ":[LEN(SEP,SIZ=" + length + ")]" : ":[LEN(" + length + ",SEP=SEP)]";
  if (column.decimals == 0)
    return isLast ? ":[NUM(" + length + ",SEP=SEP)]" : ":[NUM(" + length + ")]";
  const std::string decimals = ',' + std::to_string(column.decimals) + ")]";
  // With a length of 11 and 2 decimals, the last column of a field gives :[DEC(SEP,SIZ=11,2)] and
  // any other :[DEC(11,2)].
  return (isLast ? ":[DEC(SEP,SIZ=" : ":[DEC(") + length + decimals;
}

}  // namespace

// Returns the names by column, for those in records of that type. If the names of several columns make the same
// variable, the last column has it, and each one before gets a name of its own.
std::vector<std::string> Layout::VariableNames(int type, const IsWord& isWord) const {
  // Has an entry for each column, by its index. Those that don't occur in this type stay empty.
  std::vector<std::string> names(columns_.size());
  std::vector<size_t> others;
  // Goes backwards, so the last column with a name gets it unchanged. A column that stands in the
  // layout twice is named once.
  for (size_t i = fields_.size(); i-- > 0;) {
    const size_t column = fields_[i].column;
    const bool isThere = fields_[i].type < 0 || fields_[i].type == type;
    if (!isThere || column == kLiteral || !names[column].empty() ||
        std::ranges::count(others, column))
      continue;
    std::string name = VariableName(columns_[column], isWord);
    if (std::ranges::count(names, name))
      others.push_back(column);
    else
      names[column] = std::move(name);
  }
  // Waits until all plain names are given, so that an added "_" can't take a name that another
  // column has by right. If a-b and a_b are texts, the second is A_B$ and the first A_B_$.
  for (const size_t column : others) {
    std::string name = VariableName(columns_[column], isWord);
    while (std::ranges::count(names, name)) name.insert(name.size() - name.ends_with('$'), 1, '_');
    names[column] = std::move(name);
  }
  return names;
}

std::string Layout::FieldList(int type, const IsWord& isWord) const {
  const std::vector<std::string> names = VariableNames(type, isWord);
  std::string list;
  bool isShared = false;
  for (const Field& field : fields_) {
    if (field.type >= 0 && field.type != type) continue;
    if (!list.empty()) list += ',';
    if (field.column == kLiteral) {
      list += '*';  // skipped
      continue;
    }
    const Column& column = columns_[field.column];
    list += names[field.column];
    // A column alone in its field takes all of it and needs no format. Bytes need one even then,
    // because a separator among them would end the field.
    if (field.isFixed || isShared || column.IsBinary()) list += FormatOf(column, !field.isFixed);
    isShared = field.isFixed;
  }
  return list;
}

int Layout::RecordSize() const {
  int size = 0;
  // Counts the fields of all types, though a record has those of one, and a separator for each,
  // even between columns that share a field.
  for (const Field& field : fields_)
    size += 1 + (field.column == kLiteral ? static_cast<int>(field.literal.size())
                                          : columns_[field.column].length);
  return size;
}

int Layout::FindType(std::string_view text) const {
  // The first pattern that fits wins, so "~" hides those after it and their order decides the
  // type.
  for (size_t i = 0; i < patterns_.size(); ++i)
    if (patterns_[i] == "~" || FitsStart(text, patterns_[i])) return static_cast<int>(i);
  return -1;
}

int Layout::TypeOf(const Rows& rows, size_t row, char separator) const {
  // Without patterns there is one type, 0, in keeping with Types().
  if (patterns_.empty()) return 0;
  std::string text;
  for (const TypePart& part : typeParts_) {
    std::string made;
    const std::string_view field =
        conversion_.FieldText(columns_[part.column], rows.At(row, part.column), made);
    // min is needed for a value shorter than the start, where substr would throw. Such a value
    // adds nothing.
    text += field.substr(std::min(part.start, field.size()), part.length);
  }
  for (const Field& field : fields_)
    if (typeParts_.empty() && field.type < 0)
      text += field.column == kLiteral
                  ? field.literal
                  : conversion_.FieldText(columns_[field.column], rows.At(row, field.column),
                                          separator) +
                        separator;
  const int type = FindType(text);
  if (type < 0) Fail(kNoType);
  return type;
}

void Layout::AddRecord(std::string& record, const Rows& rows, size_t row, char separator) const {
  // The type has to be known before the first field is written, as it decides which fields the
  // record has.
  const int type = TypeOf(rows, row, separator);
  const char sign = conversion_.Sign();
  std::string made;
  for (const Field& field : fields_) {
    if (field.type >= 0 && field.type != type) continue;
    if (field.column == kLiteral) {
      record += field.literal;
      if (!field.isFixed) record += separator;
      continue;
    }
    const Column& column = columns_[field.column];
    const std::string_view text =
        conversion_.FieldText(column, rows.At(row, field.column), made, sign);
    const size_t length = static_cast<size_t>(column.length);
    // The record already has earlier fields, so hiding separators and padding must start here.
    const size_t begin = record.size();
    record += text;
    // A separator within a text would shift all later fields. Bytes stay unchanged, since readers
    // take them by length.
    if (!column.IsBinary()) HideSeparators(record, begin, separator);
    // Columns that follow in the same field are found by position only. In a length of 5, 42 gets
    // three blanks in front and a text AB three behind; bytes are filled with zero bytes at the
    // end.
    if ((field.isFixed || column.IsBinary()) && text.size() < length)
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
  // Bytes are taken by length, across separators. A fixed column stops at the separator even if it
  // is shorter than its length, and the last column of a field takes all up to the separator.
  const size_t end = isBinary        ? std::min(length, record.size())
                     : field.isFixed ? std::min(fieldEnd, length)
                                     : fieldEnd;
  const std::string_view text = record.substr(0, end);
  record.remove_prefix(end);
  // A fixed column leaves the separator in place. If the field ends early, the next columns in it
  // are therefore empty, and the last one removes the separator.
  if (!field.isFixed && record.starts_with(separator)) record.remove_prefix(1);
  return text;
}

size_t Layout::ByteFieldLength(std::string_view start, char separator) const {
  const Field* next = nullptr;
  // Only `next` is wanted here. It stays null if the start breaks off within a field, if its type
  // isn't known yet or if no field is left.
  Fields(start, separator, &next);
  // Columns that share a field are no concern here: the length is given only for bytes that end
  // their field.
  if (!next || next->column == kLiteral || next->isFixed) return 0;
  const Column& column = columns_[next->column];
  return column.IsBinary() ? static_cast<size_t>(column.length) : 0;
}

std::vector<Layout::Found> Layout::Fields(std::string_view record, char separator,
                                          const Field** next) const {
  // TakeField shortens `record`, but patterns are compared with the record from its first
  // character.
  const std::string_view whole = record;
  std::vector<Found> found;
  // A column that wasn't found counts as empty. The columns of TYP= can thus only help if they
  // stand before the first pattern.
  auto textOf = [&found](size_t column) {
    auto known = std::ranges::find(found, column, &Found::column);
    return known == found.end() ? std::string_view() : known->text;
  };
  int type = -1;
  bool hasEnded = true;  // the field before
  for (const Field& field : fields_) {
    // Done once, at the first field that depends on the type.
    if (field.type >= 0 && type < 0) {  // after the fields that all records have
      std::string start(typeParts_.empty() ? whole : "");
      for (const TypePart& part : typeParts_) {
        const std::string_view text = textOf(part.column);
        start += text.substr(std::min(part.start, text.size()), part.length);
      }
      type = FindType(start);
      // The start of a record may be too short to show its type, so this isn't an error if the
      // caller asks for the next field.
      if (type < 0 && next) return found;
      if (type < 0) Fail(kNoTypeToWrite);
    }
    if (field.type >= 0 && field.type != type) continue;
    if (record.empty()) {
      // If the field before has no separator yet, the start ends within it and the next field
      // isn't reached.
      if (hasEnded && next) *next = &field;
      break;
    }
    const size_t before = record.size();
    const std::string_view text = TakeField(field, record, separator);
    // A separator was removed if text and rest are shorter than before: "AB,CD" with a comma as
    // separator has 5 characters, then 2 + 2. With "AB" alone it is 2 and 2 + 0, so the field is
    // still open.
    hasEnded = field.isFixed || text.size() + record.size() < before;
    // The text was taken from the record all the same, to keep later fields in place. If a column
    // stands there twice, its first text counts.
    if (field.column == kLiteral || std::ranges::count(found, field.column, &Found::column))
      continue;
    const bool isFilledUp = columns_[field.column].IsFilledUp();
    // The text is a view, so the record must outlive the result.
    found.push_back({field.column, isFilledUp ? WithoutFilling(text) : text});
  }
  // Text that belongs to no column would be lost silently.
  const char nothing[] = {separator, '\0', ' '};
  // The size is given because the list contains a zero byte, which would end it. Separators, zero
  // bytes and blanks at the end are accepted.
  if (record.find_first_not_of(nothing, 0, sizeof nothing) != record.npos) Fail(Error::Refused);
  return found;
}

}  // namespace vlt::sql
