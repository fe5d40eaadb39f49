#include "keyed/common/disk_store.h"

#include "platform/clock.h"

namespace vlt {
namespace {

// Between two calls of the host. Most locks are held for some microseconds.
constexpr int kPatience = 20;

// A kill costs no more of a file that is held than so many milliseconds' changes, nor do these take
// more memory.
constexpr int64_t kCommitEvery = 1000;
constexpr size_t kMostChanged = size_t{16} << 20;

// Programs that read a long input line by line wait often, but never for long. A sync takes some
// milliseconds.
constexpr int64_t kSyncEvery = 1000;

}  // namespace

void DiskStore::Lock(LockKind kind) {
  while (!file_->Lock(headerLock_, kind, kPatience))
    if (host_.whileWaiting) host_.whileWaiting();
  locked_ = true;
}

void DiskStore::Unlock() noexcept {
  if (!locked_) return;
  locked_ = false;
  try {
    file_->Unlock(headerLock_);
  } catch (const ValueError&) {
    // The system has taken the file away, and the lock with it.
  }
}

bool DiskStore::TryKeepAllOut() {
  return isAlone_ || file_->TryLock(headerLock_, LockKind::kExclusive);
}

void DiskStore::Refresh() {
  try {
    if (!LoadHeader(locked_)) return;
    Discard();
    // All blocks have to be read again, and this header may be half of the next one.
    if (reading_ == Reading::kLocked && !locked_) {
      Lock(LockKind::kShared);
      LoadHeader(true);
    }
  } catch (...) {
    Unlock();
    throw;
  }
}

void DiskStore::BeginRead(File& file, bool keepOthersOut) {
  cache_.BeginOperation();
  file_ = &file;
  readFromDisk_ = false;
  if (IsHeld() || locked_) return;  // locked: the step begins again after a StaleRead
  if (keepOthersOut) Lock(LockKind::kShared);
  Refresh();
}

bool DiskStore::EndRead() {
  if (IsHeld()) return true;
  if (locked_) {
    Unlock();
    return true;
  }
  if (!readFromDisk_ || !LoadHeader(false)) return true;
  Discard();
  return false;
}

void DiskStore::Load(uint32_t number, Block& block) {
  if (!IsHeld() && !locked_) {
    readFromDisk_ = true;
    if (reading_ == Reading::kLocked) {
      Lock(LockKind::kShared);
      if (LoadHeader(true)) {
        Discard();
        throw StaleRead{};
      }
    }
  }
  ReadBlock(number, block);
}

void DiskStore::BeginUpdate(File& file) {
  cache_.BeginOperation();
  file_ = &file;
  if (!IsHeld()) {
    Lock(LockKind::kExclusive);
    Refresh();
  } else if (!inTransaction_ && (Ticks() - lastCommit_ >= kCommitEvery ||
                                 Dirty().size() * BlockSize() >= kMostChanged)) {
    Commit();
  }
  BeginStatement();
}

void DiskStore::EndUpdate() {
  if (IsHeld()) return;
  if (!Dirty().empty() || HeaderChanged()) Write();
  Unlock();
}

void DiskStore::Write() {
  WriteChanges();
  isUnsafe_ = true;
}

void DiskStore::AbandonUpdate() noexcept {
  UndoStatement();
  if (!IsHeld()) Unlock();
}

void DiskStore::TakeAlone(File& file) {
  if (isAlone_) return;
  file_ = holder_ = &file;
  Lock(LockKind::kExclusive);  // to find the file whole
  Refresh();
  Unlock();
  isAlone_ = true;
  lastCommit_ = Ticks();
}

void DiskStore::Share() {
  Commit();
  isAlone_ = false;
}

void DiskStore::Commit() {
  if (!isAlone_ || inTransaction_) return;
  lastCommit_ = Ticks();
  WriteHeld();
}

void DiskStore::Flush(File& file) {
  Commit();
  if (isUnsafe_ && Ticks() - lastSync_ >= kSyncEvery) Sync(file);
}

void DiskStore::Sync(File& file) {
  file.Sync();
  isUnsafe_ = false;
  lastSync_ = Ticks();
}

void DiskStore::WriteHeld() {
  file_ = holder_;
  if (Dirty().empty() && !HeaderChanged()) return;
  BeginStatement();  // so that a full disk leaves the changes as they are, to be tried again
  try {
    Write();
  } catch (...) {
    UndoStatement();
    throw;
  }
}

void DiskStore::SetBlockKey(std::string_view key) {
  cipher_ = key.empty() ? nullptr : std::make_unique<BlockCipher>(key);
}

const char* DiskStore::Encipher(const Block& block) {
  if (!cipher_ || !BlockCipher::Covers(block.Kind())) return block.bytes;
  enciphered_.resize(block.size);
  cipher_->Encipher(block, enciphered_.data());
  return enciphered_.data();
}

void DiskStore::Decipher(Block& block) {
  if (cipher_ && BlockCipher::Covers(block.Kind())) cipher_->Decipher(block);
}

void DiskStore::BeginTransaction(File& file) {
  if (inTransaction_) return;
  Commit();
  file_ = holder_ = &file;
  if (!isAlone_) {
    Lock(LockKind::kExclusive);
    Refresh();
  }
  inTransaction_ = true;
}

void DiskStore::EndTransaction(bool isValid) {
  if (!inTransaction_) return;
  if (isValid) {
    WriteHeld();
    Sync(*holder_);
  } else {
    file_ = holder_;
    LoadHeader(true);
    Discard();
  }
  inTransaction_ = false;
  if (!isAlone_) Unlock();
}

void DiskStore::Empty(File& file) {
  Commit();
  Update(file, [this] {
    Clear();
    return true;
  });
  Commit();
  Sync(file);  // no power cut may bring back a header whose blocks are gone
  Discard();
  Trim();
}

void DiskStore::Close(File& file, bool) {
  if (holder_ == &file) {
    EndTransaction(true);
    Share();
  }
  file_ = &file;
  if (isUnsafe_) Sync(file);
}

}  // namespace vlt
