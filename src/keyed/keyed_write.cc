// Writing and removing records. Everything that can refuse a statement, or ask the user, comes before the first change.
#include <algorithm>

#include "keyed/common/auto_number.h"
#include "keyed/keyed_file.h"

namespace vlt {

// Thrown if a statement may continue only with the user's consent. The user is asked while others can work.
struct KeyedFile::MissingKey {};

// Runs the work as an update. Then the record that the channel had locked is unlocked, unless keepLock is set. That
// holds also if the statement fails, but not if others keep the file busy, since then the statement is retried.
template <typename Work>
KeyedAnswer KeyedFile::Change(bool keepLock, Work work) {
  KeyedAnswer answer = KeyedAnswer::kBusy;
  try {
    mayCorrectKeys_ = Definition().correctsKeys || !confirmCorrection_;
    try {
      answer = Store().Update(file_, work);
    } catch (const MissingKey&) {
      const Record draft = *draft_;
      confirmCorrection_();
      *draft_ = draft;
      mayCorrectKeys_ = true;
      answer = Store().Update(file_, work);
    }
  } catch (const ValueError& e) {
    if (!keepLock && e.error != Error::Busy) ReleaseRecordLock();
    throw;
  } catch (...) {
    ReleaseRecordLock();
    throw;
  }
  if (answer == KeyedAnswer::kBusy) return answer;
  LeaveQueue();
  if (!keepLock) ReleaseRecordLock();
  return answer;
}

// Sets the external key: that of the record that IND= names, the one that the program passes, or that of the locked
// record.
void KeyedFile::SetExternalKey(const RecordChoice& choice) {
  draft_->externalKey.clear();
  if (!Definition().HasExternalKey()) {
    if (choice.key) Fail(Error::NotAllowed);
    return;
  }
  if (choice.index) {
    draft_->externalKey = next_->externalKey;
  } else if (choice.key) {
    draft_->externalKey = *choice.key;
  } else if (hasRecordLock_) {
    draft_->externalKey = last_->externalKey;
  } else {
    Fail(Error::NotAllowed);
  }
  if (draft_->externalKey.size() > Definition().externalKeyLength) Fail(Error::Length);
  if (rules_.padded) draft_->externalKey.resize(Definition().externalKeyLength);
}

// Fills in the automatic numbers. If the record already contains a higher number, that becomes the last one.
KeyedAnswer KeyedFile::FillNumbers(uint32_t number, bool exists, uint32_t& last) {
  for (const FileKey& key : Definition().keys) {
    for (const KeySegment& segment : key.segments) {
      if (!(segment.options & kAutoNumber)) continue;
      AutoField field(segment, rules_, draft_->externalKey, draft_->data);
      uint64_t present = field.Number();
      if (present != 0) {
        last = std::max(last, static_cast<uint32_t>(present));
      } else if (exists) {
        return KeyedAnswer::kDuplicate;
      } else if (number == 0 || !field.Fill(number)) {
        return KeyedAnswer::kEnd;
      }
    }
  }
  return KeyedAnswer::kDone;
}

// Returns true if a key that must be unique already belongs to another record.
bool KeyedFile::IsTaken(int key, bool exists) const {
  if (!Key(key).Has(kUnique)) return false;
  KeyValue value, old;
  BuildKey(Key(key), rules_, draft_->View(), std::nullopt, value);
  if (value.Empty()) return false;
  if (exists) {
    BuildKey(Key(key), rules_, next_->View(), std::nullopt, old);
    if (std::memcmp(value.bytes, old.bytes, Key(key).Width() + 1) == 0) return false;
  }
  KeyPath path;
  return Search(key, value, path) && !(exists && Tree(key).Record(path) == next_->address);
}

// Tries the separators with which a record's keys may have been built until one is right, and leaves that one in the
// record.
template <typename Test>
bool KeyedFile::FindSeparator(Record& record, Test isRight) const {
  if (isRight()) return true;
  if (!MayHaveOtherSeparator(record)) return false;
  const int before = record.separator;
  for (const char separator : PossibleSeparators(record.data)) {
    record.separator = static_cast<uint8_t>(separator);
    if (isRight()) return true;
  }
  record.separator = before;
  return false;
}

// Detects the separator by the entry that has led to the record.
void KeyedFile::LearnSeparator(int key, const KeyPath& entry, Record& record) const {
  if (!MayHaveOtherSeparator(record) || EndsInSequence(key)) return;
  FindSeparator(record, [&] {
    KeyValue value;
    MakeKey(key, record, value);
    return std::memcmp(value.bytes, Tree(key).Key(entry), Tree(key).KeyLength() + 1) == 0;
  });
}

// The same for a record that no entry has led to. If one key is damaged, another one may show the separator.
void KeyedFile::LearnSeparator(Record& record) const {
  if (!MayHaveOtherSeparator(record)) return;
  for (int key = 0; key < Keys() && record.separator == rules_.separator; ++key) {
    try {
      KeyPath path;
      FindEntry(key, record, path);
    } catch (const ValueError&) {
    }
  }
}

// Finds an entry that was built with another separator than the one in which the record ends: ADD KEY uses that of its
// own program if the other keys don't show which one is right.
bool KeyedFile::FindMisbuiltEntry(int key, const Record& record, KeyPath& path) const {
  if (Definition().separator != kUsualSeparator || record.data.empty()) return false;
  KeyRules rules = rules_;
  return std::ranges::any_of(PossibleSeparators(record.data), [&](char separator) {
    rules.separator = static_cast<uint8_t>(separator);
    KeyValue value;
    BuildKey(Key(key), rules, record.View(),
             HasSuffix(key) ? std::optional(record.number) : std::nullopt, value);
    return Tree(key).Find(value, path) && Tree(key).Record(path) == record.address;
  });
}

// Finds the entry of a record that is in the file. Earlier versions built keys without large numbers.
bool KeyedFile::FindEntry(int key, Record& record, KeyPath& path) const {
  KeyValue value;
  // With a wrong separator, a key without a suffix may be that of another record.
  const bool isOwn = HasSuffix(key) || !MayHaveOtherSeparator(record);
  const bool isThere = FindSeparator(record, [&] {
    MakeKey(key, record, value);
    return Tree(key).Find(value, path) && (isOwn || Tree(key).Record(path) == record.address);
  });
  if (isThere) return true;
  if (rules_.separator >= 0)
    return key > 0 && !MayHaveOtherSeparator(record) && FindMisbuiltEntry(key, record, path);
  KeyRules old = rules_;
  old.oldNumbers = true;
  BuildKey(Key(key), old, record.View(),
           HasSuffix(key) ? std::optional(record.number) : std::nullopt, value);
  return Tree(key).Find(value, path);
}

// Throws MissingKey if an old key isn't in its place: an earlier fault has lost it.
void KeyedFile::CheckOldKeys(bool isRemoved) {
  if (mayCorrectKeys_) return;
  for (int key = 1; key < Keys(); ++key) {
    KeyValue old, value;
    MakeKey(key, *next_, old);
    if (old.Empty()) continue;
    if (!isRemoved) {
      BuildKey(Key(key), rules_, draft_->View(),
               HasSuffix(key) ? std::optional(next_->number) : std::nullopt, value);
      if (std::memcmp(value.bytes, old.bytes, Tree(key).KeyLength() + 1) == 0) continue;
    }
    KeyPath path;
    if (!FindEntry(key, *next_, path)) throw MissingKey{};
  }
}

void KeyedFile::RemoveEntry(int key, Record& record) {
  KeyPath path;
  if (FindEntry(key, record, path)) Tree(key).Remove(path);
}

// path: the place of a new record in key 0.
void KeyedFile::UpdateKeys(bool exists, KeyPath& path) {
  const bool isOldKnown = exists && !MayHaveOtherSeparator(*next_);
  for (int key = 0; key < Keys(); ++key) {
    KeyTree& tree = Tree(key);
    KeyValue value, old;
    MakeKey(key, *draft_, value);
    if (!exists && key == 0) {
      tree.Insert(path, value, draft_->address);
      continue;
    }
    if (exists) {
      MakeKey(key, *next_, old);
      const bool isSame = std::memcmp(value.bytes, old.bytes, tree.KeyLength() + 1) == 0;
      if (isSame && isOldKnown && (draft_->address == next_->address || value.Empty())) continue;
      if (isSame && tree.Find(value, path)) {
        tree.SetRecord(path, draft_->address);
        continue;
      }
      if (!isOldKnown || (!isSame && (!old.Empty() || key == 0))) RemoveEntry(key, *next_);
    }
    if (value.Empty() && key != 0) continue;
    if (tree.Find(value, path)) {
      tree.SetRecord(path, draft_->address);
    } else {
      tree.Insert(path, value, draft_->address);
    }
  }
}

KeyedAnswer KeyedFile::WriteRecord(const RecordChoice& choice, const WriteOptions& options) {
  KeyedStore& store = Store();
  Located at;
  if (choice.index) {
    KeyedAnswer found = Locate({.index = choice.index}, at);
    if (found != KeyedAnswer::kDone) return found;
  }
  SetExternalKey(choice);
  KeyValue first;
  KeyPath path;
  MakeKey(0, *draft_, first);
  bool exists = Tree(0).Find(first, path);
  if (choice.index) {
    if (exists && Tree(0).Record(path) != at.address) return KeyedAnswer::kDuplicate;
    exists = true;
  } else if (exists) {
    at.address = Tree(0).Record(path);
  }
  if (exists && options.wanted == WriteOptions::kNew) return KeyedAnswer::kDuplicate;
  if (!exists && options.wanted == WriteOptions::kExisting) return KeyedAnswer::kMissing;

  uint32_t number = store.LastNumber() + 1, last = exists ? number - 1 : number;
  if (shared_->hasAutoNumbers) {
    KeyedAnswer filled = FillNumbers(number, exists, last);
    if (filled != KeyedAnswer::kDone) return filled;
    MakeKey(0, *draft_, first);
    if (!exists && Tree(0).Find(first, path)) return KeyedAnswer::kDuplicate;
  }
  if (draft_->data.size() > Definition().recordSize && !Definition().longRecords &&
      !(options.anyLength && store.KeepsPlaces()))
    Fail(Error::Refused);
  if (exists) {
    if (all_.settings.lockToReplace && !(hasRecordLock_ && heldAddress_ == at.address))
      Fail(Error::NotAllowed);
    if (LockRecord(at.address, Lock::kTestToWrite) == KeyedAnswer::kBusy) return KeyedAnswer::kBusy;
    if (!Load(at.address, 0, path, *next_)) Fail(kSlotOutside);
  } else if (IsFull()) {
    return KeyedAnswer::kEnd;
  }
  for (int key = 1; key < Keys(); ++key)
    if (IsTaken(key, exists)) return KeyedAnswer::kDuplicate;
  if (exists) {
    CheckOldKeys(false);
    if (observer_) observer_->BeforeReplace(next_->View());
  }

  if (!IsKeysOnly()) {
    draft_->address = exists ? shared_->records->Replace(at.address, draft_->View())
                             : shared_->records->Add(draft_->View(), number);
    draft_->number = !shared_->numbersRecords ? draft_->address : exists ? next_->number : number;
  }
  UpdateKeys(exists, path);
  if (!exists) store.SetRecords(store.Records() + 1);
  hasMadeRecord_ = !exists;
  if (last != store.LastNumber()) store.SetLastNumber(last);
  if (options.keepLock && LockRecord(draft_->address, Lock::kTake) != KeyedAnswer::kDone)
    Fail(Error::Busy);
  return KeyedAnswer::kDone;
}

KeyedAnswer KeyedFile::Write(const RecordChoice& choice, std::string_view data,
                             const WriteOptions& options) {
  if (HasSuffix(0)) Fail(Error::NotAllowed);
  draft_->data = data;
  draft_->separator = rules_.separator;
  KeyedAnswer answer = Change(options.keepLock, [&] { return WriteRecord(choice, options); });
  if (answer != KeyedAnswer::kDone) return answer;
  StandAt(draft_, true);
  if (observer_) observer_->AfterWrite(last_->View());
  return answer;
}

KeyedAnswer KeyedFile::RemoveRecord(const RecordChoice& choice) {
  KeyedStore& store = Store();
  Located at;
  if (NamesARecord(choice) || IsKeysOnly()) {
    RecordChoice byFirst = choice;
    byFirst.keyNumber = 0;
    KeyedAnswer found = Locate(byFirst, at);
    if (found != KeyedAnswer::kDone) return found;
  } else if (standing_.isCurrent) {
    KeyValue first;
    MakeKey(0, *last_, first);  // others may have written the record since, and moved it
    if (!Tree(0).Find(first, at.path) && !FindEntry(0, *last_, at.path))
      return KeyedAnswer::kMissing;
    at.address = Tree(0).Record(at.path);
  } else {
    return KeyedAnswer::kMissing;
  }
  if (!Load(at.address, 0, at.path, *next_)) Fail(kSlotOutside);
  if (LockRecord(at.address, Lock::kTestToWrite) == KeyedAnswer::kBusy) return KeyedAnswer::kBusy;
  CheckOldKeys(true);
  if (observer_) observer_->BeforeRemove(next_->View());

  for (int key = 0; key < Keys(); ++key) RemoveEntry(key, *next_);
  if (!IsKeysOnly()) shared_->records->Remove(at.address);
  store.SetRecords(store.Records() - 1);
  return KeyedAnswer::kDone;
}

KeyedAnswer KeyedFile::Remove(const RecordChoice& choice) {
  if (HasSuffix(0)) Fail(Error::NotAllowed);
  KeyedAnswer answer = Change(false, [&] { return RemoveRecord(choice); });
  if (answer == KeyedAnswer::kDone) StandAt(next_, false);
  return answer;
}

}  // namespace vlt
