// Databases by way of ODBC. The driver manager is loaded when the first connection is wanted.
#pragma once

#include <memory>
#include <string>

#include "sql/client/client.h"

namespace vlt::sql {

struct Login {
  std::string source;      // the name of a data source
  std::string connection;  // or the text that says it all
  std::string user, password;
  std::string catalog;  // another than the one that the source names
  int isolation = 0;    // of transactions, by the numbers of ODBC; 0: the database's usual one
  bool readsOnly = false;
  int timeLimit = 0;       // seconds for a statement; 0: none
  bool mustExist = false;  // the file of the database: SQLite makes an empty one otherwise
};

// A value with a semicolon or a brace in it could add options of its own.
std::string QuoteForOdbc(const std::string& value);

class OdbcClient : public Client {
 public:
  // The attributes of a connection, by the numbers of ODBC.
  virtual void Set(int attribute, uintptr_t value) = 0;
  virtual void SetCatalog(const std::string& name) = 0;
  virtual void SetTimeLimit(int seconds) = 0;
  // A procedure of the database with its values, and the number that it gives.
  virtual int64_t Call(const std::string& procedure, const std::vector<Value>& values) = 0;
  virtual std::string DatabaseName() const = 0;  // as it calls itself

  std::string listedCatalog;  // that Catalog looks into; empty: the current one
};

// Throws a Failure.
std::unique_ptr<OdbcClient> ConnectOdbc(const Login& login);

}  // namespace vlt::sql
