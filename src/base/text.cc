/*
 * Maps, compares, formats, quotes, trims and splits strings one byte at a time. Letter case
 * follows the constant tables kUpperCase and kLowerCase, not a locale. Functions that return a
 * string_view return a piece of their argument, whose bytes must outlive it. Those that take a
 * view by reference also shorten it, so repeated calls walk through the text. ApplyStringMask
 * reads its mask this way, one element after another, and feeds each element with bytes of the
 * text.
 */
#include "base/text.h"

#include <algorithm>
#include <charconv>

#include "base/characters.h"

namespace vlt {
namespace {

bool IsAnyLetter(char c) {
  return MapByte(c, kUpperCase) != c || MapByte(c, kLowerCase) != c;
}

// An element of a mask: a byte, whether it stands for itself, and how often it is repeated.
struct MaskElement {
  char byte;
  bool literal;
  size_t count = 1;
};

constexpr size_t kMostRepeats = 1000000;

// Reads a repeat count "(n)" at the front of the mask. Anything else there stands for itself.
size_t TakeRepeats(std::string_view& mask) {
  if (mask.size() < 3 || mask[0] != '(' || !IsDigit(mask[1])) return 1;
  size_t count = 0;
  const char* end = mask.data() + mask.size();
  auto [next, status] = std::from_chars(mask.data() + 1, end, count);
  // Without a closing parenthesis this isn't a count, and nothing is removed: in the mask 0(12 the
  // parenthesis is a byte of its own.
  if (next == end || *next != ')') return 1;
  mask.remove_prefix(static_cast<size_t>(next + 1 - mask.data()));
  // from_chars passes all the digits even if the number overflows, so the parenthesis is still
  // found and the excess is reported here. A count of 0 is treated as 1.
  if (status != std::errc() || count > kMostRepeats) Fail(Error::Length);
  return std::max<size_t>(count, 1);
}

MaskElement TakeElement(std::string_view& mask) {
  MaskElement element{mask[0], false};
  // A backslash at the very end has nothing to protect and stands for itself. A count may follow
  // the protected byte: \0(3) gives 000.
  if (mask[0] == '\\' && mask.size() > 1) {
    element = {mask[1], true};
    mask.remove_prefix(1);
  }
  mask.remove_prefix(1);
  element.count = TakeRepeats(mask);
  return element;
}

bool TakesByte(char maskByte) {
  return std::string_view("0AaZzXx").find(maskByte) != std::string_view::npos;
}

bool Accepts(char maskByte, char c) {
  switch (maskByte) {
    case '0':
      return IsDigit(c);
    case 'A':
    case 'a':
      return IsAnyLetter(c) || c == ' ';
    case 'Z':
    case 'z':
      return IsAnyLetter(c) || IsDigit(c) || c == ' ';
    default:
      return true;
  }
}

}  // namespace

std::string MapBytes(std::string_view text, const ByteTable& table) {
  std::string result(text);
  for (char& c : result) c = MapByte(c, table);
  return result;
}

int CompareIgnoringCase(std::string_view a, std::string_view b) {
  if (a == b) return 0;
  size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    // Signed bytes would put accented letters before all others.
    int left = static_cast<unsigned char>(MapByte(a[i], kUpperCase));
    int right = static_cast<unsigned char>(MapByte(b[i], kUpperCase));
    if (left != right) return left - right;
  }
  return a.size() < b.size() ? -1 : a.size() > b.size();
}

std::string TranslateBytes(std::string_view text, std::string_view table) {
  std::string result(text);
  if (table.empty()) return result;
  for (char& c : result) {
    c &= table[0];
    // Entry 0 follows the AND byte, hence the 1. If the table is 0x0F and then the digits 0 to F,
    // the byte 0x3A becomes 0x0A, which selects table[11], an A.
    size_t entry = static_cast<unsigned char>(c) + size_t{1};
    if (entry < table.size()) c = table[entry];
  }
  return result;
}

