/*
 * Keeps the changed pages of a keyed file in memory mapped from a file beside the data, and turns
 * to the data through readFile_ for pages that it doesn't have. Find joins pages that exist, Make
 * begins new ones. The first Write of a statement opens it, each changed page goes into its frame
 * that isn't valid, and Commit makes all of them valid with one store, or Abandon drops them.
 * Arrive and Arrived enclose the transfer into the data, after which the pages are emptied.
 * Writers must be kept apart by the caller, since the counters in the head are shared and not
 * locked here.
 */
#include "keyed/common/live_pages.h"

#include <algorithm>
#include <cstring>

#include "platform/clock.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

constexpr std::string_view kMagic = "[Vltliv]";
constexpr size_t kHeaderAt = 4096;
constexpr size_t kBucketsAt = 8192;
constexpr uint32_t kBuckets = 16384;
constexpr size_t kFront = kBucketsAt + kBuckets * sizeof(uint32_t);

// The size of the system's large pages. In smaller ones the first touch of each page would take longer
// than what is written there.
constexpr size_t kBank = size_t{2} << 20;

constexpr int kSegmentShift = 40;
constexpr uint64_t kOffset = (uint64_t{1} << kSegmentShift) - 1;

// Copies as a write to a file does, with the same places to be killed at.
void Copy(char* to, const char* from, size_t size) {
  bool torn = ChangeIsTorn();
  std::memcpy(to, from, torn ? size / 2 : size);
  if (torn) DieNow();
}

}  // namespace

LivePages::LivePages(File file, Layout layout, ReadFile readFile)
    : file_(std::move(file)),
      layout_(layout),
      readFile_(std::move(readFile)),
      perBank_(kBank / (2 * layout.pageSize + sizeof(Entry))),
      memory_(file_, 0, kFront),
      head_(reinterpret_cast<Head*>(memory_.Bytes())) {}

std::unique_ptr<LivePages> LivePages::Find(const File& data, std::string_view header, Layout layout,
                                           ReadFile readFile) {
  File file = data.OpenBeside(kLiveSuffix, false);
  if (!file || file.Size() < kFront) return nullptr;
  std::unique_ptr<LivePages> pages(new LivePages(std::move(file), layout, std::move(readFile)));
  // Pages that don't belong here are passed over, unless somebody holds the gate. Whoever finds or
  // makes pages tries for a shared lock on it, so these may still be in use and can't be replaced
  // now.
  if (!pages->Belongs(header)) {
    if (pages->file_.IsLocked(Region::Gate(), LockKind::kExclusive)) throw OsError(kOsBusy);
    return nullptr;
  }
  pages->file_.TryLock(Region::Gate(), LockKind::kShared);
  return pages;
}

std::unique_ptr<LivePages> LivePages::Make(const File& data, std::string_view header, Layout layout,
                                           ReadFile readFile) {
  data.EraseBeside(kLiveSuffix);
  File file = data.OpenBeside(kLiveSuffix, true);
  if (!file) return nullptr;
  // Zeros are a valid beginning: all buckets are empty, and without the magic nobody can join yet.
  file.WriteZeros(0, kFront);
  std::unique_ptr<LivePages> pages(new LivePages(std::move(file), layout, std::move(readFile)));
  Head& head = *pages->head_;
  SystemRun().copy(head.systemRun, sizeof head.systemRun);
  head.firstPage = layout.firstPage;
  head.pageSize = layout.pageSize;
  head.commits = 1;
  head.arrivedAt = Ticks();
  head.heldRecords = data.IsLocked({0, UINT64_MAX}, LockKind::kShared);  // by who has no live pages
  header.copy(pages->memory_.Bytes() + kHeaderAt, kBucketsAt - kHeaderAt);
  // The magic comes last, behind the fence: whoever sees it also sees the head and the header that
  // Belongs compares.
  std::atomic_thread_fence(std::memory_order_release);
  kMagic.copy(head.magic, sizeof head.magic);
  pages->file_.TryLock(Region::Gate(), LockKind::kShared);
  return pages;
}

// Pages that nobody uses may be those of a file that had this name before.
bool LivePages::Belongs(std::string_view header) const {
  char run[sizeof head_->systemRun] = {};
  SystemRun().copy(run, sizeof run);
  return std::string_view(head_->magic, sizeof head_->magic) == kMagic &&
         std::memcmp(head_->systemRun, run, sizeof run) == 0 &&
         head_->firstPage == layout_.firstPage && head_->pageSize == layout_.pageSize &&
         (head_->isArriving || file_.IsLocked(Region::Gate(), LockKind::kExclusive) ||
          header == std::string_view(memory_.Bytes() + kHeaderAt, header.size()));
}

