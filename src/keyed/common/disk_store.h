// How a keyed file, of either format, is shared by many processes and never torn, whatever ends them.
//
// Updates wait for the header lock, a byte that the format names, and go through three places:
//
//   memory       The changes of a statement stand in the blocks of the cache. An error drops them.
//   live pages   At the end of the statement they go into memory that all processes of this computer
//                share (live_pages.h). There they become valid together, and outlive any process. Readers
//                take no lock: a number there tells whether what they have in memory is still good.
//   the file     About once a second, and before a program waits, closes the file or commits a
//                transaction, the live pages are brought into it. They are written down in the redo
//                file first (redo.h), so a power cut leaves the file as it was before or after.
//
// A channel that has a file for itself needs no lock: its changes stay in memory for a second at most, and
// then go the same way together.
//
// Files that other computers may use too, and those in folders where nothing can be made, have no live
// pages. There each statement goes through the redo file, if there can be one: a kill costs nothing, but a
// power cut may.
#pragma once

#include <functional>

#include "keyed/common/block_cipher.h"
#include "keyed/common/keyed_store.h"
#include "keyed/common/live_pages.h"
#include "keyed/common/redo.h"

namespace vlt {

// What the engine needs of the program around it.
struct KeyedHost {
  // Called again and again while another process keeps a file. Throws to give up.
  std::function<void()> whileWaiting;
  int usualSeparator = 138;  // of fields in files that don't say
  // An older file that would grow beyond so many bytes goes on in another one; 0: it cannot.
  uint64_t segmentSize = 0;
  bool sharesMemory = true;  // false: as if all files were on other computers
};

class DiskStore : public KeyedStore {
 public:
  void TakeAlone(File& file) override;
  void Share() override;
  bool NoteHeldRecord() override;
  void ForgetHeldRecord() override;
  bool MayHaveHeldRecords() const override { return !live_ || live_->HasHeldRecords(); }
  bool Flush(File& file) override;
  void BeginTransaction(File& file) override;
  void EndTransaction(bool isValid) override;
  void Empty(File& file) override;
  void Close(File& file, bool isLast) override;
  void SetBlockKey(std::string_view key) override;
  uint8_t HeaderByte(uint32_t offset) override;

  static constexpr int kFileShift = 40;

  // The newest bytes, zeros behind the last ones; tells how many there are. The upper bits of an address
  // name one of the files in which this one goes on.
  size_t ReadBytes(uint64_t address, char* to, size_t size);

 protected:
  // The first bytes of the file, which differ after each update, and the lock that stands for them.
  struct Header {
    uint32_t size;
    Region lock;
  };

  DiskStore(const KeyedHost& host, BlockCache& cache, uint32_t blockSize, Numbers numbers,
            Header header, LivePages::Layout layout)
      : KeyedStore(cache, blockSize, numbers), host_(host), fileHeader_(header), layout_(layout) {}

  // Reads the header. True when the file is not as it was in memory.
  virtual bool LoadHeader() = 0;
  virtual void ReadBlock(uint32_t number, Block& block) = 0;

  // Gives all changes to WriteBytes; and takes note that they count.
  virtual void WriteChanges() = 0;
  virtual void ChangesWritten() = 0;
  virtual bool HeaderChanged() const = 0;

  // As Empty; every change was written before. Then the disk gets back what is no longer used.
  virtual void Clear() = 0;
  virtual void Trim() = 0;

  virtual File& FileOf(uint32_t) { return *file_; }

  void BeginRead(File& file, bool keepOthersOut) override;
  bool EndRead() override;
  void BeginUpdate(File& file) override;
  void EndUpdate() override;
  void AbandonUpdate() noexcept override;
  void Load(uint32_t number, Block& block) override;

  File& CurrentFile() const { return *file_; }
  void WriteBytes(uint64_t address, const char* from, size_t size);

  // A block as it stands on disk, good until the next call; and back.
  const char* Encipher(const Block& block);
  void Decipher(Block& block);

 private:
  enum class Live { kFind, kMake };

  void Lock(LockKind kind);
  void Unlock() noexcept;
  void LockToRefresh(LockKind kind, Live live);
  bool CanShareMemory();
  void Join(Live live);
  void Refresh();
  void RefreshFromLive();
  std::string FirstBytes() { return file_->Read(0, fileHeader_.size); }
  size_t ReadFile(uint64_t address, char* to, size_t size);

  void Write();
  void WriteHeld();
  void Commit();
  void BringIn(bool isDurable);
  void SaveLive();
  bool IsTimeToSave() const;
  void SaveIfTime() noexcept;
  bool IsUnsafe() const;
  void MakeSafe();
  bool IsHeld() const { return isAlone_ || inTransaction_; }

  const KeyedHost& host_;
  const Header fileHeader_;
  const LivePages::Layout layout_;
  File* file_ = nullptr;
  File* holder_ = nullptr;  // of the channel that has the file alone, or in a transaction
  bool locked_ = false;
  bool isWaiting_ = false;
  bool isAlone_ = false;
  bool inTransaction_ = false;
  bool readFromDisk_ = false;  // in this operation, not all from memory
  bool isUnsafe_ = false;      // a power cut may cost changes of this process
  int64_t lastCommit_ = 0;
  int64_t lastSync_ = 0;
  std::unique_ptr<LivePages> live_;
  LivePages::State state_;  // to which what is in memory belongs
  int readsWithoutLive_ = 0;
  bool mayMakeLive_ = true;
  enum { kUnknown, kYes, kNo } canShareMemory_ = kUnknown;
  Redo redo_;
  bool usesRedo_ = false;  // for the running write
  std::unique_ptr<BlockCipher> cipher_;
  std::string enciphered_;
};

}  // namespace vlt
