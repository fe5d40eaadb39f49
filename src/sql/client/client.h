// Interface to a database: runs a statement with its values, and returns the rows of its answer.
//
// Strings are Windows-1252 on this side of the interface, whatever encoding the database uses.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "sql/client/value.h"

namespace vlt::sql {

struct Database;

enum class ValueKind : uint8_t { kText, kNumber, kDate, kBytes };

// A statement with its values as parameters, so that none of them can become part of the SQL text (SQL injection).
class Statement {
 public:
  Statement() = default;
  explicit Statement(std::string_view text) : text_(text) {}

  Statement& operator+=(std::string_view text) {
    text_ += text;
    return *this;
  }
  void Add(Value value, ValueKind kind) {
    values_.push_back({text_.size(), std::move(value), kind});
    text_ += '?';
  }

  struct Placed {
    size_t at;  // of its ? in the text
    Value value;
    ValueKind kind;
  };
  const std::string& Text() const { return text_; }
  const std::vector<Placed>& Values() const { return values_; }

  std::string Shown() const;  // for users, with the values in their places
  // For connections that take no values beside the text.
  std::string WithValues(const Database& database) const;

  bool takesLiterals = false;  // for columns that have no type in the answer: see ColumnFacts

 private:
  template <typename Write>
  std::string Joined(Write write) const;

  std::string text_;
  std::vector<Placed> values_;
};

// How a database fills a column of a new row by itself. Database::filled returns these numbers.
enum class Filling : uint8_t {
  kNone = 0,
  kMissing = 1,     // a number, if the row has none; 0 is one
  kZero = 2,        // the same, also if the row has 0
  kAnyNumber = 3,   // the same, and the row can't bring a number of its own
  kCalculated = 4,  // a calculated value, whatever the row has
  kDefault = 5,     // its default, if the field is empty and the column can't store that
  kKeyDefault = 6,  // the same, also for 0: in the primary key, if the default calls a function
};

// A character after all letters, in all collations of Unicode. The letter of the byte $FF$ stands next to y there.
inline constexpr std::string_view kBehindLetters = "\u9FA5";

struct ColumnFacts {
  enum class Type : uint8_t { kText, kBytes, kNumber, kDate, kTime };
  std::string name;
  // The name has characters without a byte, so no statement can use it.
  bool isNameLossy = false;
  Type type = Type::kText;
  int64_t size = 0;      // 0: no limit
  int signAndPoint = 0;  // characters of the size for these two
  int decimals = 0;
  bool takesNull = true;
  int16_t exactType = 0;  // ODBC's number of the type, if known
  bool isSingle = false;  // a floating-point number of single precision
  bool isBits = false;    // a number that MariaDB returns as its bytes
  bool isMoment = false;  // a date with its time, if the driver tells
  // An enumeration, whose words have an order of their own: see Database::types.
  bool isListed = false;
  bool isString = false;  // false for a UUID and other types that drivers return as strings
  // For a string, in UTF-8: a character that sorts after all letters. Empty if that of the byte $FF$ does.
  std::string_view behindLetters;
  bool countsBlanks = false;  // a string: "A " is another value than "A"

  // For a database file, where each value has a type of its own
  bool hasNoType = false;     // declared without a type, or calculated
  bool isCalculated = false;  // by a statement or a view
  bool isLiteral = false;     // its values come as SQL writes them: see literal.h
  bool isFraction = false;    // a number may have more digits than it shows
  bool mayHaveDays = false;   // in place of numbers: the column has no values yet
  int wholeDigits = 0;        // digits before the point; 0: any number

  bool IsDate() const { return type == Type::kDate || type == Type::kTime; }
  // Programs write amounts as strings, and a column without a type keeps them so. A calculated value is a string only
  // if the statement means one, but not every answer tells.
  bool HasAmountsAsTexts() const { return hasNoType && !(isCalculated && isLiteral); }
};

// The answer to a statement.
class Rows {
 public:
  using ColumnList = std::vector<ColumnFacts>;

  size_t Count() const { return width_ ? cells_.size() / width_ : 0; }
  std::optional<std::string_view> At(size_t row, size_t column) const {
    const Cell& cell = cells_[row * width_ + column];
    if (cell.size < 0) return std::nullopt;
    return std::string_view(bytes_).substr(cell.begin, static_cast<size_t>(cell.size));
  }
  std::string Text(size_t row, size_t column) const {
    return std::string(At(row, column).value_or(""));
  }
  // Returns true if characters without a byte were replaced in the cell.
  bool IsLossy(size_t row, size_t column) const { return cells_[row * width_ + column].isLossy; }
  Value Whole(size_t row, size_t column) const;

  bool IsSame(size_t row, const Rows& other, size_t otherRow) const;