// --- Pages

LivePages::Place LivePages::PlaceOf(uint64_t address) const {
  uint64_t offset = address & kOffset, segment = address >> kSegmentShift << 32;
  if (offset < layout_.firstPage)
    return {segment, static_cast<uint32_t>(offset),
            static_cast<uint32_t>(layout_.firstPage - offset)};
  offset -= layout_.firstPage;
  uint32_t within = static_cast<uint32_t>(offset % layout_.pageSize);
  return {segment | (1 + offset / layout_.pageSize), within, layout_.pageSize - within};
}

uint64_t LivePages::AddressOf(uint64_t page) const {
  uint64_t number = page & UINT32_MAX, segment = page >> 32 << kSegmentShift;
  return number == 0 ? segment : segment | (layout_.firstPage + (number - 1) * layout_.pageSize);
}

uint32_t LivePages::SizeOf(uint64_t page) const {
  return (page & UINT32_MAX) == 0 ? layout_.firstPage : layout_.pageSize;
}

std::atomic<uint32_t>& LivePages::Bucket(uint64_t page) const {
  auto* buckets = reinterpret_cast<std::atomic<uint32_t>*>(memory_.Bytes() + kBucketsAt);
  return buckets[page * 0x9E3779B97F4A7C15u >> 32 & (kBuckets - 1)];
}

// Banks are mapped when they are first needed, along with those before them. Bank 0 begins at 2
// MB, not directly behind the buckets.
char* LivePages::Bank(uint32_t number) {
  while (banks_.size() <= number) banks_.emplace_back(file_, (banks_.size() + 1) * kBank, kBank);
  return banks_[number].Bytes();
}

// Entries count from 1.
LivePages::Entry& LivePages::At(uint32_t number) {
  --number;
  return reinterpret_cast<Entry*>(Bank(number / perBank_))[number % perBank_];
}

// Frames are laid out from the end of the bank backwards, while entries grow from its front. Entry
// 1 has the last page of the bank as frame 0 and the one before it as frame 1.
char* LivePages::FrameOf(uint32_t number, int frame) {
  --number;
  return Bank(number / perBank_) + kBank -
         (2 * (number % perBank_) + static_cast<uint32_t>(frame) + 1) * size_t{layout_.pageSize};
}

uint32_t LivePages::FindEntry(uint64_t page) {
  uint32_t number = Bucket(page);
  while (number != 0 && At(number).page != page) number = At(number).next;
  return number;
}

uint32_t LivePages::AddEntry(uint64_t page) {
  uint32_t number = head_->pages + 1;
  if (number > head_->banks * perBank_) {
    // The bank is counted only after its space is written, so a failure leaves the count right.
    // Empty doesn't reset this count, so later pages use the same banks again.
    file_.WriteZeros((head_->banks + 1) * kBank, kBank);
    ++head_->banks;
  }
  Entry& entry = At(number);
  // The entry may hold remains from before an Empty, so all its fields are set before the bucket
  // leads to it.
  entry.page = page;
  entry.commit[0] = entry.commit[1] = 0;
  entry.size = 0;
  entry.next = Bucket(page).load();
  head_->pages = number;
  Bucket(page) = number;
  return number;
}

// Marks above the count belong to a statement that isn't committed. With 7 commits and marks 6 and
// 8, frame 0 is valid; once the count is 8, frame 1 is. Returns -1 if neither counts, and the data
// must be asked.
int LivePages::ValidFrame(const Entry& entry) const {
  uint64_t commits = head_->commits, first = entry.commit[0], second = entry.commit[1];
  if (first > commits) first = 0;
  if (second > commits) second = 0;
  if (first == 0 && second == 0) return -1;
  return first > second ? 0 : 1;
}

size_t LivePages::Read(uint64_t address, char* to, size_t size) {
  size_t end = 0;
  for (size_t done = 0, part; done < size; done += part) {
    Place place = PlaceOf(address + done);
    part = std::min<size_t>(size - done, place.left);
    uint32_t number = FindEntry(place.page);
    int valid = number ? ValidFrame(At(number)) : -1;
    size_t got;
    if (valid < 0) {
      got = readFile_(address + done, to + done, part);
    } else {
      uint32_t used = At(number).size;
      // Bytes behind the used part of a page read as zeros. If 100 bytes are used and 50 are
      // wanted from 80 on, 20 are copied and 30 cleared, and the result ends after the 20.
      got = used > place.within ? std::min<size_t>(part, used - place.within) : 0;
      std::memcpy(to + done, FrameOf(number, valid) + place.within, got);
    }
    std::memset(to + done + got, 0, part - got);
    if (got > 0) end = done + got;
  }
  return end;
}

