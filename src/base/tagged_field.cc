/*
 * Packs strings and numbers into a byte string and takes them out again from its front. The
 * writers choose a form by the size of the value, and the reader tells the form from the first
 * byte. Each read goes through Take, which checks the length and moves the view forward, so the
 * reads must follow the order of the bytes.
 */
#include "base/tagged_field.h"

#include <algorithm>
#include <array>

#include "base/bytes.h"

namespace vlt {
namespace {

enum Type : unsigned {
  kShortText = 127,
  kInteger = 128,
  kScaled = 144,
  kText16 = 242,
  kText32 = 244
};

constexpr std::array<unsigned, 5> kWidths = {1, 2, 4, 6, 8};  // of a mantissa

bool IsWidth(unsigned n) {
  return std::find(kWidths.begin(), kWidths.end(), n) != kWidths.end();
}

int WidthOf(int64_t mantissa) {
  for (unsigned width : kWidths) {
    unsigned unused = 64 - 8 * width;
    // Shifting left and back cuts the mantissa to the width and extends its sign, so only a number
    // that fits survives. 200 would come back from one byte as -56 and therefore takes two.
    if (static_cast<int64_t>(static_cast<uint64_t>(mantissa) << unused) >> unused == mantissa)
      return static_cast<int>(width);
  }
  return 8;
}

std::string_view Take(std::string_view& bytes, size_t count) {
  if (count > bytes.size()) Fail(kBadTaggedField);
  std::string_view taken = bytes.substr(0, count);
  bytes.remove_prefix(count);
  return taken;
}

}  // namespace

void AppendTaggedField(std::string& out, std::string_view text) {
  if (text.size() <= kShortText) {
    out += static_cast<char>(text.size());
  } else if (text.size() <= 32767) {
    out += static_cast<char>(kText16);
    AppendBig<uint16_t>(out, static_cast<uint16_t>(text.size()));
  } else {
    out += static_cast<char>(kText32);
    AppendBig<uint32_t>(out, static_cast<uint32_t>(text.size()));
  }
  out += text;
}

void AppendTaggedField(std::string& out, Number x) {
  int width = WidthOf(x.mantissa);
  out += static_cast<char>((x.scale == 0 ? kInteger : kScaled) + static_cast<unsigned>(width));
  if (x.scale != 0) out += static_cast<char>(x.scale);
  char mantissa[8];
  WriteBigField(mantissa, width, static_cast<uint64_t>(x.mantissa));
  out.append(mantissa, static_cast<size_t>(width));
}

TaggedField TakeTaggedField(std::string_view& bytes) {
  TaggedField field;
  if (bytes.empty()) return field;
  unsigned type = static_cast<unsigned char>(Take(bytes, 1)[0]);
  if (type <= kShortText) {
    // The text is a view of the caller's bytes, so those must outlive the field.
    field.text = Take(bytes, type);
  } else if (type == kText16) {
    field.text = Take(bytes, ReadBig<uint16_t>(Take(bytes, 2).data()));
  } else if (type == kText32) {
    field.text = Take(bytes, ReadBig<uint32_t>(Take(bytes, 4).data()));
  } else {
    // Type 144 itself falls to the integers, where its width of 16 is refused.
    bool scaled = type > kScaled;
    unsigned width = type - (scaled ? kScaled : kInteger);
    if (!IsWidth(width)) Fail(kBadTaggedField);
    field.isNumber = true;
    int scale = scaled ? static_cast<signed char>(Take(bytes, 1)[0]) : 0;
    field.number = {ReadSignedBigField(Take(bytes, width)), scale};
  }
  return field;
}

}  // namespace vlt
