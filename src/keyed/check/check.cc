/*
 * Checks a keyed file from several sides and compares the results. CheckAll first has the format's
 * survey note which blocks are in use; then key trees, data blocks and items claim theirs through
 * Survey::Reach. Blocks that are still unclaimed are reported near the end, so a new step that
 * leads to blocks belongs before ReportUnreached. The entries counted in each tree are compared
 * with those that the records call for. A ValueError while checking becomes a fault, and the check
 * goes on unless the file's end or its block maps are wrong.
 */
#include "keyed/check/check.h"

#include <set>

#include "keyed/check/survey.h"
#include "keyed/common/block_records.h"
#include "keyed/common/item_chain.h"
#include "keyed/common/slot_page.h"
#include "keyed/formats.h"

namespace vlt {

// Drops a text that repeats the last one. Fault 201 becomes "and more"; then the size is 201,
// neither branch applies, and later faults are dropped.
void Survey::Fault(std::string text) {
  if (!report_.faults.empty() && report_.faults.back() == text) return;
  if (report_.faults.size() < kMostFaults) {
    report_.faults.push_back(std::move(text));
  } else if (report_.faults.size() == kMostFaults) {
    report_.faults.push_back("and more");
  }
}

// Succeeds once for each block, which also stops a walk through a cycle: the second visit finds
// isReached set. A block of the wrong kind isn't marked, so ReportUnreached names it too unless
// something else reaches it.
bool Survey::Reach(uint32_t number, BlockKind kind, const std::string& from) {
  auto found = blocks_.find(number);
  std::string name = from + " refers to block " + std::to_string(number);
  if (found == blocks_.end()) {
    Fault(name + ", which is free");
  } else if (found->second.kind != kind) {
    Fault(name + ", which has another type");
  } else if (found->second.isReached) {
    Fault(name + ", which is already in use");
  } else {
    found->second.isReached = true;
    return true;
  }
  return false;
}

void Survey::ReportUnreached() {
  for (auto& [number, use] : blocks_)
    if (!use.isReached) Fault("nothing refers to block " + std::to_string(number));
}

std::vector<uint32_t> Survey::Blocks(BlockKind kind) const {
  std::vector<uint32_t> numbers;
  for (auto& [number, use] : blocks_)
    if (use.kind == kind) numbers.push_back(number);
  return numbers;
}

namespace {

// Checks one key tree: its shape, its order, and how many entries it has.
class TreeCheck {
 public:
  TreeCheck(OpenKeyedFile& file, int key, Survey& survey)
      : store_(*file.store),
        tree_(file.trees[static_cast<size_t>(key)]),
        hasRecords_(file.definition.recordSize > 0),
        survey_(survey),
        name_("key " + std::to_string(key)),
        keySize_(tree_.KeyLength() + 1) {
    // The constructor does the whole check. A root of 0 means there is nothing to walk, and
    // Entries stays 0.
    uint32_t root = store_.Root(key);
    if (root) Walk(root, 0, {});
    if (root && !endsInHighKey_) survey_.Fault(name_ + " doesn't end in its high key");
  }

  uint64_t Entries() const { return entries_; }

 private:
  static constexpr char kHighKey = '\xFF';

  // All bytes of the key count before its length, which precedes them.
  static bool IsAbove(std::string_view a, std::string_view b) {
    // Compares the bytes after the length first; the length decides only if they are equal. So
    // 1,"B.." is above 3,"ABC", while of two keys with the same bytes the one with the greater
    // length is above.
    int order = a.substr(1).compare(b.substr(1));
    return order ? order > 0 : a > b;
  }

