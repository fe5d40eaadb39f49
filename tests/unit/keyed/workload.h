// A fixed sequence of statements on a keyed file, and a model of what the file must contain after
// each of them.
#pragma once

#include <map>
#include <random>

#include "keyed/keyed_file.h"
#include "keyed/layouts.h"

namespace vlt {

using Model = std::map<std::string, std::string>;

inline constexpr uint32_t kKeyLength = 60;

inline std::string Field(unsigned n) {
  std::string text = std::to_string(n);
  return std::string(8 - text.size(), '0') + text;
}

// Two keys of the maximum length, so that a few records are enough for several levels.
inline KeyedDefinition DefinitionFor(KeyedFormat format, bool anyLength) {
  KeyedDefinition d;
  d.format = format;
  d.anyLength = anyLength;
  d.externalKeyLength = kKeyLength;
  d.recordSize = 2000;
  d.keys = {WholeExternalKey(kKeyLength), {"", {{1, 0, 120, 0, 0}, {2, 0, 110, 0, kDescending}}}};
  return d;
}

// Runs statement `i` of the sequence: first inserts, then a mixture, then removes.
inline void RunStatement(KeyedFile* file, Model& model, unsigned i, unsigned count) {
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

inline Model ReadAll(KeyedFile& file, int key) {
  Model model;
  std::string_view data;
  while (file.Read({.keyNumber = key}, data) == KeyedAnswer::kDone) {
    std::string found;
    EXPECT_EQ(file.CurrentKey(0, found), KeyedAnswer::kDone);
    EXPECT_TRUE(model.emplace(found, data).second);
  }
  return model;
}

}  // namespace vlt
