// Between the bytes of programs and Qt's texts.
#pragma once

#include <QString>
#include <string>
#include <string_view>

#include "base/encoding.h"

namespace vlt::ui::qt {

inline QString ToQt(std::string_view bytes) {
  QString text;
  text.reserve(static_cast<qsizetype>(bytes.size()));
  for (char byte : bytes) text += QChar(static_cast<char16_t>(ToUnicode(byte)));
  return text;
}

// `lost` tells that a character had no byte and was left out.
inline std::string FromQt(const QString& text, bool* lost = nullptr) {
  std::string bytes;
  for (char32_t character : text.toUcs4()) {
    int byte = ToByte(character);
    if (byte >= 0) bytes += static_cast<char>(byte);
    if (byte < 0 && lost) *lost = true;
  }
  return bytes;
}

}  // namespace vlt::ui::qt
