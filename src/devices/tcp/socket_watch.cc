#include "devices/tcp/socket_watch.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr int kPatience = 10'000, kBeat = 1'000;  // milliseconds
constexpr int kPatienceAtEnd = 5'000, kMostAtEnd = 30'000;
constexpr size_t kMostHeard = size_t{64} << 20;
constexpr size_t kMostLeaving = 1000;

}  // namespace

void SocketWatch::HangUp(std::shared_ptr<Socket> socket) {
  socket->EndSending();
  const std::optional<size_t> heard = socket->Discard();
  if (!heard || leaving_.size() >= kMostLeaving) return;
  const int descriptor = socket->Descriptor();
  const size_t unsent = socket->Unsent();
  leaving_[descriptor] = {std::move(socket), wait_.Now() + kPatience, unsent, *heard};
  Add(descriptor, *this);
  if (!beat_) beat_ = wait_.Every(kBeat, [this] { DropLate(kPatience); });
}

void SocketWatch::Serve(int socket, bool) {
  Leaving& one = leaving_.at(socket);
  const std::optional<size_t> heard = one.socket->Discard();
  one.heard += heard.value_or(0);
  if (!heard || one.heard > kMostHeard) return Leave(socket);
  Await(socket);
}

void SocketWatch::Leave(int socket) {
  Remove(socket);
  leaving_.erase(socket);
}

// A peer that keeps accepting data gets more time.
void SocketWatch::DropLate(int patience) {
  for (auto at = leaving_.begin(); at != leaving_.end();) {
    auto& [socket, one] = *at++;
    const size_t unsent = one.socket->Unsent();
    if (unsent < std::exchange(one.unsent, unsent)) one.until = wait_.Now() + patience;
    if (wait_.Now() >= one.until) Leave(socket);
  }
  if (leaving_.empty() && beat_) wait_.Forget(std::exchange(beat_, 0));
}

// The process may end with the interpreter, so this waits for the peers. A peer that has received
// everything and is silent doesn't need us any more.
SocketWatch::~SocketWatch() {
  for (auto& [socket, one] : leaving_)
    one.until = std::min(one.until, wait_.Now() + kPatienceAtEnd);
  const auto areAllGone = [this] {
    Serve();
    DropLate(kPatienceAtEnd);
    for (auto at = leaving_.begin(); at != leaving_.end();) {
      const auto& [socket, one] = *at++;
      if (one.heard == 0 && one.unsent == 0) Leave(socket);
    }
    return leaving_.empty();
  };
  wait_.Retry(areAllGone, kMostAtEnd);
  while (!leaving_.empty()) Leave(leaving_.begin()->first);
  wait_.Forget(number_);
  if (beat_) wait_.Forget(beat_);
}

}  // namespace vlt
