// How the rows of a table and the records of a channel are made of each other.
//
// A record has one field for each column, in the order of REC= or of the table. Columns that are
// joined by "+" share a field; all but its last one have a fixed length there.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "sql/databases.h"
#include "sql/engine/options.h"

namespace vlt::sql {

struct Column {
  std::string name;    // as the database writes it
  std::string quoted;  // and as statements need it
  ColumnFacts facts;
  int length = 0;        // in a record or a key
  bool isFixed = false;  // another column follows in the same field
  bool isApart = false;  // in the key beside the record alone

  bool IsText() const {
    return facts.type == ColumnFacts::Type::kText || facts.type == ColumnFacts::Type::kBytes;
  }
};

struct Key {
  struct Segment {
    size_t column;
    bool isDescending = false;
  };
  std::string name;
  std::vector<Segment> segments;
};

class Layout {
 public:
  // `facts`: of all columns of the table.
  Layout(const Options& options, const std::vector<ColumnFacts>& facts, const Database& database);

  const std::vector<Column>& Columns() const { return columns_; }
  const std::vector<Key>& Keys() const { return keys_; }

  // Source text of an IOLIST with a variable for each column.
  std::string FieldList() const;
  int RecordSize() const;

  std::string Record(const Rows& rows, size_t row, char separator) const;
  // The values of a record by their columns. Nothing for those that it doesn't reach.
  struct Part {
    size_t column;
    Value value;
  };
  std::vector<Part> Parts(std::string_view record, char separator) const;

  // A key as programs write it: each segment but the last fills its length.
  std::string KeyText(const Key& key, const std::vector<Value>& values) const;
  std::vector<Value> KeyValues(const Key& key, std::string_view text) const;
  int KeyLength(const Key& key) const;
  // What a field's text is to the database. Error::ValueKind for what the column can't hold.
  Value ToValue(const Column& column, std::string_view text) const;

 private:
  size_t Find(std::string_view name, Error otherwise) const;
  void AddLayout(std::string_view text, const std::vector<ColumnFacts>& facts, bool isApart);
  Column& AddColumn(const ColumnFacts& facts, bool isApart);
  void AddKey(std::string_view text);

  const Options options_;
  const Database& database_;
  std::vector<Column> columns_;
  std::vector<Key> keys_;
};

}  // namespace vlt::sql
