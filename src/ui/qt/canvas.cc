/*
 * Draws text, lines, shapes and pictures into an image in memory, and converts colours, boxes and
 * pictures to and from Qt's types. Callers use points; the image holds scale_ times as many
 * pixels, and its device pixel ratio makes QPainter convert. Each drawing operation starts with
 * Begin, which adds the touched area to changes_ and applies clip and smoothing. Resize has to
 * come first, because there is no image to paint on before it. Filled terminal text takes a faster
 * path through a cache of rendered cells, which is valid for one font and one scale only.
 */
#include "ui/qt/canvas.h"

#include <QFontMetricsF>
#include <QPainterPath>
#include <cmath>

#include "drawing/flood.h"
#include "drawing/patterns.h"
#include "ui/qt/fonts.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {

// Limit for the cache of cells. It is checked once before each text, so a single text can exceed
// it for a while.
static constexpr size_t kMostGlyphs = 4096;

QColor ToQt(Rgb colour) {
  return QColor(colour.red, colour.green, colour.blue);
}
Rgb FromQt(const QColor& colour) {
  return {static_cast<uint8_t>(colour.red()), static_cast<uint8_t>(colour.green()),
          static_cast<uint8_t>(colour.blue())};
}
QRect ToQt(Box box) {
  return QRect(box.x, box.y, box.width, box.height);
}

static QPen ToQt(const Pen& pen) {
  if (pen.style == Pen::kNone) return QPen(Qt::NoPen);
  // A width of 0 still draws a line one point wide.
  QPen line(ToQt(pen.colour), std::max(pen.width, 1), Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin);
  line.setMiterLimit(0.6);  // right angles get corners, sharper ones no spikes
  std::span<const int> dashes = Dashes(pen.style);
  // Only thin lines are dashed; wider ones stay solid. Qt counts dash lengths in pen widths, so at
  // width 1 they equal points.
  if (!dashes.empty() && pen.width <= 1) {
    line.setDashPattern(QList<qreal>(dashes.begin(), dashes.end()));
  }
  return line;
}

static QBrush PatternBrush(const Brush& brush) {
  QImage pattern(8, 8, QImage::Format_RGB32);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 8; ++x) {
      // The highest bit is the leftmost point: a row of 0x81 sets the points at x = 0 and x = 7.
      // The shift binds more tightly than the &.
      bool isLine = kPatternRows[brush.pattern][static_cast<size_t>(y)] & 0x80 >> x;
      pattern.setPixelColor(x, y, ToQt(isLine ? brush.colour : brush.second));
    }
  }
  return QBrush(pattern);
}

static QBrush BlendBrush(const Brush& brush, Box box) {
  QRectF area = ToQt(box);
  QPointF from = area.topLeft(), to = area.bottomRight();
  // Points with the same x + y or x - y have the same colour.
  double half = (area.width() + area.height()) / 2;
  if (brush.blend == Brush::kToRight) to = area.topRight();
  if (brush.blend == Brush::kDown) to = area.bottomLeft();
  // Ends the gradient on the diagonal so that the second colour is reached exactly in the opposite
  // corner, whatever the shape of the box. For 100 x 60, half is 80, and the corner (100, 60)
  // projects onto (80, 80).
  if (brush.blend == Brush::kToLowerRight) to = from + QPointF(half, half);
  if (brush.blend == Brush::kToUpperRight) {
    from = area.bottomLeft();
    to = from + QPointF(half, -half);
  }
  QLinearGradient gradient(from, to);
  gradient.setColorAt(0, ToQt(brush.colour));
  gradient.setColorAt(1, ToQt(brush.second));
  return QBrush(gradient);
}

static QBrush ToQt(const Brush& brush, Box box) {
  // Hollow is tested first, so a hollow brush stays empty even if it has a blend.
  if (brush.pattern == Brush::kHollow) return QBrush();
  if (brush.blend != Brush::kNoBlend) return BlendBrush(brush, box);
  return brush.pattern == Brush::kSolid ? QBrush(ToQt(brush.colour)) : PatternBrush(brush);
}

