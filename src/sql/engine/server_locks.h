// LOCK through the server's own locks, which keep out other software, too.
#pragma once

#include <memory>
#include <string>

#include "sql/engine/session.h"

namespace vlt::sql {

class ServerLock {
 public:
  virtual ~ServerLock() = default;
  // Called by OPEN, which shares the table or locks it exclusively. Returns false if somebody else has locked the table
  // exclusively, or, if isAlone is set, has it open at all.
  virtual bool Open(bool isAlone) = 0;
  virtual bool TryLockExclusive() = 0;
  virtual bool
  UnlockExclusive() = 0;  // LockByName returns false if the table was not locked exclusively
};

// LOCKTABLES= of [mysql]: a named lock and a lock of the table. Other channels on the same connection share them. There
// are only exclusive locks, so Open succeeds unless isAlone is set.
std::unique_ptr<ServerLock> LockTables(SessionPtr session, const std::string& database,
                                       const std::string& table, int seconds);

// The named locks of SQL Server: G guards each decision, S is held by all who have the table open, and X by the one who
// has locked it exclusively.
std::unique_ptr<ServerLock> LockByName(std::shared_ptr<State> state, SessionPtr session,
                                       const std::string& table);

}  // namespace vlt::sql
