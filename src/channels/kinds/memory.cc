// "*memory*": a list of records that lives as long as its channel. Records with a key are in the order of their keys;
// records without one are where they were written.
#include <algorithm>
#include <list>
#include <map>
#include <memory>
#include <vector>

#include "channels/callback_locks.h"
#include "channels/kinds/kinds.h"
#include "channels/statements.h"
#include "channels/text_channel.h"
#include "core/waiting.h"

namespace vlt {
namespace {

constexpr int kDefaultSize = 1024;
constexpr size_t kLongestKey = 8192;

// The list owns the records, and keys_ finds those with a key. Its string views point into the
// records' own keys, which works because list nodes never move. A current_ of end() means that the
// channel stands before the first record, so Next() then gives the first one.
class MemoryChannel : public TextChannel {
 public:
  MemoryChannel(Interpreter& i, const Opening& opening) : TextChannel(i, kMemoryKind) {
    recordSize = bufferSize = opening.request.size > 0 ? opening.request.size : kDefaultSize;
    exclusive = true;
  }

  Answer Read(const Request& request, std::string_view& record) override {
    // After an extract, the next read in order gets the same record again instead of the one after
    // it. Any read uses up this state, even one that fails.
    const bool again = std::exchange(extracted_, false);
    missed_ = false;
    Place found = records_.end();
    if (request.by == RecordBy::kIndex) {
      found = At(request.index);
      if (found == records_.end()) {
        // At() found nothing, so found is end() and the last record becomes the current one. A
        // following read in order then reports the end. An empty list has no last record to step
        // back to.
        if (request.statement != Token::Find && !records_.empty()) current_ = std::prev(found);
        return Answer::kEnd;
      }
    } else if (request.by == RecordBy::kKey) {
      found = WithKey(request.key);
      if (found == records_.end()) {
        // A plain read continues after the place where the key would be.
        if (request.statement != Token::Find) {
          // With the keys A and C, a read of B makes A current, and the next read in order gets C.
          // If the key is lower than all others, Before() gives end(), from which reading starts
          // at the first record.
          current_ = Before(FirstFrom(request.key));
          missed_ = true;
        }
        return Answer::kNoRecord;
      }
    } else {
      found = again ? current_ : Next();
      if (found == records_.end()) return Answer::kEnd;
    }
    const bool isExtract = request.statement == Token::Extract;
    if (isExtract && again && found == current_ && IsHeldForProgram(*this)) {
      // The exchange above has cleared the flag, so it is set again before the error is raised.
      // The record thus remains extracted.
      extracted_ = true;
      RaiseBusy(in);
    }
    current_ = found;
    extracted_ = isExtract;
    record = found->data;
    return Answer::kDone;
  }

  Answer Write(const Request& request, std::string_view record) override {
    if (record.size() > static_cast<size_t>(recordSize)) Refuse(Error::Refused);
    const bool wasExtracted = std::exchange(extracted_, false);
    missed_ = false;
    const bool insert = request.statement == Token::Insert;
    const bool update = request.statement == Token::Update;
    if (request.by == RecordBy::kIndex) {
      Place there = At(request.index);
      const bool exists = there != records_.end();
      // INSERT needs a free place and UPDATE an existing record. Other writes by index never
      // replace: written at index 1 of three records, the new one becomes 1 and the old 1 and 2
      // become 2 and 3. An index without a record appends.
      if (exists ? insert : update) return Answer::kNoRecord;
      if (update) return Replace(there, record);
      return Add(there, {}, record);
    }
    if (request.by == RecordBy::kKey) {
      Place there = WithKey(request.key);
      const bool exists = there != records_.end();
      // An existing key stops INSERT and also any write with a branch for missing records. Other
      // writes replace the data under that key, or add a record at its place in the order.
      if (exists ? insert || request.branch.missing : update) return Answer::kNoRecord;
      return exists ? Replace(there, record) : Add(FirstFrom(request.key), request.key, record);
    }
    // A write without key or index goes back to the extracted record, but only if that has a key.
    // Otherwise it appends a record without a key.
    if (wasExtracted && current_ != records_.end() && !current_->key.empty())
      return Replace(current_, record);
    return Add(records_.end(), {}, record);
  }

