// LOCK, and EXTRACT where a database has no locks of its own for rows.
//
// They are regions of a lock file: each table has one, shared by all who have it open, and each record
// that is held. The file lies beside the prefix file, so that a shared folder serves several machines;
// without one it is that of the machine.
#pragma once

#include <optional>
#include <string>

#include "platform/file.h"

namespace vlt::sql {

class TableLock {
 public:
  // `database`, `table`: the same for everybody who means them.
  TableLock(const std::string& prefixFile, const std::string& database, const std::string& table);

  bool Share() { return file_.TryLock(table_, LockKind::kShared); }
  void Close() { file_.Close(); }
  bool TakeAlone() { return file_.TryLock(table_, LockKind::kExclusive); }

  // Whoever wants to write into a database that takes one at a time stands in line: no fast one is always first.
  bool TakeTurn() { return file_.TryLock(turn_, LockKind::kExclusive); }
  void EndTurn() { file_.Unlock(turn_); }

  bool HoldRecord(const std::string& key);
  void ReleaseRecord();
  bool HoldsRecord() const { return record_.has_value(); }
  bool IsHeldByOthers(const std::string& key) const;

 private:
  Region RegionOf(const std::string& key) const;

  const std::string name_;
  const Region turn_, table_;
  File file_;
  std::optional<Region> record_;
};

}  // namespace vlt::sql
