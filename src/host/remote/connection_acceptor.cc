/*
 * Takes connections from a listening socket and queues those that may be served, all in one thread
 * driven by the callbacks of wait_. Accept() passes sockets to Add(), which queues them directly
 * or, if TLS is wanted, keeps them in pendingPeers_ while Handshake() advances each one whenever
 * its socket is ready. These callbacks run while Await() waits, so nothing progresses between its
 * calls.
 */
#include "host/remote/connection_acceptor.h"

#include <iostream>
#include <utility>

#include "platform/os_error.h"
#include "platform/signals.h"

namespace vlt {
namespace {

constexpr int kPatience = 10'000, kRest = 1'000;  // milliseconds
constexpr size_t kMostPendingPeers = 1000;

}  // namespace

// `name` is kept as a reference, so it has to outlive this object.
ConnectionAcceptor::ConnectionAcceptor(const TcpName& name, bool isGuarded, Socket listener)
    : name_(name), isGuarded_(isGuarded), listener_(std::move(listener)) {
  if (name_.secure) contexts_.For(name_);  // checks now that the certificate files can be read
  Listen();
}

std::optional<TcpPeer> ConnectionAcceptor::Await() {
  wait_.Until([this] { return !partners_.empty() || SignalPending(); });
  if (partners_.empty()) return std::nullopt;
  TcpPeer next = std::move(partners_.front());
  partners_.pop_front();
  return next;
}

void ConnectionAcceptor::Listen() {
  watch_ = wait_.OnReadable(listener_.Descriptor(), [this] { Accept(); });
}

void ConnectionAcceptor::Accept() {
  try {
    for (Socket socket; (socket = listener_.Accept()).IsOpen();)
      if (isGuarded_ || IsPeerTrusted(socket)) Add(std::move(socket));
  } catch (const OsError& error) {
    // Too many files are open. Try again after a rest: clients may have disconnected by then.
    std::cerr << OsErrorText(error.number) << "\n";
    // The waiting connection keeps the listener readable, so the watch would fire again at once.
    // Listen() sets a new one after the rest.
    wait_.Forget(watch_);
    wait_.After(kRest, [this] { Listen(); });
  }
}

// If there are too many pending handshakes, the oldest one is dropped: a real client needs only a
// moment.
void ConnectionAcceptor::Add(Socket socket) {
  TcpPeer peer{.address = socket.Peer().Text()};
  peer.socket = std::move(socket);
  if (!name_.secure) return partners_.push_back(std::move(peer));
  if (pendingPeers_.size() >= kMostPendingPeers) Forget(pendingPeers_.begin());
  // List iterators stay valid while other elements come and go, so the callbacks may hold `one`
  // until Forget() erases it.
  const auto one = pendingPeers_.insert(pendingPeers_.end(), {std::move(peer)});
  one->patience = wait_.After(kPatience, [this, one] { Forget(one); });
  one->watch = wait_.OnReadable(one->peer.socket.Descriptor(), [this, one] { Handshake(one); });
}

// Performs one step and then waits for the direction that TLS asks for. The patience timer isn't
// renewed, so the 10 seconds apply to the whole handshake. Success and failure both end in
// Forget().
void ConnectionAcceptor::Handshake(PendingPeers::iterator one) {
  wait_.Forget(std::exchange(one->watch, 0));
  TcpPeer& peer = one->peer;
  try {
    if (!peer.tls) peer.tls = std::make_unique<Tls>(contexts_.For(name_), peer.socket, name_);
    const Tls::Progress progress = peer.tls->Handshake();
    const auto goOn = [this, one] { Handshake(one); };
    const int socket = peer.socket.Descriptor();
    if (progress == Tls::kWantsToRead) one->watch = wait_.OnReadable(socket, goOn);
    if (progress == Tls::kWantsToWrite) one->watch = wait_.OnWritable(socket, goOn);
    if (progress != Tls::kDone) return;
    partners_.push_back(std::move(peer));
  } catch (const TlsFailure&) {
  }
  Forget(one);
}

void ConnectionAcceptor::Forget(PendingPeers::iterator one) {
  // Both callbacks hold this iterator, so they are cancelled before the element goes.
  wait_.Forget(one->watch);
  wait_.Forget(one->patience);
  pendingPeers_.erase(one);
}

}  // namespace vlt
