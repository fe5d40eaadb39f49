// Where a value of a database becomes a field of a record, and back: for tables and for the answers to statements.
//
// A number has the sign that WRITE would give it in a file at that moment: the country's with parameter '!D', else a
// point. It may change between any two statements, and so it is asked for each time.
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
  std::string sorted;     // the same where rows are looked for and put in order
  bool takesNull = true;  // in the table, whatever stands for it where rows are looked for
  ColumnFacts facts;
  int length = 0;  // in a key, and where columns share a field
  int most = 0;    // of a value in a field of its own
  int decimals = 0;
  Form form = Form::kUsual;

  bool IsNumber() const { return facts.type == ColumnFacts::Type::kNumber; }
  // Ends with its length, since its bytes may be anything.
  bool IsBinary() const {
    return form != Form::kUsual || (hasLength && facts.type == ColumnFacts::Type::kBytes);
  }
  bool IsPlainText() const {
    return facts.type == ColumnFacts::Type::kText && form == Form::kUsual;
  }
  // There bytes are filled up that are fewer.
  bool IsFilledUp() const { return IsBinary() && form == Form::kUsual; }
  bool hasLength = false;  // given in the layout
};

constexpr int kDateLength = 10;  // 2024-01-15
inline bool BeginsWithDay(std::string_view value) {
  return value.size() >= kDateLength && value[4] == '-' && value[7] == '-';
}

class Conversion {
 public:
  // `usualTextMax`: without TEXTMAX=.
  Conversion(const Options& options, int usualTextMax, const Database& database,
             const Prefix& prefix, const Arithmetic& arithmetic);

  int TextMax() const { return options_.textMax; }
  // Of numbers in records, now.
  char Sign() const { return arithmetic_.localText ? arithmetic_.point : '.'; }

  // What a column has, as a record shows it. `made` has the text when it is no part of the value.
  std::string_view FieldText(const Column& column, std::optional<std::string_view> value,
                             std::string& made) const {
    return FieldText(column, value, made, Sign());
  }
  std::string_view FieldText(const Column& column, std::optional<std::string_view> value,
                             std::string& made, char sign) const;
  // The same without separators, which would end the field.
  std::string FieldText(const Column& column, std::optional<std::string_view> value,
                        char separator) const;
  // The same for the answer to a statement, whose columns have no forms of their own.
  std::string_view AnswerText(const ColumnFacts& column, std::string_view value, char separator,
                              std::string& made) const;

  // And back. Error::ValueKind for what the column can't hold.
  // A day that is none, as programs write "2024-02-31" or "2024-02" for the end of a range, stands for the nearest one
  // within it.
  enum class Bound : uint8_t { kNone, kFirst, kLast };
  Value ToValue(const Column& column, std::string_view text, Bound bound = Bound::kNone) const;
  // The same in place of another value: where a column has no type, a number stays one, and so does a text.
  Value Changed(const Column& column, std::string_view text,
                std::optional<std::string_view> before) const;
  // The same as what rows are looked for by. The blanks behind a part of a key only fill it up.
  Value ToKeyValue(const Column& column, std::string_view text, Bound bound = Bound::kNone) const;
  // The same for a part of a key that a program has made, or KEY( has given.
  Value FromKey(const Column& column, std::string_view part, Bound bound) const;
  // A year, a month, or a day that doesn't exist.
  bool IsPartOfDay(const Column& column, std::string_view text) const;
  Value BlankPart(const Column& column) const;
  static Value EmptyString(const Column& column);
  // The last of the strings that differ from this one only in trailing blanks. Other values stay as they are.
  Value WithBlanks(const Column& column, const Value& value) const;
  // Why a column has no room for a text: SQLite would take any. Empty when it has, and where a server says so.
  std::string Excess(const Column& column, const Value& value) const;
  ValueKind KindOf(const Column& column) const;

  // The field shows what the value shows there, or did before '!D' was switched.
  bool IsAsGiven(const Column& column, std::string_view field,
                 std::optional<std::string_view> value, char separator) const;
  bool IsZero(const Column& column, std::string_view field) const;
  // Only the blanks at its end are gone, where records show them.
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

// Records fill bytes up with zeros, and lists of fields with blanks.
inline std::string_view WithoutFilling(std::string_view bytes) {
  return TrimRight(bytes, bytes.ends_with('\0') ? '\0' : ' ');
}

// They would end the field.
void HideSeparators(std::string& record, size_t begin, char separator);

}  // namespace vlt::sql
