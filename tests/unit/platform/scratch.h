// A folder of its own for each test, which is current while the test runs.
#pragma once

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <string>

#include "platform/os_error.h"

namespace vlt {

struct ScratchFolder : testing::Test {
  ScratchFolder() {
    const testing::TestInfo* test = testing::UnitTest::GetInstance()->current_test_info();
    std::string folder = std::string(test->test_suite_name()) + test->name();
    std::replace(folder.begin(), folder.end(), '/', '.');
    if (mkdir(folder.c_str(), 0777) != 0 || chdir(folder.c_str()) != 0) ADD_FAILURE() << folder;
  }
  ~ScratchFolder() override {
    if (chdir("..") != 0) ADD_FAILURE();
  }
};

// The number of the refusal, or 0.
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
