#include "sql/engine/locks.h"

#include "platform/machine_file.h"

namespace vlt::sql {
namespace {

constexpr char kName[] = "varlenta.sql-locks";
constexpr std::string_view kSuffix = ".sql-locks";

// Two names hardly ever have the same place (their FNV-1a hash), and then they only wait for each other.
Region PlaceOf(const std::string& name) {
  uint64_t hash = 14695981039346656037u;
  for (char c : name) hash = (hash ^ static_cast<uint8_t>(c)) * 1099511628211u;
  return {hash >> 3};
}

File OpenLockFile(const std::string& prefixFile) {
  if (!prefixFile.empty())
    if (File beside = File::Open(prefixFile).OpenSibling(kSuffix, true)) return beside;
  return OpenMachineFile(kName);
}

}  // namespace

TableLock::TableLock(const std::string& prefixFile, const std::string& database,
                     const std::string& table)
    : name_(database + '\n' + table),
      turn_(PlaceOf(database)),
      table_(PlaceOf(name_)),
      file_(OpenLockFile(prefixFile)) {}

Region TableLock::RegionOf(const std::string& key) const {
  return PlaceOf(name_ + '\n' + key);
}

bool TableLock::TryLockRecord(const std::string& key) {
  ReleaseRecordLock();
  const Region region = RegionOf(key);
  if (!file_.TryLock(region, LockKind::kExclusive)) return false;
  record_ = region;
  return true;
}

void TableLock::ReleaseRecordLock() {
  if (record_) file_.Unlock(*record_);
  record_.reset();
}

bool TableLock::IsLockedByOthers(const std::string& key) const {
  return file_.IsLocked(RegionOf(key), LockKind::kExclusive);
}

}  // namespace vlt::sql
