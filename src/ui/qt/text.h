// Converts between the bytes of programs (Windows-1252) and Qt's strings.
#pragma once

#include <QList>
#include <QString>
#include <QTextDocument>
#include <string>
#include <string_view>

#include "base/encoding.h"
#include "base/typed_letters.h"
#include "platform/path.h"

namespace vlt::ui::qt {

inline QString ToQt(std::string_view bytes) {
  QString text;
  text.reserve(static_cast<qsizetype>(bytes.size()));
  for (char byte : bytes) text += QChar(static_cast<char16_t>(ToUnicode(byte)));
  return text;
}

// Converts typed or pasted text. Characters outside the encoding become "?". If `lost` is given, they are
// omitted and *lost becomes true.
inline std::string FromQt(const QString& text, bool* lost = nullptr) {
  std::string bytes;
  for (char32_t character : text.toUcs4()) {
    if (AppendTyped(bytes, character)) continue;
    if (lost)
      *lost = true;
    else
      bytes += '?';
  }
  return bytes;
}

// Escapes HTML: Qt would display a tooltip with tags as rich text, which may load any file as a picture.
inline QString TipToQt(std::string_view text) {
  const QString plain = ToQt(text);
  if (!Qt::mightBeRichText(plain)) return plain;
  return "<span style='white-space:pre'>" + plain.toHtmlEscaped() + "</span>";
}

// File names have their own conversion, so that every name leads back to the same file.
inline QString PathToQt(std::string_view name) {
  return QString::fromStdString(NameToNative(name));
}
inline std::string PathFromQt(const QString& path) {
  return PathOfEntry(path.toStdString());
}

}  // namespace vlt::ui::qt
