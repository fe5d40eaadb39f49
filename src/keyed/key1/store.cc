#include "keyed/key1/store.h"

#include <algorithm>

#include "keyed/common/named_items.h"

namespace vlt {
namespace {

constexpr Region kHeaderLock{256};

}  // namespace

Key1Store::Key1Store(const KeyedHost& host, BlockCache& cache, const Key1Header& header)
    : DiskStore(host, cache, header.BlockSize(), Numbers::kOffsets, kHeaderLock, Reading::kLocked),
      header_(header) {}

bool Key1Store::LoadHeader(bool locked) {
  Key1Header now;
  if (CurrentFile().Read(0, now.bytes, Key1Header::kSize) < Key1Header::kSize) Fail(Error::FileIo);
  bool changed = !(now == committed_);
  header_ = committed_ = now;
  if (uint32_t root = now.Get(Key1Header::kOldRoot)) {
    header_.SetRoot(0, root);
    header_.Set(Key1Header::kOldRoot, 0);
  }
  if (locked) Recover();
  return changed;
}

// Puts an end to an update that a process left half done. Whoever may not write, or shares the file
// with other readers just now, sees the old bytes over the new ones instead.
void Key1Store::Recover() {
  File& file = CurrentFile();
  if (!undo_.IsOpen()) undo_.Open(file);
  undo_.Load(committed_);
  if (undo_.HasImages() && !file.ReadOnly() && TryKeepAllOut()) PutBack();
}

void Key1Store::PutBack() {
  if (!undo_.HasImages()) return;
  undo_.ForEachImage([this](uint32_t address, std::string_view bytes) {
    Place place = PlaceOf(address);
    place.file->Write(place.offset, bytes);
  });
  undo_.Void();
}

size_t Key1Store::ReadBytes(uint32_t address, char* to, size_t size) {
  Place from = PlaceOf(address);
  size_t got = from.file->Read(from.offset, to, size);
  if (!undo_.HasImages()) return got;
  undo_.ForEachImage([&](uint32_t imageAddress, std::string_view bytes) {
    Place image = PlaceOf(imageAddress);
    if (image.file != from.file) return;
    uint64_t begin = std::max(from.offset, image.offset);
    uint64_t end = std::min(from.offset + got, image.offset + bytes.size());
    if (begin < end) bytes.copy(to + (begin - from.offset), end - begin, begin - image.offset);
  });
  return got;
}

void Key1Store::ReadBlock(uint32_t number, Block& block) {
  if (ReadBytes(number, block.bytes, BlockSize()) < BlockSize()) Fail(kBlockCutOff);
  if (block.Number() != number) Fail(kForeignBlock);
  Decipher(block);
}

void Key1Store::ListChanges(std::vector<ChangedBytes>& changes) {
  for (const Block* block : Dirty()) changes.push_back(ChangeOf(*block));
}

void Key1Store::WriteChanges() {
  if (isWriting_) {  // a disk that was full, or worse, kept the last one from its end
    undo_.Load(committed_);
    PutBack();
    isWriting_ = false;
  }
  header_.CountUpdate();
  changes_.clear();
  ListChanges(changes_);
  std::sort(changes_.begin(), changes_.end(),
            [](const ChangedBytes& a, const ChangedBytes& b) { return a.address < b.address; });

  undo_.Begin(committed_);
  std::string old;
  for (const ChangedBytes& change : changes_) {
    const char* before = change.before;
    if (!before) {
      // Behind the end of the file there were zeros, and must be: blocks among records are known by
      // their first bytes.
      old.assign(change.size, '\0');
      ReadBytes(change.address, old.data(), change.size);
      before = old.data();
    }
    undo_.Add(change.address, {before, change.size});
  }
  undo_.Write();

  isWriting_ = true;
  for (const ChangedBytes& change : changes_) {
    Place place = PlaceOf(change.address);
    place.file->Write(place.offset, change.block ? Encipher(*change.block) : change.now,
                      change.size);
  }
  CurrentFile().Write(8, header_.bytes + 8, Key1Header::kSize - 8);
  isWriting_ = false;
  // Only an emptied file can have the same header again, since that sets back the counter.
  if (header_ == committed_) undo_.Void();
  committed_ = header_;
  AllWritten();
}

void Key1Store::SetKeys(const FileKeys& keys) {
  header_.SetKeys(keys);
  for (size_t key = keys.size(); key < Key1Header::kMostKeys; ++key)
    SetRoot(static_cast<int>(key), 0);
  NamedItems items(*this);
  for (size_t key = 0; key < Key1Header::kMostKeys; ++key) {
    std::string_view name = key < keys.size() ? std::string_view(keys[key].name) : "";
    if (items.KeyName(key) != name) items.SetKeyName(key, name);
  }
}

void Key1Store::ClearBlocks() {
  header_.Clear();
}

void Key1Store::Clear() {
  uint32_t first = FirstItem(BlockKind::kItems);
  std::vector<std::string> items;
  ItemChain old(*this, BlockKind::kItems, first);
  while (auto item = old.Read(static_cast<int>(items.size()))) items.emplace_back(*item);

  ClearBlocks();
  first = 0;
  ItemChain chain(*this, BlockKind::kItems, first);
  for (size_t i = 0; i < items.size(); ++i) chain.Write(static_cast<int>(i), items[i]);
  SetFirstItem(BlockKind::kItems, first);
}

// The last one to leave takes the undo file away. Newcomers look for it under the header lock only, so
// none can come upon a file that is just being erased.
void Key1Store::Close(File& file, bool isLast) {
  DiskStore::Close(file, isLast);
  if (!isLast || !undo_.IsOpen() || file.ReadOnly()) return;
  if (!file.TryLock(kHeaderLock, LockKind::kExclusive)) return;
  if (!file.IsShared()) {
    LoadHeader(true);
    undo_.Erase(file);
  }
  file.Unlock(kHeaderLock);
}

void Key1Store::BeginStatement() {
  DiskStore::BeginStatement();
  before_ = header_;
}

void Key1Store::UndoStatement() {
  DiskStore::UndoStatement();
  header_ = before_;
}

}  // namespace vlt
