// The pages of a keyed file that have changed lately, in memory that all processes of this computer
// share. The data get them about once a second (disk_store.h), so what the disk has of those is always
// whole.
//
// The pages stand behind the data, in the same file, as long as programs have it open. So they have its
// name, its owner and its rights, and whoever moves, links, copies or erases the file does it to them too.
// Between them and the data is a gap for these to grow into, a hole that takes no disk space. The last page
// of the file always says where they begin, also while they become more.
//
// Each page has two frames. A statement writes every page that it changes into the frame that isn't
// valid, and marks the frame with the number of the next commit. It becomes valid when the count of
// commits reaches that number: one store, at which all of the statement is there for everybody. Of two
// valid frames the younger one holds.
//
// Writers have the file's header lock. Readers need none: they look at the state before and after, and
// read again when it has changed. A frame that they may be reading is written only after the next
// commit.
//
// A process that is killed while it writes leaves marks above the count of commits. The next writer
// takes them away before the count gets there.
//
// A power cut leaves of the pages what the disk happens to have. A sum over all valid frames tells: when it
// is right, everything is there. When it is not, the data alone count. They are whole then, since they are
// written only after the pages have reached the disk (BeginSaving).
//
//   0       Head
//   4096    names of the files whose transaction waits here: zeros behind each, and behind the last
//   12288   the rest of the first bank: entries, and two frames for each; then further banks. Behind each of
//           them stands a page that says where all begins (Tail)
//
// Integers are as the processor has them.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/file_memory.h"

namespace vlt {

// Those of a transaction's files have 8 KB together.
struct PathsTooLong : ValueError {};

class LivePages {
 public:
  // How the data fall into pages: one that ends at firstPage, the others of equal size behind it. The
  // upper bits of an address name one of the files in which the data go on.
  struct Layout {
    uint32_t headerSize;  // first bytes of the data, which differ after each save
    uint32_t firstPage;
    uint32_t pageSize;
    uint64_t mostData;  // what the first file may grow to
  };
  static constexpr int kFileShift = 40;
  static constexpr uint64_t kOffset = (uint64_t{1} << kFileShift) - 1;
  static constexpr uint64_t kLeastGap = uint64_t{1} << 20;  // in front of them

  class Data {
   public:
    virtual File& FirstFile() = 0;  // the pages stand behind this one
    // Gives less than asked for only at the end.
    virtual size_t ReadData(uint64_t address, char* to, size_t size) = 0;
    // A page that may never have been written.
    virtual void ClaimData(uint64_t address, size_t size) = 0;
  };

  struct Place {
    uint64_t begin;     // of the pages
    uint64_t dataSize;  // of the file without them
    uint64_t end;
  };

  // Where pages are, or have been begun to be made. The header of the data says where these end at least:
  // what lies before that is a record, whatever it looks like.
  static std::optional<Place> FindPlace(const File& file, uint64_t dataEnd);

  // Both take the header lock. Null when these pages don't count any more.
  // Whoever has had the file open since before they were made need not add them up, which are hundreds of megabytes behind a
  // long transaction: no power cut has torn them. A copy may have got them half, but that is another file.
  static std::unique_ptr<LivePages> Join(Data& data, Layout layout, Place place,
                                         FileMemory::Kind kind, int64_t& openSince);
  // New ones, for data that will grow up to there without need for others. Error: the disk is full, and
  // the file as it was. kOwn: nobody sees them before WriteOut.
  static std::unique_ptr<LivePages> Make(Data& data, Layout layout, uint64_t dataEnd,
                                         FileMemory::Kind kind);

  // Without them a statement's pages would be lost: somebody has put other content into the file, or moved
  // the pages.
  bool IsCurrent() const { return IsKnown() && head_->saving != kSaved; }
  // They are the ones that this process has an index of: enough for who reads.
  bool IsKnown() const { return head_->epoch == epoch_; }

  // Other numbers: other content.
  struct State {
    uint64_t epoch = 0;  // a new one after each save
    uint64_t commits = 0;
    uint64_t sum = 0;
    bool operator==(const State&) const = default;
  };
  State Now() const {
    std::atomic_thread_fence(std::memory_order_acquire);  // behind what was read before
    const uint64_t commits = Commits();
    return {head_->epoch, commits, head_->sums[commits & 1]};
  }

  // The newest bytes, of the data where no page is here. Fewer at the end.
  size_t Read(uint64_t address, char* to, size_t size);

  // Error: part of the memory is gone, and with it what was to be written.
  bool IsLost() const;
  void Write(uint64_t address, const char* from, size_t size);
  void Commit();
  void Abandon() noexcept;
  void TakeBack();  // by a further commit, what the last one has changed

  bool HasRoomFor(uint32_t pages) const;  // new ones, without taking more of the disk
  // So many pages of data that end there will find room here, whoever fills the disk before they are written.
  void ClaimRoomFor(uint32_t pages, uint64_t dataEnd);

