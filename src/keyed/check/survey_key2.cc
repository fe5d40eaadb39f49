/*
 * Notes the blocks in use from the map groups, which it reads as raw bytes from the file. The
 * header gives the number of groups and a byte of flags for each; the flags tell which copy of a
 * map counts. Each entry of that map is then checked for its place and noted under its logical
 * number.
 */
#include <set>

#include "keyed/check/survey.h"
#include "keyed/common/disk_store.h"
#include "keyed/common/item_chain.h"
#include "keyed/key2/header.h"

namespace vlt {
namespace {

constexpr uint32_t kMapCopies = 2;

std::string Name(uint32_t number) {
  return "block " + std::to_string(number);
}

BlockKind KindOf(uint8_t type) {
  return type >= 0x80 && type <= 0x8F ? BlockKind::kData : static_cast<BlockKind>(type);
}

}  // namespace

void SurveyKey2(KeyedStore& keyed, Survey& survey) {
  auto& store = dynamic_cast<DiskStore&>(keyed);
  auto read = [&store](uint64_t offset, size_t length) {
    std::string bytes(length, '\0');
    // Comes back shorter at the end of the file, which the callers test before they use the bytes.
    bytes.resize(store.ReadBytes(offset, bytes.data(), length));
    return bytes;
  };
  Key2Header header = Key2Header::Unpack(read(0, Key2Header::kFixedSize));
  uint32_t size = header.blockSize, perMap = (size - kBlockHead) / 4;
  Key2Area area(header.keys);
  std::string first = read(area.Offset(), size - area.Offset());
  uint32_t fixed = static_cast<uint32_t>(area.Bytes().size());
  if (first.size() < fixed) return survey.Fault("the header is cut off");
  uint32_t groups = ReadBig<uint16_t>(&first[fixed - 8]);
  // Each group has one byte behind the fixed part, so this must hold before Group is asked for it.
  if (fixed + groups > first.size()) return survey.Fault("more map groups than there is room for");
  area.Bytes() = first.substr(0, fixed + groups);

  std::set<uint32_t> places;
  for (uint32_t group = 0; group < groups; ++group) {
    // With 250 entries per map, group 2 begins at block 501, and its map is in block 501 or 502.
    uint32_t number = group * perMap + 1;
    uint32_t copy = number + (area.Group(group) & kSecondCopy ? 1 : 0);
    std::string map = read(uint64_t{copy} * size, size);
    if (map.size() < size || map[0] != static_cast<char>(BlockKind::kMap) ||
        ReadBig<uint32_t>(&map[1]) != copy) {
      survey.Fault("map " + std::to_string(group) + " is damaged");
      // The blocks of this group stay unnoted, so references to them are reported as well.
      continue;
    }
    bool hasFree = false;
    for (uint32_t i = 0; i < perMap; ++i) {
      uint32_t entry = ReadBig<uint32_t>(&map[kBlockHead + 4 * i]);
      // The high byte is the type, the rest the place: 0x81000190 is a data block in place 400.
      // Place 0 means that the block lies at its own number.
      uint32_t logical = number + i, place = entry & 0xFFFFFF;
      uint8_t type = static_cast<uint8_t>(entry >> 24);
      if (place == 0) place = logical;
      hasFree |= type == 0;
      // Free entries take part too, as their places must be distinct as well.
      if (!places.insert(place).second)
        survey.Fault(Name(logical) + " is in the place of another block");
      if (i < kMapCopies) {
        if (type != static_cast<uint8_t>(BlockKind::kMap) || place != logical)
          survey.Fault("map " + std::to_string(group) + " has a wrong entry for itself");
        continue;
      }
      if (type == 0) continue;
      // Reading the last byte is enough to show that the whole block is within the file.
      if (read(uint64_t{place} * size + size - 1, 1).empty())
        survey.Fault(Name(logical) + " lies beyond the end of the file");
      if (logical > area.HighestBlock()) survey.Fault(Name(logical) + " is above the highest one");
      survey.InUse(logical, KindOf(type));
    }
    // Only a missing flag is a fault; a flag without a free block isn't reported.
    if (hasFree && !(area.Group(group) & kHasFree))
      survey.Fault("map group " + std::to_string(group) + " hides its free blocks");
  }
}

}  // namespace vlt
