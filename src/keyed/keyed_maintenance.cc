// Operations on a keyed file as a whole.
#include <algorithm>
#include <numeric>
#include <unordered_set>

#include "base/scoped_value.h"
#include "keyed/common/block_records.h"
#include "keyed/common/file_password.h"
#include "keyed/common/named_items.h"
#include "keyed/formats.h"

namespace vlt {

bool KeyedFile::TryLockExclusive() {
  if (isAlone_) return true;
  if (file_ && !file_.TryLockExclusive()) return false;  // a file in memory has only one channel
  Store().BeginExclusive(file_);
  isAlone_ = true;
  return true;
}

void KeyedFile::UnlockExclusive() {
  if (!isAlone_ || !file_) return;
  Store().EndExclusive();
  isAlone_ = false;
  file_.UnlockExclusive();
}

void KeyedFile::CommitTogether(const std::vector<KeyedFile*>& files,
                               const std::function<void()>& commitOthers) {
  std::vector<DiskStore*> stores;
  for (KeyedFile* file : files) {
    auto* store = dynamic_cast<DiskStore*>(&file->Store());
    if (store && std::find(stores.begin(), stores.end(), store) == stores.end())
      stores.push_back(store);
  }
  DiskStore::CommitTogether(stores, commitOthers);
}

void KeyedFile::Purge() {
  if (!isAlone_) Fail(Error::MustLock);
  if (file_.ReadOnly()) Fail(Error::NotAllowed);
  ReleaseRecordLock();
  Store().Empty(file_);
  standing_.isThere = standing_.isCurrent = false;
  ++stamp_;
}

// --- Keys

namespace {

// The entries of a key before they stand in its tree: one after the other, each with the address of its record before
// it.
class KeyEntries {
 public:
  explicit KeyEntries(uint32_t keyLength) : size_(keyLength + 1 + kAddress) {}

  void Add(const KeyValue& key, uint32_t address) {
    AppendBig<uint32_t>(bytes_, address);
    bytes_.append(key.bytes, size_ - kAddress);
  }

  // Sorts as in a tree: by all bytes, then by length; equal entries in the order in which they were added.
  void Sort() {
    order_.resize(bytes_.size() / size_);
    std::iota(order_.begin(), order_.end(), 0);
    std::sort(order_.begin(), order_.end(), [this](uint32_t a, uint32_t b) {
      const char *left = At(a), *right = At(b);
      int difference = std::memcmp(left + 1, right + 1, size_ - kAddress - 1);
      if (difference != 0) return difference < 0;
      return left[0] != right[0] ? static_cast<uint8_t>(left[0]) < static_cast<uint8_t>(right[0])
                                 : a < b;
    });
  }

  size_t Count() const { return order_.size(); }
  uint32_t Address(size_t i) const { return ReadBig<uint32_t>(At(order_[i]) - kAddress); }
  void Get(size_t i, KeyValue& key) const {
    std::memcpy(key.bytes, At(order_[i]), size_ - kAddress);
  }

 private:
  static constexpr uint32_t kAddress = 4;

  const char* At(uint32_t i) const { return &bytes_[size_t{i} * size_ + kAddress]; }

