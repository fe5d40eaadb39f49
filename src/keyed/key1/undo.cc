#include "keyed/key1/undo.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr std::string_view kMagic = "[Vltund]";
constexpr size_t kCheckValue = 8;
constexpr size_t kLength = 16;
constexpr size_t kHeader = 24;
constexpr size_t kImages = kHeader + Key1Header::kSize;

// A record that is longer gives its memory back.
constexpr size_t kUsualSize = size_t{1} << 20;

// Two sums over words of 8 bytes. They tell a record from one of which a part is missing or old.
uint64_t CheckValue(std::string_view bytes) {
  uint64_t sum = 0, sumOfSums = 0;
  auto add = [&](size_t at, size_t size) {
    uint64_t word = 0;
    std::memcpy(&word, bytes.data() + at, size);
    sumOfSums += sum += word;
  };
  size_t at = 0;
  for (; at + 8 <= bytes.size(); at += 8) add(at, 8);
  add(at, bytes.size() - at);
  return sum ^ (sumOfSums << 32 | sumOfSums >> 32);
}

}  // namespace

void Key1Undo::Open(const File& data) {
  file_ = data.OpenBeside(kUndoSuffix, !data.ReadOnly());
}

void Key1Undo::Erase(const File& data) {
  if (!file_) return;
  file_.Close();
  data.EraseBeside(kUndoSuffix);
}

void Key1Undo::Begin(const Key1Header& committed) {
  record_.assign(kMagic);
  record_.resize(kHeader);
  record_.append(committed.bytes, Key1Header::kSize);
}

void Key1Undo::Add(uint32_t address, std::string_view before) {
  AppendBig<uint32_t>(record_, address);
  AppendBig<uint32_t>(record_, static_cast<uint32_t>(before.size()));
  record_ += before;
}

void Key1Undo::Write() {
  if (!file_) return;
  WriteBig<uint64_t>(&record_[kLength], record_.size() - kHeader);
  WriteBig<uint64_t>(&record_[kCheckValue], CheckValue(std::string_view(record_).substr(kLength)));
  file_.Write(0, record_);
  if (record_.capacity() > kUsualSize) std::string().swap(record_);
}

void Key1Undo::Load(const Key1Header& now) {
  images_.clear();
  char head[kImages];
  if (!file_ || file_.Read(0, head, sizeof head) < sizeof head) return;
  if (std::memcmp(head + kHeader, now.bytes, Key1Header::kSize) != 0) return;
  if (std::string_view(head, kMagic.size()) != kMagic) return;
  uint64_t length = ReadBig<uint64_t>(head + kLength);
  if (length > file_.Size()) return;
  std::string record = file_.Read(0, kHeader + length);
  // Only a record that was written to its end can have been followed by anything else.
  if (record.size() < kHeader + length || ReadBig<uint64_t>(&record[kCheckValue]) !=
                                              CheckValue(std::string_view(record).substr(kLength)))
    return;
  images_ = record.substr(kImages);
}

void Key1Undo::Void() {
  if (!file_) return;
  file_.Write(0, std::string(kMagic.size(), '\0'));
  images_.clear();
}

}  // namespace vlt