// --- Statements

// Mends first what a process that was killed has left.
void LivePages::BeginWriting() {
  // An Empty that was cut short is finished before entries are added to what it left.
  if (head_->isEmptying) Empty();
  if (head_->writing != 0) {
    // A dead writer's marks have the very number that this statement gets: after 7 commits both
    // use 8. Left in place, they would become valid with this commit.
    for (uint32_t i = 1; i <= head_->pages; ++i)
      for (std::atomic<uint64_t>& commit : At(i).commit)
        if (commit > head_->commits) commit = 0;
  }
  head_->writing = head_->commits + 1;
  std::atomic_thread_fence(std::memory_order_release);  // readers see this before the frames change
}

// The frame gets all of the page but what will be written.
char* LivePages::FrameToWrite(uint64_t page, uint32_t begin, uint32_t end) {
  uint32_t number = FindEntry(page);
  if (!number) number = AddEntry(page);
  Entry& entry = At(number);
  uint64_t next = head_->writing;
  int valid = ValidFrame(entry), other = valid == 0 ? 1 : 0;
  char* frame = FrameOf(number, other);
  // If the frame already has this statement's mark, it holds what was written to the page earlier
  // and must not be filled again.
  if (entry.commit[other] != next) {
    uint32_t size = SizeOf(page);
    if (begin > 0 || end < size) {
      if (valid >= 0) {
        const char* old = FrameOf(number, valid);
        std::memcpy(frame, old, begin);
        std::memcpy(frame + end, old + end, size - end);
      } else {
        size_t got = readFile_(AddressOf(page), frame, size);
        std::memset(frame + got, 0, size - got);
        entry.size = static_cast<uint32_t>(got);
      }
    }
    // Noted before it is set, so that Abandon knows of every mark in the entries.
    marks_.push_back(&entry.commit[other]);
    entry.commit[other] = next;
  }
  entry.size = std::max(entry.size.load(), end);
  return frame;
}

void LivePages::Write(uint64_t address, const char* from, size_t size) {
  if (file_.ReadOnly()) throw OsError(kOsBusy);
  // Without marks no statement is running yet.
  if (marks_.empty()) BeginWriting();
  while (size > 0) {
    Place place = PlaceOf(address);
    uint32_t part = static_cast<uint32_t>(std::min<size_t>(size, place.left));
    char* frame = FrameToWrite(place.page, place.within, place.within + part);
    Copy(frame + place.within, from, part);
    address += part;
    from += part;
    size -= part;
  }
}

void LivePages::Commit() {
  if (marks_.empty()) return;
  // A process that dies here has raised no count, so nothing of its statement becomes valid.
  if (ChangeIsTorn()) DieNow();
  head_->commits = head_->writing.load();
  // Cleared after the count is raised. The other way round, a death in between would leave marks
  // that BeginWriting doesn't look for.
  head_->writing = 0;
  marks_.clear();
}

void LivePages::Abandon() noexcept {
  // The frames that were valid before haven't been touched and still hold. Marks go before
  // `writing`, so that the next writer cleans up if this is interrupted.
  for (std::atomic<uint64_t>* mark : marks_) *mark = 0;
  marks_.clear();
  head_->writing = 0;
}

// --- On their way into the file

void LivePages::Arrive() {
  head_->isArriving = 1;
}

void LivePages::Arrived(std::string_view header) {
  header.copy(memory_.Bytes() + kHeaderAt, kBucketsAt - kHeaderAt);
  // Set before isArriving is cleared, so at every moment one of the two tells that the work isn't
  // finished.
  head_->isEmptying = 1;
  head_->isArriving = 0;
  Empty();
}

// Readers that find no page any more go to the file, which has the same bytes.
void LivePages::Empty() {
  auto* buckets = reinterpret_cast<std::atomic<uint32_t>*>(memory_.Bytes() + kBucketsAt);
  for (uint32_t i = 0; i < kBuckets; ++i) buckets[i].store(0, std::memory_order_relaxed);
  head_->pages = 0;
  ++head_->arrivals;
  // Comes last: until then the next writer begins the emptying again, which does no harm.
  head_->isEmptying = 0;
}

}  // namespace vlt