QImage ToQt(const Picture& picture) {
  if (picture.IsEmpty()) return QImage();
  // This constructor neither copies nor owns the pixels, so picture.pixels must live at least as
  // long as the returned image uses them.
  QImage image(reinterpret_cast<const uchar*>(picture.pixels->data()), picture.width,
               picture.height, picture.width * 4, QImage::Format_ARGB32);
  image.setDevicePixelRatio(picture.scale);
  return image;
}

Picture FromQt(const QImage& image) {
  if (image.isNull()) return {};
  QImage plain = image.convertToFormat(QImage::Format_ARGB32);
  auto pixels = std::make_shared<std::vector<uint32_t>>();
  pixels->reserve(static_cast<size_t>(plain.width()) * static_cast<size_t>(plain.height()));
  // Copies line by line, since a QImage's lines may be longer in memory than its width, while a
  // Picture has no gaps.
  for (int y = 0; y < plain.height(); ++y) {
    auto* row = reinterpret_cast<const uint32_t*>(plain.constScanLine(y));
    pixels->insert(pixels->end(), row, row + plain.width());
  }
  return {plain.width(), plain.height(), pixels, image.devicePixelRatio()};
}

void ImageCanvas::Resize(Size size, double scale) {
  // Rounds up so that the last point is covered completely: 101 points at 1.25 need 127 pixels.
  // The minimum of 1 keeps the image valid for painting when the size is 0.
  QSize pixels(std::max(1, static_cast<int>(std::ceil(size.width * scale))),
               std::max(1, static_cast<int>(std::ceil(size.height * scale))));
  if (pixels == image_.size() && scale == scale_) return;
  QImage next(pixels, QImage::Format_RGB32);
  next.fill(Qt::white);
  if (scale == scale_ && !image_.isNull()) {
    // Both images have ratio 1 during the copy, so pixels are taken over one to one. The new ratio
    // must be set after it.
    image_.setDevicePixelRatio(1);
    QPainter(&next).drawImage(0, 0, image_);
  }
  next.setDevicePixelRatio(scale);
  image_ = next;
  scale_ = scale;
  // Cells are rendered in pixels for one scale and would have the wrong size at another.
  glyphs_.clear();
  changes_ = QRect(0, 0, size.width, size.height);
}

QRegion ImageCanvas::TakeChanges() {
  return std::exchange(changes_, QRegion());
}

// Starts the caller's painter and records the area in points. An empty clip_ means no limit;
// otherwise only the part inside it counts as changed. The painter works on image_ until it is
// destroyed, and Qt allows only one at a time.
void ImageCanvas::Begin(QPainter& painter, QRect changed) {
  changes_ += clip_.IsEmpty() ? changed : changed.intersected(ToQt(clip_));
  painter.begin(&image_);
  painter.setRenderHint(QPainter::Antialiasing, smooth_);
  if (!clip_.IsEmpty()) painter.setClipRect(ToQt(clip_));
}

// The painter isn't clipped to the place, which only tells what to report. The callback must stay
// inside it, or its changes won't be shown, and must not call other drawing methods of this
// canvas.
void ImageCanvas::Paint(Box place, const std::function<void(QPainter&)>& paint) {
  QPainter painter;
  Begin(painter, ToQt(place));
  paint(painter);
}

void ImageCanvas::Scroll(Box part, int across, int down) {
  // Only the part that stays inside is moved. For a part 100 high at 0 and down = -20, rows 20 to
  // 100 move to 0 to 80. The strip from 80 to 100 keeps its old content until the caller draws it.
  QRect target = ToQt(part).translated(across, down).intersected(ToQt(part));
  QRect source = target.translated(-across, -down);
  QRectF pixels(source.x() * scale_, source.y() * scale_, source.width() * scale_,
                source.height() * scale_);
  // Source and target overlap in the same image, so the pixels are copied out first.
  QImage moved = image_.copy(pixels.toAlignedRect());
  moved.setDevicePixelRatio(scale_);
  QPainter painter;
  Begin(painter, target);
  painter.drawImage(target.topLeft(), moved);
}

