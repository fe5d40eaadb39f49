/*
 * Carries out drawings one by one on a canvas. Draw sorts them by kind: a pen, brush or font
 * merely changes the state kept here, while the others have their units turned into canvas points
 * by place_ and are painted with that state. Bounds, Inked and Covered work out areas from the
 * same state without painting, so they must be asked before a later pen, brush or font is drawn.
 * Text may narrow the canvas's clip for a moment, and region_ is what it returns to afterwards.
 */
#include "drawing/painter.h"

#include <algorithm>
#include <cmath>

#include "base/characters.h"
#include "drawing/by_kind.h"
#include "drawing/palette.h"
#include "drawing/pictures.h"
#include "drawing/text.h"

namespace vlt {
namespace {

constexpr int kFrameCorner = 4;    // the radius of round frames
constexpr int kFocusDistance = 2;  // between a text and the frame around it
constexpr int kEverywhere = 32000;
constexpr int kDash = 17, kGap = 7;  // of wide pens

constexpr Brush kHollowBrush = {};

// Each point counts as a box of one by one, so that a level or upright line still has an area.
Box BoxAround(std::span<const Point> points) {
  Box box;
  for (Point p : points) box = box.Around({p.x, p.y, 1, 1});
  return box;
}

// A negative distance shrinks the box: by -1, a width of 10 becomes 8.
Box Widened(Box box, int by) {
  return {box.x - by, box.y - by, box.width + 2 * by, box.height + 2 * by};
}

// Each segment of the line begins with a new dash, so that its corners show.
void DrawWideDashes(Canvas& canvas, std::span<const Point> points, Pen pen) {
  // The dashes are cut here as separate strokes, so each must itself be drawn with a solid pen.
  pen.style = Pen::kSolid;
  for (size_t i = 1; i < points.size(); ++i) {
    const Point from = points[i - 1], to = points[i];
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    const auto at = [&](double distance) {
      const double part = distance / length;
      // Floor after adding a half rounds the same way on both sides of zero; a bare cast would
      // round negative coordinates towards zero.
      return Point{static_cast<int>(std::floor(from.x + part * (to.x - from.x) + 0.5)),
                   static_cast<int>(std::floor(from.y + part * (to.y - from.y) + 0.5))};
    };
    // A segment of length 60 gets dashes at 0, 24 and 48, the last one cut off at 60. A segment
    // without length skips the loop, so at() never divides by zero.
    for (double begin = 0; begin < length; begin += kDash + kGap) {
      const Point dash[] = {at(begin), at(std::min(begin + kDash, length))};
      canvas.Lines(dash, pen);
    }
  }
}

void DrawFocus(Canvas& canvas, Box around, Rgb colour) {
  // The frame is wider than the text by the distance on the left and right but keeps its height.
  canvas.Shape({.box = {around.x - kFocusDistance, around.y, around.width + 2 * kFocusDistance,
                        around.height}},
               {.style = Pen::kDot, .colour = colour}, kHollowBrush);
}

// Returns the shift that aligns a number in a proportional font: all that precedes the decimal
// point ends where as many cells do.
int AlignedShift(Canvas& canvas, std::string_view number, const Font& font, char decimalPoint,
                 double cellWidth) {
  size_t whole = number.find(decimalPoint);
  if (whole == number.npos) {
    // Without a decimal point the whole part ends after the last digit, so that a sign or letters
    // behind the number, as in "12-", stand to the right of the aligned digits.
    whole = number.size();
    while (whole > 0 && !IsDigit(number[whole - 1])) --whole;
  }
  // With cells of 8 points and "12.50", two characters precede the point and should end at 16; if
  // they measure 11, the number moves 5 to the right.
  return static_cast<int>(static_cast<double>(whole) * cellWidth) -
         canvas.Measure(number.substr(0, whole), font).width;
}

}  // namespace

// The place is copied, but its canvas and palette are plain pointers, so both must outlive the
// painter.
Painter::Painter(const DrawingPlace& place) : place_(place) {
  Reset();
}

void Painter::Reset() {
  pen_ = {};
  brush_ = {.pattern = Brush::kSolid, .colour = kWhite};
  // The font is a copy: after Move it stays as it was until the next Reset or font drawing. The
  // region is not touched here.
  font_ = place_.fonts.usual;
  textFlags_ = place_.textFlags;
}

void Painter::KeepInside(Box region) {
  // Remembered as well as passed on, because boxed and turned texts set a clip of their own and
  // need this one to restore it.
  region_ = region;
  place_.canvas->Clip(region);
}

bool Painter::IsOnOwnGround(Box place) const {
  if (!place_.own) return false;
  const Rgb ground = ShownColours(*place_.palette, *place_.own).own().ground;
  // The right and bottom of a box lie just outside it, hence one less for the last points inside.
  const int right = place.right() - 1, bottom = place.bottom() - 1;
  int seen = 0, own = 0;
  for (Point point : {Point{place.x, place.y},
                      {right, place.y},
                      {place.x, bottom},
                      {right, bottom},
                      {place.x + place.width / 2, place.y + place.height / 2}}) {
    const std::optional<Rgb> colour = place_.canvas->At(point);
    // Points whose colour the canvas can't tell count neither for nor against.
    seen += colour.has_value();
    own += colour == ground;
  }
  // More than half of the known points must match: three of five, or three of four. If none is
  // known the answer is false.
  return 2 * own > seen;
}

Box Painter::Draw(const Drawing& drawing, bool isOnOwnGround) {
  // The flag is set only when the window has colours of its own, and ShownPen relies on that when
  // it dereferences place_.own.
  isOnOwnGround_ = isOnOwnGround && place_.own;
  Box flooded;
  std::visit(ByKind{
                 [&](const Pen& pen) { pen_ = pen; },
                 [&](const Brush& brush) { brush_ = brush; },
                 [&](const FontRequest& font) {
                   // The font in force goes in as well, because a request may leave out the face
                   // and keep the current one. The flags, in contrast, are replaced as a whole, so
                   // those of the previous font do not linger.
                   font_ = MakeFont(font, place_.fonts, font_);
                   textFlags_ = font.flags;
                 },
                 [&](const LineDrawing& line) { DrawLines(PointsOf(line.places)); },
                 [&](const PolygonDrawing& polygon) { DrawPolygon(PointsOf(polygon.places)); },
                 [&](const RectangleDrawing& rectangle) { DrawShape(OutlineOf(rectangle)); },
                 [&](const RoundDrawing& round) { DrawShape(OutlineOf(round)); },
                 [&](const FloodDrawing& flood) { flooded = DrawFlood(place_.At(flood.at)); },
                 [&](const FrameDrawing& frame) { DrawFrame(frame, drawing); },
                 [&](const TextDrawing& text) { DrawText(text, drawing); },
                 [&](const PictureDrawing& picture) {
                   DrawPicture(*place_.canvas, picture.picture, BoxOf(picture), picture.mode);
                 },
             },
             drawing.what);
  return flooded;
}

Box Painter::Bounds(const Drawing& drawing) const {
  const int edge = pen_.width;  // the ends of diagonal lines stand out by more than half of it
  return std::visit(
      ByKind{
          [](const Pen&) { return Box(); },
          [](const Brush&) { return Box(); },
          [](const FontRequest&) { return Box(); },
          [&](const LineDrawing& line) { return Widened(BoxAround(PointsOf(line.places)), edge); },
          [&](const PolygonDrawing& polygon) {
            return Widened(BoxAround(PointsOf(polygon.places)), edge);
          },
          [&](const RectangleDrawing& r) { return Widened(BoxOf(r.from, r.to), edge); },
          [&](const RoundDrawing& round) { return Widened(OutlineOf(round).box, edge); },
          [&](const FloodDrawing&) {
            // How far a flood runs depends on what is already on the canvas, so a very large box
            // stands for its unknown extent.
            return Box{0, 0, kEverywhere, kEverywhere};
          },
          [&](const FrameDrawing& frame) { return FrameBounds(frame); },
          [&](const TextDrawing& text) { return TextBounds(text); },
          [&](const PictureDrawing& picture) { return BoxOf(picture.from, picture.to); },
      },
      drawing.what);
}

Box Painter::Inked(const Drawing& drawing) const {
  // Half of the pen's width lies outside the outline: a pen of 3 adds 1 on each side, where Bounds
  // allows for the full 3.
  if (const auto* r = std::get_if<RectangleDrawing>(&drawing.what))
    return Widened(BoxOf(r->from, r->to), pen_.width / 2);
  // TextBounds always includes room for a focus frame; without a frame that margin is taken off
  // again.
  if (const auto* text = std::get_if<TextDrawing>(&drawing.what);
      text && !text->flags.value_or(textFlags_).framed)
    return Widened(TextBounds(*text), -kFocusDistance);
  if (const auto* flood = std::get_if<FloodDrawing>(&drawing.what)) {
    const Point at = place_.At(flood->at);
    return {at.x, at.y, 1, 1};
  }
  return Bounds(drawing);
}

Box Painter::Covered(const Drawing& drawing) const {
  if (const auto* r = std::get_if<RectangleDrawing>(&drawing.what)) {
    // A hollow inside or round corners let the ground show, so nothing is claimed as hidden.
    if (brush_.pattern == Brush::kHollow || r->radius > 0) return {};
    // Something may still show between the dashes of the edge.
    return Widened(BoxOf(r->from, r->to), pen_.style > Pen::kSolid ? -1 : 0);
  }
  const auto* picture = std::get_if<PictureDrawing>(&drawing.what);
  const bool fills = picture && (picture->mode == PictureDrawing::kStretch ||
                                 picture->mode == PictureDrawing::kStretchSmooth);
  if (!fills || !picture->picture.IsOpaque()) return {};
  // This overload returns the place after its height has been corrected, so the strips that a
  // picture leaves free above and below are not claimed as covered.
  return BoxOf(*picture);
}

// Shapes
// -------------------------------------------------------------------------------------------------

std::vector<Point> Painter::PointsOf(const std::vector<Point>& places) const {
  std::vector<Point> points;
  for (Point place : places) points.push_back(place_.At(place));
  return points;
}

Box Painter::BoxOf(Point from, Point to) const {
  const Point a = place_.At(from), b = place_.At(to);
  // The corners may come in any order. The far one is not included: from 10 to 30 gives a width of
  // 20.
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(b.x - a.x), std::abs(b.y - a.y)};
}

