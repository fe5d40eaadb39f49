// The pages of a keyed file that have changed lately, in memory that all processes of this computer
// share. The file itself gets them about once a second (disk_store.h), so what the disk has of it is
// always whole.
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
// takes them away before the count gets there. The memory belongs to a file beside the data file, so it
// outlives its users; a power cut ends it, and it is known by the name of the system's run. Then the
// data file alone counts.
//
//   0       Head
//   4096    the first bytes of the data file as it has them, at most 4096
//   8192    for each of 16384 hash values the number of its last entry (4), 0 for none
//   2 MB    banks of 2 MB each: entries, and behind them two frames for each
//
// Integers are as the processor has them.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/file_memory.h"

namespace vlt {

class LivePages {
 public:
  // How the file falls into pages: one that ends at firstPage, the others of equal size behind it.
  // Addresses are those of redo.h.
  struct Layout {
    uint32_t firstPage;
    uint32_t pageSize;
  };

  // What the data file holds; gives less than asked for only at its end.
  using ReadFile = std::function<size_t(uint64_t address, char* to, size_t size)>;

  // Null when there are none, or none can be. Both take the header lock; Make takes it exclusively, and
  // a data file in which all has arrived.
  static std::unique_ptr<LivePages> Find(const File& data, std::string_view header, Layout layout,
                                         ReadFile readFile);
  static std::unique_ptr<LivePages> Make(const File& data, std::string_view header, Layout layout,
                                         ReadFile readFile);

  struct State {
    uint64_t commits = 0;   // another number: other content
    uint64_t arrivals = 0;  // another one: the frames belong to other pages
    bool operator==(const State&) const = default;
  };
  State Now() const {
    std::atomic_thread_fence(std::memory_order_acquire);  // behind what was read before
    return {head_->commits.load(), head_->arrivals.load()};
  }

  // The newest bytes, of the file where no page is here. Fewer at its end.
  size_t Read(uint64_t address, char* to, size_t size);

  void Write(uint64_t address, const char* from, size_t size);
  void Commit();
  void Abandon() noexcept;

  // Counts those who hold records of the file, so that others need not ask the system when there are none.
  // One who is killed counts on. False when this process may not write here.
  bool HasHeldRecords() const { return head_->heldRecords != 0; }
  bool CountHeldRecords(int change) {
    if (file_.ReadOnly()) return false;
    head_->heldRecords += static_cast<uint32_t>(change);
    return true;
  }

  // All pages, to be brought into the file; then the file has them, and begins with this header.
  bool IsEmpty() const { return head_->pages == 0; }
  template <typename Visit>
  void ForEach(Visit visit) {
    for (uint32_t i = 1; i <= head_->pages; ++i) {
      Entry& entry = At(i);
      int valid = ValidFrame(entry);
      if (valid >= 0) visit(AddressOf(entry.page), std::string_view(FrameOf(i, valid), entry.size));
    }
  }
  uint64_t Bytes() const { return uint64_t{head_->pages} * layout_.pageSize; }
  void Arrive();  // begins, or goes on after a kill or a full disk
  bool IsArriving() const { return head_->isArriving != 0; }
  void Arrived(std::string_view header);

  // When that was last, and how long it took, in milliseconds (Ticks).
  int64_t ArrivedAt() const { return head_->arrivedAt; }
  int64_t ArrivalTook() const { return head_->arrivalTook; }
  void SetArrivalTime(int64_t at, int64_t took) {
    head_->arrivedAt = at;
    head_->arrivalTook = took;
  }

 private:
  struct Head {
    char magic[8];
    char systemRun[40];
    uint32_t firstPage, pageSize;
    std::atomic<uint64_t> commits, arrivals;
    std::atomic<uint64_t> writing;  // the commit that is being written, 0 between statements
    std::atomic<uint32_t> pages, banks;
    std::atomic<uint32_t> heldRecords;
    std::atomic<uint32_t> isArriving;  // the file may have some of the pages, and not others
    std::atomic<uint32_t> isEmptying;  // it has them all
    std::atomic<int64_t> arrivedAt, arrivalTook;
  };
  struct Entry {
    std::atomic<uint64_t> page;
    std::atomic<uint64_t> commit[2];  // that made each frame valid; 0: none did
    std::atomic<uint32_t> next;       // entry of the same hash value, made before this one
    std::atomic<uint32_t> size;       // how much of the page belongs to the file
  };
  struct Place {
    uint64_t page;
    uint32_t within;
    uint32_t left;  // up to the end of the page
  };

  LivePages(File file, Layout layout, ReadFile readFile);

  bool Belongs(std::string_view header) const;

  Place PlaceOf(uint64_t address) const;
  uint64_t AddressOf(uint64_t page) const;
  uint32_t SizeOf(uint64_t page) const;

  std::atomic<uint32_t>& Bucket(uint64_t page) const;
  char* Bank(uint32_t number);
  Entry& At(uint32_t number);
  char* FrameOf(uint32_t number, int frame);
  uint32_t FindEntry(uint64_t page);
  uint32_t AddEntry(uint64_t page);
  int ValidFrame(const Entry& entry) const;
  char* FrameToWrite(uint64_t page, uint32_t begin, uint32_t end);
  void BeginWriting();
  void Empty();

  File file_;
  const Layout layout_;
  const ReadFile readFile_;
  const uint32_t perBank_;
  FileMemory memory_;  // in front of the banks
  Head* const head_;
  std::vector<FileMemory> banks_;
  std::vector<std::atomic<uint64_t>*> marks_;  // of the running statement
};

}  // namespace vlt
