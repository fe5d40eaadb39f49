// The state of connections to other machines, one per interpreter.
#pragma once

#include <memory>

#include "devices/remote/link.h"
#include "devices/tcp/outbox.h"
#include "devices/tcp/socket_watch.h"
#include "devices/tcp/tls.h"

namespace vlt {

struct NetworkState {
  TlsContexts tls;
  std::shared_ptr<SocketWatch> sockets;  // shared by all connections; null before the first one
  std::shared_ptr<Outbox> outbox;        // likewise
  RemoteState remote;
};
NetworkState& NetworkOf(Interpreter& in);

}  // namespace vlt
