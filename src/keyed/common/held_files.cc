// Files that one channel holds: it has them alone, or in a transaction. Its statements need no lock then, and their
// changes wait in memory. And how a channel leaves a file, which it holds for that moment.
#include <utility>

#include "keyed/common/disk_store.h"
#include "platform/clock.h"

namespace vlt {
namespace {

// For the one who closes a file, and may have to clean up behind the last who did. A save may take longer, and a program
// that was stopped in the midst of one doesn't end it.
constexpr int64_t kPatienceToLeave = 200, kLongestToLeave = 5000;

}  // namespace

void DiskStore::TakeAlone(File& file) {
  if (use_ == Use::kTransaction) use_ = Use::kTransactionAlone;  // no other channel has the file
  if (IsHeld()) return;
  file_ = holder_ = &file;
  LockAndRefresh(LockKind::kExclusive, Live::kFind);
  Unlock();
  use_ = Use::kAlone;
  lastCommit_ = Ticks();
}

// Who comes in the middle of a transaction can read when there are live pages, and else has to wait.
void DiskStore::Share() {
  Commit();
  if (use_ == Use::kAlone) {
    use_ = Use::kNobody;
    SaveIfTime();  // of more than a shared file may have: nobody waits for it yet
  }
  if (use_ != Use::kTransactionAlone) return;
  if (!live_) Join(Live::kMake);
  use_ = Use::kTransaction;
}

void DiskStore::Commit() {
  if (use_ != Use::kAlone) return;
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

// Whoever books one after the other would keep everybody else out if he never let them pass.
void DiskStore::BeginTransaction(File& file) {
  if (IsInTransaction()) return;
  Commit();
  file_ = &file;
  const bool isAlone = std::exchange(use_, Use::kNobody) == Use::kAlone;
  try {
    if (isAlone)
      Lock(LockKind::kExclusive, Turn::kLetOthersPass);
    else
      LockAndRefresh(LockKind::kExclusive, Turn::kLetOthersPass, Live::kMake);
    if (IsInTransaction()) return;
  } catch (...) {
    if (isAlone) use_ = Use::kAlone;
    throw;
  }
  lock_.LetStopsThrough();
  holder_ = &file;
  use_ = isAlone ? Use::kTransactionAlone : Use::kTransaction;
}

// Changes that can't be written wait on. Whatever else fails, others may have the file again.
void DiskStore::EndTransaction(bool isValid) {
  if (!IsInTransaction()) return;
  file_ = holder_;
  if (isValid) WriteHeld();
  const bool isAlone = use_ == Use::kTransactionAlone;
  const bool isEmptied = std::exchange(isEmptied_, false);
  hasBooked_ = true;
  use_ = Use::kStatement;
  try {
    if (isValid) {
      MakeDoneSafe(isEmptied && isAlone);
    } else {
      LoadHeader();
      Discard();
      isUnsafe_ |= live_ && !live_->IsEmpty();  // who has left meanwhile relies on it
    }
  } catch (...) {
    FreeFile(isAlone);
    throw;
  }
  FreeFile(isAlone);
}

void DiskStore::EndUnchangedTransaction() {
  if (!IsInTransaction() || isEmptied_ || !Dirty().empty() || HeaderChanged()) return;
  file_ = holder_;
  const bool isAlone = std::exchange(use_, Use::kStatement) == Use::kTransactionAlone;
  FreeFile(isAlone);
}

// After a transaction. A channel that had the file alone before keeps it.
void DiskStore::FreeFile(bool staysAlone) {
  Unlock();
  TellNews(LivePages::kFileIsFree);
  if (staysAlone) use_ = Use::kAlone;
}

void DiskStore::Empty(File& file) {
  Commit();
  ForGood([&] {
    Update(file, [this] {
      Clear();
      return true;
    });
    if (IsInTransaction()) return;
    try {
      WriteHeld();
    } catch (...) {
      LoadHeader();  // nobody may close the file with what was refused
      Discard();
      throw;
    }
  });
  if (IsInTransaction())
    isEmptied_ = true;
  else
    MakeDoneSafe(true);  // no power cut may bring back a header whose blocks are gone
}

void DiskStore::GiveBackRoom() {
  Discard();
  Trim();
}

// Somebody who saves the file may leave it right afterwards, and then has seen this channel. Who keeps it for longer
// saves what there is when he is done.
bool DiskStore::LockToLeave() {
  const int64_t begin = Ticks();
  for (int64_t since = begin; !lock_.LockSoon(*file_, LockKind::kExclusive, Turn::kAtOnce);) {
    const int64_t now = Ticks();
    if (live_ && live_->IsSaving()) since = now;
    if (now - since > kPatienceToLeave || now - begin > kLongestToLeave) return false;
  }
  return true;
}

// The last one to leave takes the pages away. It keeps the lock, which ends in one moment with its use of the
// file: so the next one to have it knows whether it is the last, and no newcomer, who looks for the pages under
// the lock, comes upon some that are just being cut off.
void DiskStore::Close(File& file, Remaining remaining) {
  if (holder_ == &file) {
    EndTransaction(true);
    Share();
  }
  // They save what this one has changed: within a second, or with their transaction.
  if (IsHeld() || remaining == Remaining::kWriters) return;
  const bool isLast = remaining == Remaining::kNone;
  file_ = &file;
  if (file.ReadOnly() || !(IsUnsafe() || (isLast && (live_ || dataSize_)))) return;
  if (!live_ && isUnsafe_) MakeSafe();  // needs no lock
  if (!LockToLeave()) return;           // somebody goes on with the file, for long
  use_ = Use::kStatement;
  try {
    JoinWhenLost();
    if (live_ ? !live_->IsCurrent() : dataSize_.has_value()) Join(Live::kFind);
    const bool isLastOfAll = isLast && !file.IsShared() && !IsStaged();
    const bool isSaved = !(IsUnsafe() || isLastOfAll) || MakeSafe();
    if (isLastOfAll && isSaved && (live_ || dataSize_)) CutLive();
  } catch (...) {
    Unlock();
    throw;
  }
  if (!isLast) Unlock();
  use_ = Use::kNobody;
}

}  // namespace vlt
