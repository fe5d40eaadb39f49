// How a connection comes about: the host is looked for, one of its addresses answers, and TLS begins. All of this may take
// its time; others are served meanwhile, and Ctrl+C leaves it.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"
#include "devices/tcp/tcp_name.h"
#include "devices/tcp/tcp_peer.h"

namespace vlt {

// Of a host, or of this machine for an empty one.
std::vector<NetworkAddress> FindAddresses(Interpreter& in, const std::string& host, int port,
                                          int hundredths = -1);

// With its TLS, where the name wants it.
TcpPeer ConnectTo(Interpreter& in, const TcpName& name, int hundredths);

// Raises what is wrong with the files of SECURE= and CA=.
void CheckTls(Interpreter& in, const TcpName& name);
// Both ends may have spoken in plain text until now. `end`: in milliseconds, by the wait point's clock.
void BeginTls(Interpreter& in, const TcpName& name, TcpPeer& peer, int64_t end);

// As waits have it: -1 for INT64_MAX.
int HundredthsUntil(Interpreter& in, int64_t end);

}  // namespace vlt
