/*
 * Hands out blocks from a file, or from a row of segment files, using maps that hold one byte per
 * block of a group. Allocate searches the maps for a free entry, lengthens the last segment or
 * adds a map or segment when there is none, and enters the block's kind. DataBlockFor and
 * RoomChanged use the same entries to place records. The header holds the end of the last segment
 * and two hints where searches begin. Block numbers carry their segment, so IsBefore must compare
 * them and PlaceOf turns them into file places.
 */
#include "keyed/key1/mapped_store.h"

#include <algorithm>

#include "keyed/common/slot_page.h"
#include "keyed/key1/file.h"
#include "platform/followed_links.h"
#include "platform/native_mark.h"
#include "platform/sibling_file.h"

namespace vlt {
namespace {

bool IsData(uint8_t type) {
  return type == Key1MappedStore::kRoom || type == Key1MappedStore::kFull;
}

// This many blocks may turn out to be too full before a new one is made.
constexpr int kMostMisses = 8;

constexpr uint64_t kLargestFile = 0x7FFF0000;

const std::string kSegmentMagic = NativeMark("seg");
const std::string kLinkMagic = NativeMark("lnk");
constexpr size_t kLinkEnd = 68;
constexpr int kMostLinks = 10;
constexpr uint32_t kMostSegments = 31;

}  // namespace

Key1MappedStore::Key1MappedStore(const KeyedHost& host, BlockCache& cache, const Key1Header& header)
    : Key1Store(host, cache, header, Key1Header::kFirstBlock),
      perMap_(BodySize()),
      segmentSize_(host.segmentSize) {}

// --- Where blocks lie

uint64_t Key1MappedStore::PlaceOf(uint32_t number) const {
  // With blocks of 1024 bytes, the number kFirstBlock + 2560 leaves 512 beyond whole blocks: that
  // is segment 2, at an offset 512 lower than the number. A segment that the header doesn't count
  // is refused before any file is touched.
  uint32_t segment = SegmentOf(number);
  if (segment > header_.Segments()) Fail(kSegmentFile);
  return uint64_t{segment} << kFileShift | OffsetOf(number);
}

// Rounds down to the first block of the group. With 1024-byte blocks a map has 1018 entries, so a
// group spans 1042432 bytes; the block at first + 1043456 belongs to the map at first + 1042432.
uint32_t Key1MappedStore::MapOf(uint32_t number) const {
  uint32_t first = FirstOf(SegmentOf(number)), group = perMap_ * BlockSize();
  return first + (number - first) / group * group;
}

// Returns where the blocks of a segment end. The last segment still grows.
uint64_t Key1MappedStore::EndOf(uint32_t segment) {
  // The header keeps the end of the last segment only. AddSegment brings each earlier one to its
  // full length, so its size can be used instead.
  if (segment == header_.Segments()) return OffsetOf(header_.Get(Key1Header::kEnd));
  return segment == 0 ? DataSize() : FileOf(segment).Size();
}

// In the order of the file; 0 after the last.
uint32_t Key1MappedStore::BlockAfter(uint32_t number) {
  uint32_t segment = SegmentOf(number);
  // The next block must fit as a whole, and its end lies two block sizes behind this offset.
  if (OffsetOf(number) + 2 * uint64_t{BlockSize()} <= EndOf(segment)) return number + BlockSize();
  return segment < header_.Segments() ? FirstOf(segment + 1) : 0;
}

uint32_t Key1MappedStore::MapAfter(uint32_t map) {
  uint32_t segment = SegmentOf(map);
  uint64_t group = uint64_t{perMap_} * BlockSize();
  if (OffsetOf(map) + group < EndOf(segment)) return map + static_cast<uint32_t>(group);
  return segment < header_.Segments() ? FirstOf(segment + 1) : 0;
}

// Plain comparison works only within a segment. The first block of segment 1 is kFirstBlock + 256,
// a lower number than the second block of segment 0, yet it lies behind all of segment 0.
bool Key1MappedStore::IsBefore(uint32_t a, uint32_t b) const {
  uint32_t segmentA = SegmentOf(a), segmentB = SegmentOf(b);
  return segmentA != segmentB ? segmentA < segmentB : a < b;
}

// --- Maps

const char* Key1MappedStore::Entry(uint32_t number) {
  uint32_t map = MapOf(number);
  return Get(map, BlockKind::kMap).Body() + (number - map) / BlockSize();
}

void Key1MappedStore::SetEntry(uint32_t number, uint8_t type) {
  const char* entry = Entry(number);
  // An entry that stays the same must not make the map a changed block, and its hints need no
  // update either.
  if (static_cast<uint8_t>(*entry) == type) return;
  Change(Get(MapOf(number), BlockKind::kMap));
  *const_cast<char*>(entry) = static_cast<char>(type);
  if (type == kFree) Lower(Key1Header::kFree, number);
  if (type == kFree || type == kRoom) Lower(Key1Header::kRoom, number);
}

// Searches begin at the group that the hint names.
void Key1MappedStore::Lower(Key1Header::Field hint, uint32_t number) {
  uint32_t lowest = header_.Get(hint), map = MapOf(number);
  // A hint of 0 stays, since searches then begin at the first group anyway. Otherwise the hint
  // must never lie behind a group that has gained a suitable block, or that block would not be
  // found.
  if (lowest != 0 && IsBefore(map, MapOf(lowest))) header_.Set(hint, map);
}

// If the map of a group is damaged, each block's own kind is used.
uint8_t Key1MappedStore::TypeOf(uint32_t number) {
  try {
    return static_cast<uint8_t>(*Entry(number));
  } catch (const ValueError&) {
    return static_cast<uint8_t>(GetAny(number).Kind());
  }
}

// --- Records that grow

bool Key1MappedStore::CanKeepPlaces() const {
  return !KeepsPlaces() && vlt::CanKeepPlaces(header_.Definition(), BlockSize());
}

// Earlier versions read the flags only when they open a file, from the file itself, whatever newer header waits in
// memory. So the flags are written to the file first: a program that opens it later finds them, and one that has
// opened it before is seen by IsAlone.
void Key1MappedStore::KeepPlaces() {
  constexpr uint32_t kOptions = Key1Header::kOptions;
  File& file = CurrentFile();
  const char before = header_.bytes[kOptions];
  header_.KeepPlaces();
  WriteHeaderBytes(kOptions, {&header_.bytes[kOptions], 1});
  if (!file.IsLocal()) file.Sync();
  if (file.IsAlone()) return;
  // Another program has the file open, so the option is taken back both in memory and in the file.
  header_.bytes[kOptions] = before;
  WriteHeaderBytes(kOptions, {&before, 1});
  // Makes programs that have read the flags meanwhile read the header again.
  header_.CountUpdate();
}

// --- Free blocks

void Key1MappedStore::ClearBlocks() {
  // The base class clears the header, and with it the count of segments. The size of segments_
  // preserves that count until Trim erases the files.
  segments_.resize(header_.Segments());
  Key1Store::ClearBlocks();
  filling_ = 0;
  AddMap();
}

void Key1MappedStore::Trim() {
  Key1Store::Trim();
  for (uint32_t i = 1; i <= segments_.size(); ++i) CurrentFile().EraseSibling(PartSuffix(i));
  segments_.clear();
}

uint64_t Key1MappedStore::MostBytes() const {
  return segmentSize_ ? std::min(segmentSize_, kLargestFile) : kLargestFile;
}

// Returns the first free block of the group, or 0. Entries for blocks behind the end of the file
// are zero too, so this one search finds both blocks to reuse and places to grow into. If the
// first free entry doesn't fit, later ones can't, as they lie further on.
uint32_t Key1MappedStore::FindFree(uint32_t map) {
  Block& block = Get(map, BlockKind::kMap);
  const char* entry = static_cast<const char*>(std::memchr(block.Body(), kFree, perMap_));
  if (!entry) return 0;
  uint32_t number = map + static_cast<uint32_t>(entry - block.Body()) * BlockSize();
  uint32_t segment = SegmentOf(map);
  uint64_t end = OffsetOf(map) + uint64_t(entry - block.Body() + 1) * BlockSize();
  if (end <= EndOf(segment)) return number;
  // Only the last segment may grow, and only up to MostBytes. The length of earlier ones is final.
  return segment == header_.Segments() && end <= MostBytes() ? number : 0;
}

uint32_t Key1MappedStore::AddMap() {
  uint32_t map = header_.Get(Key1Header::kEnd), segment = header_.Segments();
  // An end inside a group means that the group still had places, but the size limit forbade using
  // them. A new map also needs space for at least one block after it; otherwise the next segment
  // begins here.
  if (map != MapOf(map) || OffsetOf(map) + 2 * uint64_t{BlockSize()} > MostBytes()) {
    if (segmentSize_ == 0 && segment == 0) Fail(Error::CannotExtend);
    AddSegment(++segment);
    map = FirstOf(segment);
  }
  header_.Set(Key1Header::kEnd, map + BlockSize());
  // The map's first entry describes the map itself, so FindFree can't hand it out.
  AddNew(map, BlockKind::kMap).Body()[0] = static_cast<char>(BlockKind::kMap);
  return map;
}

// Walks the maps from the hint on. AddMap leaves space for a block behind the new map, so the loop
// ends there at the latest, unless adding fails.
Block& Key1MappedStore::Allocate(BlockKind kind) {
  uint32_t hint = header_.Get(Key1Header::kFree);
  uint32_t start = hint ? MapOf(hint) : Key1Header::kFirstBlock, map = start;
  uint32_t number = FindFree(map);
  while (!number) {
    map = MapAfter(map);
    if (!map) map = AddMap();
    number = FindFree(map);
  }
  // The groups between the old hint and this one had nothing free, so later searches can skip
  // them.
  if (map != start) header_.Set(Key1Header::kFree, map);
  // A number at or behind the end is new space, and the end moves along. A number before it names
  // an existing block, which must itself say that it is free.
  if (!IsBefore(number, header_.Get(Key1Header::kEnd))) {
    header_.Set(Key1Header::kEnd, number + BlockSize());
  } else if (GetAny(number).Kind() != BlockKind::kFree) {
    Fail(kWrongBlockKind);  // a damaged map must not cost the block that it hides
  }
  SetEntry(number, static_cast<uint8_t>(kind));
  return AddNew(number, kind);
}

void Key1MappedStore::Free(Block& block) {
  uint32_t number = block.Number();
  AddNew(number, BlockKind::kFree);
  // This also lowers both hints, so that the next searches see the group again.
  SetEntry(number, kFree);
  if (filling_ == number) filling_ = 0;
}

// --- Records

uint32_t Key1MappedStore::AddressAt(uint32_t index) {
  // The sum is taken in 64 bits, so a large index can't wrap around to a valid address.
  uint64_t address = uint64_t{index} + Key1Header::kFirstBlock;
  if (address > kLargestFile || SlotOf(static_cast<uint32_t>(address)) == 0) return 0;
  uint32_t number = BlockOf(static_cast<uint32_t>(address));
  if ((number - FirstOf(SegmentOf(number))) % BlockSize() != 0) return 0;
  // The segment is checked first, because EndOf may have to open the segment's file.
  if (SegmentOf(number) > header_.Segments() || OffsetOf(number) >= EndOf(SegmentOf(number)))
    return 0;
  return IsData(TypeOf(number)) ? static_cast<uint32_t>(address) : 0;
}

bool Key1MappedStore::HasRoom(uint32_t number, uint32_t size) {
  SlotPage page(Get(number, BlockKind::kData));
  return page.FreeBytes() >= header_.KeptFree() && page.HasRoomFor(size);
}

uint32_t Key1MappedStore::FindRoom(uint32_t size) {
  uint32_t hint = header_.Get(Key1Header::kRoom);
  uint32_t map = hint ? MapOf(hint) : Key1Header::kFirstBlock;
  bool hasRoom = false;
  // Gives up after eight blocks that are marked as having room but can't take this record. The
  // caller then makes a new block, which bounds the cost of one insertion.
  for (int misses = 0; map != 0;) {
    const char* entries = Get(map, BlockKind::kMap).Body();
    for (uint32_t i = 0; i < perMap_; ++i) {
      if (static_cast<uint8_t>(entries[i]) != kRoom) continue;
      hasRoom = true;
      uint32_t number = map + i * BlockSize();
      if (HasRoom(number, size)) return number;
      if (++misses == kMostMisses) return 0;
    }
    map = MapAfter(map);
    // The hint moves on only while no block with room has been passed. A block too full for this
    // record may still take a smaller one.
    if (!hasRoom && map) header_.Set(Key1Header::kRoom, map);
  }
  return 0;
}

Block& Key1MappedStore::DataBlockFor(uint32_t size) {
  // The remembered block is only a guess: the header and maps may have changed since, so its
  // place, its kind and its room are all tested again.
  if (!filling_ || !IsBefore(filling_, header_.Get(Key1Header::kEnd)) ||
      !IsData(TypeOf(filling_)) || !HasRoom(filling_, size))
    filling_ = FindRoom(size);
  if (filling_) return Get(filling_, BlockKind::kData);
  // filling_ stays 0 here; RoomChanged sets it when it finds that the block still has room.
  Block& block = Allocate(BlockKind::kData);
  SlotPage::Format(block);
  return block;
}

// Uses the same reserve as HasRoom, so a block marked kRoom has at least KeptFree bytes. A block
// without a spare slot is full too, however many bytes are free.
void Key1MappedStore::RoomChanged(Block& block) {
  SlotPage page(block);
  uint32_t number = block.Number();
  if (page.FreeBytes() < header_.KeptFree() || page.Slots() == SlotPage::kMostSlots) {
    SetEntry(number, kFull);
    if (filling_ == number) filling_ = 0;
  } else {
    SetEntry(number, kRoom);
    filling_ = number;
  }
}

uint32_t Key1MappedStore::NextDataBlock(uint32_t number) {
  // The walk starts at a map, which the loop skips because its own entry isn't a data type.
  number = number == 0 ? Key1Header::kFirstBlock : BlockAfter(number);
  while (number != 0 && !IsData(TypeOf(number))) number = BlockAfter(number);
  return number;
}

// --- Segments

File& Key1MappedStore::FileOf(uint32_t segment) {
  if (segment == 0) return CurrentFile();
  if (segment > kMostSegments) Fail(kSegmentFile);
  if (segments_.size() < segment) segments_.resize(segment);
  File& file = segments_[segment - 1];
  if (file) return file;
  // Segments are opened when first needed and then kept. Up to ten links are followed until a file
  // begins with the segment tag; a missing file, another tag or a link that is too short ends in
  // kSegmentFile.
  File found = CurrentFile().OpenSibling(PartSuffix(segment), false);
  for (int links = 0; found && links <= kMostLinks; ++links) {
    std::string head = found.Read(0, kLinkEnd);
    if (head.starts_with(kSegmentMagic)) return file = std::move(found);
    if (!head.starts_with(kLinkMagic) || head.size() < kLinkEnd) break;
    std::string name = head.substr(kSegmentMagic.size());
    // The name ends at the first zero byte, or fills the whole field if there is none.
    name.resize(std::min(name.find('\0'), name.size()));
    const std::optional<OsError> refusal = RequireReadableByLinkFile(found, name);
    if (refusal && !CurrentFile().ReadOnly()) throw *refusal;
    found = File::Open(name);
  }
  Fail(kSegmentFile);
}

// Returns the number of the first segment that can't be opened, 0 if there is none. The counter is
// already one ahead when FileOf throws: if segment 2 fails it is 3, and 2 is returned.
uint32_t Key1MappedStore::MissingPart(File& file) {
  if (header_.Segments() == 0) return 0;
  return KeyedStore::Read(file, false, [&] {
    uint32_t segment = 1;
    try {
      while (segment <= header_.Segments()) FileOf(segment++);
    } catch (const OsError& refused) {
      if (!refused.advice.empty()) throw;
      return segment - 1;
    } catch (const ValueError&) {
      return segment - 1;
    }
    return uint32_t{0};
  });
}

void Key1MappedStore::AddSegment(uint32_t number) {
  // The segment must fit into the remainder of a block number. Blocks of 1024 bytes allow segments
  // 1 to 3, as 4 * 256 would already be the next block.
  if (number * 256 >= BlockSize() || number > kMostSegments) Fail(Error::CannotExtend);
  // A segment that an interrupted update has left is replaced; any other file of that name is not.
  if (const File left = CurrentFile().OpenSibling(PartSuffix(number), false)) {
    if (left.Size() > 0 && left.Read(0, kSegmentMagic.size()) != kSegmentMagic) Fail(kSegmentFile);
    CurrentFile().EraseSibling(PartSuffix(number));
  }
  File file = CreateSibling(CurrentFile(), PartSuffix(number));
  if (!file) Fail(kSegmentFile);
  std::string head(header_.bytes, Key1Header::kSize);
  kSegmentMagic.copy(head.data(), kSegmentMagic.size());
  file.Write(0, head);
  file.Sync();  // before anything in it can be needed
  // From now on, the size of the previous segment says where it ends, though some of its blocks aren't written yet.
  const uint64_t end = OffsetOf(header_.Get(Key1Header::kEnd));
  if (number == 1)
    GrowData(end);
  else if (FileOf(number - 1).Size() < end)
    FileOf(number - 1).Resize(end);
  // The header counts the segment only now, when its file exists and the previous one has its
  // final length.
  header_.SetSegments(number);
  segments_.resize(number);
  segments_[number - 1] = std::move(file);
}

}  // namespace vlt
