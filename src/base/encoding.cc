/*
 * Converts text between Windows-1252 bytes and UTF-8. ToUnicode() and ToByte() map single
 * characters, NextUtf8() and AppendUtf8() read and write their UTF-8 form, and ForEachCharacter()
 * drives the conversion of whole strings. DecodeExactly() tries a lossless conversion;
 * DecodeText() starts with it and falls back to a decision line by line. The TextEncoding that
 * they return tells EncodeText() how to write the file back.
 */
#include "base/encoding.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "base/terminal_text.h"

namespace vlt {
namespace {

constexpr std::string_view kMark = "\xEF\xBB\xBF";

// Unicode characters for the bytes 0x80 to 0x9F.
constexpr char16_t kHighControls[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,  //
    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,  //
    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,  //
    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

size_t AsciiLength(std::string_view text) {
  auto end = std::find_if(text.begin(), text.end(), [](char c) { return (c & 0x80) != 0; });
  return static_cast<size_t>(end - text.begin());
}

// Appends ASCII in whole runs, since nearly all text is ASCII, and calls `other` at every other byte.
template <typename Other>
void ForEachCharacter(std::string_view text, std::string& ascii, Other other) {
  // `other` must remove at least one byte from the text, or this loop never ends. Callers let it
  // append to the same string as the ASCII runs, which keeps the characters in order.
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
  // Codes 0x80 to 0x9F must go through the table: U+0080 has no byte, since byte 0x80 is the euro
  // sign, while U+0081 is found at index 1 and gives 0x81.
  if (character < 0x80 || (character >= 0xA0 && character <= 0xFF))
    return static_cast<int>(character);
  auto found = std::find(std::begin(kHighControls), std::end(kHighControls), character);
  if (found == std::end(kHighControls)) return -1;
  return 0x80 + static_cast<int>(found - std::begin(kHighControls));
}

bool AppendByte(std::string& text, char32_t character) {
  // `letters` and `joined` run in parallel: u is at index 10 of the letters for U+0308, and index
  // 10 of `joined` is 0xFC, the ü.
  static constexpr struct {
    char32_t mark;
    std::string_view letters, joined;
  } kMarks[] = {
      {0x300, "AEIOUaeiou", "\xC0\xC8\xCC\xD2\xD9\xE0\xE8\xEC\xF2\xF9"},
      {0x301, "AEIOUYaeiouy", "\xC1\xC9\xCD\xD3\xDA\xDD\xE1\xE9\xED\xF3\xFA\xFD"},
      {0x302, "AEIOUaeiou", "\xC2\xCA\xCE\xD4\xDB\xE2\xEA\xEE\xF4\xFB"},
      {0x303, "ANOano", "\xC3\xD1\xD5\xE3\xF1\xF5"},
      {0x308, "AEIOUYaeiouy", "\xC4\xCB\xCF\xD6\xDC\x9F\xE4\xEB\xEF\xF6\xFC\xFF"},
      {0x30A, "Aa", "\xC5\xE5"},
      {0x30C, "SZsz", "\x8A\x8E\x9A\x9E"},
      {0x327, "Cc", "\xC7\xE7"},
  };
  if (const int byte = ToByte(character); byte >= 0) {
    text += static_cast<char>(byte);
    return true;
  }
  for (const auto& [mark, letters, joined] : kMarks) {
    const size_t place =
        mark != character || text.empty() ? letters.npos : letters.find(text.back());
    if (place == letters.npos) continue;
    text.back() = joined[place];
    return true;
  }
  return false;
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
  // The lead byte gives the length, with 0 for a continuation byte, which can't begin a character.
  // The mask then drops the length bits: 0xE2 has length 3, and 0xE2 & 0x0F leaves 2.
  size_t length = first < 0x80 ? 1 : first < 0xC0 ? 0 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
  uint32_t character = length == 1 ? first : first & (0x7F >> length);
  bool valid = length != 0 && first < 0xF8 && length <= text.size();
  for (size_t i = 1; valid && i < length; ++i) {
    valid = (byteAt(i) & 0xC0) == 0x80;
    character = character << 6 | (byteAt(i) & 0x3F);
  }
  // Refuses sequences that are longer than needed, surrogates, and numbers beyond the last character.
  constexpr uint32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};
  valid = valid && character >= kLeast[length] && character <= 0x10FFFF &&
          (character < 0xD800 || character > 0xDFFF);
  // After an error one byte goes, not the supposed length, because a valid character may begin at
  // the very next byte.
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
    const char first = rest.front();
    const int32_t character = NextUtf8(rest);
    if (character < 0)
      out += first;
    else if (!AppendByte(out, static_cast<char32_t>(character)))
      out += '?';
  });
  return out;
}

