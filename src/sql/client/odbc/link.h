// A connection through ODBC: how it is made, and how it reports failures.
#pragma once

#include <string>

#include "sql/client/databases.h"
#include "sql/client/odbc.h"
#include "sql/client/odbc/calls.h"
#include "sql/client/watch.h"

namespace vlt::sql::odbc {

class Link {
 public:
  explicit Link(const Login& login);
  ~Link() { Free(); }
  Link(const Link&) = delete;

  const Calls& odbc = TheCalls();

  const Database& Kind() const { return *database_; }
  bool IsUtf8() const { return isUtf8_; }  // strings of single bytes are, in both directions
  std::string Info(SQLUSMALLINT what) const;
  SQLHENV Environment() const { return environment_; }
  SQLHDBC Connection() const { return connection_; }

  void Set(int attribute, uintptr_t value);
  void SetCatalog(const std::string& name);
  void SetTimeLimit(int seconds) { watch_.SetLimit(seconds); }
  void End(SQLSMALLINT how);  // ends a transaction

  // --- Statements

  SQLHSTMT NewStatement();
  SQLHSTMT Prepare(const std::string& text);
  void Check(SQLHSTMT statement, SQLRETURN done) {
    if (!SQL_SUCCEEDED(done)) throw FailureOf(SQL_HANDLE_STMT, statement);
  }
  std::string NoticeOf(SQLHSTMT statement) const {
    return DiagnosticOf(SQL_HANDLE_STMT, statement).text;
  }
  // As long as the result exists, the statement is cancelled if the user interrupts the program.
  Watch::Running Watched(SQLHSTMT statement) { return {watch_, statement}; }

 private:
  void Connect(const std::string& text, const Login& login);
  void Disconnect();
  void Free();
  bool SpeaksUtf8();
  std::string InstalledDrivers() const;
  void CheckConnection(SQLRETURN done) {
    if (!SQL_SUCCEEDED(done)) throw FailureOf(SQL_HANDLE_DBC, connection_);
  }

  struct Diagnostic {
    std::string state, text;
    SQLINTEGER number = 0;
  };
  Diagnostic DiagnosticOf(SQLSMALLINT type, SQLHANDLE handle) const;
  Failure FailureOf(SQLSMALLINT type, SQLHANDLE handle);

  SQLHENV environment_ = nullptr;
  SQLHDBC connection_ = nullptr;
  bool isConnected_ = false;
  bool isUtf8_ = false;
  const Database* database_ = nullptr;
  Watch watch_{[this](void* statement) { odbc.SQLCancel(statement); }};
};

}  // namespace vlt::sql::odbc
