#include "keyed/common/shadow_pages.h"

#define XXH_INLINE_ALL
#include <xxhash.h>

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstring>
#include <random>

#include "keyed/common/damage.h"
#include "platform/clock.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

constexpr std::string_view kMagic = "[Vltliv]";
constexpr uint32_t kVersion = 1;

constexpr size_t kPage = 4096;
constexpr size_t kNamesAt = kPage;
constexpr size_t kFront = 3 * kPage;

// The first bank is small, since most open files change little. The others have the size of the system's large pages,
// and lie in such pages: work in smaller ones would take up to twice as long. So the page after each bank begins
// another large one, of which the rest remains a hole.
constexpr size_t kSmallBank = (size_t{128} << 10) - kPage;
constexpr uint32_t kLeastPages = 6;  // in the first bank
constexpr size_t kLargeBank = size_t{2} << 20;

// Stands for locked records that are not counted one by one.
constexpr uint32_t kAnyNumber = 1 << 20;

uint64_t RoundUp(uint64_t n, uint64_t unit) {
  return (n + unit - 1) / unit * unit;
}

uint64_t Sum(std::string_view bytes, uint64_t seed = 0) {
  return XXH3_64bits_withSeed(bytes.data(), bytes.size(), seed);
}

// Tests end a process at its writes to a file. A change of the shared memory is as good a place for that.
void MayDie() {
  if (ChangeIsTorn()) DieNow();
  MemoryChanged();
}

void Copy(char* to, const char* from, size_t size) {
  const bool torn = ChangeIsTorn();
  FileMemory::Copy(to, from, torn ? size / 2 : size);
  if (torn) DieNow();
  MemoryChanged();
}

// The system lets processes wait only for numbers of this size.
const std::atomic<uint32_t>& NewsNumber(const std::atomic<uint64_t>& news) {
  static_assert(std::endian::native == std::endian::little);
  return reinterpret_cast<const std::atomic<uint32_t>&>(news);
}

}  // namespace

// Stands after each bank. The one at the end of the file counts.
struct ShadowPages::Tail {
  char magic[8];
  uint32_t version;
  uint32_t unused;
  uint64_t begin;
  uint64_t dataSize;
  uint64_t sum;  // over everything before it

  uint64_t RightSum() const {
    return Sum({reinterpret_cast<const char*>(this), offsetof(Tail, sum)});
  }
};

// --- Where the pages are

std::optional<ShadowPages::Place> ShadowPages::FindPlace(const File& file, uint64_t dataEnd) {
  const uint64_t size = file.Size();
  if (size < kPage || size % kPage != 0) return std::nullopt;
  Tail tail = {};
  file.Read(size - kPage, &tail, sizeof tail);
  if (std::string_view(tail.magic, sizeof tail.magic) != kMagic || tail.sum != tail.RightSum() ||
      tail.begin < dataEnd || tail.begin >= size)
    return std::nullopt;
  if (tail.version != kVersion) Fail(Error::FileType);
  if (tail.begin % kPage != 0 || tail.dataSize > tail.begin) Fail(kWrongBlockKind);
  return Place{tail.begin, tail.dataSize, size};
}

void ShadowPages::WriteTail(uint64_t end, uint64_t dataSize) {
  Tail tail = {.version = kVersion, .begin = place_.begin, .dataSize = dataSize};
  kMagic.copy(tail.magic, sizeof tail.magic);
  tail.sum = tail.RightSum();
  char page[kPage] = {};
  std::memcpy(page, &tail, sizeof tail);
  data_.FirstFile().Write(end - kPage, page, sizeof page);
}

ShadowPages::ShadowPages(Data& data, Layout layout, Place place, FileMemory::Kind kind)
    : data_(data), layout_(layout), place_(place), kind_(kind), firstBank_(kSmallBank) {
  const auto entriesIn = [&](size_t bytes) {
    return static_cast<uint32_t>(bytes / (2 * layout_.pageSize + sizeof(Entry)));
  };
  while (entriesIn(firstBank_ - kFront) < kLeastPages) firstBank_ += kSmallBank;
  capacity_[0] = entriesIn(firstBank_ - kFront);
  capacity_[1] = entriesIn(kLargeBank);
  ForgetIndex();
}

