// Cache for rows that programs have read by their keys, for those that ask again and again: OPEN LOAD, and the options
// for it. The least recently used row leaves first.
#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <string_view>
#include <unordered_map>

#include "platform/clock.h"
#include "sql/client/client.h"

namespace vlt::sql {

class RecordCache {
 public:
  // `time`: for how many milliseconds a row is valid; then only the last one is kept. 0: forever.
  RecordCache(int64_t room, int time) : room_(room), time_(time) {}

  // `changes` counts the changes by this interpreter: after each, all earlier rows are invalid.
  const Rows* Find(const std::string& key, uint64_t changes) {
    if (std::exchange(changes_, changes) != changes) Clear();
    auto found = byKey_.find(key);
    if (found == byKey_.end()) return nullptr;
    rows_.splice(rows_.begin(), rows_, found->second);
    const Entry& entry = rows_.front();
    return time_ == 0 || Ticks() - entry.readAt <= time_ ? &entry.row : nullptr;
  }

  void Put(const std::string& key, const Rows& row) {
    if (time_ > 0) Clear();
    if (auto known = byKey_.find(key); known != byKey_.end()) Drop(known->second);
    rows_.push_front({key, row, Ticks()});
    byKey_[key] = rows_.begin();
    size_ += SizeOf(rows_.front());
    while (size_ > room_ && rows_.size() > 1) Drop(std::prev(rows_.end()));
  }

 private:
  struct Entry {
    std::string key;
    Rows row;
    int64_t readAt;
  };
  static int64_t SizeOf(const Entry& entry) {
    return static_cast<int64_t>(entry.key.size() + entry.row.Size() + sizeof(Entry));
  }
  void Drop(std::list<Entry>::iterator entry) {
    size_ -= SizeOf(*entry);
    byKey_.erase(entry->key);
    rows_.erase(entry);
  }
  void Clear() {
    byKey_.clear();
    rows_.clear();
    size_ = 0;
  }

  const int64_t room_;
  const int time_;
  int64_t size_ = 0;
  uint64_t changes_ = 0;
  std::list<Entry> rows_;  // the most recently used one first
  std::unordered_map<std::string, std::list<Entry>::iterator> byKey_;
};

}  // namespace vlt::sql
