/*
 * Collects changes in a buffer, writes them to a file beside the data, and makes them count by
 * writing the head last. The order is Begin, Add for each change, Finish, then Arrived once the
 * data file has them all. After an interruption, Load accepts what it finds only if length, check
 * value and header agree. changes_ holds just the places of the bytes, which BytesOf reads back
 * from the file, so they can be had only once they are written.
 */
#include "keyed/common/redo.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/bytes.h"

namespace vlt {
namespace {

constexpr std::string_view kMagic = "[Vltredo";
constexpr size_t kCheckValue = 8;
constexpr size_t kLength = 16;
constexpr size_t kHead = 24;
constexpr size_t kEntryHead = 16;

constexpr uint64_t kWrittenAtOnce = uint64_t{1} << 20;

// What a disk writes wholly or not at all.
constexpr size_t kSector = 512;

uint64_t RoundUp(uint64_t length) {
  return (length + 7) & ~uint64_t{7};
}

}  // namespace

// Takes whole words of 8 bytes and ignores a shorter rest, so callers pass multiples of 8. Where
// the bytes are divided between calls then makes no difference, and ReadChanges may read in other
// portions than Write wrote.
void Redo::CheckValue::Add(std::string_view bytes) {
  for (size_t at = 0; at + 8 <= bytes.size(); at += 8) {
    uint64_t word;
    std::memcpy(&word, bytes.data() + at, 8);
    value = std::rotl((value ^ word) * 0x9E3779B97F4A7C15u, 29);
  }
}

bool Redo::Find(const File& data) {
  if (!file_) file_ = data.OpenBeside(kRedoSuffix, false);
  return static_cast<bool>(file_);
}

bool Redo::Make(const File& data) {
  if (Find(data)) return !file_.ReadOnly();
  file_ = data.OpenBeside(kRedoSuffix, true);
  return static_cast<bool>(file_);
}

void Redo::Erase(const File& data) {
  file_.Close();
  data.EraseBeside(kRedoSuffix);
}

void Redo::Begin(std::string_view header) {
  text_.clear();
  written_ = kHead;
  check_ = {};
  // The header is written as the first entry, but then dropped from changes_, since it is no
  // change to bring in.
  Add(0, header);
  changes_.clear();
  read_.clear();
}

void Redo::Add(uint64_t address, std::string_view bytes) {
  // The first entry starts at 24, so its bytes stand at 40. With 13 bytes it takes 29, padded to
  // 32, and the next one starts at 56.
  changes_.push_back(
      {address, static_cast<uint32_t>(bytes.size()), written_ + text_.size() + kEntryHead});
  AppendBig<uint64_t>(text_, address);
  AppendBig<uint32_t>(text_, static_cast<uint32_t>(bytes.size()));
  AppendBig<uint32_t>(text_, 0);
  text_ += bytes;
  text_.resize(RoundUp(text_.size()));
  if (text_.size() >= kWrittenAtOnce) Write();
}

void Redo::Write() {
  check_.Add(text_);
  file_.Write(written_, text_);
  written_ += text_.size();
  text_.clear();
}

void Redo::Finish(bool isDurable) {
  Write();
  std::string head(kMagic);
  head.resize(kHead);
  WriteBig<uint64_t>(&head[kLength], written_ - kHead);
  // The length is added after the entries, and ReadChanges has to keep to the same order.
  check_.Add(std::string_view(head).substr(kLength));
  WriteBig<uint64_t>(&head[kCheckValue], check_.value);
  // Until this head is there, the entries don't count. If it reaches the disk before some of them,
  // the check value gives that away.
  file_.Write(0, head);
  end_ = written_;
  if (isDurable) file_.Sync();
}

bool Redo::Load(std::string_view header) {
  changes_.clear();
  if (!file_ || !ReadChanges(header)) changes_.clear();
  return HasChanges();
}

bool Redo::ReadChanges(std::string_view header) {
  read_.clear();
  std::string head = file_.Read(0, kHead);
  if (head.size() < kHead || !head.starts_with(kMagic)) return false;
  uint64_t end = kHead + ReadBig<uint64_t>(&head[kLength]);
  // The first test catches a length so large that the sum wraps around, the second a file that was
  // cut short.
  if (end < kHead || end > file_.Size()) return false;
  end_ = end;
  CheckValue check;
  for (uint64_t at = kHead; at < end; at += kWrittenAtOnce)
    check.Add(file_.Read(at, std::min<uint64_t>(kWrittenAtOnce, end - at)));
  check.Add(std::string_view(head).substr(kLength));
  if (check.value != ReadBig<uint64_t>(&head[kCheckValue])) return false;

  for (uint64_t at = kHead; at < end;) {
    std::string entry = file_.Read(at, kEntryHead);
    Change change = {ReadBig<uint64_t>(&entry[0]), ReadBig<uint32_t>(&entry[8]), at + kEntryHead};
    changes_.push_back(change);
    at = RoundUp(change.place + change.size);
  }
  // A power cut can leave each sector of the header as it was before or as it should be. Any other
  // header belongs to another file, or to a later time.
  std::string before(BytesOf(changes_.front()));
  changes_.erase(changes_.begin());
  std::string after = before;
  Patch(0, after.data(), after.size(), after.size());
  if (before.size() != header.size()) return false;
  // Old and new sectors may be mixed: of two sectors, the first may be new and the second old.
  for (size_t at = 0; at < header.size(); at += kSector) {
    std::string_view sector = header.substr(at, kSector);
    if (sector != std::string_view(before).substr(at, kSector) &&
        sector != std::string_view(after).substr(at, kSector))
      return false;
  }
  return true;
}

// Mostly they are wanted one after the other.
std::string_view Redo::BytesOf(const Change& change) {
  // Reads up to 1 MiB ahead, or more for a larger change, so that small neighbours share one read.
  // The view lasts until the next refill.
  if (change.place < readAt_ || change.place + change.size > readAt_ + read_.size()) {
    readAt_ = change.place;
    read_.resize(std::max<size_t>(change.size, std::min(end_ - readAt_, kWrittenAtOnce)));
    read_.resize(file_.Read(readAt_, read_.data(), read_.size()));
  }
  return std::string_view(read_).substr(change.place - readAt_, change.size);
}

void Redo::Arrived() {
  // Without the magic, ReadChanges turns the file away at once, so the entries can stay.
  file_.Write(0, std::string(kMagic.size(), '\0'));
  changes_.clear();
}

size_t Redo::Patch(uint64_t address, char* bytes, size_t size, size_t given) {
  // Later changes are laid over earlier ones, so their order matters.
  for (const Change& change : changes_) {
    uint64_t begin = std::max(address, change.address);
    uint64_t end = std::min(address + size, change.address + change.size);
    if (begin >= end) continue;
    // A change may begin beyond what the file gave. With address 100, 10 bytes given and a change
    // of 10 at 120, bytes 110 to 119 become zeros and 30 are given afterwards.
    if (address + given < begin) std::memset(bytes + given, 0, begin - address - given);
    BytesOf(change).copy(bytes + (begin - address), end - begin, begin - change.address);
    given = std::max<size_t>(given, end - address);
  }
  return given;
}

}  // namespace vlt