// A picture that fills its place keeps its proportions where lines are further apart than their
// letters are high.
Box Painter::BoxOf(const PictureDrawing& picture) const {
  Box box = BoxOf(picture.from, picture.to);
  const bool fills =
      picture.mode == PictureDrawing::kStretch || picture.mode == PictureDrawing::kStretchSmooth;
  if (!fills || place_.stretch <= 1) return box;
  // With a stretch of 1.5, a place 60 high yields a picture 40 high, moved down by 10 to stay in
  // the middle. The width is unchanged.
  const int height = static_cast<int>(std::lround(box.height / place_.stretch));
  return {box.x, box.y + (box.height - height) / 2, box.width, height};
}

Pen Painter::ShownPen() const {
  Pen pen = pen_;
  // Floods use this same colour as their limit, so lines and floods must both get it from here to
  // match.
  if (isOnOwnGround_) pen.colour = ShownColours(*place_.palette, *place_.own).Line(pen.colour);
  return pen;
}

Outline Painter::OutlineOf(const RectangleDrawing& rectangle) const {
  return {.kind = Outline::kRectangle,
          .box = BoxOf(rectangle.from, rectangle.to),
          .radius = place_.Across(rectangle.radius)};
}

Outline Painter::OutlineOf(const RoundDrawing& round) const {
  const Point centre = place_.At(round.centre);
  // The aspect is a percentage that widens one axis and shortens the other: a radius of 50 points
  // in both directions at 200 gives 100 across and 25 down. It must not be 0, as the height is
  // divided by it.
  const int across = static_cast<int>(int64_t{place_.Across(round.radius)} * round.aspect / 100);
  const int down = place_.Down(round.radius) * 100 / round.aspect;
  return {.kind = round.kind,
          .box = {centre.x - across, centre.y - down, 2 * across, 2 * down},
          .start = static_cast<double>(round.start),
          .end = static_cast<double>(round.end)};
}

