// What the engine needs of a database: to run a statement with its values and get all rows at once.
//
// Texts are Windows-1252 on this side of the interface, whatever the database keeps.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt::sql {

struct Database;

// Nothing stands for NULL.
using Value = std::optional<std::string>;

// A statement with its values beside it, so that none of them can become a part of it.
class Statement {
 public:
  Statement& operator+=(std::string_view text) {
    text_ += text;
    return *this;
  }
  void Add(Value value, bool isText) {
    values_.push_back({text_.size(), std::move(value), isText});
    text_ += '?';
  }

  struct Placed {
    size_t at;  // of its ? in the text
    Value value;
    bool isText;
  };
  const std::string& Text() const { return text_; }
  const std::vector<Placed>& Values() const { return values_; }
  std::string Shown() const;  // for people, the values in their places

 private:
  std::string text_;
  std::vector<Placed> values_;
};

struct ColumnFacts {
  enum class Type : uint8_t { kText, kBytes, kNumber, kDate, kTime };
  std::string name;
  Type type = Type::kText;
  int64_t size = 0;  // 0: without a limit
  int decimals = 0;
  bool takesNull = true;
};

// The answer to a statement.
class Rows {
 public:
  size_t Count() const { return columns.empty() ? 0 : cells_.size() / columns.size(); }
  std::optional<std::string_view> At(size_t row, size_t column) const {
    const Cell& cell = cells_[row * columns.size() + column];
    if (cell.size < 0) return std::nullopt;
    return std::string_view(bytes_).substr(cell.begin, static_cast<size_t>(cell.size));
  }
  // Characters that no byte stands for were replaced in it.
  bool IsLossy(size_t row, size_t column) const {
    return cells_[row * columns.size() + column].isLossy;
  }

  void AddCell(std::optional<std::string_view> text, bool isLossy = false) {
    cells_.push_back({bytes_.size(), text ? static_cast<int64_t>(text->size()) : -1, isLossy});
    if (text) bytes_ += *text;
  }
  void Clear() { *this = {}; }

  std::vector<ColumnFacts> columns;
  int64_t changed = -1;  // rows; -1: the database doesn't tell

 private:
  struct Cell {
    size_t begin;
    int64_t size;  // -1: NULL
    bool isLossy;
  };
  std::string bytes_;
  std::vector<Cell> cells_;
};

// What a failure means for the program.
enum class Trouble : uint8_t {
  kOther,
  kDuplicate,  // a row with that key, or another value that may stand only once
  kBusy,       // somebody else holds what is needed
  kUndone,     // the database has taken back the whole transaction
  kLost,       // the connection is gone
};

struct Failure {
  Trouble trouble = Trouble::kOther;
  std::string text;  // the database's own words
};

class Client {
 public:
  virtual ~Client() = default;

  // Throws a Failure. All rows are read: an answer left open would keep others from writing.
  virtual void Run(const Statement& statement, Rows& rows) = 0;
  virtual const Database& Kind() const = 0;
  virtual std::string Place() const = 0;  // of the database, the same for all who use it
};

}  // namespace vlt::sql
