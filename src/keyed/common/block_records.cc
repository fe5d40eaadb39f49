#include "keyed/common/block_records.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr unsigned kPiece = 0x80;
constexpr unsigned kContinues = 0x8000;
constexpr size_t kAddress = 4;
constexpr size_t kCacheLine = 64;
constexpr size_t kNumber = 4;

// A record in more pieces than this runs in a circle.
constexpr int kMostPieces = 1 << 20;

}  // namespace

uint32_t BlockRecords::LargestSize(const RecordShape& shape) {
  return shape.externalKeyLength + 3 + shape.recordSize + (shape.isNumbered ? kNumber : 0) +
         (shape.isLong ? kAddress : 0) + (shape.packing != Packing::kNone ? kPackingOverhead : 0);
}

BlockRecords::Image BlockRecords::Parse(std::string_view from) const {
  auto take = [&from](size_t n) {
    if (n > from.size()) Fail(kSlotOutside);
    std::string_view taken = from.substr(0, n);
    from.remove_prefix(n);
    return taken;
  };
  Image image;
  const char* begin = from.data();
  std::string_view key = take(shape_.externalKeyLength + 1);
  unsigned keyLength = static_cast<unsigned char>(key[0]);
  if (shape_.isLong) {
    image.isPiece = keyLength & kPiece;
    keyLength &= ~kPiece;
  }
  if (keyLength > shape_.externalKeyLength) Fail(kExternalKeyTooLong);
  image.externalKey = key.substr(1, keyLength);
  unsigned length = ReadBig<uint16_t>(take(2).data());
  bool continues = shape_.isLong && (length & kContinues);
  if (continues) length &= ~kContinues;
  image.data = take(length);
  if (shape_.isNumbered) image.number = ReadBig<uint32_t>(take(kNumber).data());
  if (continues) image.rest = ReadBig<uint32_t>(take(kAddress).data());
  image.all = {begin, static_cast<size_t>(from.data() - begin)};
  return image;
}

BlockRecords::Image BlockRecords::At(uint32_t address) const {
  Block& block = store_.Get(store_.BlockOf(address), BlockKind::kData);
  std::string_view from = SlotPage(block).From(BlockStore::SlotOf(address));
  if (!from.data()) return {};
  return Parse(from);
}

BlockRecords::SlotUse BlockRecords::UseOf(uint32_t address) const {
  Image image = At(address);
  return {static_cast<uint32_t>(image.all.size()), image.isPiece, image.rest};
}

std::string_view BlockRecords::Build(const RecordView& record, uint32_t number, uint32_t rest,
                                     bool isPiece) {
  std::string_view data = Pack(shape_.packing, record.data, packed_);
  image_.assign(1, static_cast<char>(record.externalKey.size() | (isPiece ? kPiece : 0)));
  image_ += record.externalKey;
  image_.resize(shape_.externalKeyLength + 1);
  AppendBig<uint16_t>(image_, static_cast<uint16_t>(data.size() | (rest ? kContinues : 0)));
  image_ += data;
  if (shape_.isNumbered) AppendBig<uint32_t>(image_, number);
  if (rest) AppendBig<uint32_t>(image_, rest);
  return image_;
}

uint32_t BlockRecords::Put(std::string_view image) {
  uint32_t size = static_cast<uint32_t>(image.size());
  Block& block = store_.DataBlockFor(size);
  store_.Change(block);
  SlotPage page(block);
  if (!page.HasRoomFor(size)) Fail(kRecordTooLong);
  uint32_t slot;
  std::copy(image.begin(), image.end(), page.Insert(size, slot));
  store_.RoomChanged(block);
  return store_.AddressOf(block.Number(), slot);
}

// All but the first piece, the last one first, so that each knows where the next one is.
uint32_t BlockRecords::PutPieces(const RecordView& record, uint32_t number) {
  uint32_t rest = 0;
  for (size_t end = record.data.size(); end > shape_.recordSize;) {
    size_t begin = (end - 1) / shape_.recordSize * shape_.recordSize;
    std::string_view piece = record.data.substr(begin, end - begin);
    rest = Put(Build({record.externalKey, piece}, number, rest, true));
    end = begin;
  }
  return rest;
}

uint32_t BlockRecords::Add(const RecordView& record, uint32_t number) {
  uint32_t rest = PutPieces(record, number);
  std::string_view first = record.data.substr(0, shape_.recordSize);
  return Put(Build({record.externalKey, first}, number, rest, false));
}