void Painter::DrawLines(std::span<const Point> points) const {
  // A wide dashed pen is cut into dashes here unless the place keeps the canvas's own; everything
  // else goes to the canvas in one call.
  if (pen_.width > 1 && pen_.style > Pen::kSolid && !place_.keepsDashes)
    DrawWideDashes(*place_.canvas, points, ShownPen());
  else if (pen_.style != Pen::kNone)
    place_.canvas->Lines(points, ShownPen());
}

void Painter::DrawShape(const Outline& outline) const {
  // A box without extent draws nothing, not even its edge. An arc is open and therefore gets no
  // filling.
  if (outline.box.IsEmpty()) return;
  place_.canvas->Shape(outline, ShownPen(), outline.kind == Outline::kArc ? kHollowBrush : brush_);
}

// A hollow polygon is drawn as a closed line, which also dashes a wide pen.
void Painter::DrawPolygon(std::vector<Point> points) const {
  if (brush_.pattern != Brush::kHollow)
    return place_.canvas->Shape({.kind = Outline::kPolygon, .points = std::move(points)},
                                ShownPen(), brush_);
  // Repeating the first point closes the line, so there must be at least one point. The vector is
  // the method's own copy and may grow.
  points.push_back(points.front());
  DrawLines(points);
}

// The fill ends at lines of the pen's colour, as that is shown on this ground.
Box Painter::DrawFlood(Point at) const {
  if (brush_.pattern == Brush::kHollow) return {};
  Brush brush = brush_;
  // The change is made to a copy, so shapes drawn later still have their gradient.
  brush.blend = Brush::kNoBlend;  // only shapes have gradients
  return place_.canvas->Flood(at, ShownPen().colour, brush);
}

