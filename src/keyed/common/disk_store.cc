#include "keyed/common/disk_store.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"

namespace vlt {
namespace {

constexpr uint64_t kOffset = (uint64_t{1} << DiskStore::kFileShift) - 1;

// Between two calls of the host. Most locks are held for some microseconds.
constexpr int kPatience = 20;

// To make live pages takes as long as some reads that lock the file.
constexpr int kReadsWithoutLive = 8;

// What a file that is held keeps in the cache, and what any file has in live pages, goes on its way after
// so many milliseconds, or when it takes so much memory. The disk is busy with it for a tenth of the time
// at most.
constexpr int64_t kSaveEvery = 1000;
constexpr int kSavingShare = 10;
constexpr int64_t kLeastPause = 100;
constexpr size_t kMostChanged = size_t{16} << 20;
constexpr uint64_t kMostLive = uint64_t{64} << 20;

}  // namespace

// --- The lock

void DiskStore::Lock(LockKind kind) {
  isWaiting_ = true;
  try {
    while (!file_->Lock(fileHeader_.lock, kind, kPatience))
      if (host_.whileWaiting) host_.whileWaiting();
  } catch (...) {
    isWaiting_ = false;
    throw;
  }
  isWaiting_ = false;
  locked_ = true;
}

void DiskStore::Unlock() noexcept {
  if (!locked_) return;
  locked_ = false;
  try {
    file_->Unlock(fileHeader_.lock);
  } catch (const ValueError&) {
    // The system has taken the file away, and the lock with it.
  }
}

void DiskStore::LockToRefresh(LockKind kind, Live live) {
  Lock(kind);
  try {
    if (!live_) Join(live);
    Refresh();
  } catch (...) {
    Unlock();
    throw;
  }
}

// --- What others have done

bool DiskStore::CanShareMemory() {
  if (canShareMemory_ == kUnknown)
    canShareMemory_ = host_.sharesMemory && file_->IsLocal() ? kYes : kNo;
  return canShareMemory_ == kYes;
}

// Looks for live pages, or for what was on its way into the file when its writer was killed.
void DiskStore::Join(Live live) {
  redo_.Forget();
  LivePages::ReadFile readFile = [this](uint64_t address, char* to, size_t size) {
    return ReadFile(address, to, size);
  };
  std::string header = FirstBytes();
  if (CanShareMemory()) live_ = LivePages::Find(*file_, header, layout_, readFile);
  if (!live_) {
    // Who may not write, or is not alone in reading, sees the changes over the bytes of the file.
    if (redo_.Find(*file_) && redo_.Load(header) && !file_->ReadOnly() &&
        file_->TryLock(fileHeader_.lock, LockKind::kExclusive))
      BringIn(true);
    if (live == Live::kMake && mayMakeLive_ && CanShareMemory() && !file_->ReadOnly()) {
      // Others who use them may have no right to make the redo file.
      if (redo_.Make(*file_)) live_ = LivePages::Make(*file_, FirstBytes(), layout_, readFile);
      mayMakeLive_ = live_ != nullptr;
    }
  }
  state_ = {};
}

void DiskStore::Refresh() {
  if (live_) return RefreshFromLive();
  if (!LoadHeader()) return;
  Discard();
  // All blocks have to be read again, and this header may be half of the next one.
  if (locked_ || IsHeld()) return;
  Lock(LockKind::kShared);
  Join(Live::kFind);
  if (LoadHeader()) Discard();
}

void DiskStore::RefreshFromLive() {
  for (LivePages::State now = live_->Now(); now != state_; now = live_->Now()) {
    if (now.commits != state_.commits) {
      try {
        LoadHeader();
      } catch (const ValueError&) {
        if (live_->Now() == now) throw;
        continue;
      }
      if (live_->Now() != now) continue;
      Discard();
    }
    if (now.arrivals != state_.arrivals) isUnsafe_ = false;  // the file has all of before
    state_ = now;
  }
}

size_t DiskStore::ReadFile(uint64_t address, char* to, size_t size) {
  size_t got =
      FileOf(static_cast<uint32_t>(address >> kFileShift)).Read(address & kOffset, to, size);
  return redo_.HasChanges() ? redo_.Patch(address, to, size, got) : got;
}

size_t DiskStore::ReadBytes(uint64_t address, char* to, size_t size) {
  readFromDisk_ = true;
  if (live_) return live_->Read(address, to, size);
  size_t got = ReadFile(address, to, size);
  std::fill(to + got, to + size, '\0');
  return got;
}

uint8_t DiskStore::HeaderByte(uint32_t offset) {
  char byte = 0;
  ReadBytes(offset, &byte, 1);
  return static_cast<uint8_t>(byte);
}

// --- Reading

void DiskStore::BeginRead(File& file, bool keepOthersOut) {
  cache_.BeginOperation();
  file_ = &file;
  if (IsHeld() || locked_) return;  // locked: the step begins again after a StaleRead
  if (!live_ && CanShareMemory()) {
    // A record that will be held must be noted there, so that others see it.
    if (mayMakeLive_ && !file.ReadOnly() &&
        (keepOthersOut || ++readsWithoutLive_ > kReadsWithoutLive)) {
      LockToRefresh(LockKind::kExclusive, Live::kMake);
      Unlock();
    }
    keepOthersOut |= !live_;  // who writes may make them at any time
  }
  if (keepOthersOut) return LockToRefresh(LockKind::kShared, Live::kFind);
  try {
    Refresh();
  } catch (...) {
    Unlock();
    throw;
  }
  readFromDisk_ = false;
}

bool DiskStore::EndRead() {
  if (IsHeld()) return true;
  if (locked_) {
    Unlock();
    return true;
  }
  if (!live_ || !readFromDisk_ || live_->Now() == state_) return true;
  Discard();
  state_ = {};
  return false;
}

bool DiskStore::NoteHeldRecord() {
  return live_ && live_->CountHeldRecords(1);
}

void DiskStore::ForgetHeldRecord() {
  live_->CountHeldRecords(-1);
}

void DiskStore::Load(uint32_t number, Block& block) {
  if (!live_ && !IsHeld() && !locked_) {
    Lock(LockKind::kShared);
    Join(Live::kFind);
    if (LoadHeader()) {
      Discard();
      throw StaleRead{};
    }
  }
  ReadBlock(number, block);
}

// --- Writing

void DiskStore::BeginUpdate(File& file) {
  cache_.BeginOperation();
  file_ = &file;
  if (!IsHeld()) {
    LockToRefresh(LockKind::kExclusive, Live::kMake);
  } else if (!inTransaction_ && (Ticks() - lastCommit_ >= kSaveEvery ||
                                 Dirty().size() * BlockSize() >= kMostChanged)) {
    Commit();
  }
  BeginStatement();
}

void DiskStore::EndUpdate() {
  if (IsHeld()) return;
  if (!Dirty().empty() || HeaderChanged()) Write();
  SaveIfTime();
  Unlock();
}

void DiskStore::AbandonUpdate() noexcept {
  UndoStatement();
  if (!IsHeld()) Unlock();
}

void DiskStore::WriteBytes(uint64_t address, const char* from, size_t size) {
  if (live_) return live_->Write(address, from, size);
  if (usesRedo_) return redo_.Add(address, {from, size});
  FileOf(static_cast<uint32_t>(address >> kFileShift)).Write(address & kOffset, from, size);
}

void DiskStore::Write() {
  if (file_->ReadOnly()) throw OsError(kOsBusy);
  if (live_) {
    try {
      WriteChanges();
    } catch (...) {
      live_->Abandon();
      throw;
    }
    live_->Commit();
    state_ = live_->Now();
  } else {
    usesRedo_ = redo_.Make(*file_);
    if (usesRedo_) {
      if (redo_.HasChanges()) BringIn(false);  // a full disk has kept them
      redo_.Begin(FirstBytes());
    }
    WriteChanges();
    if (usesRedo_) {
      redo_.Finish(false);
      BringIn(false);
    }
  }
  ChangesWritten();
  isUnsafe_ = true;
}

void DiskStore::BringIn(bool isDurable) {
  std::vector<File*> files;
  redo_.ForEach([&](uint64_t address, std::string_view bytes) {
    File& file = FileOf(static_cast<uint32_t>(address >> kFileShift));
    file.Write(address & kOffset, bytes);
    if (files.empty() || files.back() != &file) files.push_back(&file);
  });
  if (isDurable)
    for (File* file : files) file->Sync();
  redo_.Arrived();
}

// Others are kept out.
void DiskStore::SaveLive() {
  if (live_->IsEmpty()) return;
  int64_t start = Ticks();
  if (!redo_.Make(*file_)) throw OsError(kOsBusy);
  // Until the file has all of the last pages, nothing may take their place in the redo file.
  if (live_->IsArriving() && redo_.Load(FirstBytes())) BringIn(true);
  redo_.Begin(FirstBytes());
  live_->ForEach([this](uint64_t address, std::string_view bytes) { redo_.Add(address, bytes); });
  redo_.Finish(true);
  live_->Arrive();
  BringIn(true);
  live_->Arrived(FirstBytes());
  live_->SetArrivalTime(Ticks(), Ticks() - start);
}

bool DiskStore::IsTimeToSave() const {
  if (!live_) return Ticks() - lastSync_ >= kSaveEvery;
  int64_t pause = std::max(kSaveEvery, live_->ArrivalTook() * kSavingShare);
  if (live_->Bytes() >= kMostLive) pause = kLeastPause;
  return Ticks() - live_->ArrivedAt() >= pause;
}

// The statement is done already. Should the disk be full, its pages stay where they are.
void DiskStore::SaveIfTime() noexcept {
  if (!live_ || !IsTimeToSave()) return;
  try {
    SaveLive();
  } catch (const ValueError&) {
    live_->SetArrivalTime(Ticks(), 0);
  }
}

// --- Safe from power cuts

bool DiskStore::IsUnsafe() const {
  return isUnsafe_ && (!live_ || live_->Now().arrivals == state_.arrivals);
}

void DiskStore::MakeSafe() {
  if (live_) {
    SaveLive();
  } else if (isUnsafe_) {
    file_->Sync();
  }
  isUnsafe_ = false;
  lastSync_ = Ticks();
}

bool DiskStore::Flush(File& file) {
  if (isWaiting_ || locked_) return true;
  Commit();
  if (!IsUnsafe()) return true;
  if (!IsTimeToSave()) return false;
  File* current = std::exchange(file_, &file);
  locked_ = file.TryLock(fileHeader_.lock, LockKind::kExclusive);
  try {
    if (locked_) MakeSafe();
  } catch (...) {
    Unlock();
    file_ = current;
    throw;
  }
  Unlock();
  file_ = current;
  return !IsUnsafe();
}

// --- Files that are held

void DiskStore::TakeAlone(File& file) {
  if (isAlone_) return;
  file_ = holder_ = &file;
  LockToRefresh(LockKind::kExclusive, Live::kMake);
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
  SaveIfTime();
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

void DiskStore::BeginTransaction(File& file) {
  if (inTransaction_) return;
  Commit();
  file_ = holder_ = &file;
  if (!isAlone_) LockToRefresh(LockKind::kExclusive, Live::kMake);
  inTransaction_ = true;
}

void DiskStore::EndTransaction(bool isValid) {
  if (!inTransaction_) return;
  file_ = holder_;
  if (isValid) {
    WriteHeld();
    MakeSafe();
  } else {
    LoadHeader();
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
  MakeSafe();  // no power cut may bring back a header whose blocks are gone
  Discard();
  Trim();
}

// The last one to leave takes away what stands beside the file. It keeps the lock, which ends in one
// moment with its use of the file: so the next one to have it knows whether it is the last, and no
// newcomer, who looks for these files under the lock, comes upon one that is just being erased.
void DiskStore::Close(File& file, bool isLast) {
  if (holder_ == &file) {
    EndTransaction(true);
    Share();
  }
  file_ = &file;
  if (file.ReadOnly() || !(IsUnsafe() || (isLast && (live_ || redo_.IsOpen())))) return;
  if (IsUnsafe()) {
    Lock(LockKind::kExclusive);
  } else if (!file.Lock(fileHeader_.lock, LockKind::kExclusive, kPatience)) {
    return;  // somebody goes on with the file, for long
  }
  locked_ = true;
  try {
    bool isLastOfAll = isLast && !file.IsShared();
    if (IsUnsafe() || isLastOfAll) MakeSafe();
    if (isLastOfAll) {
      live_.reset();
      file.EraseBeside(kLiveSuffix);
      redo_.Erase(file);
    }
  } catch (...) {
    Unlock();
    throw;
  }
  if (!isLast) Unlock();
  locked_ = false;
}

// --- Ciphers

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

}  // namespace vlt