std::unique_ptr<ShadowPages> ShadowPages::Join(Data& data, Layout layout, Place place,
                                               FileMemory::Kind kind, int64_t& openSince) {
  std::unique_ptr<ShadowPages> pages(new ShadowPages(data, layout, place, kind));
  if (place.begin + pages->BankSize(0) > place.end) return nullptr;
  pages->MapBanks();
  // Without the header lock, the pages may be saved meanwhile: then this process has an index of the old ones.
  pages->epoch_ = pages->head_->epoch;
  pages->newsOf_ = pages->head_->news >> 32;
  Looks();
  const Head& head = *pages->head_;
  const bool isOfThisRun = kind == FileMemory::kShared && head.madeIn == FileMemory::Run();
  if (!pages->IsIntact(isOfThisRun && head.madeAt > openSince)) return nullptr;
  if (isOfThisRun) openSince = std::min(openSince, head.madeAt.load());
  return pages;
}

std::unique_ptr<ShadowPages> ShadowPages::Make(Data& data, Layout layout, uint64_t dataEnd,
                                               FileMemory::Kind kind) {
  File& file = data.FirstFile();
  Place place = {.dataSize = file.Size()};
  // The file may be longer than its data need: after a power cut, earlier pages may be left there.
  uint64_t begin = dataEnd;
  if (kind == FileMemory::kShared)
    begin = std::min(begin + std::max(begin, kLeastGap), std::max(begin, layout.mostData));
  place.begin = RoundUp(std::max(begin, place.dataSize), kPage);
  std::unique_ptr<ShadowPages> pages(new ShadowPages(data, layout, place, kind));
  if (kind == FileMemory::kShared) {
    try {
      pages->MakeBank(0);
    } catch (const ValueError&) {
      if (file.Size() != place.dataSize) file.Resize(place.dataSize);
      throw;
    }
  }
  pages->MapBanks();
  Head& head = *pages->head_;
  head.maker = NewNumber();
  head.madeIn = FileMemory::Run();
  head.madeAt = Ticks();
  pages->newsOf_ = static_cast<uint32_t>(head.maker) | 1;
  head.news = uint64_t{pages->newsOf_} << 32;
  head.version = kVersion;
  head.firstPage = layout.firstPage;
  head.pageSize = layout.pageSize;
  head.dataSize = place.dataSize;
  head.banks = 1;
  head.commits = 1;
  head.savedAt = Ticks();
  // Others may have counted their locked records in pages that are gone, or have had no pages.
  head.heldRecords = file.IsLocked({0, UINT64_MAX}, LockKind::kShared) ? kAnyNumber : 0;
  pages->NoteHeader();
  kMagic.copy(head.magic, sizeof head.magic);
  MayDie();
  head.epoch = pages->epoch_ = NewNumber();
  return pages;
}

// --- Whether the pages are valid

// Returns false if the data have changed without these pages, as by a program that knows only the format.
bool ShadowPages::BeginsAsNoted() {
  std::string now(layout_.headerSize, '\0'), next = now;
  data_.ReadData(0, now.data(), now.size());
  Read(0, next.data(), next.size());
  for (size_t at = 0; at < now.size(); at += kSector) {
    const std::string_view sector = std::string_view(now).substr(at, kSector);
    if (Sum(sector) == head_->header[at / kSector]) continue;
    if (!IsSaving() || sector != std::string_view(next).substr(at, kSector)) return false;
  }
  return true;
}

void ShadowPages::NoteHeader() {
  std::string now(layout_.headerSize, '\0');
  data_.ReadData(0, now.data(), now.size());
  for (size_t at = 0; at < now.size(); at += kSector)
    head_->header[at / kSector] = Sum(std::string_view(now).substr(at, kSector));
}

bool ShadowPages::IsIntact(bool isWhole) {
  const Head& head = *head_;
  if (std::string_view(head.magic, sizeof head.magic) != kMagic || epoch_ == 0) return false;
  if (head.version != kVersion) Fail(Error::FileType);
  if (head.firstPage != layout_.firstPage || head.pageSize != layout_.pageSize ||
      head.saving > kSaved || head.dataSize > place_.begin)
    return false;
  uint64_t sum = 0;
  try {
    for (uint32_t i = 1; i <= head.pages; ++i) {
      // An old entry may have come back that has no valid frame, and hides one that does.
      const uint64_t page = At(i).entry->page;
      if (FindEntry(page) != i || (page <= UINT32_MAX && AddressOf(page) >= place_.begin))
        return false;
      const Slot slot = At(i);
      const int valid = ValidFrame(*slot.entry);
      if (valid < 0) continue;
      const Frame& frame = slot.entry->frames[valid];
      const uint64_t own = isWhole ? frame.sum.load() : SumOf(slot, valid);
      if (frame.size > SizeOf(slot.entry->page) || frame.sum != own) return false;
      sum += own;
    }
    return sum == head.sums[head.commits & 1] && BeginsAsNoted();
  } catch (const ValueError&) {
    return false;  // there are fewer pages than the head says
  }
}

