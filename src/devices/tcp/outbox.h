// Output buffer for the clients of a served port. It holds data that a client doesn't accept yet,
// and sends it at the wait point while the program serves others. A client that accepts nothing for
// half a minute is disconnected (timeout); if the buffers need too much memory together, the one
// that has waited longest is.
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
  // Returns false if too much data waits for this client already. Until everything is sent, the
  // client's socket is watched here. Afterwards `owner` is told about data that has arrived
  // meanwhile, or that the client is gone.
  bool Keep(std::shared_ptr<TcpPeer> peer, std::string_view text, SocketOwner& owner);
  // Closes the connection after the rest has been sent, and tells the client that this was all.
  void HangUp(std::shared_ptr<TcpPeer> peer);
  void Discard(const TcpPeer& peer);  // for a peer that is about to be closed

 private:
  struct Waiting {
    std::shared_ptr<TcpPeer> peer;
    std::string text;
    size_t sent = 0;
    int64_t since = 0;             // when the client last accepted data
    SocketOwner* owner = nullptr;  // null: hang up after the rest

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
  size_t size_ = 0;                 // of all buffered data
  int beat_ = 0;                    // timer while data is buffered
};

}  // namespace vlt
