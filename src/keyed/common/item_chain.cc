/*
 * Keeps a doubly linked list of variable-sized items in the slots of a block store. Items refer to
 * each other by address, with 0 for none, and positions count from first_, forwards or, if
 * negative, backwards. Read, Write and Remove find their place with Walk; the latter two then mend
 * the neighbours' links and first_ where an address changes.
 */
#include "keyed/common/item_chain.h"

#include <cstdlib>
#include <cstring>
#include <string>

#include "keyed/common/slot_page.h"

namespace vlt {
namespace {

constexpr uint32_t kNext = 0;
constexpr uint32_t kPrevious = 4;
constexpr uint32_t kLength = 8;
constexpr uint32_t kHead = 10;

// A chain with more items than this has a cycle.
constexpr int kMostItems = 100000;

uint32_t Link(std::string_view item, uint32_t offset) {
  return ReadBig<uint32_t>(item.data() + offset);
}

}  // namespace

// The stored length includes the 10 bytes of the head. It is checked against the slot's bytes, so
// callers can read the links without further tests.
std::string_view LinkedItemList::At(uint32_t address) const {
  Block& block = store_.Get(store_.BlockOf(address), kind_);
  std::string_view item = SlotPage(block).From(BlockStore::SlotOf(address));
  if (item.size() < kHead) Fail(kSlotOutside);
  uint32_t length = ReadBig<uint16_t>(item.data() + kLength);
  if (length < kHead || length > item.size()) Fail(kSlotOutside);
  return item.substr(0, length);
}

// Past the end, address is 0, neighbour is the last item seen and left counts the steps not taken.
// With three items, 3 ends with left 0, where Write can append; 4 ends with left 1.
LinkedItemList::Place LinkedItemList::Walk(int n) const {
  Place place{first_, 0, std::abs(n)};
  uint32_t link = n < 0 ? kPrevious : kNext;
  for (int passed = 0; place.address != 0 && place.left > 0; --place.left) {
    if (++passed > kMostItems) Fail(kWrongBlockKind);
    place.neighbour = place.address;
    place.address = Link(At(place.address), link);
  }
  return place;
}

std::optional<std::string_view> LinkedItemList::Read(int n) const {
  uint32_t address = Walk(n).address;
  if (address == 0) return std::nullopt;
  return At(address).substr(kHead);
}

void LinkedItemList::SetLink(uint32_t from, uint32_t offset, uint32_t to) {
  if (from == 0) return;
  // The block is reported as changed first, and the item is looked up again afterwards for the
  // write.
  store_.Change(store_.Get(store_.BlockOf(from), kind_));
  WriteBig<uint32_t>(const_cast<char*>(At(from).data()) + offset, to);
}

void LinkedItemList::Erase(uint32_t address) {
  uint32_t size = static_cast<uint32_t>(At(address).size());
  Block& block = store_.Get(store_.BlockOf(address), kind_);
  store_.Change(block);
  SlotPage page(block);
  page.Remove(BlockStore::SlotOf(address), size);
  if (page.IsEmpty()) store_.Free(block);
}

// Prefers the block of near, to keep neighbours together; without one, or without room there, it
// takes a new block. An item too large even for an empty page is refused.
uint32_t LinkedItemList::Put(std::string_view item, uint32_t near) {
  uint32_t size = static_cast<uint32_t>(item.size());
  Block* block = near ? &store_.Get(store_.BlockOf(near), kind_) : nullptr;
  if (!block || !SlotPage(*block).HasRoomFor(size)) {
    block = &store_.Allocate(kind_);
    SlotPage::Format(*block);
  }
  store_.Change(*block);
  SlotPage page(*block);
  if (!page.HasRoomFor(size)) Fail(Error::Refused);
  uint32_t slot;
  std::memcpy(page.Insert(size, slot), item.data(), size);
  return store_.AddressOf(block->Number(), slot);
}

bool LinkedItemList::Write(int n, std::string_view content) {
  Place place = Walk(n);
  // A gap can't be filled, so only the places directly after the last item and before the first
  // are open. An empty list accepts just 0, as -1 leaves a step over.
  if (place.left > 0 || (place.address == 0 && n < -1)) return false;
  std::string item(kHead, '\0');
  WriteBig<uint16_t>(item.data() + kLength, static_cast<uint16_t>(kHead + content.size()));
  item += content;

  uint32_t next = 0, previous = 0;
  if (place.address != 0) {
    std::string_view old = At(place.address);
    next = Link(old, kNext);
    previous = Link(old, kPrevious);
  } else if (n < 0) {
    next = first_;
  } else {
    previous = place.neighbour;
  }
  WriteBig<uint32_t>(item.data() + kNext, next);
  WriteBig<uint32_t>(item.data() + kPrevious, previous);

  // With the same size the address stays, so no neighbour has to change.
  if (place.address != 0 && At(place.address).size() == item.size()) {
    store_.Change(store_.Get(store_.BlockOf(place.address), kind_));
    std::memcpy(const_cast<char*>(At(place.address).data()), item.data(), item.size());
    return true;
  }
  // The new item is stored before the old one is erased: if Put throws, the list is still linked
  // as before.
  uint32_t address = Put(item, place.address ? place.address : place.neighbour);
  if (place.address != 0) Erase(place.address);
  SetLink(next, kPrevious, address);
  SetLink(previous, kNext, address);
  if (previous == 0) first_ = address;
  return true;
}

bool LinkedItemList::Remove(int n) {
  uint32_t address = Walk(n).address;
  if (address == 0) return false;
  std::string_view item = At(address);
  uint32_t next = Link(item, kNext), previous = Link(item, kPrevious);
  // The first item can't be removed while others follow it.
  if (address == first_ && next != 0) return false;
  // The links were copied out above, since item points into the page that loses its slot here.
  Erase(address);
  SetLink(next, kPrevious, previous);
  SetLink(previous, kNext, next);
  if (address == first_) first_ = next;
  return true;
}

}  // namespace vlt
