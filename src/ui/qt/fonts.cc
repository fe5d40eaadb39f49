#include "ui/qt/fonts.h"

#include <QFontDatabase>
#include <QFontInfo>
#include <QFontMetricsF>
#include <algorithm>
#include <cmath>

#include "ui/qt/text.h"

namespace vlt::ui::qt {

QFont ToQt(const Font& font) {
  QFont result = QFontDatabase::systemFont(QFontDatabase::FixedFont);
  if (!font.face.empty()) {
    result.setFamily(ToQt(font.face));
    result.setStyleHint(QFont::AnyStyle);
  }
  result.setBold(font.bold);
  result.setItalic(font.italic);
  result.setUnderline(font.underlined);
  result.setStyleStrategy(QFont::PreferAntialias);
  // The same places at every scale: no letter may move to a whole pixel.
  result.setHintingPreference(QFont::PreferNoHinting);
  if (font.height > 0) {
    double height = font.height;
    if (!font.ofLetters) {
      result.setPixelSize(100);
      height = height * 100 / QFontMetricsF(result).height();
    }
    result.setPixelSize(std::max(1, static_cast<int>(std::lround(height))));
  }
  return result;
}

Font FromQt(const QFont& font) {
  Font result;
  result.face = FromQt(font.family());
  result.height = QFontInfo(font).pixelSize();
  result.ofLetters = true;
  result.bold = font.bold();
  result.italic = font.italic();
  result.underlined = font.underline();
  return result;
}

}  // namespace vlt::ui::qt