uint32_t BlockRecords::Replace(uint32_t address, const RecordView& record) {
  Image old = At(address);
  if (!old.all.data()) Fail(kSlotOutside);
  uint32_t number = old.number, oldSize = static_cast<uint32_t>(old.all.size());
  if (old.rest) RemovePieces(old.rest);
  uint32_t rest = PutPieces(record, number);
  std::string_view image =
      Build({record.externalKey, record.data.substr(0, shape_.recordSize)}, number, rest, false);

  Block& block = store_.Get(store_.BlockOf(address), BlockKind::kData);
  store_.Change(block);
  SlotPage page(block);
  uint32_t size = static_cast<uint32_t>(image.size());
  if (size > oldSize + page.FreeBytes()) {
    RemoveOne(address, oldSize);
    return Put(image);
  }
  char* to = page.Resize(BlockStore::SlotOf(address), oldSize, size);
  std::copy(image.begin(), image.end(), to);
  if (size != oldSize) store_.RoomChanged(block);
  return address;
}

void BlockRecords::RemoveOne(uint32_t address, uint32_t size) {
  Block& block = store_.Get(store_.BlockOf(address), BlockKind::kData);
  store_.Change(block);
  SlotPage page(block);
  page.Remove(BlockStore::SlotOf(address), size);
  if (page.IsEmpty()) {
    store_.Free(block);
  } else {
    store_.RoomChanged(block);
  }
}

void BlockRecords::RemovePieces(uint32_t address) {
  for (int passed = 0; address != 0; ++passed) {
    Image piece = At(address);
    if (!piece.isPiece || passed > kMostPieces) Fail(kSlotOutside);
    uint32_t next = piece.rest;
    RemoveOne(address, static_cast<uint32_t>(piece.all.size()));
    address = next;
  }
}

void BlockRecords::Remove(uint32_t address) {
  Image image = At(address);
  if (!image.all.data()) Fail(kSlotOutside);
  uint32_t rest = image.rest;
  RemoveOne(address, static_cast<uint32_t>(image.all.size()));
  RemovePieces(rest);
}

bool BlockRecords::Read(uint32_t address, StoredRecord& record) {
  Image image = At(address);
  if (!image.all.data()) return false;
  record.number = shape_.isNumbered ? image.number : address;
  record.view.externalKey = image.externalKey;
  record.view.data = Unpack(shape_.packing, image.data, shape_.recordSize, unpacked_);
  if (record.view.data.size() > shape_.recordSize) Fail(kRecordTooLong);
  if (!image.rest) return true;

  joined_ = record.view.data;
  for (int passed = 0; image.rest != 0; ++passed) {
    image = At(image.rest);
    if (!image.isPiece || passed > kMostPieces) Fail(kRecordTooLong);
    joined_ += Unpack(shape_.packing, image.data, shape_.recordSize, unpacked_);
  }
  record.view.data = joined_;
  return true;
}

void BlockRecords::Announce(uint32_t address, Step step) {
  uint32_t number = store_.BlockOf(address);
  if (step == Step::kBlock) return store_.Announce(number);
  const char* bytes = store_.Peek(number);
  if (!bytes) return;
  const char* entry = SlotPage::Entry(bytes, BlockStore::SlotOf(address));
  if (step == Step::kPlace) return __builtin_prefetch(entry);
  const char* record = bytes + kBlockHead + ReadBig<uint16_t>(entry);
  __builtin_prefetch(record);
  __builtin_prefetch(record + kCacheLine);
}

uint32_t BlockRecords::Next(uint32_t address, Damaged& damaged) {
  uint32_t number = address ? store_.BlockOf(address) : store_.NextDataBlock(0);
  uint32_t slot = BlockStore::SlotOf(address) + 1;
  for (; number != 0; number = store_.NextDataBlock(number), slot = 1) {
    try {
      Block& block = store_.Get(number, BlockKind::kData);
      for (SlotPage page(block); slot <= page.Slots(); ++slot) {
        try {
          std::string_view from = page.From(slot);
          if (from.data() && !Parse(from).isPiece) return store_.AddressOf(number, slot);
        } catch (const ValueError& e) {
          damaged.PassOver(e);
        }
      }
    } catch (const ValueError& e) {
      damaged.PassOver(e);
    }
  }
  return 0;
}

}  // namespace vlt
