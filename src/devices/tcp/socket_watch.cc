#include "devices/tcp/socket_watch.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr int kPatience = 10'000, kLastPatience = 5'000, kBeat = 1'000;  // milliseconds
constexpr size_t kLongAnswer = size_t{64} << 10;
constexpr size_t kMostHeard = size_t{64} << 20;
constexpr size_t kMostLeaving = 1000;

}  // namespace

void SocketWatch::HangUp(std::shared_ptr<Socket> socket) {
  socket->EndSending();
  const std::optional<size_t> heard = socket->Discard();
  if (!heard || leaving_.size() >= kMostLeaving) return;
  const int descriptor = socket->Descriptor();
  leaving_[descriptor] = {std::move(socket), wait_.Now() + kPatience, *heard};
  Add(descriptor, *this);
  if (!beat_) beat_ = wait_.Every(kBeat, [this] { DropLate(); });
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

void SocketWatch::DropLate() {
  for (auto at = leaving_.begin(); at != leaving_.end();) {
    const auto& [socket, one] = *at++;
    if (wait_.Now() >= one.until) Leave(socket);
  }
  if (leaving_.empty()) wait_.Forget(std::exchange(beat_, 0));
}

// The interpreter ends, and the process perhaps with it. What is left to send the system sends by itself, unless the
// peer goes on sending: as whoever did so until now, or is in the midst of a long answer.
SocketWatch::~SocketWatch() {
  Serve();
  std::erase_if(leaving_, [](const auto& one) {
    return one.second.heard == 0 && one.second.socket->Unsent() < kLongAnswer;
  });
  wait_.Retry([this] { return Serve(), leaving_.empty(); }, kLastPatience);
  wait_.Forget(number_);
  if (beat_) wait_.Forget(beat_);
}

}  // namespace vlt