  uint32_t size_;
  std::string bytes_;
  std::vector<uint32_t> order_;
};

}  // namespace

// Puts each readable record into draft_, in the order of the file, and calls `take`. Returns the number of blocks and
// records that can't be read.
template <typename Take>
uint64_t KeyedFile::DraftEachRecord(Damaged damaged, Take take) {
  for (uint32_t address = 0; (address = shared_->records->Next(address, damaged)) != 0;) {
    Store().ReleaseBlocks();
    try {
      if (!Load(address, 0, {}, *draft_)) continue;
    } catch (const ValueError& e) {
      damaged.PassOver(e);
      continue;
    }
    LearnSeparator(*draft_);
    take();
  }
  return damaged.count;
}

// Runs inside an update, so a kill leaves the old tree. Inserting entries in their order is fast and makes the tree
// dense.
RebuiltKey KeyedFile::BuildKeyTree(int key, const RebuildProgress& progress) {
  if (IsKeysOnly() && Store().Records() > 0) Fail(Error::NotAllowed);
  Store().CheckEnd();
  RebuiltKey result;
  KeyTree& tree = Tree(key);
  KeyEntries entries(tree.KeyLength());
  KeyValue value, last;
  uint64_t expected = std::max<uint64_t>(Store().Records(), 1), seen = 0;
  bool isSequence = EndsInSequence(key);
  int shown = -1;
  result.damaged = DraftEachRecord({}, [&] {
    if (isSequence) draft_->number = static_cast<uint32_t>(seen + 1);
    MakeKey(key, *draft_, value);
    if (!value.Empty() || key == 0) entries.Add(value, draft_->address);
    int percent = static_cast<int>(std::min<uint64_t>(++seen * 100 / expected, 99));
    if (progress && percent != shown) progress(shown = percent);
  });
  if (isSequence)
    Store().SetLastNumber(std::max(Store().LastNumber(), static_cast<uint32_t>(seen)));

  tree.Clear();
  entries.Sort();
  uint32_t suffix = HasSuffix(key) ? kKeySuffix : 0;
  bool isUnique = suffix == 0 || Key(key).Has(kUnique);
  KeyPath path;
  for (size_t i = 0; i < entries.Count(); ++i) {
    entries.Get(i, value);
    if (isUnique && i > 0 && value.bytes[0] == last.bytes[0] &&
        std::memcmp(value.bytes + 1, last.bytes + 1, value.Length() - suffix) == 0)
      result.duplicates.push_back(Store().IndexOf(entries.Address(i)));
    tree.Find(value, path);
    tree.Insert(path, value, entries.Address(i));
    last = value;
  }
  result.entries = entries.Count();
  std::sort(result.duplicates.begin(), result.duplicates.end());
  return result;
}

RebuiltKey KeyedFile::RebuildKey(int key, const RebuildProgress& progress) {
  if (file_.ReadOnly()) Fail(Error::NotAllowed);
  ReleaseRecordLock();
  return Store().Update(file_, [&] { return BuildKeyTree(key, progress); });
}

uint64_t KeyedFile::ReadAll(const std::function<void(const RecordView&, int separator)>& take) {
  // Otherwise a piece may have only a part of its record.
  auto* const blocks =
      Definition().longRecords ? nullptr : dynamic_cast<BlockRecords*>(shared_->records.get());
  return Store().Read(file_, true, [&] {
    std::unordered_set<uint32_t> continuations;
    const auto noteContinuations = [&] {
      for (uint32_t at = draft_->address; (at = blocks->UseOf(at).rest) != 0;)
        continuations.insert(at);
    };
    const uint64_t damaged = DraftEachRecord({.isDiskTrusted = false}, [&] {
      if (blocks) noteContinuations();
      take(draft_->View(), draft_->separator);
    });
    if (!blocks || damaged == 0) return damaged;
    // A piece without its head contains the whole record, unless the record has several pieces. Earlier versions create
    // such records, which are longer than the record size.
    const ScopedValue reading(blocks->readsPieces, true);
    DraftEachRecord({.isDiskTrusted = false}, noteContinuations);
    DraftEachRecord({.isDiskTrusted = false}, [&] {
      if (!continuations.contains(draft_->address) && blocks->UseOf(draft_->address).rest == 0)
        take(draft_->View(), draft_->separator);
    });
    return damaged;
  });
}

void KeyedFile::CountOnFrom(KeyedFile& other) {
  // A higher one is damage, and would soon leave no numbers.
  constexpr uint32_t kMostLikely = INT32_MAX;
  const uint32_t last =
      other.Store().Read(other.file_, false, [&] { return other.Store().LastNumber(); });
  if (last > kMostLikely) return;
  Store().Update(file_, [&] {
    Store().SetLastNumber(std::max(Store().LastNumber(), last));
    return true;
  });
}

// `change` sees the new definitions. After an error, the old ones are valid again.
void KeyedFile::ChangeKeys(FileKeys keys, const std::function<void()>& change) {
  if (!isAlone_ || file_.ReadOnly()) Fail(Error::NotAllowed);
  for (size_t i = 0; i < keys.size(); ++i)
    for (size_t other = 0; other < i; ++other)
      if (!keys[i].name.empty() && keys[i].name == keys[other].name) Fail(Error::Key);
  ReleaseRecordLock();
  FileKeys& now = shared_->definition.keys;
  std::swap(now, keys);
  try {
    Store().Update(file_, [&] {
      change();
      return true;
    });
  } catch (...) {
    std::swap(now, keys);
    DefineTrees(*shared_);
    throw;
  }
  positions_.assign(now.size(), {});
  ++stamp_;
}

void KeyedFile::AddKey(const FileKey& key, const RebuildProgress& progress) {
  FileKeys keys = Definition().keys;
  keys.push_back(key);
  keys.back().name.resize(std::min(key.name.size(), LongestKeyName()));
  ChangeKeys(keys, [&] {
    Store().SetKeys(keys);
    DefineTrees(*shared_);
    BuildKeyTree(Keys() - 1, progress);
  });
}

void KeyedFile::DropKey(int key) {
  FileKeys keys = Definition().keys;
  if (key < 1 || key >= Keys()) Fail(Error::Key);
  keys.erase(keys.begin() + key);
  ChangeKeys(keys, [&] {
    Tree(key).Clear();
    for (int i = key; i + 1 < Keys(); ++i) Store().SetRoot(i, Store().Root(i + 1));
    Store().SetKeys(keys);
    DefineTrees(*shared_);
  });
}

void KeyedFile::NameKey(int key, std::string_view name) {
  FileKeys keys = Definition().keys;
  if (key < 0 || key >= Keys()) Fail(Error::Key);
  keys[static_cast<size_t>(key)].name = name.substr(0, LongestKeyName());
  ChangeKeys(keys, [&] { Store().SetKeys(keys); });
}

void KeyedFile::SetJournaled(bool on) {
  Store().Update(file_, [&] {
    Store().SetJournaled(on);
    return true;
  });
}

// --- Items

std::optional<std::string> KeyedFile::ReadItem(int n) {
  return Store().Read(file_, false, [&]() -> std::optional<std::string> {
    NamedItems items(Store());
    if (auto item = items.Read(n)) return std::string(*item);
    return std::nullopt;
  });
}

// Throws Error::NotAllowed if an item is not the program's to replace. Without the item with the password, the data of
// an encrypted file are lost, and without the item with its name, a key is found only by its number.
static void CheckReplace(std::string_view item, std::string_view content) {
  if (item.starts_with(kPasswordTag) || content.starts_with(kPasswordTag) ||
      (NamedItems::NamedKey(item) && !NamedItems::NamedKey(content)))
    Fail(Error::NotAllowed);
}

bool KeyedFile::WriteItem(int n, std::string_view content) {
  if (file_.ReadOnly()) Fail(Error::NotAllowed);
  FileKeys& keys = shared_->definition.keys;
  auto named = NamedItems::NamedKey(content);
  if (named && named->first >= keys.size()) named.reset();
  FileKeys after = keys;
  if (named) after[named->first].name = named->second.substr(0, LongestKeyName());
  bool isDone = Store().Update(file_, [&] {
    NamedItems items(Store());
    CheckReplace(items.Read(n).value_or(""), content);
    if (!items.Write(n, content)) return false;
    // In the older format, the names of keys are read from the items. The other formats keep them apart.
    if (named && Definition().format != KeyedFormat::kKey1) Store().SetKeys(after);
    return true;
  });
  if (isDone) keys = std::move(after);
  return isDone;
}

bool KeyedFile::RemoveItem(int n) {
  if (file_.ReadOnly()) Fail(Error::NotAllowed);
  return Store().Update(file_, [&] {
    NamedItems items(Store());
    if (items.Read(n).value_or("").starts_with(kPasswordTag)) Fail(Error::NotAllowed);
    return items.Remove(n);
  });
}

}  // namespace vlt
