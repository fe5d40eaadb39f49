// Converts the rows of a table to the records of a channel, and back.
//
// A record has one field for each column, in the order of REC= or of the table. Items of REC= are
//
//   name[:form]   a column. The form is a length, with .decimals for numbers; B bytes, H bytes that the
//                 database has as hexadecimal digits, P a binary number, each with a length; Y a year in
//                 two bytes; D or T a date
//   'text'        itself
//   ?"pattern"    what follows, up to the next pattern, belongs only to records of that type. TYP= names
//                 the columns that say the type; without it the start of the record does. "~" takes what
//                 no pattern before it has taken
//
// and between them stands "," or, within a field, "+". Columns that share a field have a fixed length there.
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
    char letters = 0;  // C, L: programs see upper or lower case, and may search for either
  };
  std::string name;
  std::string indexName;  // which the database should use
  std::vector<Segment> segments;
};

// Thrown if an option names a column that the table doesn't have.
struct UnknownColumn {
  std::string name;
  Error error;
};

// Thrown if a key is too long. `text` says how long it may be.
struct KeyTooLong {
  std::string text;
};

class Layout {
 public:
  // Throws an UnknownColumn. `facts`: those of all columns of the table.
  Layout(const Options& options, const std::vector<ColumnFacts>& facts, const Database& database,
         const Prefix& prefix, const Arithmetic& arithmetic);

  const std::vector<Column>& Columns() const { return columns_; }
  const std::vector<Key>& Keys() const { return keys_; }
  const Conversion& Values() const { return conversion_; }

  // Records may be of several types, numbered from 0: each has fields of its own.
  int Types() const { return std::max<int>(static_cast<int>(patterns_.size()), 1); }
  int TypeOf(const Rows& rows, size_t row, char separator) const;
  // Returns the source text of an IOLIST with a variable for each column. isWord: returns true if a number's variable
  // can't have that name.
  using IsWord = std::function<bool(const std::string&)>;
  std::string FieldList(int type, const IsWord& isWord) const;
  int RecordSize() const;

  void AddRecord(std::string& record, const Rows& rows, size_t row, char separator) const;
  // Returns the text of each column in a record, as it stands there. Columns that the record doesn't reach are left
  // out.
  struct Found {
    size_t column;
    std::string_view text;
  };
  std::vector<Found> Fields(std::string_view record, char separator) const {
    return Fields(record, separator, nullptr);
  }
  // Returns the length of the field that follows the start of a record, if it has bytes that may be separators;
  // otherwise 0.
  size_t ByteFieldLength(std::string_view start, char separator) const;
  bool HasBytes() const { return std::ranges::any_of(columns_, &Column::IsBinary); }

  // A value with its column.
  struct Part {
    size_t column;
    Value value;
    bool isKept = false;  // as it was read: a change leaves it alone
  };

  // Returns a key as programs write it: each segment but the last is padded to its length.
  std::string KeyText(const Key& key, const std::vector<Value>& values) const {
    return KeyText(key, values, conversion_.Sign());
  }
  // The same for every program, whatever decimal sign its numbers have.
  std::string LockName(const Key& key, const std::vector<Value>& values) const {
    return KeyText(key, values, '.');
  }
  std::string JoinKey(const Key& key, std::vector<std::string> parts) const;
  using Bound = Conversion::Bound;
  // Returns the values that a key matches. With kFirst or kLast, it is a place in the order instead: a part that ends
  // in $FF$ stands after all strings that begin with the rest of it, and kLast after all that differ only in trailing
  // blanks.
  std::vector<Value> KeyValues(const Key& key, std::string_view text,
                               Bound bound = Bound::kNone) const;
  int KeyLength(const Key& key) const;
  std::string KeyDefinitions() const;

 private:
  static constexpr size_t kLiteral = SIZE_MAX;

  // The contents of a record, in their order.
  struct Field {
    size_t column;  // or kLiteral
    std::string literal;
    bool isFixed = false;  // another column follows in the same field
    int type = -1;         // of the records that have it; -1: all
  };
  struct TypePart {
    size_t column, start, length;
  };

  // `next`: receives the field after the start of a record, if that is known.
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
