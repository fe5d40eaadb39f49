// A small disk, for tests of full ones.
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

// Runs in a process of its own, on a disk of so many MB that other files may fill up. False when this system
// lets no test have one.
template <typename Work>
bool OnSmallDisk(int megabytes, Work work) {
  constexpr int kNoDisk = 77;
  const auto user = std::to_string(getuid()), group = std::to_string(getgid());
  const int answer = InOtherProcess([&] {
    if (unshare(CLONE_NEWNS) != 0) {
      if (unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) return kNoDisk;
      // Without a number of his own there the user could make no file.
      std::ofstream("/proc/self/uid_map") << user << ' ' << user << " 1";
      std::ofstream("/proc/self/setgroups") << "deny";
      std::ofstream("/proc/self/gid_map") << group << ' ' << group << " 1";
    }
    mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr);
    const std::string size = "size=" + std::to_string(megabytes) + "m";
    if (mount("tmpfs", ".", "tmpfs", 0, size.c_str()) != 0) return kNoDisk;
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

inline void FillDisk() {
  std::ofstream filler("filler");
  for (size_t piece : {65536, 4096, 1}) {
    const std::string bytes(piece, 'x');
    while (filler.write(bytes.data(), static_cast<std::streamsize>(piece)).flush()) continue;
    filler.clear();
  }
}

}  // namespace vlt
