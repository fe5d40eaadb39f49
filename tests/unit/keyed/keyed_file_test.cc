#include "keyed/keyed_file.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace vlt {
namespace {

KeyedDefinition Simple(uint32_t keyLength, uint32_t recordSize) {
  KeyedDefinition d;
  d.keys = {WholeExternalKey(keyLength)};
  d.externalKeyLength = keyLength;
  d.recordSize = recordSize;
  return d;
}

TEST(KeyedFile, First) {
  KeyedFiles files;
  unlink("a.dat");
  files.Create("a.dat", Simple(9, 100));
  auto f = files.Open(File::Open("a.dat"));
  std::map<std::string, std::string> model;
  std::mt19937 r(1);
  for (int i = 0; i < 20000; ++i) {
    char key[10];
    snprintf(key, 10, "%09u", unsigned(r() % 100000));
    std::string data(r() % 100, 'a' + r() % 26);
    ASSERT_EQ(f->Write({.key = key}, data), KeyedAnswer::kDone);
    model[key] = data;
  }
  EXPECT_EQ(f->Records(), model.size());
  f = files.Open(File::Open("a.dat"));
  std::string_view data;
  for (auto& [k, v] : model) {
    ASSERT_EQ(f->Read({}, data), KeyedAnswer::kDone);
    ASSERT_EQ(data, v);
  }
  EXPECT_EQ(f->Read({}, data), KeyedAnswer::kEnd);
  for (auto& [k, v] : model) {
    ASSERT_EQ(f->Read({.key = k}, data), KeyedAnswer::kDone);
    ASSERT_EQ(data, v);
  }
}

}  // namespace
}  // namespace vlt