  Answer Remove(const Request& request) override {
    extracted_ = missed_ = false;
    Place found = records_.end();
    Answer missing = Answer::kNoRecord;
    if (request.by == RecordBy::kIndex) {
      found = At(request.index);
    } else if (request.by == RecordBy::kKey) {
      found = WithKey(request.key);
    } else {
      found = Next();
      missing = Answer::kEnd;
    }
    if (found == records_.end()) return missing;
    // The order matters: saved positions and current_ must leave the record while its neighbour
    // can still be found from it, and keys_ must drop its entry while the key that the entry views
    // still exists.
    Leave(found);
    // Standing before the removed record makes the one after it the next to be read. Removing the
    // first record gives end(), which leads to the new first one.
    current_ = Before(found);
    countedIndex_ = -1;
    keys_.erase(found->key);
    records_.erase(found);
    return Answer::kDone;
  }

  // There is nothing to move, as Read, Write and Remove take the index or key from the request
  // themselves.
  Answer MoveToIndex(const Request&) override { return Answer::kDone; }
  Answer MoveToKey(const Request& request) override {
    if (request.key.size() > kLongestKey) Refuse(Error::Length);
    return Answer::kDone;
  }

  bool HasRecordLock() const override { return extracted_; }
  FileFacts Facts() override { return {.records = static_cast<int64_t>(records_.size())}; }

  void MarkPosition() override { noted_ = {current_, extracted_, missed_}; }
  PositionRestorer SavePosition(bool anyway) override {
    // Programs look for missing keys in loops, so another miss at the same place needs no restorer.
    if (!anyway && missed_ && noted_.missed && current_ == noted_.current) return {};
    std::erase_if(kept_, [](const auto& snapshot) { return snapshot.expired(); });
    // The restorer shares this snapshot with kept_ instead of holding its own iterator. Remove and
    // Purge can therefore correct it when its record goes away. The weak pointer in kept_ doesn't
    // keep it alive once the restorer is gone.
    auto snapshot = std::make_shared<Snapshot>(noted_);
    kept_.push_back(snapshot);
    return [this, snapshot] {
      current_ = snapshot->current;
      extracted_ = snapshot->extracted;
      missed_ = snapshot->missed;
    };
  }

  // Records keep their addresses, and not all have a key.
  std::string PlaceInKey(int) override {
    if (missed_ || current_ == records_.end()) return {};
    return std::to_string(reinterpret_cast<uintptr_t>(&*current_));
  }
  Answer Index(const Request& request, vlt::Number& index) override {
    Place place = Named(request);
    if (place == records_.end())
      return request.by == RecordBy::kKey ? Answer::kNoRecord : Answer::kEnd;
    index = IndexOf(place);
    return Answer::kDone;
  }

  Answer Key(const Request& request, KeyOf which, std::string_view& key) override {
    const bool named = request.by != RecordBy::kOrder;
    Place place = records_.end();
    switch (which) {
      case KeyOf::kCurrent:
        place = current_;
        if (place == records_.end()) return Answer::kNoRecord;
        break;
      case KeyOf::kFirst:
        place = records_.begin();
        break;
      case KeyOf::kLast:
        place = Before(records_.end());
        break;
      case KeyOf::kNext:
        // An extracted record will be read again, so it is itself the next one.
        place = named ? Named(request) : extracted_ ? current_ : Next();
        break;
      case KeyOf::kPrevious:
        place = Named(request);
        if (place == records_.end()) return Answer::kNoRecord;
        // After a miss, or if the current record is extracted, the record before is the current one itself.
        if (named || !(extracted_ || missed_)) place = Before(place);
        break;
      case KeyOf::kStep:
        // This gives the key after the one that stands next when nothing is current: with records
        // A, B and C and no current record, kNext gives A and kStep gives B. An extracted record
        // is stepped over.
        place = named ? Named(request) : current_ == records_.end() ? records_.begin() : current_;
        if (place == records_.end()) return Answer::kNoRecord;
        ++place;
        break;
    }
    if (place == records_.end()) return Answer::kEnd;
    key = place->key;
    return Answer::kDone;
  }

  void Purge(const Request&) override {
    // Clearing the list invalidates iterators to its records, so the noted and all saved positions
    // are set to end(), which remains valid.
    noted_ = {records_.end()};
    for (const auto& kept : kept_)
      if (const auto snapshot = kept.lock()) *snapshot = noted_;
    keys_.clear();
    records_.clear();
    countedIndex_ = -1;
    current_ = records_.end();
    extracted_ = missed_ = false;
  }

  // Everything that a statement prints becomes one record.
  void EndText(const Request& request) override {
    SendLines();
    // printed_ is emptied before the record is written, so that a failing write leaves no text
    // behind for the next statement.
    std::string text = std::exchange(printed_, {}).append(TakeText());
    if (!text.empty()) WriteRecord(in, request, *this, text);
  }

 protected:
  void EndLine(std::string_view text) override { printed_.append(text).push_back('\n'); }
  void PutPart(std::string_view text) override { printed_ += text; }

