// What the engine needs of a database: to run a statement with its values and get the rows of its answer.
//
// Texts are Windows-1252 on this side of the interface, whatever the database keeps.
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

// A statement with its values beside it, so that none of them can become a part of it.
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

  std::string Shown() const;  // for people, the values in their places
  // For a way to the database that takes no values beside the text.
  std::string WithValues(const Database& database) const;

  bool takesLiterals = false;  // for columns that have no type in the answer: see ColumnFacts

 private:
  template <typename Write>
  std::string Joined(Write write) const;

  std::string text_;
  std::vector<Placed> values_;
};

// What a database puts into the column of a new row by itself. Database::filled has these numbers.
enum class Filling : uint8_t {
  kNone = 0,
  kMissing = 1,     // a number, where the row has none: 0 is one
  kZero = 2,        // the same where it has 0
  kAnyNumber = 3,   // the same, and it takes none from outside
  kCalculated = 4,  // whatever the row has
  kDefault = 5,     // its default where the field is empty, which the column couldn't store
  kKeyDefault = 6,  // the same, also for 0: in the primary key, if the default calls a function
};

// In all collations of Unicode. The letter of the byte $FF$ stands next to y there.
inline constexpr std::string_view kBehindLetters = "\u9FA5";

struct ColumnFacts {
  enum class Type : uint8_t { kText, kBytes, kNumber, kDate, kTime };
  std::string name;
  bool isNameLossy = false;  // it has characters without a byte: no statement can name the column
  Type type = Type::kText;
  int64_t size = 0;      // 0: without a limit
  int signAndPoint = 0;  // so much of it
  int decimals = 0;
  bool takesNull = true;
  int16_t exactType = 0;  // by the numbers of ODBC, where that has told it
  bool isSingle = false;  // a binary fraction of single precision
  bool isBits = false;    // a number that MariaDB has as its bytes
  bool isMoment = false;  // a day with its time, where the driver tells
  bool isListed = false;  // one of some words, which stand in their own order: see Database::types
  bool isString = false;  // where Database::strings matters: surely so
  // Of a string, in UTF-8: a character that sorts after all letters. Empty where the one of the byte $FF$ does.
  std::string_view behindLetters;
  bool countsBlanks = false;  // a string: "A " is another value than "A"

  // Of a file, where each value has a type of its own
  bool hasNoType = false;     // as it was declared, or since it is calculated
  bool isCalculated = false;  // by a statement or a view
  bool isLiteral = false;     // its values come as SQL writes them: see literal.h
  bool isFraction = false;    // a number may have more digits than it shows
  bool mayHaveDays = false;   // in place of numbers: nothing stands there yet
  int wholeDigits = 0;        // so many stand in front of the point; 0: any number

  bool IsDate() const { return type == Type::kDate || type == Type::kTime; }
  // Programs write amounts as texts, and a column without a type keeps them so. What a statement calculates is a text
  // only when it means one, but not every answer tells.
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
  // Characters that no byte stands for were replaced in it.
  bool IsLossy(size_t row, size_t column) const { return cells_[row * width_ + column].isLossy; }
  Value Whole(size_t row, size_t column) const;

  bool IsSame(size_t row, const Rows& other, size_t otherRow) const;

  void AddCell(std::optional<std::string_view> text, bool isLossy = false) {
    if (text) bytes_ += *text;
    EndCell(bytes_.size() - (text ? text->size() : 0), !text, isLossy);
  }
  void AddUtf8(std::string_view text);   // as the database has it
  void AddBits(std::string_view bytes);  // of a number
  void AddValue(const Value& value);
  // The same for who writes the value to the end of Bytes(): it begins there.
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

  int64_t changed = -1;  // rows; -1: the database doesn't tell
  std::string notice;    // what the database remarks on a statement that it has run

 private:
  struct Cell {
    size_t begin;
    int64_t size : 63;  // -1: NULL
    bool isLossy : 1;
  };
  // Up to the next cell stands what a lossy one was made of, where that is known.
  std::string_view Utf8Behind(size_t cell) const {
    if (!cells_[cell].isLossy) return {};
    const size_t begin = cells_[cell].begin + static_cast<size_t>(cells_[cell].size);
    const size_t end = cell + 1 < cells_.size() ? cells_[cell + 1].begin : bytes_.size();
    return std::string_view(bytes_).substr(begin, end - begin);
  }
  std::shared_ptr<const ColumnList> columns_;
  size_t width_ = 0;  // so many of them
  std::string bytes_;
  std::vector<Cell> cells_;
};

// What a failure means for the program.
enum class Trouble : uint8_t {
  kOther,
  kDuplicate,    // a row with that key, or another value that may stand only once
  kBusy,         // somebody else holds what is needed, or the time for it is over
  kUndone,       // the database has taken back the whole transaction
  kLost,         // the connection is gone
  kNoValue,      // a new row lacks one that must be there
  kOutdated,     // somebody has changed the table since the statement was prepared
  kNoSuchValue,  // no row can have that
  kNoFile,       // the file that holds the database doesn't exist
};

struct Failure {
  Trouble trouble = Trouble::kOther;
  std::string text;   // the database's own words
  std::string state;  // their five characters, where there are any
};

// The rest of an answer that is read as it is wanted.
class MoreRows {
 public:
  virtual ~MoreRows() = default;
  // Adds so many rows. False when these were the last ones.
  virtual bool Read(Rows& rows, size_t most) = 0;
};

// A database that keeps locks by name for its users, as SQL Server does.
class NamedLocks {
 public:
  virtual ~NamedLocks() = default;
  virtual bool Take(const std::string& name, bool isShared, int milliseconds) = 0;
  virtual void Release(const std::string& name, bool isShared) = 0;
  virtual int CountHolders(const std::string& name) = 0;  // of shared ones, this one included
  virtual bool IsFree(const std::string& name) = 0;
};

struct TableName {
  std::string schema, name;  // without a schema it is the usual one
};

class Client {
 public:
  virtual ~Client() = default;

  // All of these throw a Failure. All rows are read: an answer left open would keep others from writing.
  virtual void Run(const Statement& statement, Rows& rows) = 0;
  // Reads so many rows. Null when there are none behind them.
  virtual std::unique_ptr<MoreRows> Begin(const Statement& statement, Rows& rows, size_t /*most*/) {
    Run(statement, rows);
    return nullptr;
  }

  enum class List : uint8_t { kTables, kColumns, kIndexes, kPrimaryKey };
  // What the database has: of one table, or of all when there is no name. Gives the column that the
  // names stand in.
  virtual size_t Catalog(List what, const TableName& table, Rows& rows) = 0;

  enum class Turn : uint8_t { kBegin, kCommit, kRollBack };
  virtual void Transact(Turn turn);

  virtual const Database& Kind() const = 0;
  virtual std::string Place() const = 0;  // of the database, the same for all who use it
  virtual NamedLocks* Locks() { return nullptr; }
  // Of the environment, the connection and the last statement, for who wants to tell them apart.
  virtual std::vector<const void*> Handles() const { return {this, this, this}; }
};

}  // namespace vlt::sql
