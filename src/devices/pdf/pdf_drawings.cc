// The drawings of a PDF file: paths, filled and with an outline, and pictures.
#include <algorithm>
#include <cmath>

#include "base/bytes.h"
#include "base/error.h"
#include "base/text.h"
#include "channels/named_pictures.h"
#include "devices/pdf/pdf_writer.h"
#include "drawing/palette.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

constexpr double kPi = 3.14159;

template <typename... Cases>
struct ByKind : Cases... {
  using Cases::operator()...;
};

int PointsOf(int units, const PageState& state) {
  return static_cast<int>(int64_t{units} * state.fineCellWidth / 16000);
}
Point PointsOf(Point units, const PageState& state) {
  return {PointsOf(units.x, state), PointsOf(units.y, state)};
}

// The size and the number of colours stand in the marker that begins the frame.
struct JpegFrame {
  int width = 0, height = 0, colours = 3;
};
JpegFrame FrameOf(std::string_view bytes) {
  constexpr uint8_t kMark = 0xFF;
  const auto byte = [&](size_t at) {
    return at < bytes.size() ? static_cast<uint8_t>(bytes[at]) : 0;
  };
  if (byte(0) != kMark || byte(1) != 0xD8) Fail(Error::Cancelled);
  for (size_t at = 2; at + 9 < bytes.size();) {
    const uint8_t kind = byte(at + 1);
    if (byte(at) != kMark || kind == 0xD9) break;
    const bool isFrame =
        kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
    if (isFrame)
      return {ReadBig<uint16_t>(&bytes[at + 7]), ReadBig<uint16_t>(&bytes[at + 5]), byte(at + 9)};
    at += 2 + size_t{ReadBig<uint16_t>(&bytes[at + 2])};
  }
  Fail(Error::Cancelled);
}

bool IsJpeg(std::string_view name) {
  return EndsIgnoringCase(name, ".jpg") || EndsIgnoringCase(name, ".jpeg");
}

}  // namespace

void PdfWriter::Draw(uint8_t kind, std::string_view data, const PageState& state) {
  std::optional<Drawing> drawing = ReadDrawing(kind, data, state.palette);
  if (!drawing) return;
  StartPage();
  std::visit(ByKind{
                 [&](const Pen& pen) { pen_ = pen; },
                 [&](const Brush& brush) {
                   fills_ = brush.pattern != Brush::kHollow;
                   fill_ = brush.colour;
                 },
                 [&](const FontWish& font) {
                   const FontPlace place = {.lineHeight = static_cast<int>(drawnFont_.height),
                                            .usual = drawnFont_};
                   drawnFont_ = MakeFont(font, place, drawnFont_);
                   font_ = font;
                   hasFont_ = true;
                 },
                 [&](const LineDrawing& line) {
                   for (size_t i = 1; i < line.places.size(); ++i)
                     DrawLine(PointsOf(line.places[i - 1], state), PointsOf(line.places[i], state));
                 },
                 [&](const PolygonDrawing& polygon) { DrawPolygon(polygon.places, state); },
                 [&](const RectangleDrawing& r) {
                   DrawRectangle(PointsOf(r.from, state), PointsOf(r.to, state));
                 },
                 [&](const RoundDrawing& round) { DrawRound(round, state); },
                 [&](const TextDrawing& text) { DrawTextBox(text, state); },
                 [&](const PictureDrawing& picture) { DrawPicture(picture, state); },
                 [](const FloodDrawing&) { Fail(Error::Position); },
                 [](const FrameDrawing&) { Fail(Error::Position); },
             },
             drawing->what);
}

// Paths
// -------------------------------------------------------------------------------------------------

void PdfWriter::BeginPath() {
  Add("q");
  Add(pen_.style == Pen::kNone   ? "[0 10]0 d"
      : pen_.style == Pen::kDash ? "[3]0 d"
      : pen_.style == Pen::kDot  ? "[1 2]0 d"
                                 : "[]0 d");
}

void PdfWriter::FinishPath(bool fills) {
  Add(ColourOperands(fill_) + " rg");
  if (pen_.style == Pen::kNone) {
    Add(fills ? "f" : "n");
  } else {
    Add(ColourOperands(pen_.colour) + " RG");
    Add(Decimals(pen_.width / 2.0, 6) + " w");
    Add(fills ? "b" : "S");
  }
  Add("Q");
}

void PdfWriter::DrawLine(Point from, Point to) {
  BeginPath();
  Add(Operation({X(from.x), Y(from.y)}, "m"));
  Add(Operation({X(to.x), Y(to.y)}, "l"));
  FinishPath(fills_);
}