// Frames
// -------------------------------------------------------------------------------------------------

void Painter::DrawFrame(const FrameDrawing& frame, const Drawing& drawing) const {
  Box box = BoxOf(frame.from, frame.to);
  const int cell = static_cast<int>(place_.cellWidth), halfCell = cell / 2,
            halfLine = place_.lineHeight() / 2;
  if (frame.bevel == 0 &&
      !frame.caption.empty()) {  // the caption needs space of its own inside the place
    // Moves the frame inwards by half a cell, and below by half a line, so that its upper line
    // runs through the middle of the caption. A side of 0 stands for a single line and is left
    // alone, as it would become negative.
    if (box.width > 0) box.x += halfCell, box.width -= 2 * halfCell;
    if (box.height > 0) box.y += halfLine, box.height -= 2 * halfLine;
  }
  if (frame.bevel == 0)
    DrawEngraved(box);
  else
    DrawBevel(box, frame.bevel);
  if (frame.caption.empty()) return;
  // The filled background hides the piece of frame behind the caption, so the frame has to be
  // drawn first. The caption takes the usual font, whatever font was chosen for texts.
  TextLook look = LookOf(drawing, {.filled = true});
  look.font = place_.fonts.usual;
  // Round frames push the caption one cell further, clear of the curved corner.
  const Point at = {box.x + halfCell + (place_.roundFrames ? cell : 0),
                    box.y - place_.fonts.lineHeight / 2};
  DrawLine(*place_.canvas, at, frame.caption, look, place_.textFlags.hotLetters);
}

// A caption may be wider than its frame.
Box Painter::FrameBounds(const FrameDrawing& frame) const {
  Box box = BoxOf(frame.from, frame.to);
  // The light line of a thin frame is drawn one point beside the dark one and may lie outside the
  // place.
  if (frame.caption.empty()) return Widened(box, 1);
  const int caption = place_.canvas->Measure(frame.caption, place_.fonts.usual).width;
  // Two cells are the furthest a caption can start from the left: half a cell of inset, half a
  // cell before the text and one for a round corner. The margin added below covers a caption that
  // rises above its frame.
  box.width = std::max(box.width, caption + 2 * static_cast<int>(place_.cellWidth));
  return Widened(box, place_.lineHeight() / 2 + 1);
}

// Draws a dark line and a light one beside it. A frame thinner than a cell or a line is a single
// line.
void Painter::DrawEngraved(Box box) const {
  const bool isUpright = box.width < place_.cellWidth, isLevel = box.height < place_.lineHeight();
  const Pen pens[] = {{.colour = place_.shadow}, {.colour = place_.light}};
  for (int i = 0; i < 2; ++i) {
    if (isUpright || isLevel) {
      // The second pass moves the line by one point both ways and draws it in the light colour. If
      // the box is thin in both directions, the upright line wins.
      const Point middle = {box.x + box.width / 2 + i, box.y + box.height / 2 + i};
      const Point line[] = {
          isUpright ? Point{middle.x, box.y} : Point{box.x, middle.y},
          isUpright ? Point{middle.x, box.bottom() - 1} : Point{box.right() - 1, middle.y}};
      place_.canvas->Lines(line, pens[i]);
    } else {
      // Each rectangle is one smaller than the box so that the shifted one still fits: with a
      // width of 20, the dark one starts at 0 and the light one at 1, and neither needs more than
      // the 20.
      place_.canvas->Shape({.box = {box.x + i, box.y + i, box.width - 1, box.height - 1},
                            .radius = place_.roundFrames ? kFrameCorner : 0},
                           pens[i], kHollowBrush);
    }
  }
}