// --- Pages

ShadowPages::Part ShadowPages::PartOf(uint64_t address) const {
  uint64_t offset = address & kOffset, segment = address >> kFileShift << 32;
  if (offset < layout_.firstPage)
    return {segment, static_cast<uint32_t>(offset),
            static_cast<uint32_t>(layout_.firstPage - offset)};
  offset -= layout_.firstPage;
  uint32_t within = static_cast<uint32_t>(offset % layout_.pageSize);
  return {segment | (1 + offset / layout_.pageSize), within, layout_.pageSize - within};
}

uint64_t ShadowPages::AddressOf(uint64_t page) const {
  uint64_t number = page & UINT32_MAX, segment = page >> 32 << kFileShift;
  return number == 0 ? segment : segment | (layout_.firstPage + (number - 1) * layout_.pageSize);
}

uint32_t ShadowPages::SizeOf(uint64_t page) const {
  return (page & UINT32_MAX) == 0 ? layout_.firstPage : layout_.pageSize;
}

uint64_t ShadowPages::BankBegin(size_t bank) const {
  if (bank == 0) return 0;
  const uint64_t first = RoundUp(place_.begin + firstBank_ + kPage, kLargeBank) - place_.begin;
  return first + (bank - 1) * 2 * kLargeBank;
}

size_t ShadowPages::BankSize(size_t bank) const {
  return bank == 0 ? firstBank_ : kLargeBank;
}

uint64_t ShadowPages::Room() const {
  return firstBank_ + (uint64_t{head_->banks} - 1) * kLargeBank;
}

// A process may have been killed while it added a bank, and every process that may write the file may have put any
// number there: room is never claimed after the last page.
uint32_t ShadowPages::Banks() {
  uint32_t banks = std::max(head_->banks.load(), 1u);
  if (kind_ == FileMemory::kOwn) return banks;
  const uint64_t size = data_.FirstFile().Size(), room = size - std::min(size, place_.begin);
  const uint64_t most = room <= BankBegin(1) ? 1 : 1 + (room - BankBegin(1)) / (2 * kLargeBank);
  banks = static_cast<uint32_t>(std::min<uint64_t>(banks, most + 1));
  while (banks > 1 && BankBegin(banks - 1) + BankSize(banks - 1) + kPage > room) --banks;
  return banks;
}

// Maps the next bank; after the first one, all others that exist: unmapping them costs as much as unmapping one.
void ShadowPages::MapBanks() {
  const size_t first = banks_.size();
  const bool isShared = kind_ == FileMemory::kShared;
  const size_t end = std::max<size_t>(first + 1, isShared && first > 0 ? Banks() : 0);
  const uint64_t begin = BankBegin(first), size = BankBegin(end - 1) + BankSize(end - 1) - begin;
  File& file = data_.FirstFile();
  if (isShared && place_.begin + begin + size > file.Size()) Fail(kBlockCutOff);
  auto memory = std::make_unique<FileMemory>(file, place_.begin + begin, size, kind_);
  if (!isShared) file.Read(place_.begin + begin, memory->Bytes(), size);
  for (size_t bank = first; bank < end; ++bank)
    banks_.push_back(memory->Bytes() + (BankBegin(bank) - begin));
  if (first == 0) head_ = reinterpret_cast<Head*>(banks_[0]);
  memory_.push_back(std::move(memory));
}

// Writes the last page first, and with it the new size: at no time does a record stand at the end of the file. Then
// claims all room of the bank.
void ShadowPages::MakeBank(size_t bank) {
  const uint64_t begin = place_.begin + BankBegin(bank);
  if (!data_.FirstFile().HasRoomFor(BankSize(bank))) throw OsError(kOsDiskFull);
  WriteTail(begin + BankSize(bank) + kPage, head_ ? head_->dataSize.load() : place_.dataSize);
  data_.FirstFile().WriteZeros(begin, BankSize(bank));
}

