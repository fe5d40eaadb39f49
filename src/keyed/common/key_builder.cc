/*
 * Turns the fields of a record into key bytes that the tree can compare with memcmp, and a
 * program's key into the same form and back. BuildKey asks SegmentField for the source of each
 * segment, cuts it by offset and length, and lets StoreSegment change the bytes if the options
 * need it. ConvertKey makes such changes in place, so StoreSegment, ConvertKey and RestoreKey have
 * to agree on each option. A key's content begins at index 1, after its length.
 */
#include "keyed/common/key_builder.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "base/text.h"

namespace vlt {
namespace {

constexpr char kSignBit = '\x80';

// Segments without any of these options are stored as they are.
constexpr uint16_t kBytewise = kUpper | kLower | kPlainLetters | kReversed | kNoneIfPad |
                               kDescending | kEmptyIfPad | kStopAtZero | kSigned;

// Returns the field of that number in a record whose fields are separated by a character.
std::string_view SeparatedField(std::string_view data, char separator, unsigned number) {
  // For field 3 of "a,b,c" two separators are passed and "c" is left. An empty field after the
  // last separator still points into the record, unlike a missing one.
  for (; number > 1; --number) {
    size_t end = data.find(separator);
    if (end == data.npos) return {};
    data.remove_prefix(end + 1);
  }
  return data.substr(0, data.find(separator));
}

// The same for fields that begin with their own kind and length (base/tagged_field.h). The scale of a number counts as
// part of the field. What is cut off is empty.
std::string_view TaggedFieldBytes(std::string_view data, const KeyRules& rules, unsigned number) {
  for (;; --number) {
    if (data.empty()) return {};
    unsigned kind = static_cast<unsigned char>(data[0]);
    data.remove_prefix(1);
    size_t length = kind;
    size_t lengthBytes = kind == 0xF1 ? 1 : kind == 0xF2 ? 2 : kind == 0xF4 ? 4 : 0;
    if (lengthBytes > 0) {
      length = ReadBigField(data.substr(0, lengthBytes));
      data.remove_prefix(std::min(lengthBytes, data.size()));
    } else if (kind >= 0x80) {
      // The low bits give the length, and kinds 0x90 to 0x9F have one more byte for the scale:
      // 0x94 has 5 bytes of content. With oldNumbers 0x88 counts 0 bytes instead of 8, and the
      // next field is looked for right behind it.
      length = kind & (rules.oldNumbers ? 7 : 15);
      if ((kind & 0xF0) == 0x90) ++length;
    }
    length = std::min(length, data.size());
    if (number <= 1) return data.substr(0, length);
    data.remove_prefix(length);
  }
}

char Fold(char c, uint16_t options) {
  if (options & kPlainLetters) c = MapByte(c, kWithoutAccents);
  if (options & kUpper) return MapByte(c, kUpperCase);
  if (options & kLower) return MapByte(c, kLowerCase);
  return c;
}

// Returns true if every byte is the pad character.
bool StoreSegment(const KeySegment& segment, std::string_view source, char* to) {
  char complement = segment.options & kDescending ? '\xFF' : '\0';
  bool onlyPad = true;
  for (size_t i = 0, from = 0; i < source.size(); ++i) {
    char c = Fold(source[from], segment.options);
    if (c != segment.pad) onlyPad = false;
    // From the first zero byte on, `from` stands still, and the rest of the segment repeats that
    // zero instead of what follows it.
    if (source[from] != 0 || !(segment.options & kStopAtZero)) ++from;
    to[segment.options & kReversed ? source.size() - 1 - i : i] = c ^ complement;
  }
  // With kReversed, the sign of a little-endian number is now in the first byte. In 2 bytes, -1
  // becomes 7F FF and 1 becomes 80 01, so -1 sorts first.
  if (segment.options & kSigned && !source.empty()) to[0] ^= kSignBit;
  return onlyPad;
}

}  // namespace

std::string PossibleSeparators(std::string_view data) {
  std::string found;
  std::array<bool, 256> isFound{};
  for (size_t i = data.size(); i-- > 0;)
    if (!std::exchange(isFound[static_cast<uint8_t>(data[i])], true)) found += data[i];
  const auto absent = std::ranges::find(isFound, false);
  if (absent != isFound.end()) found += static_cast<char>(absent - isFound.begin());
  return found;
}

std::string_view SegmentField(const KeySegment& segment, const KeyRules& rules,
                              const RecordView& record) {
  std::string_view field = record.data;
  if (segment.field == KeySegment::kExternalKey) {
    field = record.externalKey;
  } else if (segment.field != 0 && rules.separator >= 0) {
    field = SeparatedField(field, static_cast<char>(rules.separator), segment.field);
  } else if (segment.field != 0) {
    field = TaggedFieldBytes(field, rules, segment.field);
  }
  return field;
}

void BuildKey(const FileKey& definition, const KeyRules& rules, const RecordView& record,
              std::optional<uint32_t> suffix, KeyValue& key) {
  // The tree compares keys over their whole width, so nothing of an earlier key may be left behind
  // the content.
  std::memset(key.bytes, 0, std::min(definition.Width() + kKeySuffix, kLongestKey) + 1);
  char* to = key.bytes + 1;
  bool isEmpty = false;
  for (const KeySegment& segment : definition.segments) {
    std::string_view source = SegmentField(segment, rules, record);
    source.remove_prefix(std::min<size_t>(segment.offset, source.size()));
    source = source.substr(0, segment.length);
    if (!(segment.options & kBytewise)) {
      source.copy(to, source.size());
    } else if (StoreSegment(segment, source, to)) {
      // An empty source counts as only pad too, so a field that the record lacks can keep it out
      // of the key.
      if (segment.options & kEmptyIfPad) isEmpty = definition.segments.size() == 1;
      if (segment.options & kNoneIfPad) isEmpty = true;
      if (isEmpty) break;
    }
    to += source.size();
    size_t rest = segment.length - source.size();
    bool isLast = &segment == &definition.segments.back();
    auto addSuffix = [&] {
      if (!suffix) return;
      WriteBig<uint32_t>(to, *suffix);
      to += kKeySuffix;
    };
    // Of "AB" in a last segment of 10 bytes, an unpadded file has AB, the suffix and 8 pad bytes,
    // with length 6. A padded file has AB, 8 pad bytes and the suffix, with length 14.
    if (isLast && !rules.padded) addSuffix();
    std::memset(to, segment.options & kDescending ? 0xFF : 0, rest);
    if (!isLast || rules.padded) to += rest;
    if (isLast && rules.padded) addSuffix();
  }
  if (isEmpty) {
    std::memset(key.bytes, 0, definition.Width() + 1);
  } else {
    key.SetLength(static_cast<uint32_t>(to - key.bytes - 1));
  }
}

void ConvertKey(const FileKey& definition, KeyValue& key, uint32_t length, KeyUse use) {
  constexpr std::string_view kAfterPlace("\xFF \0", 3);
  char* to = key.bytes + 1;
  for (const KeySegment& segment : definition.segments) {
    uint32_t n = std::min<uint32_t>(segment.length, length);
    // This must come before the reversal, as the text ends at the first zero from its front.
    if (segment.options & kStopAtZero) {
      char* zero = std::find(to, to + n, '\0');
      std::fill(zero, to + n, '\0');
    }
    if (segment.options & kReversed) std::reverse(to, to + n);
    if (segment.options & kSigned && n > 0) to[0] ^= kSignBit;
    // In a place, 0xFF, blanks and zeros at the end are not folded: of A, B, 0xFF only the first
    // two are. If there is nothing else, npos + 1 makes this 0.
    const size_t letters =
        use == KeyUse::kMatch ? n : std::string_view(to, n).find_last_not_of(kAfterPlace) + 1;
    for (uint32_t i = 0; i < n; ++i) {
      if (i < letters) to[i] = Fold(to[i], segment.options);
      if (segment.options & kDescending) to[i] ^= '\xFF';
    }
    to += n;
    length -= n;
  }
}

// The reverse of ConvertKey, except for letters that lost their case or accents: they stay as they were stored.
static void RestoreKey(const FileKey& definition, char* key, uint32_t length) {
  for (const KeySegment& segment : definition.segments) {
    const uint32_t n = std::min<uint32_t>(segment.length, length);
    if (segment.options & kDescending)
      for (uint32_t i = 0; i < n; ++i) key[i] ^= '\xFF';
    // The sign is in the first byte only until the bytes are reversed back.
    if (segment.options & kSigned && n > 0) key[0] ^= kSignBit;
    if (segment.options & kReversed) std::reverse(key, key + n);
    key += n;
    length -= n;
  }
}

std::string KeyText(const FileKey& definition, const KeyRules& rules, const char* stored,
                    bool hasSuffix) {
  KeyValue key;
  std::memcpy(key.bytes, stored, definition.Width() + (hasSuffix ? kKeySuffix : 0) + 1);
  uint32_t length = key.Length();
  if (hasSuffix) length -= std::min(length, kKeySuffix);
  length = std::min(length, definition.Width());
  // In an unpadded file the suffix directly follows the content, and reversing the whole width
  // would mix the two.
  RestoreKey(definition, key.bytes + 1, hasSuffix ? length : definition.Width());
  std::string_view text(key.bytes + 1, length);
  return std::string(rules.padded ? TrimRight(text, '\0') : text);
}

bool IsKeyBeyond(const FileKey& definition, std::string_view key, std::string_view end) {
  const uint32_t width = definition.Width();
  auto stored = [&](std::string_view text, KeyUse use) {
    KeyValue value;
    std::memset(value.bytes, 0, width + 1);
    text.substr(0, width).copy(value.bytes + 1, width);
    ConvertKey(definition, value, width, use);
    return value;
  };
  // With segments of 5 and 10 bytes, an `end` of 3 bytes compares 5 bytes and one of 6 compares
  // 15. An empty one compares none, so no key is beyond it.
  const uint32_t reached = definition.SegmentsIn(static_cast<uint32_t>(end.size())).width;
  const KeyValue given = stored(key, KeyUse::kMatch);
  auto isBeyond = [&](KeyUse use) {
    return std::memcmp(given.bytes + 1, stored(end, use).bytes + 1, reached) > 0;
  };
  return isBeyond(KeyUse::kMatch) && isBeyond(KeyUse::kPlace);
}

std::string JoinKeyParts(const FileKey& definition, const std::vector<std::string_view>& parts) {
  std::string key;
  size_t count = std::min(parts.size(), definition.segments.size());
  for (size_t i = 0, filled = 0; i < count; ++i) {
    uint32_t length = definition.segments[i].length;
    filled += length;
    key += parts[i].substr(0, length);
    // With segments of 5 and 10 bytes, AB and X become AB, three zeros and X. A lone AB is padded
    // to 5 bytes as well.
    if (i + 1 < definition.segments.size()) key.resize(filled);
  }
  return key;
}

}  // namespace vlt