void Painter::DrawBevel(Box box, int depth) const {
  Pen lower = {.colour = place_.shadow}, upper = {.colour = place_.light};
  // A positive depth has light at the top and left and looks raised; a negative one swaps the pens
  // and looks sunken.
  if (depth < 0) std::swap(lower, upper);
  // Draws one ring for each point of depth, each inside the last, and stops early when a small box
  // is used up.
  for (int i = 0; i < std::abs(depth) && !box.IsEmpty(); ++i, box = Widened(box, -1)) {
    const int right = box.right() - 1, bottom = box.bottom() - 1;
    const Point lowerEdge[] = {{box.x, bottom}, {right, bottom}, {right, box.y}};
    const Point upperEdge[] = {{box.x, bottom}, {box.x, box.y}, {right, box.y}};
    place_.canvas->Lines(lowerEdge, lower);
    place_.canvas->Lines(upperEdge, upper);
  }
}

// Texts
// -------------------------------------------------------------------------------------------------

// A text without a second corner has no width.
Box Painter::BoxOf(const TextDrawing& text) const {
  const Point at = place_.At(text.from);
  // A coordinate of 0 in the second corner means that it was not given. A corner to the left of or
  // above the first also ends up with no size, since the box is not turned round as for shapes.
  const Point end = {text.to.x ? place_.X(text.to.x) : at.x,
                     text.to.y ? place_.Y(text.to.y) : at.y};
  // The text stands level with printed text.
  return {at.x, at.y + (place_.lineHeight() - place_.fonts.lineHeight) / 2,
          std::max(end.x - at.x, 0), std::max(end.y - at.y, 0)};
}

TextLook Painter::LookOf(const Drawing& drawing, const TextFlags& flags) const {
  TextLook look{.font = font_,
                .colour = place_.palette->At(ShownForeground(drawing.look)),
                .filled = flags.filled,
                .behind = place_.palette->At(ShownBackground(drawing.look))};
  if (!place_.own) return look;
  const ShownColours colours(*place_.palette, *place_.own);
  // A filled text brings its own ground, so both colours come as a pair. An unfilled one on the
  // window's ground has just its letters adjusted, and anywhere else the palette's colours stay as
  // they are.
  if (flags.filled) {
    const ColourPair pair = colours.Of(drawing.look);
    look.colour = pair.text, look.behind = pair.ground;
  } else if (isOnOwnGround_) {
    look.colour = colours.Text(drawing.look);
  }
  return look;
}

void Painter::DrawText(const TextDrawing& text, const Drawing& drawing) const {
  const TextFlags flags = text.flags.value_or(textFlags_);
  const TextLook look = LookOf(drawing, flags);
  // Turned text has a layout of its own and ignores alignment and wrapping, so the angle is
  // checked first. TextBounds repeats these decisions and has to be changed along with them.
  if (font_.angle) return DrawTurnedText(text, look, flags);
  const Box box = BoxOf(text);
  if (flags.aligned || box.width == 0)
    DrawFreeText(text.text, {box.x, box.y}, look, flags, drawing.decimalPoint);
  else
    DrawBoxedText(text.text, box, look, flags);
}

void Painter::DrawFreeText(const std::string& text, Point at, const TextLook& look,
                           const TextFlags& flags, char decimalPoint) const {
  Canvas& canvas = *place_.canvas;
  if (flags.aligned) at.x += AlignedShift(canvas, text, font_, decimalPoint, place_.cellWidth);
  // Measured as shown, without the marks of hot letters, while DrawLine receives the marked text
  // and the flag. With a width of 40 at 100, centred text starts at 80 and text to the right at
  // 60.
  const Size size = canvas.Measure(ShownText(text, flags), font_);
  if (flags.centred)
    at.x -= size.width / 2;
  else if (flags.right)
    at.x -= size.width;
  DrawLine(canvas, at, text, look, flags.hotLetters);
  if (flags.framed) DrawFocus(canvas, {at.x, at.y, size.width, size.height}, look.colour);
}

