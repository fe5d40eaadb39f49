// Processes that work on the same file at the same time.
#include <gtest/gtest.h>

#include <chrono>
#include <map>
#include <random>

#include "keyed/check/check.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/other_process.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

constexpr int kProcesses = 8;
constexpr unsigned kKeysOfEach = 400;

std::string KeyOf(int process, unsigned number) {
  char key[12];
  snprintf(key, sizeof key, "%04u%d", number, process);
  return key;
}

// Each process knows what its own keys must hold, and that those of others hold something whole.
int WorkUntil(std::chrono::steady_clock::time_point end, int process) {
  KeyedFiles files;
  auto file = files.Open(File::Open("data"));
  std::map<std::string, std::string> model;
  std::mt19937 random(static_cast<unsigned>(process));
  std::string_view data;
  auto isWhole = [&] { return data.find_first_not_of(data.substr(0, 1)) == data.npos; };
  while (std::chrono::steady_clock::now() < end) {
    std::string key = KeyOf(process, random() % kKeysOfEach);
    auto known = model.find(key);
    switch (random() % 8) {
      case 0:
      case 1:
      case 2: {
        std::string text(1 + random() % 100, static_cast<char>('a' + random() % 26));
        if (file->Write({.key = key}, text) != KeyedAnswer::kDone) return 1;
        model[key] = text;
        break;
      }
      case 3: {
        KeyedAnswer expected = known == model.end() ? KeyedAnswer::kMissing : KeyedAnswer::kDone;
        if (file->Remove({.key = key}) != expected) return 2;
        model.erase(key);
        break;
      }
      case 4: {
        KeyedAnswer answer =
            file->Read({.key = KeyOf(random() % kProcesses, random() % kKeysOfEach)}, data);
        if (answer == KeyedAnswer::kDone && !isWhole()) return 3;
        break;
      }
      case 5: {
        for (int i = 0; i < 5; ++i) {
          KeyedAnswer answer = file->Read({}, data);
          if (answer != KeyedAnswer::kDone && answer != KeyedAnswer::kEnd) return 4;
          if (answer == KeyedAnswer::kDone && !isWhole()) return 5;
        }
        break;
      }
      default: {
        KeyedAnswer expected = known == model.end() ? KeyedAnswer::kMissing : KeyedAnswer::kDone;
        if (file->Read({.key = key}, data) != expected) return 6;
        if (expected == KeyedAnswer::kDone && data != known->second) return 7;
      }
    }
  }
  for (unsigned i = 0; i < kKeysOfEach; ++i) {
    std::string key = KeyOf(process, i);
    auto known = model.find(key);
    bool isThere = file->Read({.key = key}, data) == KeyedAnswer::kDone;
    if (isThere != (known != model.end())) return 8;
    if (isThere && data != known->second) return 9;
  }
  return 0;
}

class ManyProcessesTest : public ScratchFolder, public testing::WithParamInterface<Layout> {};

TEST_P(ManyProcessesTest, LoseNothing) {
  KeyedDefinition d = GetParam().Define(5, 100);
  d.keys.push_back({"", {{0, 0, 3, 0, 0}}});
  KeyedFiles files;
  files.Create("data", d);
  auto end =
      std::chrono::steady_clock::now() + std::chrono::milliseconds(IsLongRun() ? 60000 : 300);
  std::vector<pid_t> children;
  for (int i = 0; i < kProcesses; ++i) {
    pid_t child = fork();
    if (child == 0) _exit(InOtherProcess([&] { return WorkUntil(end, i); }));
    children.push_back(child);
  }
  for (pid_t child : children) {
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 0);
  }
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
}

INSTANTIATE_TEST_SUITE_P(Layouts, ManyProcessesTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