std::string Utf8Pieces::Take(std::string_view piece) {
  begun_ += piece;
  // Bytes from WholeUtf8() on wait in begun_ for the next piece; those before it are converted
  // now. After the last piece, TakeRest() must fetch what still waits.
  std::string rest = begun_.substr(WholeUtf8(begun_));
  begun_.resize(begun_.size() - rest.size());
  return FromUtf8(std::exchange(begun_, std::move(rest)));
}

bool FromUtf8Exactly(std::string_view text, std::string& out) {
  std::string result;
  bool exact = true;
  ForEachCharacter(text, result, [&](std::string_view& rest) {
    int32_t character = NextUtf8(rest);
    // Uses ToByte() rather than AppendByte(), because joining an accent with its letter would
    // change the file on saving. After a failure a meaningless byte is appended, but then `result`
    // is dropped.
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
  const size_t end = file.find('\n');
  text.encoding.crlf = end != file.npos && file.substr(0, end).ends_with('\r');
  text.encoding.utf8 = FromUtf8Exactly(file, text.bytes);
  if (!text.encoding.utf8) text.bytes = file;
  return text;
}

DecodedText DecodeText(std::string_view file) {
  DecodedText text = DecodeExactly(file);
  if (text.encoding.utf8) return text;
  const std::string whole = std::exchange(text.bytes, {});
  size_t utf8Lines = 0;
  int number = 1;
  for (std::string_view rest = whole; !rest.empty(); ++number) {
    // The line keeps its line feed. Without one, find() returns npos and the line is the whole
    // remainder: "cd" gives min(npos, 1) + 1 = 2.
    const std::string_view line = rest.substr(0, std::min(rest.find('\n'), rest.size() - 1) + 1);
    rest.remove_prefix(line.size());
    const std::string decoded = FromUtf8(line);
    const bool isUtf8 = IsUtf8(line);
    if (!isUtf8) text.otherLines.push_back(number);
    // A character of several bytes shrinks to one byte at most, so a shorter result shows that the
    // line has more than ASCII. Pure ASCII fits both encodings and must not count.
    if (isUtf8 && decoded.size() < line.size()) ++utf8Lines;
    if (isUtf8 && std::ranges::count(decoded, '?') > std::ranges::count(line, '?'))
      text.lossyLines.push_back(number);
    text.bytes += isUtf8 ? decoded : line;
  }
  // A tie goes to UTF-8. If every line is valid UTF-8, otherLines is empty and the test holds
  // whatever utf8Lines is.
  text.encoding.utf8 = utf8Lines >= text.otherLines.size();
  if (text.encoding.utf8) return text;
  // Returns the bytes from before the decoding, without the line lists, which describe a reading
  // as UTF-8.
  return {.bytes = whole, .encoding = text.encoding};
}

std::string EncodeText(std::string_view bytes, TextEncoding encoding) {
  std::string text = encoding.utf8 ? ToUtf8(bytes) : std::string(bytes);
  if (encoding.mark) text.insert(0, kMark);
  return text;
}

}  // namespace vlt
