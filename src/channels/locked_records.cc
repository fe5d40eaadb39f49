/*
 * Holds at most one region per object in `held_`, under a lock that outlives a call only when a
 * later operation needs it. Read and Write first compare their region with `held_`: the same
 * region keeps its lock, another one is released before the new one is locked. The bytes then pass
 * through ReadVerified or WriteVerified, and an exception from these releases the lock before it
 * goes on to the caller.
 */
#include "channels/locked_records.h"

#include "channels/callback_locks.h"
#include "channels/state.h"
#include "core/message_box.h"
#include "core/parameter_names.h"
#include "core/waiting.h"

namespace vlt {
namespace {

// Other processes lock a record for some microseconds while they read or write it.
constexpr int kPatience = 50;
constexpr int kVerifyFailed = 25;  // the system's number that programs get to see

bool Changes(Token statement) {
  return statement == Token::Remove || statement == Token::Write || statement == Token::Insert ||
         statement == Token::Update;
}

bool IsSame(const std::optional<Region>& held, const Region& region) {
  return held && held->offset == region.offset && held->length == region.length;
}

}  // namespace

void LockedRecords::Lock(Channel& channel, const Region& region, LockKind kind) {
  // An exclusive channel skips the system's lock, but `held_` is set all the same, so IsLocked
  // answers alike for both kinds of channel.
  if (!channel.exclusive && !channel.file.Lock(region, kind, kPatience)) {
    ++StateOf(channel.in).counters.locksRefused;
    RaiseError(channel.in, Error::Busy);
  }
  held_ = region;
}

void LockedRecords::Release(Channel& channel) {
  // Cleared before the unlocking, so that a failure there leaves no region behind and a second
  // Release does nothing.
  const std::optional<Region> held = std::exchange(held_, std::nullopt);
  if (!held || channel.exclusive) return;
  try {
    channel.file.Unlock(*held);
  } catch (const OsError&) {
    MessageBox box("File locking");
    box.Add("Unlock region failure\rLikely Network/Hardware error");
    box.Confirm(channel.in);
  }
}

size_t LockedRecords::Read(Channel& channel, const Request& request, uint64_t offset, char* to,
                           size_t length) {
  const Region region{offset, length};
  const bool keeps = request.statement == Token::Extract || request.keepLock;
  // Statements that change the record lock it exclusively from their read on, so that a Write of
  // the same region finds it held.
  const bool exclusive = keeps || Changes(request.statement);
  if (request.statement == Token::Extract && IsSame(held_, region) && IsHeldForProgram(channel))
    RaiseBusy(channel.in);
  if (!IsSame(held_, region) || request.statement == Token::Extract) Release(channel);
  if (!held_ && (exclusive || StateOf(channel.in).locksReads))
    Lock(channel, region, exclusive ? LockKind::kExclusive : LockKind::kShared);
  size_t count;
  try {
    count = ReadVerified(channel, offset, to, length);
  } catch (...) {
    Release(channel);
    throw;
  }
  // A read of 0 bytes leaves no lock, even for EXTRACT.
  if (!exclusive || count == 0) Release(channel);
  return count;
}

void LockedRecords::Write(Channel& channel, const Request& request, uint64_t offset,
                          std::string_view record) {
  const Region region{offset, record.size()};
  // The length counts too: after an EXTRACT of 100 bytes, writing 80 at the same offset takes a
  // new lock.
  if (!IsSame(held_, region)) {
    Release(channel);
    Lock(channel, region, LockKind::kExclusive);
  }
  try {
    WriteVerified(channel, offset, record);
  } catch (...) {
    Release(channel);
    throw;
  }
  if (!request.keepLock) Release(channel);
}

size_t ReadVerified(Channel& channel, uint64_t offset, char* to, size_t length) {
  Counters& counters = StateOf(channel.in).counters;
  const int retries = channel.in.parameters[param::kReadChecks];
  ++counters.blocksRead;
  // With 2 retries, up to three reads are made before the error; with 0, the first is returned
  // unchecked.
  for (int tries = 0; tries <= retries; ++tries) {
    const size_t count = channel.file.Read(offset, to, length);
    if (retries == 0) return count;
    ++counters.readsVerified;
    // Compares `count` bytes, not `length`, so that a short read at the end of the file can pass.
    if (channel.file.Read(offset, count) == std::string_view(to, count)) return count;
    ++counters.readsRepeated;
  }
  throw OsError(kVerifyFailed);
}

void WriteVerified(Channel& channel, uint64_t offset, std::string_view data) {
  Counters& counters = StateOf(channel.in).counters;
  const int retries = channel.in.parameters[param::kWriteChecks];
  ++counters.blocksWritten;
  for (int tries = 0; tries <= retries; ++tries) {
    // Each try writes all the data again, not just the check.
    channel.file.WriteWhole(offset, data);
    if (retries == 0) return;
    ++counters.writesVerified;
    if (channel.file.Read(offset, data.size()) == data) return;
    ++counters.writesRepeated;
  }
  throw OsError(kVerifyFailed);
}

}  // namespace vlt
