#include "devices/tcp/outbox.h"

#include <algorithm>

#include "platform/os_error.h"

namespace vlt {
namespace {

constexpr int kPatience = 30'000, kBeat = 1'000;  // milliseconds
constexpr size_t kMostForOne = size_t{8} << 20;
constexpr size_t kMostForAll = size_t{256} << 20;

}  // namespace

bool Outbox::Keep(std::shared_ptr<TcpPeer> peer, std::string_view text, SocketOwner& owner) {
  if (size_ + kMostForOne > kMostForAll) GiveUpLate();
  const int socket = peer->socket.Descriptor();
  const auto found = waiting_.find(socket);
  const size_t before = found == waiting_.end() ? 0 : found->second.Size();
  if (before + text.size() > kMostForOne) return false;
  Waiting& one = waiting_[socket];
  if (!one.peer) {
    one = {.peer = std::move(peer), .since = wait_.Now(), .owner = &owner};
    sockets_->HandOver(socket, *this);
    sockets_->Await(socket, false);
  }
  one.text += text;
  size_ += text.size();
  if (!beat_) beat_ = wait_.Every(kBeat, [this] { GiveUpLate(); });
  return true;
}

void Outbox::HangUp(std::shared_ptr<TcpPeer> peer) {
  const int socket = peer->socket.Descriptor();
  if (const auto at = waiting_.find(socket); at != waiting_.end()) {
    at->second.owner = nullptr;
    sockets_->Add(socket, *this);
    return sockets_->Await(socket, false);
  }
  if (peer->tls && !peer->isInHandshake) peer->tls->Finish();
  sockets_->HangUp({peer, &peer->socket});
}

void Outbox::Discard(const TcpPeer& peer) {
  const auto at = waiting_.find(peer.socket.Descriptor());
  if (at == waiting_.end()) return;
  size_ -= at->second.Size();
  waiting_.erase(at);
}

void Outbox::Serve(int socket, bool) {
  if (const auto at = waiting_.find(socket); at != waiting_.end()) Send(at);
}

void Outbox::Send(Place at) {
  Waiting& one = at->second;
  try {
    while (one.Size() > 0) {
      const std::optional<size_t> sent =
          one.peer->Send(std::string_view(one.text).substr(one.sent));
      if (!sent) return sockets_->Await(at->first, false);
      one.sent += *sent;
      size_ -= *sent;
      one.since = wait_.Now();
    }
    End(at, false);
  } catch (const OsError&) {
    End(at, true);
  }
}

// Returns the socket to its owner, and tells the owner about data that no longer shows at the
// socket.
void Outbox::End(Place at, bool isGone) {
  const Waiting one = std::move(at->second);
  const int socket = at->first;
  size_ -= one.Size();
  waiting_.erase(at);
  if (!one.owner) {
    sockets_->Remove(socket);
    return isGone ? void() : HangUp(one.peer);
  }
  sockets_->HandOver(socket, *one.owner);
  if (isGone) one.peer->socket.EndSending();
  one.peer->isGone |= isGone;
  const bool holdsMore = one.peer->isNew || (one.peer->tls && one.peer->tls->HoldsMore());
  isGone || holdsMore ? one.owner->Serve(socket, isGone) : sockets_->Await(socket);
}

// Disconnects clients after a timeout. If the buffers are full, the client that has waited longest
// makes space for the others, too.
void Outbox::GiveUpLate() {
  const auto isLater = [](const auto& a, const auto& b) { return a.second.since < b.second.since; };
  while (!waiting_.empty()) {
    const Place longest = std::ranges::min_element(waiting_, isLater);
    if (size_ + kMostForOne <= kMostForAll && wait_.Now() - longest->second.since < kPatience) return;
    End(longest, true);
  }
  wait_.Forget(std::exchange(beat_, 0));
}

// The process may end with the interpreter, so this still sends the rest.
Outbox::~Outbox() {
  const auto areAllDone = [this] {
    sockets_->Serve();
    GiveUpLate();
    return waiting_.empty();
  };
  wait_.Retry(areAllDone, kPatience);
  if (beat_) wait_.Forget(beat_);
}

}  // namespace vlt