// Remembers the last converted font, as many calls in a row use the same one. The reference
// changes its content at the next call with a different font. isKnown_ covers the first call,
// where a default font would equal knownFont_ without having been converted.
const QFont& ImageCanvas::FontOf(const Font& font) {
  if (!isKnown_ || !(knownFont_ == font)) known_ = qt::ToQt(font), knownFont_ = font;
  isKnown_ = true;
  return known_;
}

Size ImageCanvas::Measure(std::string_view text, const Font& font) {
  QFontMetricsF metrics(FontOf(font));
  return {static_cast<int>(std::ceil(metrics.horizontalAdvance(qt::ToQt(text)))),
          static_cast<int>(std::ceil(metrics.height()))};
}

void ImageCanvas::Text(Point at, std::string_view text, const TextLook& look) {
  // Cached cells are opaque, so they serve only for text with a background.
  if (look.cellWidth > 0 && look.filled && !smooth_) return CellText(at, text, look);
  Size size = Measure(text, look.font);
  if (look.cellWidth > 0) size.width = look.cellWidth * static_cast<int>(text.size());
  QRect area(at.x, at.y, size.width, size.height);
  QPainter painter;
  // Turned text can leave the upright area, so the whole image is reported. Otherwise 4 points on
  // each side cover letters that overhang.
  Begin(painter, look.font.angle ? image_.rect() : area.adjusted(-4, 0, 4, 0));
  painter.translate(at.x, at.y);
  // Qt turns clockwise for positive angles, so a positive font angle turns the text
  // counterclockwise.
  painter.rotate(-look.font.angle);
  QRect own(0, 0, size.width, size.height);
  if (look.filled) painter.fillRect(own, ToQt(look.behind));
  painter.setFont(FontOf(look.font));
  painter.setPen(ToQt(look.colour));
  if (look.cellWidth > 0) {
    for (size_t i = 0; i < text.size(); ++i) {
      painter.drawText(QRect(static_cast<int>(i) * look.cellWidth, 0, look.cellWidth, size.height),
                       Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip,
                       qt::ToQt(text.substr(i, 1)));
    }
  } else {
    painter.drawText(own, Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip, qt::ToQt(text));
  }
}

// The first factor makes the order of the two colours matter, so that text and its inverse
// normally get different hashes. Collisions cost only time, because the map compares whole glyphs.
size_t ImageCanvas::GlyphHash::operator()(const Glyph& glyph) const {
  auto number = [](Rgb c) { return size_t{c.red} << 16 | size_t{c.green} << 8 | c.blue; };
  return (number(glyph.colour) * 0x9E3779B1u ^ number(glyph.behind)) * 0x85EBCA6Bu ^
         (glyph.character << 16) ^ static_cast<size_t>(glyph.height << 8 ^ glyph.width);
}

