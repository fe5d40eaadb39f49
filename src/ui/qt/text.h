// Between the bytes of programs and Qt's texts.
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

// What people have typed or pasted. A character that programs cannot have becomes "?"; with `lost`, which tells of it, it
// is left out.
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

// A tip takes a text with tags for a page, which may show pictures of any file.
inline QString TipToQt(std::string_view text) {
  const QString plain = ToQt(text);
  if (!Qt::mightBeRichText(plain)) return plain;
  return "<span style='white-space:pre'>" + plain.toHtmlEscaped() + "</span>";
}

// Names of files have a way of their own: each leads back to the same file.
inline QString PathToQt(std::string_view name) {
  return QString::fromStdString(NameToNative(name));
}
inline std::string PathFromQt(const QString& path) {
  return PathOfEntry(path.toStdString());
}

}  // namespace vlt::ui::qt
