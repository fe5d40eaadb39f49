/*
 * Renders texts, shapes and images with cairo onto one surface, which is either a PDF document
 * streamed to a sink or an image in memory; isPicture_ tells the two apart. Drawing goes through
 * the context page_, which Start makes anew for every page. Drawing methods call Touch before they
 * draw, which drops the cached copy of the picture and gives paper a white ground. Exceptions from
 * the sink are held in failure_ while cairo runs and are rethrown by EndPage and Finish. Finish
 * completes a document; without it the destructor discards the rest.
 */
#include "devices/print_backend/library/cairo_sheet.h"

#include <cairo-pdf.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <utility>

#include "base/encoding.h"
#include "drawing/flood.h"
#include "drawing/patterns.h"
#include "platform/crypto.h"

namespace vlt {
namespace {

constexpr double kPointsOfInch = 72;
constexpr size_t kMostRecent = 8;
constexpr size_t kManyPixels = size_t{16} << 20;  // of all pictures in the cache

// Strings are single bytes; control characters become blanks.
std::string Utf8(std::string_view text) {
  std::string printable(text);
  // The cast matters: where char is signed, bytes from 0x80 on are negative and would pass for
  // control characters.
  for (char& c : printable)
    if (static_cast<uint8_t>(c) < ' ') c = ' ';
  return EncodeText(printable, {});
}

Box BoxOf(const Outline& shape) {
  if (shape.kind != Outline::kPolygon) return shape.box;
  Box box;
  // A corner counts as a whole dot, so the box around (2, 3) and (6, 3) is 5 wide and 1 high, not
  // flat.
  for (Point p : shape.points) box = box.Around({p.x, p.y, 1, 1});
  return box;
}

// Names the image by a checksum of its contents. By this name cairo finds a picture again that
// returns after many others, so the file contains each one once.
void NameByContent(cairo_surface_t* image, Size size) {
  constexpr int kSha1 = 4;
  // Both image formats used here take four bytes a dot, so rows have no padding and the image is
  // one run of this length.
  const size_t length =
      size_t{4} * static_cast<size_t>(size.width) * static_cast<size_t>(size.height);
  // The width belongs to the name because the checksum sees only a run of bytes: in a single
  // colour, 2 by 8 dots and 4 by 4 dots are the same 64 bytes.
  auto* name = new std::string(std::to_string(size.width) + ":");
  *name += MessageDigest(
      kSha1, {reinterpret_cast<const char*>(cairo_image_surface_get_data(image)), length});
  const auto drop = [](void* text) { delete static_cast<std::string*>(text); };
  const cairo_status_t status = cairo_surface_set_mime_data(
      image, CAIRO_MIME_TYPE_UNIQUE_ID, reinterpret_cast<const unsigned char*>(name->data()),
      name->size(), drop, name);
  // On success cairo owns the string and calls drop when it lets go of it; on failure it doesn't,
  // so the string is freed here.
  if (status != CAIRO_STATUS_SUCCESS) drop(name);
}

}  // namespace

// Pages are given in dots but cairo wants points: at 144 dots per inch, 1224 dots become 1224 * 72
// / 144 = 612 points. Cairo keeps the address of this object for Write, so the sheet must stay
// where it is. The class declares sink_ and failure_ before surface_, so both are ready should
// cairo write at once.
CairoSheet::CairoSheet(ByteSink sink, Size page, double dotsPerInch)
    : sink_(std::move(sink)),
      surface_(cairo_pdf_surface_create_for_stream(Write, this,
                                                   page.width * kPointsOfInch / dotsPerInch,
                                                   page.height * kPointsOfInch / dotsPerInch)),
      size_(page),
      dotsPerPoint_(dotsPerInch / kPointsOfInch),
      isPicture_(false) {
  Start();
}

CairoSheet::CairoSheet(Size pixels)
    : surface_(cairo_image_surface_create(CAIRO_FORMAT_RGB24, pixels.width, pixels.height)),
      size_(pixels),
      isPicture_(true) {
  Start();
}

// Destroying the last reference finishes the surface, which may call Write once more. The sink is
// therefore emptied first, and the surface is released while the members that Write uses still
// exist.
CairoSheet::~CairoSheet() {
  sink_ = nullptr;  // an unfinished document is discarded
  for (const RecentPicture& recent : recent_) cairo_surface_destroy(recent.surface);
  cairo_destroy(page_);
  cairo_surface_destroy(surface_);
}

// No exception may pass through the library.
cairo_status_t CairoSheet::Write(void* sheet, const unsigned char* bytes, unsigned int count) {
  auto& self = *static_cast<CairoSheet*>(sheet);
  try {
    // After the first failure the sink isn't called again, so the exception that is kept is the
    // first one.
    if (self.sink_ && !self.failure_)
      self.sink_({reinterpret_cast<const char*>(bytes), size_t{count}});
  } catch (...) {
    self.failure_ = std::current_exception();
  }
  return self.failure_ ? CAIRO_STATUS_WRITE_ERROR : CAIRO_STATUS_SUCCESS;
}

void CairoSheet::RaiseFailure() const {
  if (failure_) std::rethrow_exception(failure_);
}

// Begins a page with a new context. That has neither clip nor font, so hasChosen_ is reset too;
// otherwise Choose would skip a font that this context lacks. The scale lets callers go on
// counting in dots: with 2 dots per point, a dot is half a point. smooth_ outlives the page.
void CairoSheet::Start() {
  if (page_) cairo_destroy(page_);
  page_ = cairo_create(surface_);
  isTouched_ = false;
  hasChosen_ = false;
  cairo_scale(page_, 1 / dotsPerPoint_, 1 / dotsPerPoint_);
  // Allows fractional widths of letters; otherwise a line of them ends in another column.
  cairo_font_options_t* options = cairo_font_options_create();
  cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
  cairo_set_font_options(page_, options);
  cairo_font_options_destroy(options);
  if (!isPicture_) return;
  shown_ = {};
  SetColour(kWhite);
  cairo_paint(page_);
}

// Cairo tracks the area that is drawn on. If that has many pieces, it takes longer than everything
// else, so the whole page is painted white first.
void CairoSheet::Touch() {
  shown_ = {};
  // A picture got its white ground in Start. On paper it is painted before the first drawing only,
  // so a page without any stays unpainted.
  if (isPicture_ || std::exchange(isTouched_, true)) return;
  cairo_save(page_);
  // The ground must cover the page even if the caller has set a clip; the restore brings that clip
  // back.
  cairo_reset_clip(page_);
  SetColour(kWhite);
  cairo_paint(page_);
  cairo_restore(page_);
}

void CairoSheet::EndPage(Size next) {
  if (!isPicture_) {
    cairo_show_page(page_);
    size_ = next;
    // The size can change only between pages: after the old one is shown and before anything is
    // drawn on the new one. A picture keeps its size and is merely wiped by Start.
    cairo_pdf_surface_set_size(surface_, next.width / dotsPerPoint_, next.height / dotsPerPoint_);
  }
  Start();
  RaiseFailure();
}

// Returns an empty string on success, otherwise cairo's message. Finishing writes the rest of the
// document, so the sink can fail here; its own exception goes first, as cairo would report just a
// write error.
std::string CairoSheet::Finish() {
  cairo_surface_finish(surface_);
  RaiseFailure();
  const cairo_status_t status = cairo_surface_status(surface_);
  return status == CAIRO_STATUS_SUCCESS ? std::string() : cairo_status_to_string(status);
}

// Copies the dots of a picture and keeps the copy until Touch or Start clears it, so repeated
// calls without drawing cost nothing. It reads the rows of an image surface, so it needs a sheet
// made as a picture.
Picture CairoSheet::Shown() const {
  if (!shown_.IsEmpty()) return shown_;
  cairo_surface_flush(surface_);
  const unsigned char* rows = cairo_image_surface_get_data(surface_);
  const int rowLength = cairo_image_surface_get_stride(surface_);
  auto pixels = std::make_shared<std::vector<uint32_t>>();
  pixels->reserve(static_cast<size_t>(size_.width) * static_cast<size_t>(size_.height));
  for (int y = 0; y < size_.height; ++y) {
    const auto* row = reinterpret_cast<const uint32_t*>(rows + ptrdiff_t{y} * rowLength);
    // The upper byte is undefined in this format; setting it makes the dot opaque.
    for (int x = 0; x < size_.width; ++x) pixels->push_back(row[x] | 0xFF000000);
  }
  return shown_ = {size_.width, size_.height, std::move(pixels)};
}

// Gives no colour for places outside the picture, nor for any place on paper, whose dots can't be
// read back.
std::optional<Rgb> CairoSheet::At(Point place) const {
  if (!isPicture_ || !Box{0, 0, size_.width, size_.height}.Holds(place)) return std::nullopt;
  cairo_surface_flush(surface_);
  // A dot is one number with red in bits 16 to 23: 0x336699 gives red 0x33, green 0x66 and blue
  // 0x99.
  uint32_t pixel;
  std::memcpy(&pixel,
              cairo_image_surface_get_data(surface_) +
                  ptrdiff_t{place.y} * cairo_image_surface_get_stride(surface_) + place.x * 4,
              sizeof pixel);
  return Rgb{static_cast<uint8_t>(pixel >> 16), static_cast<uint8_t>(pixel >> 8),
             static_cast<uint8_t>(pixel)};
}

// Draws the area as rectangles one row at a time, without outlines, and returns the box around
// them. Without rows the box stays as it was created.
Box CairoSheet::Flood(Point from, Rgb boundary, const Brush& brush) {
  Box whole;
  for (Box row : FloodedRows(from, boundary, [this](Point p) { return At(p); })) {
    Shape({.box = row}, {.style = Pen::kNone}, brush);
    whole = whole.Around(row);
  }
  return whole;
}

// An empty box lifts the clip. The rectangle is added to the current path, so this relies on the
// drawing methods leaving no path behind.
void CairoSheet::Clip(Box inside) {
  cairo_reset_clip(page_);
  if (inside.IsEmpty()) return;
  cairo_rectangle(page_, inside.x, inside.y, inside.width, inside.height);
  cairo_clip(page_);
}

// Texts
// -------------------------------------------------------------------------------------------------

// Letters that stand in cells are scaled to their width.
void CairoSheet::Choose(const Font& font, double cell) {
  // Fonts are chosen again for each text and measurement, so an unchanged choice returns at once;
  // ascent_ and lineHeight_ still belong to it.
  if (hasChosen_ && chosen_ == font && chosenCell_ == cell) return;
  chosen_ = font;
  chosenCell_ = cell;
  hasChosen_ = true;
  cairo_select_font_face(page_, font.face.empty() ? "Courier New" : Utf8(font.face).c_str(),
                         font.italic ? CAIRO_FONT_SLANT_ITALIC : CAIRO_FONT_SLANT_NORMAL,
                         font.bold ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL);
  // A line is higher than its letters, by a factor that depends on the font.
  double size = std::max(font.height, 1.0);
  cairo_font_extents_t extents;
  if (!font.ofLetters) {
    constexpr double kSample = 1000;
    cairo_set_font_size(page_, kSample);
    cairo_font_extents(page_, &extents);
    size *= kSample / std::max(extents.ascent + extents.descent, 1.0);
  }
  cairo_set_font_size(page_, size);
  cairo_font_extents(page_, &extents);
  ascent_ = extents.ascent;
  lineHeight_ = extents.ascent + extents.descent;
  cairo_text_extents_t letter;
  cairo_text_extents(page_, "0", &letter);
  // Only the width is stretched, so ascent_ and lineHeight_ stay right. If "0" advances 12 at size
  // 20 and cells are 10 wide, the horizontal size becomes 20 * 10 / 12, about 16.7.
  if (cell <= 0 || letter.x_advance <= 0) return;
  cairo_matrix_t matrix;
  cairo_matrix_init_scale(&matrix, size * cell / letter.x_advance, size);
  cairo_set_font_matrix(page_, &matrix);
}

Size CairoSheet::Measure(std::string_view text, const Font& font) {
  Choose(font);
  cairo_text_extents_t extents;
  cairo_text_extents(page_, Utf8(text).c_str(), &extents);
  return {static_cast<int>(std::lround(extents.x_advance)),
          static_cast<int>(std::lround(lineHeight_))};
}

void CairoSheet::Text(Point at, std::string_view text, const TextLook& look) {
  Choose(look.font);
  // Measuring is spared unless a background or an underline needs the width. Measure chooses the
  // same font, so the choice made above stays.
  Show(at, text, look, look.filled || look.font.underlined ? Measure(text, look.font).width : 0);
}

void CairoSheet::TextInCells(Point at, std::string_view text, const TextLook& look, double cell) {
  Choose(look.font, cell);
  // One byte takes one cell: four letters in cells of 7.5 are 30 wide.
  Show(at, text, look, cell * static_cast<double>(text.size()));
}

// Draws with the font that Choose has set, at being the upper left corner of the line. Choose must
// run before this, not between the save and the restore: the restore would undo the font while
// chosen_ still named it.
void CairoSheet::Show(Point at, std::string_view text, const TextLook& look, double width) {
  Touch();
  const bool isTurned = look.font.angle != 0;
  double x = at.x, y = at.y;
  if (isTurned) {
    cairo_save(page_);
    cairo_translate(page_, x, y);
    // Angles are degrees counterclockwise, whereas cairo turns clockwise because y grows
    // downwards; hence the minus. The origin was moved first, so the text turns about its own
    // corner.
    cairo_rotate(page_, -look.font.angle * std::numbers::pi / 180);
    x = y = 0;
  }
  if (look.filled) {
    SetColour(look.behind);
    cairo_rectangle(page_, x, y, width, lineHeight_);
    cairo_fill(page_);
  }
  SetColour(look.colour);
  cairo_move_to(page_, x, y + ascent_);
  cairo_show_text(page_, Utf8(text).c_str());
  cairo_new_path(page_);
  if (look.font.underlined) {
    const double thick = std::max(lineHeight_ / 16, 1.0);
    cairo_rectangle(page_, x, y + ascent_ + thick, width, thick);
    cairo_fill(page_);
  }
  if (isTurned) cairo_restore(page_);
}

// Shapes
// -------------------------------------------------------------------------------------------------

void CairoSheet::SetColour(Rgb colour) {
  cairo_set_source_rgb(page_, colour.red / 255.0, colour.green / 255.0, colour.blue / 255.0);
}

void CairoSheet::SetPen(const Pen& pen) {
  SetColour(pen.colour);
  cairo_set_line_width(page_, std::max(pen.width, 1));
  // From this width on, a picture's dots are squares and its dashes get longer.
  constexpr double kWide = 3;
  const std::span<const int> dashes = isPicture_ ? Dashes(pen.style) : PaperDashes(pen.style);
  // A pen 6 wide doubles the dashes of a picture, and up to 3 they keep their length. On paper
  // they are given in points and converted to dots. An empty list makes the line solid.
  const double unit = isPicture_ ? std::max(pen.width / kWide, 1.0) : dotsPerPoint_;
  std::vector<double> lengths;
  for (int dash : dashes) lengths.push_back(dash * unit);
  cairo_set_dash(page_, lengths.data(), static_cast<int>(lengths.size()), 0);
  // Without smoothing, the dots of a picture take the full colour or none, so edges bring no mixed
  // colours into it.
  cairo_set_antialias(page_,
                      smooth_ || !isPicture_ ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
}

void CairoSheet::SetBrush(const Brush& brush, Box box) {
  cairo_set_antialias(page_,
                      smooth_ || !isPicture_ ? CAIRO_ANTIALIAS_DEFAULT : CAIRO_ANTIALIAS_NONE);
  if (brush.blend != Brush::kNoBlend) {
    double x = box.x, y = box.y, toX = box.right(), toY = box.y;
    // Slanted blends run at 45 degrees and must reach the second colour in the opposite corner.
    // For 30 by 10 dots half is 20, and the end (20, 20) lies on the same slanted line as the
    // corner (30, 10), as both sums are 40.
    const double half = (box.width + box.height) / 2.0;
    if (brush.blend == Brush::kDown) toX = x, toY = box.bottom();
    if (brush.blend == Brush::kToLowerRight) toX = x + half, toY = y + half;
    // The start moves to the lower edge first, because toY is counted from it.
    if (brush.blend == Brush::kToUpperRight) y = box.bottom(), toX = x + half, toY = y - half;
    cairo_pattern_t* blend = cairo_pattern_create_linear(x, y, toX, toY);
    const auto stop = [blend](double at, Rgb c) {
      cairo_pattern_add_color_stop_rgb(blend, at, c.red / 255.0, c.green / 255.0, c.blue / 255.0);
    };
    stop(0, brush.colour);
    stop(1, brush.second);
    cairo_set_source(page_, blend);
    cairo_pattern_destroy(blend);
    return;
  }
  if (brush.pattern == Brush::kSolid) return SetColour(brush.colour);
  cairo_surface_t* tile = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 8, 8);
  unsigned char* rows = cairo_image_surface_get_data(tile);
  for (int y = 0; y < 8; ++y) {
    for (int x = 0; x < 8; ++x) {
      // The highest bit is the leftmost dot: x = 0 tests 0x80, x = 7 tests 0x01.
      const bool isLine = kPatternRows[brush.pattern][static_cast<size_t>(y)] & 0x80 >> x;
      const Rgb c = isLine ? brush.colour : brush.second;
      const uint32_t pixel = uint32_t{c.red} << 16 | uint32_t{c.green} << 8 | c.blue;
      std::memcpy(rows + y * cairo_image_surface_get_stride(tile) + x * 4, &pixel, sizeof pixel);
    }
  }
  cairo_surface_mark_dirty(tile);
  // The tile starts at the origin of the page, not of the shape, so patterns of adjoining shapes
  // fit together.
  cairo_set_source_surface(page_, tile, 0, 0);
  cairo_surface_destroy(tile);
  cairo_pattern_set_extend(cairo_get_source(page_), CAIRO_EXTEND_REPEAT);
  cairo_pattern_set_filter(cairo_get_source(page_), CAIRO_FILTER_NEAREST);
}

// A line one dot wide covers exactly the dots that it names.
void CairoSheet::Lines(std::span<const Point> points, const Pen& pen) {
  if (points.empty() || pen.style == Pen::kNone) return;
  Touch();
  SetPen(pen);
  // Square ends add half a dot: from x = 2 to x = 6 the line runs from 2.5 to 6.5 through the
  // centres, and its ends extend it to 2 and 7, which covers dots 2 to 6.
  cairo_set_line_cap(page_, pen.width > 1 ? CAIRO_LINE_CAP_BUTT : CAIRO_LINE_CAP_SQUARE);
  cairo_new_path(page_);  // texts leave a current point, where the path would begin
  for (Point p : points) cairo_line_to(page_, p.x + 0.5, p.y + 0.5);
  cairo_stroke(page_);
}

// Adds a unit circle that is scaled to the box. The scale is undone before anyone strokes the
// path; otherwise the pen would be thicker along the longer axis. A box with no room inside the
// inset adds nothing.
void CairoSheet::AddRound(const Outline& shape, Box box, double inset) {
  const double across = box.width / 2.0 - inset, down = box.height / 2.0 - inset;
  if (across <= 0 || down <= 0) return;
  cairo_save(page_);
  cairo_translate(page_, box.x + box.width / 2.0, box.y + box.height / 2.0);
  cairo_scale(page_, across, down);
  const bool isWhole = shape.kind == Outline::kEllipse || shape.start == shape.end;
  if (isWhole) {
    cairo_arc(page_, 0, 0, 1, 0, 2 * std::numbers::pi);
    cairo_close_path(page_);
  } else {
    if (shape.kind == Outline::kPie) cairo_move_to(page_, 0, 0);
    // Angles are counterclockwise degrees from the right: 0 to 90 runs from the right to the top.
    // As y grows downwards, this takes negated angles and the negative direction.
    cairo_arc_negative(page_, 0, 0, 1, -shape.start * std::numbers::pi / 180,
                       -shape.end * std::numbers::pi / 180);
    if (shape.kind == Outline::kPie) cairo_close_path(page_);
  }
  cairo_restore(page_);
}

void CairoSheet::AddPath(const Outline& shape, bool isOutlined) {
  // Half a dot keeps the outline inside the box: for 10 dots the path runs from 0.5 to 9.5, and a
  // pen 1 wide covers exactly 0 to 10.
  const double inset = isOutlined ? 0.5 : 0;
  const Box box = shape.box;
  cairo_new_path(page_);
  if (shape.kind == Outline::kPolygon) {
    for (Point p : shape.points) cairo_line_to(page_, p.x + 0.5, p.y + 0.5);
    return cairo_close_path(page_);
  }
  if (shape.kind != Outline::kRectangle) return AddRound(shape, box, inset);
  const double left = box.x + inset, top = box.y + inset, right = box.right() - inset,
               bottom = box.bottom() - inset;
  // Corners can't be larger than half a side: a radius of 5 in a box of 10 by 4 without an outline
  // becomes 2.
  const double radius =
      std::min<double>({static_cast<double>(shape.radius), (right - left) / 2, (bottom - top) / 2});
  if (radius <= 0) return cairo_rectangle(page_, left, top, right - left, bottom - top);
  constexpr double kQuarter = std::numbers::pi / 2;
  // Cairo joins the four corners with straight lines, so the sides need no steps of their own.
  cairo_arc(page_, right - radius, top + radius, radius, -kQuarter, 0);
  cairo_arc(page_, right - radius, bottom - radius, radius, 0, kQuarter);
  cairo_arc(page_, left + radius, bottom - radius, radius, kQuarter, 2 * kQuarter);
  cairo_arc(page_, left + radius, top + radius, radius, 2 * kQuarter, 3 * kQuarter);
  cairo_close_path(page_);
}

// Fills first and strokes the same path afterwards, so the outline lies on top. Both calls
// preserve the path, so it must be cleared at the end. Arcs are not filled.
void CairoSheet::Shape(const Outline& shape, const Pen& pen, const Brush& brush) {
  Touch();
  const bool isOutlined = pen.style != Pen::kNone;
  AddPath(shape, isOutlined);
  if (brush.pattern != Brush::kHollow && shape.kind != Outline::kArc) {
    SetBrush(brush, BoxOf(shape));
    cairo_fill_preserve(page_);
  }
  if (isOutlined) {
    SetPen(pen);
    cairo_stroke_preserve(page_);
  }
  cairo_new_path(page_);
}

// Returns the image of a part of a picture, or null if cairo can't create it. The cache owns the
// image, so callers must not destroy it, and a later call may. A picture is recognized by its
// pixel vector, not by its contents.
cairo_surface_t* CairoSheet::SurfaceOf(const Picture& picture, Box part) {
  const auto known = std::ranges::find_if(recent_, [&](const RecentPicture& recent) {
    return recent.picture.pixels == picture.pixels && recent.part == part;
  });
  if (known != recent_.end()) {
    // Moves the hit to the end, so the front holds what was unused for longest and is dropped
    // first.
    std::rotate(known, known + 1, recent_.end());
    return recent_.back().surface;
  }
  // If an image has an alpha channel, cairo searches it for transparent points each time it is
  // drawn.
  const bool isOpaque =
      picture.IsOpaque() && Box{0, 0, picture.width, picture.height}.Common(part) == part;
  cairo_surface_t* image = cairo_image_surface_create(
      isOpaque ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32, part.width, part.height);
  unsigned char* rows = cairo_image_surface_get_data(image);
  if (!rows) {
    cairo_surface_destroy(image);
    return nullptr;
  }
  for (int y = 0; y < part.height; ++y) {
    auto* row =
        reinterpret_cast<uint32_t*>(rows + ptrdiff_t{y} * cairo_image_surface_get_stride(image));
    for (int x = 0; x < part.width; ++x) {
      const int fromX = part.x + x, fromY = part.y + y;
      // A part may reach beyond its picture; cairo clears new images, so these dots stay
      // transparent.
      if (!Box{0, 0, picture.width, picture.height}.Holds({fromX, fromY})) continue;
      const uint32_t pixel =
          (*picture.pixels)[static_cast<size_t>(fromY) * static_cast<size_t>(picture.width) +
                            static_cast<size_t>(fromX)];
      const uint32_t alpha = pixel >> 24;
      // Cairo expects colours already multiplied by alpha: 200 at alpha 128 becomes 200 * 128 /
      // 255 = 100.
      const auto part8 = [&](int shift) { return (pixel >> shift & 0xFF) * alpha / 255 << shift; };
      row[x] = alpha << 24 | part8(16) | part8(8) | part8(0);
    }
  }
  cairo_surface_mark_dirty(image);
  if (!isPicture_) NameByContent(image, {part.width, part.height});

  recent_.push_back({picture, part, image});
  const auto pixels = [this] {
    size_t sum = 0;
    for (const RecentPicture& recent : recent_) sum += recent.picture.pixels->size();
    return sum;
  };
  // The newest entry stays however large it is, because its image is returned. Whole pictures are
  // counted, even if only a part was drawn: one of 5000 by 4000 dots exceeds the limit alone and
  // pushes out the others.
  while (recent_.size() > 1 && (recent_.size() > kMostRecent || pixels() > kManyPixels)) {
    cairo_surface_destroy(recent_.front().surface);
    recent_.erase(recent_.begin());
  }
  return image;
}

void CairoSheet::Image(const Picture& picture, Box part, Box place) {
  if (picture.IsEmpty() || part.IsEmpty() || place.IsEmpty()) return;
  Touch();
  cairo_surface_t* const image = SurfaceOf(picture, part);
  if (!image) return;
  cairo_save(page_);
  // Maps the part onto its place: 50 dots drawn 100 wide are scaled by 2. The source is set
  // afterwards because cairo fixes its position by the scale then in force.
  cairo_translate(page_, place.x, place.y);
  cairo_scale(page_, static_cast<double>(place.width) / part.width,
              static_cast<double>(place.height) / part.height);
  cairo_set_source_surface(page_, image, 0, 0);
  // Otherwise its edges are mixed with the background. In a PDF file, this would make a copy with
  // wider edges each time.
  if (isPicture_) cairo_pattern_set_extend(cairo_get_source(page_), CAIRO_EXTEND_PAD);
  cairo_rectangle(page_, 0, 0, part.width, part.height);
  cairo_fill(page_);
  cairo_restore(page_);
}

}  // namespace vlt
