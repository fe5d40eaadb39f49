// What a channel gives only once, such as the lines of a connection: nobody can go back in it. A statement that fails
// and runs again gets the same nevertheless (saved_positions.h). Each way back behind a record puts that in here, and
// from here it comes before anything new.
//
// So only the statement's own records come again. Whoever deals with the error may read on, as events may that read what
// others send: that is dealt with.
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
  // Whoever gives these would give others now.
  template <typename Test>
  void Forget(Test test) {
    std::erase_if(again_, [&](const auto& one) { return test(one.second); });
  }

  void MarkPosition() { noted_ = last_; }
  bool HasCome() const { return last_ != noted_; }
  // `record`: the one that has come since.
  std::function<void()> SavePosition(std::optional<Record> record) {
    return [this, noted = noted_, last = last_, record = std::move(record)] {
      again_.erase(again_.begin(), again_.upper_bound(noted));
      last_ = noted;
      if (record) again_.emplace(last, *record);
    };
  }

 private:
  std::map<uint64_t, Record> again_;  // in the order in which they came first
  uint64_t count_ = 0, last_ = 0, noted_ = 0;
};

}  // namespace vlt
