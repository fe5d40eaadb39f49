// The name by which a program opens a connection, or a port at which it serves:
//
//     [tcp]host;port;option;...          [tcp];port;option;...
//
// SECURE, SECURE=file, CA=file, BINDTO=address, SOCKET=n, SINGLE, NODELAY, KEEPALIVE. Unknown words
// are ignored; so are STREAM and REUSE, which are always in effect here.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

struct TcpName {
  std::string host;  // empty: a server
  int port = 0;
  std::string bindTo;  // used instead of the host's address; a server listens only there
  std::optional<int> socket;
  bool single = false, noDelay = false, keepAlive = false;
  bool secure = false;
  std::string certificate;  // file with the certificate, its key and the trusted authorities
  std::string authorities;  // "*": trusts any certificate

  bool IsServer() const { return host.empty(); }
};

// Throws Error::FileName for a malformed name.
TcpName ReadTcpName(std::string_view text);

}  // namespace vlt