  // A transaction over several files (joint_commit.cc): Stage takes the place of Commit in each of them.
  static uint64_t NewNumber();  // that nobody else has
  // kLeadsWithOthers: databases take part, too. kOthersCommit: they have been told to.
  enum Role : uint32_t { kFollows, kLeads, kLeadsWithOthers, kOthersCommit };
  void Stage(uint64_t transaction, Role role, std::string_view names);
  void LetOthersCommit() { head_->role = kOthersCommit; }
  void Decide();
  struct Staged {
    uint64_t transaction = 0;  // 0: there is none
    bool leads = false;
    bool isDecided = false;
    bool mayBeElsewhere = false;  // in a database
  };
  Staged StagedHere() const { return head_->transaction ? StagedIn(*head_) : Staged(); }
  static Staged StagedIn(const File& file);  // without a lock
  std::vector<std::string> StagedNames() const;
  void CommitStaged();
  void ForgetStaged();

  // From now on this process sees what is staged as committed, or as not there. False: the number has gone
  // meanwhile, and the answer with it.
  bool SeeStaged(uint64_t transaction, bool counts);
  bool Sees(uint64_t transaction) const { return seen_.transaction == transaction; }

  // What is staged in another file, at any time.
  class Elsewhere;

  uint64_t Begin() const { return place_.begin; }
  uint64_t DataSize() const { return head_->dataSize; }
  void SetDataSize(uint64_t size);
  uint64_t End();  // of the data when all pages have come there

  // Counts those who hold records of the file, so that others need not ask the system when there are none.
  // One who is killed counts on. Takes the header lock; false when this process may not write here.
  bool HasHeldRecords() const { return head_->heldRecords != 0; }
  bool CountHeldRecords(int change);
  // Another one: nothing of before was counted here.
  uint64_t Maker() const { return head_->maker; }

  // Who waits for a record, or for the whole file, sleeps until somebody tells that one is free. That may be a moment
  // before he sleeps: he has asked for the news first. One who is killed tells nothing.
  // None of these needs the header lock.
  // Each bit of `who` and `whom` stands for some of them: the others sleep on.
  static constexpr uint32_t kEverybody = FileMemory::kEverybody;
  static constexpr uint32_t kFileIsFree = 1u << 31;  // the whole file: who waits for a record sleeps on
  uint32_t News() const { return static_cast<uint32_t>(head_->news) / 2; }
  bool IsNewsAwaited() const { return head_->news % 2 != 0; }
  bool AwaitNews(uint32_t known, int milliseconds, uint32_t who);  // false: there were none
  void TellNews(uint32_t whom);

  // After a sync that failed the system takes for written what isn't, until it changes again. Needs the header lock.
  void ChangeAgain();

  // A save: all pages go into the data. Until BeginSaving's changes are on the disk nothing may be written
  // there, and until Saved nothing else may happen. Who finds one that was left half done begins it again.
  bool IsEmpty() const { return head_->pages == 0; }
  bool IsSaving() const { return head_->saving == kSaving; }
  void BeginSaving();
  template <typename Visit>
  void ForEach(Visit visit) {
    for (uint32_t i = 1; i <= head_->pages; ++i) {
      const int valid = ValidFrame(*At(i).entry);
      if (valid >= 0) visit(AddressOf(At(i).entry->page), Bytes(At(i), valid));
    }
  }
  void Saved();
  uint64_t Bytes() const { return uint64_t{head_->pages} * layout_.pageSize; }
  uint64_t Room() const;  // which they take from the disk, also when there are none now

  // Call this after a change of the header in the data, which the pages would otherwise no longer belong to.
  // Requires: the header lock, and no pages that wait.
  void NoteHeader();

  // kOwn: from now on whoever gets the header lock next finishes this save.
  void WriteOut();

  // When the last save was, and how long it took, in milliseconds (Ticks).
  int64_t SavedAt() const { return head_->savedAt; }
  int64_t SaveTook() const { return head_->saveTook; }
  void SetSaveTime(int64_t at, int64_t took) {
    head_->savedAt = at;
    head_->saveTook = took;
  }

 private:
  static constexpr size_t kSector = 512;  // what a disk writes wholly or not at all
  static constexpr size_t kMostSectors = 8;

  enum Saving : uint32_t { kNotSaving, kSaving, kSaved };

