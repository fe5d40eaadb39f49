// Locks for LOCK, and for EXTRACT where a database has no row locks of its own.
//
// They are regions of a lock file: one for each table, shared by all who have it open, and one for each locked record.
// The file lies beside the prefix file, so that a shared folder serves several machines; without a prefix file, it is
// that of the machine.
#pragma once

#include <optional>
#include <string>

#include "platform/file.h"

namespace vlt::sql {

class TableLock {
 public:
  // `database`, `table`: the same for all processes that mean them.
  TableLock(const std::string& prefixFile, const std::string& database, const std::string& table);

  bool TryLockShared() { return file_.TryLock(table_, LockKind::kShared); }
  void Close() { file_.Close(); }
  bool TryLockExclusive() { return file_.TryLock(table_, LockKind::kExclusive); }

  // In a database that takes one writer at a time, writers queue up here, so that a fast one isn't always first.
  bool TakeTurn() { return file_.TryLock(turn_, LockKind::kExclusive); }
  void EndTurn() { file_.Unlock(turn_); }

  bool TryLockRecord(const std::string& key);
  void ReleaseRecordLock();
  bool HasRecordLock() const { return record_.has_value(); }
  bool IsLockedByOthers(const std::string& key) const;

 private:
  Region RegionOf(const std::string& key) const;

  const std::string name_;
  const Region turn_, table_;
  File file_;
  std::optional<Region> record_;
};

}  // namespace vlt::sql
