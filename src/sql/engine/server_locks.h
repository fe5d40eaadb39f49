// LOCK by the server's own locks, which keep out other software too.
#pragma once

#include <memory>
#include <string>

#include "sql/engine/session.h"

namespace vlt::sql {

class ServerLock {
 public:
  virtual ~ServerLock() = default;
  // At OPEN: along with others, or alone. False when somebody else has the table alone, or has it at all.
  virtual bool Open(bool isAlone) = 0;
  virtual bool TakeAlone() = 0;
  virtual bool GiveBack() = 0;  // false when it was not had
};

// LOCKTABLES= of [mysql]: a named lock and a lock of the table. Other channels on the same connection have
// them too.
std::unique_ptr<ServerLock> LockTables(SessionPtr session, const std::string& database,
                                       const std::string& table, int seconds);

// The locks by name of SQL Server: G guards each decision, whoever has the table open holds S, and X who has
// it alone.
std::unique_ptr<ServerLock> LockByName(std::shared_ptr<State> state, SessionPtr session,
                                       const std::string& table);

}  // namespace vlt::sql
