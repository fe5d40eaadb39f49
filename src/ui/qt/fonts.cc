#include "ui/qt/fonts.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <cmath>

#include "ui/qt/text.h"

namespace vlt::ui::qt {

QFont ToQt(const Font& font) {
  QFont result = QFontDatabase::systemFont(QFontDatabase::FixedFont);
  if (!font.face.empty()) {
    result.setFamily(ToQt(font.face));
    result.setStyleHint(font.inCells ? QFont::Monospace : QFont::AnyStyle);
  }
  result.setBold(font.bold);
  result.setItalic(font.italic);
  result.setUnderline(font.underlined);
  result.setStyleStrategy(QFont::PreferAntialias);
  // No hinting, so that letters have the same positions at every scale instead of moving to whole pixels.
  result.setHintingPreference(QFont::PreferNoHinting);
  if (font.height > 0) {
    double height = font.height;
    if (!font.ofLetters) {
      result.setPixelSize(100);
      height = height * 100 / QFontMetricsF(result).height();
    }
    result.setPixelSize(std::max(1, static_cast<int>(std::lround(height))));
  }
  if (font.pitch > 0)
    result.setLetterSpacing(QFont::AbsoluteSpacing,
                            font.pitch - QFontMetricsF(result).horizontalAdvance('M'));
  return result;
}

// Calculates the size from the settings. QFontInfo would load the font, which may never be used.
static int PixelSize(const QFont& font) {
  constexpr double kPointsPerInch = 72;
  if (font.pixelSize() > 0) return font.pixelSize();
  const QScreen* const screen = QGuiApplication::primaryScreen();
  const int pixelsPerInch = screen ? qRound(screen->logicalDotsPerInchY()) : 96;
  return static_cast<int>(font.pointSizeF() * pixelsPerInch / kPointsPerInch);
}

Font FromQt(const QFont& font) {
  Font result;
  result.face = FromQt(font.family());
  result.height = PixelSize(font);
  result.ofLetters = true;
  result.bold = font.bold();
  result.italic = font.italic();
  result.underlined = font.underline();
  return result;
}

}  // namespace vlt::ui::qt