 private:
  struct Record {
    std::string key, data;
  };
  using Records = std::list<Record>;
  using Place = Records::iterator;
  struct Snapshot {
    Place current;
    bool extracted = false, missed = false;
  };

  // In all of these functions, end() means that there is no such record.
  Place At(int64_t index) {
    const int64_t count = static_cast<int64_t>(records_.size());
    if (index < 0 || index >= count) return records_.end();
    // The walk starts at the nearest of three places: the first record, the last, or the one
    // counted last. With 100 records and 40 counted last, index 10 is reached from the front, 80
    // from the back, and 60 by 20 steps from 40.
    if (countedIndex_ < 0 || index < countedIndex_ / 2) {
      counted_ = records_.begin();
      countedIndex_ = 0;
    } else if (index > (countedIndex_ + count) / 2) {
      counted_ = std::prev(records_.end());
      countedIndex_ = count - 1;
    }
    std::advance(counted_, index - countedIndex_);
    countedIndex_ = index;
    return counted_;
  }
  int64_t IndexOf(Place place) {
    // Going through the list in order costs one step per call, because the successor of the
    // counted record is recognized. Any other record is counted from the beginning. The place must
    // be a real record, not end().
    if (countedIndex_ < 0 || counted_ != place) {
      const bool isNext = countedIndex_ >= 0 && std::next(counted_) == place;
      countedIndex_ = isNext ? countedIndex_ + 1 : std::distance(records_.begin(), place);
      counted_ = place;
    }
    return countedIndex_;
  }
  // Returns the first record whose key isn't lower.
  Place FirstFrom(std::string_view key) {
    auto found = keys_.lower_bound(key);
    return found == keys_.end() ? records_.end() : found->second;
  }
  Place WithKey(std::string_view key) {
    auto found = keys_.find(key);
    return found == keys_.end() ? records_.end() : found->second;
  }
  Place Before(Place place) {
    return place == records_.begin() ? records_.end() : std::prev(place);
  }
  Place Next() { return current_ == records_.end() ? records_.begin() : std::next(current_); }
  Place Named(const Request& request) {
    return request.by == RecordBy::kIndex ? At(request.index)
           : request.by == RecordBy::kKey ? WithKey(request.key)
                                          : current_;
  }
  // Called when a record is removed: positions at that record are moved to the one before.
  void Leave(Place place) {
    auto leave = [&](Snapshot& snapshot) {
      // The assignment also clears the extracted and missed flags, which belonged to the removed
      // record.
      if (snapshot.current == place) snapshot = {Before(place)};
    };
    leave(noted_);
    for (const auto& kept : kept_)
      if (const auto snapshot = kept.lock()) leave(*snapshot);
  }
  int64_t MemoryTaken() const override {
    size_t size = 0;
    for (const auto& record : records_)
      size += sizeof record + record.key.size() + record.data.size();
    return static_cast<int64_t>(size);
  }

  Answer Add(Place before, std::string_view key, std::string_view record) {
    current_ = records_.insert(before, {std::string(key), std::string(record)});
    // The map must view the key inside the new record, not the argument, whose text may not
    // outlive the call. Records without a key get no entry.
    if (!key.empty()) keys_.emplace(current_->key, current_);
    // Inserting before another record shifts the indexes after it, so the counted one can't be
    // relied on. Appending changes no index.
    if (before != records_.end()) countedIndex_ = -1;
    hasMadeRecord = true;
    return Answer::kDone;
  }
  Answer Replace(Place place, std::string_view record) {
    // Only the data changes. The key has to stay as it is, since keys_ views it and is ordered by
    // it.
    place->data = record;
    current_ = place;
    hasMadeRecord = false;
    return Answer::kDone;
  }

  Records records_;
  std::map<std::string_view, Place> keys_;
  Place current_ = records_.end();  // the record last read or written
  Place counted_;                   // a record whose index is known
  // Index of counted_, or -1 if counted_ must not be used, as after a removal.
  int64_t countedIndex_ = -1;
  bool extracted_ = false;
  bool missed_ = false;  // a READ has looked in vain for a key after it
  Snapshot noted_{records_.end()};
  std::vector<std::weak_ptr<Snapshot>> kept_;  // positions to which restorers lead
  std::string printed_;
};

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<MemoryChannel>(in, opening);
}

}  // namespace

constinit const ChannelKind kMemoryKind = {.names = {"*memory*"},
                                           .open = Open,
                                           .code = {0, 0, 'M'},
                                           .hasKeys = true,
                                           .hasLines = true,
                                           .isPrivate = true};

}  // namespace vlt
