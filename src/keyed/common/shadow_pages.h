// Shadow pages: the pages of a keyed file that have changed lately, in memory that all processes of this computer
// share. They are written to the data about once a second (disk_store.h), so the data on disk are always consistent.
//
// The pages stand after the data, in the same file, as long as programs have it open. So they share its name, its owner
// and its permissions, and anyone who moves, links, copies or deletes the file does it to them, too. Between the data
// and the pages is a gap into which the data can grow, a hole that takes no disk space. The last page of the file
// always says where the pages begin, also while there become more of them.
//
// Each page has two frames. A statement writes every page that it changes into the frame that isn't valid, and marks
// the frame with the number of the next commit. The frame becomes valid when the commit counter reaches that number:
// with this single store, all changes of the statement become visible to everybody. If both frames are valid, the
// younger one counts.
//
// Writers hold the file's header lock. Readers take no lock: they compare the state before and after, and read again if
// it has changed. A frame that they may be reading is not written before the next commit.
//
// A process that is killed while it writes leaves marks above the commit counter. The next writer removes them before
// the counter gets there.
//
// After a power cut, any part of the pages may be missing on the disk. A checksum over all valid frames shows it. If
// the checksum is right, everything is there. If it is wrong, only the data count. They are consistent then, since they
// are written only after the pages have reached the disk (BeginSaving).
//
//   0       Head
//   4096    names of the files whose transaction waits here: a zero after each, and one more after the last
//   12288   the rest of the first bank: entries, and two frames for each; then further banks. After each of
//           them comes a page that says where everything begins (Tail)
//
// Integers have the processor's byte order.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/file_memory.h"

namespace vlt {

// Thrown if the paths of all files in a transaction need more than 8 KB.
struct PathsTooLong : ValueError {};

class ShadowPages {
 public:
  // How the data are divided into pages: the first one ends at firstPage, the others are of equal size. The upper bits
  // of an address select one of the files in which the data continue.
  struct Layout {
    uint32_t headerSize;  // first bytes of the data, which differ after each save
    uint32_t firstPage;
    uint32_t pageSize;
    uint64_t mostData;  // to which the first file may grow
  };
  static constexpr int kFileShift = 40;
  static constexpr uint64_t kOffset = (uint64_t{1} << kFileShift) - 1;
  static constexpr uint64_t kLeastGap = uint64_t{1} << 20;  // between the data and the pages

  class Data {
   public:
    virtual File& FirstFile() = 0;  // the pages stand after its data
    // Returns fewer bytes than requested only at the end.
    virtual size_t ReadData(uint64_t address, char* to, size_t size) = 0;
    // Claims the disk space of a page that may never have been written.
    virtual void ClaimData(uint64_t address, size_t size) = 0;
  };

  struct Place {
    uint64_t begin;     // of the pages
    uint64_t dataSize;  // of the file without the pages
    uint64_t end;
  };

  // Returns where the pages are, or where somebody has begun to make them. dataEnd: where the data end at least,
  // according to their header. What lies before that is a record, whatever it looks like.
  static std::optional<Place> FindPlace(const File& file, uint64_t dataEnd);

  // Uses the pages that exist. Returns null if they no longer count.
  // openSince: since when this process has had the file open. The checksums of pages that were made later aren't
  // computed again: no power cut can have torn them, and after a long transaction they are hundreds of megabytes. A copy
  // of the file may contain half of them, but that is another file. Join sets openSince to the time when the pages were
  // made, if that is earlier.
  // Requires: the header lock. Without it, the pages may be saved meanwhile; IsKnown tells.
  static std::unique_ptr<ShadowPages> Join(Data& data, Layout layout, Place place,
                                           FileMemory::Kind kind, int64_t& openSince);
  // Makes new pages, with a gap so that the data can grow up to dataEnd before they need others. If it throws, the disk
  // is full and the file as it was. kOwn: nobody else sees the pages before WriteOut.
  // Requires: the header lock.
  static std::unique_ptr<ShadowPages> Make(Data& data, Layout layout, uint64_t dataEnd,
                                           FileMemory::Kind kind);

  // Returns false if a statement's pages would be lost here: somebody has put other content into the file, or moved the
  // pages.
  bool IsCurrent() const { return IsKnown() && head_->saving != kSaved; }
  // Returns true if this process has an index of these very pages. That is enough to read.
  bool IsKnown() const { return head_->epoch == epoch_; }

