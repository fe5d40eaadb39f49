// Converts values of a database to fields of a record and back: for tables and for the answers to statements.
//
// A number has the decimal sign that WRITE would give it in a file at that moment: the country's with parameter '!D',
// otherwise a point. It may change between any two statements, so it is looked up each time.
#pragma once

#include <string>
#include <string_view>

#include "base/number.h"
#include "base/text.h"
#include "sql/client/databases.h"
#include "sql/engine/options.h"

namespace vlt::sql {

struct Column {
  enum class Form : uint8_t { kUsual, kHex, kPacked, kYear };

  std::string name;       // as the database writes it
  std::string quoted;     // and as statements need it
  std::string sorted;     // the same, to search and sort rows
  bool takesNull = true;  // in the table, even if searches replace NULL
  ColumnFacts facts;
  int length = 0;  // in a key, and where columns share a field
  int most = 0;    // characters of a value in a field of its own
  int decimals = 0;
  Form form = Form::kUsual;

  bool IsNumber() const { return facts.type == ColumnFacts::Type::kNumber; }
  // Returns true if the field ends by its length, since its bytes may be anything.
  bool IsBinary() const {
    return form != Form::kUsual || (hasLength && facts.type == ColumnFacts::Type::kBytes);
  }
  bool IsPlainText() const {
    return facts.type == ColumnFacts::Type::kText && form == Form::kUsual;
  }
  // Returns true if shorter values are padded.
  bool IsFilledUp() const { return IsBinary() && form == Form::kUsual; }
  bool hasLength = false;  // given in the layout
};

constexpr int kLongestSegment = 127;  // characters that a column can contribute to a key
constexpr int kDateLength = 10;       // 2024-01-15
inline bool BeginsWithDay(std::string_view value) {
  return value.size() >= kDateLength && value[4] == '-' && value[7] == '-';
}

class Conversion {
 public:
  // `usualTextMax`: used without TEXTMAX=.
  Conversion(const Options& options, int usualTextMax, const Database& database,
             const Prefix& prefix, const Arithmetic& arithmetic);

  int TextMax() const { return options_.textMax; }
  // Returns the present decimal sign of numbers in records.
  char Sign() const { return arithmetic_.localText ? arithmetic_.point : '.'; }

  // Returns a column's value as a record shows it. `made` holds the string if it is not part of the value.
  std::string_view FieldText(const Column& column, std::optional<std::string_view> value,
                             std::string& made) const {
    return FieldText(column, value, made, Sign());
  }
  std::string_view FieldText(const Column& column, std::optional<std::string_view> value,
                             std::string& made, char sign) const;
  // The same, with any separators replaced, since they would end the field.
  std::string FieldText(const Column& column, std::optional<std::string_view> value,
                        char separator) const;
  // The same for the answer to a statement, whose columns have no forms of their own.
  std::string_view AnswerText(const ColumnFacts& column, std::string_view value, char separator,
                              std::string& made) const;

  // Returns a timestamp without its offset from UTC, as programs see it. Searches need the offset to find a row in the
  // hour that occurs twice when summer time ends.
  std::string_view LocalMoment(const Column& column, std::string_view value,
                               std::string& made) const;

  // Converts back. Throws Error::ValueKind for what the column can't hold.
  // A date that doesn't exist, as programs write "2024-02-31" or "2024-02" for the end of a range, stands for the
  // nearest one within the range.
  enum class Bound : uint8_t { kNone, kFirst, kLast };
  Value ToValue(const Column& column, std::string_view text, Bound bound = Bound::kNone) const;
  // The same, in place of another value: in a column without a type, a number remains a number, and a string a string.
  Value Changed(const Column& column, std::string_view text,
                std::optional<std::string_view> before) const;
  // The same, for values by which rows are searched. Blanks after a part of a key are only padding.
  Value ToKeyValue(const Column& column, std::string_view text, Bound bound = Bound::kNone) const;
  // The same, for a part of a key that a program has made, or KEY( has returned.
  Value FromKey(const Column& column, std::string_view part, Bound bound) const;
  // Returns true for a year, a month, or a date that doesn't exist.
  bool IsPartOfDay(const Column& column, std::string_view text) const;
  Value BlankPart(const Column& column) const;
  static Value EmptyString(const Column& column);
  // In a key, strings that differ only in trailing blanks look the same, and NULL looks like an empty string. Returns
  // the last string that looks like this value. Values of other types remain as they are.
  Value LastAlike(const Column& column, const Value& value) const;
  // Returns why a string doesn't fit into a column: SQLite would take any. Empty if it fits, and for servers, which say
  // so themselves.
  std::string Excess(const Column& column, const Value& value) const;
  ValueKind KindOf(const Column& column) const;

  // Returns true if the field shows what the value shows there, or did before '!D' was switched.
  bool IsAsGiven(const Column& column, std::string_view field,
                 std::optional<std::string_view> value, char separator) const;
  bool IsZero(const Column& column, std::string_view field) const;
  // Returns true if the field only lacks its trailing blanks, if records show them.
  bool HasLostBlanks(const Column& column, std::string_view field, std::string_view value,
                     char separator) const {
    return options_.keepsBlanks && column.facts.type == ColumnFacts::Type::kText &&
           field.size() < FieldText(column, value, separator).size();
  }

  bool HasPlainDates(const Column& column) const {
    return column.facts.IsDate() && options_.dates == DateForm::kText && options_.dateMask.empty();
  }

 private:
  std::string_view Shown(const Column& column, std::optional<std::string_view> value, bool isNumber,
                         std::string& made, char sign) const;
  std::string NumberIn(std::string_view text) const;
  std::string DateText(std::string_view date) const;
  std::string DayOf(std::string_view text) const;
  Value DateValue(const Column& column, std::string_view text, Bound bound) const;

  Options options_;
  const Database& database_;
  const Prefix& prefix_;
  const Arithmetic& arithmetic_;
};

// Records pad bytes with zeros, and lists of fields pad them with blanks.
inline std::string_view WithoutFilling(std::string_view bytes) {
  return TrimRight(bytes, bytes.ends_with('\0') ? '\0' : ' ');
}

// Replaces separators in a field, since they would end it.
void HideSeparators(std::string& record, size_t begin, char separator);

}  // namespace vlt::sql
