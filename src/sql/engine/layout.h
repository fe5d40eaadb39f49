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

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "sql/engine/conversion.h"

namespace vlt::sql {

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

class Layout {
 public:
  // Throws an UnknownColumn. `facts`: of all columns of the table.
  Layout(const Options& options, const std::vector<ColumnFacts>& facts, const Database& database,
         const Prefix& prefix, const Arithmetic& arithmetic);

  const std::vector<Column>& Columns() const { return columns_; }
  const std::vector<Key>& Keys() const { return keys_; }
  const Conversion& Values() const { return conversion_; }

  // Records may be of several types, counted from 0: each has fields of its own.
  int Types() const { return std::max<int>(static_cast<int>(patterns_.size()), 1); }
  int TypeOf(const Rows& rows, size_t row, char separator) const;
  // Source text of an IOLIST with a variable for each column. `isWord`: a number's variable can't be called so.
  using IsWord = std::function<bool(const std::string&)>;
  std::string FieldList(int type, const IsWord& isWord) const;
  int RecordSize() const;

  void AddRecord(std::string& record, const Rows& rows, size_t row, char separator) const;
  // What a record has for its columns, as it stands there. Nothing for those that it doesn't reach.
  struct Found {
    size_t column;
    std::string_view text;
  };
  std::vector<Found> Fields(std::string_view record, char separator) const {
    return Fields(record, separator, nullptr);
  }
  // The length of the field that begins behind the start of a record, where it has bytes that may be separators.
  size_t BytesBehind(std::string_view start, char separator) const;
  bool HasBytes() const { return std::ranges::any_of(columns_, &Column::IsBinary); }

  // Values by their columns.
  struct Part {
    size_t column;
    Value value;
    bool isKept = false;  // as it was read: a change leaves it alone
  };

  // A key as programs write it: each segment but the last fills its length.
  std::string KeyText(const Key& key, const std::vector<Value>& values) const {
    return KeyText(key, values, conversion_.Sign());
  }
  // The same for every program, whatever sign its numbers have.
  std::string LockName(const Key& key, const std::vector<Value>& values) const {
    return KeyText(key, values, '.');
  }
  std::string JoinKey(const Key& key, std::vector<std::string> parts) const;
  using Bound = Conversion::Bound;
  // The values that a key matches. With kFirst or kLast it is a place in the order instead: a part that ends in $FF$
  // stands after all strings that begin with the rest of it, and kLast after all that differ only in trailing blanks.
  std::vector<Value> KeyValues(const Key& key, std::string_view text,
                               Bound bound = Bound::kNone) const;
  int KeyLength(const Key& key) const;
  std::string KeyDefinitions() const;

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

  // `next`: of the start of a record, the field behind it, where that is known.
  std::vector<Found> Fields(std::string_view record, char separator, const Field** next) const;
  std::vector<std::string> VariableNames(int type, const IsWord& isWord) const;
  size_t Find(std::string_view name, Error otherwise) const;
  void AddLayout(std::string_view text, const std::vector<ColumnFacts>& facts, bool isApart);
  size_t AddColumn(const ColumnFacts& facts, std::string_view form);
  void SetForm(Column& column, std::string_view form) const;
  void AddKey(std::string_view text);
  void AddTypeColumns(std::string_view text);
  void FindWidths();
  int FindType(std::string_view text) const;
  std::string_view TakeField(const Field& field, std::string_view& record, char separator) const;
  std::string KeyText(const Key& key, const std::vector<Value>& values, char sign) const;
  Value KeyValue(const Key::Segment& segment, std::string_view part, Bound bound) const;

  const Options options_;
  const Conversion conversion_;
  const Database& database_;
  const Prefix& prefix_;
  std::vector<Column> columns_;
  std::vector<Field> fields_;
  std::vector<std::string> patterns_;
  std::vector<TypePart> typeParts_;
  std::vector<Key> keys_;
};

}  // namespace vlt::sql
