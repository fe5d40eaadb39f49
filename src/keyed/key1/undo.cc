/*
 * Builds, checks and reads back the record of the bytes that an update is about to overwrite.
 * Begin starts it in memory, Add appends images and lets Flush write them out when too many are
 * held, and Write completes the head, which goes to the file after the images that Flush wrote.
 * Load accepts a record only if header, magic, length and check value all agree, and Void takes
 * the magic away.
 */
#include "keyed/key1/undo.h"

#include <algorithm>

#include "platform/native_mark.h"

namespace vlt {
namespace {

const std::string kMagic = NativeMark("und");
constexpr size_t kCheckValue = 8;
constexpr size_t kLength = 16;
constexpr size_t kHeader = 24;
constexpr size_t kImages = kHeader + Key1Header::kSize;

// More is written in parts, so that a large update needs no memory of its own.
constexpr size_t kMostHeld = size_t{1} << 20;

}  // namespace

void Key1Undo::Open(const File& data) {
  file_ = data.OpenBeside(kUndoSuffix, !data.ReadOnly());
}

void Key1Undo::Erase(const File& data) {
  if (!file_) return;
  file_.Close();
  data.EraseBeside(kUndoSuffix);
}

// The second sum weighs a word by its distance from the end, so the order of the words counts,
// too. Bytes behind the last whole word are left out; RoundUp keeps entries to multiples of 8, as
// 8 + 5 bytes become 16.
void Key1Undo::CheckValue::Add(std::string_view bytes) {
  for (size_t at = 0; at + 8 <= bytes.size(); at += 8) {
    uint64_t word;
    std::memcpy(&word, bytes.data() + at, 8);
    sumOfSums += sum += word;
  }
}

void Key1Undo::Begin(const Key1Header& committed) {
  check_ = {};
  written_ = 0;
  record_.assign(kMagic);
  record_.resize(kHeader);
  record_.append(committed.bytes, Key1Header::kSize);
}

void Key1Undo::Add(uint32_t address, std::string_view before) {
  AppendBig<uint32_t>(record_, address);
  AppendBig<uint32_t>(record_, static_cast<uint32_t>(before.size()));
  record_ += before;
  record_.resize(RoundUp(record_.size()));
  if (record_.size() > kMostHeld) Flush();
}

// All but the head, which makes the record valid.
void Key1Undo::Flush() {
  // Only the first part begins with the head. It is kept in head_ for Write, and its place in the
  // file is skipped.
  size_t head = written_ == 0 ? kImages : 0;
  std::string_view images = std::string_view(record_).substr(head);
  check_.Add(images);
  if (file_) file_.Write(written_ + head, images);
  written_ += record_.size();
  if (head) head_ = record_.substr(0, head);
  record_.clear();
}

void Key1Undo::Write() {
  if (!file_) return;
  if (written_ > 0) {
    Flush();
    record_ = head_;
  } else {
    check_.Add(std::string_view(record_).substr(kImages));
    written_ = record_.size();
  }
  WriteBig<uint64_t>(&record_[kLength], written_ - kHeader);
  check_.Add(std::string_view(record_).substr(kLength, kImages - kLength));
  WriteBig<uint64_t>(&record_[kCheckValue], check_.Value());
  file_.Write(0, record_);
}

void Key1Undo::Load(const Key1Header& now) {
  images_.clear();
  char head[kImages];
  if (!file_ || file_.Read(0, head, sizeof head) < sizeof head) return;
  if (std::memcmp(head + kHeader, now.bytes, Key1Header::kSize) != 0) return;
  if (std::string_view(head, kMagic.size()) != kMagic) return;
  uint64_t length = ReadBig<uint64_t>(head + kLength);
  if (length < Key1Header::kSize || length > file_.Size()) return;
  images_ = file_.Read(kImages, length - Key1Header::kSize);
  // Only a record that was written to its end can have been followed by anything else.
  CheckValue check;
  // Images first, then length and header, as in Write, which knows the length only at the end. The
  // sums depend on this order.
  check.Add(images_);
  check.Add({head + kLength, kImages - kLength});
  if (images_.size() + Key1Header::kSize < length ||
      check.Value() != ReadBig<uint64_t>(head + kCheckValue))
    images_.clear();
}

void Key1Undo::Void() {
  if (!file_) return;
  file_.Write(0, std::string(kMagic.size(), '\0'));
  images_.clear();
}

}  // namespace vlt
