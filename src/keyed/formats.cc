/*
 * Chooses between the formats and brings an opened file into its common state. Opening reads the
 * format from the first bytes, lets that format fill in definition, store and records, and then
 * derives the field rules and the key trees from the definition. A file in memory goes the same
 * way, except that its definition is handed in.
 */
#include "keyed/formats.h"

#include "keyed/common/block_records.h"
#include "keyed/common/memory_store.h"
#include "keyed/key1/file.h"
#include "keyed/key1/header.h"
#include "keyed/key2/file.h"

namespace vlt {

void CreateByFormat(File& file, const KeyedDefinition& definition, uint32_t stamp) {
  if (definition.format == KeyedFormat::kKey1) return CreateKey1(file, definition, stamp);
  CreateKey2(file, definition, stamp);
}

// Needs the store and the definition in place. It starts from an empty list, so it can run again
// after the keys have changed.
void DefineTrees(OpenKeyedFile& file) {
  file.trees.clear();
  file.hasAutoNumbers = false;
  for (const FileKey& key : file.definition.keys) {
    int number = static_cast<int>(file.trees.size());
    bool hasSuffix = number > 0 || key.Has(kSequence);
    // Key 0 of the older format has keepsToLeaf, unless it ends in a number.
    bool keepsToLeaf = !hasSuffix && file.definition.format == KeyedFormat::kKey1;
    file.trees.emplace_back(*file.store, number, key.Width() + (hasSuffix ? kKeySuffix : 0),
                            keepsToLeaf);
    file.hasAutoNumbers |= key.Has(kAutoNumber);
  }
}

std::shared_ptr<OpenKeyedFile> OpenByFormat(File& file, const KeyedHost& host, BlockCache& cache) {
  bool isOlder = file.Read(0, kKey1Magic.size()) == kKey1Magic;
  std::shared_ptr<OpenKeyedFile> open = (isOlder ? OpenKey1 : OpenKey2)(file, host, cache);
  const KeyedDefinition& d = open->definition;
  // Only the rules get the host's separator; the definition keeps kUsualSeparator, and
  // kNoSeparator passes through unchanged.
  open->rules = {d.separator == kUsualSeparator ? host.usualSeparator : d.separator, d.paddedKeys};
  DefineTrees(*open);
  return open;
}

std::shared_ptr<OpenKeyedFile> MakeInMemory(const KeyedDefinition& definition, BlockCache& cache) {
  // Longer records continue in pieces, so any length will do.
  constexpr uint32_t kBlock = 8192, kPiece = 4000;
  auto open = std::make_shared<OpenKeyedFile>();
  KeyedDefinition& d = open->definition;
  d = definition;
  // These settings replace the caller's after the copy. The format must be set before DefineTrees,
  // which reads it.
  d.format = KeyedFormat::kMemory;
  d.recordSize = kPiece;
  d.blockSizeKb = kBlock / 1024;
  d.longRecords = true;
  open->rules = {d.separator, d.paddedKeys};
  open->store = std::make_unique<MemoryStore>(cache, kBlock, d.keys.size());
  open->records = std::make_unique<BlockRecords>(
      *open->store, RecordShape{kPiece, d.externalKeyLength, d.packing, true, true});
  open->numbersRecords = true;
  open->noLastKey = KeyedAnswer::kMissing;
  DefineTrees(*open);
  return open;
}

}  // namespace vlt
