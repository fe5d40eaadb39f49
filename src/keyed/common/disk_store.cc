#include "keyed/common/disk_store.h"

#include <algorithm>
#include <cassert>
#include <chrono>
#include <thread>
#include <utility>

namespace vlt {
namespace {

constexpr uint64_t kOffset = ShadowPages::kOffset;

constexpr size_t kLeastHeader = 512;

// Locked, shared, by every process that has the file open from another computer.
constexpr Region kRemoteUse = {2, 1, true};
constexpr Region kRefresh = {3, 1, true};  // excludes nobody

// Disk space is claimed in pieces of this size, if there is that much.
constexpr uint64_t kClaimed = uint64_t{256} << 10;

// Making shadow pages takes as long as some reads that lock the file.
constexpr int kReadsWithoutLive = 8;

// At least this many changed blocks have their disk space before there are any. Each may be new, and take another
// place.
constexpr uint64_t kLeastAhead = 32;
constexpr uint64_t kPlaces = 3;

}  // namespace

// Conditions that hold between two operations. Each belongs to the code that changes it; only here they stand together.
void DiskStore::CheckState() const {
  assert(!IsHeld() || holder_);
  assert(IsInTransaction() || !isEmptied_);
  assert(use_ == Use::kAlone || roomAhead_ == 0);  // others would take that room
  assert(room_ != kLacksIt);                       // the statement has tried again
  assert(use_ != Use::kNobody || !live_ || canShareMemory_ == kYes);
  assert(!live_ || dataSize_);
  assert(!live_ || file_);
  assert(heldRecords_ >= 0);
}

// --- The lock

// While the host waits, an event may run program code that uses this very file. That code may open and close a channel
// of its own, or change something in the open transaction, which has the lock then.
void DiskStore::Lock(LockKind kind, Turn turn) {
  constexpr int kLook = 20;  // milliseconds
  assert(use_ == Use::kNobody);
  File* const file = file_;
  bool isLong = false;
  try {
    for (uint32_t news = WakeCount(); !lock_.LockSoon(*file_, kind, turn, isLong);
         news = WakeCount()) {
      if (host_.whileWaiting) host_.whileWaiting();
      file_ = file;
      if (IsHeld()) return;
      if (turn == Turn::kOnce) throw StaleRead{};
      isLong = !lock_.IsNext() && !WaitForWake(news, kLook, ShadowPages::kFileIsFree);
    }
  } catch (...) {
    file_ = file;
    throw;
  }
  use_ = Use::kStatement;
}

bool DiskStore::WaitForWake(uint32_t known, int milliseconds, uint32_t who) {
  if (live_) return live_->WaitForWake(known, milliseconds, who);
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return false;
}

// Programs that have waited for the end of a transaction get the file once before this program continues with its next
// record.
void DiskStore::LetOthersPass() {
  if (lock_.LockSoon(*file_, LockKind::kExclusive, Turn::kLetOthersPass)) lock_.Unlock(*file_);
}

void DiskStore::Unlock() noexcept {
  if (use_ != Use::kStatement) return;
  use_ = Use::kNobody;
  if (canShareMemory_ == kNo) live_.reset();  // they were made for this operation
  lock_.Unlock(*file_);
}

// Takes the lock and reads the newest state. What a killed program has left is settled before anything else.
void DiskStore::LockAndRefresh(LockKind kind, Turn turn, Live live) {
  const bool comes = !CanShareMemory() && LockForRemoteUse();
  try {
    LockSettled(kind, turn, live);
  } catch (...) {
    if (comes)
      remoteLock_.Close();  // this process hasn't settled anything: others may still have pages
    throw;
  }
}

void DiskStore::LockSettled(LockKind kind, Turn turn, Live live) {
  for (bool isSettled = false; !isSettled;) {
    Lock(kind, turn);
    if (IsHeld()) return;
    try {
      const bool isNew = !live_ || !live_->IsCurrent();
      if (isNew) {
        if (live_) Discard();
        Join(live);
      }
      isSettled = !IsStaged() || Settle();
      if (isSettled && isNew && dataSize_ && IsUsedRemotely()) FinishForOthers();
      CountHeldRecords();
      Refresh();
    } catch (...) {
      Unlock();
      throw;
    }
    if (isSettled) return;
    Unlock();
    SettleElsewhere();
  }
}

// --- What others have done

bool DiskStore::CanShareMemory() {
  if (canShareMemory_ == kUnknown) {
    canShareMemory_ = host_.sharesMemory && file_->IsLocal() ? kYes : kNo;
    needsFreeSpace_ = file_->MovesWhenWritten();
  }
  return canShareMemory_ == kYes;
}

bool DiskStore::IsUsedRemotely() {
  return !CanShareMemory() || file_->IsLocked(kRemoteUse, LockKind::kExclusive);
}

// Returns false if this process has that lock already, or if nobody else can see the file.
bool DiskStore::LockForRemoteUse() {
  if (remoteLock_ || !file_->HasName()) return false;
  // The lock belongs to the store, whichever of its channels is closed first. If the file was renamed meanwhile, the
  // statement is retried.
  File lock = File::Open(file_->Path(), Access::kRead, Sharing::kUnseen);
  if (lock.Id() != file_->Id()) throw OsError(kOsBusy);
  lock.TryLock(kRemoteUse, LockKind::kShared);
  remoteLock_ = std::move(lock);
  return true;
}

// Taking a lock makes the system forget what it has cached of a file on another computer. That costs a round trip, so a
// program that reads one record after the other may be some moments behind.
void DiskStore::RefreshRemoteFile(bool readsOn) {
  constexpr int64_t kBehind = 50;
  if (!remoteLock_ || (readsOn && Ticks() - refreshedAt_ < kBehind)) return;
  if (remoteLock_.TryLock(kRefresh, LockKind::kShared)) remoteLock_.Unlock(kRefresh);
  refreshedAt_ = Ticks();
}

bool DiskStore::IsDiskFull() {
  return needsFreeSpace_ && !file_->HasRoomFor(kMostLive);
}

// Looks for shadow pages after the data, and makes new ones if `live` allows it.
void DiskStore::Join(Live live) {
  if (live_) isUnsafe_ = false;  // somebody has saved them
  roomAhead_ = 0;
  live_.reset();
  dataSize_.reset();
  state_ = {};
  hasRemotePages_ = false;
  if (!file_->HasName()) return;  // nobody else sees this file
  const auto kind = CanShareMemory() ? FileMemory::kShared : FileMemory::kOwn;
  const std::string header = FirstBytes();
  if (header.size() < kLeastHeader) Fail(kBlockCutOff);
  if (auto place = ShadowPages::FindPlace(*file_, EndIn(header))) {
    dataSize_ = place->dataSize;
    live_ = ShadowPages::Join(*this, layout_, *place, kind, openSince_);
    // A process was killed at the end of a save: the data have everything.
    if (live_ && use_ != Use::kNobody && !live_->IsCurrent()) live_.reset();
  }
  if (!live_ && live != Live::kFind && CanShareMemory() && !file_->ReadOnly() &&
      (live == Live::kMakeAgain || use_ == Use::kAlone || !IsUsedRemotely())) {
    if (dataSize_)
      CutLive();
    else if (live == Live::kMake)
      CutHole(header);
    dataSize_ = file_->Size();
    // A program that has a file alone usually fills it.
    const uint64_t end = EndAfterWrite(), more = use_ == Use::kAlone ? 2 * kMostChanged : 0;
    live_ = ShadowPages::Make(*this, layout_, end + more, kind);
  }
  if (live_) claimed_.clear();
}

// The disk had no room for a change of the pages. Then this process has a copy of some, and no longer sees what others
// change there.
void DiskStore::JoinWhenLost() {
  if (!live_ || !live_->IsLost()) return;
  live_.reset();
  if (IsHeld()) Join(Live::kFind);
}

// A transaction may have the lock for long, and changes nothing here before it is saved. So a process that comes
// meanwhile can read without the lock, like those that are here already.
void DiskStore::JoinBesideTransaction() {
  if (!lock_.OthersWrite(*file_)) return;
  if (live_) Discard();
  try {
    Join(Live::kFind);
  } catch (const ValueError&) {
    live_.reset();  // they are being cut off right now
  }
  if (live_ && live_->IsSaving() && IsUsedRemotely())
    live_.reset();  // they exist for one statement only
}

// Saves what others had in memory, or what a process has left that was killed in the middle of a statement. A process
// that may not write, or is not the only reader, sees these pages over the data instead.
void DiskStore::FinishForOthers() {
  hasRemotePages_ = live_ != nullptr;
  if (IsStaged() || file_->ReadOnly() || !lock_.TryLock(*file_)) return;
  if (live_) {
    File::SyncAll(BringIn());
    live_->SetDataSize(live_->End());
  }
  CutLive();
  hasRemotePages_ = false;
}

// The count contains one for all records that this process has locked. It is removed when the process has the header
// lock anyway; until then, others look for locks that don't exist.
void DiskStore::CountHeldRecords() {
  if (!live_) return;
  const bool holds = heldRecords_ > 0, isCounted = countedBy_ == live_->Maker();
  if (holds != isCounted && live_->CountHeldRecords(holds ? 1 : -1))
    countedBy_ = holds ? live_->Maker() : 0;
}

void DiskStore::Refresh() {
  if (live_ && canShareMemory_ == kYes) return RefreshFromLive();
  if (!LoadHeader()) return;
  Discard();
  // All blocks have to be read again, and this header may be half of the next one.
  if (use_ == Use::kNobody) LockAndRefresh(LockKind::kShared, Live::kFind);
}

void DiskStore::RefreshFromLive() {
  for (ShadowPages::State now = live_->Now(); now != state_ && live_->IsKnown();
       now = live_->Now()) {
    try {
      LoadHeader();
    } catch (const ValueError&) {
      if (live_->Now() == now && live_->IsKnown()) throw;
      continue;
    }
    if (live_->Now() != now) continue;
    Discard();
    state_ = now;
  }
}

// --- The data

uint64_t DiskStore::DataSize() {
  return live_ ? live_->DataSize() : dataSize_ ? *dataSize_ : file_->Size();
}

// Tolerates one block: the last block or record may not have been written to its end.
void DiskStore::CheckEnd() {
  std::string header(headerSize_, '\0');
  ReadBytes(0, header.data(), header.size());
  const uint64_t end = live_ ? live_->End() : DataSize();
  if (EndIn(header) > end + BlockCache::kLargestBlock) Fail(kWrongBlockKind);
}

void DiskStore::GrowData(uint64_t size) {
  if (size <= DataSize()) return;
  if (live_ && size <= live_->Begin()) return live_->SetDataSize(size);
  const bool hadLive = live_ != nullptr;
  if (hadLive) SaveLive();
  if (hadLive || dataSize_) CutLive();
  file_->Resize(size);
  if (hadLive) Join(Live::kMakeAgain);
}

void DiskStore::EndDataAt(uint64_t size) {
  live_.reset();
  dataSize_.reset();
  file_->Resize(size);
}

// Bytes after the data of the first file are never read, whatever they are.
size_t DiskStore::ReadData(uint64_t address, char* to, size_t size) {
  const uint64_t offset = address & kOffset;
  const uint32_t segment = static_cast<uint32_t>(address >> kFileShift);
  if (segment == 0 && (live_ || dataSize_))
    size = static_cast<size_t>(std::min<uint64_t>(size, std::max(DataSize(), offset) - offset));
  return FileOf(segment).Read(offset, to, size);
}

void DiskStore::ClaimData(uint64_t address, size_t size) {
  const uint64_t first = address / kClaimed, last = (address + size - 1) / kClaimed;
  for (uint64_t piece = first; piece <= last; ++piece) {
    if (!claimed_.insert(piece).second) continue;
    File& file = FileOf(static_cast<uint32_t>(address >> kFileShift));
    try {
      file.Claim(piece * kClaimed & kOffset, kClaimed);
    } catch (const OsError&) {
      claimed_.erase(piece);
      file.Claim(address & kOffset, size);  // there may be room for this much
    }
  }
}

size_t DiskStore::ReadBytes(uint64_t address, char* to, size_t size) {
  readFromDisk_ = true;
  if (live_) return live_->Read(address, to, size);
  size_t got = ReadData(address, to, size);
  std::fill(to + got, to + size, '\0');
  return got;
}

uint8_t DiskStore::HeaderByte(uint32_t offset) {
  char byte = 0;
  ReadBytes(offset, &byte, 1);
  return static_cast<uint8_t>(byte);
}

// --- Reading

void DiskStore::BeginRead(File& file, bool blockWriters, bool isLate) {
  CheckState();
  // A read doesn't wait for the end of a transaction: a moment later, it can read beside it.
  const Turn turn = blockWriters ? Turn::kLetOthersPass : Turn::kOnce;
  blockWriters |= isLate;
  cache_.BeginOperation();
  file_ = &file;
  JoinWhenLost();
  const bool readsOn = std::exchange(readsOn_, false);
  if (use_ != Use::kNobody) return;  // kStatement: the step begins again after a StaleRead
  if (CanShareMemory()) {
    if (!live_ || !live_->IsKnown()) JoinBesideTransaction();
    // A record that will be locked must be counted there, so that others see it.
    if (!live_ && !file.ReadOnly() && (blockWriters || ++readsWithoutLive_ > kReadsWithoutLive)) {
      readsWithoutLive_ = 0;
      try {
        LockAndRefresh(LockKind::kExclusive, turn == Turn::kOnce ? turn : Turn::kAtOnce,
                       Live::kMake);
        Unlock();
      } catch (const OsError& e) {
        if (e.number != kOsDiskFull) throw;  // reading needs no room
      }
      if (IsHeld()) return;
    }
    // Writers may make pages at any time. And no part of a transaction may be seen before the others.
    blockWriters |= !live_ || !live_->IsKnown() || !SeesTransaction();
  } else if (!remoteLock_ && file.HasName()) {
    LockAndRefresh(LockKind::kExclusive, Live::kFind);
    Unlock();
    if (IsHeld()) return;
  } else if (!blockWriters && !(blockWriters = hasRemotePages_)) {
    RefreshRemoteFile(readsOn);
  }
  if (!blockWriters) {
    try {
      Refresh();
    } catch (...) {
      Unlock();
      throw;
    }
    // If they have been saved meanwhile, and filled again, this process has an index of the old ones.
    blockWriters = use_ == Use::kNobody && live_ && !live_->IsKnown();
  }
  if (blockWriters) {
    if (std::exchange(hasBooked_, false)) LetOthersPass();
    LockAndRefresh(LockKind::kShared, turn, Live::kFind);
  }
  readFromDisk_ = false;
}

bool DiskStore::EndRead() {
  if (IsHeld()) return true;
  if (use_ == Use::kStatement) {
    Unlock();
    return true;
  }
  if (!live_ || !readFromDisk_ || live_->Now() == state_) return true;
  Discard();
  state_ = {};
  return false;
}

bool DiskStore::NoteHeldRecord() {
  ++heldRecords_;
  CountHeldRecords();
  return true;
}

void DiskStore::ForgetHeldRecord() {
  --heldRecords_;
}

void DiskStore::Load(uint32_t number, Block& block) {
  if (!live_ && use_ == Use::kNobody) {
    const uint64_t version = TreeVersion();
    LockAndRefresh(LockKind::kShared, Live::kFind);
    if (TreeVersion() != version) throw StaleRead{};
  }
  ReadBlock(number, block);
}

// --- Writing

void DiskStore::BeginUpdate(File& file) {
  CheckState();
  cache_.BeginOperation();
  file_ = &file;
  JoinWhenLost();
  if (!IsHeld()) {
    LockAndRefresh(LockKind::kExclusive, Live::kMake);
  } else if (use_ == Use::kAlone && (Ticks() - lastCommit_ >= kSaveEvery ||
                                     Dirty().size() * BlockSize() >= kMostChanged)) {
    Commit();
  }
  BeginStatement();
}

void DiskStore::EndUpdate() {
  const bool mayWait = use_ == Use::kAlone && !needsFreeSpace_;
  const bool waits = IsInTransaction() || (mayWait && HasRoomAhead());
  if (!waits && mayWait && room_ == kEnough) {
    room_ = kLacksIt;
    throw OsError(kOsDiskFull);
  }
  if (!waits && (!Dirty().empty() || HeaderChanged())) {
    if (IsDiskFull()) throw OsError(kOsDiskFull);
    Write();
  }
  room_ = kEnough;
  if (IsHeld()) return;
  SaveIfTime();
  Unlock();
}

// Returns true if everything that waits in memory has its place on the disk, even if others take the rest. For a file
// without shared memory nobody can tell, and the answer is true.
bool DiskStore::HasRoomAhead() {
  if (!file_->HasName() || !CanShareMemory()) return true;
  if (roomAhead_ > 0 ? Dirty().size() <= roomAhead_ : Dirty().empty() && !HeaderChanged())
    return true;
  constexpr uint64_t kMostMaps = 256;
  const uint64_t changed = Dirty().size(),
                 blocks = std::max(changed + std::min(changed, kMostMaps), kLeastAhead);
  try {
    if (!live_) Join(Live::kMakeAgain);
    const uint64_t end = EndAfterWrite() + kPlaces * (blocks - changed) * BlockSize();
    if (end > live_->Begin()) return false;
    ClaimData(DataSize(), end - std::min(end - 1, DataSize()));
    live_->ClaimRoomFor(static_cast<uint32_t>(blocks + std::min(blocks, kMostMaps) + kLeastAhead),
                        end);
  } catch (const OsError& e) {
    if (e.number != kOsDiskFull) throw;
    return false;
  }
  roomAhead_ = blocks;
  return true;
}

// On a full disk, a statement gets a second chance in which it takes no more than it must. Changes that wait from
// before have their room, and are written first. The data get back what the shadow pages have taken beyond those of a
// shared file.
bool DiskStore::MayDoWithLessRoom() {
  const bool lacksIt = room_ == kLacksIt;
  room_ = lacksIt ? kSavesIt : kEnough;
  if (lacksIt && use_ == Use::kAlone) {
    WriteHeld();
    if (live_ && (live_->Room() > 3 * kMostLive ||
                  EndAfterWrite() + kLeastAhead * kPlaces * BlockSize() > live_->Begin())) {
      SaveLive();
      CutLive();
    }
  }
  return lacksIt;
}

void DiskStore::AbandonUpdate() noexcept {
  UndoStatement();
  if (!IsHeld()) Unlock();
}

void DiskStore::WriteBytes(uint64_t address, const char* from, size_t size) {
  assert(IsHeld() || use_ == Use::kStatement);
  if (live_) return live_->Write(address, from, size);
  FileOf(static_cast<uint32_t>(address >> kFileShift)).Write(address & kOffset, from, size);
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