  // No key in a leaf may exceed the entries that lead there. In files that earlier versions have written, an inner
  // entry may exceed the next one (KeyTree::LowerAbove).
  void Walk(uint32_t number, uint32_t depth, std::string_view above) {
    if (depth >= KeyPath::kDeepest) return survey_.Fault(name_ + " is too deep");
    if (!survey_.Reach(number, BlockKind::kKeys, name_)) return;
    std::string block = name_ + ", block " + std::to_string(number);
    uint32_t size = keySize_ + 4;
    store_.ReleaseBlocks();
    Block& node = store_.Get(number, BlockKind::kKeys);
    // Has to come before the copy below, since too high a count would read past the body.
    if (node.Count() == 0 || node.Count() * size > store_.BodySize())
      return survey_.Fault(block + " has a wrong count");

    // A copy, because the Walk calls in the loop release the blocks, and node can't be relied on
    // after that.
    std::string entries(node.Body(), node.Count() * size);
    for (std::string_view rest = entries; !rest.empty(); rest.remove_prefix(size)) {
      std::string_view key = rest.substr(4, keySize_);
      // An entry is a big-endian pointer of 4 bytes, then the key with its length byte: a
      // KeyLength of 10 makes 15 bytes. A positive pointer leads to a child block; otherwise this
      // is a leaf entry.
      int32_t pointer = ReadBig<int32_t>(rest.data());
      const bool isAbove = !above.empty() && IsAbove(key, above);
      if (pointer > 0) {
        // Passes on the lower of the two limits, so an inner entry that exceeds the one above it
        // doesn't loosen the check of the leaves.
        Walk(static_cast<uint32_t>(pointer), depth + 1, isAbove ? above : key);
      } else {
        if (isAbove) survey_.Fault(block + " has a key above its own entry");
        CheckLeafKey(key, depth, block);
      }
    }
  }

  void CheckLeafKey(std::string_view key, uint32_t depth, const std::string& block) {
    if (endsInHighKey_) survey_.Fault(block + " has keys after the high key");
    // last_ carries over from leaf to leaf, so the order is checked across blocks too. It owns its
    // bytes, as the copied entries of an earlier leaf are gone by now.
    if (!last_.empty() && !IsAbove(key, last_)) survey_.Fault(block + " is out of order");
    last_ = key;
    // A length byte of 255 marks the high key, which isn't counted. The flag is set anew by each
    // key, so after the walk it tells whether the last one was the high key.
    endsInHighKey_ = key[0] == kHighKey;
    if (!endsInHighKey_) ++entries_;
    // 0 means that no leaf was seen yet, so depths are stored plus one: a root that is a leaf
    // gives 1.
    if (leafDepth_ == 0) leafDepth_ = depth + 1;
    if (leafDepth_ != depth + 1) survey_.Fault(block + " is not as deep as the other leaves");
    if (!hasRecords_ && !endsInHighKey_ && !IsFound(key))
      survey_.Fault(block + " has a key that is not found");
  }

  // For keys without records. All others are looked for together with their records (RecordCheck).
  bool IsFound(std::string_view key) const {
    KeyValue value;
    key.copy(value.bytes, key.size());
    KeyPath path;
    return tree_.Find(value, path);
  }

  KeyedStore& store_;
  const KeyTree& tree_;
  bool hasRecords_;
  Survey& survey_;
  std::string name_;
  uint32_t keySize_;  // including the length byte
  std::string last_;
  uint32_t leafDepth_ = 0;
  uint64_t entries_ = 0;
  bool endsInHighKey_ = false;
};

// Checks that the records in each data block lie side by side, and that every piece of a long record is referred to
// once.
void CheckDataBlocks(OpenKeyedFile& file, Survey& survey) {
  auto* records = dynamic_cast<BlockRecords*>(file.records.get());
  if (!records) return;
  KeyedStore& store = *file.store;
  std::map<uint32_t, int> pieces;  // how often each one is referred to; its existence counts as -1
  for (uint32_t number : survey.Blocks(BlockKind::kData)) {
    std::string name = "data block " + std::to_string(number);
    // The bookkeeping itself counts as the owner of data blocks; without this, ReportUnreached
    // would name them.
    survey.Reach(number, BlockKind::kData, "the map");
    store.ReleaseBlocks();
    try {
      SlotPage page(store.Get(number, BlockKind::kData));
      // Where each content begins, counted from the end, and its size.
      std::map<uint32_t, uint32_t> contents;
      for (uint32_t slot = 1; slot <= page.Slots(); ++slot) {
        uint32_t address = store.AddressOf(number, slot);
        BlockRecords::SlotUse use = records->UseOf(address);
        if (use.size == 0) continue;
        contents[static_cast<uint32_t>(page.From(slot).size())] = use.size;
        // A piece that is referred to once ends at 0, a lost one at -1, one with two owners at 1.
        // A reference may turn up before its piece, so the balance is judged only after all
        // blocks.
        if (use.isPiece) --pieces[address];
        if (use.rest) ++pieces[use.rest];
      }
      // Goes from the end of the page towards its front. Sizes 30 and 20 must begin 30 and 50
      // bytes from the end; if the second begins at 55, that is a gap, and counting goes on from
      // 55 so that later contents aren't blamed for it.
      uint32_t used = 0;
      for (auto& [fromEnd, size] : contents)
        if ((used += size) != fromEnd) survey.Fault(name + " has gaps or overlaps"), used = fromEnd;
      // A count of 2 bytes, 2 bytes per slot, the free bytes and the contents must fill the body.
      // With 1000 bytes, 10 slots and 700 bytes of contents, 278 must be free.
      if (2 + 2 * page.Slots() + page.FreeBytes() + used != store.BodySize())
        survey.Fault(name + " has a wrong count of free bytes");
    } catch (const ValueError& e) {
      survey.Fault(name + " is damaged (error " + std::to_string(static_cast<int>(e.error)) + ")");
    }
  }
  for (auto& [address, balance] : pieces)
    if (balance != 0) survey.Fault("a piece of a long record is lost or has two owners");
}

class RecordCheck {
 public:
  RecordCheck(OpenKeyedFile& file, Survey& survey)
      : file_(file), survey_(survey), entries_(file.trees.size()) {}

