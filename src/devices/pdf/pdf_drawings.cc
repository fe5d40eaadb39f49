// The drawings of a PDF file: paths, filled and with an outline.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/error.h"
#include "devices/pdf/pdf_pages.h"
#include "drawing/by_kind.h"
#include "drawing/palette.h"

namespace vlt {
namespace {

// Angles are given in degrees, while the functions of cmath take radians.
constexpr double kDegree = std::numbers::pi / 180;

// Builds the outline from two opposite corners in either order, for Draw to pass on to DrawPath.
std::vector<PathStep> RectanglePath(PdfPoint from, PdfPoint to, double radius) {
  const auto [left, right] = std::minmax(from.x, to.x);
  const auto [bottom, top] = std::minmax(from.y, to.y);
  // Half of the shorter side is the limit, so that the arcs of two corners meet but don't cross:
  // 100 by 20 points with a radius of 15 gets 10.
  radius = std::min({radius, (right - left) / 2, (top - bottom) / 2});
  // The size keeps its sign here, so the corners need no sorting: from (10, 50) to (30, 20) gives
  // 20 and -30. A box without width or height also ends up here, as its radius is limited to 0.
  if (radius <= 0) return {{PathStep::kRectangle, from, {to.x - from.x, to.y - from.y}}};
  // Distance of the control points from the corner, for a quarter of a circle.
  const double bend = radius * 0.4477;
  // Runs counterclockwise on the page, since y grows upwards, and starts on the lower edge just
  // after the rounded lower left corner.
  return {
      {PathStep::kMove, {left + radius, bottom}},
      {PathStep::kLine, {right - radius, bottom}},
      {PathStep::kCurve, {right - bend, bottom}, {right, bottom + bend}, {right, bottom + radius}},
      {PathStep::kLine, {right, top - radius}},
      {PathStep::kCurve, {right, top - bend}, {right - bend, top}, {right - radius, top}},
      {PathStep::kLine, {left + radius, top}},
      {PathStep::kCurve, {left + bend, top}, {left, top - bend}, {left, top - radius}},
      {PathStep::kLine, {left, bottom + radius}},
      {PathStep::kCurve, {left, bottom + bend}, {left + bend, bottom}, {left + radius, bottom}},
      {PathStep::kClose}};
}

}  // namespace

// Pens, brushes and fonts only change members that later drawings use, so the order of the calls
// matters.
void PdfPages::Draw(uint8_t kind, std::string_view data, const PageState& state) {
  std::optional<Drawing> drawing = ReadDrawing(kind, data, state.palette);
  // Data that can't be read leaves the page unopened and the current pen, brush and font as they
  // were.
  if (!drawing) return;
  // A pen or a brush also opens the page, so IsEmpty is false after it.
  StartPage();
  const auto corner = [&](Point units) { return OnPage(PointsOf(units, state)); };
  std::visit(
      ByKind{
          [&](const Pen& pen) { pen_ = pen; },
          [&](const Brush& brush) {
            // A hollow brush still stores its colour, but shapes get no filling until another
            // brush comes.
            fills_ = brush.pattern != Brush::kHollow;
            fill_ = brush.colour;
          },
          [&](const FontRequest& font) {
            const FontPlace place = {.lineHeight = static_cast<int>(state.textSize),
                                     .usual = drawnFont_};
            // The font in use so far is the default for the new one, so it may be replaced only
            // after MakeFont has returned.
            drawnFont_ = MakeFont(font, place, drawnFont_);
            drawnFont_.height = std::max(std::floor(drawnFont_.height), 1.0);
            // The request is kept for its flags, which apply to drawn texts that bring none of
            // their own.
            font_ = font;
            hasFont_ = true;
          },
          [&](const LineDrawing& line) {
            // Two neighbouring places make a path of their own, so a list with fewer than two
            // draws nothing.
            for (size_t i = 1; i < line.places.size(); ++i)
              DrawPath({{PathStep::kMove, corner(line.places[i - 1])},
                        {PathStep::kLine, corner(line.places[i])}},
                       false);
          },
          [&](const PolygonDrawing& polygon) {
            std::vector<PathStep> path;
            for (Point place : polygon.places)
              path.push_back({path.empty() ? PathStep::kMove : PathStep::kLine, corner(place)});
            // A single place has no outline. The check comes before the closing step, which would
            // count as a second one.
            if (path.size() < 2) return;
            path.push_back({PathStep::kClose});
            DrawPath(std::move(path), fills_);
          },
          [&](const RectangleDrawing& r) {
            DrawPath(RectanglePath(corner(r.from), corner(r.to), PointsOf(r.radius, state)),
                     fills_);
          },
          [&](const RoundDrawing& round) { DrawRound(round, state); },
          [&](const TextDrawing& text) { DrawTextBox(text, state); },
          [&](const PictureDrawing& picture) { DrawPicture(picture, state); },
          [](const FloodDrawing&) { Fail(Error::Position); },
          [&](const FrameDrawing& frame) { DrawFrame(frame, state); },
      },
      drawing->what);
}

void PdfPages::DrawPath(std::vector<PathStep> path, bool isFilled) {
  document_->Draw(path, {pen_, fill_, isFilled});
}

void PdfPages::Fill(Box place, Rgb colour) {
  StartPage();
  // The document wants the lower left corner, but a box counts from its upper edge, so its bottom
  // gives y.
  document_->Fill({X(place.x), Y(place.bottom()), place.width, place.height}, colour);
}

// Draws a frame as in a window, with lines one point wide: two next to each other, or a bevel. The
// caption stands on the upper one.
void PdfPages::DrawFrame(const FrameDrawing& frame, const PageState& state) {
  constexpr Rgb kShadow = {128, 128, 128}, kLight = {192, 192, 192};
  const Point from = WholePointsOf(frame.from, state), to = WholePointsOf(frame.to, state);
  const auto [left, right] = std::minmax(from.x, to.x);
  const auto [top, bottom] = std::minmax(from.y, to.y);
  // Draws two sides that meet in a corner: left and top if isUpper, otherwise right and bottom.
  // `inside` makes the box smaller on all sides, and `shift` moves it to the right and down.
  const auto edges = [&](int inside, int shift, Rgb colour, bool isUpper) {
    const Point a = Corner({left + inside + shift, bottom - inside + shift}),
                b = Corner({right - inside + shift, top + inside + shift});
    const Point corner = isUpper ? Point{a.x, b.y} : Point{b.x, a.y};
    const PathStep path[] = {{PathStep::kMove, a}, {PathStep::kLine, corner}, {PathStep::kLine, b}};
    document_->Draw(path, {{.colour = colour, .width = 2}, kWhite, false});
  };
  if (frame.bevel == 0) {
    // The light lines come first, so that the dark ones cover them where the two cross.
    for (const bool isUpper : {true, false}) edges(0, 1, kLight, isUpper);
    for (const bool isUpper : {true, false}) edges(0, 0, kShadow, isUpper);
  }
  // A bevel can't be deeper than half the frame: -5 in a frame of 100 by 6 points gives 3 rings. A
  // bevel of 0 gives none, so the loop adds nothing to the double lines.
  const int depth = std::min({std::abs(frame.bevel), (right - left) / 2, (bottom - top) / 2});
  for (int i = 0; i < depth; ++i)
    for (const bool isUpper : {true, false})
      edges(i, 0, isUpper == (frame.bevel > 0) ? kLight : kShadow, isUpper);
  if (frame.caption.empty()) return;
  const int size = static_cast<int>(state.textSize), cell = state.fineCellWidth / 1000;
  // A box without a size puts one line at this point, with no limit to its width. Half the text
  // size above the edge, the caption is centred on the line, and its background hides the part
  // behind it.
  DrawText({.box = {left + cell / 2, top - size / 2, 0, 0},
            .text = frame.caption,
            .look = {.font = {.face = drawnFont_.face, .height = state.textSize, .ofLetters = true},
                     .colour = state.palette.At(ShownForeground(state.look)),
                     .filled = true,
                     .behind = state.palette.At(ShownBackground(state.look))},
            .flags = {}});
}

// Draws a circle or ellipse, a pie with its lines to the centre, or an arc, in curves of 90 degrees
// at most.
void PdfPages::DrawRound(const RoundDrawing& round, const PageState& state) {
  const bool isArc = round.kind == Outline::kArc;
  // Equal angles stand for the full turn, also for a pie or an arc.
  const bool isWhole = round.kind == Outline::kEllipse || round.start == round.end;
  const bool isPie = round.kind == Outline::kPie && !isWhole;
  // An arc is never filled, so without a pen nothing of it would be visible.
  if (isArc && pen_.style == Pen::kNone) return;
  const PdfPoint centre = OnPage(PointsOf(round.centre, state));
  // The aspect widens one axis and shortens the other: 200 makes the shape twice as wide and half
  // as high as a circle of this radius.
  const double radius = PointsOf(round.radius, state), aspect = round.aspect / 100.0;
  // Returns the point at an angle, moved along the tangent.
  const auto at = [&](double angle, double along) {
    return PdfPoint{centre.x + radius * aspect * (std::cos(angle) - along * std::sin(angle)),
                    centre.y + radius / aspect * (std::sin(angle) + along * std::cos(angle))};
  };

  const int start = isWhole ? 0 : round.start;
  int end = isWhole ? 360 : round.end;
  // Keeps the direction counterclockwise across 0 degrees: from 270 to 90 becomes 270 to 450, half
  // a turn.
  if (end < start) end += 360;
  // Rounds up, as one curve is accurate enough for a quarter at most: 90 degrees take 1 curve, 91
  // take 2 and 360 take 4.
  const int curves = (end - start + 89) / 90;
  // The usual length of the tangents for a curve that follows an arc. For 90 degrees it is 0.5523
  // of the radius, which leaves the 0.4477 that RectanglePath measures from the corner.
  const double step = (end - start) * kDegree / curves, bend = std::tan(step / 4) * 4 / 3;
  std::vector<PathStep> path;
  if (isPie) path.push_back({PathStep::kMove, centre});
  // A pie goes from the centre to the arc, and the closing step adds its second straight side.
  path.push_back({isPie ? PathStep::kLine : PathStep::kMove, at(start * kDegree, 0)});
  for (int i = 0; i < curves; ++i) {
    const double from = start * kDegree + i * step, to = from + step;
    path.push_back({PathStep::kCurve, at(from, bend), at(to, -bend), at(to, 0)});
  }
  if (isPie || isWhole) path.push_back({PathStep::kClose});
  DrawPath(std::move(path), fills_ && !isArc);
}

}  // namespace vlt
