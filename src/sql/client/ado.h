// Databases by way of vltado, the library for programs in C. It takes no values beside the text of a
// statement, and doesn't tell a missing text from an empty one.
#pragma once

#include <memory>

#include "sql/client/client.h"
#include "sql/client/odbc.h"

namespace vlt::sql {

// Throws a Failure.
std::unique_ptr<Client> ConnectAdo(const Login& login);

}  // namespace vlt::sql