  // Smaller than a sector.
  struct Head {
    char magic[8];
    uint32_t version;
    uint32_t firstPage, pageSize;
    std::atomic<uint32_t> saving;
    uint64_t maker;
    std::atomic<uint64_t> epoch;
    std::atomic<uint64_t> commits;
    std::atomic<uint64_t> sums[2];  // after commits with even and odd numbers
    std::atomic<uint64_t> writing;  // the commit that is being written, 0 between statements
    std::atomic<uint64_t> dataSize;
    std::atomic<uint32_t> pages, banks;
    std::atomic<uint32_t> heldRecords;
    std::atomic<uint32_t> role, isDecided;
    std::atomic<uint64_t> transaction;
    std::atomic<int64_t> savedAt, saveTook;
    // Sums over the sectors that the data began with after the last save.
    uint64_t header[kMostSectors];
    // The lower half is odd while somebody waits, and the upper one a number of these pages alone.
    std::atomic<uint64_t> news;
    std::atomic<uint64_t> run;     // of the machine, in which the transaction was staged
    std::atomic<uint64_t> madeIn;  // likewise
    std::atomic<int64_t> madeAt;   // Ticks
  };
  static Staged StagedIn(const Head& head);
  struct Frame {
    std::atomic<uint64_t> commit;  // that made it valid; 0: none did
    std::atomic<uint64_t> sum;
    std::atomic<uint32_t> size;  // how much of the page belongs to the file
  };
  struct Entry {
    std::atomic<uint64_t> page;
    Frame frames[2];
  };
  struct Tail;

  struct Slot {
    Entry* entry;
    char* frames;
  };
  struct Mark {
    uint32_t number;
    int frame;
    uint64_t replaced;  // sum of the frame that was valid before
  };
  struct Part {
    uint64_t page;
    uint32_t within;
    uint32_t left;  // up to the end of the page
  };

  LivePages(Data& data, Layout layout, Place place, FileMemory::Kind kind);

  // The last one that counts for this process. While the number is there the leader's answer holds.
  uint64_t Commits() const {
    const bool sees = seen_.transaction != 0 && head_->transaction == seen_.transaction;
    const uint64_t commits = head_->commits;
    return sees && seen_.commit > commits ? seen_.commit : commits;
  }

  bool IsIntact(bool isWhole);
  bool StepNews(uint64_t& now, uint32_t by = 1);
  bool BeginsAsNoted();

  Part PartOf(uint64_t address) const;
  uint64_t AddressOf(uint64_t page) const;
  uint32_t SizeOf(uint64_t page) const;

  uint64_t BankBegin(size_t bank) const;
  size_t BankSize(size_t bank) const;
  uint32_t Capacity(size_t bank) const { return capacity_[bank > 0]; }
  uint32_t Banks();
  void MapBanks();
  void MakeBank(size_t bank);
  void CheckMemory() const;
  uint64_t CapacityOf(uint64_t banks) const { return Capacity(0) + (banks - 1) * Capacity(1); }
  Slot At(uint32_t number);  // counts from 1
  char* FrameOf(const Slot& slot, int frame) const {
    return slot.frames + static_cast<size_t>(frame) * layout_.pageSize;
  }
  std::string_view Bytes(const Slot& slot, int frame) const;
  uint64_t SumOf(const Slot& slot, int frame) const;

  uint32_t& Bucket(uint64_t page) {
    return buckets_[(page * 0x9E3779B97F4A7C15u >> 32) & (buckets_.size() - 1)];
  }
  void IndexUpTo(uint32_t number);
  void ForgetIndex();
  uint32_t FindEntry(uint64_t page);
  uint32_t AddEntry(uint64_t page);
  int ValidFrame(const Entry& entry) const;
  uint32_t FillFromData(uint64_t page, char* frame);
  char* FrameToWrite(uint64_t page, uint32_t begin, uint32_t end);
  void BeginWriting();
  void SumUp();
  void WriteTail(uint64_t end, uint64_t dataSize);

  Data& data_;
  const Layout layout_;
  Place place_;
  const FileMemory::Kind kind_;
  size_t firstBank_;      // its size
  uint32_t capacity_[2];  // of the first bank, and of each other one
  const uint64_t losses_ = FileMemory::Losses();
  std::vector<std::unique_ptr<FileMemory>> memory_;
  std::vector<char*> banks_;  // in there
  Head* head_ = nullptr;
  uint64_t epoch_ = 0;
  uint32_t newsOf_ = 0;  // upper half of the news
  struct {
    uint64_t transaction = 0;
    uint64_t commit = 0;
  } seen_;  // what is staged and counts
  bool mayHaveOldMarks_ = true;
  // Whoever reads beside a long transaction has its hundred thousands of entries in here, and little time: it is no
  // larger than it must be.
  std::vector<uint32_t> buckets_;  // the newest entry of each hash value; 0: none
  std::vector<uint32_t> next_;     // the one before it, for each entry
  std::vector<Mark> marks_;        // of the running statement
};

class LivePages::Elsewhere {
 public:
  // Null: there is nothing.
  static std::unique_ptr<Elsewhere> In(const File& file);

  Staged Now() const { return StagedIn(*reinterpret_cast<const Head*>(memory_.Bytes())); }

 private:
  Elsewhere(const File& file, uint64_t begin) : memory_(file, begin, kSector) {}

  FileMemory memory_;
};

}  // namespace vlt