void PdfWriter::DrawPolygon(const std::vector<Point>& places, const PageState& state) {
  if (places.size() < 2) return;
  BeginPath();
  for (size_t i = 0; i < places.size(); ++i) {
    const Point at = PointsOf(places[i], state);
    Add(Operation({X(at.x), Y(at.y)}, i == 0 ? "m" : "l"));
  }
  FinishPath(fills_);
}

void PdfWriter::DrawRectangle(Point from, Point to) {
  BeginPath();
  Add(Operation({X(from.x), Y(from.y), to.x - from.x, from.y - to.y}, "re"));
  FinishPath(fills_);
}

void PdfWriter::Fill(Box place, Rgb colour) {
  StartPage();
  Add("q " + ColourOperands(colour) + " rg");
  Add(Operation({X(place.x), Y(place.bottom()), place.width, place.height}, "re f Q"));
}

void PdfWriter::DrawRound(const RoundDrawing& round, const PageState& state) {
  const Point centre = PointsOf(round.centre, state);
  const int radius = PointsOf(round.radius, state);
  const bool isWhole = round.kind == Outline::kEllipse || round.start == round.end;
  if (round.kind == Outline::kArc && pen_.style == Pen::kNone) return;
  if (!isWhole) return DrawSlice(centre, radius, round);
  const int across = radius * round.aspect / 100, up = radius * 100 / round.aspect;
  const int x = X(centre.x), y = Y(centre.y);
  BeginPath();
  Add(Operation({x + across, y}, "m"));
  Add(Operation({x + across, y + up, x, y + up}, "v"));
  Add(Operation({x - across, y + up, x - across, y}, "v"));
  Add(Operation({x - across, y - up, x, y - up}, "v"));
  Add(Operation({x + across, y - up, x + across, y}, "v"));
  FinishPath(fills_ && round.kind != Outline::kArc);
}

// A pie, with its lines to the centre, or an arc; in curves of 90 degrees at most.
void PdfWriter::DrawSlice(Point centre, int radius, const RoundDrawing& round) {
  const double aspect = round.aspect / 100.0;
  const auto at = [&](double angle, double distance) {
    return Point{static_cast<int>(X(centre.x) + std::cos(angle * kPi / 180) * distance * aspect),
                 static_cast<int>(Y(centre.y) + std::sin(angle * kPi / 180) * distance / aspect)};
  };
  const bool isPie = round.kind == Outline::kPie;
  const int end = round.end < round.start ? round.end + 360 : round.end;
  const Point first = at(round.start, radius);
  BeginPath();
  if (isPie) Add(Operation({X(centre.x), Y(centre.y)}, "m"));
  Add(Operation({first.x, first.y}, isPie ? "l" : "m"));
  for (int from = round.start; from < end;) {
    const int step = std::min(end - from, 90);
    const Point bend = at(from + step / 2.0, radius / std::cos(step / 2.0 * kPi / 180));
    const Point to = at(from + step, radius);
    Add(Operation({bend.x, bend.y, to.x, to.y}, "y"));
    from += step;
  }
  if (isPie) Add(Operation({X(centre.x), Y(centre.y)}, "l"));
  FinishPath(isPie && fills_);
}

void PdfWriter::DrawTextBox(const TextDrawing& text, const PageState& state) {
  const Point from = PointsOf(text.from, state), to = PointsOf(text.to, state);
  const TextFlags flags = text.flags.value_or(font_.flags);
  DrawText({.box = {from.x, from.y, std::max(to.x - from.x, 0), std::max(to.y - from.y, 0)},
            .text = text.text,
            .look = {.font = drawnFont_,
                     .colour = state.palette.At(ShownForeground(state.look)),
                     .filled = flags.filled,
                     .behind = state.palette.At(ShownBackground(state.look))},
            .flags = flags});
}

// Pictures
// -------------------------------------------------------------------------------------------------

PdfWriter::StoredPicture PdfWriter::StoreJpeg(const std::string& path) const {
  StoredPicture stored{.bytes = ReadWholeFile(path)};
  const JpegFrame frame = FrameOf(stored.bytes);
  stored.width = frame.width;
  stored.height = frame.height;
  stored.lines = {frame.colours == 1   ? "/ColorSpace /DeviceGray"
                  : frame.colours == 4 ? "/ColorSpace /DeviceCMYK"
                                       : "/ColorSpace /DeviceRGB",
                  "/BitsPerComponent 8"};
  // Programs that write four colours store them the other way round.
  if (frame.colours == 4) stored.lines.push_back("/Decode [1 0 1 0 1 0 1 0]");
  stored.lines.push_back("/Filter /DCTDecode");
  return stored;
}

