// What all "key]" files share: the header, whole updates, and blocks where their numbers say.
//
// A block's number is where it lies in the file. Files of records with equal slots (slot_store.h)
// and files of records in blocks (mapped_store.h) keep the rest of their space in two ways.
#pragma once

#include <vector>

#include "keyed/common/disk_store.h"
#include "keyed/key1/header.h"
#include "keyed/key1/undo.h"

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

  // Keys are defined in the header, so there are named entries only.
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

  void Close(File& file, bool isLast) override;

  Key1Header& Header() { return header_; }

 protected:
  Key1Store(const KeyedHost& host, BlockCache& cache, const Key1Header& header);

  // Bytes that an update changes, as the whole of a block or not. What they were is null when only
  // the file knows.
  struct ChangedBytes {
    uint32_t address;
    uint32_t size;
    const char* now;
    const char* before;
    const Block* block = nullptr;
  };
  virtual void ListChanges(std::vector<ChangedBytes>& changes);
  ChangedBytes ChangeOf(const Block& block) const {
    return {block.Number(), BlockSize(), block.bytes, IsEnciphered() ? nullptr : Before(block),
            &block};
  }

  struct Place {
    File* file;
    uint64_t offset;
  };
  virtual Place PlaceOf(uint32_t address) { return {&CurrentFile(), address}; }

  // The bytes at an address as the last whole update left them; fewer at the end of the file.
  size_t ReadBytes(uint32_t address, char* to, size_t size);

  bool LoadHeader(bool locked) override;
  void ReadBlock(uint32_t number, Block& block) override;
  void WriteChanges() override;
  bool HeaderChanged() const override { return !(header_ == committed_); }
  void Clear() override;
  virtual void ClearBlocks();
  void Trim() override { CurrentFile().Resize(header_.Get(Key1Header::kEnd)); }

  Key1Header header_;

 private:
  void Recover();
  void PutBack();

  Key1Header committed_, before_;
  Key1Undo undo_;
  bool isWriting_ = false;  // or was, when an error ended it
  std::vector<ChangedBytes> changes_;
};

}  // namespace vlt
