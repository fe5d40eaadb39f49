// The SQL statements for one table: they find its rows by keys, read them in order, and change them.
//
// After its segments, the order of a key continues with those columns of the first key that are not among them. So rows
// with equal keys have places of their own.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "sql/client/databases.h"
#include "sql/engine/layout.h"

namespace vlt::sql {

// A place in the order of a key: the values of its first columns. If it has fewer values than the order has columns, it
// lies before all rows that begin with them.
using Place = std::vector<Value>;

class Table {
 public:
  // `paging`: that of the prefix, or else of the database.
  Table(const Options& options, const std::vector<ColumnFacts>& facts, const Database& database,
        const Prefix& prefix, const Paging& paging, const Arithmetic& arithmetic);

  const Layout& Rows() const { return layout_; }
  const std::vector<Key::Segment>& Order(size_t key) const { return orders_[key]; }
  Place PlaceOf(size_t key, const sql::Rows& rows, size_t row) const {
    Place place;
    SetPlace(place, key, rows, row);
    return place;
  }
  void SetPlace(Place& place, size_t key, const sql::Rows& rows, size_t row) const;

  // Returns true if two rows may be equal in the order of the key: the database decides what is equal.
  bool MayBeAlike(size_t key, const sql::Rows& rows, size_t row, size_t other) const;

  // A step of the way from a place to the next rows: it finds rows that share some of the first values of the place,
  // and come after it by the next one. Databases find these at once, whereas a condition for all steps together makes
  // them look at every row.
  // Steps count down to 0. Each column has two, for rows that have a value there and for others. Returns false if there
  // can't be any rows.
  // `isBegin`: the step by the last value of the place, including the rows that have this value.
  bool Beyond(Statement& statement, size_t key, const Place& place, int step, bool backwards,
              const Place& last, size_t rows, bool isBegin = false) const;
  int FirstStep(size_t key, const Place& place) const {
    return std::min(static_cast<int>(place.size()) * 2 + 1, LastStep(key));
  }
  int LastStep(size_t key) const { return static_cast<int>(orders_[key].size()) * 2 - 1; }
  // Finds the row that a program means by a key. The first `exact` columns have exactly these values, the others
  // perhaps values that look the same in a key: there, NULL looks like an empty string, and trailing blanks don't show.
  Statement WithKey(size_t key, const Place& values, size_t exact = SIZE_MAX) const;
  bool MayLookAlike(size_t key, const Place& values) const;  // as other values
  bool MayLookAlike(size_t key, size_t column, const Value& value) const {
    return MayLookAlike(orders_[key][column], value);
  }
  // Finds a row with these first values, which are fewer than the columns of the order.
  Statement WithBegin(size_t key, const Place& begin) const;
  // Finds a row with all of these values but the last, where it has the next higher value that looks like `given`. In a
  // segment that programs see in one case, it has the first such value in the order of the key.
  Statement WithNextAlike(size_t key, const Place& begin, const Value& given) const;
  Place Complete(size_t key, Place values) const;  // adds blank values for omitted segments
  bool HasLetters(size_t key) const;               // in upper or lower case only
  // Finds a row that is known; `isHeld`: and locks it.
  Statement WithFirstKey(const Place& values, bool isHeld = false) const;
  // LikeNumber finds the value of a column that looks like this number; First finds the first value of a column.
  Statement LikeNumber(const Column& column, const std::string& number, bool isLast) const;
  Statement First(const Column& column) const;
  // Returns the value that a new row would get, as SQL writes it if the database has a function for that.
  Statement Default(const Column& column, const std::string& expression) const;
  Statement ToHold(const Place& values) const { return WithFirstKey(values, true); }
  Statement WithPlace(size_t key, const Place& place) const;  // all rows that stand there
  Statement Numbered(size_t key, int64_t number) const;
  Statement NumberedByProcedure(size_t key, int64_t number) const;
  Statement All() const;  // without an order
  // The rows after the one with that row number, which is the last column.
  Statement ByRow(const Value& last, size_t rows) const;
  Statement CountBefore(size_t key, const Place& place) const;
  Statement Count() const;

  // A column that must have a value, and the one that it gets if the record has none.
  struct Implied {
    std::string name, quoted, value;
  };
  // `givesRow`: returns the row as it then stands in the table, if the database can do that.
  Statement Insert(const std::vector<Layout::Part>& parts, const std::vector<Implied>& implied,
                   bool givesRow) const;
  // The row that has just got a number in that column.
  Statement LastNumbered(const Column& column) const;
  Statement Update(const std::vector<Layout::Part>& parts, const Place& firstKey) const;
  // Changes nothing, and fails if several rows may have the same first key.
  Statement NeedsUnique() const;
  Statement Remove(const Place& firstKey) const;
  Statement Purge() const;

  // Returns the table's name as statements need it.
  static std::string NameFor(const Options& options, const Database& database,
                             const Prefix& prefix);

 private:
  void AddValue(Statement& s, const Column& column, const Value& value) const;
  void AddValue(Statement& s, const Key::Segment& segment, const Value& value) const;
  void AddEqual(Statement& s, const Key::Segment& segment, const Value& value) const;
  void AddAllEqual(Statement& s, const std::vector<Key::Segment>& segments,
                   const Place& values) const;
  void AddFirstKey(Statement& s, const Place& values) const;
  void AddBegin(Statement& s, size_t key, const Key::Segment& segment, const Value& value) const;
  void AddBounds(Statement& s, size_t key, const Place& last, size_t from, bool isPresent) const;
  // The first `settled` columns are the same in all rows, or not NULL. The first `same` columns are the same in all
  // rows and are left out: with them, MariaDB would sort all rows if a column has another collation than the
  // connection.
  void AddOrder(Statement& s, size_t key, bool backwards, size_t settled, size_t same) const;
  // The condition of a step on its own column.
  enum class Rest : uint8_t { kNothing, kAll, kBeyond, kPresent, kMissing };
  Rest RestAt(const Key::Segment& segment, const Value* value, bool isSecond, bool goesUp,
              bool isBounded) const;
  bool MayLookAlike(const Key::Segment& segment, const Value& value) const;
  void AddLookAlike(Statement& s, const Key::Segment& segment, const Value& value) const;
  void AddRangeAlike(Statement& s, const Key::Segment& segment, const Value& given,
                     std::string_view comparison, const Value& from) const;
  Statement Select(size_t rows, int key = -1, bool isHeld = false) const;
  void Limit(Statement& s, size_t rows) const;
  const Column& ColumnOf(const Key::Segment& segment) const {
    return layout_.Columns()[segment.column];
  }

  const Layout layout_;
  const Database& database_;
  const Paging paging_;
  const std::string name_, plainName_, indexHint_;
  // Locks a row: after the table's name, and at the end.
  std::string extractInside_, extract_;
  std::vector<std::vector<Key::Segment>> orders_;  // by key
  std::string columns_;
};

}  // namespace vlt::sql
