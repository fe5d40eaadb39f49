// What both file formats share: the lock under which a file is written, the header that tells
// whether the blocks in memory are still those of the file, and files that one channel holds.
//
// A read takes no lock as long as it finds all in memory. An update waits for the header lock, and
// is written before it gives the lock back: blocks first, the header last.
#pragma once

#include <functional>

#include "keyed/common/block_cipher.h"
#include "keyed/common/keyed_store.h"

namespace vlt {

// What the engine needs of the program around it.
struct KeyedHost {
  // Called again and again while another process keeps a file. Throws to give up.
  std::function<void()> whileWaiting;
  int usualSeparator = 138;  // of fields in files that don't say
  // An older file that would grow beyond so many bytes goes on in another one; 0: it cannot.
  uint64_t segmentSize = 0;
};

class DiskStore : public KeyedStore {
 public:
  void TakeAlone(File& file) override;
  void Share() override;
  void Flush(File& file) override;
  void BeginTransaction(File& file) override;
  void EndTransaction(bool isValid) override;
  void Empty(File& file) override;
  void Close(File& file, bool isLast) override;
  void SetBlockKey(std::string_view key) override;

 protected:
  // Whether a block can be read while others write, and found to be wrong afterwards.
  enum class Reading { kLocked, kOptimistic };

  DiskStore(const KeyedHost& host, BlockCache& cache, uint32_t blockSize, Numbers numbers,
            Region headerLock, Reading reading)
      : KeyedStore(cache, blockSize, numbers),
        host_(host),
        headerLock_(headerLock),
        reading_(reading) {}

  // Reads the header. True when the file is not as it was in memory.
  virtual bool LoadHeader(bool locked) = 0;
  virtual void ReadBlock(uint32_t number, Block& block) = 0;

  // Writes all changes, so that they become valid together.
  virtual void WriteChanges() = 0;
  virtual bool HeaderChanged() const = 0;

  // As Empty; every change was written before. Then the disk gets back what is no longer used.
  virtual void Clear() = 0;
  virtual void Trim() = 0;

  void BeginRead(File& file, bool keepOthersOut) override;
  bool EndRead() override;
  void BeginUpdate(File& file) override;
  void EndUpdate() override;
  void AbandonUpdate() noexcept override;
  void Load(uint32_t number, Block& block) override;

  File& CurrentFile() const { return *file_; }

  // A block as it stands on disk, good until the next call; and back.
  const char* Encipher(const Block& block);
  void Decipher(Block& block);
  bool IsEnciphered() const { return cipher_ != nullptr; }

  // While the file is locked: true when no other reader is left, and none will come.
  bool TryKeepAllOut();

 private:
  void Lock(LockKind kind);
  void Unlock() noexcept;
  void Refresh();
  void Write();
  void WriteHeld();
  void Commit();
  void Sync(File& file);
  bool IsHeld() const { return isAlone_ || inTransaction_; }

  const KeyedHost& host_;
  const Region headerLock_;
  const Reading reading_;
  File* file_ = nullptr;
  File* holder_ = nullptr;  // of the channel that has the file alone, or in a transaction
  bool locked_ = false;
  bool isAlone_ = false;
  bool inTransaction_ = false;
  bool readFromDisk_ = false;
  bool isUnsafe_ = false;  // a power cut may cost changes of this process
  int64_t lastCommit_ = 0;
  int64_t lastSync_ = 0;
  std::unique_ptr<BlockCipher> cipher_;
  std::string enciphered_;
};

}  // namespace vlt