ShadowPages::Slot ShadowPages::At(uint32_t number) {
  uint32_t at = number - 1;
  size_t bank = 0;
  if (at >= Capacity(0)) {
    at -= Capacity(0);
    bank = 1 + at / Capacity(1);
    at %= Capacity(1);
  }
  while (banks_.size() <= bank) MapBanks();
  char* const bytes = banks_[bank];
  Entry* const entries = reinterpret_cast<Entry*>(bytes + (bank == 0 ? kFront : 0));
  return {entries + at, bytes + BankSize(bank) - (size_t{at} + 1) * 2 * layout_.pageSize};
}

void ShadowPages::ForgetIndex() {
  next_.clear();
  buckets_.assign(std::max<size_t>(buckets_.size(), 64), 0);
}

void ShadowPages::IndexUpTo(uint32_t number) {
  At(number);  // throws if there are fewer than the head says
  if (number > buckets_.size()) {
    next_.clear();
    buckets_.assign(std::max(buckets_.size() * 4, std::bit_ceil(size_t{number})), 0);
  }
  uint32_t i = static_cast<uint32_t>(next_.size());
  next_.resize(number);
  while (i++ < number) next_[i - 1] = std::exchange(Bucket(At(i).entry->page), i);
}

uint32_t ShadowPages::FindEntry(uint64_t page) {
  if (const uint32_t pages = head_->pages; next_.size() < pages) IndexUpTo(pages);
  uint32_t number = Bucket(page);
  while (number != 0 && At(number).entry->page != page) number = next_[number - 1];
  return number;
}

bool ShadowPages::HasRoomFor(uint32_t pages) const {
  return head_->pages + uint64_t{pages} <= CapacityOf(head_->banks);
}

// Pages that are here already need no further room, but it isn't known yet which ones will change. There are never more
// of them than the data have.
void ShadowPages::ClaimRoomFor(uint32_t pages, uint64_t dataEnd) {
  const uint64_t all = 2 + dataEnd / layout_.pageSize, present = head_->pages;
  if (present < all) pages = static_cast<uint32_t>(std::min<uint64_t>(pages, all - present));
  while (!HasRoomFor(pages)) {
    MakeBank(head_->banks);
    ++head_->banks;
  }
}

uint32_t ShadowPages::AddEntry(uint64_t page) {
  const uint32_t number = head_->pages + 1;
  data_.ClaimData(AddressOf(page), SizeOf(page));
  if (number > CapacityOf(banks_.size()) && !HasRoomFor(1)) {
    if (kind_ == FileMemory::kShared) MakeBank(head_->banks);
    ++head_->banks;
  }
  Entry& entry = *At(number).entry;
  for (Frame& frame : entry.frames) frame.commit = 0;
  entry.page = page;
  CheckMemory();  // others would count what stood there before
  head_->pages = number;
  return number;
}

int ShadowPages::ValidFrame(const Entry& entry) const {
  const uint64_t commits = Commits();
  uint64_t first = entry.frames[0].commit, second = entry.frames[1].commit;
  if (first > commits) first = 0;
  if (second > commits) second = 0;
  if (first == 0 && second == 0) return -1;
  return first > second ? 0 : 1;
}

std::string_view ShadowPages::Bytes(const Slot& slot, int frame) const {
  return {FrameOf(slot, frame),
          std::min<uint32_t>(slot.entry->frames[frame].size, layout_.pageSize)};
}

uint64_t ShadowPages::SumOf(const Slot& slot, int frame) const {
  return Sum(Bytes(slot, frame), slot.entry->page);
}

size_t ShadowPages::Read(uint64_t address, char* to, size_t size) {
  Looks();
  size_t end = 0;
  for (size_t done = 0, part; done < size; done += part) {
    Part place = PartOf(address + done);
    part = std::min<size_t>(size - done, place.left);
    uint32_t number = FindEntry(place.page);
    int valid = number ? ValidFrame(*At(number).entry) : -1;
    size_t got;
    if (valid < 0) {
      got = data_.ReadData(address + done, to + done, part);
    } else {
      std::string_view bytes = Bytes(At(number), valid);
      got = bytes.size() > place.within ? bytes.copy(to + done, part, place.within) : 0;
    }
    std::memset(to + done + got, 0, part - got);
    if (got > 0) end = done + got;
  }
  return end;
}

// --- Statements

