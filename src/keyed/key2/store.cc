/*
 * Keeps blocks under fixed numbers while their places in the file change. Maps, one for each group
 * of blocks, translate a number into a type and a place. An update changes blocks and map entries
 * in memory; WriteChanges then writes changed blocks to places that the committed state does not
 * use, unless SavesRoom() holds, then the maps, and last the header area that leads to them.
 * ChangesWritten makes this the committed state, and Discard returns to the previous one. The
 * counter update_ ties these steps together: a block marked with its present value has got its
 * place, or become free, in the current update.
 */
#include "keyed/key2/store.h"

#include <algorithm>
#include <map>

#include "keyed/common/item_chain.h"
#include "keyed/common/slot_page.h"

namespace vlt {
namespace {

// The part of block 0 that has its counters.
constexpr uint32_t kHeaderSize = 4096;

constexpr uint32_t kEntrySize = 4;
constexpr uint32_t kMapCopies = 2;  // the first two blocks of every group
constexpr uint32_t kMostDataSlots = 253;

// This many blocks at the end of each group are never given to anything new. So a changed block of the group finds a
// free place there, and one map describes both.
constexpr uint32_t kSpareBlocks = 16;

constexpr uint8_t kDataType = 0x80;

// The low four bits of a data block's type tell its room, so 0x80 to 0x8F are all data, and 0x85
// means level 5.
bool IsData(uint8_t type) {
  return (type & ~kMostRoom) == kDataType;
}

// Block 0 limits the number of groups, as it needs a byte for each behind the counters: with
// blocks of 4096 bytes, 4096 - 2048 - 36 = 2012 groups. Without wide offsets, the file must also
// stay below 2 GB, which allows 524287 such blocks.
uint32_t MostBlocks(const Key2Header& header, uint32_t perMap) {
  uint32_t most = header.wideOffsets ? (1u << 23) - 1 : INT32_MAX / header.blockSize;
  uint32_t mostGroups = header.blockSize - Key2Header::kAreaEnd - 36;
  return std::min(most, mostGroups * perMap);
}

}  // namespace

// The base class is constructed before perMap_ has a value, so the entries per map are worked out
// again for its arguments. committed_ starts as zeros, which makes the first LoadHeader of a real
// file report a change.
Key2Store::Key2Store(const KeyedHost& host, BlockCache& cache, const Key2Header& header)
    : DiskStore(host, cache, header.blockSize, Numbers::kCounted, {kHeaderSize, {header.blockSize}},
                0, header.blockSize,
                uint64_t{MostBlocks(header, (header.blockSize - kBlockHead) / kEntrySize) + 1} *
                    header.blockSize),
      perMap_(BodySize() / kEntrySize),
      mostBlocks_(MostBlocks(header, perMap_)),
      area_(header.keys),
      areaBefore_(header.keys),
      committed_(area_.Bytes()) {}

bool Key2Store::LoadHeader() {
  size_t size = area_.Bytes().size();
  size_t fixed = size - area_.Groups();
  // The length depends on the number of groups, which is itself in the area. With one key and one
  // group, 41 bytes are read; if they tell of two groups, all 42 are read again, so that the bytes
  // come from one read.
  for (int attempt = 0; attempt < 3; ++attempt) {
    loaded_.resize(size);
    if (ReadBytes(area_.Offset(), loaded_.data(), size) < size) Fail(Error::FileIo);
    size_t wanted = fixed + ReadBig<uint16_t>(&loaded_[fixed - 8]);
    if (wanted == size) break;
    if (area_.Offset() + wanted > BlockSize()) Fail(kWrongBlockKind);
    size = wanted;
  }
  // The same bytes as in the last committed state mean that no other update has come between.
  if (loaded_ == committed_) return false;
  committed_ = loaded_;
  return true;
}

uint64_t Key2Store::EndIn(std::string_view header) const {
  // The counters begin at 2048 for any number of keys, so an area without keys finds them. If the
  // header given is too short, the missing bytes count as zeros.
  Key2Area area(0);
  area.Bytes() = header.substr(std::min<size_t>(area.Offset(), header.size()), area.Bytes().size());
  area.Bytes().resize(Key2Area(0).Bytes().size());
  return OffsetOf(area.HighestBlock() + 1);
}

// Every changed block may take another place, and need a further group for it.
uint64_t Key2Store::EndAfterWrite() {
  constexpr uint32_t kSpare = 16;
  // This is an estimate from before any place is chosen: 10 changed blocks give 2 * 10 + 16 = 36
  // blocks beyond the highest.
  return OffsetOf(area_.HighestBlock() + 2 * static_cast<uint32_t>(Dirty().size()) + kSpare);
}

// Returns to what the file has.
void Key2Store::Discard() {
  DiskStore::Discard();
  area_.Bytes() = committed_;
  front_.isKnown = front_.isChanged = false;
  // Counts, lowest free entries and marks were derived from the maps that have just been dropped.
  groups_.assign(area_.Groups(), {});
  committedGroups_ = area_.Groups();
  ++update_;
}

// --- Maps

uint32_t Key2Store::PlaceOf(const char* entry, uint32_t number) {
  // Place 0 means the place of the block's own number. So an entry of zeros is a free block at
  // home, and a new map needs entries only for its own copies.
  uint32_t place = ReadBig<uint32_t>(entry) & 0xFFFFFF;
  return place ? place : number;
}

void Key2Store::SetPlace(char* entry, uint32_t place) {
  WriteBigField(entry + 1, 3, place);
}

Block& Key2Store::Map(uint32_t group) {
  if (group >= area_.Groups()) Fail(kNoSuchSlot);
  return Get(MapNumber(group), BlockKind::kMap);
}

char* Key2Store::Entry(uint32_t number) {
  return Map(GroupOf(number)).Body() + PlaceInMap(number) * kEntrySize;
}

// The map is marked as changed before the caller writes to the entry, so that WriteChanges finds
// it in its list.
char* Key2Store::ChangeEntry(uint32_t number) {
  Block& map = Map(GroupOf(number));
  Change(map);
  return map.Body() + PlaceInMap(number) * kEntrySize;
}

void Key2Store::Counts::Add(uint8_t type, uint32_t blocks) {
  if (type == 0) free += blocks;
  if (IsData(type)) room[type & kMostRoom] += blocks;
}

uint8_t Key2Store::Counts::MostRoom() const {
  uint8_t most = kLevels - 1;
  while (most > 0 && room[most] == 0) --most;
  return most;
}

// Counted at first use by a walk through the whole map. From then on SetType keeps the counts up
// to date, so types must not be changed behind its back while they exist.
const Key2Store::Counts& Key2Store::CountsOf(uint32_t group) {
  std::optional<Counts>& counts = groups_[group].counts;
  if (!counts) {
    counts.emplace();
    const char* entries = Map(group).Body();
    for (uint32_t i = 0; i < perMap_; ++i) counts->Add(TypeOf(entries + i * kEntrySize), 1);
  }
  return *counts;
}

void Key2Store::SetType(uint32_t number, uint8_t type) {
  char* entry = ChangeEntry(number);
  if (std::optional<Counts>& counts = groups_[GroupOf(number)].counts) {
    // Adding -1u wraps around and so takes one off. The old type must be counted out before the
    // entry is overwritten below.
    counts->Add(TypeOf(entry), -1u);
    counts->Add(type, 1);
  }
  entry[0] = static_cast<char>(type);
}

// Returns the update in which this block last got a new place or became free. If that is the
// current one, a block in use may be written where it is, while a free one has to wait, because
// its place may still hold committed data.
uint32_t& Key2Store::Touched(uint32_t number) {
  std::vector<uint32_t>& touched = groups_[GroupOf(number)].touched;
  if (touched.empty()) touched.resize(perMap_);
  return touched[PlaceInMap(number)];
}

// Returns the first free block of the group before the given index, 0 if there is none.
uint32_t Key2Store::FindFree(uint32_t groupNumber, uint32_t end) {
  if (!(area_.Group(groupNumber) & kHasFree)) return 0;
  Group& group = groups_[groupNumber];
  const char* entries = Map(groupNumber).Body();
  bool seen = false;
  for (uint32_t i = std::max(group.lowestFree, kMapCopies); i < end; ++i) {
    if (TypeOf(entries + i * kEntrySize) != 0) continue;
    // Blocks freed in this update count here although they cannot be used yet. If 5 and 9 are free
    // and 5 was touched, lowestFree becomes 5 and block 9 is returned, so a later update still
    // finds 5.
    if (!seen) group.lowestFree = i;
    seen = true;
    if (group.touched.empty() || group.touched[i] != update_) return MapNumber(groupNumber) + i;
  }
  // Nothing below end is free, so the next search can begin there. Free lowers the mark again.
  if (!seen) group.lowestFree = std::max(group.lowestFree, end);
  return 0;
}

void Key2Store::FormatMap(Block& map) {
  for (uint32_t i = 0; i < kMapCopies; ++i) {
    char* entry = map.Body() + i * kEntrySize;
    entry[0] = static_cast<char>(BlockKind::kMap);
    SetPlace(entry, map.Number() + i);
  }
}

uint32_t Key2Store::AddGroup() {
  uint32_t group = area_.Groups();
  uint32_t first = MapNumber(group);
  // A group is added only if all its blocks stay within the limit; otherwise the file counts as
  // full.
  if (first + perMap_ - 1 > mostBlocks_) Fail(Error::CannotExtend);
  FormatMap(AddNew(first, BlockKind::kMap));
  area_.AddGroup(kHasFree);
  // Both copies of the map belong to the file from now on, although no other block of the group is
  // in use.
  area_.SetHighestBlock(first + 1);
  groups_.emplace_back();
  return group;
}

// --- Blocks

void Key2Store::ReadBlock(uint32_t number, Block& block) {
  if (number == 0) Fail(kNoSuchSlot);
  if (number > area_.HighestBlock()) Fail(kBlockCutOff);
  // Only the first copy's number stands for the map, and the header area tells which copy is
  // valid. Any other number needs its map entry, so this method may be entered once more for the
  // map; that ends there, as a map needs no other block.
  bool isMap = PlaceInMap(number) == 0;
  uint32_t place = isMap ? number + (area_.Group(GroupOf(number)) & kSecondCopy ? 1 : 0)
                         : PlaceOf(Entry(number), number);
  if (ReadBytes(OffsetOf(place), block.bytes, BlockSize()) < BlockSize()) Fail(kBlockCutOff);
  // On disk, a map bears the number of the copy, but every other block its own number wherever it
  // lies. This finds entries that lead to the wrong place.
  if (block.Number() != (isMap ? place : number)) Fail(kForeignBlock);
  // In memory, a map has the number of its first copy.
  if (isMap) block.SetHead(BlockKind::kMap, number);
  Decipher(block);
}

Block& Key2Store::Allocate(BlockKind kind) {
  uint32_t end = perMap_ - kSpareBlocks;
  uint32_t last = area_.Groups() - 1, number = 0;
  // The last group is tried first, then the earlier ones from swept_ on, and only then is a group
  // added. While Empty moves the items, the last group is left out if there are others, which
  // draws the items towards the beginning.
  if (!isMovingItems_ || last == 0) number = FindFree(last, end);
  while (!number && swept_ < last) {
    number = FindFree(swept_, end);
    if (!number) ++swept_;
  }
  if (!number) {
    number = FindFree(AddGroup(), end);
    // The next sweep starts at the front again, where blocks that had to wait for the end of an
    // update may be usable by then.
    swept_ = 0;
  }
  SetType(number, static_cast<uint8_t>(kind));
  Touched(number) = update_;
  // Number and place can differ, and the highest block must cover both: ReadBlock refuses higher
  // numbers, and the end of the file is computed from it. Number 40 at place 55 needs at least 55.
  area_.SetHighestBlock(std::max({area_.HighestBlock(), number, PlaceOf(Entry(number), number)}));
  return AddNew(number, kind);
}

void Key2Store::Free(Block& block) {
  uint32_t number = block.Number(), group = GroupOf(number);
  SetType(number, 0);
  // The block is free, but FindFree passes over it until the next update, since the committed
  // state may still use its place.
  Touched(number) = update_;
  groups_[group].lowestFree = std::min(groups_[group].lowestFree, PlaceInMap(number));
  swept_ = std::min(swept_, group);
  Change(block);
  block.SetHead(BlockKind::kFree, number);
}

bool Key2Store::IsDataBlock(uint32_t number) {
  return number != 0 && number <= area_.HighestBlock() && IsData(TypeOf(Entry(number)));
}

uint32_t Key2Store::AddressAt(uint32_t index) {
  // Slot 0 is no record and gives 0, as does a block of another kind. A block number among the
  // first maps or beyond the highest block is treated as damage.
  if (SlotOf(index) == 0) return 0;
  uint32_t block = BlockOf(index);
  if (block <= kMapCopies || block > area_.HighestBlock()) Fail(kBlockCutOff);
  return IsDataBlock(block) ? index : 0;
}

bool Key2Store::HasRoom(uint32_t number, uint32_t size) {
  if (!IsDataBlock(number)) return false;
  SlotPage page(Get(number, BlockKind::kData));
  return page.HasRoomFor(size) && page.Slots() <= kMostDataSlots;
}

// Returns a block with more room than needed, so that the next record finds some, too. 0: there is none.
uint32_t Key2Store::FindRoom(uint32_t size) {
  // Levels are rounded down, so one above the quotient would already be enough; the second is the
  // reserve. A quotient of 3 asks for level 5.
  uint32_t level = (size + 2) * kLevels / BodySize() + 2;
  for (uint32_t group = 0; group < area_.Groups(); ++group) {
    uint8_t state = area_.Group(group);
    if ((state & kMostRoom) < level) continue;
    const char* entries = Map(group).Body();
    uint32_t most = 0;
    for (uint32_t i = kMapCopies; i < perMap_; ++i) {
      uint8_t type = TypeOf(entries + i * kEntrySize);
      if (!IsData(type)) continue;
      uint32_t number = MapNumber(group) + i;
      // The level in the entry dates from the last time the block was written, so the page itself
      // is asked before it is chosen.
      if ((type & kMostRoom) >= level && HasRoom(number, size)) return number;
      // A block that claimed enough but had too little counts as one level below the one wanted.
      // The group's mark thus falls below it, and the next search for this size skips the group.
      most = std::max<uint32_t>(most, std::min<uint32_t>(type & kMostRoom, level - 1));
    }
    area_.SetGroup(group, static_cast<uint8_t>((state & ~kMostRoom) | most));
  }
  return 0;
}

Block& Key2Store::DataBlockFor(uint32_t size) {
  // Records go into the same block until it is full. At first filling_ is 0, which is never a data
  // block, so a search follows.
  if (!HasRoom(filling_, size)) {
    filling_ = FindRoom(size);
    if (!filling_) {
      Block& block = Allocate(BlockKind::kData);
      SlotPage::Format(block);
      filling_ = block.Number();
      return block;
    }
  }
  return Get(filling_, BlockKind::kData);
}

// Goes by number, not by place, and begins behind the number given, so 0 starts from the front.
// Returns 0 at the end.
uint32_t Key2Store::NextDataBlock(uint32_t number) {
  while (++number <= area_.HighestBlock())
    if (IsData(TypeOf(Entry(number)))) return number;
  return 0;
}

// --- Commit

void Key2Store::WriteBlock(Block& block) {
  uint32_t number = block.Number();
  char* entry = ChangeEntry(number);
  // The place still belongs to the committed state, so the block trades places with a free one. If
  // block 40 lies at 40 and free block 300 at 300, then 40 moves to 300 and 300 gets place 40.
  // Both are marked, so place 40 is not given out again in this update.
  if (Touched(number) != update_ && !SavesRoom()) {
    // The whole group is searched here, including the spare blocks at its end that Allocate leaves
    // alone. Other groups follow, from the last to the first, and a new one comes last.
    uint32_t group = GroupOf(number), spare = FindFree(group, perMap_);
    for (uint32_t other = area_.Groups(); !spare && other > 0;) spare = FindFree(--other, perMap_);
    if (!spare) spare = FindFree(AddGroup(), perMap_);
    char* spareEntry = ChangeEntry(spare);
    uint32_t newPlace = PlaceOf(spareEntry, spare);
    SetPlace(spareEntry, PlaceOf(entry, number));
    SetPlace(entry, newPlace);
    Touched(number) = Touched(spare) = update_;
    area_.SetHighestBlock(std::max(area_.HighestBlock(), newPlace));
  }
  if (block.Kind() == BlockKind::kData) {
    SlotPage page(block);
    // A page with too many slots is given level 0 whatever its free bytes, so that FindRoom does
    // not choose it.
    uint32_t level = page.Slots() > kMostDataSlots ? 0 : page.FreeBytes() * kLevels / BodySize();
    SetType(number, static_cast<uint8_t>(kDataType + level));
  }
  WriteBytes(OffsetOf(PlaceOf(entry, number)), Encipher(block), BlockSize());
}

void Key2Store::WriteMap(Block& map) {
  Change(map);
  uint32_t number = map.Number(), group = GroupOf(number);
  const Counts& counts = CountsOf(group);
  // The map goes to the copy that the header area does not name at this moment, and the flag is
  // turned to it.
  bool second = !(area_.Group(group) & kSecondCopy);
  area_.SetGroup(group, static_cast<uint8_t>((second ? kSecondCopy : 0) |
                                             (counts.free ? kHasFree : 0) | counts.MostRoom()));
  uint32_t place = number + (second ? 1 : 0);
  // The copy on disk bears the number of its own place, which ReadBlock checks. In memory the
  // first number has to come back, as the map is looked up by it.
  map.SetHead(BlockKind::kMap, place);
  try {
    WriteBytes(OffsetOf(place), map.bytes, BlockSize());
  } catch (...) {
    map.SetHead(BlockKind::kMap, number);  // on a full disk, everything is written once more
    throw;
  }
  map.SetHead(BlockKind::kMap, number);
  // A group that is not in the committed state has no first copy in the file yet, so an empty map
  // is written there.
  if (group < committedGroups_) return;
  std::string bytes(BlockSize(), '\0');
  Block first{.bytes = bytes.data()};
  first.SetHead(BlockKind::kMap, number);
  FormatMap(first);
  WriteBytes(OffsetOf(number), bytes.data(), bytes.size());
}

void Key2Store::WriteChanges() {
  // Writing a block changes maps, which are added to the list.
  std::vector<Block*>& dirty = Dirty();
  // An index is needed here because the list grows during the walk, which would invalidate
  // iterators.
  for (size_t i = 0; i < dirty.size(); ++i)
    if (dirty[i]->Kind() != BlockKind::kMap && dirty[i]->Kind() != BlockKind::kFree)
      WriteBlock(*dirty[i]);
  // Maps come after all other blocks, whose writing still changes places and room levels in the
  // entries.
  for (Block* block : dirty)
    if (block->Kind() == BlockKind::kMap) WriteMap(*block);
  area_.SetUpdates(area_.Updates() + 1);
  // Until this write, the area in the file still names the old copies of the maps, and through
  // them the old places of the blocks.
  WriteBytes(area_.Offset(), area_.Bytes().data(), area_.Bytes().size());
  if (front_.isChanged) WriteBytes(0, front_.now.bytes, Key2Header::kFixedSize);
}

void Key2Store::ChangesWritten() {
  committed_ = area_.Bytes();
  committedGroups_ = area_.Groups();
  front_.isChanged = false;
  AllWritten();
  // All marks in touched become old at once: places given up are free to use, and blocks that were
  // written have to move again at their next change.
  ++update_;
}

const Key2Front& Key2Store::Front() {
  if (!front_.isKnown &&
      ReadBytes(0, front_.now.bytes, Key2Header::kFixedSize) < Key2Header::kFixedSize)
    Fail(Error::FileIo);
  front_.isKnown = true;
  return front_.now;
}

Key2Front& Key2Store::ChangeFront() {
  // The bytes must be read before a field is changed, because WriteChanges writes back all fixed
  // fields together.
  Front();
  front_.isChanged = true;
  return front_.now;
}

uint32_t Key2Store::FirstItem(BlockKind kind) {
  return kind == BlockKind::kItems ? Front().FirstItem() : Front().FirstDefinition();
}

void Key2Store::SetFirstItem(BlockKind kind, uint32_t address) {
  // Without this, each call would cause the front to be written again with the same bytes.
  if (FirstItem(kind) == address) return;
  if (kind == BlockKind::kItems) {
    ChangeFront().SetFirstItem(address);
  } else {
    ChangeFront().SetFirstDefinition(address);
  }
}

// --- The file as a whole

void Key2Store::SetKeys(const FileKeys& keys) {
  area_.SetKeys(static_cast<uint32_t>(keys.size()));
  ChangeFront().SetKeys(keys);
  uint32_t first = FirstItem(BlockKind::kDefinitions);
  // Existing definitions are overwritten one by one; then the item behind the last key is removed
  // again and again until there is none, in case there were more keys before.
  LinkedItemList definitions(*this, BlockKind::kDefinitions, first);
  int count = 0;
  for (const FileKey& key : keys) {
    definitions.Write(count, PackKey2Definition(key, static_cast<uint32_t>(count)));
    ++count;
  }
  while (definitions.Remove(count)) continue;
  SetFirstItem(BlockKind::kDefinitions, first);
}

// Items may stand anywhere among the records. Once the records are gone, the items move to the beginning, and the file
// ends after them. In a transaction they stay where they are.
void Key2Store::Empty(File& file) {
  DiskStore::Empty(file);
  if (IsInTransaction()) return;
  // The first pass has removed the records around the items. Now all items of a kind are read into
  // memory, removed and written anew, which lets Allocate place them nearer the front, so that the
  // second pass can drop more groups.
  isMovingItems_ = true;
  Update(file, [this] {
    for (BlockKind kind : {BlockKind::kDefinitions, BlockKind::kItems}) {
      uint32_t first = FirstItem(kind);
      LinkedItemList chain(*this, kind, first);
      std::vector<std::string> items;
      while (auto item = chain.Read(static_cast<int>(items.size()))) items.emplace_back(*item);
      // Removed from the back, so that the indexes of the remaining items stay valid.
      for (size_t i = items.size(); i > 0;) chain.Remove(static_cast<int>(--i));
      for (size_t i = 0; i < items.size(); ++i) chain.Write(static_cast<int>(i), items[i]);
      SetFirstItem(kind, first);
    }
    return true;
  });
  isMovingItems_ = false;
  DiskStore::Empty(file);
}

// Only the maps of groups that have items remain. The items keep their places there, and all other places are free,
// each for the block of its own number if possible.
void Key2Store::Clear() {
  std::map<uint32_t, std::pair<uint8_t, uint32_t>> items;  // by number: type and place
  uint32_t highest = kMapCopies;
  for (uint32_t number = 1; number <= area_.HighestBlock(); ++number) {
    const char* entry = Entry(number);
    auto kind = static_cast<BlockKind>(TypeOf(entry));
    if (kind != BlockKind::kItems && kind != BlockKind::kDefinitions) continue;
    items[number] = {TypeOf(entry), PlaceOf(entry, number)};
    // The place counts as well as the number, since an item may lie in a later group than the one
    // of its number.
    highest = std::max({highest, number, PlaceOf(entry, number)});
  }
  uint32_t groups = GroupOf(highest) + 1, end = MapNumber(groups);

  std::vector<uint32_t> places(end);  // the block whose place each one is
  for (auto& [number, item] : items) places[item.second] = number;
  std::vector<uint32_t> spare;
  for (uint32_t number = 1; number < end; ++number)
    if (places[number] == 0 && PlaceInMap(number) >= kMapCopies && items.contains(number))
      spare.push_back(number);
  // If item 7 lies at place 30, block 30 cannot have its own place and gets the unused place 7
  // instead. Each item away from home takes one place and leaves one, so there are as many spare
  // places as blocks that need them.
  for (uint32_t number = 1; number < end; ++number) {
    if (PlaceInMap(number) < kMapCopies || items.contains(number)) continue;
    char* entry = ChangeEntry(number);
    uint32_t place = number;
    if (places[number] != 0) {
      place = spare.back();
      spare.pop_back();
    }
    // Writes the whole entry, so the type becomes 0, which is free.
    WriteBig<uint32_t>(entry, place);
  }

  for (uint32_t key = 0; key < area_.Keys(); ++key) SetRoot(static_cast<int>(key), 0);
  // Among the blocks that a transaction has changed before, only items are still to be written.
  for (Block* block : Dirty()) {
    const BlockKind kind = block->Kind();
    const bool stays = kind == BlockKind::kMap
                           ? block->Number() < end
                           : kind == BlockKind::kItems || kind == BlockKind::kDefinitions;
    if (stays) continue;
    Change(*block);
    // Blocks of this kind are passed over by WriteChanges, so dropped records and maps do not
    // reach the file.
    block->SetHead(BlockKind::kFree, block->Number());
  }
  area_.SetGroups(groups);
  area_.SetHighestBlock(std::max(highest, MapNumber(groups - 1) + 1));
  area_.SetRecords(0);
  area_.SetLastNumber(0);
  groups_.assign(groups, {});
  filling_ = swept_ = 0;
}

// --- Statements

void Key2Store::BeginStatement() {
  BlockStore::BeginStatement();
  // The header area and the front are not blocks, so the base class does not save them and they
  // are copied here.
  areaBefore_ = area_;
  frontBefore_ = front_;
}

void Key2Store::UndoStatement() {
  BlockStore::UndoStatement();
  area_ = areaBefore_;
  front_ = frontBefore_;
  // The maps have their old contents again, so what was derived from them is dropped and worked
  // out anew when needed.
  groups_.resize(area_.Groups());
  for (Group& group : groups_) {
    group.lowestFree = 0;
    group.counts.reset();
  }
}

}  // namespace vlt
