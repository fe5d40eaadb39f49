// The connections of an interpreter, and the transaction that they share.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "channels/transactions.h"
#include "core/interpreter.h"
#include "sql/databases.h"

namespace vlt::sql {

// One connection for all channels with the same login.
class Session {
 public:
  Session(std::string name, std::unique_ptr<Client> client);

  const std::string& Name() const { return name_; }
  const Database& Kind() const { return client_->Kind(); }
  const std::string& Place() const { return place_; }

  void Run(const Statement& statement, Rows& rows);
  // Before a statement that changes something: it waits for the end of an open transaction.
  void BeginChange(bool inTransaction);
  void End(const char* how);
  bool HasChanges() const { return hasChanges_; }
  bool IsUsable() const { return isUsable_; }

 private:
  const std::string name_;
  const std::unique_ptr<Client> client_;
  std::string place_;
  bool hasChanges_ = false;
  bool isUndone_ = false;  // the database has taken the changes back; RESTORE makes that known
  bool isUsable_ = true;
};
using SessionPtr = std::shared_ptr<Session>;

// A server takes long to connect, and programs open a table for one record.
struct IdleSession {
  SessionPtr session;
  int64_t since;
};

struct State {
  std::vector<std::weak_ptr<Session>> sessions;
  std::vector<IdleSession> idle;  // for some seconds behind their last channels
  int idleTimer = 0;
  std::vector<SessionPtr>
      changed;  // they live on until the transaction ends, also without a channel
  bool inTransaction = false;
};

// A connection that is there, or the one that `connect` makes.
SessionPtr OpenSession(State& state, const std::string& name, bool isAlone,
                       const std::function<std::unique_ptr<Client>()>& connect);

// A channel has no more use for it.
void LeaveSession(Interpreter& in, SessionPtr session);

std::unique_ptr<TransactionPart> MakeTransactionPart(Interpreter& in, std::shared_ptr<State> state);

// Error::SystemCall with the database's own words, or Error::Busy.
[[noreturn]] void RaiseFailure(Interpreter& in, const Failure& failure);

}  // namespace vlt::sql
