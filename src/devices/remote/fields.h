// The encoding of a request: its fields, in the order in which they were added. Numbers are
// big-endian.
//
//   Byte, Short, Long   1, 2 and 4 bytes
//   Text                2 bytes of length and the string; from 65281 bytes on FF, 4 bytes of length and the string;
//                       FF FF for none
//   Place               column, line, width and height in hundredths of a cell, 2 bytes each; for clients of
//                       level 0 one byte each, in whole cells
//   Rest                the bytes alone: the last field
//
// Writer and reader have the same functions, so one description of a request serves both ends.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "base/bytes.h"

namespace vlt {

inline constexpr size_t kLongestShortText = 65280;
inline constexpr int kOwnLevel = 15;
inline constexpr int kFirstOwnLevel = 13;  // clients below it are of another kind
// From this level on, the peer is sent everything that its files and programs need to behave like
// those of this machine. Older peers ignore or refuse what they don't know: with them, everything
// stays as they have it.
inline constexpr int kExactLevel = 14;
inline constexpr int kLevelWithLoops = 15;  // keeps the positions of SELECT loops in its files

class FieldWriter {
 public:
  explicit FieldWriter(int clientLevel) : level(clientLevel) {}

  template <typename T>
  void Byte(const T& value) {
    bytes += static_cast<char>(value);
  }
  template <typename T>
  void Short(const T& value) {
    AppendBig<uint16_t>(bytes, static_cast<uint16_t>(value));
  }
  template <typename T>
  void Long(const T& value) {
    AppendBig<uint32_t>(bytes, static_cast<uint32_t>(value));
  }
  void Text(std::string_view text) {
    const bool isLong = text.size() > kLongestShortText;
    hasLongText |= isLong;
    if (isLong) {
      bytes += '\xFF';
      Long(text.size());
    } else {
      Short(text.size());
    }
    bytes += text;
  }
  void TextOrNone(const std::optional<std::string>& text) { text ? Text(*text) : Short(-1); }
  void Place(const int& column, const int& line, const int& width, const int& height) {
    if (level > 0) {
      for (int part : {column, line, width, height}) Short(part);
    } else {
      for (int part : {column / 100, line / 100, (width + 99) / 100, (height + 99) / 100})
        Byte(part);
    }
  }
  void Rest(std::string_view text) { bytes += text; }

  const int level;  // the protocol level of the peer
  std::string bytes;
  bool hasLongText = false;
};

// Fields that are missing at the end read as 0 and as an empty string.
class FieldReader {
 public:
  explicit FieldReader(std::string_view bytes, int ownLevel = kOwnLevel)
      : level(ownLevel), rest_(bytes) {}

  template <typename T>
  void Byte(T& value) {
    value = static_cast<T>(static_cast<int8_t>(Number(1)));
  }
  template <typename T>
  void Short(T& value) {
    value = static_cast<T>(static_cast<int16_t>(Number(2)));
  }
  template <typename T>
  void Long(T& value) {
    value = static_cast<T>(static_cast<int32_t>(Number(4)));
  }
  void Text(std::string& text) { text = TakeText().value_or(std::string_view()); }
  void TextOrNone(std::optional<std::string>& text) {
    const std::optional<std::string_view> found = TakeText();
    text = found ? std::optional<std::string>(std::in_place, *found) : std::nullopt;
  }
  void Place(int& column, int& line, int& width, int& height) {
    for (int* part : {&column, &line, &width, &height}) Short(*part);
  }
  void Rest(std::string& text) { text = std::exchange(rest_, {}); }

  int Byte() { return static_cast<int8_t>(Number(1)); }
  int Short() { return static_cast<int16_t>(Number(2)); }
  int32_t Long() { return static_cast<int32_t>(Number(4)); }
  std::string_view Text() { return TakeText().value_or(std::string_view()); }
  std::string_view Rest() { return std::exchange(rest_, {}); }
  bool AtEnd() const { return rest_.empty(); }

  const int level;

 private:
  std::string_view Cut(size_t size) {
    const std::string_view cut = rest_.substr(0, size);
    rest_.remove_prefix(cut.size());
    return cut;
  }
  uint64_t Number(size_t size) {
    const std::string_view bytes = Cut(size);
    return bytes.size() == size ? ReadBigField(bytes) : 0;
  }
  std::optional<std::string_view> TakeText() {
    constexpr size_t kHead = 5;
    if (rest_.starts_with("\xFF\xFF")) {
      Cut(2);
      return std::nullopt;
    }
    // A short string of the greatest length begins with the same byte as a long one.
    const size_t length =
        rest_.starts_with('\xFF') && rest_.size() > kHead ? ReadBig<uint32_t>(&rest_[1]) : 0;
    if (length <= kLongestShortText || length > rest_.size() - kHead) return Cut(Number(2));
    Cut(kHead);
    return Cut(length);
  }

  std::string_view rest_;
};

}  // namespace vlt
