// Connections over the network. None of these calls waits, except for LookUp and ReceiveSoon.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {

class WaitPoint;

struct NetworkAddress {
  std::string bytes;  // as the system has it

  std::string Text() const;  // "10.0.0.5" or "fe80::1"
  // The same for all that one customer has: of the longer form each has 2 to the 64.
  std::string Customer() const;
  int Port() const;
};

// All addresses of a host, in the order in which they are to be tried; of this machine for an empty one.
// Asks name servers, which can take many seconds, unless only an address is wanted that is written as such.
std::vector<NetworkAddress> LookUp(const std::string& host, int port, bool asks = true);
// The same, while all others are served. Nothing when the time is over or a signal waits to be served.
std::optional<std::vector<NetworkAddress>> LookUpAside(WaitPoint& wait, const std::string& host,
                                                       int port, int milliseconds = -1);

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

  // Takes over one that this process was started with. Closed when it is none.
  static Socket Adopt(int descriptor);
  // The connection stands once the socket can be written and Failure is 0.
  static Socket Connect(const NetworkAddress& address);
  static Socket Listen(const NetworkAddress& address);
  static Socket ListenAtOne(std::vector<NetworkAddress> addresses);
  // Two that are connected with each other: one for us, one for a program that we start.
  static std::pair<Socket, Socket> Pair();

  bool IsOpen() const { return descriptor_ >= 0; }
  int Descriptor() const { return descriptor_; }
  void Close();
  void EndSending();  // the peer hears that this was all
  // Reads away what is there: how much. Nothing when the peer sends no more.
  std::optional<size_t> Discard();
  size_t Unsent() const;  // bytes that the peer has not taken yet

  Socket
  Accept();  // closed when nobody waits; OsError for what may end later, such as too many files
  bool IsListening() const;
  bool IsAtEnd() const;  // the peer sends no more, and all was read
  bool IsLeft() const;   // he sends no more; there may still be something to read
  int Failure() const;   // since the last call, in the numbers of os_error.h; 0: none
  NetworkAddress Peer() const;
  NetworkAddress Own() const;
  // Both of the last ones notice within 30 seconds that nothing leads to the peer any more; kNoticesLoss also that he
  // takes nothing, as a printer without paper does.
  enum Option { kNoDelay, kKeepAlive, kNoticesLoss };
  void Set(Option option);

  // Nothing: not now. 0 received: the peer sends no more. OsError when the connection is broken.
  std::optional<size_t> Receive(char* to, size_t room);
  // For what is expected at any moment: gives it some milliseconds, or until a signal.
  std::optional<size_t> ReceiveSoon(char* to, size_t room);
  std::optional<size_t> Send(std::string_view bytes);

 private:
  int descriptor_ = -1;
  bool canWait_ = false;
};

// Any number of sockets behind one descriptor, which can be read while one of them has something new: what
// came since it was added, awaited or told last.
class SocketSet {
 public:
  SocketSet();
  ~SocketSet();
  SocketSet(const SocketSet&) = delete;

  int Descriptor() const { return descriptor_; }
  void Add(int socket, bool forReading = true);
  void Await(int socket, bool forReading = true);  // tells of what is there already, too
  void Remove(int socket);

  struct Ready {
    int socket;
    bool isEnding;  // the peer sends no more: nothing new will come behind what is there
  };
  // Waits so long for the first one, or until a signal.
  std::vector<Ready> TakeReady(int milliseconds = 0);

 private:
  const int descriptor_;
};

// For a connection that somebody's library has.
void NoticeLossOf(int socket);  // as kNoticesLoss
void CutOff(int socket);        // whoever waits there gets no more

// The program at the other end runs on this machine, for the same user or for root.
bool IsPeerTrusted(const Socket& socket);

// As many open files as the system allows this process.
void RaiseFileLimit();

}  // namespace vlt
