// MariaDB and MySQL through their own client library, which is loaded for the first connection.
#pragma once

#include <memory>
#include <string>

#include "sql/client/client.h"

namespace vlt::sql {

struct MySqlLogin {
  std::string host;  // may have a port after a colon, or be the path of a socket
  std::string database, user, password;
};

// Throws a Failure.
std::unique_ptr<Client> ConnectMySql(const MySqlLogin& login);

}  // namespace vlt::sql