// Draws the terminal's text. Each character is rendered once and then copied, which takes a tenth of the
// time. The edges of cells are rounded to pixels, not their widths, so no gaps appear between them.
void ImageCanvas::CellText(Point at, std::string_view text, const TextLook& look) {
  // Glyph doesn't contain the font, so a new font must empty the cache or old letters would
  // appear.
  if (!(glyphFont_ == look.font) || glyphs_.size() > kMostGlyphs) glyphs_.clear();
  glyphFont_ = look.font;
  const QFont& font = FontOf(look.font);
  int height = look.cellHeight ? look.cellHeight : Measure(" ", look.font).height;
  auto pixel = [&](int point) { return static_cast<int>(std::lround(point * scale_)); };
  int top = pixel(at.y), tall = pixel(at.y + height) - top;
  QPainter painter;
  Begin(painter, QRect(at.x, at.y, look.cellWidth * static_cast<int>(text.size()), height));
  // Replaces pixels without blending, which is enough because the cells are opaque.
  painter.setCompositionMode(QPainter::CompositionMode_Source);
  // Cancels the image's ratio, so that coordinates from here on are pixels. The clip was set in
  // points before and stays where it is.
  painter.scale(1 / scale_, 1 / scale_);
  for (size_t i = 0; i < text.size(); ++i) {
    int left = at.x + static_cast<int>(i) * look.cellWidth;
    // At scale 1.25, cells 9 wide have edges at 0, 11, 23 and 34, so they are 11, 12 and 11 pixels
    // wide. The size is part of the key, so each width gets its own picture.
    int x = pixel(left), wide = pixel(left + look.cellWidth) - x;
    Glyph glyph{static_cast<uint32_t>(ToUnicode(text[i])), look.colour, look.behind, wide, tall};
    painter.drawImage(x, top, CellPicture(glyph, font));
  }
}

// The reference stays valid while other cells are added, but not after glyphs_ is cleared.
const QImage& ImageCanvas::CellPicture(const Glyph& glyph, const QFont& font) {
  auto [place, isNew] = glyphs_.try_emplace(glyph);
  if (isNew) {
    QImage cell(std::max(glyph.width, 1), std::max(glyph.height, 1), QImage::Format_RGB32);
    cell.fill(ToQt(glyph.behind));
    QPainter painter(&cell);
    painter.scale(scale_, scale_);
    painter.setFont(font);
    painter.setPen(ToQt(glyph.colour));
    // Cells of the same height may differ by a pixel after rounding. Descenders must stay visible in the
    // lower ones.
    const QFontMetricsF metrics(font);
    // Centres the line in the spare height, then limits the baseline so that the descent fits
    // below it. With a scaled ascent of 15 and descent of 3.75, a cell 20 high has its baseline at
    // 16 and one 19 high at 15.
    const double room = std::max(0.0, std::floor(glyph.height - metrics.height() * scale_) / 2);
    const double baseline = std::min(std::round(metrics.ascent() * scale_ + room),
                                     glyph.height - std::ceil(metrics.descent() * scale_));
    painter.drawText(QPointF(0, baseline / scale_),
                     QString::fromUcs4(reinterpret_cast<const char32_t*>(&glyph.character), 1));
    // Qt copies all pixels of an image that is still being painted on. After end() the map can
    // share them.
    painter.end();
    place->second = cell;
  }
  return place->second;
}

// Returns the centres of the points, so that a line one point wide covers exactly the points that it names,
// at every scale.
static QPolygonF Middles(std::span<const Point> points) {
  QPolygonF line;
  for (Point point : points) line << QPointF(point.x + 0.5, point.y + 0.5);
  return line;
}

void ImageCanvas::Lines(std::span<const Point> points, const Pen& pen) {
  if (points.empty()) return;
  QPolygonF line = Middles(points);
  // The reported area must include the line's width and its square ends, which reach beyond the
  // points.
  int edge = pen.width + 1;
  QPainter painter;
  Begin(painter, line.boundingRect().toAlignedRect().adjusted(-edge, -edge, edge, edge));
  painter.setPen(ToQt(pen));
  painter.drawPolyline(line);
}

