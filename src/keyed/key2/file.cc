/*
 * Turns a definition into a new file, and a file back into a definition with a store and records
 * to work on. Creation checks the keys, chooses a block size, writes block 0 and two copies of the
 * first map directly, and then adds the key definitions through a Key2Store, as an ordinary
 * update. Opening needs the header before it can make a store, and the store before it can read
 * the newest header and the key definitions.
 */
#include "keyed/key2/file.h"

#include <algorithm>

#include "keyed/common/block_records.h"
#include "keyed/common/item_chain.h"
#include "keyed/key2/store.h"

namespace vlt {
namespace {

constexpr uint32_t kSmallestBlockKb = 4;
constexpr uint32_t kLargestBlockKb = 63;
// Both counts are stored in one byte. With 255 keys, the roots begin at 2048 - 4 * 255 = 1028,
// still behind the fixed fields of block 0.
constexpr size_t kMostSegments = 255;
constexpr size_t kMostKeys = 255;
constexpr size_t kNameLength = 24;

constexpr uint32_t kFirstMap = 1;
constexpr uint32_t kSecondMap = 2;

RecordShape ShapeOf(const KeyedDefinition& d) {
  return {d.recordSize, d.externalKeyLength, d.packing, d.longRecords, true};
}

// Takes the size asked for, but at least 4 KB, and raises it for large records: a record size of
// 9000 exceeds 4 * 1000, so it leads to 9 KB. Then it is raised again if a full record needs more.
// What does not fit into 63 KB fails with Error::Range.
uint32_t BlockSizeFor(const KeyedDefinition& d) {
  uint32_t kb = std::max(d.blockSizeKb, kSmallestBlockKb);
  if (d.recordSize > kb * 1000) kb = (d.recordSize + 999) / 1000;
  // A full record must fit into a block with its slot.
  uint32_t needed = BlockRecords::LargestSize(ShapeOf(d)) + 10;
  kb = std::min(std::max(kb, (needed + 1023) / 1024), kLargestBlockKb);
  if (needed > kb * 1024) Fail(Error::Range);
  return kb * 1024;
}

void CheckKeys(FileKeys& keys) {
  if (keys.empty() || keys.size() > kMostKeys) Fail(Error::Key);
  for (size_t i = 0; i < keys.size(); ++i) {
    FileKey& key = keys[i];
    if (key.segments.empty() || key.segments.size() > kMostSegments || key.Width() > kWidestKey)
      Fail(Error::Key);
    // Names are cut before they are compared, so two that differ only behind the 24th character
    // count as duplicates. Empty names may repeat.
    key.name = key.name.substr(0, kNameLength);
    for (size_t other = 0; other < i; ++other)
      if (!key.name.empty() && keys[other].name == key.name) Fail(Error::Key);
  }
}

// Writes block 0 and the first map of a file that has nothing else yet.
void WriteEmptyFile(File& file, const Key2Header& header) {
  std::string first(header.blockSize, '\0');
  header.Pack().copy(first.data(), Key2Header::kFixedSize);
  Key2Area area(header.keys);
  area.SetHighestBlock(kSecondMap);
  area.AddGroup(kHasFree);
  area.Bytes().copy(&first[area.Offset()], area.Bytes().size());
  file.Write(0, first);

  std::string bytes(header.blockSize, '\0');
  Block map{.bytes = bytes.data(), .size = header.blockSize};
  // Each copy of the map has entries for both, in use and at their own places. The other entries
  // stay zero, which means free, at the place of the block's own number.
  for (uint32_t copy : {kFirstMap, kSecondMap}) {
    char* entry = map.Body() + 4 * (copy - kFirstMap);
    WriteBig<uint32_t>(entry, static_cast<uint32_t>(BlockKind::kMap) << 24 | copy);
  }
  for (uint32_t copy : {kFirstMap, kSecondMap}) {
    map.SetHead(BlockKind::kMap, copy);
    file.Write(uint64_t{copy} * header.blockSize, bytes);
  }
}

}  // namespace

void CreateKey2(File& file, const KeyedDefinition& definition, uint32_t stamp) {
  FileKeys keys = definition.keys;
  CheckKeys(keys);
  Key2Header header;
  header.recordSize = definition.recordSize;
  // A negative number of records is only a hint: -5000 gives no limit and a size hint of 5000,
  // while 5000 gives 5000 for both.
  header.recordLimit = static_cast<uint32_t>(std::max(definition.records, 0));
  header.sizeHint = static_cast<uint32_t>(std::abs(definition.records));
  header.externalKeyLength = definition.externalKeyLength;
  header.stamp = stamp;
  header.blockSize = BlockSizeFor(definition);
  header.journaled = definition.journaled;
  header.paddedKeys = definition.paddedKeys;
  header.separator = definition.separator;
  header.packedRuns = definition.packing == Packing::kRuns;
  header.packedZlib = definition.packing == Packing::kZlib;
  header.longRecords = definition.longRecords;
  header.wideOffsets = definition.format == KeyedFormat::kKey2Wide;
  header.keys = static_cast<uint32_t>(keys.size());
  for (const FileKey& key : keys) {
    header.longestKey = std::max(header.longestKey, key.Width() + kKeySuffix);
    header.segments += static_cast<uint32_t>(key.segments.size());
  }
  WriteEmptyFile(file, header);

  KeyedHost nobody;
  BlockCache cache;
  Key2Store store(nobody, cache, header);
  store.Update(file, [&] {
    // The list begins empty, at address 0. Its first address goes into the header after the
    // definitions are written.
    uint32_t first = 0;
    LinkedItemList definitions(store, BlockKind::kDefinitions, first);
    for (uint32_t i = 0; i < header.keys; ++i)
      definitions.Write(static_cast<int>(i), PackKey2Definition(keys[i], i));
    store.SetFirstItem(BlockKind::kDefinitions, first);
    return true;
  });
}

std::shared_ptr<OpenKeyedFile> OpenKey2(File& file, const KeyedHost& host, BlockCache& cache) {
  std::string front = file.Read(0, Key2Header::kFixedSize);
  auto store = std::make_unique<Key2Store>(host, cache, Key2Header::Unpack(front));
  // The header in the data themselves may be some moments old.
  std::string newest = store->Read(file, false, [&] {
    std::string bytes(Key2Header::kFixedSize, '\0');
    store->ReadBytes(0, bytes.data(), bytes.size());
    return bytes;
  });
  Key2Header header = Key2Header::Unpack(newest);
  // The block size and the number of keys are fixed when a store is made, so a store made from old
  // bytes is replaced.
  if (newest != front) store = std::make_unique<Key2Store>(host, cache, header);
  auto shared = std::make_shared<OpenKeyedFile>();
  KeyedDefinition& d = shared->definition;
  d.format = header.wideOffsets ? KeyedFormat::kKey2Wide : KeyedFormat::kKey2;
  d.externalKeyLength = header.externalKeyLength;
  d.recordSize = header.recordSize;
  d.records = static_cast<int32_t>(header.recordLimit);
  d.blockSizeKb = header.blockSize / 1024;
  d.separator = header.separator;
  d.paddedKeys = header.paddedKeys;
  d.journaled = header.journaled;
  d.correctsKeys = header.correctsKeys;
  d.packing = header.packedZlib   ? Packing::kZlib
              : header.packedRuns ? Packing::kRuns
                                  : Packing::kNone;
  d.longRecords = header.longRecords;
  d.enciphered = header.enciphered;
  // Refuses a header whose largest record would not fit into one of its own blocks.
  if (BlockRecords::LargestSize(ShapeOf(d)) > header.blockSize) Fail(Error::FileType);

  store->Read(file, false, [&] {
    // Cleared here and not outside, so that another run of this function cannot add the keys
    // twice.
    d.keys.clear();
    LinkedItemList definitions(*store, BlockKind::kDefinitions, header.firstDefinition);
    for (uint32_t i = 0; i < header.keys; ++i) {
      std::optional<std::string_view> item = definitions.Read(static_cast<int>(i));
      if (!item) Fail(kSlotOutside);
      d.keys.push_back(UnpackKey2Definition(*item));
    }
    return true;
  });
  shared->numbersRecords = true;
  shared->noLastKey = KeyedAnswer::kMissing;
  shared->records = std::make_unique<BlockRecords>(*store, ShapeOf(d));
  // The pointer is given away last, since *store is used until here. The object itself does not
  // move, so its address stays the same.
  shared->store = std::move(store);
  return shared;
}

}  // namespace vlt
