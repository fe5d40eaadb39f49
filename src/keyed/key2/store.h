// The blocks of a "ky2]" file on disk: copy-on-write.
//
// Code outside this class knows a block by its logical number. The maps say where it lies: map group g stands for the
// logical blocks g*E+1 to g*E+E (E = (block size - 6) / 4) and has its own map block twice, at the numbers g*E+1 and
// g*E+2. From byte 6 on, a map block (kind 0xFC) has for each of its blocks a type (1) and where it lies (3), as a
// multiple of the block size; 0 stands for the number itself.
//
//   type 0x00        free
//   type 0x80-0x8F   data block; in the low bits the sixteenths of it that are free
//   other types      the block's kind
//
// A changed block never overwrites what the last update left valid. It takes the place of a free block, which gets the
// old place; changed maps go to their other copy; and writing the header area, which names the valid copies and the
// roots, makes all of it valid at once. Places that were given up in an update are not used again in the same one.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "keyed/common/disk_store.h"
#include "keyed/key2/header.h"

namespace vlt {

class Key2Store : public DiskStore {
 public:
  Key2Store(const KeyedHost& host, BlockCache& cache, const Key2Header& header);

  Block& Allocate(BlockKind kind) override;
  void Free(Block& block) override;
  Block& DataBlockFor(uint32_t size) override;
  void RoomChanged(Block&) override {}
  uint32_t NextDataBlock(uint32_t number) override;

  uint32_t Root(int key) const override { return area_.Root(key); }
  void SetRoot(int key, uint32_t number) override { area_.SetRoot(key, number); }
  uint64_t Records() const override { return area_.Records(); }
  void SetRecords(uint64_t count) override { area_.SetRecords(count); }
  uint32_t LastNumber() const override { return area_.LastNumber(); }
  void SetLastNumber(uint32_t number) override { area_.SetLastNumber(number); }

  void BeginStatement() override;
  void UndoStatement() override;

  uint32_t FirstItem(BlockKind kind) override;
  void SetFirstItem(BlockKind kind, uint32_t address) override;

  void SetKeys(const FileKeys& keys) override;
  void SetEnciphered(bool on) override { ChangeFront().SetEnciphered(on); }
  void SetJournaled(bool on) override { ChangeFront().SetJournaled(on); }
  uint32_t Stamp() override { return Front().Stamp(); }
  void Empty(File& file) override;

  uint32_t IndexOf(uint32_t address) const override { return address; }
  uint32_t AddressAt(uint32_t index) override;

 protected:
  bool LoadHeader() override;
  void ReadBlock(uint32_t number, Block& block) override;
  void WriteChanges() override;
  void ChangesWritten() override;
  bool HeaderChanged() const override { return area_.Bytes() != committed_ || front_.isChanged; }
  void Clear() override;
  void Discard() override;
  void Trim() override { EndDataAt(OffsetOf(area_.HighestBlock() + 1)); }
  uint64_t EndIn(std::string_view header) const override;
  uint64_t EndAfterWrite() override;

 private:
  static constexpr uint32_t kLevels = 16;  // of free space in data blocks

  // The number of free blocks in a group, and of data blocks with so many sixteenths free.
  struct Counts {
    uint32_t free = 0;
    std::array<uint32_t, kLevels> room = {};

    void Add(uint8_t type, uint32_t blocks);
    uint8_t MostRoom() const;
  };

  struct Group {
    uint32_t lowestFree = 0;       // no block below it is free
    std::optional<Counts> counts;  // nothing: not counted yet
    // For each block, the last update that has moved or freed it. If that is the running update, a block in use has a
    // place of its own already, and a free one must stay free.
    std::vector<uint32_t> touched;
  };

  uint32_t GroupOf(uint32_t number) const { return (number - 1) / perMap_; }
  uint32_t PlaceInMap(uint32_t number) const { return (number - 1) % perMap_; }
  uint32_t MapNumber(uint32_t group) const { return group * perMap_ + 1; }
  Block& Map(uint32_t group);
  char* Entry(uint32_t number);
  char* ChangeEntry(uint32_t number);
  void SetType(uint32_t number, uint8_t type);
  const Counts& CountsOf(uint32_t group);
  static uint8_t TypeOf(const char* entry) { return static_cast<uint8_t>(entry[0]); }
  static uint32_t PlaceOf(const char* entry, uint32_t number);
  static void SetPlace(char* entry, uint32_t place);
  uint32_t& Touched(uint32_t number);

  uint32_t FindFree(uint32_t group, uint32_t end);
  static void FormatMap(Block& map);
  uint32_t AddGroup();
  bool IsDataBlock(uint32_t number);
  bool HasRoom(uint32_t number, uint32_t size);
  uint32_t FindRoom(uint32_t size);

  void WriteBlock(Block& block);
  void WriteMap(Block& map);
  const Key2Front& Front();
  Key2Front& ChangeFront();
  uint64_t OffsetOf(uint32_t place) const { return uint64_t{place} * BlockSize(); }

  const uint32_t perMap_;
  const uint32_t mostBlocks_;
  Key2Area area_, areaBefore_;
  std::string committed_, loaded_;
  uint32_t committedGroups_ = 0;  // the others are new, and written for the first time
  struct FrontState {
    Key2Front now;
    bool isKnown = false;
    bool isChanged = false;
  } front_, frontBefore_;
  std::vector<Group> groups_;
  uint32_t update_ = 1;
  uint32_t filling_ = 0;        // the data block that took the last record
  bool isMovingItems_ = false;  // new blocks are taken from the beginning of the file
  uint32_t swept_ = 0;          // groups that have nothing free for new blocks, as last seen
};

}  // namespace vlt
