// What clients of a served port have been written and do not take: the program goes on with the others, and they get it
// at the wait point. One who takes nothing for half a minute is given up.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "devices/tcp/socket_watch.h"
#include "devices/tcp/tcp_peer.h"

namespace vlt {

class Outbox : private SocketOwner {
 public:
  Outbox(WaitPoint& wait, std::shared_ptr<SocketWatch> sockets)
      : wait_(wait), sockets_(std::move(sockets)) {}
  ~Outbox();

  bool HasFor(const TcpPeer& peer) const {
    return !waiting_.empty() && waiting_.contains(peer.socket.Descriptor());
  }
  // False when too much waits for him already. Until all is sent his socket is watched from here; then the owner
  // hears what came meanwhile, or that he has gone.
  bool Keep(std::shared_ptr<TcpPeer> peer, std::string_view text, SocketOwner& owner);
  // Nothing more is meant for him: he is sent the rest, and then told that this was all.
  void HangUp(std::shared_ptr<TcpPeer> peer);
  void Discard(const TcpPeer& peer);  // what waits for one who is to go

 private:
  struct Waiting {
    std::shared_ptr<TcpPeer> peer;
    std::string text;
    size_t sent = 0;
    int64_t since = 0;             // he has taken something
    SocketOwner* owner = nullptr;  // null: he is to hang up

    size_t Size() const { return text.size() - sent; }
  };
  using Place = std::map<int, Waiting>::iterator;

  void Serve(int socket, bool isEnding) override;
  void Send(Place at);
  void End(Place at, bool isGone);
  void GiveUpLate();

  WaitPoint& wait_;
  const std::shared_ptr<SocketWatch> sockets_;
  std::map<int, Waiting> waiting_;  // by socket
  size_t size_ = 0;                 // of all texts
  int beat_ = 0;                    // while somebody waits
};

}  // namespace vlt
