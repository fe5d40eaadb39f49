// EXTRACT and LOCK: how a channel locks its records, and its table.
#include <utility>

#include "core/ports.h"
#include "core/waiting.h"
#include "platform/wait.h"
#include "sql/engine/table_channel.h"

namespace vlt::sql {

std::string TableChannel::FirstKeyText(const Place& key) const {
  return Rows().LockName(Rows().Keys()[0], key);
}

void TableChannel::BeginInTurn() {
  if (session_->HasChanges()) return;
  constexpr int kPatience = 5000;  // milliseconds
  const bool hasTurn = in.host->waitPoint().Retry([this] { return lock_.TakeTurn(); }, kPatience);
  const struct Ending {
    TableLock& lock;
    bool hasTurn;
    ~Ending() {
      if (hasTurn) lock.EndTurn();
    }
  } ending{lock_, hasTurn};
  if (InTransaction())
    JoinTransaction();
  else
    session_->BeginChange();
}

// If the database has no row locks, those of the lock file take their place. Nobody else can write from the moment when
// a lock is looked for to the end of the work, so that no change gets lost between them.
void TableChannel::Alone(const std::function<bool()>& take, const std::function<void()>& work) {
  constexpr int kPatience = 100;  // milliseconds; most locks are held only for moments
  const bool hadChanges = session_->HasChanges();
  bool isTaken = false;
  Guarded(in, [&] {
    isTaken = in.host->waitPoint().Retry(
        [&] {
          BeginInTurn();
          if (take()) return true;
          if (!hadChanges) GiveUpJoining();
          return false;
        },
        kPatience);
  });
  if (!isTaken) Refuse(Error::Busy);
  if (hadChanges || InTransaction()) return work();
  try {
    work();
  } catch (...) {
    session_->GiveUp();
    throw;
  }
  Guarded(in, [&] { session_->Finish(); });
}

void TableChannel::Undisturbed(const Place& key, const std::function<void()>& change) {
  if (session_->Kind().hasRowLocks) return change();
  const std::string name = FirstKeyText(key);
  Alone([&] { return !lock_.IsLockedByOthers(name); }, change);
}

// Locks the current record, and reads it once more, since it may have changed until now. Returns false if it is gone.
// The record that was locked before is unlocked first, since two programs could wait for each other (deadlock).
bool TableChannel::Hold() {
  ReleaseRecordLock();
  const Place key = position_.Of(0);
  const Statement select = table_.ToHold(key);
  position_.LeavePage();
  sql::Rows ahead = std::exchange(page_, {});
  const size_t next = next_;
  NewPage();  // if the record can't be locked, nothing that was read ahead counts
  if (!session_->Kind().hasRowLocks) {
    Alone([&] { return lock_.TryLockRecord(FirstKeyText(key)); }, [&] { Run(select, NewPage()); });
  } else {
    const Statement& sent = Note(select);
    Guarded(in, [&] {
      if (!InTransaction()) return position_.LockRow(*session_, sent, NewPage());
      JoinTransaction();
      session_->Run(sent, NewPage());
    });
  }
  std::string_view record;
  if (page_.Count() > 1 && position_.IsAmong(page_)) {
    page_ = std::move(ahead);  // the others with its key are still to come
    next_ = next;
  } else if (!TakeOnly(record)) {
    position_.Miss(0, key);
    return false;
  }
  SetLocked(key);
  return true;
}

// RESTORE unlocks what was extracted since BEGIN. A server locks rows only for the transaction.
void TableChannel::SetLocked(const Place& key) {
  position_.SetLocked(key);
  if (!InTransaction()) return;
  state_->holders[this] = [this](bool isValid) {
    if (!isValid || session_->Kind().hasRowLocks) ReleaseRecordLock();
  };
}

// A record that was extracted before the transaction is locked by a connection that has no part in it, and RESTORE
// would not roll back what that one writes. So that connection unlocks the record, and the transaction locks it. If
// somebody else has changed it in that moment, that change must not be lost.
void TableChannel::HoldInTransaction() {
  const Place key = position_.LockedKey();
  position_.Release(*session_);
  JoinTransaction();
  sql::Rows now;
  try {
    session_->Run(table_.ToHold(key), now);
  } catch (const Failure& failure) {
    if (failure.kind != FailureKind::kBusy) throw;
  }
  if (!position_.IsAmong(now)) RaiseBusy(in);
  SetLocked(key);
}

void TableChannel::ReleaseRecordLock() {
  state_->holders.erase(this);
  lock_.ReleaseRecordLock();
  Guarded(in, [&] { position_.Release(*session_); });
}

bool TableChannel::TryLockExclusive() {
  if (!serverLock_) return lock_.TryLockExclusive();
  bool isTaken = false;
  Guarded(in, [&] { isTaken = serverLock_->TryLockExclusive(); });
  return isTaken;
}

void TableChannel::UnlockExclusive() {
  bool isDone = true;
  if (serverLock_)
    Guarded(in, [&] { isDone = serverLock_->UnlockExclusive(); });
  else if (!lock_.TryLockShared())
    Refuse(Error::Busy);
  if (!isDone) Refuse(Error::Channel);
}

}  // namespace vlt::sql