  void Run() {
    Damaged damaged{.isDiskTrusted = false};
    // Address 0 both starts the search and ends it. A record whose check throws is still counted
    // in records_.
    for (uint32_t address = 0; (address = file_.records->Next(address, damaged)) != 0; ++records_) {
      file_.store->ReleaseBlocks();
      try {
        Check(address);
      } catch (const ValueError& e) {
        survey_.Fault(Name(address) + " is damaged (error " +
                      std::to_string(static_cast<int>(e.error)) + ")");
      }
    }
    if (damaged.count)
      survey_.Fault(std::to_string(damaged.count) + " blocks or records cannot be read");
  }

  uint64_t Records() const { return records_; }
  uint64_t EntriesOf(size_t key) const { return entries_[key]; }

 private:
  std::string Name(uint32_t address) const {
    return "record " + std::to_string(file_.store->IndexOf(address));
  }

  void Check(uint32_t address) {
    StoredRecord record;
    if (!file_.records->Read(address, record)) return;
    if (file_.numbersRecords && record.number > file_.store->LastNumber())
      survey_.Fault(Name(address) + " has a number that was not given yet");
    std::string others;
    if (file_.MayHaveOtherSeparator(record.view.data, file_.rules.separator))
      others = PossibleSeparators(record.view.data);
    for (size_t key = 0; key < file_.trees.size(); ++key) {
      KeyRules rules = file_.rules;
      Entry entry = Find(key, rules, record, address);
      // The file's own separator was tried first. Another one counts only if it leads to this very
      // record; otherwise the first result stands and is what gets reported.
      for (size_t i = 0; i < others.size() && entry.state != Entry::kThere; ++i) {
        rules.separator = static_cast<uint8_t>(others[i]);
        const Entry other = Find(key, rules, record, address);
        if (other.state == Entry::kThere) entry = other;
      }
      if (entry.state == Entry::kNotWanted) continue;
      // Counts what the tree should have, found or not, so that CheckAll can compare it with the
      // entries that the tree does have.
      ++entries_[key];
      const std::string name = Name(address) + " in key " + std::to_string(key);
      if (entry.state == Entry::kMissing) survey_.Fault(name + " is missing");
      if (entry.state == Entry::kOfAnother)
        survey_.Fault(name + " is replaced by " + Name(entry.record));
    }
  }

  struct Entry {
    enum { kThere, kNotWanted, kMissing, kOfAnother } state;
    uint32_t record = 0;
  };

