// MariaDB and MySQL by their own client library, which is loaded when the first connection is wanted.
#pragma once

#include <memory>
#include <string>

#include "sql/client/client.h"

namespace vlt::sql {

struct MySqlLogin {
  std::string host;  // also with a port behind a colon, or the path of a socket
  std::string database, user, password;
};

// Throws a Failure.
std::unique_ptr<Client> ConnectMySql(const MySqlLogin& login);

}  // namespace vlt::sql