// First repairs what a killed process has left, here or before the file was copied. A copy also has holes.
void ShadowPages::BeginWriting() {
  if (mayHaveOldMarks_ || head_->writing != 0) {
    head_->banks = Banks();
    for (uint32_t i = 1; i <= head_->pages; ++i) {
      Entry& entry = *At(i).entry;
      for (Frame& frame : entry.frames)
        if (frame.commit > head_->commits) frame.commit = 0;
      if (mayHaveOldMarks_ && ValidFrame(entry) >= 0)
        data_.ClaimData(AddressOf(entry.page), SizeOf(entry.page));
    }
    if (mayHaveOldMarks_ && kind_ == FileMemory::kShared)
      for (size_t bank = 0; bank < head_->banks; ++bank)
        data_.FirstFile().Claim(place_.begin + BankBegin(bank), BankSize(bank));
    mayHaveOldMarks_ = false;
  }
  head_->writing = head_->commits + 1;
  CheckMemory();  // others must never see marks without this number
  std::atomic_thread_fence(std::memory_order_release);  // readers see this before the frames change
}

// Returns how much there is. Reads through a buffer: the system doesn't read into memory for which the disk has no
// room, and calls that a bad address.
uint32_t ShadowPages::FillFromData(uint64_t page, char* frame) {
  std::string bytes(SizeOf(page), '\0');
  const size_t used = data_.ReadData(AddressOf(page), bytes.data(), bytes.size());
  FileMemory::Copy(frame, bytes.data(), bytes.size());
  return static_cast<uint32_t>(used);
}

// Returns a frame that has everything of the page except what will be written.
char* ShadowPages::FrameToWrite(uint64_t page, uint32_t begin, uint32_t end) {
  uint32_t number = FindEntry(page);
  if (!number) number = AddEntry(page);
  const Slot slot = At(number);
  Entry& entry = *slot.entry;
  const uint64_t next = head_->writing;
  const int valid = ValidFrame(entry), other = valid == 0 ? 1 : 0;
  Frame& frame = entry.frames[other];
  assert(next == head_->commits + 1 && other != valid);  // readers may look at the valid one
  char* bytes = FrameOf(slot, other);
  if (frame.commit != next) {
    const uint32_t size = SizeOf(page);
    uint32_t used = valid >= 0 ? entry.frames[valid].size.load() : 0;
    if (begin > 0 || end < size) {
      if (valid >= 0) {
        const char* old = FrameOf(slot, valid);
        FileMemory::Copy(bytes, old, begin);
        FileMemory::Copy(bytes + end, old + end, size - end);
      } else {
        used = FillFromData(page, bytes);
      }
    }
    frame.size = used;
    marks_.push_back({number, other, valid >= 0 ? entry.frames[valid].sum.load() : 0});
    frame.commit = next;
  }
  frame.size = std::max(frame.size.load(), end);
  return bytes;
}

void ShadowPages::Write(uint64_t address, const char* from, size_t size) {
  if (address >> kFileShift == 0 && address + size > place_.begin) Fail(kBlockCutOff);
  if (marks_.empty()) BeginWriting();
  while (size > 0) {
    Part place = PartOf(address);
    uint32_t part = static_cast<uint32_t>(std::min<size_t>(size, place.left));
    char* frame = FrameToWrite(place.page, place.within, place.within + part);
    Copy(frame + place.within, from, part);
    address += part;
    from += part;
    size -= part;
  }
}

void ShadowPages::SumUp() {
  uint64_t sum = head_->sums[head_->commits & 1];
  for (const Mark& mark : marks_) {
    const Slot slot = At(mark.number);
    const uint64_t own = SumOf(slot, mark.frame);
    slot.entry->frames[mark.frame].sum = own;
    sum += own - mark.replaced;
  }
  head_->sums[head_->writing & 1] = sum;
  CheckMemory();
  MayDie();
}

void ShadowPages::Commit() {
  if (marks_.empty()) return;
  SumUp();
  head_->commits = head_->writing.load();
  head_->writing = 0;
  marks_.clear();
  CheckMemory();
}

bool ShadowPages::IsLost() const {
  return FileMemory::Losses() != losses_ &&
         std::any_of(memory_.begin(), memory_.end(), [](auto& part) { return part->IsLost(); });
}

// Throws if memory is lost: somebody has cut off the file, or the disk can't hold what was claimed there.
void ShadowPages::CheckMemory() const {
  if (!IsLost()) return;
  if (data_.FirstFile().Size() <= place_.begin) Fail(kBlockCutOff);
  throw OsError(kOsDiskFull);
}

