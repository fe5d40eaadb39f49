// A statement, as its handle identifies it: the rows of its last result, which are kept here, and
// the current position among them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "vltado/connection.h"

namespace vlt::ado {

enum Result : int16_t { kDone = 0, kFailed = -1, kNoHandle = -2, kNoData = 100 };

class Statement {
 public:
  explicit Statement(Connection& connection) : connection_(connection) {}

  void Execute(std::string_view text);
  void List(sql::Client::List what, const std::string& catalog, const std::string& table);
  void Close();
  void Extract();

  bool SetAttribute(int attribute, intptr_t value);  // false for an unknown one
  int LockMode();

  Result Fetch();
  Result SetPlace(int row, int operation);

  // Columns are counted from 1.
  struct Field {
    const sql::ColumnFacts& facts;
    int16_t type;  // as callers number them
    int precision, scale;
  };
  std::optional<Field> FieldAt(int column) const;
  Result Get(int column, int type, char* buffer, int size, int& length) const;
  Result GetRow(char* buffer, int size, int largest, int* offsets, int* lengths, int& total) const;

  bool Bind(int column, int type, void* buffer, int size, int32_t* length);
  void Unbind() { bound_.clear(); }

  int Rows() const { return rowCount_; }
  int Affected() const { return affected_; }
  int Columns() const { return static_cast<int>(rows_.Columns().size()); }

  std::string message, state;  // of the last failure

 private:
  enum class State : uint8_t {
    kNone,      // no result
    kNoRows,    // none, or no more
    kFirst,     // on the first row, which was not fetched yet
    kFetching,  // on a row that was fetched
  };
  struct Bound {
    int column, type;
    char* buffer;
    int size;
    int32_t* length;
  };

  void TakeAnswer(bool isCommand);
  void NeedAnswer() const;
  std::optional<std::string> Text(int column) const;  // as callers get it; nullopt for NULL
  void Copy() const;
  void Update();
  void Remove();
  void ChangeRow(sql::Statement change, const std::string& table);
  std::string TableInText() const;

  Connection& connection_;
  std::string text_;
  sql::Rows rows_;
  State state_ = State::kNone;
  int row_ = 0;  // from 1; 0: none
  int rowCount_ = 0, affected_ = 0;
  int cursor_ = 3, lock_ = 1;  // static, read only
  int64_t mostRows_ = 0;       // of the next result; 0: all
  bool isExtracting_ = false;
  std::vector<Bound> bound_;
};

}  // namespace vlt::ado
