// Files that a channel holds for longer than one statement, because it has them alone or in a transaction. Its
// statements need no lock then, and their changes wait in memory. Also how a channel leaves a file, which it holds for
// that moment.
#include <utility>

#include "keyed/common/disk_store.h"
#include "platform/clock.h"

namespace vlt {
namespace {

// How long a channel that is closed waits for the lock, in milliseconds. It may be the last one and have to clean up. A
// save may take longer, and a program that was stopped in the middle of one doesn't end it.
constexpr int64_t kPatienceToLeave = 200, kLongestToLeave = 5000;

}  // namespace

void DiskStore::BeginExclusive(File& file) {
  if (use_ == Use::kTransaction) use_ = Use::kTransactionAlone;  // no other channel has the file
  if (IsHeld()) return;
  file_ = holder_ = &file;
  LockAndRefresh(LockKind::kExclusive, Live::kFind);
  Unlock();
  use_ = Use::kAlone;
  lastCommit_ = Ticks();
}

// A process that comes in the middle of a transaction can read if there are shadow pages; otherwise it has to wait.
void DiskStore::EndExclusive() {
  Commit();
  if (use_ == Use::kAlone) {
    use_ = Use::kNobody;
    SaveIfTime();  // a shared file may have fewer pages; nobody waits for it yet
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
  BeginStatement();  // so that a full disk leaves the changes as they are, to be retried
  try {
    Write();
  } catch (...) {
    UndoStatement();
    throw;
  }
}

// A program that runs one transaction after the other would keep all others out if it never let them pass.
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
  lock_.DeliverStops();
  holder_ = &file;
  use_ = isAlone ? Use::kTransactionAlone : Use::kTransaction;
}

// Changes that can't be written continue to wait. After any other failure, others may have the file again.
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
      isUnsafe_ |= live_ && !live_->IsEmpty();  // a process that has closed the file relies on it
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

// Frees the file after a transaction. A channel that had it alone before keeps it.
void DiskStore::FreeFile(bool staysAlone) {
  Unlock();
  WakeWaiters(ShadowPages::kFileIsFree);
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
      LoadHeader();  // nobody may close the file with the refused changes
      Discard();
      throw;
    }
  });
  if (IsInTransaction())
    isEmptied_ = true;
  else
    MakeDoneSafe(true);  // a power cut must not bring back a header whose blocks are gone
}

void DiskStore::GiveBackRoom() {
  Discard();
  Trim();
}

// Returns false if others keep the lock for long. Another process that saves the file may leave it right afterwards,
// and has seen this channel then. A process that keeps the file for longer saves everything when it is done.
bool DiskStore::LockToLeave() {
  const int64_t begin = Ticks();
  for (int64_t since = begin; !lock_.LockSoon(*file_, LockKind::kExclusive, Turn::kAtOnce);) {
    const int64_t now = Ticks();
    if (live_ && live_->IsSaving()) since = now;
    if (now - since > kPatienceToLeave || now - begin > kLongestToLeave) return false;
  }
  return true;
}

// The last process to leave removes the pages. It keeps the lock, which ends at the same moment as its use of the file.
// So the next process to get the lock knows whether it is the last one, and a new process, which looks for the pages
// under the lock, never finds pages that are just being cut off.
void DiskStore::Close(File& file, Remaining remaining) {
  if (holder_ == &file) {
    EndTransaction(true);
    EndExclusive();
  }
  // The others save what this one has changed: within a second, or with their transaction.
  if (IsHeld() || remaining == Remaining::kWriters) return;
  const bool isLast = remaining == Remaining::kNone;
  file_ = &file;
  if (file.ReadOnly() || !(IsUnsafe() || (isLast && (live_ || dataSize_)))) return;
  if (!live_ && isUnsafe_) MakeSafe();  // needs no lock
  if (!LockToLeave()) return;           // others keep the file, for long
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
