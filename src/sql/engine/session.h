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

// A server takes long to connect, and programs open a table for one record. So unused connections are kept for some
// seconds.
struct IdleSession {
  std::shared_ptr<class Session> session;
  int64_t since;
};

// A connection for all channels with the same login.
class Session {
 public:
  using Connect = std::function<std::unique_ptr<Client>()>;

  // `connect` owns everything that it touches, since it is left alone with that if nobody waits for the server any
  // longer.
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

  // Runs a change completely, or it fails and changes nothing. `oneRow`: the change means a single row, which this
  // SELECT finds, and fails if there are several.
  void RunChange(const Statement& statement, Rows& rows, const Statement* oneRow = nullptr);

  // Called before a statement that changes something: the change becomes final at the end of the transaction.
  void BeginChange();
  void End(Client::TransactionStep how);
  // If somebody else has locked a database file, the changes continue to wait; after other failures they are rolled
  // back.
  void Commit();
  void Finish();  // the same, but no changes continue to wait
  void GiveUp();  // rolls back without an error, since there is another one to report
  // Rolls back for the program, which must be told of tables without transactions.
  void RollBack();
  bool HasChanges() const { return hasChanges_; }
  bool IsUsable() const { return isUsable_; }
  // Nothing of its transaction was rolled back.
  bool IsWhole() const { return isUsable_ && !isUndone_; }

  // Programs may also begin and end transactions with statements of their own: then this class doesn't.
  void RunTransactionStep(Client::TransactionStep step, const Statement& statement, Rows& rows);
  bool HasOwnTransaction() const { return hasOwnTransaction_; }
  void GiveUpOwnTransaction();  // which nobody can end any more

  // Locks tables by statements of the server. The server ends a transaction when tables are locked or unlocked, and
  // unlocks them when one begins. So a table is locked before the first change, and unlocked when the changes are
  // final.
  void LockTable(const std::string& table);
  void UnlockTables();

  // Locks the row that the statement finds, on a separate connection. After its use, that connection is kept for the
  // next row: most programs lock one or two records at a time, and servers have few connections to give.
  std::shared_ptr<Session> LockRow(const Statement& select, Rows& row);
  void EndRowLock(const std::shared_ptr<Session>& aside, Client::TransactionStep how);
  bool KeepsSpare(int64_t since);  // drops connections that nobody has used since then

  // The database and its user. A connection without a name belongs to a single channel.
  std::string name, login;

 private:
  void Call(const std::function<void()>& work);
  void Watched(const std::function<void()>& work);
  void Transact(Client::TransactionStep step);
  void FreeTables();

  Interpreter& in_;
  const Connect connect_;
  std::unique_ptr<Client> client_;
  std::string place_;
  bool storesUnicode_ = false;
  std::vector<IdleSession> spare_;  // connections that lock nothing
  std::atomic<bool> isRunning_ = false;
  bool hasChanges_ = false;
  bool isUndone_ = false;  // the database has rolled the changes back; RESTORE makes that known
  bool isUsable_ = true;
  bool hasOwnTransaction_ = false;
  enum class Tables : uint8_t { kFree, kLocked, kToBeFree } tables_ = Tables::kFree;
};
using SessionPtr = std::shared_ptr<Session>;

// Counters that SYSTEM_INFO returns for tables opened through [oci], from 200 on.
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
  std::vector<IdleSession> idle;  // whose last channels are closed
  int idleTimer = 0;
  // Connections with changes. They exist until the transaction ends, also without a channel.
  std::vector<SessionPtr> changed;
  bool inTransaction = false;

  // Counts those by this interpreter: what was read before one may be out of date.
  uint64_t changes = 1;
  std::map<std::string, uint64_t> changedAt;  // the last change of each table, by that count
  uint64_t allChangedAt = 0;  // the same for all tables: by the program's statements, or by RESTORE
  uint64_t undoneAt = 1;      // by RESTORE alone: what was read before it may never have been final
  std::map<std::string, Defaults, std::less<>> defaults;  // by the section of the settings
  std::map<std::string, std::weak_ptr<RecordCache>> caches;
  // Channels with a record that the transaction has locked. They are called when it ends; isValid: its changes count.
  std::map<const void*, std::function<void(bool isValid)>> holders;
  void TellHolders(bool isValid) {
    for (const auto& [channel, tell] : std::exchange(holders, {})) tell(isValid);
  }
  // Tables that channels have locked exclusively on the server.
  std::vector<std::string> lockedHere;
  std::array<int64_t, static_cast<size_t>(Counter::kCount)> counters{1};
  void Count(const Prefix& prefix, Counter counter) {
    if (prefix.isCounted) ++counters[static_cast<size_t>(counter)];
  }
};

// Returns a connection that exists, or the one that `connect` makes. An OPEN without a login uses that of another
// channel.
SessionPtr OpenSession(Interpreter& in, const std::string& name, const std::string& login,
                       bool isAlone, const Session::Connect& connect, bool* isShared = nullptr);

// Called when a channel no longer needs its connection.
void LeaveSession(Interpreter& in, SessionPtr session);

std::unique_ptr<TransactionPart> MakeTransactionPart(Interpreter& in, std::shared_ptr<State> state);

// Raises Error::SystemCall with the database's own message, or Error::Busy.
[[noreturn]] void RaiseFailure(Interpreter& in, const Failure& failure,
                               Error error = Error::SystemCall);

// Runs the work, and turns a Failure into an error of the program.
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
