// Accepts and authenticates the connections of remote clients. Each client gets a process of its
// own, but anybody can connect. So a connection gets a process only after it has been
// authenticated, and a slow handshake doesn't delay other clients.
#pragma once

#include <deque>
#include <list>
#include <optional>

#include "devices/tcp/tcp_peer.h"

namespace vlt {

class ConnectionAcceptor {
 public:
  // Without certificates of both sides, only programs of the same user on this machine are
  // accepted.
  ConnectionAcceptor(const TcpName& name, bool isGuarded, Socket listener);

  // Returns the next authenticated client, or nothing if the process has to end.
  std::optional<TcpPeer> Await();

 private:
  struct PendingPeer {
    TcpPeer peer;
    int watch = 0, patience = 0;
  };
  using PendingPeers = std::list<PendingPeer>;

  void Listen();
  void Accept();
  void Add(Socket socket);
  void Handshake(PendingPeers::iterator one);
  void Forget(PendingPeers::iterator one);

  WaitPoint wait_;
  const TcpName& name_;
  const bool isGuarded_;
  TlsContexts contexts_;
  Socket listener_;
  int watch_ = 0;
  PendingPeers pendingPeers_;  // the oldest first
  std::deque<TcpPeer> partners_;
};

}  // namespace vlt
