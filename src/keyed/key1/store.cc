/*
 * Holds what both kinds of "key]" stores share: the header, the checks on reading blocks, and the
 * order in which changes are saved. header_ is the working copy, committed_ the header as last
 * read or written, and before_ the one from the start of the statement. WriteChanges puts out
 * blocks and header, after which ChangesWritten makes the working copy the committed one.
 */
#include "keyed/key1/store.h"

#include <algorithm>

#include "keyed/common/named_items.h"
#include "keyed/key1/file.h"

namespace vlt {
namespace {

// The system's pages are no smaller, and shadow pages must not be either: a bank would then have more entries than fit
// into it.
constexpr uint32_t kSmallestPage = 4096;

constexpr uint64_t kMostData = uint64_t{1} << 31 | 0x10000;

// Rounds up to whole blocks: 1024 gives 4096, 1536 gives 4608, and 8192 stays.
uint32_t PageSizeFor(uint32_t blockSize) {
  return (kSmallestPage + blockSize - 1) / blockSize * blockSize;
}

}  // namespace

Key1Store::Key1Store(const KeyedHost& host, BlockCache& cache, const Key1Header& header,
                     uint32_t firstPage)
    : DiskStore(host, cache, header.BlockSize(), Numbers::kOffsets, {Key1Header::kSize, {256}},
                firstPage, PageSizeFor(header.BlockSize()), kMostData),
      header_(header) {}

// A file that continues in others doesn't say how long it is itself. But such a file has blocks, and never ends
// together with one of the system's pages.
uint64_t Key1Store::EndIn(std::string_view header) const {
  Key1Header now;
  header.copy(now.bytes, Key1Header::kSize);
  return now.Segments() > 0 ? 0 : now.Get(Key1Header::kEnd);
}

uint64_t Key1Store::RoomIn(std::string_view header) const {
  Key1Header now;
  header.copy(now.bytes, Key1Header::kSize);
  const uint32_t records = now.Get(Key1Header::kSizeHint);
  // Without an expected number of records there is no size to plan for.
  if (records == 0) return 0;
  KeyedDefinition definition = now.Definition();
  definition.records = static_cast<int32_t>(records);
  return ExpectedSize(definition, now.BlockSize());
}

bool Key1Store::LoadHeader() {
  Key1Header now;
  if (ReadBytes(0, now.bytes, Key1Header::kSize) < Key1Header::kSize) Fail(Error::FileIo);
  bool changed = !(now == committed_);
  header_ = committed_ = now;
  // An old root is moved to key 0 in the working copy only. committed_ keeps the bytes as read, so
  // the next comparison with the file still holds.
  if (uint32_t root = now.Get(Key1Header::kOldRoot)) {
    header_.SetRoot(0, root);
    header_.Set(Key1Header::kOldRoot, 0);
  }
  return changed;
}

void Key1Store::ReadBlock(uint32_t number, Block& block) {
  if (Read(number, block.bytes, BlockSize()) < BlockSize()) Fail(kBlockCutOff);
  // The number is compared before deciphering, so it must be readable in the stored form.
  if (block.Number() != number) Fail(kForeignBlock);
  Decipher(block);
}

void Key1Store::WriteBlocks() {
  for (const Block* block : Dirty()) WriteBlock(*block);
}

void Key1Store::WriteChanges() {
  header_.CountUpdate();
  WriteBlocks();
  // The first 8 bytes of the file are left alone. The header follows the blocks that it refers to.
  WriteBytes(8, header_.bytes + 8, Key1Header::kSize - 8);
}

void Key1Store::ChangesWritten() {
  committed_ = header_;
  AllWritten();
}

void Key1Store::SetKeys(const FileKeys& keys) {
  header_.SetKeys(keys);
  // Keys that no longer exist lose their roots here and their names below. Names that are already
  // right aren't written again.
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
  // The items are copied out first, since ClearBlocks gives up the blocks that hold them. They are
  // then written into new blocks.
  uint32_t first = FirstItem(BlockKind::kItems);
  std::vector<std::string> items;
  LinkedItemList old(*this, BlockKind::kItems, first);
  while (auto item = old.Read(static_cast<int>(items.size()))) items.emplace_back(*item);

  ClearBlocks();
  first = 0;
  LinkedItemList chain(*this, BlockKind::kItems, first);
  for (size_t i = 0; i < items.size(); ++i) chain.Write(static_cast<int>(i), items[i]);
  SetFirstItem(BlockKind::kItems, first);
}

void Key1Store::BeginStatement() {
  DiskStore::BeginStatement();
  before_ = header_;
}

void Key1Store::UndoStatement() {
  DiskStore::UndoStatement();
  // The header must go back together with the blocks, because it holds their roots, chains and
  // end.
  header_ = before_;
}

}  // namespace vlt
