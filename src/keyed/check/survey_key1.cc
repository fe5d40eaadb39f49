/*
 * Notes the blocks in use for two kinds of store, chosen by the store's actual class. One has maps
 * that give a type for each block; in the other, blocks are found by a search, and chains link the
 * free blocks and the removed records. On the way, both check that bookkeeping itself, since the
 * later steps of the check build on it.
 */
#include <set>

#include "keyed/check/survey.h"
#include "keyed/key1/mapped_store.h"
#include "keyed/key1/slot_store.h"

namespace vlt {
namespace {

// The maps say which blocks are in use. Searches for a free one begin where the header says.
void SurveyMaps(Key1MappedStore& store, Survey& survey) {
  uint32_t hint = store.Header().Get(Key1Header::kFree);
  // Free blocks before the hint are missed by the search: with a hint of 40, a free block 25 is a
  // fault and a free block 60 is not. A hint of 0 hides nothing.
  bool isHidden = hint != 0;
  for (uint32_t number = Key1Header::kFirstBlock; number != 0; number = store.BlockAfter(number)) {
    store.ReleaseBlocks();
    if (number == hint) isHidden = false;
    // A block that is its own map is a map. If it is damaged, the types read from it would mean
    // nothing, so the survey ends.
    if (number == store.MapOf(number)) {
      if (store.GetAny(number).Kind() == BlockKind::kMap) continue;
      return survey.Fault("map " + std::to_string(number) + " is damaged");
    }
    uint8_t type = store.TypeOf(number);
    if (type == Key1MappedStore::kFree) {
      if (isHidden) survey.Fault("free block " + std::to_string(number) + " is never found");
      continue;
    }
    bool isData = type == Key1MappedStore::kRoom || type == Key1MappedStore::kFull;
    BlockKind kind = isData ? BlockKind::kData : static_cast<BlockKind>(type);
    if (store.GetAny(number).Kind() != kind)
      survey.Fault("block " + std::to_string(number) + " is not what its map says");
    survey.InUse(number, kind);
  }
}

// Blocks and records share the space. What is neither free nor removed must be reached by the keys.
void SurveySlots(Key1SlotStore& store, Survey& survey) {
  uint32_t size = store.BlockSize(), last = 0;
  for (uint32_t number : store.FindBlocks()) {
    store.ReleaseBlocks();
    // Numbers and sizes have the same unit: after block 5120 with a size of 1024, the next may
    // begin at 6144 at the earliest.
    if (last != 0 && number < last + size)
      survey.Fault("block " + std::to_string(number) + " overlaps another one");
    last = number;
    BlockKind kind = store.GetAny(number).Kind();
    if (kind != BlockKind::kFree) survey.InUse(number, kind);
  }

  std::set<uint32_t> free;
  uint32_t number = store.Header().Get(Key1Header::kFree);
  // The insertion fails at a number seen before, so a cycle ends the loop with a number other than
  // 0.
  while (number != 0 && free.insert(number).second)
    number = ReadBig<uint32_t>(store.GetAny(number).Body());
  if (number != 0) survey.Fault("the chain of free blocks is broken");

  std::set<uint32_t> removed;
  uint32_t address = store.Header().Get(Key1Header::kRemovedRecord);
  while (address != 0 && store.IsSlot(address) && removed.insert(address).second)
    address = -ReadBig<uint32_t>(store.ReadSlot(address).data() + 1);
  // The link follows the mark byte and is stored negated: 0xFFFFFF00 leads to address 256, and 0
  // ends the chain.
  if (address != 0) survey.Fault("the chain of removed records is broken");
  for (address = 0; (address = store.NextSlot(address)) != 0;) {
    store.ReleaseBlocks();
    bool isRemoved = store.ReadSlot(address)[0] == Key1SlotStore::kRemoved;
    // The mark and the chain must agree. Erasing leaves in the set only those removed records that
    // this pass never meets.
    if (isRemoved != (removed.erase(address) > 0))
      survey.Fault("record " + std::to_string(store.IndexOf(address)) +
                   (isRemoved ? " is removed and out of use" : " is in use, and free for others"));
  }
  if (!removed.empty()) survey.Fault("a removed record lies in a block");
}

}  // namespace

void SurveyKey1(KeyedStore& store, Survey& survey) {
  if (auto* mapped = dynamic_cast<Key1MappedStore*>(&store)) SurveyMaps(*mapped, survey);
  if (auto* slots = dynamic_cast<Key1SlotStore*>(&store)) SurveySlots(*slots, survey);
}

}  // namespace vlt
