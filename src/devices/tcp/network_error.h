// What programs hear when the network refuses something: an error, and a text with the numbers that they have
// always looked for, "[TCP][Winsock]Error status:10061 (-1:<Unk>) Connection refused".
#pragma once

#include <string>
#include <string_view>

#include "base/error.h"

namespace vlt {

struct NetworkError {
  Error error;
  std::string text;
};

// The number is an OsError's. `peer` says whose connection it was; -1 and nothing while there is none.
NetworkError DescribeNetworkError(int osNumber, int socket = -1, std::string_view peer = {});

}  // namespace vlt
