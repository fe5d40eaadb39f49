// Queue of a channel's peers that have sent data or have something else to report. Their addresses
// take turns, and the peers of one address are served in order: a client that sends a thousand
// requests at once delays the others by only one of them.
#pragma once

#include <deque>
#include <list>
#include <map>
#include <string>

namespace vlt {

class ReadyPeers {
 public:
  bool IsEmpty() const { return turns_.empty(); }

  void Add(const std::string& address, int socket) {
    const auto [at, isFirst] = waiting_.try_emplace(address);
    if (isFirst) turns_.push_back(at);
    at->second.push_back(socket);
  }
  int Take() {
    const auto at = turns_.front();
    const int socket = at->second.front();
    turns_.pop_front();
    at->second.pop_front();
    at->second.empty() ? void(waiting_.erase(at)) : turns_.push_back(at);
    return socket;
  }
  void Remove(const std::string& address, int socket) {
    const auto at = waiting_.find(address);
    if (at == waiting_.end()) return;
    at->second.remove(socket);
    if (!at->second.empty()) return;
    std::erase(turns_, at);
    waiting_.erase(at);
  }

 private:
  using Waiting = std::map<std::string, std::list<int>>;  // by address; none is empty
  Waiting waiting_;
  std::deque<Waiting::iterator> turns_;  // each of them once
};

}  // namespace vlt
