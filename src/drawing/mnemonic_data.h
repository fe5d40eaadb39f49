// Reads the data of a window mnemonic.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace vlt {

// Reading beyond the end sets `missing`, so callers check once, after they have read everything.
class MnemonicData {
 public:
  static constexpr int kNone = 255;  // in place of a length: there is no string

  explicit MnemonicData(std::string_view bytes) : bytes_(bytes) {}

  int Byte() {
    if (bytes_.empty()) {
      missing = true;
      return 0;
    }
    int value = static_cast<uint8_t>(bytes_.front());
    bytes_.remove_prefix(1);
    return value;
  }
  int Word() {
    int high = Byte();
    return static_cast<int16_t>(high << 8 | Byte());
  }
  std::string_view Text(size_t length) {
    if (length > bytes_.size()) missing = true;
    std::string_view text = bytes_.substr(0, length);
    bytes_.remove_prefix(text.size());
    return text;
  }
  std::string_view CountedText() { return Text(static_cast<size_t>(Byte())); }
  // A string after a length of four bytes.
  std::string_view LongText() {
    size_t length = 0;
    for (int i = 0; i < 4; ++i) length = length << 8 | static_cast<size_t>(Byte());
    return Text(length);
  }
  std::optional<std::string_view> OptionalText() {
    int length = bytes_.empty() ? kNone : Byte();
    if (length == kNone) return std::nullopt;
    return Text(static_cast<size_t>(length));
  }
  size_t left() const { return bytes_.size(); }

  bool missing = false;

 private:
  std::string_view bytes_;
};

// The data of 'OPTION'(. ReadOptionData returns nullopt if it is malformed.
struct OptionData {
  std::string_view name, value;
};
inline std::optional<OptionData> ReadOptionData(std::string_view data, bool isLong) {
  MnemonicData bytes(data);
  const std::string_view name = bytes.CountedText();
  const std::string_view value = isLong ? bytes.LongText() : bytes.CountedText();
  if (bytes.missing || bytes.left() > 0) return std::nullopt;
  return OptionData{name, value};
}

}  // namespace vlt
