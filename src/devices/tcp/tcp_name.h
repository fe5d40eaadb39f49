// The name by which a program opens a connection, or a port at which it serves:
//
//     [tcp]host;port;option;...          [tcp];port;option;...
//
// SECURE, SECURE=file, CA=file, BINDTO=address, SOCKET=n, SINGLE, NODELAY, KEEPALIVE. Words that mean
// nothing are passed over; so are STREAM and REUSE, which is how things always are here.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

struct TcpName {
  std::string host;  // empty: a server
  int port = 0;
  std::string bindTo;  // the address to be used in place of the host's, or of all
  std::optional<int> socket;
  bool single = false, noDelay = false, keepAlive = false;
  bool secure = false;
  std::string certificate;  // with its key and the authorities that are trusted
  std::string authorities;  // "*": anybody

  bool IsServer() const { return host.empty(); }
};

// Error::FileName for a name that makes no sense.
TcpName ReadTcpName(std::string_view text);

}  // namespace vlt
