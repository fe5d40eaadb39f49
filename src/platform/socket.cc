/*
 * Wraps the system's stream sockets, so that callers handle addresses as byte strings and
 * descriptors that close themselves. LookUp yields the addresses that Connect and Listen take;
 * Accept, Receive and Send then work on the resulting descriptors, and a call that would have to
 * wait returns nothing or a closed Socket. Other failures of sending and receiving go through
 * FailOs. SocketSet tells which sockets are worth another try, but it reports only changes, so a
 * reader must go on until Receive returns nothing before it waits again.
 */
#include "platform/socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <linux/sockios.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/epoll.h>
#include <sys/ioctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <memory>
#include <span>
#include <sstream>

#include "platform/os_error.h"
#include "platform/wait.h"

namespace vlt {
namespace {

// The bytes contain an address of either family.
sockaddr_storage Storage(const NetworkAddress& address) {
  // The bytes are copied because a string's buffer needn't be aligned for a sockaddr. What they
  // don't fill stays zero, so an empty address has the family AF_UNSPEC.
  sockaddr_storage storage{};
  std::memcpy(&storage, address.bytes.data(), std::min(address.bytes.size(), sizeof storage));
  return storage;
}

// `ask` is getpeername or getsockname. It sets `size` to the real length, so the returned bytes
// can be passed to connect as they are. A failure gives an empty address.
template <typename Ask>
NetworkAddress Asked(int socket, Ask ask) {
  sockaddr_storage storage{};
  socklen_t size = sizeof storage;
  if (ask(socket, reinterpret_cast<sockaddr*>(&storage), &size) != 0) return {};
  return {std::string(reinterpret_cast<const char*>(&storage), size)};
}

Socket NewSocket(int family) {
  const int descriptor = socket(family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (descriptor < 0) FailOs();
  return Socket(descriptor);
}

bool IsNotNow(int error) {
  return error == EAGAIN || error == EWOULDBLOCK || error == EINTR;
}

}  // namespace

std::string NetworkAddress::Text() const {
  const sockaddr_storage storage = Storage(*this);
  std::array<char, INET6_ADDRSTRLEN> text{};
  const void* number = &reinterpret_cast<const sockaddr_in&>(storage).sin_addr;
  if (storage.ss_family == AF_INET6) {
    const in6_addr& six = reinterpret_cast<const sockaddr_in6&>(storage).sin6_addr;
    // A listener for both families shows IPv4 addresses in IPv6 form.
    if (IN6_IS_ADDR_V4MAPPED(&six))
      return inet_ntop(AF_INET, six.s6_addr + 12, text.data(), text.size());
    number = &six;
  }
  const char* shown = inet_ntop(storage.ss_family, number, text.data(), text.size());
  return shown ? shown : "{Unknown}";
}

// The result is a key to compare, not a text to show: with IPv6 it is the first 8 raw bytes, so
// fe80::1 and fe80::2 give the same one. IPv4 addresses, mapped or not, are told apart completely.
std::string NetworkAddress::Customer() const {
  constexpr size_t kOfCustomer = 8;
  const sockaddr_storage storage = Storage(*this);
  const in6_addr& six = reinterpret_cast<const sockaddr_in6&>(storage).sin6_addr;
  if (storage.ss_family != AF_INET6 || IN6_IS_ADDR_V4MAPPED(&six)) return Text();
  return {reinterpret_cast<const char*>(six.s6_addr), kOfCustomer};
}

int NetworkAddress::Port() const {
  const sockaddr_storage storage = Storage(*this);
  return ntohs(storage.ss_family == AF_INET6
                   ? reinterpret_cast<const sockaddr_in6&>(storage).sin6_port
                   : reinterpret_cast<const sockaddr_in&>(storage).sin_port);
}

std::vector<NetworkAddress> LookUp(const std::string& host, int port, bool asks) {
  addrinfo wish{}, *found = nullptr;
  wish.ai_socktype = SOCK_STREAM;
  // AI_PASSIVE without a host gives the wildcard address, where a listener is reached through all
  // interfaces. AI_NUMERICHOST makes getaddrinfo fail for a name instead of asking a name server.
  wish.ai_flags = AI_NUMERICSERV | (host.empty() ? AI_PASSIVE : 0) | (asks ? 0 : AI_NUMERICHOST);
  const std::string service = std::to_string(port);
  if (getaddrinfo(host.empty() ? nullptr : host.c_str(), service.c_str(), &wish, &found) != 0)
    return {};
  std::vector<NetworkAddress> addresses;
  for (const addrinfo* at = found; at; at = at->ai_next)
    addresses.push_back({std::string(reinterpret_cast<const char*>(at->ai_addr), at->ai_addrlen)});
  freeaddrinfo(found);
  return addresses;
}

std::optional<std::vector<NetworkAddress>> LookUpInBackground(WaitPoint& wait,
                                                              const std::string& host, int port,
                                                              int milliseconds) {
  // A numeric host is done here, without a thread. The closure shares the result, so a lookup that
  // outlasts the timeout still writes to memory that exists.
  auto found = std::make_shared<std::vector<NetworkAddress>>(LookUp(host, port, false));
  const auto ask = [found, host, port] { *found = LookUp(host, port); };
  if (found->empty() && !wait.RunInBackground(ask, milliseconds)) return std::nullopt;
  return std::move(*found);
}

Socket Socket::Adopt(int descriptor) {
  int type = 0;
  socklen_t size = sizeof type;
  if (getsockopt(descriptor, SOL_SOCKET, SO_TYPE, &type, &size) != 0) return {};
  // Descriptors that were opened since the start have this flag, and an owner.
  if (fcntl(descriptor, F_GETFD) & FD_CLOEXEC) return {};
  fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) | O_NONBLOCK);
  // The flag keeps the descriptor from programs started later. It also makes a second Adopt of it
  // return a closed Socket, so it gets only one owner.
  fcntl(descriptor, F_SETFD, FD_CLOEXEC);
  return Socket(descriptor);
}

