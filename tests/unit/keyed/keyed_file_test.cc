// Keyed files beside a sorted map that is used in the same way.
#include "keyed/keyed_file.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "keyed/check/check.h"
#include "keyed/layouts.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

class KeyedFileTest : public ScratchFolder, public testing::WithParamInterface<Layout> {};

TEST_P(KeyedFileTest, AgreesWithASortedMap) {
  KeyedFiles files;
  KeyedDefinition definition = GetParam().Define(9, 100);
  definition.keys.push_back({"", {{0, 0, 4, 0, 0}}});
  files.Create("data", definition);
  auto file = files.Open(File::Open("data"));
  std::map<std::string, std::string> model;
  std::mt19937 random(1);
  std::string_view data;
  std::string key;
  auto answer = [](bool isThere) { return isThere ? KeyedAnswer::kDone : KeyedAnswer::kMissing; };
  for (int i = 0; i < 20000; ++i) {
    std::string wanted = std::to_string(100000 + random() % 5000);
    auto known = model.find(wanted), next = model.upper_bound(wanted);
    switch (random() % 5) {
      case 0:
      case 1: {
        std::string text(random() % 100, static_cast<char>('a' + random() % 26));
        ASSERT_EQ(file->Write({.key = wanted}, text), KeyedAnswer::kDone);
        model[wanted] = text;
        break;
      }
      case 2:
        ASSERT_EQ(file->Remove({.key = wanted}), answer(known != model.end()));
        if (known != model.end()) model.erase(known);
        break;
      case 3:
        ASSERT_EQ(file->Read({.key = wanted}, data), answer(known != model.end()));
        if (known != model.end()) ASSERT_EQ(data, known->second);
        if (next == model.end()) break;
        ASSERT_EQ(file->NextKey({}, key), KeyedAnswer::kDone)
            << "also behind a key that isn't there";
        ASSERT_EQ(key, next->first);
        ASSERT_EQ(file->Read({}, data), KeyedAnswer::kDone);
        ASSERT_EQ(data, next->second);
        break;
      default:
        if (known == model.end() || known == model.begin()) break;
        ASSERT_EQ(file->PreviousKey({.key = wanted}, key), KeyedAnswer::kDone);
        ASSERT_EQ(key, std::prev(known)->first);
    }
  }
  EXPECT_EQ(file->Records(), model.size());

  for (file = files.Open(File::Open("data")); auto& [wanted, text] : model) {
    ASSERT_EQ(file->Read({}, data), KeyedAnswer::kDone);
    ASSERT_EQ(data, text);
  }
  EXPECT_EQ(file->Read({}, data), KeyedAnswer::kEnd);
  file = files.Open(File::Open("data"));
  size_t count = 0;
  std::string last;
  for (; file->Read({.keyNumber = 1}, data) == KeyedAnswer::kDone;
       last = data.substr(0, 4), ++count)
    ASSERT_LE(last, data.substr(0, 4));
  EXPECT_EQ(count, model.size());
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
}

INSTANTIATE_TEST_SUITE_P(Layouts, KeyedFileTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
