// "key]" files whose records lie in blocks, each as long as it is.
//
// The blocks follow each other after the header. The first one of every group of (block size - 6) blocks is a map (kind
// 0xFC). From byte 6 on, the map has a byte for each block of the group, including itself:
//
//   0x00  free
//   0x80  records, and room for more
//   0x81  records, full
//   else  the block's kind
//
// Such a file may continue in further ones, its segments: files beside it with ".001", ".002" ... in their names. Each
// begins with a copy of the header whose tag is "seg]"; or with the tag "lnk]", and then bytes 8 to 67 name the file
// that has the content. Blocks lie there as in the first file. Their numbers are higher than their offsets by 256 times
// the number of the segment.
#pragma once

#include <vector>

#include "keyed/key1/store.h"

namespace vlt {

class Key1MappedStore : public Key1Store {
 public:
  enum Type : uint8_t { kFree = 0x00, kRoom = 0x80, kFull = 0x81 };

  Key1MappedStore(const KeyedHost& host, BlockCache& cache, const Key1Header& header);

  Block& Allocate(BlockKind kind) override;
  void Free(Block& block) override;
  Block& DataBlockFor(uint32_t size) override;
  void RoomChanged(Block& block) override;
  uint32_t NextDataBlock(uint32_t number) override;

  uint32_t IndexOf(uint32_t address) const override { return address - Key1Header::kFirstBlock; }
  uint32_t AddressAt(uint32_t index) override;
  uint32_t MissingPart(File& file) override;

  bool KeepsPlaces() const override { return header_.KeepsPlaces(); }
  bool CanKeepPlaces() const override;
  void KeepPlaces() override;

  // All blocks in the order of the file, and what their maps say of them. BlockAfter returns 0 after the last.
  uint32_t BlockAfter(uint32_t number);
  uint8_t TypeOf(uint32_t number);
  uint32_t MapOf(uint32_t number) const;

 protected:
  uint64_t PlaceOf(uint32_t number) const override;
  File& FileOf(uint32_t segment) override;
  void ClearBlocks() override;
  void Trim() override;

 private:
  uint32_t SegmentOf(uint32_t number) const {
    return (number - Key1Header::kFirstBlock) % BlockSize() / 256;
  }
  uint64_t OffsetOf(uint32_t number) const { return number - 256 * SegmentOf(number); }
  static uint32_t FirstOf(uint32_t segment) { return Key1Header::kFirstBlock + 256 * segment; }
  uint64_t EndOf(uint32_t segment);
  uint32_t MapAfter(uint32_t map);
  bool IsBefore(uint32_t a, uint32_t b) const;

  const char* Entry(uint32_t number);
  void SetEntry(uint32_t number, uint8_t type);
  void Lower(Key1Header::Field hint, uint32_t number);

  uint64_t MostBytes() const;
  uint32_t FindFree(uint32_t map);
  uint32_t AddMap();
  bool HasRoom(uint32_t number, uint32_t size);
  uint32_t FindRoom(uint32_t size);

  void AddSegment(uint32_t number);

  const uint32_t perMap_;
  const uint64_t segmentSize_;
  uint32_t filling_ = 0;  // the data block that took the last record
  std::vector<File> segments_;
};

}  // namespace vlt