// Each colour is stored as its difference from the one to the left, which is compressed better.
PdfWriter::StoredPicture PdfWriter::StorePixels(const Picture& picture) {
  StoredPicture stored{.picture = picture, .width = picture.width, .height = picture.height};
  std::string rows;
  rows.reserve(picture.pixels->size() * 3);
  const uint32_t* pixel = picture.pixels->data();
  for (int y = 0; y < picture.height; ++y) {
    uint32_t before[3] = {};
    for (int x = 0; x < picture.width; ++x, ++pixel) {
      const uint32_t alpha = *pixel >> 24;
      for (int i = 0; i < 3; ++i) {
        const uint32_t part = ((*pixel >> (16 - 8 * i) & 0xFF) * alpha + 255 * (255 - alpha)) / 255;
        rows += static_cast<char>(part - before[i]);
        if (options_.compresses) before[i] = part;
      }
    }
  }
  stored.lines = {"/ColorSpace /DeviceRGB", "/BitsPerComponent 8"};
  if (options_.compresses) {
    stored.lines.push_back("/Filter /FlateDecode");
    stored.lines.push_back("/DecodeParms << /Predictor 2 /Colors 3 /Columns " +
                           std::to_string(picture.width) + ">>");
  }
  stored.bytes = options_.compresses ? Compressed(rows) : std::move(rows);
  return stored;
}

// A picture is what it was when it was drawn: the same name counts as the same picture while its file stays as
// it is.
const PdfWriter::StoredPicture& PdfWriter::Store(const std::string& name, size_t& number) {
  StoredPicture stored;
  if (IsJpeg(name)) {
    const std::string path = FindPictureFile(in_, name);
    const std::string version = path + "," + FileVersion(path);
    const auto known = std::ranges::find(pictures_, version, &StoredPicture::name);
    number = static_cast<size_t>(known - pictures_.begin()) + 1;
    if (known != pictures_.end()) return *known;
    stored = StoreJpeg(path);
    stored.name = version;
  } else {
    const Picture picture = FindPicture(in_, name, {.scale = 3});
    const auto known = std::ranges::find_if(
        pictures_, [&](const StoredPicture& s) { return s.picture.pixels == picture.pixels; });
    number = static_cast<size_t>(known - pictures_.begin()) + 1;
    if (known != pictures_.end()) return *known;
    stored = StorePixels(picture);
  }
  std::vector<std::string> lines = {"<< /Type /XObject", "/Subtype /Image",
                                    "/Width " + std::to_string(stored.width),
                                    "/Height " + std::to_string(stored.height)};
  lines.insert(lines.end(), stored.lines.begin(), stored.lines.end());
  lines.push_back("/Length " + std::to_string(stored.bytes.size()));
  lines.push_back("/Name /Im" + std::to_string(number));
  lines.push_back(">>");
  stored.lines = std::move(lines);
  return pictures_.emplace_back(std::move(stored));
}

void PdfWriter::DrawPicture(const PictureDrawing& drawing, const PageState& state) {
  const Point from = PointsOf(drawing.from, state), to = PointsOf(drawing.to, state);
  const Box box = {from.x, from.y, to.x - from.x, to.y - from.y};
  if (box.IsEmpty() || drawing.name.empty()) return;
  size_t number = 0;
  const StoredPicture& picture = Store(drawing.name, number);
  const double scale = picture.picture.IsEmpty() ? 1 : picture.picture.scale;
  const double width = picture.width / scale, height = picture.height / scale;
  const auto draw = [&](double w, double h, double x, double y) {
    Add("q " + Decimals(w, 6) + " 0 0 " + Decimals(h, 6) + " " +
        Operation({static_cast<int>(X(0) + x), static_cast<int>(Y(0) - y - h)}, "cm"));
    Add("/Im" + std::to_string(number) + " Do");
    Add("Q");
  };
  const double fit = std::min(box.width / width, box.height / height);
  switch (drawing.mode) {
    case PictureDrawing::kCorner:
      return draw(width, height, box.x, box.y);
    case PictureDrawing::kCentre:
      return draw(width, height, box.x + (box.width - width) / 2,
                  box.y + (box.height - height) / 2);
    case PictureDrawing::kTile:
      for (int row = 0; row < static_cast<int>(box.height / height); ++row)
        for (int column = 0; column < static_cast<int>(box.width / width); ++column)
          draw(width, height, box.x + column * width, box.y + row * height);
      return;
    case PictureDrawing::kFit:
      return draw(width * fit, height * fit, box.x, box.y);
    case PictureDrawing::kFitCentre:
      return draw(width * fit, height * fit, box.x + (box.width - width * fit) / 2,
                  box.y + (box.height - height * fit) / 2);
    default:
      return draw(box.width, box.height, box.x, box.y);
  }
}

}  // namespace vlt
