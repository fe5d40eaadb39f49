// The connections of an interpreter, and the transaction that they share.
#pragma once

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "channels/transactions.h"
#include "core/interpreter.h"
#include "sql/client/databases.h"
#include "sql/engine/options.h"

namespace vlt::sql {

// A server takes long to connect, and programs open a table for one record: what nobody uses is kept for some seconds.
struct IdleSession {
  std::shared_ptr<class Session> session;
  int64_t since;
};

// One connection for all channels with the same login.
class Session {
 public:
  using Connect = std::function<std::unique_ptr<Client>()>;

  // `connect` owns all that it touches: who doesn't wait for the server leaves it alone with that.
  Session(Interpreter& in, const Connect& connect);

  const Database& Kind() const { return client_->Kind(); }
  const std::string& Place() const { return place_; }
  Client& TheClient() { return *client_; }
  bool StoresUnicode() const { return storesUnicode_; }  // in all columns

  void Run(const Statement& statement, Rows& rows) {
    Call([&] { client_->Run(statement, rows); });
  }
  std::unique_ptr<MoreRows> Begin(const Statement& statement, Rows& rows, size_t most);
  bool Read(MoreRows& answer, Rows& rows, size_t most);
  size_t Catalog(Client::List what, const TableName& table, Rows& rows);

  // One that changes something: all of it counts, or it fails and nothing does. `oneRow`: it means a single row, which
  // that SELECT finds, and fails when there are several.
  void RunChange(const Statement& statement, Rows& rows, const Statement* oneRow = nullptr);

  // Before a statement that changes something: it waits for the end of an open transaction.
  void BeginChange();
  void End(Client::Turn how);
  // While somebody else has a file, the changes go on waiting; after other failures nothing stays.
  void Commit();
  void Finish();  // the same, and nothing waits
  void GiveUp();  // takes the changes back, for another reason than this can tell
  // The same for the program, which must hear of tables that know no transactions.
  void TakeBack();
  bool HasChanges() const { return hasChanges_; }
  bool IsUsable() const { return isUsable_; }
  bool IsWhole() const { return isUsable_ && !isUndone_; }  // its transaction

  // Programs may begin and end transactions by statements of their own as well: then nothing here does.
  void RunTurn(Client::Turn turn, const Statement& statement, Rows& rows);
  bool HasOwnTransaction() const { return hasOwnTransaction_; }
  void GiveUpOwnTransaction();  // that nobody can end any more

  // By statements of the server, which ends a transaction when tables are locked or let go, and lets them go when one
  // begins. So a table is locked before the first change, and free when the changes are final.
  void LockTable(const std::string& table);
  void UnlockTables();

  // Holds the row that the statement finds, by a connection beside this one. Who is done with it leaves it to the
  // next: most programs hold one or two records at a time, and servers have few connections to give.
  std::shared_ptr<Session> HoldAside(const Statement& select, Rows& row);
  void EndAside(const std::shared_ptr<Session>& aside, Client::Turn how);
  bool KeepsSpare(int64_t since);  // drops those that nobody has used since then

  // Of the database and of who has logged in; a connection without a name is its channel's own.
  std::string name, login;

 private:
  void Call(const std::function<void()>& work);
  void Watched(const std::function<void()>& work);
  void Transact(Client::Turn turn);
  void FreeTables();

  Interpreter& in_;
  const Connect connect_;
  std::unique_ptr<Client> client_;
  std::string place_;
  bool storesUnicode_ = false;
  std::vector<IdleSession> spare_;  // connections that hold nothing
  std::atomic<bool> isRunning_ = false;
  bool hasChanges_ = false;
  bool isUndone_ = false;  // the database has taken the changes back; RESTORE makes that known
  bool isUsable_ = true;
  bool hasOwnTransaction_ = false;
  enum class Tables : uint8_t { kFree, kLocked, kToBeFree } tables_ = Tables::kFree;
};
using SessionPtr = std::shared_ptr<Session>;

// What SYSTEM_INFO tells of the tables opened by [oci], from 200 on.
enum class Counter : uint8_t {
  kOne,  // always
  kLogons,
  kOpens,
  kShared,  // OPENs that found a connection
  kSelects,
  kInserts,
  kUpdates,
  kDeletes,
  kDescribed = 13,  // tables
  kCommands,        // on channels without a table
  kCount,
};

class RecordCache;

struct State {
  std::vector<std::weak_ptr<Session>> sessions;
  std::vector<IdleSession> idle;  // behind their last channels
  int idleTimer = 0;
  // They live on until the transaction ends, also without a channel.
  std::vector<SessionPtr> changed;
  bool inTransaction = false;

  uint64_t changes = 1;  // by this interpreter: what was read before one may be out of date
  std::map<std::string, uint64_t> changedAt;  // the last one of each table, by that count
  uint64_t allChangedAt = 0;                  // by statements of the program, or by RESTORE
  uint64_t undoneAt = 1;  // by RESTORE alone: what was read before it may never have been final
  std::map<std::string, Defaults, std::less<>> defaults;  // by the section of the settings
  std::map<std::string, std::weak_ptr<RecordCache>> caches;
  // Channels with a record that the transaction holds: told when it ends, and whether its changes count.
  std::map<const void*, std::function<void(bool isValid)>> holders;
  void TellHolders(bool isValid) {
    for (const auto& [channel, tell] : std::exchange(holders, {})) tell(isValid);
  }
  std::vector<std::string> lockedHere;  // tables that channels have alone by a lock of the server
  std::array<int64_t, static_cast<size_t>(Counter::kCount)> counters{1};
  void Count(const Prefix& prefix, Counter counter) {
    if (prefix.isCounted) ++counters[static_cast<size_t>(counter)];
  }
};

// A connection that is there, or the one that `connect` makes. Without a login of its own an OPEN takes that
// of another channel.
SessionPtr OpenSession(Interpreter& in, const std::string& name, const std::string& login,
                       bool isAlone, const Session::Connect& connect, bool* isShared = nullptr);

// A channel has no more use for it.
void LeaveSession(Interpreter& in, SessionPtr session);

std::unique_ptr<TransactionPart> MakeTransactionPart(Interpreter& in, std::shared_ptr<State> state);

// Error::SystemCall with the database's own words, or Error::Busy.
[[noreturn]] void RaiseFailure(Interpreter& in, const Failure& failure,
                               Error error = Error::SystemCall);

// Does the work; a Failure becomes an error of the program.
template <typename Work>
void Guarded(Interpreter& in, Work work, Error error = Error::SystemCall) {
  std::optional<Failure> failed;
  try {
    work();
  } catch (const Failure& failure) {
    failed = failure;
  }
  if (failed) RaiseFailure(in, *failed, error);
}

}  // namespace vlt::sql
