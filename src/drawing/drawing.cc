/*
 * Turns the bytes of one drawing mnemonic into a Drawing. ReadDrawing picks a reader by the kind,
 * and the readers consume one shared DrawingData from front to back, so the order of their calls
 * is the order of the fields. Optional fields come last and are recognised by bytes still being
 * left. The readers don't check for data that ends early; ReadDrawing does that once for all of
 * them after its switch.
 */
#include "drawing/drawing.h"

#include <algorithm>

#include "base/error.h"
#include "drawing/mnemonic_data.h"
#include "drawing/palette.h"
#include "drawing/window_mnemonics.h"

namespace vlt {
namespace {

using namespace window_mnemonic;

constexpr size_t kLongestFontText = 51;

// Reads a drawing's numbers. Throws Error::Position for negative counts.
class DrawingData : public MnemonicData {
 public:
  using MnemonicData::MnemonicData;

  Point Place() {
    const int x = Word();
    return {x, Word()};
  }
  int Count() {
    const int value = Word();
    if (value < 0) Fail(Error::Position);
    return value;
  }
  // The same for a number that may be left out.
  int CountOr(int usual) { return left() > 0 ? Count() : usual; }
};

Rgb ColourNamed(std::string_view name, const Palette& palette) {
  const std::optional<Rgb> colour = palette.Parse(name);
  if (!colour && !IsDefaultColour(name)) Fail(Error::Position);
  return colour.value_or(kBlack);
}

std::vector<Point> ReadPlaces(DrawingData& data) {
  std::vector<Point> places;
  // Asks for one point even if the data is empty, so that a line or polygon without points ends in
  // the error at the end of ReadDrawing.
  do places.push_back(data.Place());
  while (data.left() > 0);
  return places;
}

RoundDrawing ReadRound(DrawingData& data, Outline::Kind kind) {
  RoundDrawing round{.kind = kind, .centre = data.Place(), .radius = data.Word()};
  // Zero counts as left out and keeps the default of 100 percent, so the aspect can be used as a
  // divisor.
  if (const int aspect = data.CountOr(0)) round.aspect = aspect;
  round.start = data.CountOr(0) % 360;
  round.end = data.CountOr(0) % 360;
  // The angles are already reduced, so 0 to 360 arrives here as 0 to 0 and gives the whole
  // ellipse. An arc with equal angles keeps its kind.
  if (kind == Outline::kPie && round.start == round.end) round.kind = Outline::kEllipse;
  return round;
}

Pen ReadPen(DrawingData& data, const Palette& palette, bool byName) {
  Pen pen;
  const int style = data.Count();
  // A number above kDashDotDot becomes a solid line and isn't an error, unlike an unknown mode in
  // ReadPicture.
  pen.style = style <= Pen::kDashDotDot ? static_cast<Pen::Style>(style) : Pen::kSolid;
  // By name, the width must be present because the name follows it. By number, both may be left
  // out and become 1 and palette entry 0. A width of 0 is raised to 1.
  pen.width = std::max(byName ? data.Count() : data.CountOr(1), 1);
  pen.colour = byName ? ColourNamed(data.CountedText(), palette) : palette.At(data.CountOr(0));
  return pen;
}

Brush ReadBrush(DrawingData& data, const Palette& palette, bool byName) {
  const auto colour = [&] {
    return byName ? ColourNamed(data.CountedText(), palette) : palette.At(data.Count());
  };
  Brush brush;
  const int pattern = data.Count();
  brush.pattern =
      pattern <= Brush::kDiagonalCross ? static_cast<Brush::Pattern>(pattern) : Brush::kSolid;
  if (data.left() > 0) brush.colour = colour();
  if (data.left() == 0) return brush;
  brush.second = colour();
  // With a second colour, a pattern of parallel lines becomes a gradient.
  switch (brush.pattern) {
    case Brush::kLevel:
      brush.blend = Brush::kDown;
      break;
    case Brush::kUpright:
      brush.blend = Brush::kToRight;
      break;
    case Brush::kRising:
      brush.blend = Brush::kToLowerRight;
      break;
    case Brush::kFalling:
      brush.blend = Brush::kToUpperRight;
      break;
    default:
      break;
  }
  return brush;
}

std::optional<FontRequest> ReadFont(DrawingData& data) {
  const std::string_view text = data.CountedText();
  if (text.size() > kLongestFontText) Fail(Error::Position);
  FontRequest font = ReadFontText(text, UnknownLetters::kRefused);
  // The number is read even if the text has a size of its own, because letters and angle follow
  // it. The size in the text wins: "Arial,2" gives 200 whatever the number says.
  const int size = data.left() > 0 ? data.Word() : 100;
  if (!font.size) font.size = size;
  if (data.left() > 0) ReadFontLetters(data.CountedText(), UnknownLetters::kRefused, font);
  if (data.left() > 0) font.angle = TurnedOnce(data.Word());
  // Comes after all the reads, so that the data is used up and malformed fields still throw.
  if (text.starts_with('^')) return std::nullopt;
  return font;
}

TextDrawing ReadText(DrawingData& data, uint8_t kind) {
  TextDrawing text{.from = data.Place()};
  if (kind != kTextAtPoint) text.to = data.Place();
  if (text.to == Point()) text.to = text.from;  // no box, even if `from` lies left of the page
  text.text = kind == kLongText ? data.LongText() : data.CountedText();
  if (data.left() > 0) {
    // Only the flags are taken over; a letter such as B is accepted but changes nothing. Without
    // this field the flags stay unset and those of the font hold.
    FontRequest letters;
    ReadFontLetters(data.CountedText(), UnknownLetters::kRefused, letters);
    text.flags = letters.flags;
  }
  return text;
}

PictureDrawing ReadPicture(DrawingData& data) {
  PictureDrawing picture{.from = data.Place(), .to = data.Place()};
  picture.name = data.CountedText();
  const int mode = data.CountOr(PictureDrawing::kCorner);
  if (mode > PictureDrawing::kFitCentre || picture.to.x < picture.from.x ||
      picture.to.y < picture.from.y)
    Fail(Error::Position);
  picture.mode = static_cast<PictureDrawing::Mode>(mode);
  return picture;
}

}  // namespace

bool IsDrawing(uint8_t kind) {
  // A kind accepted here needs a case in ReadDrawing, or it ends in the error of the default
  // branch. A new value between kPicture and kTextAtPoint is accepted without a change here.
  return (kind >= kPicture && kind <= kTextAtPoint) || kind == kText || kind == kFrame ||
         kind == kBrushByName || kind == kPenByName || kind == kLongText;
}

std::optional<Drawing> ReadDrawing(uint8_t kind, std::string_view bytes, const Palette& palette) {
  DrawingData data(bytes);
  Drawing drawing;
  bool drawsNothing = false;
  switch (kind) {
    case kPicture:
      drawing.what = ReadPicture(data);
      break;
    case kLine:
      drawing.what = LineDrawing{ReadPlaces(data)};
      break;
    case kPolygon:
      drawing.what = PolygonDrawing{ReadPlaces(data)};
      break;
    case kRectangle: {
      RectangleDrawing rectangle{.from = data.Place(), .to = data.Place()};
      rectangle.radius = data.CountOr(0);
      drawing.what = rectangle;
      break;
    }
    case kPie:
      drawing.what = ReadRound(data, Outline::kPie);
      break;
    case kCircle:
      drawing.what = ReadRound(data, Outline::kEllipse);
      break;
    case kArc:
      drawing.what = ReadRound(data, Outline::kArc);
      break;
    case kFlood:
      drawing.what = FloodDrawing{data.Place()};
      break;
    case kPen:
    case kPenByName:
      drawing.what = ReadPen(data, palette, kind == kPenByName);
      break;
    case kBrush:
    case kBrushByName:
      drawing.what = ReadBrush(data, palette, kind == kBrushByName);
      break;
    case kFont:
      if (auto font = ReadFont(data))
        drawing.what = *font;
      else
        drawsNothing = true;
      break;
    case kFrame: {
      FrameDrawing frame{.from = data.Place(), .to = data.Place()};
      if (data.left() > 0) frame.bevel = data.Word();
      if (data.left() > 0) frame.caption = data.CountedText();
      drawing.what = frame;
      break;
    }
    case kTextAtPoint:
    case kText:
    case kLongText: {
      TextDrawing text = ReadText(data, kind);
      // Must be asked before the next line moves the text away.
      drawsNothing = text.text.empty();
      drawing.what = std::move(text);
      break;
    }
    default:
      Fail(Error::Position);
  }
  // Catches data that ended early as well as bytes left over. It stands before the nullopt, so
  // malformed data throws even if nothing would be drawn.
  if (data.missing || data.left() > 0) Fail(Error::Position);
  if (drawsNothing) return std::nullopt;
  return drawing;
}

}  // namespace vlt