Socket Socket::Connect(const NetworkAddress& address) {
  const sockaddr_storage storage = Storage(address);
  Socket socket = NewSocket(storage.ss_family);
  const auto size = static_cast<socklen_t>(address.bytes.size());
  // A non-blocking connect normally reports EINPROGRESS, and its outcome comes later through
  // Failure().
  if (connect(socket.descriptor_, reinterpret_cast<const sockaddr*>(&storage), size) != 0 &&
      errno != EINPROGRESS)
    FailOs();
  return socket;
}

Socket Socket::Listen(const NetworkAddress& address) {
  const sockaddr_storage storage = Storage(address);
  Socket socket = NewSocket(storage.ss_family);
  const int on = 1, off = 0;
  // Without this option, the port would stay closed for a minute after the last server.
  setsockopt(socket.descriptor_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  if (storage.ss_family == AF_INET6)
    setsockopt(socket.descriptor_, IPPROTO_IPV6, IPV6_V6ONLY, &off, sizeof off);
  const auto size = static_cast<socklen_t>(address.bytes.size());
  if (bind(socket.descriptor_, reinterpret_cast<const sockaddr*>(&storage), size) != 0 ||
      listen(socket.descriptor_, SOMAXCONN) != 0)
    FailOs();
  return socket;
}

// Expects at least one address. Only a missing family leads on to the next address; another
// failure, or one at the last address, is thrown.
Socket Socket::ListenAtOne(std::vector<NetworkAddress> addresses) {
  constexpr int kNoSuchFamily = 102;
  // IPv6 first: such a listener accepts both families, if the system has IPv6.
  std::ranges::stable_partition(addresses, [](const NetworkAddress& address) {
    return address.Text().find(':') != std::string::npos;
  });
  for (auto at = addresses.begin();; ++at) {
    try {
      return Listen(*at);
    } catch (const OsError& error) {
      if (error.number != kNoSuchFamily || at + 1 == addresses.end()) throw;
    }
  }
}

std::pair<Socket, Socket> Socket::Pair() {
  int both[2];
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, both) != 0) FailOs();
  fcntl(both[0], F_SETFL, O_NONBLOCK);
  return {Socket(both[0]), Socket(both[1])};
}

