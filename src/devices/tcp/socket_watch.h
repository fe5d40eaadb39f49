// Tells the connections of an interpreter which of their sockets have something new. Every wait looks at each
// descriptor of the wait point; here a thousand sockets stand behind a single one.
#pragma once

#include <map>
#include <memory>
#include <unordered_map>

#include "platform/socket.h"
#include "platform/wait.h"

namespace vlt {

class SocketOwner {
 public:
  // isEnding: the peer sends no more, so that nothing new will come behind what is there. It runs at the wait
  // point: no program code may run in it.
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
  // Tells of what is there already, too.
  void Await(int socket, bool forReading = true) { set_.Await(socket, forReading); }
  // Tells of all that has something new; every wait does so.
  void Serve(int milliseconds = 0) {
    for (const auto& [socket, isEnding] : set_.TakeReady(milliseconds))
      if (const auto owner = owners_.find(socket); owner != owners_.end())
        owner->second->Serve(socket, isEnding);
  }

  // Somebody was told all. The system throws away what he has not taken yet when he sends to a closed socket: so
  // it stays open for a while, and what he sends is read away. Nobody waits for that.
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
  int beat_ = 0;  // while somebody is leaving
};

}  // namespace vlt
