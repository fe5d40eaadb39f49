// Network connections. None of these functions waits, except for LookUp and ReceiveSoon.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {

class WaitPoint;

struct NetworkAddress {
  std::string bytes;  // in the system's form

  std::string Text() const;  // "10.0.0.5" or "fe80::1"
  // Returns the same string for all addresses that one customer has: with IPv6, each has 2^64 of them.
  std::string Customer() const;
  int Port() const;
};

// Returns all addresses of a host, in the order in which to try them. An empty host is this
// machine. Asks name servers (DNS), which can take many seconds, unless `asks` is false: then the
// host must be a numeric address.
std::vector<NetworkAddress> LookUp(const std::string& host, int port, bool asks = true);
// Does the same on another thread while everything else is served. Returns nothing on a timeout, or
// when a signal is pending.
std::optional<std::vector<NetworkAddress>> LookUpInBackground(WaitPoint& wait,
                                                              const std::string& host, int port,
                                                              int milliseconds = -1);

class Socket {
 public:
  Socket() = default;
  explicit Socket(int descriptor) : descriptor_(descriptor) {}
  Socket(Socket&& other) noexcept { *this = std::move(other); }
  Socket& operator=(Socket&& other) noexcept {
    std::swap(descriptor_, other.descriptor_);
    std::swap(canWait_, other.canWait_);
    return *this;
  }
  ~Socket() { Close(); }

  // Takes over a socket that this process was started with. Returns a closed Socket if the
  // descriptor isn't one.
  static Socket Adopt(int descriptor);
  // The connection is established once the socket can be written and Failure() is 0.
  static Socket Connect(const NetworkAddress& address);
  static Socket Listen(const NetworkAddress& address);
  static Socket ListenAtOne(std::vector<NetworkAddress> addresses);
  // Returns two sockets that are connected with each other: one for us, one for a program that we start.
  static std::pair<Socket, Socket> Pair();

  bool IsOpen() const { return descriptor_ >= 0; }
  int Descriptor() const { return descriptor_; }
  void Close();
  void EndSending();  // tells the peer that nothing more follows
  // Discards the bytes that are there and returns their number. Returns nothing if the peer sends no more.
  std::optional<size_t> Discard();
  size_t Unsent() const;  // bytes that the peer has not received yet

  Socket
  Accept();  // closed if no client waits; OsError for temporary failures, such as too many files
  bool IsListening() const;
  bool IsAtEnd() const;  // the peer sends no more, and everything was read
  bool IsLeft() const;   // the peer sends no more, but there may be bytes to read
  int Failure() const;   // since the last call, by the numbers of os_error.h; 0: none
  NetworkAddress Peer() const;
  NetworkAddress Own() const;
  // With the last two, a lost connection is noticed within 30 seconds. kNoticesLoss also notices a
  // peer that accepts no data, such as a printer without paper.
  enum Option { kNoDelay, kKeepAlive, kNoticesLoss };
  void Set(Option option);

  // Returns nothing if the call would have to wait. Receiving 0 bytes means that the peer sends no
  // more. Throws OsError if the connection is broken.
  std::optional<size_t> Receive(char* to, size_t room);
  // For data that is expected at any moment: waits for some milliseconds, or until a signal.
  std::optional<size_t> ReceiveSoon(char* to, size_t room);
  std::optional<size_t> Send(std::string_view bytes);

 private:
  int descriptor_ = -1;
  bool canWait_ = false;
};

// Any number of sockets behind one descriptor, which can be read while one of them has something
// new. New is what has happened since the socket was added, awaited or last reported.
class SocketSet {
 public:
  SocketSet();
  ~SocketSet();
  SocketSet(const SocketSet&) = delete;

  int Descriptor() const { return descriptor_; }
  void Add(int socket, bool forReading = true);
  void Await(int socket, bool forReading = true);  // also reports what is there already
  void Remove(int socket);

  struct Ready {
    int socket;
    bool isEnding;  // the peer sends no more: nothing follows after what is there
  };
  // Waits at most that long for the first socket, or until a signal.
  std::vector<Ready> TakeReady(int milliseconds = 0);

 private:
  const int descriptor_;
};

// For connections that belong to a library.
void NoticeLossOf(int socket);  // like kNoticesLoss
void CutOff(int socket);        // ends all waiting for this socket

// Returns true if the peer is a program on this machine that runs for the same user or for root.
bool IsPeerTrusted(const Socket& socket);

// Raises the limit of open files to the maximum that the system allows this process.
void RaiseFileLimit();

}  // namespace vlt