bool Socket::IsListening() const {
  int listens = 0;
  socklen_t size = sizeof listens;
  return getsockopt(descriptor_, SOL_SOCKET, SO_ACCEPTCONN, &listens, &size) == 0 && listens;
}

bool Socket::IsAtEnd() const {
  char byte;
  return recv(descriptor_, &byte, 1, MSG_PEEK) == 0;
}

bool Socket::IsLeft() const {
  // poll also reports errors and hangups that weren't asked for, so a broken connection counts as
  // left, too.
  pollfd watched = {descriptor_, POLLRDHUP, 0};
  return poll(&watched, 1, 0) > 0;
}

void Socket::Close() {
  // The number is forgotten at once: the system may reuse it for the next file, which a second
  // close would hit.
  if (descriptor_ >= 0) close(std::exchange(descriptor_, -1));
}

void Socket::EndSending() {
  shutdown(descriptor_, SHUT_WR);
}

// One call drops at most 65536 bytes, so callers repeat it. 0 means that nothing is there now; a
// broken connection gives the same result as an orderly end.
std::optional<size_t> Socket::Discard() {
  std::array<char, 65536> dropped;
  const ssize_t count = recv(descriptor_, dropped.data(), dropped.size(), MSG_DONTWAIT);
  if (count > 0) return static_cast<size_t>(count);
  if (count < 0 && IsNotNow(errno)) return 0;
  return std::nullopt;
}

size_t Socket::Unsent() const {
  int bytes = 0;
  return ioctl(descriptor_, SIOCOUTQ, &bytes) == 0 ? static_cast<size_t>(bytes) : 0;
}

Socket Socket::Accept() {
  for (;;) {
    const int descriptor = accept4(descriptor_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (descriptor >= 0) return Socket(descriptor);
    // With these errors the client can still be waiting, so they must not look like an empty
    // queue.
    if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM) FailOs();
    if (IsNotNow(errno) && errno != EINTR) return {};
    // The client has already closed the connection: tries the next one.
    if (errno != ECONNABORTED && errno != EINTR && errno != EPROTO) return {};
  }
}

int Socket::Failure() const {
  int error = 0;
  socklen_t size = sizeof error;
  // Reading SO_ERROR also clears it.
  getsockopt(descriptor_, SOL_SOCKET, SO_ERROR, &error, &size);
  return error ? OsNumberFor(error) : 0;
}

NetworkAddress Socket::Peer() const {
  return Asked(descriptor_, getpeername);
}
NetworkAddress Socket::Own() const {
  return Asked(descriptor_, getsockname);
}

// A peer that still exists answers these probes, even if it accepts no data.
static void KeepAlive(int socket) {
  // A silent peer is given up after 10 + 4 * 5 = 30 seconds.
  const int on = 1, idle = 10, every = 5, tries = 4;  // seconds
  setsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPIDLE, &idle, sizeof idle);
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPINTVL, &every, sizeof every);
  setsockopt(socket, IPPROTO_TCP, TCP_KEEPCNT, &tries, sizeof tries);
}

void Socket::Set(Option option) {
  const int on = 1;
  if (option == kNoDelay) setsockopt(descriptor_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  if (option == kKeepAlive) KeepAlive(descriptor_);
  if (option == kNoticesLoss) NoticeLossOf(descriptor_);
}

void NoticeLossOf(int socket) {
  // A peer that accepts no data still answers probes, so data that stays unacknowledged needs a
  // limit of its own.
  const unsigned patience = 30'000;  // milliseconds
  KeepAlive(socket);
  setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &patience, sizeof patience);
}

void CutOff(int socket) {
  shutdown(socket, SHUT_RDWR);
}

// Must be called straight after the system call, since it reads errno. A count of 0 is passed on,
// because Receive uses it for the end of the data.
static std::optional<size_t> Transferred(ssize_t count) {
  if (count >= 0) return static_cast<size_t>(count);
  if (!IsNotNow(errno)) FailOs();
  return std::nullopt;
}

std::optional<size_t> Socket::Receive(char* to, size_t room) {
  return Transferred(recv(descriptor_, to, room, MSG_DONTWAIT));
}

