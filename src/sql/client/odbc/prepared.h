// A prepared statement, and how the rows of its answer are fetched.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "sql/client/odbc/link.h"
#include "sql/client/odbc/wide_text.h"

namespace vlt::sql::odbc {

class Prepared {
 public:
  explicit Prepared(Link& link) : link_(link), handle_(link.NewStatement()) {}  // for another call
  Prepared(Link& link, const std::string& text, bool comesInBlocks)
      : link_(link), text_(text), handle_(link.Prepare(text)), comesInBlocks_(comesInBlocks) {}
  ~Prepared() { link_.odbc.SQLFreeHandle(SQL_HANDLE_STMT, handle_); }
  Prepared(const Prepared&) = delete;

  const std::string& Text() const { return text_; }
  SQLHSTMT Handle() const { return handle_; }

  // `bound`: the number of leading parameters that have their values already. Describes the first columns of the
  // answer, if there are any; its rows are still to be fetched.
  void Execute(const Statement& statement, Rows& rows, SQLUSMALLINT bound = 0);
  void Describe(Rows& rows);
  void SetColumns(std::shared_ptr<const Rows::ColumnList> columns);  // if they are known
  bool Fetch(Rows& rows, size_t most);  // false when these were the last rows
  void Close();

 private:
  // A value that the driver stores here with every row, which takes fewer calls than requesting it.
  struct BoundCell {
    static constexpr size_t kMost = 100;  // characters; longer values are requested
    alignas(int64_t) std::array<SQLWCHAR, kMost + 1> text;
    SQLLEN length = 0;
  };
  struct BoundColumn {
    SQLSMALLINT form = SQL_C_CHAR;
    bool isBound = false, isUtf8 = false;
  };

  SQLSMALLINT FormOf(const ColumnFacts& column) const;
  ColumnFacts Column(SQLSMALLINT number);
  std::string Attribute(size_t column, SQLUSMALLINT which) const;
  void FindType(ColumnFacts& column, size_t number);
  bool HasUntyped(const std::string& table);
  bool FetchPart(Rows& rows, size_t most);
  void Bind();
  static bool TakeBound(const BoundColumn& column, const BoundCell& cell, Rows& rows);
  void ReadCell(size_t column, Rows& rows);

  Link& link_;
  const Calls& odbc_ = link_.odbc;
  const std::string text_;
  const SQLHSTMT handle_;
  const bool comesInBlocks_ = false;
  std::shared_ptr<const Rows::ColumnList> columns_;
  std::map<std::string, bool> hasUntyped_;  // by table
  std::vector<BoundColumn> bound_;
  std::vector<BoundCell> cells_;  // of a block of rows, or of one
  SQLULEN fetched_ = 1;           // rows that are there
};

}  // namespace vlt::sql::odbc
