// Records in data blocks (kind 0x80, laid out as slot_page.h says). A record:
//
//   length of the external key (1) and its bytes, padded to the file's external key length
//   length of the data (2), the data, packed if the file says so
//   number (4), in files that number their records
//   address of the piece that continues it (4), if the top bit of the data length is set
//
// A piece looks like a record; the top bit of its first byte is set, and no key leads to it.
//
// If records keep their addresses (BlockStore::KeepsPlaces), a record that no longer fits into its block leaves its
// head there: the external key, no data, and the address of a piece that has all of the data. Records longer than the
// file's record size continue in further pieces.
#pragma once

#include <string>

#include "keyed/common/record_store.h"
#include "keyed/common/slot_page.h"

namespace vlt {

class BlockRecords : public RecordStore {
 public:
  BlockRecords(BlockStore& store, const RecordShape& shape) : store_(store), shape_(shape) {}

  // Returns the most bytes that a record of this shape takes in a block.
  static uint32_t LargestSize(const RecordShape& shape);

  uint32_t Add(const RecordView& record, uint32_t number) override;
  uint32_t Replace(uint32_t address, const RecordView& record) override;
  void Remove(uint32_t address) override;
  bool Read(uint32_t address, StoredRecord& record) override;
  void Announce(uint32_t address, Step step) override;
  uint32_t Next(uint32_t address, Damaged& damaged) override;

  // For checks: the size of what is in a slot, whether that is a piece, and the address of the piece that continues it.
  struct SlotUse {
    uint32_t size = 0;  // 0: the slot is empty
    bool isPiece = false;
    uint32_t rest = 0;
  };
  SlotUse UseOf(uint32_t address) const;

  // For repairs: Next and Read return the pieces and leave out the records. A piece that has all data of its record is as
  // good as the record, whose head may be lost.
  bool readsPieces = false;

 private:
  struct Image {
    std::string_view all;
    std::string_view externalKey;
    std::string_view data;
    uint32_t number = 0;
    uint32_t rest = 0;  // address of the next piece
    bool isPiece = false;
  };

  Image Parse(std::string_view from) const;
  Image At(uint32_t address) const;
  Image PieceAt(uint32_t address) const;
  std::string_view Build(const RecordView& record, uint32_t number, uint32_t rest, bool isPiece);
  uint32_t Put(std::string_view image);
  uint32_t PutPieces(const RecordView& record, uint32_t number);
  void RemovePieces(uint32_t address);
  bool Rewrite(uint32_t address, std::string_view image);
  void RemoveOne(uint32_t address);

  BlockStore& store_;
  const RecordShape shape_;
  std::string image_, packed_, unpacked_, joined_;
};

}  // namespace vlt
