// Databases through vltado, the library for programs in C. It takes values only within the text of a statement, and
// doesn't distinguish NULL from an empty string.
#pragma once

#include <memory>

#include "sql/client/client.h"
#include "sql/client/odbc.h"

namespace vlt::sql {

// Throws a Failure.
std::unique_ptr<Client> ConnectAdo(const Login& login);

}  // namespace vlt::sql
