#include "channels/locked_records.h"

#include "channels/state.h"

namespace vlt {
namespace {

// Other processes hold a record for some microseconds while they read or write it.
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
  if (!channel.exclusive && !channel.file.Lock(region, kind, kPatience))
    RaiseError(channel.in, Error::Busy);
  held_ = region;
}

void LockedRecords::Release(Channel& channel) {
  if (held_ && !channel.exclusive) channel.file.Unlock(*held_);
  held_.reset();
}

size_t LockedRecords::Read(Channel& channel, const Request& request, uint64_t offset, char* to,
                           size_t length) {
  const Region region{offset, length};
  const bool keeps = request.statement == Token::Extract || request.keepLock;
  const bool exclusive = keeps || Changes(request.statement);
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
  if (!exclusive || count == 0) Release(channel);
  return count;
}

void LockedRecords::Write(Channel& channel, const Request& request, uint64_t offset,
                          std::string_view record) {
  const Region region{offset, record.size()};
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
  size_t count = channel.file.Read(offset, to, length);
  int tries = channel.in.parameters["VR"];
  if (tries == 0) return count;
  for (; tries >= 0; --tries) {
    if (channel.file.Read(offset, count) == std::string_view(to, count)) return count;
    count = channel.file.Read(offset, to, length);
  }
  throw OsError(kVerifyFailed);
}

void WriteVerified(Channel& channel, uint64_t offset, std::string_view data) {
  channel.file.Write(offset, data);
  int tries = channel.in.parameters["VW"];
  if (tries == 0) return;
  for (; channel.file.Read(offset, data.size()) != data; --tries) {
    if (tries == 0) throw OsError(kVerifyFailed);
    channel.file.Write(offset, data);
  }
}

}  // namespace vlt
