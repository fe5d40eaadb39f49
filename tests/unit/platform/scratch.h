// Gives each test a folder of its own, which is the current one while the test runs. If the test
// fails, the folder stays.
#pragma once

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <string>

#include "platform/os_error.h"

namespace vlt {

struct ScratchFolder : testing::Test {
  ScratchFolder() {
    const testing::TestInfo* test = testing::UnitTest::GetInstance()->current_test_info();
    std::string name = std::string(test->test_suite_name()) + test->name();
    std::replace(name.begin(), name.end(), '/', '.');
    folder_ = std::filesystem::current_path() / name;
    if (mkdir(folder_.c_str(), 0777) != 0 || chdir(folder_.c_str()) != 0) ADD_FAILURE() << folder_;
  }
  ~ScratchFolder() override {
    // The test may have changed the folder.
    if (chdir(folder_.parent_path().c_str()) != 0) ADD_FAILURE();
    if (!HasFailure()) std::filesystem::remove_all(folder_);
  }

 private:
  std::filesystem::path folder_;
};

// Returns the number of the OsError that `work` throws, or 0.
template <typename Work>
int OsNumberOf(Work work) {
  try {
    work();
  } catch (const OsError& error) {
    return error.number;
  }
  return 0;
}

}  // namespace vlt
