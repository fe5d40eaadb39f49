/*
 * Stores records in slots of data blocks and splits long ones into a chain of pieces. Build turns
 * a record into its bytes and Parse turns bytes back into views; Put, Rewrite and RemoveOne handle
 * single slots, and the public methods combine them into whole chains. An address names a block
 * and a slot, and 0 ends a chain. Writers call Change before they touch a block, so that the store
 * can undo the statement, and RoomChanged after its free space has changed. Views returned by Read
 * may point into a cached block or into buffers that the next call overwrites.
 */
#include "keyed/common/block_records.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr unsigned kPiece = 0x80;
// Leaves 15 bits for the length, so a piece that continues has at most 32767 bytes of data.
constexpr unsigned kContinues = 0x8000;
constexpr size_t kAddress = 4;
constexpr size_t kCacheLine = 64;
constexpr size_t kNumber = 4;

// A record with more pieces than this has a cycle.
constexpr int kMostPieces = 1 << 20;

}  // namespace

uint32_t BlockRecords::LargestSize(const RecordShape& shape) {
  // The 3 bytes are the two length fields. An external key length of 10 and a record size of 100,
  // numbered and long but not packed, give 10 + 3 + 100 + 4 + 4 = 121.
  return shape.externalKeyLength + 3 + shape.recordSize + (shape.isNumbered ? kNumber : 0) +
         (shape.isLong ? kAddress : 0) + (shape.packing != Packing::kNone ? kPackingOverhead : 0);
}

// The input may reach beyond the record: its end follows from its own length fields, and `all`
// covers just the bytes that were taken. Nothing is copied, so the image is valid only as long as
// the block's bytes stay unchanged.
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
  // In a long file, 0x8064 means 100 bytes of data and an address after them. In other files the
  // top bit belongs to the length.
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
  // An empty slot gives an image whose `all` has a null pointer; callers test for that.
  if (!from.data()) return {};
  return Parse(from);
}

BlockRecords::Image BlockRecords::PieceAt(uint32_t address) const {
  Image piece = At(address);
  if (!piece.isPiece) Fail(kSlotOutside);
  return piece;
}

BlockRecords::SlotUse BlockRecords::UseOf(uint32_t address) const {
  Image image = At(address);
  return {static_cast<uint32_t>(image.all.size()), image.isPiece, image.rest};
}

