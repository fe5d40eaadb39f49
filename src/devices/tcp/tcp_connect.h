// Connects to a host: DNS lookup, a connection to one of its addresses, TLS handshake. While these
// take their time, others are served, and Ctrl+C cancels them.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"
#include "devices/tcp/tcp_name.h"
#include "devices/tcp/tcp_peer.h"

namespace vlt {

// Returns the addresses of a host, or of this machine if `host` is empty. Time limits are
// hundredths of a second; negative means none.
std::vector<NetworkAddress> FindAddresses(Interpreter& in, const std::string& host, int port,
                                          int hundredths = -1);

// Connects, with TLS if the name asks for it.
TcpPeer ConnectTo(Interpreter& in, const TcpName& name, int hundredths);

// Raises an error if something is wrong with the files of SECURE= and CA=.
void CheckTls(Interpreter& in, const TcpName& name);
// Starts TLS on a connection, which may have been used for plain text until now. `end` is in
// milliseconds, by the wait point's clock.
void BeginTls(Interpreter& in, const TcpName& name, TcpPeer& peer, int64_t end);

// Returns the time left, as waits take it: -1 (no limit) for INT64_MAX.
int HundredthsUntil(Interpreter& in, int64_t end);

}  // namespace vlt
