/*
 * Reads and changes a chain of numbered items and finds the names of keys among them by the tag at
 * their start. Each change goes to the chain first, then the store is told where the chain begins.
 * Setting a name takes this same path, while looking one up only searches and reads.
 */
#include "keyed/common/named_items.h"

#include <cstdio>

namespace vlt {
namespace {

constexpr std::string_view kHeading = "\10<header>";
constexpr size_t kLongestName = 127;

std::string NameTag(size_t key) {
  char tag[12];
  std::snprintf(tag, sizeof tag, "\6KEY%03u", static_cast<unsigned>(key));
  return tag;
}

}  // namespace

bool NamedItems::Write(int n, std::string_view content) {
  // The first item in an empty chain brings the heading along as item 0.
  if (n > 0 && first_ == 0) chain_.Write(0, kHeading);
  bool isDone = chain_.Write(n, content);
  store_.SetFirstItem(BlockKind::kItems, first_);
  return isDone;
}

bool NamedItems::Remove(int n) {
  bool isDone = chain_.Remove(n);
  store_.SetFirstItem(BlockKind::kItems, first_);
  return isDone;
}

int NamedItems::Find(std::string_view beginning) const {
  // Starting at 1 leaves out the heading.
  for (int n = 1;; ++n) {
    std::optional<std::string_view> item = chain_.Read(n);
    if (!item || item->starts_with(beginning)) return n;
  }
}

std::optional<std::pair<size_t, std::string>> NamedItems::NamedKey(std::string_view item) {
  // The tag of key 0 serves as the pattern: digits at 4 to 6, then the length at 7 and the name
  // from 8 on.
  const std::string first = NameTag(0);
  const size_t digits = first.find('0');
  if (item.size() <= first.size() || !item.starts_with(first.substr(0, digits)))
    return std::nullopt;
  size_t key = 0;
  for (char digit : item.substr(digits, first.size() - digits)) {
    if (digit < '0' || digit > '9') return std::nullopt;
    key = key * 10 + static_cast<size_t>(digit - '0');
  }
  const size_t length = static_cast<unsigned char>(item[first.size()]);
  // substr stops at the end of the item if the length claims more.
  return std::pair(key, std::string(item.substr(first.size() + 1, length)));
}

std::string NamedItems::KeyName(size_t key) const {
  std::optional<std::string_view> item = chain_.Read(Find(NameTag(key)));
  if (!item) return {};
  auto named = NamedKey(*item);
  return named ? named->second : std::string();
}

void NamedItems::SetKeyName(size_t key, std::string_view name) {
  std::string tag = NameTag(key);
  int n = Find(tag);
  if (name.empty()) {
    if (chain_.Read(n)) Remove(n);
    return;
  }
  name = name.substr(0, kLongestName);
  // n is the item found or the number after the last, so the name is replaced or appended.
  Write(n, tag + static_cast<char>(name.size()) + std::string(name));
}

}  // namespace vlt
