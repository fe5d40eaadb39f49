// What connections and links keep for an interpreter.
#pragma once

#include <memory>

#include "devices/remote/link.h"
#include "devices/tcp/outbox.h"
#include "devices/tcp/socket_watch.h"
#include "devices/tcp/tls.h"

namespace vlt {

struct NetworkState {
  TlsContexts tls;                       // for secure connections
  std::shared_ptr<SocketWatch> sockets;  // of all connections, once there are any
  std::shared_ptr<Outbox> outbox;        // the same
  RemoteState remote;
};
NetworkState& NetworkOf(Interpreter& in);

}  // namespace vlt
