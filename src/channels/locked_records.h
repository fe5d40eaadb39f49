// Record locks for records at fixed places in a file: each is read and written under the lock that the running
// statement needs.
//
// A plain read locks its record only while it reads. EXTRACT keeps the lock until the next operation on the channel, so
// that nobody else gets the record before the program has changed it. A channel that has the file alone locks nothing.
#pragma once

#include <cstdint>
#include <optional>

#include "channels/channel.h"

namespace vlt {

class LockedRecords {
 public:
  // Returns fewer bytes than asked for only at the end of the file. Raises Error::Busy while somebody else has locked
  // the record.
  size_t Read(Channel& channel, const Request& request, uint64_t offset, char* to, size_t length);
  void Write(Channel& channel, const Request& request, uint64_t offset, std::string_view record);

  void Release(Channel& channel);
  // Returns true if EXTRACT or WRITE LOCK has left its record locked.
  bool IsLocked() const { return held_.has_value(); }

 private:
  void Lock(Channel& channel, const Region& region, LockKind kind);

  std::optional<Region> held_;
};

// Read and write, and check that by reading back, as often as "VR" and "VW" say.
size_t ReadVerified(Channel& channel, uint64_t offset, char* to, size_t length);
void WriteVerified(Channel& channel, uint64_t offset, std::string_view data);

}  // namespace vlt