  Entry Find(size_t key, const KeyRules& rules, const StoredRecord& record,
             uint32_t address) const {
    const KeyTree& tree = file_.trees[key];
    const FileKey& definition = file_.definition.keys[key];
    // If the tree's keys are longer than the definition says, the record's number is part of them
    // and is needed to find the entry.
    const bool hasSuffix = tree.KeyLength() > definition.Width();
    KeyValue value;
    BuildKey(definition, rules, record.view,
             hasSuffix ? std::optional(record.number) : std::nullopt, value);
    // An empty key needs no entry, except in key 0, where each record must have one.
    if (value.Empty() && key != 0) return {Entry::kNotWanted};
    KeyPath path;
    if (!tree.Find(value, path)) return {Entry::kMissing};
    const uint32_t found = tree.Record(path);
    return {found == address ? Entry::kThere : Entry::kOfAnother, found};
  }

  OpenKeyedFile& file_;
  Survey& survey_;
  std::vector<uint64_t> entries_;
  uint64_t records_ = 0;
};

// Every block of items must have at least one that belongs to the chain.
void CheckItems(KeyedStore& store, BlockKind kind, Survey& survey) {
  // Several items may share a block, but a second Reach for it would be a fault, so each block is
  // collected once. Those found before a damaged item are still claimed.
  std::set<uint32_t> blocks;
  try {
    uint32_t first = store.FirstItem(kind);
    LinkedItemList chain(store, kind, first);
    for (int i = 0; uint32_t address = chain.AddressOf(i); ++i) {
      chain.Read(i);
      blocks.insert(store.BlockOf(address));
    }
  } catch (const ValueError& e) {
    survey.Fault("the file's items are damaged (error " +
                 std::to_string(static_cast<int>(e.error)) + ")");
  }
  for (uint32_t number : blocks) survey.Reach(number, kind, "an item");
}

void CheckAll(OpenKeyedFile& open, CheckReport& report) {
  Survey survey(report);
  try {
    open.store->CheckEnd();
  } catch (const ValueError&) {
    return survey.Fault("the header says that the file is longer");
  }
  try {
    if (open.definition.format == KeyedFormat::kKey1) {
      SurveyKey1(*open.store, survey);
    } else {
      SurveyKey2(*open.store, survey);
    }
  } catch (const ValueError&) {
    // Going on would be useless: without the list of blocks in use, sound references would be
    // reported as leading to free blocks.
    return survey.Fault("the maps of its blocks are damaged");
  }
  size_t keys = open.trees.size();
  std::vector<uint64_t> entries;
  for (size_t key = 0; key < keys; ++key) {
    // Added before the check, so that entries[key] exists and is 0 if TreeCheck throws.
    entries.push_back(0);
    try {
      entries[key] = TreeCheck(open, static_cast<int>(key), survey).Entries();
    } catch (const ValueError& e) {
      survey.Fault("key " + std::to_string(key) + " is damaged (error " +
                   std::to_string(static_cast<int>(e.error)) + ")");
    }
  }
  report.keys = static_cast<uint32_t>(keys);
  // For files without records, the entries of key 0 are the count; otherwise RecordCheck replaces
  // it.
  report.records = entries[0];
  if (open.definition.recordSize > 0) {
    CheckDataBlocks(open, survey);
    RecordCheck records(open, survey);
    records.Run();
    report.records = records.Records();
    for (size_t key = 0; key < keys; ++key)
      if (entries[key] != records.EntriesOf(key))
        survey.Fault("key " + std::to_string(key) + " has " + std::to_string(entries[key]) +
                     " entries for " + std::to_string(records.EntriesOf(key)) + " records");
  }
  CheckItems(*open.store, BlockKind::kItems, survey);
  CheckItems(*open.store, BlockKind::kDefinitions, survey);
  survey.ReportUnreached();
  if (report.records != open.store->Records())
    survey.Fault("the header counts " + std::to_string(open.store->Records()) +
                 " records, there are " + std::to_string(report.records));
}

}  // namespace

CheckReport CheckKeyedFile(std::string_view name, std::string_view password) {
  KeyedFiles files;
  File file = File::Open(name, Access::kRead);
  std::shared_ptr<OpenKeyedFile> open = files.OpenShared(file, KeyedFiles::OnlyThis(password));
  // The whole check runs inside one Read of the store. Errors from opening the file go to the
  // caller and not into the report.
  return open->store->Read(file, true, [&] {
    CheckReport report;
    CheckAll(*open, report);
    return report;
  });
}

}  // namespace vlt
