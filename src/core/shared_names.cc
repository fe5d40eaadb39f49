/*
 * Parses a binary file of name tables once, in the constructor, into two maps: from table and
 * entry number to a name, and from a name to its mask and attribute. Lookups use only these maps.
 * The file is read through a bounds-checked reader, so a truncated one ends in Error::NotAllowed.
 */
#include "core/shared_names.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/error.h"

namespace vlt {
namespace {

// Holds only a view, so the bytes must outlive it.
class Reader {
 public:
  explicit Reader(std::string_view file) : rest_(file) {}
  uint16_t Short() { return ReadBig<uint16_t>(Bytes(2).data()); }
  std::string_view Bytes(size_t count) {
    if (count > rest_.size()) Fail(Error::NotAllowed);
    std::string_view bytes = rest_.substr(0, count);
    rest_.remove_prefix(count);
    return bytes;
  }

 private:
  std::string_view rest_;
};

}  // namespace

SharedNames::SharedNames(std::string_view file) {
  constexpr size_t kEntrySize = 6, kIndexEntrySize = 4;
  constexpr uint16_t kUnused = 65535;  // used instead of a name's offset
  Reader reader(file);
  const int tables = reader.Short();
  for (int table = 0; table < tables; ++table) {
    const size_t count = reader.Short();
    Reader entries(reader.Bytes(kEntrySize * count));
    const std::string_view names = reader.Bytes(reader.Short());
    for (size_t i = 0; i < count; ++i) {
      const uint16_t place = entries.Short();
      // Read even for an unused entry, so that the next one starts at its own offset.
      const uint16_t mask = entries.Short(), attribute = entries.Short();
      if (place == kUnused) continue;
      // An offset past the names leaves an empty reader, so that reading the length fails with
      // NotAllowed instead of substr throwing.
      Reader name(names.substr(std::min<size_t>(place, names.size())));
      const uint8_t length = static_cast<uint8_t>(name.Bytes(1)[0]);
      const std::string text(name.Bytes(length));
      // Entries count from 1, and unused ones keep their number.
      names_[{static_cast<uint8_t>(table), static_cast<uint32_t>(i + 1)}] = text;
      // Of names that differ only in case, the first sets the mask.
      entries_.try_emplace(text, Entry{mask, attribute});
    }
  }
  // The index isn't used here, but it must be complete.
  reader.Bytes(kIndexEntrySize * reader.Short());
}

const SharedNames::Entry* SharedNames::Find(std::string_view name) const {
  auto at = entries_.find(name);
  return at == entries_.end() ? nullptr : &at->second;
}

std::string SharedNames::Name(uint8_t table, uint32_t entry) const {
  auto at = names_.find({table, entry});
  if (at != names_.end()) return at->second;
  // Table 2, entry 5 gives _DE.2.5.
  return "_DE." + std::to_string(table) + "." + std::to_string(entry);
}

}  // namespace vlt