  // Identifies the content of the file: other numbers, other content.
  struct State {
    uint64_t epoch = 0;  // a new one after each save
    uint64_t commits = 0;
    uint64_t sum = 0;
    bool operator==(const State&) const = default;
  };
  State Now() const {
    std::atomic_thread_fence(std::memory_order_acquire);  // after everything that was read before
    const uint64_t commits = Commits();
    return {head_->epoch, commits, head_->sums[commits & 1]};
  }

  // Reads the newest bytes; from the data if there is no page for them. Returns fewer at the end.
  size_t Read(uint64_t address, char* to, size_t size);

  // Write and Commit throw if part of the memory is lost (IsLost), and with it what was to be written.
  bool IsLost() const;
  void Write(uint64_t address, const char* from, size_t size);
  void Commit();
  void Abandon() noexcept;
  void TakeBack();  // rolls back the last commit, by a further one

  bool HasRoomFor(uint32_t pages) const;  // for new ones, without more disk space
  // Claims room so that this many pages of data that end at dataEnd will fit in here, even if somebody fills the disk
  // before they are written.
  void ClaimRoomFor(uint32_t pages, uint64_t dataEnd);

  // Two-phase commit over several files (two_phase_commit.cc): Stage takes the place of Commit in each of them.
  static uint64_t NewNumber();  // unique
  // kLeadsWithOthers: databases take part, too. kOthersCommit: they have been told to commit.
  enum Role : uint32_t { kFollows, kLeads, kLeadsWithOthers, kOthersCommit };
  void Stage(uint64_t transaction, Role role, std::string_view names);
  void LetOthersCommit() { head_->role = kOthersCommit; }
  void Decide();
  struct Staged {
    uint64_t transaction = 0;  // 0: there is none
    bool leads = false;
    bool isDecided = false;
    bool mayBeElsewhere = false;  // a database may have committed its part
  };
  Staged StagedHere() const { return head_->transaction ? StagedIn(*head_) : Staged(); }
  static Staged StagedIn(const File& file);  // needs no lock
  std::vector<std::string> StagedNames() const;
  void CommitStaged();
  void ForgetStaged();

  // From now on, this process treats what is staged as committed, or as absent. Returns false if the transaction's
  // number has gone meanwhile; then the answer no longer holds.
  bool SeeStaged(uint64_t transaction, bool counts);
  bool Sees(uint64_t transaction) const { return seen_.transaction == transaction; }

  // The state of what is staged in another file; can be read at any time.
  class Elsewhere;

  uint64_t Begin() const { return place_.begin; }
  uint64_t DataSize() const { return head_->dataSize; }
  void SetDataSize(uint64_t size);
  uint64_t End();  // of the data, once all pages have been written to them

  // Counts the processes that have locked records of the file, so that others need not ask the system for locks if
  // there are none. A killed process remains in the count. Returns false if this process may not write here.
  // Requires: the header lock.
  bool HasHeldRecords() const { return head_->heldRecords != 0; }
  bool CountHeldRecords(int change);
  // Identifies these pages. If it changes, nothing that was counted before is counted here.
  uint64_t Maker() const { return head_->maker; }

  // Processes that wait for a record, or for the whole file, sleep until another process wakes them. To miss nothing, a
  // process first gets WakeCount, then looks whether the lock is free, and then passes that number to WaitForWake. A
  // killed process wakes nobody. None of these functions needs the header lock. Each bit of `who` and `whom` stands for
  // some of the waiting processes: the others sleep on.
  static constexpr uint32_t kEverybody = FileMemory::kEverybody;
  static constexpr uint32_t kFileIsFree = 1u << 31;  // wakes only those who wait for the whole file
  uint32_t WakeCount() const { return static_cast<uint32_t>(head_->news) / 2; }
  bool HasWaiters() const { return head_->news % 2 != 0; }
  bool WaitForWake(uint32_t known, int milliseconds, uint32_t who);  // false: no news
  void WakeWaiters(uint32_t whom);

  // After a failed sync, the system regards pages as written that aren't, until they change again. This changes all of
  // them.
  // Requires: the header lock.
  void ChangeAgain();

