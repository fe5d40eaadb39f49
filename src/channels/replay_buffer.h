// Replay buffer for a retry: records that a channel gives only once, such as the lines of a connection. The channel
// can't go back, but a statement that fails and is retried gets the same records nevertheless (saved_positions.h): each
// restorer puts its record in here, and the channel returns the records from here before any new one.
//
// Only the statement's own records are repeated. An error handler may read further records, and so may events that read
// what others send: those have been dealt with.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <utility>

namespace vlt {

template <typename Record>
class ReplayBuffer {
 public:
  bool HasNext() const { return !again_.empty(); }
  Record Next() {
    auto next = again_.extract(again_.begin());
    last_ = next.key();
    return std::move(next.mapped());
  }
  void NewCame() { last_ = ++count_; }
  // Drops the records that pass the test, because their source would give others now.
  template <typename Test>
  void Forget(Test test) {
    std::erase_if(again_, [&](const auto& one) { return test(one.second); });
  }

  void MarkPosition() { noted_ = last_; }
  bool HasCome() const { return last_ != noted_; }
  // `record`: the one that has come since MarkPosition
  std::function<void()> SavePosition(std::optional<Record> record) {
    return [this, noted = noted_, last = last_, record = std::move(record)] {
      again_.erase(again_.begin(), again_.upper_bound(noted));
      last_ = noted;
      if (record) again_.emplace(last, *record);
    };
  }

 private:
  std::map<uint64_t, Record> again_;  // in the order in which they first came
  uint64_t count_ = 0, last_ = 0, noted_ = 0;
};

}  // namespace vlt
