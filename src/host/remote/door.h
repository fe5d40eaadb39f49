// Where partners come in. Each has a process of his own, but anybody can connect: whoever has not shown yet who he
// is costs none, and holds up nobody.
#pragma once

#include <deque>
#include <list>
#include <optional>

#include "devices/tcp/tcp_peer.h"

namespace vlt {

class FrontDoor {
 public:
  // Without certificates of both sides only programs of the same user on this machine are let in.
  FrontDoor(const TcpName& name, bool isGuarded, Socket listener);

  std::optional<TcpPeer> Await();  // the next who comes in; nobody when the process is to end

 private:
  struct Stranger {
    TcpPeer peer;
    int watch = 0, patience = 0;
  };
  using Strangers = std::list<Stranger>;

  void Listen();
  void Accept();
  void Add(Socket socket);
  void Shake(Strangers::iterator one);
  void Forget(Strangers::iterator one);

  WaitPoint wait_;
  const TcpName& name_;
  const bool isGuarded_;
  TlsContexts contexts_;
  Socket listener_;
  int watch_ = 0;
  Strangers strangers_;  // the oldest first
  std::deque<TcpPeer> partners_;
};

}  // namespace vlt