// Nobody may regard changes as staged while they are being rolled back.
void ShadowPages::Abandon() noexcept {
  if (head_->transaction != 0) ForgetStaged();
  if (marks_.empty()) return;
  for (const Mark& mark : marks_) At(mark.number).entry->frames[mark.frame].commit = 0;
  marks_.clear();
  if (!IsLost())
    head_->writing = 0;  // otherwise some marks may have stayed, and the next writer looks for them
}

// The former content is in the other frame, or else in the data.
void ShadowPages::TakeBack() {
  const uint64_t last = head_->commits;
  BeginWriting();
  for (uint32_t i = 1; i <= head_->pages; ++i) {
    const Slot slot = At(i);
    const int valid = ValidFrame(*slot.entry), former = 1 - valid;
    if (valid < 0 || slot.entry->frames[valid].commit != last) continue;
    Frame& frame = slot.entry->frames[former];
    if (frame.commit == 0) frame.size = FillFromData(slot.entry->page, FrameOf(slot, former));
    marks_.push_back({i, former, slot.entry->frames[valid].sum});
    frame.commit = head_->writing.load();
  }
  Commit();
}

bool ShadowPages::CountHeldRecords(int change) {
  if (data_.FirstFile().ReadOnly()) return false;
  head_->heldRecords += static_cast<uint32_t>(change);
  if (change > 0) CheckMemory();  // otherwise others would not look for the lock
  return true;
}

// Without the lock, the pages may be gone by now, and a record may stand in their place. So the number changes in one
// atomic step, which succeeds only if the number of these pages is there.
bool ShadowPages::StepNews(uint64_t& now, uint32_t by) {
  if (newsOf_ == 0 || now >> 32 != newsOf_ || data_.FirstFile().ReadOnly()) return false;
  const uint64_t next = uint64_t{newsOf_} << 32 | static_cast<uint32_t>(now + by);
  if (!head_->news.compare_exchange_strong(now, next)) return false;
  now = next;
  return true;
}

// The first process that waits looks once more: the lock may have been released before its holder could see that a
// process waits.
bool ShadowPages::WaitForWake(uint32_t known, int milliseconds, uint32_t who) {
  uint64_t now = head_->news;
  if (now % 2 == 0 && StepNews(now)) return false;
  // A process that may not write can't say that it waits, so nobody wakes it.
  constexpr int kLook = 20;
  if (now % 2 == 0) milliseconds = std::min(milliseconds, kLook);
  const uint32_t number = static_cast<uint32_t>(now);
  if (number / 2 == known) FileMemory::Await(NewsNumber(head_->news), number, milliseconds, who);
  return WakeCount() != known;
}

// If none of the called processes is asleep, all others look.
void ShadowPages::WakeWaiters(uint32_t whom) {
  uint64_t now = head_->news;
  if (now % 2 == 0 || whom == 0) return;
  if (whom != kEverybody) {
    StepNews(now, 2);  // if this fails, somebody else has done it since
    if (FileMemory::Wake(NewsNumber(head_->news), whom) || whom == kFileIsFree) return;
    now = head_->news;
  }
  if (now % 2 != 0 && StepNews(now)) FileMemory::Wake(NewsNumber(head_->news), kEverybody);
}

// --- Two-phase commit over several files

uint64_t ShadowPages::NewNumber() {
  std::random_device random;
  for (;;)
    if (uint64_t number = uint64_t{random()} << 32 | random()) return number;
}

void ShadowPages::Stage(uint64_t transaction, Role role, std::string_view names) {
  if (marks_.empty()) BeginWriting();
  SumUp();
  char* to = banks_[0] + kNamesAt;
  if (names.size() + 2 > kFront - kNamesAt) throw PathsTooLong{{Error::CannotExtend}};
  std::memset(to, 0, kFront - kNamesAt);
  FileMemory::Copy(to, names.data(), names.size());
  head_->role = role;
  head_->isDecided = 0;
  head_->run = FileMemory::Run();
  MayDie();
  head_->transaction = transaction;
  CheckMemory();
  MayDie();
}

void ShadowPages::Decide() {
  MayDie();
  head_->isDecided = 1;
  CheckMemory();
  MayDie();
}