// The result is a view of image_, which the next Build overwrites. A nonzero rest is allowed only
// in files whose shape is long, because Parse looks for the address only there.
std::string_view BlockRecords::Build(const RecordView& record, uint32_t number, uint32_t rest,
                                     bool isPiece) {
  std::string_view data = Pack(shape_.packing, record.data, packed_);
  image_.assign(1, static_cast<char>(record.externalKey.size() | (isPiece ? kPiece : 0)));
  image_ += record.externalKey;
  // Pads the key with zero bytes, so the data length stands at the same offset in every record.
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

// Writes all pieces but the first, beginning with the last one, so that each knows where the next one is.
uint32_t BlockRecords::PutPieces(const RecordView& record, uint32_t number) {
  uint32_t rest = 0;
  for (size_t end = record.data.size(); end > shape_.recordSize;) {
    // With a record size of 100, 250 bytes give the pieces 200-249 and 100-199, and the first 100
    // bytes are left to the caller. For 200 bytes the last piece is 100-199, never an empty one.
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

// Tries three places in turn: the old slot, a piece with the head left in the old slot, and a new
// slot. The caller must use the returned address, which differs from the old one in the last case.
// The record must not point into the blocks of the old one, since old pieces are removed before it
// is copied.
uint32_t BlockRecords::Replace(uint32_t address, const RecordView& record) {
  const Image old = At(address);
  if (!old.all.data()) Fail(kSlotOutside);
  const uint32_t number = old.number;
  uint32_t piece = store_.KeepsPlaces() ? old.rest : 0;  // the piece that may take the data again
  // If the first piece is kept for reuse, only those after it go.
  RemovePieces(piece ? PieceAt(piece).rest : old.rest);

  const uint32_t rest = PutPieces(record, number);
  const RecordView first = {record.externalKey, record.data.substr(0, shape_.recordSize)};
  const std::string_view image = Build(first, number, rest, false);
  if (Rewrite(address, image)) {
    if (piece) RemoveOne(piece);
    return address;
  }
  if (store_.KeepsPlaces()) {
    // `image` is a view of image_, so it shows the changed bit as well, and nothing has to be
    // packed again.
    image_[0] |= static_cast<char>(kPiece);  // the same image, as a piece
    if (!piece || !Rewrite(piece, image)) {
      if (piece) RemoveOne(piece);
      piece = Put(image);
    }
    // Overwrites image_, so the piece must have been stored before.
    const std::string_view head = Build({record.externalKey, {}}, number, piece, false);
    // A head that already leads to this piece needs no writing.
    if (At(address).all == head || Rewrite(address, head)) return address;
    RemoveOne(piece);  // a very short record in a full block: not even the address fits
  }
  RemoveOne(address);
  // Built again because image_ may hold the head by now. The pieces from `rest` on are still in
  // place and are linked again.
  return Put(Build(first, number, rest, false));
}

// Returns false if the slot's block has no room for the image.
bool BlockRecords::Rewrite(uint32_t address, std::string_view image) {
  const uint32_t oldSize = static_cast<uint32_t>(At(address).all.size());
  const uint32_t size = static_cast<uint32_t>(image.size());
  Block& block = store_.Get(store_.BlockOf(address), BlockKind::kData);
  SlotPage page(block);
  // A record of 40 bytes in a block with 10 free may grow to 50. On failure nothing has changed,
  // and Replace can try elsewhere.
  if (size > oldSize + page.FreeBytes()) return false;
  store_.Change(block);
  std::copy(image.begin(), image.end(), page.Resize(BlockStore::SlotOf(address), oldSize, size));
  if (size != oldSize) store_.RoomChanged(block);
  return true;
}

void BlockRecords::RemoveOne(uint32_t address) {
  const uint32_t size = static_cast<uint32_t>(At(address).all.size());
  Block& block = store_.Get(store_.BlockOf(address), BlockKind::kData);
  store_.Change(block);
  SlotPage page(block);
  // The page is told the size, which comes from parsing the record, so this must happen while its
  // bytes are still intact.
  page.Remove(BlockStore::SlotOf(address), size);
  if (page.IsEmpty()) {
    store_.Free(block);
  } else {
    store_.RoomChanged(block);
  }
}

void BlockRecords::RemovePieces(uint32_t address) {
  for (int passed = 0; address != 0; ++passed) {
    if (passed > kMostPieces) Fail(kSlotOutside);
    // Read before the piece is removed, as its bytes hold the link.
    uint32_t next = PieceAt(address).rest;
    RemoveOne(address);
    address = next;
  }
}

void BlockRecords::Remove(uint32_t address) {
  Image image = At(address);
  if (!image.all.data()) Fail(kSlotOutside);
  uint32_t rest = image.rest;
  RemoveOne(address);
  RemovePieces(rest);
}

bool BlockRecords::Read(uint32_t address, StoredRecord& record) {
  Image image = At(address);
  // An empty slot, or a piece where records are wanted, is no error here: a key or a scan may
  // simply pass it.
  if (!image.all.data() || image.isPiece != readsPieces) return false;
  // Without stored numbers, the address serves as the record's number.
  record.number = shape_.isNumbered ? image.number : address;
  record.view.externalKey = image.externalKey;
  record.view.data = Unpack(shape_.packing, image.data, shape_.recordSize, unpacked_);
  if (record.view.data.size() > shape_.recordSize) Fail(kRecordTooLong);
  if (!image.rest) return true;

  joined_.clear();  // data of all pieces but the last, which usually has all of it
  for (int passed = 0; image.rest != 0; ++passed) {
    // Must be copied before the next Unpack, which may overwrite unpacked_.
    joined_ += record.view.data;
    image = At(image.rest);
    if (!image.isPiece || passed > kMostPieces) Fail(kRecordTooLong);
    record.view.data = Unpack(shape_.packing, image.data, shape_.recordSize, unpacked_);
  }
  // A head without data and its single piece leave joined_ empty, so the piece is returned without
  // a copy. Pieces of 100, 100 and 50 bytes have 200 in joined_ here and become 250.
  if (!joined_.empty()) record.view.data = joined_ += record.view.data;
  return true;
}

// Each step prefetches what the next one reads: the cache's bucket, the slot's entry, then the
// first two cache lines of the record. A block that isn't in memory is left alone, not loaded.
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

// Address 0 starts at slot 1 of the first data block, as slots count from 1. The inner handler
// passes over one bad slot, the outer one a block that can't be fetched. Only the record itself is
// parsed here; a broken chain shows up in Read.
uint32_t BlockRecords::Next(uint32_t address, Damaged& damaged) {
  uint32_t number = address ? store_.BlockOf(address) : store_.NextDataBlock(0);
  uint32_t slot = BlockStore::SlotOf(address) + 1;
  for (; number != 0; number = store_.NextDataBlock(number), slot = 1) {
    try {
      Block& block = store_.Get(number, BlockKind::kData);
      for (SlotPage page(block); slot <= page.Slots(); ++slot) {
        try {
          std::string_view from = page.From(slot);
          if (from.data() && Parse(from).isPiece == readsPieces)
            return store_.AddressOf(number, slot);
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
