// Checks for free disk space, where the system's own answer isn't good enough.
#pragma once

#include <sys/vfs.h>

#include <cstdint>
#include <functional>

namespace vlt {

// Returns true if the disk of an open file has room for that many bytes. Checks only Btrfs, since
// all others report a full disk at once. To find some room, Btrfs first writes back all changes of
// all programs, and repeats this for each single page that changes, even one that already has its
// place. So the last free space is never used, and a program that wants more gets an error at once.
bool DiskHasRoom(int descriptor, uint64_t length);

// Returns true if no other computer can change anything on this disk.
bool IsOwnDisk(const struct statfs& status);

// Calls `visit` for the parts of a file that have no disk space yet. If the file system can't tell,
// this is the whole range.
void ForEachGap(int descriptor, uint64_t begin, uint64_t end,
                const std::function<void(uint64_t begin, uint64_t end)>& visit);

}  // namespace vlt
