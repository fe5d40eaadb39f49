// Databases through ODBC. The driver manager is loaded for the first connection.
#pragma once

#include <memory>
#include <string>

#include "sql/client/client.h"

namespace vlt::sql {

struct Login {
  std::string source;      // name of a data source
  std::string connection;  // or a whole connection string
  std::string user, password;
  std::string catalog;  // if other than that of the source
  int isolation = 0;    // ODBC's number of the isolation level; 0: the database's usual one
  bool readsOnly = false;
  int timeLimit = 0;       // timeout of a statement, in seconds; 0: none
  bool mustExist = false;  // the file of the database: otherwise SQLite creates an empty one
};

// Quotes a value, since a semicolon or a brace in it could add options of its own.
std::string QuoteForOdbc(const std::string& value);

class OdbcClient : public Client {
 public:
  // Sets an attribute of the connection, by ODBC's number.
  virtual void Set(int attribute, uintptr_t value) = 0;
  virtual void SetCatalog(const std::string& name) = 0;
  virtual void SetTimeLimit(int seconds) = 0;
  // Calls a stored procedure with these values, and returns the number that it returns.
  virtual int64_t Call(const std::string& procedure, const std::vector<Value>& values) = 0;
  virtual std::string DatabaseName() const = 0;  // as the database calls itself

  std::string listedCatalog;  // catalog in which Catalog looks; empty: the current one
};

// Throws a Failure.
std::unique_ptr<OdbcClient> ConnectOdbc(const Login& login);

}  // namespace vlt::sql
