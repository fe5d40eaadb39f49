// Private disks for a test: small ones that it can fill, and one with Btrfs.
#pragma once

#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "base/error.h"
#include "platform/other_process.h"

namespace vlt {

// Runs `work` in a process of its own, in a folder where only that process sees the disk. Returns
// false if the system doesn't allow tests to mount one.
template <typename Mount, typename Work>
bool OnOwnDisk(Mount mountHere, Work work) {
  constexpr int kNoDisk = 77;
  const auto user = std::to_string(getuid()), group = std::to_string(getgid());
  const int answer = InOtherProcess([&] {
    if (unshare(CLONE_NEWNS) != 0) {
      if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) return kNoDisk;
      // Without a mapping for its user number, the process couldn't create files.
      std::ofstream("/proc/self/uid_map") << user << ' ' << user << " 1";
      std::ofstream("/proc/self/setgroups") << "deny";
      std::ofstream("/proc/self/gid_map") << group << ' ' << group << " 1";
    }
    mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr);
    if (!mountHere()) return kNoDisk;
    if (chdir(std::filesystem::current_path().c_str()) != 0) return kNoDisk;
    try {
      work();
    } catch (const ValueError& e) {
      ADD_FAILURE() << "error " << static_cast<int>(e.error);
    }
    return testing::Test::HasFailure() ? 1 : 0;
  });
  EXPECT_TRUE(answer == 0 || answer == kNoDisk) << answer;
  return answer != kNoDisk;
}

// Runs `work` on a disk of this size in MB.
template <typename Work>
bool OnSmallDisk(int megabytes, Work work) {
  const std::string size = "size=" + std::to_string(megabytes) + "m";
  return OnOwnDisk([&] { return mount("tmpfs", ".", "tmpfs", 0, size.c_str()) == 0; }, work);
}

// The same on Btrfs, which never overwrites data in place.
template <typename Work>
bool OnBtrfs(int megabytes, Work work) {
  const std::string command =
      "PATH=$PATH:/usr/sbin:/sbin; { truncate -s " + std::to_string(megabytes) +
      "M disk && mkfs.btrfs -q disk && mount -o loop disk .; } >/dev/null 2>&1";
  return OnOwnDisk([&] { return std::system(command.c_str()) == 0; }, work);
}

inline void FillDisk() {
  std::ofstream filler("filler");
  for (size_t piece : {65536, 4096, 1}) {
    const std::string bytes(piece, 'x');
    while (filler.write(bytes.data(), static_cast<std::streamsize>(piece)).flush()) continue;
    filler.clear();
  }
}

}  // namespace vlt