void ImageCanvas::Shape(const Outline& shape, const Pen& pen, const Brush& brush) {
  Box box = shape.box;
  QPolygonF corners;
  if (shape.kind == Outline::kPolygon) {
    corners = Middles(shape.points);
    QRect area = corners.boundingRect().toAlignedRect();
    box = {area.x(), area.y(), area.width(), area.height()};
  }
  int edge = pen.width + 1;
  QPainter painter;
  Begin(painter, ToQt(box).adjusted(-edge, -edge, edge, edge));
  bool outlined = pen.style != Pen::kNone;
  painter.setPen(ToQt(pen));
  painter.setBrush(shape.kind == Outline::kArc ? QBrush() : ToQt(brush, box));
  // With an outline, its centre line runs through the outermost points.
  QRectF area(box.x, box.y, box.width, box.height);
  // A box 10 wide from 0 becomes 0.5 to 9.5, so an outline one point wide covers points 0 to 9.
  // Without an outline, the full box is filled.
  if (outlined) area.adjust(0.5, 0.5, -0.5, -0.5);
  double span = shape.end - shape.start;
  // Angles run counterclockwise and may pass zero: from 270 to 90 gives -180, hence 180. Equal
  // angles give a full turn.
  if (span <= 0) span += 360;
  QPainterPath path;
  switch (shape.kind) {
    case Outline::kRectangle:
      if (shape.radius > 0) {
        painter.drawRoundedRect(area, shape.radius, shape.radius);
      } else {
        painter.drawRect(area);
      }
      break;
    case Outline::kEllipse:
      painter.drawEllipse(area);
      break;
    case Outline::kPie:
      path.moveTo(area.center());
      path.arcTo(area, shape.start, span);
      path.closeSubpath();
      painter.drawPath(path);
      break;
    case Outline::kArc:
      // Moves to the start of the arc first, otherwise arcTo would add a line from the path's
      // origin.
      path.arcMoveTo(area, shape.start);
      path.arcTo(area, shape.start, span);
      painter.drawPath(path);
      break;
    case Outline::kPolygon:
      painter.drawPolygon(corners, Qt::WindingFill);  // fills areas also where lines cross
      break;
  }
}

void ImageCanvas::Image(const Picture& picture, Box part, Box place) {
  if (picture.IsEmpty() || place.IsEmpty() || part.IsEmpty()) return;
  QImage image = qt::ToQt(picture);
  // With ratio 1, part counts the picture's own pixels, whatever its scale.
  image.setDevicePixelRatio(1);
  QPainter painter;
  Begin(painter, ToQt(place));
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(ToQt(place), image, ToQt(part));
}

Point ImageCanvas::PixelOf(Point place) const {
  return {static_cast<int>(place.x * scale_), static_cast<int>(place.y * scale_)};
}

std::optional<Rgb> ImageCanvas::AtPixel(Point pixel) const {
  // Places outside the image have no colour. TextOnGround and the search in Flood can ask for such
  // places.
  if (!image_.rect().contains(pixel.x, pixel.y)) return std::nullopt;
  return FromQt(QColor(image_.pixel(pixel.x, pixel.y)));
}

std::optional<Rgb> ImageCanvas::At(Point place) const {
  return AtPixel(PixelOf(place));
}

// Searches by pixels, not points: at scales such as 1.25, thin lines would have gaps between points.
Box ImageCanvas::Flood(Point from, Rgb boundary, const Brush& brush) {
  auto at = [this](Point pixel) { return AtPixel(pixel); };
  std::vector<Box> rows = FloodedRows(PixelOf(from), boundary, at);
  QBrush filling = ToQt(brush, {});
  // The painter works in pixels here, so the brush is enlarged by the scale. Its pattern then has
  // the same size as in other shapes.
  filling.setTransform(QTransform::fromScale(scale_, scale_));
  QPainter painter;
  Begin(painter, image_.rect());
  painter.scale(1 / scale_, 1 / scale_);
  Box whole;
  for (Box row : rows) {
    painter.fillRect(ToQt(row), filling);
    whole = whole.Around(row);
  }
  // Converts the area to points, rounded outwards.
  const Point corner{static_cast<int>(whole.x / scale_), static_cast<int>(whole.y / scale_)};
  // At scale 1.25, pixels 3 to 11 are points 2.4 to 8.8, which gives x = 2 and a width of 7.
  return {corner.x, corner.y, static_cast<int>(std::ceil(whole.right() / scale_)) - corner.x,
          static_cast<int>(std::ceil(whole.bottom() / scale_)) - corner.y};
}

}  // namespace vlt::ui::qt
