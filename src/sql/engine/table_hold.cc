// How a channel keeps others from its records, and from its table: EXTRACT and LOCK.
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

// Where the database has no locks for rows, those of the lock file stand in for them. Nobody else can write from the
// moment one is looked for to the end of the work, so that no change gets lost between them.
void TableChannel::Alone(const std::function<bool()>& take, const std::function<void()>& work) {
  constexpr int kPatience = 100;  // milliseconds; most are held for moments only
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
  Alone([&] { return !lock_.IsHeldByOthers(name); }, change);
}

// Keeps others from changing the record in hand, which is read once more: it may have changed until
// now. False when it is gone. What was held before is not kept meanwhile, as two programs could wait for each other.
bool TableChannel::Hold() {
  ReleaseRecordLock();
  const Place key = position_.Of(0);
  const Statement select = table_.ToHold(key);
  position_.LeavePage();
  sql::Rows ahead = std::exchange(page_, {});
  const size_t next = next_;
  NewPage();  // of the one that was read ahead nothing counts when the record can't be had
  if (!session_->Kind().hasRowLocks) {
    Alone([&] { return lock_.HoldRecord(FirstKeyText(key)); }, [&] { Run(select, NewPage()); });
  } else {
    const Statement& sent = Note(select);
    Guarded(in, [&] {
      if (!InTransaction()) return position_.HoldAside(*session_, sent, NewPage());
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
  SetHeld(key);
  return true;
}

// RESTORE gives up what was extracted since BEGIN. A server holds rows for the transaction alone.
void TableChannel::SetHeld(const Place& key) {
  position_.SetHeld(key);
  if (!InTransaction()) return;
  state_->holders[this] = [this](bool isValid) {
    if (!isValid || session_->Kind().hasRowLocks) ReleaseRecordLock();
  };
}

// What was extracted before the transaction is held by a connection that has no part in it, and RESTORE would not take
// back what that one writes. It lets the record go; whoever has changed it in that moment must not lose his change.
void TableChannel::HoldInTransaction() {
  const Place key = position_.HeldKey();
  position_.Release(*session_);
  JoinTransaction();
  sql::Rows now;
  try {
    session_->Run(table_.ToHold(key), now);
  } catch (const Failure& failure) {
    if (failure.trouble != Trouble::kBusy) throw;
  }
  if (!position_.IsAmong(now)) GiveUpWaiting(in);
  SetHeld(key);
}

void TableChannel::ReleaseRecordLock() {
  state_->holders.erase(this);
  lock_.ReleaseRecord();
  Guarded(in, [&] { position_.Release(*session_); });
}

bool TableChannel::TryTakeAlone() {
  if (!serverLock_) return lock_.TakeAlone();
  bool isTaken = false;
  Guarded(in, [&] { isTaken = serverLock_->TakeAlone(); });
  return isTaken;
}

void TableChannel::Share() {
  bool isDone = true;
  if (serverLock_)
    Guarded(in, [&] { isDone = serverLock_->GiveBack(); });
  else if (!lock_.Share())
    Refuse(Error::Busy);
  if (!isDone) Refuse(Error::Channel);
}

}  // namespace vlt::sql
