// Whether a disk has room left, where the system itself is no good at telling.
#pragma once

#include <sys/vfs.h>

#include <cstdint>
#include <functional>

namespace vlt {

// Of an open file's disk. Only a Btrfs is asked: any other one says at once that it is full. A Btrfs first writes down
// all that any program has changed, to find some room, and that for each single page that changes, too, even where
// that has its place already. So nobody takes the last of it, and who wants more hears so at once.
bool DiskHasRoom(int descriptor, uint64_t length);

// No other computer changes anything there.
bool IsOwnDisk(const struct statfs& status);

// Parts of a file that have no disk space yet. Where the file system doesn't tell, all is one.
void ForEachGap(int descriptor, uint64_t begin, uint64_t end,
                const std::function<void(uint64_t begin, uint64_t end)>& visit);

}  // namespace vlt
