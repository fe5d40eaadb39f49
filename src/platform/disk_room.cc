/*
 * Asks the kernel about free space, the kind of file system and the extents of a file; the
 * functions keep no state between calls.
 */
#include "platform/disk_room.h"

#include <linux/btrfs.h>
#include <linux/fiemap.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <sys/ioctl.h>
#include <sys/vfs.h>

#include <algorithm>
#include <new>

namespace vlt {
namespace {

// Must stay available beyond the requested bytes: 1 MiB fits only if 5 MiB are available.
constexpr uint64_t kLeftFree = uint64_t{4} << 20;

}  // namespace

bool DiskHasRoom(int descriptor, uint64_t length) {
  struct statfs status;
  const auto hasRoom = [&] {
    // A failed query counts as room, too.
    return fstatfs(descriptor, &status) != 0 || status.f_type != BTRFS_SUPER_MAGIC ||
           uint64_t{status.f_bavail} * static_cast<uint64_t>(status.f_bsize) >= length + kLeftFree;
  };
  if (hasRoom()) return true;
  // The space of erased files is free only after the changes were written back. This doesn't wait
  // if nothing on this disk has changed since.
  uint64_t change = 0;
  if (ioctl(descriptor, BTRFS_IOC_START_SYNC, &change) != 0) return false;
  // A failed wait is ignored, since the new measurement decides.
  ioctl(descriptor, BTRFS_IOC_WAIT_SYNC, &change);
  return hasRoom();
}

bool IsOwnDisk(const struct statfs& status) {
  switch (static_cast<uint32_t>(status.f_type)) {
    case EXT4_SUPER_MAGIC:
    case BTRFS_SUPER_MAGIC:
    case XFS_SUPER_MAGIC:
    case F2FS_SUPER_MAGIC:
    case TMPFS_MAGIC:
    case OVERLAYFS_SUPER_MAGIC:
      return true;
    default:
      return false;
  }
}

void ForEachGap(int descriptor, uint64_t begin, uint64_t end,
                const std::function<void(uint64_t begin, uint64_t end)>& visit) {
  constexpr uint32_t kAtOnce = 64;
  alignas(fiemap) char memory[sizeof(fiemap) + kAtOnce * sizeof(fiemap_extent)];
  fiemap& map = *new (memory) fiemap;
  // A full batch of 64 extents may have successors, so the next round goes on from `begin`.
  do {
    map = {.fm_start = begin, .fm_length = end - begin, .fm_extent_count = kAtOnce};
    // Without an answer, the loop ends and the rest of the range counts as one gap.
    if (ioctl(descriptor, FS_IOC_FIEMAP, &map) != 0) map.fm_mapped_extents = 0;
    for (uint32_t i = 0; i < map.fm_mapped_extents; ++i) {
      const fiemap_extent& extent = map.fm_extents[i];
      // For the range 0 to 100 and an extent from 40 to 60, this visits 0 to 40; 60 to 100 follows
      // after the loop.
      if (extent.fe_logical > begin) visit(begin, std::min<uint64_t>(extent.fe_logical, end));
      begin = std::max<uint64_t>(begin, extent.fe_logical + extent.fe_length);
    }
  } while (begin < end && map.fm_mapped_extents == kAtOnce);
  if (begin < end) visit(begin, end);
}

}  // namespace vlt
