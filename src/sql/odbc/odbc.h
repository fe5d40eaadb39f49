// Databases by way of ODBC. The driver manager is loaded when the first connection is wanted.
#pragma once

#include <memory>
#include <string>

#include "sql/client.h"

namespace vlt::sql {

struct Login {
  std::string source;      // the name of a data source
  std::string connection;  // or the text that says it all
  std::string user, password;
};

// A value with a semicolon or a brace in it could add options of its own.
std::string QuoteForOdbc(const std::string& value);

// Throws a Failure.
std::unique_ptr<Client> ConnectOdbc(const Login& login);

}  // namespace vlt::sql
