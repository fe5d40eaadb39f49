/*
 * Converts between a file's encoding and the one-byte characters of the programs. Find chooses
 * UTF-8, UTF-16 or a table with one character per byte, and the other methods act on that choice.
 * Strings to be written go through AppendCharacter one by one, except for runs of plain ASCII,
 * which are copied whole; AppendText also replaces what a parser would misread with references.
 */
#include "vltxml/encoding.h"

#include <algorithm>
#include <cstring>

#include "base/encoding.h"
#include "base/text.h"
#include "base/typed_letters.h"
#include "platform/character_set.h"

namespace vlt::xml {

bool IsPlainAscii(std::string_view text) {
  constexpr uint64_t kEach = 0x0101010101010101;
  uint64_t others = 0;  // the highest bit of each byte that is beyond ASCII or below a blank
  const auto look = [&](uint64_t bytes) {
    // A byte from 128 has its highest bit set already; one below a blank gets it by the
    // subtraction: 0x1F - 0x20 gives 0xFF, while 0x41 - 0x20 gives 0x21. A borrow into the next
    // byte arises only from a byte that fails anyway.
    others |= (bytes | (bytes - kEach * ' ')) & kEach * 128;
  };
  const auto wordAt = [&](size_t at) {
    uint64_t bytes;
    std::memcpy(&bytes, text.data() + at, sizeof bytes);
    return bytes;
  };
  if (text.size() < sizeof(uint64_t)) {
    // Short text is padded with blanks, which pass the test.
    uint64_t bytes = kEach * ' ';
    std::memcpy(&bytes, text.data(), text.size());
    look(bytes);
    return others == 0;
  }
  // The last word may overlap the one before: 13 bytes are read at 0 and at 5, so nothing beyond
  // the end is touched.
  const size_t last = text.size() - sizeof(uint64_t);
  for (size_t at = 0; at < last; at += sizeof(uint64_t)) look(wordAt(at));
  look(wordAt(last));
  return others == 0;
}

std::optional<Encoding> Encoding::Find(std::string_view file, std::string_view declared) {
  using namespace std::string_view_literals;
  Encoding e;
  // Recognizes a byte order mark, or the first "<" as two bytes. Both outrank the declaration. The
  // literals need sv, or they would end at the zero.
  const bool isBig = file.starts_with("\xFE\xFF"sv) || file.starts_with("\0<"sv);
  if (isBig || file.starts_with("\xFF\xFE"sv) || file.starts_with("<\0"sv)) {
    e.kind_ = Kind::kUtf16;
    e.unit_ = 2;
    e.isBigEndian_ = isBig;
    return e;
  }
  if (declared.empty() || EqualIgnoringCase(declared, "UTF-8")) return e;
  const auto characters = SingleByteCharacters(std::string(declared));
  if (!characters) return std::nullopt;
  e.kind_ = Kind::kSingleByte;
  e.characters_ = *characters;
  // True if the table maps byte 0x80 to the control character of the same number, as ISO-8859-1
  // does.
  e.keepsBytes_ = e.characters_[0x80] == 0x80;
  return e;
}

char16_t Encoding::UnitAt(std::string_view file, size_t at) const {
  // Half a unit at the end of the file counts as the end too.
  if (at + unit_ > file.size()) return 0;
  const auto byte = [&](size_t i) { return static_cast<uint8_t>(file[at + i]); };
  if (unit_ == 1) return byte(0);
  return isBigEndian_ ? byte(0) << 8 | byte(1) : byte(1) << 8 | byte(0);
}

void Encoding::AppendUnit(std::string& out, char16_t unit) const {
  const char low = static_cast<char>(unit), high = static_cast<char>(unit >> 8);
  if (unit_ == 2 && isBigEndian_) out += high;
  out += low;
  if (unit_ == 2 && !isBigEndian_) out += high;
}

void Encoding::AppendByteFor(std::string& out, char32_t character) const {
  if (keepsBytes_ && character >= 0x80 && character < 0xA0)
    out += static_cast<char>(character);
  else if (!AppendTyped(out, character))
    out += '?';
}

bool Encoding::AppendCharacter(std::string& out, char32_t character) const {
  if (character < 0x80 && unit_ == 1) {
    out += static_cast<char>(character);
    return true;
  }
  switch (kind_) {
    case Kind::kUtf8:
      AppendUtf8(out, character);
      return true;
    case Kind::kUtf16:
      AppendUnit(out, static_cast<char16_t>(character));  // programs have none beyond 16 bits
      return true;
    default:
      // Searches the table backwards: the position of the character is its byte.
      const auto at = std::find(characters_.begin(), characters_.end(), character);
      if (at == characters_.end()) return false;
      out += static_cast<char>(at - characters_.begin());
      return true;
  }
}

bool Encoding::Append(std::string& out, std::string_view bytes) const {
  // With one byte per unit, plain ASCII needs no conversion.
  if (unit_ == 1 && IsPlainAscii(bytes)) {
    out += bytes;
    return true;
  }
  for (char byte : bytes)
    if (!AppendCharacter(out, ToUnicode(byte))) return false;
  return true;
}

namespace {

// True for characters that stand for themselves in every encoding with one byte for ASCII, in
// values and in attributes.
constexpr auto kIsPlain = [] {
  std::array<bool, 256> plain{};
  for (int c = ' '; c < 127; ++c) plain[c] = c != '<' && c != '>' && c != '&' && c != '"';
  return plain;
}();

size_t PlainBytes(std::string_view text) {
  size_t count = 0;
  while (count < text.size() && kIsPlain[static_cast<uint8_t>(text[count])]) ++count;
  return count;
}

// An empty result means that the character can be written as it is.
std::string_view ReferenceFor(char c, bool isAttribute) {
  switch (c) {
    case '<':
      return "&lt;";
    case '>':
      return "&gt;";
    case '&':
      return "&amp;";
    // A parser turns a bare carriage return into a line feed, so it is always written as a
    // reference.
    case '\r':
      return "&#13;";
    case '"':
      return isAttribute ? "&quot;" : "";
    // In an attribute, a parser would turn line feeds and tabs into blanks.
    case '\n':
      return isAttribute ? "&#10;" : "";
    case '\t':
      return isAttribute ? "&#9;" : "";
    default:
      return {};
  }
}

}  // namespace

void Encoding::AppendText(std::string& out, std::string_view bytes, bool isAttribute) const {
  while (!bytes.empty()) {
    // In UTF-16 no byte can be copied as it is, so each character takes the slow way below.
    const size_t plain = unit_ == 1 ? PlainBytes(bytes) : 0;
    out += bytes.substr(0, plain);
    bytes.remove_prefix(plain);
    if (bytes.empty()) break;
    const char c = bytes.front();
    bytes.remove_prefix(1);
    const std::string_view reference = ReferenceFor(c, isAttribute);
    // A character that the encoding lacks becomes a numeric reference, in ASCII: the euro sign,
    // U+20AC, gets the number 8364. AppendCharacter writes nothing when it fails, so no remnant
    // precedes the reference.
    if (!reference.empty())
      Append(out, reference);
    else if (!AppendCharacter(out, ToUnicode(c)))
      Append(out, "&#" + std::to_string(static_cast<uint32_t>(ToUnicode(c))) + ";");
  }
}

}  // namespace vlt::xml
