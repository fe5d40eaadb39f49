#include "keyed/common/disk_store.h"

namespace vlt {
namespace {

// Between two calls of the host. Most locks are held for some microseconds.
constexpr int kPatience = 20;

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

void DiskStore::Refresh() {
  try {
    if (LoadHeader(locked_)) Discard();
  } catch (...) {
    Unlock();
    throw;
  }
}

void DiskStore::BeginRead(File& file, bool keepOthersOut) {
  cache_.BeginOperation();
  file_ = &file;
  readFromDisk_ = false;
  if (held_ || locked_) return;  // locked: the step begins again after a StaleRead
  if (keepOthersOut) Lock(LockKind::kShared);
  Refresh();
}

bool DiskStore::EndRead() {
  if (held_) return true;
  if (locked_) {
    Unlock();
    return true;
  }
  if (!readFromDisk_ || !LoadHeader(false)) return true;
  Discard();
  return false;
}

void DiskStore::Load(uint32_t number, Block& block) {
  if (!held_ && !locked_) {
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
  if (!held_) {
    Lock(LockKind::kExclusive);
    Refresh();
  }
  BeginStatement();
}

void DiskStore::EndUpdate() {
  if (held_) return;
  if (!Dirty().empty() || HeaderChanged()) Write();
  Unlock();
}

void DiskStore::Write() {
  WriteChanges();
  isUnsafe_ = true;
}

void DiskStore::AbandonUpdate() noexcept {
  UndoStatement();
  if (!held_) Unlock();
}

void DiskStore::Hold(File& file, bool alone) {
  if (held_) return;
  file_ = holder_ = &file;
  if (!alone) Lock(LockKind::kExclusive);
  Refresh();
  held_ = true;
}

void DiskStore::Commit() {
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

void DiskStore::Release() {
  if (!held_) return;
  Commit();
  held_ = false;
  Unlock();
}

void DiskStore::Close(File& file, bool) {
  if (held_ && holder_ == &file) Release();
  file_ = &file;
  if (isUnsafe_) file.Sync();
  isUnsafe_ = false;
}

void DiskStore::RollBack() {
  if (!held_) return;
  file_ = holder_;
  Discard();
  held_ = false;
  LoadHeader(true);
  Unlock();
}

}  // namespace vlt