void Painter::DrawBoxedText(const std::string& text, Box box, const TextLook& look,
                            const TextFlags& flags) const {
  Canvas& canvas = *place_.canvas;
  // The lines are views of the text, not copies, so the string must stay alive until they are
  // drawn.
  std::vector<std::string_view> lines = {text};
  if (flags.wrapped) lines = BreakText(canvas, text, font_, box.width, flags);
  const int lineHeight = canvas.Measure(" ", font_).height;
  const int height = lineHeight * static_cast<int>(lines.size());
  if (box.height == 0) box.height = height;

  // An empty region means everywhere, so it must not be intersected with the box, which would
  // leave nothing to draw in.
  const Box inside = region_.IsEmpty() ? box : box.Common(region_);
  // An empty clip would lift the restriction instead of hiding the text, hence the return before
  // Clip.
  if (inside.IsEmpty()) return;
  canvas.Clip(inside);
  Box focus = {box.x, box.y, box.width, lineHeight};
  // Two lines of 16 in a box 50 high start 9 below its top. If the lines are higher than the box,
  // the offset is negative and the clip cuts off both ends.
  Point at = {box.x, flags.centred ? box.y + (box.height - height) / 2 : box.y};
  int widest = 0;
  for (std::string_view line : lines) {
    const int width = canvas.Measure(ShownText(line, flags), font_).width;
    widest = std::max(widest, width);
    at.x = flags.centred ? box.x + (box.width - width) / 2
           : flags.right ? box.right() - width
                         : box.x;
    DrawLine(canvas, at, line, look, flags.hotLetters);
    at.y += lineHeight;
  }
  // After the loop, at.y is just below the last line, so subtracting the height leads back to the
  // top of the first.
  if (flags.centred) focus = {box.x + (box.width - widest) / 2, at.y - height, widest, height};
  // The outer clip must be back before the focus is drawn, since its sides lie outside the box.
  canvas.Clip(region_);
  if (flags.framed) DrawFocus(canvas, focus.Common(box), look.colour);
}

void Painter::DrawTurnedText(const TextDrawing& text, const TextLook& look,
                             const TextFlags& flags) const {
  Canvas& canvas = *place_.canvas;
  const Box box = BoxOf(text);
  const Size size = canvas.Measure(text.text, font_);
  Box bounds = TurnedBounds({box.x, box.y, size.width, size.height}, font_.angle);
  Point at = {box.x, box.y};
  Box inside = region_;
  if (!box.IsEmpty()) {
    // Centring applies at 90, 180 and 270 degrees. At other angles the text starts at the corner
    // of its box.
    const bool isCentred = flags.centred && font_.angle % 90 == 0;
    if (isCentred) {
      const Point move = {box.x + (box.width - bounds.width) / 2 - bounds.x,
                          box.y + (box.height - bounds.height) / 2 - bounds.y};
      // The starting point moves by the same distance as the bounds, because turned text need not
      // start at their upper left corner.
      at = {at.x + move.x, at.y + move.y};
      bounds.x += move.x;
      bounds.y += move.y;
    }
    // Centred text is cut off at the box as given; otherwise the box turns along with the text.
    const Box room = isCentred ? box : TurnedBounds(box, font_.angle);
    inside = region_.IsEmpty() ? room : room.Common(region_);
    if (inside.IsEmpty()) return;
    bounds = bounds.Common(room);
  }
  canvas.Clip(inside);
  canvas.Text(at, text.text, look);
  canvas.Clip(region_);
  if (flags.framed) DrawFocus(canvas, bounds, look.colour);
}

Box Painter::TextBounds(const TextDrawing& text) const {
  const TextFlags flags = text.flags.value_or(textFlags_);
  const Size size = place_.canvas->Measure(text.text, font_);
  Box box = BoxOf(text);
  if (font_.angle) {
    // Without a full box, the measured size of the text takes its place. The result spans both the
    // upright and the turned box.
    if (box.IsEmpty()) box = {box.x, box.y, size.width, size.height};
    return Widened(box.Around(TurnedBounds(box, font_.angle)), kFocusDistance);
  }
  const bool isFree = box.width == 0 || flags.aligned;
  if (isFree) box.width = size.width;
  // Free text takes its measured size even if a second corner was given, as DrawFreeText does not
  // look at it. Wrapped text has to be broken at the box's width to learn its height.
  if (box.height == 0 || isFree)
    box.height = flags.wrapped && !isFree
                     ? MeasureText(*place_.canvas, text.text, font_, box.width).height
                     : size.height;
  if (isFree) {
    if (flags.centred)
      box.x -= size.width / 2;
    else if (flags.right)
      box.x -= size.width;
    // Alignment moves a number by the difference between its width and that of its cells.
    if (flags.aligned)
      box = Widened(box, static_cast<int>(place_.cellWidth) * static_cast<int>(text.text.size()));
  }
  return Widened(box, kFocusDistance);
}

}  // namespace vlt