// The number of the staged commit is read while the transaction is known to be there: afterwards somebody else may
// write.
bool ShadowPages::SeeStaged(uint64_t transaction, bool counts) {
  Looks();
  seen_ = {};
  if (head_->transaction != transaction) return false;
  if (counts) seen_ = {transaction, head_->writing};
  return true;
}

std::unique_ptr<ShadowPages::Elsewhere> ShadowPages::Elsewhere::In(const File& file) {
  const auto place = FindPlace(file, 0);
  return place ? std::unique_ptr<Elsewhere>(new Elsewhere(file, place->begin)) : nullptr;
}

// After a kill, the leader has the role that it had. After a power cut, it may have an earlier one.
ShadowPages::Staged ShadowPages::StagedIn(const Head& head) {
  const bool mayHaveBegun = head.role == kLeadsWithOthers && head.run != FileMemory::Run();
  return {head.transaction, head.role != kFollows, head.isDecided != 0,
          head.role == kOthersCommit || mayHaveBegun};
}

ShadowPages::Staged ShadowPages::StagedIn(const File& file) {
  auto place = FindPlace(file, 0);
  if (!place) return {};
  Head head = {};
  file.Read(place->begin, &head, sizeof head);
  if (std::string_view(head.magic, sizeof head.magic) != kMagic) return {};
  return StagedIn(head);
}

std::vector<std::string> ShadowPages::StagedNames() const {
  std::string_view text(banks_[0] + kNamesAt, kFront - kNamesAt);
  std::vector<std::string> names;
  for (size_t end; (end = text.find('\0')) != text.npos && end > 0; text.remove_prefix(end + 1))
    names.emplace_back(text.substr(0, end));
  return names;
}

void ShadowPages::CommitStaged() {
  MayDie();
  if (head_->writing > head_->commits) head_->commits = head_->writing.load();
  MayDie();
  head_->writing = 0;
  marks_.clear();
}

void ShadowPages::ForgetStaged() {
  MayDie();
  head_->transaction = 0;
  MayDie();
  head_->isDecided = 0;
}

// --- Saves

void ShadowPages::SetDataSize(uint64_t size) {
  if (size == head_->dataSize) return;
  if (kind_ == FileMemory::kShared) WriteTail(data_.FirstFile().Size(), size);
  head_->dataSize = size;
}

uint64_t ShadowPages::End() {
  uint64_t end = head_->dataSize;
  ForEach([&](uint64_t address, std::string_view bytes) {
    if (address >> kFileShift == 0) end = std::max(end, address + bytes.size());
  });
  return end;
}

void ShadowPages::ChangeAgain() {
  for (size_t bank = 0; bank < banks_.size(); ++bank)
    for (size_t at = 0; at < BankSize(bank); at += kPage) {
      volatile char& byte = banks_[bank][at];
      byte = byte;
    }
}

void ShadowPages::BeginSaving() {
  CheckMemory();
  SetDataSize(End());
  if (IsSaving()) ChangeAgain();
  MayDie();
  head_->saving = kSaving;
  CheckMemory();
  MayDie();
}

// Readers that no longer find a page read the data, which have the same bytes.
void ShadowPages::Saved() {
  CheckMemory();
  MayDie();
  head_->saving = kSaved;
  MayDie();
  NoteHeader();
  ForgetIndex();
  head_->pages = 0;
  head_->writing = 0;
  head_->sums[0] = head_->sums[1] = 0;
  head_->epoch = epoch_ = NewNumber();
  MayDie();
  head_->saving = kNotSaving;
}

void ShadowPages::WriteOut() {
  BeginSaving();
  File& file = data_.FirstFile();
  const size_t last = banks_.size() - 1;
  WriteTail(place_.begin + BankBegin(last) + BankSize(last) + kPage, head_->dataSize);
  for (uint32_t bank = 0, left = head_->pages; bank < banks_.size(); ++bank) {
    const uint32_t used = std::min(left, Capacity(bank));
    const uint64_t begin = place_.begin + BankBegin(bank);
    const size_t entries = bank == 0 ? kFront : 0, frames = size_t{used} * 2 * layout_.pageSize;
    const std::string_view bytes(banks_[bank], BankSize(bank));
    file.Write(begin + entries, bytes.substr(entries, used * sizeof(Entry)));
    file.Write(begin + bytes.size() - frames, bytes.substr(bytes.size() - frames));
    left -= used;
  }
  file.Write(place_.begin, head_, sizeof *head_);
}

}  // namespace vlt
