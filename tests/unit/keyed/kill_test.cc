// A process is killed at every single change it makes to a file. Afterwards the file is sound, every
// finished statement is in it, and the interrupted one wholly or not at all.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <random>

#include "keyed/check/check.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/folder.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

using Model = std::map<std::string, std::string>;

constexpr uint32_t kKeyLength = 60;

std::string Field(unsigned n) {
  std::string text = std::to_string(n);
  return std::string(8 - text.size(), '0') + text;
}

// Two keys as long as may be, so that few records make several levels.
KeyedDefinition DefinitionFor(KeyedFormat format, bool anyLength) {
  KeyedDefinition d;
  d.format = format;
  d.anyLength = anyLength;
  d.externalKeyLength = kKeyLength;
  d.recordSize = 2000;
  d.keys = {WholeExternalKey(kKeyLength), {"", {{1, 0, 120, 0, 0}, {2, 0, 110, 0, kDescending}}}};
  return d;
}

// Statement i of a fixed run: inserts, then a mixture, then removes.
void RunStatement(KeyedFile* file, Model& model, unsigned i, unsigned count) {
  std::mt19937 random(i);
  std::string key(kKeyLength - 8, 'k');
  bool grows = i < count / 2;
  unsigned n = grows ? i * 37 % 100 : random() % 100;
  key += Field(n);
  std::string data = Field(random() % 1000) + '\x8A' + Field(random() % 50) + '\x8A' +
                     std::string(random() % 1900, 'x') + '\x8A';
  if (grows || (random() % 3 && i < count * 3 / 4)) {
    if (file) {
      ASSERT_EQ(file->Write({.key = key}, data), KeyedAnswer::kDone);
    }
    model[key] = data;
  } else {
    auto any = model.lower_bound(key);
    if (any == model.end()) any = model.begin();
    if (any == model.end()) return;
    if (file) {
      ASSERT_EQ(file->Remove({.key = any->first}), KeyedAnswer::kDone);
    }
    model.erase(any);
  }
}

Model ReadAll(KeyedFile& file, int key) {
  Model model;
  std::string_view data;
  while (file.Read({.keyNumber = key}, data) == KeyedAnswer::kDone) {
    std::string found;
    EXPECT_EQ(file.CurrentKey(0, found), KeyedAnswer::kDone);
    EXPECT_TRUE(model.emplace(found, data).second);
  }
  return model;
}

struct Case {
  const char* name;
  KeyedFormat format;
  bool anyLength;
  bool torn;
};

class KillTest : public testing::TestWithParam<Case> {};

TEST_P(KillTest, LosesNothingAndTearsNothing) {
  const Case& c = GetParam();
  constexpr unsigned kStatements = 200;
  std::string name = std::string("killed_") + c.name;
  KeyedFiles files;
  int step = IsLongRun() ? 1 : 41;  // with no relation to the number of writes of a statement
  for (int kill = 1, status = -1; status != 0; kill += step) {
    if (FindFile(name)) EraseFile(name);
    files.Create(name, DefinitionFor(c.format, c.anyLength));
    int progress[2];
    ASSERT_EQ(pipe(progress), 0);
    pid_t child = fork();
    if (child == 0) {
      KeyedFiles own;
      auto file = own.Open(File::Open(name));
      KillAtWrite(kill, c.torn);
      Model model;
      for (unsigned i = 0; i < kStatements; ++i) {
        RunStatement(file.get(), model, i, kStatements);
        if (write(progress[1], "", 1) != 1) _exit(9);
      }
      _exit(HasFailure());
    }
    close(progress[1]);
    unsigned finished = 0;
    for (char byte; read(progress[0], &byte, 1) == 1;) ++finished;
    close(progress[0]);
    waitpid(child, &status, 0);
    ASSERT_TRUE(status == 0 || WIFSIGNALED(status));

    Model before, after;
    for (unsigned i = 0; i < finished; ++i) RunStatement(nullptr, before, i, kStatements);
    after = before;
    if (finished < kStatements) RunStatement(nullptr, after, finished, kStatements);
    for (const std::string& fault : CheckKeyedFile(name).faults)
      ADD_FAILURE() << "killed at change " << kill << ": " << fault;
    auto file = files.Open(File::Open(name));
    Model found = ReadAll(*file, 0);
    EXPECT_TRUE(found == before || found == after)
        << "killed at change " << kill << " in statement " << finished;
    auto byOther = files.Open(File::Open(name));
    EXPECT_EQ(ReadAll(*byOther, 1), found);
    if (HasFailure()) return;
  }
}

INSTANTIATE_TEST_SUITE_P(Formats, KillTest,
                         testing::Values(Case{"ky2", KeyedFormat::kKey2, false, false},
                                         Case{"ky2_torn", KeyedFormat::kKey2, false, true},
                                         Case{"slots", KeyedFormat::kKey1, false, false},
                                         Case{"slots_torn", KeyedFormat::kKey1, false, true},
                                         Case{"blocks", KeyedFormat::kKey1, true, false},
                                         Case{"blocks_torn", KeyedFormat::kKey1, true, true}),
                         [](const auto& info) { return info.param.name; });

}  // namespace
}  // namespace vlt
