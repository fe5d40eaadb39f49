// What the parts of the check tell each other.
#pragma once

#include <map>
#include <string>
#include <utility>

#include "keyed/check/check.h"
#include "keyed/keyed_file.h"

namespace vlt {

class Survey {
 public:
  explicit Survey(CheckReport& report) : report_(report) {}

  void Fault(std::string text);

  // A block that the file's own bookkeeping says is in use.
  void InUse(uint32_t number, BlockKind kind) { blocks_[number] = {kind, false}; }

  // Something leads to a block. False, and a fault, when that can't be or happened before.
  bool Reach(uint32_t number, BlockKind kind, const std::string& from);
  void ReportUnreached();

  // All blocks in use of one kind.
  std::vector<uint32_t> Blocks(BlockKind kind) const;

 private:
  struct Use {
    BlockKind kind;
    bool isReached;
  };

  static constexpr size_t kMostFaults = 200;
  CheckReport& report_;
  std::map<uint32_t, Use> blocks_;
};

// The bookkeeping of blocks, by format.
void SurveyKey1(KeyedStore& store, Survey& survey);
void SurveyKey2(KeyedStore& store, Survey& survey);

}  // namespace vlt