std::optional<Error> ApplyStringMask(std::string_view text, std::string_view mask,
                                     std::string& result) {
  // The output is built apart, so the result stays as it was if the mask fails, and the text may
  // be a view of it.
  std::string output;
  while (!mask.empty()) {
    MaskElement element = TakeElement(mask);
    if (element.literal || !TakesByte(element.byte)) {
      output.append(element.count, element.byte);
      continue;
    }
    bool capital = element.byte >= 'A' && element.byte <= 'Z';
    for (; element.count > 0; --element.count) {
      // The blanks that complete a text are checked as well: 7 fails with the mask 00, since a
      // blank isn't a digit.
      char c = text.empty() ? ' ' : text[0];
      if (!text.empty()) text.remove_prefix(1);
      if (!Accepts(element.byte, c)) return Error::Mask;
      output += capital ? MapByte(c, kUpperCase) : c;
    }
  }
  if (!text.empty()) return Error::Length;
  result = std::move(output);
  return std::nullopt;
}

std::string QuoteBasicString(std::string_view text) {
  std::string result = "\"";
  for (char c : text) {
    if (c == '"') result += '"';
    result += c;
  }
  return result += '"';
}

std::string QuoteForShell(std::string_view word) {
  constexpr std::string_view kPlain =
      "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789/._-+=:,@%";
  // An empty word needs quotes, or the shell would see no argument at all.
  if (!word.empty() && word.find_first_not_of(kPlain) == word.npos) return std::string(word);
  std::string result = "'";
  // Nothing can be escaped inside single quotes, so a quote closes them, follows as \' and opens
  // them again: it's becomes 'it'\''s'.
  for (char c : word) c == '\'' ? result.append("'\\''") : result.append(1, c);
  return result + '\'';
}

std::string_view TrimRight(std::string_view text, char pad) {
  // If all bytes are the pad, find_last_not_of returns npos, and adding 1 wraps to 0, which gives
  // an empty view.
  return text.substr(0, text.find_last_not_of(pad) + 1);
}

std::string_view TrimLeft(std::string_view text, char pad) {
  return text.substr(std::min(text.find_first_not_of(pad), text.size()));
}

std::string PadRight(std::string_view text, size_t width) {
  std::string result(text.substr(0, width));
  result.resize(width, ' ');
  return result;
}

int ToInt(std::string_view text) {
  text = TrimLeft(text);
  // from_chars accepts a minus but no plus. If it fails, the number stays 0.
  if (text.starts_with('+')) text.remove_prefix(1);
  int number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

std::string ZeroPadded(int number, size_t digits) {
  std::string text = std::to_string(number);
  if (text.size() < digits) text.insert(0, digits - text.size(), '0');
  return text;
}

std::string FormatLineNumber(int line) {
  return ZeroPadded(line, 4);
}

std::optional<std::string_view> NextDelimitedToken(std::string_view& text, char delimiter) {
  text = TrimLeft(text);
  if (text.empty()) return std::nullopt;
  size_t end = text.find(delimiter);
  std::string_view token = text.substr(0, end);
  // Empty parts count, except at the end: a,,b gives a, an empty token and b, but a, gives only a.
  text.remove_prefix(std::min(text.size(), token.size() + 1));
  return end == text.npos ? token : TrimRight(token);
}

std::string_view TakePart(std::string_view& text, std::string_view ends) {
  const size_t at = std::min(text.find_first_of(ends), text.size());
  const std::string_view part = text.substr(0, at);
  text.remove_prefix(std::min(at + 1, text.size()));
  return part;
}

std::string BytesToHex(std::string_view bytes) {
  constexpr char kHexDigits[] = "0123456789ABCDEF";
  std::string digits;
  digits.reserve(bytes.size() * 2);
  for (char c : bytes) {
    // Without the cast, a byte above 0x7F could be negative, and so would be its index.
    auto byte = static_cast<unsigned char>(c);
    digits += kHexDigits[byte >> 4];
    digits += kHexDigits[byte & 15];
  }
  return digits;
}

std::string HexToBytes(std::string_view digits) {
  if (digits.size() % 2 != 0) Fail(Error::Length);
  std::string bytes;
  bytes.reserve(digits.size() / 2);
  for (size_t i = 0; i < digits.size(); i += 2) {
    int high = HexDigit(digits[i]), low = HexDigit(digits[i + 1]);
    if (high < 0 || low < 0) Fail(Error::HexDigits);
    bytes += static_cast<char>(high << 4 | low);
  }
  return bytes;
}

}  // namespace vlt
