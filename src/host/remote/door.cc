/*
 * Lets clients in through a listening socket and hands them out one by one through Await().
 * Without TLS, a socket goes from Accept() through Add() straight to partners_. With TLS, it waits
 * in strangers_ until Shake() has finished the handshake, in as many steps as the socket needs.
 * All of this happens in callbacks of wait_, so it advances only while Await() is waiting.
 */
#include "host/remote/door.h"

#include <iostream>
#include <utility>

#include "platform/os_error.h"
#include "platform/signals.h"

namespace vlt {
namespace {

constexpr int kPatience = 10'000, kRest = 1'000;  // milliseconds
constexpr size_t kMostStrangers = 1000;

}  // namespace

FrontDoor::FrontDoor(const TcpName& name, bool isGuarded, Socket listener)
    : name_(name), isGuarded_(isGuarded), listener_(std::move(listener)) {
  if (name_.secure) contexts_.For(name_);  // checks now that the certificate files can be read
  Listen();
}

// A client that is ready takes precedence over a signal: nothing is returned only if the queue is
// empty.
std::optional<TcpPeer> FrontDoor::Await() {
  wait_.Until([this] { return !partners_.empty() || SignalWaits(); });
  if (partners_.empty()) return std::nullopt;
  TcpPeer next = std::move(partners_.front());
  partners_.pop_front();
  return next;
}

void FrontDoor::Listen() {
  watch_ = wait_.OnReadable(listener_.Descriptor(), [this] { Accept(); });
}

void FrontDoor::Accept() {
  try {
    // Takes all waiting connections in one go, until Accept() returns a socket that isn't open.
    // Without certificates of both sides, each one has to pass IsPeerTrusted().
    for (Socket socket; (socket = listener_.Accept()).IsOpen();)
      if (isGuarded_ || IsPeerTrusted(socket)) Add(std::move(socket));
  } catch (const OsError& error) {
    // Too many files are open. Try again after a rest: clients may have disconnected by then.
    std::cerr << OsErrorText(error.number) << "\n";
    wait_.Forget(watch_);
    wait_.After(kRest, [this] { Listen(); });
  }
}

// If there are too many pending handshakes, the oldest one is dropped: a real client needs only a
// moment.
void FrontDoor::Add(Socket socket) {
  TcpPeer peer{.address = socket.Peer().Text()};
  peer.socket = std::move(socket);
  if (!name_.secure) return partners_.push_back(std::move(peer));
  // The list is in order of arrival, so its first element is the oldest.
  if (strangers_.size() >= kMostStrangers) Forget(strangers_.begin());
  const auto one = strangers_.insert(strangers_.end(), {std::move(peer)});
  one->patience = wait_.After(kPatience, [this, one] { Forget(one); });
  one->watch = wait_.OnReadable(one->peer.socket.Descriptor(), [this, one] { Shake(one); });
}

void FrontDoor::Shake(Strangers::iterator one) {
  // At most one watch exists per stranger. It is dropped before each step, since TLS may next want
  // to write where it wanted to read before.
  wait_.Forget(std::exchange(one->watch, 0));
  TcpPeer& peer = one->peer;
  try {
    if (!peer.tls) peer.tls = std::make_unique<Tls>(contexts_.For(name_), peer.socket, name_);
    const Tls::Progress progress = peer.tls->Shake();
    const auto goOn = [this, one] { Shake(one); };
    const int socket = peer.socket.Descriptor();
    if (progress == Tls::kWantsToRead) one->watch = wait_.OnReadable(socket, goOn);
    if (progress == Tls::kWantsToWrite) one->watch = wait_.OnWritable(socket, goOn);
    if (progress != Tls::kDone) return;
    // Only the peer moves on. Its entry stays until Forget() below, which also stops the timer
    // that would otherwise fire for a connected client.
    partners_.push_back(std::move(peer));
  } catch (const TlsFailure&) {
  }
  Forget(one);
}

void FrontDoor::Forget(Strangers::iterator one) {
  wait_.Forget(one->watch);
  wait_.Forget(one->patience);
  strangers_.erase(one);
}

}  // namespace vlt
