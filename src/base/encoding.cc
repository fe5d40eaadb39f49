#include "base/encoding.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

namespace vlt {
namespace {

constexpr std::string_view kMark = "\xEF\xBB\xBF";

// What the bytes 0x80 to 0x9F stand for.
constexpr char16_t kHighControls[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,  //
    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,  //
    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,  //
    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

size_t AsciiLength(std::string_view text) {
  auto end = std::find_if(text.begin(), text.end(), [](char c) { return (c & 0x80) != 0; });
  return static_cast<size_t>(end - text.begin());
}

// Takes ASCII in one piece, as nearly all text is.
template <typename Other>
void ForEachCharacter(std::string_view text, std::string& ascii, Other other) {
  while (!text.empty()) {
    size_t length = AsciiLength(text);
    ascii.append(text.substr(0, length));
    text.remove_prefix(length);
    if (!text.empty()) other(text);
  }
}

}  // namespace

char32_t ToUnicode(char byte) {
  auto code = static_cast<unsigned char>(byte);
  return code >= 0x80 && code < 0xA0 ? kHighControls[code - 0x80] : code;
}

int ToByte(char32_t character) {
  if (character < 0x80 || (character >= 0xA0 && character <= 0xFF))
    return static_cast<int>(character);
  auto found = std::find(std::begin(kHighControls), std::end(kHighControls), character);
  if (found == std::end(kHighControls)) return -1;
  return 0x80 + static_cast<int>(found - std::begin(kHighControls));
}

void AppendUtf8(std::string& out, char32_t character) {
  auto add = [&out](char32_t byte) { out += static_cast<char>(byte); };
  if (character < 0x80) {
    add(character);
    return;
  }
  if (character < 0x800) {
    add(0xC0 | character >> 6);
  } else {
    if (character < 0x10000) {
      add(0xE0 | character >> 12);
    } else {
      add(0xF0 | character >> 18);
      add(0x80 | (character >> 12 & 0x3F));
    }
    add(0x80 | (character >> 6 & 0x3F));
  }
  add(0x80 | (character & 0x3F));
}

std::string ToUtf8(std::string_view bytes) {
  std::string out;
  out.reserve(bytes.size());
  ForEachCharacter(bytes, out, [&out](std::string_view& rest) {
    AppendUtf8(out, ToUnicode(rest.front()));
    rest.remove_prefix(1);
  });
  return out;
}

int32_t NextUtf8(std::string_view& text) {
  auto byteAt = [&text](size_t i) { return static_cast<unsigned char>(text[i]); };
  unsigned first = byteAt(0);
  size_t length = first < 0x80 ? 1 : first < 0xC0 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
  uint32_t character = length == 1 ? first : first & (0x7F >> length);
  bool valid = length != 0 && first < 0xF8 && length <= text.size();
  for (size_t i = 1; valid && i < length; ++i) {
    valid = (byteAt(i) & 0xC0) == 0x80;
    character = character << 6 | (byteAt(i) & 0x3F);
  }
  // Longer than needed, one half of a pair, or beyond the last character.
  constexpr uint32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};
  valid = valid && character >= kLeast[length] && character <= 0x10FFFF &&
          (character < 0xD800 || character > 0xDFFF);
  text.remove_prefix(valid ? length : 1);
  return valid ? static_cast<int32_t>(character) : -1;
}

bool IsUtf8(std::string_view text) {
  while (!text.empty()) {
    if (NextUtf8(text) < 0) return false;
  }
  return true;
}

std::string FromUtf8(std::string_view text) {
  std::string out;
  ForEachCharacter(text, out, [&out](std::string_view& rest) {
    char first = rest.front();
    int32_t character = NextUtf8(rest);
    int byte = character < 0 ? first : ToByte(static_cast<char32_t>(character));
    out += character >= 0 && byte < 0 ? '?' : static_cast<char>(byte);
  });
  return out;
}

bool FromUtf8Exactly(std::string_view text, std::string& out) {
  std::string result;
  bool exact = true;
  ForEachCharacter(text, result, [&](std::string_view& rest) {
    int32_t character = NextUtf8(rest);
    int byte = character < 0 ? -1 : ToByte(static_cast<char32_t>(character));
    exact &= byte >= 0;
    result += static_cast<char>(byte);
  });
  if (exact) out = std::move(result);
  return exact;
}

DecodedText DecodeExactly(std::string_view file) {
  DecodedText text;
  text.encoding.mark = file.starts_with(kMark);
  if (text.encoding.mark) file.remove_prefix(kMark.size());
  text.encoding.utf8 = FromUtf8Exactly(file, text.bytes);
  if (!text.encoding.utf8) text.bytes = file;
  return text;
}

DecodedText DecodeText(std::string_view file) {
  DecodedText text = DecodeExactly(file);
  if (text.encoding.utf8 || !IsUtf8(text.bytes)) return text;
  std::string unused;
  int number = 1;
  for (std::string_view rest = text.bytes; !rest.empty(); ++number) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    if (!FromUtf8Exactly(line, unused)) text.lossyLines.push_back(number);
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
  }
  text.bytes = FromUtf8(text.bytes);
  text.encoding.utf8 = true;
  return text;
}

std::string EncodeText(std::string_view bytes, TextEncoding encoding) {
  std::string text = encoding.utf8 ? ToUtf8(bytes) : std::string(bytes);
  if (encoding.mark) text.insert(0, kMark);
  return text;
}

}  // namespace vlt
