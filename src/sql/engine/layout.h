// How the rows of a table and the records of a channel are made of each other.
//
// A record has one field for each column, in the order of REC= or of the table. What stands in REC= is
//
//   name[:form]   a column. The form is a length, with .decimals for numbers; B bytes, H bytes that the
//                 database has as hexadecimal digits, P a binary number, each with a length; Y a year in
//                 two bytes; D or T a date
//   'text'        itself
//   ?"pattern"    what follows, up to the next pattern, belongs only to records of that type. TYP= names
//                 the columns that say the type; without it the start of the record does. "~" takes what
//                 no pattern before it has taken
//
// and between them "," or, within a field, "+". Columns that share a field have a fixed length there.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "sql/client/databases.h"
#include "sql/engine/options.h"

namespace vlt::sql {

struct Column {
  enum class Form : uint8_t { kUsual, kHex, kPacked, kYear };

  std::string name;    // as the database writes it
  std::string quoted;  // and as statements need it
  std::string sorted;  // the same where rows are looked for and put in order
  ColumnFacts facts;
  int length = 0;  // in a record or a key
  int decimals = 0;
  Form form = Form::kUsual;

  bool IsNumber() const { return facts.type == ColumnFacts::Type::kNumber; }
  // Ends with its length, since its bytes may be anything.
  bool IsBinary() const {
    return form != Form::kUsual || (hasLength && facts.type == ColumnFacts::Type::kBytes);
  }
  bool hasLength = false;  // given in the layout
};

struct Key {
  struct Segment {
    size_t column;
    bool isDescending = false;
    char letters = 0;  // U, L: programs see upper or lower case, and may ask for either
  };
  std::string name;
  std::string indexName;  // for the database to use
  std::vector<Segment> segments;
};

// An option names a column that the table doesn't have.
struct UnknownColumn {
  std::string name;
  Error error;
};

// `text` says how long a key may be.
struct KeyTooLong {
  std::string text;
};

constexpr int kDateLength = 10;  // 2024-01-15

class Layout {
 public:
  // Throws an UnknownColumn. `facts`: of all columns of the table.
  Layout(const Options& options, const std::vector<ColumnFacts>& facts, const Database& database,
         const Prefix& prefix);

  const std::vector<Column>& Columns() const { return columns_; }
  const std::vector<Key>& Keys() const { return keys_; }
  ValueKind KindOf(const Column& column) const;

  // Records may be of several types, counted from 0: each has fields of its own.
  int Types() const { return std::max<int>(static_cast<int>(patterns_.size()), 1); }
  int TypeOf(const Rows& rows, size_t row, char separator) const;
  // Source text of an IOLIST with a variable for each column.
  std::string FieldList(int type) const;
  int RecordSize() const;

  void AddRecord(std::string& record, const Rows& rows, size_t row, char separator) const;
  // What a record has for its columns, as it stands there. Nothing for those that it doesn't reach.
  struct Found {
    size_t column;
    std::string_view text;
  };
  std::vector<Found> Fields(std::string_view record, char separator) const;

  // Values by their columns.
  struct Part {
    size_t column;
    Value value;
    bool isKept = false;  // as it was read: a change leaves it alone
  };

  // A key as programs write it: each segment but the last fills its length.
  std::string KeyText(const Key& key, const std::vector<Value>& values) const;
  std::string JoinKey(const Key& key, std::vector<std::string> parts) const;
  // A day that is none, as programs write "2024-02-31" or "2024-02" for the end of a range, stands for the nearest one
  // within it.
  enum class Bound : uint8_t { kNone, kFirst, kLast };
  std::vector<Value> KeyValues(const Key& key, std::string_view text,
                               Bound bound = Bound::kNone) const;
  int KeyLength(const Key& key) const;
  std::string KeyDefinitions() const;

  // What a column has, as a record shows it, and back. Error::ValueKind for what the column can't hold. `made` has
  // the text when it is no part of the value.
  std::string_view FieldText(const Column& column, std::optional<std::string_view> value,
                             std::string& made) const;
  std::string FieldText(const Column& column, std::optional<std::string_view> value,
                        char separator) const;
  Value ToValue(const Column& column, std::string_view text) const;
  // The same as what rows are looked for by. The blanks behind a part of a key only fill it up.
  Value ToKeyValue(const Column& column, std::string_view text) const;
  Value BlankPart(const Column& column) const;  // of a key
  // The record has all that the column has.
  bool ShowsAll(const Column& column, std::string_view value, char separator) const;

 private:
  static constexpr size_t kLiteral = SIZE_MAX;

  // What stands in a record, one behind the other.
  struct Field {
    size_t column;  // or kLiteral
    std::string literal;
    bool isFixed = false;  // another one follows in the same field
    int type = -1;         // of the records that have it; -1: all
  };
  struct TypePart {
    size_t column, start, length;
  };

  size_t Find(std::string_view name, Error otherwise) const;
  void AddLayout(std::string_view text, const std::vector<ColumnFacts>& facts, bool isApart);
  size_t AddColumn(const ColumnFacts& facts, std::string_view form);
  void SetForm(Column& column, std::string_view form) const;
  void AddKey(std::string_view text);
  void AddTypeColumns(std::string_view text);
  int FindType(std::string_view text) const;
  std::string_view TakeField(const Field& field, std::string_view& record, char separator) const;
  std::string DateText(std::string_view date) const;
  Value DateValue(std::string_view text) const;
  std::string DayWithin(std::string_view text, Bound bound, bool hasTime) const;
  bool HasPlainDates(const Column& column) const {
    return column.facts.IsDate() && options_.dates == DateForm::kText && options_.dateMask.empty();
  }

  Options options_;
  const Database& database_;
  const Prefix& prefix_;
  std::vector<Column> columns_;
  std::vector<Field> fields_;
  std::vector<std::string> patterns_;
  std::vector<TypePart> typeParts_;
  std::vector<Key> keys_;
};

}  // namespace vlt::sql
