// The common part of all "key]" files: the header, and blocks that lie where their numbers say.
//
// The number of a block is its place in the file. Files of records in equal slots (slot_store.h) and files of records
// in blocks (mapped_store.h) use the rest of their space differently.
#pragma once

#include "keyed/common/disk_store.h"
#include "keyed/key1/header.h"

namespace vlt {

class Key1Store : public DiskStore {
 public:
  uint32_t Root(int key) const override { return header_.Root(key); }
  void SetRoot(int key, uint32_t number) override { header_.SetRoot(key, number); }
  uint64_t Records() const override { return header_.Get(Key1Header::kRecords); }
  void SetRecords(uint64_t count) override {
    header_.Set(Key1Header::kRecords, static_cast<uint32_t>(count));
  }
  uint32_t LastNumber() const override { return header_.Get(Key1Header::kLastNumber); }
  void SetLastNumber(uint32_t number) override { header_.Set(Key1Header::kLastNumber, number); }

  // Keys are defined in the header, so the only items are named entries.
  uint32_t FirstItem(BlockKind kind) override {
    return kind == BlockKind::kItems ? header_.Get(Key1Header::kFirstItem) : 0;
  }
  void SetFirstItem(BlockKind, uint32_t address) override {
    header_.Set(Key1Header::kFirstItem, address);
  }

  void BeginStatement() override;
  void UndoStatement() override;

  void SetKeys(const FileKeys& keys) override;
  void SetEnciphered(bool on) override { header_.SetEnciphered(on); }
  void SetJournaled(bool on) override { header_.SetFlag(Key1Header::kJournaled, on); }
  uint32_t Stamp() override { return header_.Get(Key1Header::kStamp); }

  Key1Header& Header() { return header_; }

 protected:
  // The first block, or page of slots, begins at firstPage, and each of the others one block size later.
  Key1Store(const KeyedHost& host, BlockCache& cache, const Key1Header& header, uint32_t firstPage);

  // Returns where a block or record lies, for DiskStore::ReadBytes.
  virtual uint64_t PlaceOf(uint32_t address) const { return address; }
  size_t Read(uint32_t address, char* to, size_t size) {
    return ReadBytes(PlaceOf(address), to, size);
  }

  bool LoadHeader() override;
  void ReadBlock(uint32_t number, Block& block) override;
  void WriteBlock(const Block& block) {
    WriteBytes(PlaceOf(block.Number()), Encipher(block), BlockSize());
  }
  virtual void WriteBlocks();
  void WriteChanges() override;
  void ChangesWritten() override;
  bool HeaderChanged() const override { return !(header_ == committed_); }
  void Clear() override;
  virtual void ClearBlocks();
  void Trim() override { EndDataAt(header_.Get(Key1Header::kEnd)); }
  uint64_t EndIn(std::string_view header) const override;
  uint64_t RoomIn(std::string_view header) const override;
  uint64_t EndAfterWrite() override {
    return header_.Segments() > 0 ? DataSize() : header_.Get(Key1Header::kEnd);
  }

  Key1Header header_;

 private:
  Key1Header committed_, before_;
};

}  // namespace vlt
