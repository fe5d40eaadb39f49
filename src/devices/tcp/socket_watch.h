// Tells the connections of an interpreter which of their sockets have news. Every wait checks each
// descriptor of the wait point; this class puts a thousand sockets behind a single one.
#pragma once

#include <map>
#include <memory>
#include <unordered_map>

#include "platform/socket.h"
#include "platform/wait.h"

namespace vlt {

class SocketOwner {
 public:
  // Callback at the wait point, so it must not run program code. `isEnding`: the peer sends no
  // more, so nothing will follow the data that is there.
  virtual void Serve(int socket, bool isEnding) = 0;

 protected:
  ~SocketOwner() = default;
};

class SocketWatch : private SocketOwner {
 public:
  explicit SocketWatch(WaitPoint& wait)
      : wait_(wait), number_(wait.OnReadable(set_.Descriptor(), [this] { Serve(); })) {}
  ~SocketWatch();
  SocketWatch(const SocketWatch&) = delete;

  void Add(int socket, SocketOwner& owner) {
    owners_[socket] = &owner;
    set_.Add(socket);
  }
  void Remove(int socket) {
    if (owners_.erase(socket)) set_.Remove(socket);
  }
  void HandOver(int socket, SocketOwner& owner) { owners_[socket] = &owner; }
  // Also reports data that is there already.
  void Await(int socket, bool forReading = true) { set_.Await(socket, forReading); }
  // Calls the owner of each socket that has news. Every wait does so.
  void Serve(int milliseconds = 0) {
    for (const auto& [socket, isEnding] : set_.TakeReady(milliseconds))
      if (const auto owner = owners_.find(socket); owner != owners_.end())
        owner->second->Serve(socket, isEnding);
  }

  // Closes a connection whose peer has been sent everything. When a peer sends to a closed socket,
  // the system discards data that the peer hasn't received yet. So the socket stays open for a
  // while, and whatever the peer sends is discarded. Nothing waits for that.
  void HangUp(std::shared_ptr<Socket> socket);

 private:
  struct Leaving {
    std::shared_ptr<Socket> socket;
    int64_t until;
    size_t unsent = 0, heard = 0;
  };
  void Serve(int socket, bool isEnding) override;
  void Leave(int socket);
  void DropLate(int patience);

  SocketSet set_;
  std::unordered_map<int, SocketOwner*> owners_;
  std::map<int, Leaving> leaving_;
  WaitPoint& wait_;
  const int number_;
  int beat_ = 0;  // timer while such connections remain
};

}  // namespace vlt
