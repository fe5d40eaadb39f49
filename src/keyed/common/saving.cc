// How changes reach the disk: at the end of a statement they go into the shadow pages, and about once a second from
// there into the data. disk_store.h says why.
#include <algorithm>
#include <utility>

#include "keyed/common/disk_store.h"
#include "platform/clock.h"
#include "platform/large_memory.h"

namespace vlt {
namespace {

// Saves of a file keep the disk busy for a tenth of the time at most.
constexpr int kSavingShare = 10;
constexpr int64_t kLeastPause = 100;

// Records that don't come in the order of their keys change the same pages again and again. If nobody waits for a save,
// these pages may gather for longer.
constexpr int64_t kLongestPauseAlone = 10000;

uint64_t MostLiveAlone() {
  static const uint64_t most = std::min(MachineMemory() / 8, uint64_t{1} << 30);
  return most;
}

}  // namespace

// --- Into the shadow pages

void DiskStore::Write() {
  if (file_->ReadOnly()) throw OsError(kOsBusy);
  roomAhead_ = 0;
  if (!file_->HasName()) {
    WriteChanges();
  } else if (HasLive()) {
    WriteLive([&] {
      live_->Commit();
      if (confirms_) Confirm();
    });
  } else {
    WriteApart();
  }
  ChangesWritten();
  isUnsafe_ = true;
}

// When this returns, what the change writes has reached the disk. If it throws, the change hasn't happened, and callers
// retry it. After the first half of the save, no error belongs to the change any more. The next save tries the second
// half again.
void DiskStore::ForGood(const std::function<void()>& change) {
  const int64_t start = Ticks();
  confirms_ = true;
  try {
    change();
  } catch (...) {
    confirms_ = false;
    throw;
  }
  if (std::exchange(confirms_, false)) return;  // the change has written nothing
  try {
    FinishSaving({this}, start);
  } catch (const ValueError&) {
  }
}

void DiskStore::Confirm() {
  try {
    live_->BeginSaving();
    file_->Sync();
  } catch (...) {
    live_->TakeBack();
    throw;
  }
  confirms_ = false;
}

bool DiskStore::HasLive() {
  if (!live_ && CanShareMemory()) Join(Live::kMake);
  return live_ != nullptr;
}

void DiskStore::WriteLive(const std::function<void()>& finish) {
  if (!live_->IsCurrent()) Fail(kBlockCutOff);
  // The transaction is this channel's own: the disk has failed.
  while (IsStaged() && !Settle()) SettleElsewhere();
  if (live_->IsSaving()) SaveLive();
  if (EndAfterWrite() > live_->Begin()) {
    SaveLive();
    CutLive();
    Join(Live::kMakeAgain);
  }
  for (bool isFull = false;;) {
    try {
      WriteChanges();
      finish();
      break;
    } catch (const OsError& e) {
      live_->Abandon();
      JoinWhenLost();
      // A save makes room among the shadow pages, but none in the data.
      if (e.number != kOsDiskFull || isFull || !live_ || live_->IsEmpty() || live_->HasRoomFor(1)) {
        if (e.number == kOsDiskFull && !IsHeld() && room_ == kEnough) room_ = kLacksIt;
        throw;
      }
      isFull = true;
      SaveLive();
    } catch (...) {
      live_->Abandon();
      throw;
    }
  }
  state_ = live_->Now();
}

void DiskStore::WriteApart() {
  const uint64_t size = file_->Size();
  live_ = ShadowPages::Make(*this, layout_, EndAfterWrite(), FileMemory::kOwn);
  try {
    WriteChanges();
    live_->Commit();
    live_->WriteOut();
  } catch (...) {
    live_.reset();
    if (file_->Size() > size) file_->Resize(size);
    throw;
  }
  BringIn();
  CutLive();
}

// --- Into the data

// Writes the shadow pages to the data. Returns the files that have changed.
std::vector<File*> DiskStore::BringIn() {
  std::vector<File*> files;
  live_->ForEach([&](uint64_t address, std::string_view bytes) {
    File& file = FileOf(static_cast<uint32_t>(address >> kFileShift));
    file.Write(address & ShadowPages::kOffset, bytes);
    if (std::find(files.begin(), files.end(), &file) == files.end()) files.push_back(&file);
  });
  return files;
}

// Each step waits for the disk once, however many files there are.
// Requires: others are kept out.
void DiskStore::SaveTogether(const std::vector<DiskStore*>& stores) {
  const int64_t start = Ticks();
  std::vector<DiskStore*> filled;
  std::vector<File*> files;
  for (DiskStore* store : stores) {
    if (store->live_->IsEmpty()) continue;
    store->live_->BeginSaving();
    filled.push_back(store);
    files.push_back(store->file_);
  }
  File::SyncAll(files);
  FinishSaving(filled, start);
}

// Requires: the shadow pages of these stores have reached the disk.
void DiskStore::FinishSaving(const std::vector<DiskStore*>& stores, int64_t start) {
  std::vector<File*> changed;
  for (DiskStore* store : stores)
    for (File* file : store->BringIn()) changed.push_back(file);
  File::SyncAll(changed);
  for (DiskStore* store : stores) {
    const bool isFresh = store->live_->Now() == store->state_;
    store->live_->Saved();
    if (isFresh) store->state_ = store->live_->Now();
    store->live_->SetSaveTime(Ticks(), Ticks() - start);
    store->isUnsafe_ = false;
  }
}

// The shadow pages know the header of their data. If it changed without them, the next process to join them would
// regard them as those of other content, and discard what waits there.
void DiskStore::WriteHeaderBytes(uint32_t offset, std::string_view bytes) {
  if (live_ && !live_->IsEmpty()) SaveLive();
  file_->Write(offset, bytes);
  if (live_) live_->NoteHeader();
}

// Makes the file end with its data again. Blocks that a transaction has both filled and emptied were never written, but
// the header counts them.
void DiskStore::CutLive() {
  EndDataAt(std::max(DataSize(), EndIn(FirstBytes())));
}

// After a power cut, a file may be as long as it was with shadow pages, but lack its last page, which tells where they
// are. Then the gap before them is still there: a hole directly after the data. Apart from that, only KEYED makes such
// a hole.
void DiskStore::CutHole(std::string_view header) {
  constexpr size_t kLeast = ShadowPages::kLeastGap;
  const uint64_t dataEnd = EndIn(header), end = std::max(dataEnd, RoomIn(header));
  if (dataEnd == 0 || file_->Size() < end + kLeast) return;
  const std::string hole = file_->Read(end, kLeast);
  if (hole.find_first_not_of('\0') == hole.npos) file_->Resize(end);
}

bool DiskStore::IsTimeToSave() const {
  if (!live_) return Ticks() - lastSync_ >= kSaveEvery;
  int64_t pause = std::max(kSaveEvery, live_->SaveTook() * kSavingShare);
  if (IsAlone()) pause = std::min(pause, kLongestPauseAlone);
  if (live_->Bytes() >= (IsAlone() ? std::max(MostLiveAlone(), kMostLive) : kMostLive))
    pause = kLeastPause;
  const int64_t since = Ticks() - live_->SavedAt();
  return since >= pause || since < 0;  // the pages were saved in another run of the system
}

// The statement has succeeded already. If the save fails, the next statement tries it again.
void DiskStore::SaveIfTime() noexcept {
  if (!live_ || !IsTimeToSave()) return;
  try {
    SaveLive();
  } catch (const ValueError&) {
    live_->SetSaveTime(Ticks(), 0);
  }
}

// --- Safe from power cuts

bool DiskStore::IsUnsafe() const {
  return isUnsafe_ && (!live_ || live_->IsCurrent());
}

// Returns false if some changes stay in the shadow pages, on the disk. A transaction that somebody has left here is
// settled by the next process that needs the file. On a full disk, the data may find no room, even where they had some:
// a copy may share it with them. The shadow pages are as safe, and the next process saves them, too.
bool DiskStore::MakeSafe() {
  bool isSaved = true;
  if (live_) {
    if (!live_->IsCurrent()) {
      // Another process has saved them.
    } else if (IsStaged()) {
      live_->ChangeAgain();
      file_->Sync();
      isSaved = false;
    } else {
      try {
        SaveLive();
      } catch (const OsError& e) {
        if (e.number != kOsDiskFull) throw;
        file_->Sync();
        isSaved = false;
      }
    }
  } else if (isUnsafe_) {
    file_->Sync();
  }
  isUnsafe_ = false;
  lastSync_ = Ticks();
  return isSaved;
}

// The same for changes that count already. What the disk refuses is logged, and the next save or Close reports it.
// Nobody can tell what a server has kept, so there an error is thrown at once.
void DiskStore::MakeDoneSafe(bool isEmptied) {
  try {
    if (MakeSafe() && isEmptied) GiveBackRoom();
  } catch (const OsError& e) {
    if (!CanShareMemory()) throw;
    if (host_.report)
      host_.report("The disk can't store the changes in " + file_->Path() + ": " +
                   OsErrorText(e.number));
  }
}

bool DiskStore::Flush(File& file) {
  if (use_ == Use::kStatement || file.ReadOnly()) return true;
  Commit();
  if (!IsUnsafe()) return true;
  if (!IsTimeToSave()) return false;
  File* current = std::exchange(file_, &file);
  if (!IsHeld() && lock_.TryLock(file)) use_ = Use::kStatement;
  try {
    if (use_ != Use::kNobody) MakeSafe();
  } catch (...) {
    Unlock();
    file_ = current;
    throw;
  }
  Unlock();
  file_ = current;
  return !IsUnsafe();
}

}  // namespace vlt
