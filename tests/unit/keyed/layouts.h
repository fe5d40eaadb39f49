// All layouts of keyed files on disk, for tests that each of them must pass.
#pragma once

#include <gtest/gtest.h>

#include "keyed/definition.h"
#include "long_run.h"
#include "platform/write_fault.h"

namespace vlt {

// Supplies the three kinds of keyed file as test parameters. A suite instantiated with them runs
// once per kind and builds its files with Define.
struct Layout {
  const char* name;
  KeyedFormat format;
  bool anyLength;

  KeyedDefinition Define(uint32_t keyLength, uint32_t recordSize) const {
    KeyedDefinition d;
    d.format = format;
    d.anyLength = anyLength;
    d.keys = {WholeExternalKey(keyLength)};
    d.externalKeyLength = keyLength;
    d.recordSize = recordSize;
    return d;
  }
};

inline const auto kAllLayouts = testing::Values(Layout{"slots", KeyedFormat::kKey1, false},
                                                Layout{"blocks", KeyedFormat::kKey1, true},
                                                Layout{"ky2", KeyedFormat::kKey2, false});

// The initializer calls LeaveOutSyncs when the test program starts. As an inline variable, it does
// so once, however many sources include this header.
inline const bool kNeedsNoDisk = (LeaveOutSyncs(), true);

inline std::string NameOf(const testing::TestParamInfo<Layout>& info) {
  return info.param.name;
}

}  // namespace vlt
