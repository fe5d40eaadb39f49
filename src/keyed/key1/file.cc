#include "keyed/key1/file.h"

#include <algorithm>

#include "keyed/common/block_records.h"
#include "keyed/common/named_items.h"
#include "keyed/key1/mapped_store.h"
#include "keyed/key1/slot_records.h"

namespace vlt {
namespace {

constexpr uint32_t kPageHead = 10;  // of a data block with one record
// A longer external key leaves no bit in its length byte to mark a piece.
constexpr uint32_t kLongestKeyOfPiece = 127;
constexpr uint32_t kUsualBlock = 4096;
constexpr uint32_t kLargestBlock = 32768;  // for records, whose offsets have 15 bits
constexpr uint32_t kBlockUnit = 1024;
constexpr uint32_t kMostEntries = 255;
constexpr uint64_t kLargestFile = 0x7FFF0000;

uint32_t RoundUp(uint32_t n, uint32_t unit) {
  return (n + unit - 1) / unit * unit;
}

RecordShape ShapeOf(const KeyedDefinition& d) {
  return {d.recordSize, d.externalKeyLength, d.packing, d.longRecords};
}

// Slots are never packed, but have the room that packing might take.
uint32_t SlotSizeOf(const KeyedDefinition& d) {
  uint32_t spare = d.packing == Packing::kZlib ? 32 : d.packing == Packing::kRuns ? 1 : 0;
  return d.externalKeyLength + 3 + d.recordSize + spare;
}

// Returns the smallest size of a block with room for a full record. isContinued: and for the address of a piece.
uint32_t LeastBlock(const KeyedDefinition& d, bool isContinued) {
  RecordShape shape = ShapeOf(d);
  shape.isLong |= isContinued;
  return BlockRecords::LargestSize(shape) + kPageHead;
}

// A full record must fit into a block. Apart from that, blocks are no larger than 255 entries take in the key that
// needs the least.
uint32_t BlockSizeFor(const KeyedDefinition& d) {
  uint32_t needed = 0;
  if (d.anyLength && d.recordSize > 0)
    needed = RoundUp(LeastBlock(d, LeastBlock(d, true) <= kLargestBlock), kBlockUnit);
  uint32_t size = std::max(d.blockSizeKb * kBlockUnit, needed);
  if (d.blockSizeKb == 0) {
    size = std::max(kUsualBlock, needed);
    for (size_t i = 0; i < d.keys.size(); ++i) {
      uint32_t entry = d.keys[i].Width() + (i == 0 ? 5 : 9);
      uint32_t enough = entry * kMostEntries / kBlockUnit * kBlockUnit;
      if (enough < size && enough >= needed) size = enough;
    }
  }
  if (size > kLargestBlock) Fail(Error::Range);
  return size;
}

std::string EmptyBlock(BlockKind kind, uint32_t number, uint32_t size) {
  std::string bytes(size, '\0');
  Block{.bytes = bytes.data()}.SetHead(kind, number);
  return bytes;
}

std::shared_ptr<OpenKeyedFile> WithStore(const Key1Header& header, const KeyedHost& host,
                                         BlockCache& cache) {
  auto open = std::make_shared<OpenKeyedFile>();
  const KeyedDefinition& d = open->definition = header.Definition();
  if (d.anyLength) {
    auto store = std::make_unique<Key1MappedStore>(host, cache, header);
    RecordShape shape = ShapeOf(d);
    // Another program may begin to continue records in pieces while this one has the file open.
    shape.isLong |= CanKeepPlaces(d, header.BlockSize());
    open->records = std::make_unique<BlockRecords>(*store, shape);
    open->store = std::move(store);
  } else {
    auto store = std::make_unique<Key1SlotStore>(host, cache, header, SlotSizeOf(d));
    open->records = std::make_unique<SlotRecords>(*store, ShapeOf(d));
    open->store = std::move(store);
  }
  return open;
}

}  // namespace

bool CanKeepPlaces(const KeyedDefinition& d, uint32_t blockSize) {
  return d.anyLength && d.recordSize > 0 && d.externalKeyLength <= kLongestKeyOfPiece &&
         LeastBlock(d, true) <= blockSize;
}

// A block for each key, and those that the expected records will fill.
uint64_t ExpectedSize(const KeyedDefinition& d, uint32_t blockSize) {
  uint64_t records = static_cast<uint64_t>(std::abs(int64_t{d.records}));
  uint64_t blocks = d.keys.size();
  if (!d.anyLength)
    return Key1Header::kFirstBlock + blocks * blockSize +
           records * (d.recordSize ? SlotSizeOf(d) : 0);
  ++blocks;
  if (d.recordSize > 0) {
    uint32_t usual = d.externalKeyLength + d.recordSize / 4 + 3;
    blocks += records / std::max((blockSize - kBlockHead) / (usual + 2), 1u) + 1;
  }
  return Key1Header::kFirstBlock + blocks * blockSize;
}

void CreateKey1(File& file, const KeyedDefinition& definition, uint32_t stamp) {
  uint32_t blockSize = BlockSizeFor(definition);
  Key1Header header;
  header.SetDefinition(definition, blockSize);
  if (CanKeepPlaces(definition, blockSize)) header.KeepPlaces();
  header.Set(Key1Header::kStamp, stamp);

  uint64_t size = ExpectedSize(definition, blockSize);
  if (size > kLargestFile) {
    if (!definition.anyLength) Fail(Error::CannotExtend);
    size = 0x70000000;
  }
  if (definition.records != 0) file.Resize(size);

  uint32_t end = Key1Header::kFirstBlock;
  if (definition.anyLength) {
    std::string map = EmptyBlock(BlockKind::kMap, end, blockSize);
    map[kBlockHead] = static_cast<char>(BlockKind::kMap);
    file.Write(end, map);
    end += blockSize;
  } else {
    header.Set(Key1Header::kFree, end);
    for (size_t left = definition.keys.size(); left > 0; end += blockSize) {
      std::string block = EmptyBlock(BlockKind::kFree, end, blockSize);
      if (--left > 0) WriteBig<uint32_t>(&block[kBlockHead], end + blockSize);
      file.Write(end, block);
    }
  }
  header.Set(Key1Header::kEnd, end);
  file.Write(0, header.bytes, Key1Header::kSize);

  const FileKeys& keys = definition.keys;
  if (std::all_of(keys.begin(), keys.end(), [](auto& key) { return key.name.empty(); })) return;
  KeyedHost nobody;
  BlockCache cache;
  std::shared_ptr<OpenKeyedFile> open = WithStore(header, nobody, cache);
  open->store->Update(file, [&] {
    open->store->SetKeys(keys);
    return true;
  });
}

std::shared_ptr<OpenKeyedFile> OpenKey1(File& file, const KeyedHost& host, BlockCache& cache) {
  Key1Header header;
  if (file.Read(0, header.bytes, Key1Header::kSize) < Key1Header::kSize) Fail(Error::FileIo);
  header.Check();
  std::shared_ptr<OpenKeyedFile> open = WithStore(header, host, cache);
  KeyedDefinition& d = open->definition;
  if (d.anyLength && (header.BlockSize() > kLargestBlock ||
                      (d.recordSize > 0 && LeastBlock(d, false) > header.BlockSize())))
    Fail(Error::FileType);
  open->store->Read(file, false, [&] {
    // The header in the data themselves may be some moments old.
    Key1Header& now = static_cast<Key1Store&>(*open->store).Header();
    now.Check();
    d = now.Definition();
    NamedItems items(*open->store);
    for (size_t key = 0; key < d.keys.size(); ++key) d.keys[key].name = items.KeyName(key);
    return true;
  });
  return open;
}

}  // namespace vlt