std::optional<size_t> Socket::ReceiveSoon(char* to, size_t room) {
  if (!std::exchange(canWait_, true)) {
    // With a timeout set, a signal interrupts the call.
    const timeval limit{.tv_sec = 0, .tv_usec = 2000};
    setsockopt(descriptor_, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    // This is done once per socket, tracked by canWait_. Receive and Send still don't wait,
    // because they pass MSG_DONTWAIT.
    fcntl(descriptor_, F_SETFL, fcntl(descriptor_, F_GETFL) & ~O_NONBLOCK);
  }
  return Transferred(recv(descriptor_, to, room, 0));
}

std::optional<size_t> Socket::Send(std::string_view bytes) {
  // Without MSG_NOSIGNAL, writing to a closed connection would raise SIGPIPE, which ends a process
  // by default. Fewer bytes than given may be taken.
  return Transferred(send(descriptor_, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT));
}

static int NewSet() {
  const int descriptor = epoll_create1(EPOLL_CLOEXEC);
  if (descriptor < 0) FailOs();
  return descriptor;
}

SocketSet::SocketSet() : descriptor_(NewSet()) {}
SocketSet::~SocketSet() {
  close(descriptor_);
}

static void Change(int set, int operation, int socket, bool forReading) {
  epoll_event event{};
  // Edge-triggered: an event isn't repeated just because bytes are left. EPOLL_CTL_MOD arms it
  // again, which is how Await reports what is there already. It also replaces the direction, so a
  // socket is watched either for reading or for writing.
  event.events = (forReading ? EPOLLIN | EPOLLRDHUP : EPOLLOUT) | EPOLLET;
  event.data.fd = socket;
  if (epoll_ctl(set, operation, socket, &event) != 0) FailOs();
}

void SocketSet::Add(int socket, bool forReading) {
  Change(descriptor_, EPOLL_CTL_ADD, socket, forReading);
}
void SocketSet::Await(int socket, bool forReading) {
  Change(descriptor_, EPOLL_CTL_MOD, socket, forReading);
}
void SocketSet::Remove(int socket) {
  epoll_ctl(descriptor_, EPOLL_CTL_DEL, socket, nullptr);
}

std::vector<SocketSet::Ready> SocketSet::TakeReady(int milliseconds) {
  std::array<epoll_event, 256> events;
  // A signal gives -1, which becomes an empty list below. Ready sockets beyond 256 are left for
  // the next call.
  const int count = epoll_wait(descriptor_, events.data(), events.size(), milliseconds);
  std::vector<Ready> ready;
  for (const epoll_event& event : std::span(events).first(static_cast<size_t>(std::max(count, 0))))
    ready.push_back({event.data.fd, (event.events & ~EPOLLIN) != 0});
  return ready;
}

// The system lists all connections with their owners: "N: LOCAL:PORT REMOTE:PORT ST ...:... ...:...
// ... UID ... INODE". The peer's entry is the one with our two addresses exchanged. Once the peer
// has closed the connection, the entry has no inode and belongs to root, whoever the peer was.
bool IsPeerTrusted(const Socket& socket) {
  auto shown = [](const NetworkAddress& address) {
    const sockaddr_storage storage = Storage(address);
    const auto& four = reinterpret_cast<const sockaddr_in&>(storage);
    std::array<char, 16> text{};
    snprintf(text.data(), text.size(), "%08X:%04X", four.sin_addr.s_addr, ntohs(four.sin_port));
    return std::string(text.data());
  };
  const std::string local = shown(socket.Peer()), remote = shown(socket.Own());
  std::ifstream connections("/proc/net/tcp");
  for (std::string line; std::getline(connections, line);) {
    std::istringstream parts(line);
    std::string number, from, to, state, queues, timer, retries, timeout;
    uid_t user = 0;
    uint64_t inode = 0;
    parts >> number >> from >> to >> state >> queues >> timer >> retries >> user >> timeout >>
        inode;
    if (parts && from == local && to == remote)
      return inode != 0 && (user == geteuid() || user == 0);
  }
  return false;
}

void RaiseFileLimit() {
  rlimit limit;
  if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return;
  // A process may raise its soft limit up to the hard one without privileges.
  limit.rlim_cur = limit.rlim_max;
  setrlimit(RLIMIT_NOFILE, &limit);
}

}  // namespace vlt