  // Saves write all pages to the data. Until the changes of BeginSaving are on the disk, nothing may be written to the
  // data, and until Saved nothing else may happen. A process that finds a half-finished save begins it again.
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
  uint64_t Room() const;  // disk space that the pages take, even if there are none now

  // Must be called after the header of the data has changed; otherwise the pages no longer belong to it.
  // Requires: the header lock, and no pages that wait.
  void NoteHeader();

  // For kOwn: writes the pages to the file. From now on, the next process to get the header lock finishes this save.
  void WriteOut();

  // When the last save was (Ticks), and how long it took, in milliseconds.
  int64_t SavedAt() const { return head_->savedAt; }
  int64_t SaveTook() const { return head_->saveTook; }
  void SetSaveTime(int64_t at, int64_t took) {
    head_->savedAt = at;
    head_->saveTook = took;
  }

 private:
  static constexpr size_t kSector = 512;  // a disk writes so much completely or not at all
  static constexpr size_t kMostSectors = 8;

  enum Saving : uint32_t { kNotSaving, kSaving, kSaved };

  // Must be smaller than a sector.
  struct Head {
    char magic[8];
    uint32_t version;
    uint32_t firstPage, pageSize;
    std::atomic<uint32_t> saving;
    uint64_t maker;
    std::atomic<uint64_t> epoch;
    std::atomic<uint64_t> commits;
    std::atomic<uint64_t> sums[2];  // checksums after commits with even and odd numbers
    std::atomic<uint64_t> writing;  // the commit that is being written; 0 between statements
    std::atomic<uint64_t> dataSize;
    std::atomic<uint32_t> pages, banks;
    std::atomic<uint32_t> heldRecords;
    std::atomic<uint32_t> role, isDecided;
    std::atomic<uint64_t> transaction;
    std::atomic<int64_t> savedAt, saveTook;
    // Checksums of the sectors with which the data began after the last save.
    uint64_t header[kMostSectors];
    // The lower half is odd while a process waits. The upper half is a number that only these pages have.
    std::atomic<uint64_t> news;
    std::atomic<uint64_t> run;     // run of the machine in which the transaction was staged
    std::atomic<uint64_t> madeIn;  // run of the machine in which the pages were made
    std::atomic<int64_t> madeAt;   // Ticks
  };
  static Staged StagedIn(const Head& head);
  struct Frame {
    std::atomic<uint64_t> commit;  // the one that made it valid; 0: none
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
    uint64_t replaced;  // checksum of the frame that was valid before
  };
  struct Part {
    uint64_t page;
    uint32_t within;
    uint32_t left;  // up to the end of the page
  };

  ShadowPages(Data& data, Layout layout, Place place, FileMemory::Kind kind);

  // Returns the last commit that counts for this process. That may be a staged one: the leader's answer holds as long
  // as the transaction's number is there.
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
  size_t firstBank_;      // size of the first bank
  uint32_t capacity_[2];  // pages in the first bank, and in each other one
  const uint64_t losses_ = FileMemory::Losses();
  std::vector<std::unique_ptr<FileMemory>> memory_;
  std::vector<char*> banks_;  // point into memory_
  Head* head_ = nullptr;
  uint64_t epoch_ = 0;
  uint32_t newsOf_ = 0;  // upper half of the news
  struct {
    uint64_t transaction = 0;
    uint64_t commit = 0;
  } seen_;  // staged changes that count for this process
  bool mayHaveOldMarks_ = true;
  // A process that reads during a long transaction has hundreds of thousands of entries in here, and little time. So
  // this index is no larger than necessary.
  std::vector<uint32_t> buckets_;  // the newest entry of each hash value; 0: none
  std::vector<uint32_t> next_;     // the one before it, for each entry
  std::vector<Mark> marks_;        // of the running statement
};

class ShadowPages::Elsewhere {
 public:
  // Returns null if the file has no pages.
  static std::unique_ptr<Elsewhere> In(const File& file);

  Staged Now() const { return StagedIn(*reinterpret_cast<const Head*>(memory_.Bytes())); }

 private:
  Elsewhere(const File& file, uint64_t begin) : memory_(file, begin, kSector) {}

  FileMemory memory_;
};

}  // namespace vlt
