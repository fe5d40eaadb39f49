// Shared by the parts of the check.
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

  // Notes that the file's own bookkeeping says a block is in use.
  void InUse(uint32_t number, BlockKind kind) { blocks_[number] = {kind, false}; }

  // Notes that something leads to a block. Returns false, and reports a fault, if that is impossible or has happened
  // before.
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

// Note the blocks in use, by the bookkeeping of each format.
void SurveyKey1(KeyedStore& store, Survey& survey);
void SurveyKey2(KeyedStore& store, Survey& survey);

}  // namespace vlt
