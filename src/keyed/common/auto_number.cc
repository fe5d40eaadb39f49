/*
 * Finds the place of a key segment in a record's external key or data, widens the field with zero
 * bytes if it is too short, and reads or writes a number there. The constructor of AutoField does
 * the widening, so Number and Fill work on bytes that exist. Both use a raw pointer into the
 * caller's string, which must not be resized or destroyed while the AutoField is in use.
 */
#include "keyed/common/auto_number.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr size_t kLongestShortField = 127;

// Returns where the segment stands in the string, after its field has been made long enough.
char* MakeRoom(const KeySegment& segment, const KeyRules& rules, std::string& externalKey,
               std::string& data) {
  std::string& text = segment.field == KeySegment::kExternalKey ? externalKey : data;
  std::string_view field = SegmentField(segment, rules, {externalKey, data});
  if (!field.data()) Fail(Error::Refused);
  size_t begin = static_cast<size_t>(field.data() - text.data()), length = field.size();
  size_t needed = size_t{segment.offset} + segment.length;
  if (length < needed) {
    bool isTagged =
        segment.field != 0 && segment.field != KeySegment::kExternalKey && rules.separator < 0;
    // The byte before such a field holds its length. With offset 2, length 4 and a field of 3
    // bytes, it rises from 3 to 6, and 3 zero bytes are inserted.
    if (isTagged) {
      // Only a short string has a length that can simply be raised.
      char& tag = text[begin - 1];
      if (static_cast<uint8_t>(tag) != length || needed > kLongestShortField) Fail(Error::Refused);
      tag = static_cast<char>(needed);
    }
    text.insert(begin + length, needed - length, '\0');
  }
  // Taken from data() again, since the insertion may have moved the string's bytes.
  return text.data() + begin + segment.offset;
}

}  // namespace

AutoField::AutoField(const KeySegment& segment, const KeyRules& rules, std::string& externalKey,
                     std::string& data)
    : segment_(segment), bytes_(MakeRoom(segment, rules, externalKey, data)) {}

uint64_t AutoField::Number() const {
  uint64_t number = 0;
  if (segment_.options & kAutoBinary) {
    if (segment_.length != 1 && segment_.length != 2 && segment_.length != 4) Fail(Error::Length);
    for (int i = segment_.length; i > 0; --i)
      number = number << 8 | static_cast<uint8_t>(bytes_[i - 1]);
    return number;
  }
  for (int i = 0; i < segment_.length; ++i) {
    char c = bytes_[i] == ' ' || bytes_[i] == 0 ? '0' : bytes_[i];
    if (c < '0' || c > '9') Fail(Error::ValueKind);
    // Stays at 4294967295 once that is reached, so a long row of digits can't overflow.
    number = std::min<uint64_t>(number * 10 + static_cast<uint64_t>(c - '0'), UINT32_MAX);
  }
  return number;
}

bool AutoField::Fill(uint32_t number) {
  if (segment_.options & kAutoBinary) {
    // Four bytes hold every uint32_t, and a shift by 32 bits would be undefined. One byte takes
    // 255 but not 256.
    if (segment_.length < 4 && number >> (8 * segment_.length) != 0) return false;
    for (int i = 0; i < segment_.length; ++i) bytes_[i] = static_cast<char>(number >> (8 * i));
    return true;
  }
  std::string digits = std::to_string(number);
  if (digits.size() > segment_.length) return false;
  // In five places, 42 becomes 00042, or three blanks and 42.
  std::fill_n(bytes_, segment_.length, segment_.options & kAutoBlanks ? ' ' : '0');
  digits.copy(bytes_ + segment_.length - digits.size(), digits.size());
  return true;
}

}  // namespace vlt
