#include "keyed/keyed_file.h"

#include <algorithm>
#include <utility>

namespace vlt {

KeyedFile::KeyedFile(KeyedFiles& all, std::shared_ptr<OpenKeyedFile> shared, File file)
    : all_(all),
      shared_(std::move(shared)),
      rules_(shared_->rules),
      file_(std::move(file)),
      positions_(shared_->trees.size()) {
  if (!file_.ReadOnly()) ++shared_->writers;
}

KeyedFile::~KeyedFile() {
  try {
    Close();
  } catch (const ValueError&) {
    // Callers that want to know the error call Close before.
  }
}

void KeyedFile::Close() {
  if (!shared_) return;
  ReleaseRecordLock();
  using Remaining = KeyedStore::Remaining;
  const bool mayWrite = !file_.ReadOnly();
  Store().Close(file_, shared_.use_count() == 1                ? Remaining::kNone
                       : shared_->writers > (mayWrite ? 1 : 0) ? Remaining::kWriters
                                                               : Remaining::kReaders);
  if (mayWrite) --shared_->writers;
  file_.Close();
  shared_.reset();
}

uint64_t KeyedFile::Records() {
  return Store().Read(file_, false, [this] { return Store().Records(); });
}

bool KeyedFile::IsFull() const {
  int32_t limit = Definition().records;
  return limit > 0 && !all_.settings.anyNumberOfRecords &&
         Store().Records() >= static_cast<uint32_t>(limit);
}

// --- Locks

void KeyedFile::ReleaseRecordLock() {
  standing_.comesAgain = false;
  if (!hasRecordLock_) return;
  hasRecordLock_ = false;
  if (!isAlone_) {
    file_.Unlock({heldAddress_});
    CallNext(heldAddress_);
    *shared_->givenBack = heldAddress_;
  }
  if (isHeldNoted_) Store().ForgetHeldRecord();
  isHeldNoted_ = false;
}

void KeyedFile::CallNext(uint32_t address) {
  if (Store().HasWaiters()) Store().WakeWaiters(RecordQueue::Next(file_, address));
}

// A channel that was woken, but only reads or gives up, leaves the record to others and wakes the next one.
void KeyedFile::LeaveQueue() {
  const std::optional<uint32_t> address = queue_.Leave(file_);
  if (address && !(hasRecordLock_ && heldAddress_ == *address)) CallNext(*address);
}

KeyedAnswer KeyedFile::LockRecord(uint32_t address, Lock lock) {
  if (hasRecordLock_ && heldAddress_ == address)
    return lock == Lock::kTakeAnother ? KeyedAnswer::kBusy : KeyedAnswer::kDone;
  ReleaseRecordLock();
  const KeyedAnswer answer = TryToLock(address, lock);
  if (answer != KeyedAnswer::kBusy || queue_.IsInFor(address)) return answer;
  LeaveQueue();
  queue_.Join(file_, address);
  return answer;
}

bool KeyedFile::WaitInQueue(int milliseconds) {
  const uint32_t news = Store().WakeCount();
  if (queue_.IsTurn(file_)) return true;
  Store().WaitForWake(news, std::min(milliseconds, queue_.RetryDelay()), queue_.WakeBit());
  return false;
}

KeyedAnswer KeyedFile::TryToLock(uint32_t address, Lock lock) {
  if (lock == Lock::kNone) return KeyedAnswer::kDone;
  if (Takes(lock) && queue_.IsInFor(address) && !queue_.IsTurn(file_)) return KeyedAnswer::kBusy;
  // A channel that has just unlocked the record lets others go first, but only once: they may have been stopped, and
  // not come at all.
  if (Takes(lock) && !isAlone_ && !queue_.IsIn() && address == *shared_->givenBack &&
      RecordQueue::IsLongAwaited(file_, address)) {
    *shared_->givenBack = 0;
    return KeyedAnswer::kBusy;
  }
  if (Takes(lock)) {
    isHeldNoted_ = !isAlone_ && Store().NoteHeldRecord();
    hasRecordLock_ = isAlone_ || file_.TryLock({address}, LockKind::kExclusive);
    heldAddress_ = address;
    if (hasRecordLock_) return KeyedAnswer::kDone;
    if (isHeldNoted_) Store().ForgetHeldRecord();
    isHeldNoted_ = false;
    return KeyedAnswer::kBusy;
  }
  if (isAlone_) return KeyedAnswer::kDone;
  if (lock == Lock::kTestToRead && !Store().MayHaveHeldRecords()) return KeyedAnswer::kDone;
  LockKind kind = lock == Lock::kTestToRead ? LockKind::kShared : LockKind::kExclusive;
  return file_.IsLocked({address}, kind) ? KeyedAnswer::kBusy : KeyedAnswer::kDone;
}

// --- Keys

void KeyedFile::MakeKey(int key, const Record& record, KeyValue& value) const {
  KeyRules rules = rules_;
  rules.separator = record.separator;
  BuildKey(Key(key), rules, record.View(),
           HasSuffix(key) ? std::optional(record.number) : std::nullopt, value);
}

std::string KeyedFile::TextOf(int key, const KeyPath& path) const {
  return KeyText(Key(key), rules_, Tree(key).Key(path), HasSuffix(key));
}

std::string KeyedFile::TextOf(int key, const Record& record) const {
  KeyValue value;
  MakeKey(key, record, value);
  return KeyText(Key(key), rules_, value.bytes, HasSuffix(key));
}

std::string KeyedFile::StoredKey(int key) const {
  if (!standing_.isCurrent || key >= Keys()) return {};
  KeyValue value;
  MakeKey(key, *last_, value);
  return std::string(value.bytes, value.Length() + 1);
}

// Converts a program's key to the form of the stored ones, without the bytes that make them unique. After the first
// `converted` bytes come zeros, so that the key sorts before whatever records have there.
void KeyedFile::ConvertWanted(int key, std::string_view wanted, uint32_t converted, KeyUse use,
                              KeyValue& value) const {
  std::memset(value.bytes, 0, Tree(key).KeyLength() + 1);
  wanted.copy(value.bytes + 1, wanted.size());
  value.SetLength(static_cast<uint32_t>(wanted.size()));
  ConvertKey(Key(key), value, converted, use);
}

// Returns true if the path leads to an entry with this key, of any record.
bool KeyedFile::Search(int key, const KeyValue& value, KeyPath& path) const {
  const KeyTree& tree = Tree(key);
  if (tree.Find(value, path)) return true;
  if (!HasSuffix(key) || !tree.Settle(path)) return false;
  const char* found = tree.Key(path);
  return static_cast<uint8_t>(found[0]) == value.Length() + kKeySuffix &&
         std::memcmp(found + 1, value.bytes + 1, value.Length()) == 0;
}

// Returns true if there is a record with the wanted key. Otherwise the path leads to the place of the first record
// whose key begins with it. In a descending or signed segment, zeros in place of the missing bytes would sort after
// records that have some there.
bool KeyedFile::FindWantedAs(KeyUse use, const RecordChoice& choice, Located& at) const {
  const int key = choice.keyNumber;
  const FileKey& definition = Key(key);
  const uint32_t width = definition.Width(), given = static_cast<uint32_t>(choice.key->size());
  if (given > width) Fail(Error::Length);
  if (!choice.isBegin || definition.SegmentsIn(given).width == width) {
    const bool isWhole = rules_.padded || (key == 0 && !all_.settings.partialFirstKey);
    ConvertWanted(key, *choice.key, isWhole ? width : given, use, at.wanted);
    if (rules_.padded) at.wanted.SetLength(width);
    if (Search(key, at.wanted, at.path)) return true;
    if (!isWhole || !definition.Has(kDescending | kSigned | kReversed)) return false;
  }

  // Records with exactly these segments come before others that only begin with them. The missing bytes of a number
  // that is stored in reverse are its highest digits.
  const auto [segments, endsReversed] = definition.SegmentsIn(given);
  ConvertWanted(key, *choice.key, segments, use, at.wanted);
  Tree(key).Find(at.wanted, at.path);
  const bool isThere = Tree(key).Settle(at.path) &&
                       std::memcmp(Tree(key).Key(at.path) + 1, at.wanted.bytes + 1, segments) == 0;
  if (!isThere && !endsReversed) ConvertWanted(key, *choice.key, given, use, at.wanted);
  return Search(key, at.wanted, at.path);
}

// The byte $FF can be a letter of a name, or mean "after all letters". A record with exactly this key decides. For the
// beginning of a range, a record whose key begins with it is enough, unless the other place comes before it.
bool KeyedFile::FindWanted(const RecordChoice& choice, Located& at) const {
  const bool isThere = FindWantedAs(KeyUse::kMatch, choice, at);
  const int key = choice.keyNumber;
  if ((isThere && !choice.isBegin) || choice.key->find('\xFF') == std::string_view::npos ||
      !Key(key).Has(kUpper | kLower | kPlainLetters))
    return isThere;
  Located place;
  const bool isPlaceThere = FindWantedAs(KeyUse::kPlace, choice, place);
  if (choice.isBegin &&
      std::memcmp(at.wanted.bytes + 1, place.wanted.bytes + 1, Key(key).Width()) <= 0 &&
      Tree(key).Settle(at.path) &&
      std::memcmp(Tree(key).Key(at.path) + 1, at.wanted.bytes + 1, choice.key->size()) == 0)
    return isThere;
  at = place;
  return isPlaceThere;
}

// --- Positions

// Leads to the entry at which the key stands, or to where it was or would be. Returns true if that entry exists.
bool KeyedFile::AtPosition(int key, KeyPath& path) const {
  const Position& position = positions_[static_cast<size_t>(key)];
  bool isOwn = position.stamp == stamp_;
  if (isOwn && position.version == Store().TreeVersion()) {
    path = position.path;
    return position.found;
  }
  if (isOwn && position.hasKey) return Tree(key).Find(position.key, path);
  if (MayHaveOtherSeparator(*last_) && FindEntry(key, *last_, path)) return true;
  KeyValue value;
  MakeKey(key, *last_, value);
  return Tree(key).Find(value, path);
}

// Finds the next entry. If isHeld, that is the one at which the key stands.
bool KeyedFile::FindNext(int key, bool isHeld, KeyPath& path) const {
  if (standing_.isBeyondEnd) return false;
  if (!standing_.isThere && positions_[static_cast<size_t>(key)].stamp != stamp_)
    return Tree(key).First(path);
  return AtPosition(key, path) && !isHeld ? Tree(key).Next(path) : Tree(key).Settle(path);
}

void KeyedFile::SetPosition(int key, const KeyPath& path, bool found, const KeyValue* value) {
  Position& position = positions_[static_cast<size_t>(key)];
  if (position.hasKey && position.stamp == left_.stamp && left_.key < 0) {
    left_.key = key;
    left_.position = position;
  }
  position.stamp = stamp_;
  position.found = found;
  position.path = path;
  position.version = Store().TreeVersion();
  position.hasKey = value != nullptr;
  if (value) position.key = *value;
}

// Makes the record last_, so that all keys stand at it.
void KeyedFile::StandAt(RecordRoom& record, bool isCurrent) {
  if (std::exchange(isNoted_, false)) {
    left_.last.swap(last_);
    left_.stamp = stamp_;
    left_.key = -1;
  }
  last_.swap(record);
  standing_ = {.isThere = true, .isCurrent = isCurrent};
  ++stamp_;
}

std::shared_ptr<const KeyedFile::Snapshot> KeyedFile::MarkedPosition(bool anyway) {
  if (isNoted_ && !anyway) return nullptr;
  const bool isThere = std::exchange(isNoted_, false);
  auto snapshot = std::make_shared<Snapshot>();
  const uint64_t stamp = isThere ? stamp_ : left_.stamp;
  if (isThere) {
    *snapshot = {*last_, standing_, {}};
    snapshot->standing.comesAgain = left_.standing.comesAgain;
  } else {
    *snapshot = {*left_.last, left_.standing, {}};
    if (left_.key >= 0) snapshot->positions.emplace_back(left_.key, left_.position);
  }
  for (int key = 0; key < Keys(); ++key) {
    const Position& position = positions_[static_cast<size_t>(key)];
    if (position.hasKey && position.stamp == stamp) snapshot->positions.emplace_back(key, position);
  }
  return snapshot;
}

// A record that the channel has locked remains locked until the channel reads or writes another one.
void KeyedFile::GoBack(const Snapshot& snapshot) {
  *last_ = snapshot.last;
  standing_ = snapshot.standing;
  ++stamp_;
  for (const auto& [key, position] : snapshot.positions) {
    if (key >= Keys()) continue;  // the key was dropped
    positions_[static_cast<size_t>(key)] = position;
    positions_[static_cast<size_t>(key)].stamp = stamp_;
  }
}

// --- Finding a record

// The bytes at an address that a program names need not be a record, even if they look like one.
bool KeyedFile::LoadIfRecord(uint32_t address) {
  KeyPath path;
  try {
    if (!Load(address, 0, path, *next_)) return false;
  } catch (const ValueError& e) {
    if (e.error != kRecordTooLong && e.error != kExternalKeyTooLong) throw;
    return false;
  }
  return HasSuffix(0) || (FindEntry(0, *next_, path) && Tree(0).Record(path) == address);
}

KeyedAnswer KeyedFile::Locate(const RecordChoice& choice, Located& at) {
  int key = choice.keyNumber;
  const KeyTree& tree = Tree(key);
  at.found = false;
  if (choice.index) {
    if (IsKeysOnly()) Fail(Error::NotAllowed);
    at.address = Store().AddressAt(*choice.index);
    if (at.address == 0 || !LoadIfRecord(at.address)) return KeyedAnswer::kMissing;
    KeyValue value;
    MakeKey(key, *next_, value);
    at.found = tree.Find(value, at.path);
    return KeyedAnswer::kDone;
  }
  if (choice.recordNumber > 0) {
    at.found = tree.Nth(choice.recordNumber - 1, at.path);
  } else if (choice.key) {
    at.found = FindWanted(choice, at);
    if (!at.found) return KeyedAnswer::kMissing;
  } else {
    at.found = FindNext(key, ComesAgain(), at.path);
  }
  if (!at.found) return KeyedAnswer::kEnd;
  at.address = tree.Record(at.path);
  if (EndsInSequence(key)) std::memcpy(at.wanted.bytes, tree.Key(at.path), tree.KeyLength() + 1);
  return KeyedAnswer::kDone;
}

// In a file that holds only keys, records have no data.
bool KeyedFile::Load(uint32_t address, int key, const KeyPath& path, Record& record) const {
  record.address = address;
  record.separator = rules_.separator;
  if (IsKeysOnly()) {
    record.externalKey = TextOf(key, path);
    return true;
  }
  StoredRecord stored;
  if (!shared_->records->Read(address, stored)) return false;
  record.number = stored.number;
  record.externalKey = stored.view.externalKey;
  record.data = stored.view.data;
  return true;
}

// Programs that read in the order of a key usually continue to do so. Records that were written in another order lie
// far apart, and waiting for memory would take longer than everything else.
void KeyedFile::AnnounceNext(int key, const KeyPath& path) const {
  using Step = RecordStore::Step;
  auto [inBlock, atPlace, record] = Tree(key).RecordsAhead(path, {12, 8, 4});
  if (inBlock) shared_->records->Announce(inBlock, Step::kBlock);
  if (atPlace) shared_->records->Announce(atPlace, Step::kPlace);
  if (record) shared_->records->Announce(record, Step::kRecord);
}

KeyedAnswer KeyedFile::Fetch(const RecordChoice& choice, Lock lock, std::string_view& data) {
  Located at;
  if (!NamesARecord(choice)) Store().ReadsOn();
  KeyedAnswer answer = Store().Read(file_, Takes(lock), [&] {
    KeyedAnswer found = Locate(choice, at);
    if (found != KeyedAnswer::kDone) return found;
    if (!NamesARecord(choice)) AnnounceNext(choice.keyNumber, at.path);
    if (!Load(at.address, choice.keyNumber, at.path, *next_)) return KeyedAnswer::kMissing;
    if (IsKeysOnly()) return KeyedAnswer::kDone;
    if (at.found) LearnSeparator(choice.keyNumber, at.path, *next_);
    return LockRecord(at.address, lock);
  });
  if (answer == KeyedAnswer::kBusy) return answer;
  LeaveQueue();  // also if the record has gone
  standing_.isBeyondEnd = false;
  if (answer != KeyedAnswer::kDone || !Takes(lock)) ReleaseRecordLock();
  if (answer == KeyedAnswer::kDone) {
    StandAt(next_, true);
    if (at.found)
      SetPosition(choice.keyNumber, at.path, true,
                  EndsInSequence(choice.keyNumber) ? &at.wanted : nullptr);
    data = last_->data;
  } else if (answer == KeyedAnswer::kMissing && choice.key && !choice.staysOnMiss) {
    SetPosition(choice.keyNumber, at.path, false, &at.wanted);
    standing_.isCurrent = false;
  }
  return answer;
}

KeyedAnswer KeyedFile::Read(const RecordChoice& choice, std::string_view& data, bool heedLocks) {
  return Fetch(choice, heedLocks ? Lock::kTestToRead : Lock::kNone, data);
}

KeyedAnswer KeyedFile::Extract(const RecordChoice& choice, std::string_view& data, bool isLocked) {
  return Fetch(choice, isLocked ? Lock::kTakeAnother : Lock::kTake, data);
}

void KeyedFile::Skip(int keyNumber, int entries) {
  KeyTree& tree = Tree(keyNumber);
  KeyPath path;
  KeyValue value;
  int left = entries;
  bool isThere = Store().Read(file_, false, [&] {
    bool found = AtPosition(keyNumber, path);
    for (left = entries; left != 0; left -= entries > 0 ? 1 : -1) {
      // From a place without an entry, the first step leads to the entry after it.
      if (entries < 0 ? !tree.Previous(path) : !(found ? tree.Next(path) : tree.Settle(path))) {
        std::memset(value.bytes + 1, entries < 0 ? 0 : 0xFF, tree.KeyLength());
        value.SetLength(entries < 0 ? 0 : tree.KeyLength());
        tree.Find(value, path);
        return false;
      }
      found = true;
    }
    if (found) std::memcpy(value.bytes, tree.Key(path), tree.KeyLength() + 1);
    return found;
  });
  SetPosition(keyNumber, path, isThere, &value);
  // After a move to one step before the first record, that record comes next.
  standing_.isBeyondEnd = !isThere && left != -1;
}

// --- Functions

template <typename Step>
KeyedAnswer KeyedFile::Ask(const RecordChoice& choice, Step step) {
  if (!NamesARecord(choice)) Store().ReadsOn();
  return Store().Read(file_, false, [&] {
    Located at;
    KeyedAnswer found = Locate(choice, at);
    return found == KeyedAnswer::kDone ? step(at) : found;
  });
}

KeyedAnswer KeyedFile::NextKey(const RecordChoice& choice, std::string& key) {
  return Ask(choice, [&](Located& at) {
    if (!at.found) return KeyedAnswer::kMissing;
    key = TextOf(choice.keyNumber, at.path);
    return KeyedAnswer::kDone;
  });
}

KeyedAnswer KeyedFile::NextKey(const RecordChoice& choice, int keyNumber, std::string& key) {
  return Ask(choice, [&](Located& at) {
    if (!Load(at.address, choice.keyNumber, at.path, *next_)) return KeyedAnswer::kMissing;
    key = TextOf(keyNumber, *next_);
    return KeyedAnswer::kDone;
  });
}

KeyedAnswer KeyedFile::CurrentKey(int keyNumber, std::string& key) {
  if (HasNoKeys()) return KeyedAnswer::kEnd;
  if (!standing_.isCurrent) return KeyedAnswer::kMissing;
  key = TextOf(keyNumber, *last_);
  return KeyedAnswer::kDone;
}

KeyedAnswer KeyedFile::KeyAfterNext(const RecordChoice& choice, std::string& key) {
  int number = choice.keyNumber;
  auto step = [&](KeyPath& path, bool further) {
    if (further && !Tree(number).Next(path)) return KeyedAnswer::kEnd;
    key = TextOf(number, path);
    return KeyedAnswer::kDone;
  };
  if (NamesARecord(choice)) return Ask(choice, [&](Located& at) { return step(at.path, true); });
  return Store().Read(file_, false, [&] {
    KeyPath path;
    if (!FindNext(number, false, path)) return KeyedAnswer::kEnd;
    return step(path, !ComesAgain());
  });
}

KeyedAnswer KeyedFile::PreviousKey(const RecordChoice& choice, std::string& key) {
  int number = choice.keyNumber;
  auto step = [&](KeyPath& path) {
    if (!Tree(number).Previous(path)) return KeyedAnswer::kEnd;
    key = TextOf(number, path);
    return KeyedAnswer::kDone;
  };
  if (NamesARecord(choice)) return Ask(choice, [&](Located& at) { return step(at.path); });
  if (standing_.isBeyondEnd) return KeyedAnswer::kEnd;
  return Store().Read(file_, false, [&] {
    KeyPath path;
    if (!standing_.isThere && positions_[static_cast<size_t>(number)].stamp != stamp_)
      return KeyedAnswer::kEnd;
    bool isThere = AtPosition(number, path);
    if (!isThere || ComesAgain() || !all_.settings.previousIsLast) return step(path);
    key = TextOf(number, path);
    return KeyedAnswer::kDone;
  });
}

KeyedAnswer KeyedFile::FirstKey(int keyNumber, std::string& key) {
  if (HasNoKeys()) return KeyedAnswer::kEnd;
  return Store().Read(file_, false, [&] {
    KeyPath path;
    if (!Tree(keyNumber).First(path)) return KeyedAnswer::kEnd;
    key = TextOf(keyNumber, path);
    return KeyedAnswer::kDone;
  });
}

KeyedAnswer KeyedFile::LastKey(int keyNumber, std::string& key) {
  if (HasNoKeys()) return KeyedAnswer::kEnd;
  return Store().Read(file_, false, [&] {
    KeyPath path;
    if (!Tree(keyNumber).Last(path)) return shared_->noLastKey;
    key = TextOf(keyNumber, path);
    return KeyedAnswer::kDone;
  });
}

KeyedAnswer KeyedFile::Index(const RecordChoice& choice, uint32_t& index) {
  if (IsKeysOnly()) Fail(Error::NotAllowed);
  return Ask(choice, [&](Located& at) {
    index = Store().IndexOf(at.address);
    return KeyedAnswer::kDone;
  });
}

KeyedAnswer KeyedFile::RecordNumber(const RecordChoice& choice, uint64_t& number) {
  return Ask(choice, [&](Located& at) {
    if (!at.found) return KeyedAnswer::kMissing;
    number = Tree(choice.keyNumber).IndexOf(at.path) + 1;
    return KeyedAnswer::kDone;
  });
}

}  // namespace vlt