  void AddCell(std::optional<std::string_view> text, bool isLossy = false) {
    if (text) bytes_ += *text;
    EndCell(bytes_.size() - (text ? text->size() : 0), !text, isLossy);
  }
  void AddUtf8(std::string_view text);   // a string as the database has it
  void AddBits(std::string_view bytes);  // a number as its bytes
  void AddValue(const Value& value);
  // Adds a value in two steps: the caller appends it to Bytes(), and calls EndCell with the size that this had before.
  std::string& Bytes() { return bytes_; }
  void EndCell(size_t begin, bool isNull, bool isLossy) {
    cells_.push_back({begin, isNull ? -1 : static_cast<int64_t>(bytes_.size() - begin), isLossy});
  }
  void AddRow(const Rows& other, size_t row) {
    for (size_t i = 0; i < other.Columns().size(); ++i) AddFrom(other, row, i);
  }
  void AddFrom(const Rows& other, size_t row, size_t column) {
    AddCell(other.At(row, column), other.IsLossy(row, column));
    bytes_ += other.Utf8Behind(row * other.width_ + column);
  }

  const ColumnList& Columns() const {
    static const ColumnList none;
    return columns_ ? *columns_ : none;
  }
  void SetColumns(std::shared_ptr<const ColumnList> columns) {
    columns_ = std::move(columns);
    width_ = Columns().size();
  }
  const std::shared_ptr<const ColumnList>& SharedColumns() const { return columns_; }

  void Clear() {
    SetColumns(nullptr);
    ClearCells();
    changed = -1;
    notice.clear();
  }
  void DropLastRow() {
    const size_t first = cells_.size() - width_;
    bytes_.resize(cells_[first].begin);
    cells_.resize(first);
  }
  void ClearCells() {
    bytes_.clear();
    cells_.clear();
  }
  size_t Size() const { return bytes_.size() + cells_.size() * sizeof(Cell); }

  int64_t changed = -1;  // rows; -1: unknown
  std::string notice;    // warning of the database about a statement that it has run

 private:
  struct Cell {
    size_t begin;
    int64_t size : 63;  // -1: NULL
    bool isLossy : 1;
  };
  // A cell whose characters were replaced is followed by its original, up to the next cell, if that is known.
  std::string_view Utf8Behind(size_t cell) const {
    if (!cells_[cell].isLossy) return {};
    const size_t begin = cells_[cell].begin + static_cast<size_t>(cells_[cell].size);
    const size_t end = cell + 1 < cells_.size() ? cells_[cell + 1].begin : bytes_.size();
    return std::string_view(bytes_).substr(begin, end - begin);
  }
  std::shared_ptr<const ColumnList> columns_;
  size_t width_ = 0;  // number of columns
  std::string bytes_;
  std::vector<Cell> cells_;
};

// The meaning of a failure for the program.
enum class FailureKind : uint8_t {
  kOther,
  kDuplicate,    // a row with that key exists, or another value that must be unique
  kBusy,         // somebody else has locked what is needed, or a timeout has passed
  kUndone,       // the database has rolled back the whole transaction
  kLost,         // the connection is gone
  kNoValue,      // a new row lacks a required value
  kOutdated,     // the table has changed since the statement was prepared
  kNoSuchValue,  // no row can have that value
  kNoFile,       // the file that holds the database doesn't exist
};

struct Failure {
  FailureKind kind = FailureKind::kOther;
  std::string text;   // the database's own message
  std::string state;  // SQLSTATE, if there is one
};

// The rest of an answer, which is read as needed.
class MoreRows {
 public:
  virtual ~MoreRows() = default;
  // Adds that many rows. Returns false if these were the last ones.
  virtual bool Read(Rows& rows, size_t most) = 0;
};

// A database that has named locks for its users, like SQL Server.
class NamedLocks {
 public:
  virtual ~NamedLocks() = default;
  virtual bool Take(const std::string& name, bool isShared, int milliseconds) = 0;
  virtual void Release(const std::string& name, bool isShared) = 0;
  virtual int CountHolders(const std::string& name) = 0;  // of a shared lock, this one included
  virtual bool IsFree(const std::string& name) = 0;
};

struct TableName {
  std::string schema, name;  // an empty schema is the default one
};

class Client {
 public:
  virtual ~Client() = default;

  // All of these throw a Failure. Run reads all rows: an answer left open would keep others from writing.
  virtual void Run(const Statement& statement, Rows& rows) = 0;
  // Reads that many rows. Returns null if there are no more.
  virtual std::unique_ptr<MoreRows> Begin(const Statement& statement, Rows& rows, size_t /*most*/) {
    Run(statement, rows);
    return nullptr;
  }

  enum class List : uint8_t { kTables, kColumns, kIndexes, kPrimaryKey };
  // Lists what the database has: of one table, or of all if `table` has no name. Returns the column that contains the
  // names.
  virtual size_t Catalog(List what, const TableName& table, Rows& rows) = 0;

  enum class TransactionStep : uint8_t { kBegin, kCommit, kRollBack };
  virtual void Transact(TransactionStep step);

  virtual const Database& Kind() const = 0;
  virtual std::string Place() const = 0;  // identifies the database, equally for all its users
  virtual NamedLocks* Locks() { return nullptr; }
  // The environment, the connection and the last statement, to tell them apart.
  virtual std::vector<const void*> Handles() const { return {this, this, this}; }
};

}  // namespace vlt::sql
