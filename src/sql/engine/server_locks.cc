/*
 * Implements LOCK in two ways behind ServerLock. TableLocks combines a named lock with a lock of
 * the table itself, and asks the server only when exclusive use is wanted. LocksByName also
 * registers those who merely have the table open, with a shared lock, and takes every lock under a
 * short guard lock. Both give up their locks when destroyed and swallow failures there, because a
 * destructor must not throw.
 */
#include "sql/engine/server_locks.h"

#include <algorithm>

#include "base/text.h"

namespace vlt::sql {
namespace {

class TableLocks : public ServerLock {
 public:
  // The order of the members matters: table_ needs session_, and name_ needs table_.
  TableLocks(SessionPtr session, const std::string& database, const std::string& table, int seconds)
      : session_(std::move(session)),
        table_(QuoteName(table, session_->Kind(), true)),
        name_(database + '.' + table_),
        seconds_(seconds) {}
  ~TableLocks() override {
    try {
      UnlockExclusive();
    } catch (const Failure&) {  // the server releases the lock with the connection
    }
  }

  bool Open(bool isAlone) override { return !isAlone || TryLockExclusive(); }

  bool TryLockExclusive() override {
    // Asking first refuses a taken lock at once. GET_LOCK waits up to seconds_ only if somebody
    // takes it between the two questions.
    if (!Ask("IS_FREE_LOCK(") || !Ask("GET_LOCK(", ", " + std::to_string(seconds_))) return false;
    try {
      session_->LockTable(table_);
    } catch (const Failure&) {  // somebody changes the table: the next attempt starts over
      Ask("RELEASE_LOCK(");
      throw;
    }
    return isHeld_ = true;
  }

  bool UnlockExclusive() override {
    // Cleared before the server is asked, so that the destructor doesn't repeat a failed attempt.
    // A second call does nothing and returns true.
    if (!std::exchange(isHeld_, false)) return true;
    // With uncommitted changes, the session postpones this until its transaction ends.
    session_->UnlockTables();
    Ask("RELEASE_LOCK(");
    return true;
  }

 private:
  bool Ask(std::string_view function, const std::string& more = "") {
    Statement ask("SELECT ");
    (ask += function).Add(name_, ValueKind::kText);
    (ask += more) += ")";
    Rows answer;
    session_->Run(ask, answer);
    // No row, or an answer other than 1, counts as a refusal.
    return answer.Count() && answer.Text(0, 0).starts_with('1');
  }

  const SessionPtr session_;
  const std::string table_, name_;
  const int seconds_;
  bool isHeld_ = false;
};

class LocksByName : public ServerLock {
 public:
  // Upper case gives "items" and "Items" the same locks. The place in here_ separates tables of
  // the same name in different databases.
  LocksByName(std::shared_ptr<State> state, SessionPtr session, const std::string& table)
      : state_(std::move(state)),
        session_(std::move(session)),
        locks_(*session_->TheClient().Locks()),
        name_("LOCK_" + MapBytes(table, kUpperCase)),
        here_(session_->Place() + '\n' + name_) {}
  ~LocksByName() override {
    try {
      UnlockExclusive();
      if (isOpen_) locks_.Release('S' + name_, true);
    } catch (const Failure&) {  // the server releases the locks with the connection
    }
  }

  bool Open(bool isAlone) override {
    return Decide([&] {
      // Locks belong to the connection, so the server reports nothing of other channels here.
      if (std::ranges::count(state_->lockedHere, here_) || !locks_.IsFree('X' + name_))
        return false;
      // Doesn't wait. The shared lock comes before Claim, which expects it among the holders.
      isOpen_ = locks_.Take('S' + name_, true, 0);
      if (!isOpen_ || !isAlone || Claim()) return isOpen_;
      // Exclusive use was refused, so the share must go too, or it would hinder others.
      locks_.Release('S' + name_, true);
      return isOpen_ = false;
    });
  }

  bool TryLockExclusive() override {
    return isAlone_ || Decide([&] { return Claim(); });
  }

  bool UnlockExclusive() override {
    if (!std::exchange(isAlone_, false)) return false;
    // Removed before the release, which may fail: a leftover entry would make Open refuse this
    // table.
    std::erase(state_->lockedHere, here_);
    locks_.Release('X' + name_, false);
    return true;
  }

 private:
  static constexpr int kPatience = 10000, kTry = 10;  // milliseconds

  template <typename Work>
  bool Decide(Work work) {
    // Without the guard, somebody could take X between another's check of X and its taking of S.
    // If the guard doesn't come free in time, the answer is the same as a refusal.
    if (!locks_.Take('G' + name_, false, kPatience)) return false;
    const bool answer = work();
    locks_.Release('G' + name_, false);
    return answer;
  }
  bool Claim() {
    // One holder of S is this channel itself, so Open must have succeeded before.
    if (locks_.CountHolders('S' + name_) > 1 || !locks_.IsFree('X' + name_)) return false;
    isAlone_ = locks_.Take('X' + name_, false, kTry);
    // Lets Open refuse other channels that share this state.
    if (isAlone_) state_->lockedHere.push_back(here_);
    return isAlone_;
  }

  const std::shared_ptr<State> state_;
  const SessionPtr session_;
  NamedLocks& locks_;
  const std::string name_, here_;
  bool isOpen_ = false, isAlone_ = false;
};

}  // namespace

std::unique_ptr<ServerLock> LockTables(SessionPtr session, const std::string& database,
                                       const std::string& table, int seconds) {
  return std::make_unique<TableLocks>(std::move(session), database, table, seconds);
}

// Requires a client that has named locks: the constructor dereferences Locks().
std::unique_ptr<ServerLock> LockByName(std::shared_ptr<State> state, SessionPtr session,
                                       const std::string& table) {
  return std::make_unique<LocksByName>(std::move(state), std::move(session), table);
}

}  // namespace vlt::sql
