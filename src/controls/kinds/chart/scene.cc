/*
 * Turns a chart into lists of marks and labels, paints them, and finds which set lies at a point.
 * LayOut places the texts repeatedly while the margins grow to fit them, then gathers walls, axis
 * lines and shapes in painting order. Draw paints the marks and then the labels over them. SetAt
 * goes through the same lists backwards, so that what was painted last is found first.
 */
#include "controls/kinds/chart/scene.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "controls/kinds/chart/texts.h"
#include "drawing/pictures.h"

namespace vlt::gui {
namespace {

constexpr int kRounds = 30;        // maximum number of steps in which the margins grow
constexpr int kThinLine = 400;     // line width as a fraction of the chart: 1/400
constexpr int kLeastLine = 2;      // in points
constexpr double kNearLine = 3.5;  // in points: clicks this close to a line hit it

void AddFaces(const ChartColours& colours, bool isDeep, const Plot& plot, Rgb edge,
              std::vector<Mark>& marks) {
  auto face = [&](std::initializer_list<PlotPoint> spots, Rgb colour) {
    std::vector<Point> corners;
    for (PlotPoint spot : spots) corners.push_back(plot.At(spot));
    marks.push_back(Polygon(0, std::move(corners), colour, kNarrow));
    marks.back().pen.colour = edge;
    // Without depth the only wall is an upright rectangle, which needs no smoothing.
    marks.back().isSmooth = isDeep;
  };
  face({{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1}}, colours.back);
  if (!isDeep) return;
  face({{-1, -1, 1}, {-1, -1, -1}, {-1, 1, -1}, {-1, 1, 1}}, colours.left);
  face({{-1, -1, 1}, {1, -1, 1}, {1, -1, -1}, {-1, -1, -1}}, colours.bottom);
}

// Counts the edges to the right of the place at its height: an odd number means inside. In a
// square from 0 to 10, the place (4, 5) has only the edge at x = 10 to its right.
bool IsInside(const std::vector<Point>& corners, Point place) {
  bool inside = false;
  for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
    const Point a = corners[i], b = corners[j];
    // Level edges fail the first test, so the division never has a zero divisor.
    if ((a.y > place.y) != (b.y > place.y) &&
        place.x <= double(b.x - a.x) * (place.y - a.y) / (b.y - a.y) + a.x)
      inside = !inside;
  }
  return inside;
}

bool Holds(const Outline& shape, Point place) {
  if (shape.kind == Outline::kPolygon) return IsInside(shape.points, place);
  if (shape.kind == Outline::kRectangle) return shape.box.Holds(place);
  // Coordinates relative to the centre of the ellipse, where 1 is its edge.
  const double x = (place.x + 0.5 - shape.box.x) * 2 / shape.box.width - 1;
  // Flipped, because y grows downwards on the canvas but the angles grow anticlockwise from the
  // right.
  const double y = 1 - (place.y + 0.5 - shape.box.y) * 2 / shape.box.height;
  if (std::hypot(x, y) > 1) return false;
  if (shape.kind == Outline::kEllipse) return true;
  double angle = std::atan2(y, x) * 180 / std::numbers::pi;
  if (angle < 0) angle += 360;
  // The end is excluded, so that adjacent slices don't both claim their common edge.
  return angle >= shape.start && angle < shape.end;
}

// The result is capped at kNearLine, which therefore means "not near". For a line from (0, 0) to
// (10, 0) and the place (4, 3), along is 40 / 100 = 0.4, and the distance to (4, 0) is 3.
double DistanceTo(const std::vector<Point>& line, Point place) {
  double nearest = kNearLine;
  for (size_t i = 0; i < line.size(); ++i) {
    // The first round pairs the first point with itself, so a line of one point works too; its
    // zero length is handled below.
    const Point a = line[i ? i - 1 : 0], b = line[i];
    const double x = b.x - a.x, y = b.y - a.y, length = x * x + y * y;
    const double along =
        length > 0 ? std::clamp(((place.x - a.x) * x + (place.y - a.y) * y) / length, 0.0, 1.0) : 0;
    nearest = std::min(nearest, std::hypot(a.x + along * x - place.x, a.y + along * y - place.y));
  }
  return nearest;
}

// If the texts leave too little room for the shapes, omits the least important one and returns true.
bool LeaveOutOne(Texts& texts, const Margins& margins) {
  constexpr double kMostDown = 60, kMostAcross = 70;  // both sides together, in percent
  using T = ChartText;
  const auto leaveOut = [&](std::initializer_list<T::Part> parts) {
    // Stops at the first part that is present and not yet omitted, so one text goes per call.
    // Margins of 35 and 30 percent exceed 60: the footer goes, or the subtitle if there is no
    // footer.
    return std::ranges::any_of(parts, [&](T::Part part) { return texts.LeaveOut(part); });
  };
  if (margins.top + margins.bottom > kMostDown &&
      leaveOut({T::kFooter, T::kSubtitle, T::kDeep, T::kAcross, T::kTitle, T::kPoints}))
    return true;
  return margins.left + margins.right > kMostAcross && leaveOut({T::kUp, T::kLegends, T::kPoints});
}

void DrawWallpaper(const Chart& chart, Size size, Canvas& canvas) {
  const Picture& picture = chart.wallpaper;
  if (picture.IsEmpty()) return;
  const Box whole = {0, 0, size.width, size.height};
  if (chart.wallpaperPlace == Chart::kTile)
    return DrawPicture(canvas, picture, whole, PictureDrawing::kTile);
  if (chart.wallpaperPlace == Chart::kStretch)
    return DrawPicture(canvas, picture, whole, PictureDrawing::kStretch);
  if (chart.wallpaperPlace == Chart::kInBox)
    return DrawPicture(canvas, picture, chart.wallpaperBox, PictureDrawing::kStretch);
  const int width = static_cast<int>(std::lround(picture.width / picture.scale));
  const int height = static_cast<int>(std::lround(picture.height / picture.scale));
  const int down = chart.wallpaperPlace % 3;  // 0: top, 1: middle, 2: bottom
  // Places from 3 on are at the right. Place 4 has down = 1: a picture 100 high in a chart of 300
  // starts at 200 * 1 / 2 = 100.
  const Box place = {chart.wallpaperPlace >= 3 ? size.width - width : 0,
                     (size.height - height) * down / 2, width, height};
  DrawPicture(canvas, picture, place, PictureDrawing::kCorner);
}

}  // namespace

Scene LayOut(const Chart& chart, const Sheet& sheet, Canvas& canvas) {
  if (sheet.size.width <= 0 || sheet.size.height <= 0) return {};
  const bool isPie = chart.kind == ChartKind::kPie;
  const std::optional<Axes> axes = isPie ? std::nullopt : std::optional<Axes>(chart);
  const ChartColours colours(chart, sheet);
  Texts texts(chart, colours, sheet, canvas);
  Margins margins;
  std::optional<Plot> plot;
  do {
    // Starts afresh after each omission, so that the margins lose the room the omitted text had
    // needed.
    margins = chart.IsFree() ? texts.Least() : chart.MarginsInForce();
    for (int round = 0;; ++round) {
      plot.emplace(chart, sheet.size, margins);
      texts.Place(*plot, axes ? &*axes : nullptr);
      const Margins wanted = texts.Wanted(margins);
      // Exact comparison works, because Wanted returns the margins unchanged if no text sticks out
      // or no more growth is allowed.
      if (wanted == margins || chart.margins() || round == kRounds) break;
      margins = wanted;
    }
  } while (chart.IsFree() && LeaveOutOne(texts, margins));
  // The plot still matches the final margins. Only this pass moves texts inside the chart and
  // removes those they cover.
  texts.Place(*plot, axes ? &*axes : nullptr, true);

  Scene scene;
  if (isPie) {
    AddSlices(chart, colours, *plot, scene.marks);
  } else {
    AddFaces(colours, chart.isDeep, *plot, texts.ColourOfAxis(0), scene.marks);
    // Grid lines go after the walls and before the shapes, which may cover them.
    std::ranges::move(texts.lines, std::back_inserter(scene.marks));
    AddShapes(chart, colours, *plot, *axes, scene.marks);
  }
  scene.labels = std::move(texts.labels);
  return scene;
}

void Draw(const Scene& scene, const Chart& chart, const Sheet& sheet, Canvas& canvas) {
  const Box whole = {0, 0, sheet.size.width, sheet.size.height};
  canvas.Shape({.box = whole}, {Pen::kNone}, Filled(sheet.ground));
  DrawWallpaper(chart, sheet.size, canvas);
  const int lineWidth = std::max(std::min(whole.width, whole.height) / kThinLine, kLeastLine);
  for (const Mark& mark : scene.marks) {
    canvas.Smooth(mark.isSmooth);
    if (mark.IsLine()) {
      Pen pen = mark.pen;
      // Lines of set 0, such as axes and ticks, keep their own width.
      if (mark.set) pen.width = mark.isSmooth ? lineWidth : kLeastLine;
      canvas.Lines(mark.outline.points, pen);
    } else {
      canvas.Shape(mark.outline, mark.pen, mark.brush);
    }
  }
  canvas.Smooth(false);
  for (const Label& label : scene.labels) {
    TextLook look = label.look;
    look.behind = sheet.ground;
    if (label.square) {
      const int above = (label.box.height - label.square) / 2;
      canvas.Shape({.box = {label.box.x, label.box.y + above, label.square, label.square}},
                   {.colour = EdgeColour(label.squareColour)}, Filled(label.squareColour));
    }
    canvas.Text(label.at, label.text, look);
  }
}

int SetAt(const Scene& scene, Point place) {
  // Labels are painted over the marks, so they are checked first.
  for (auto label = scene.labels.rbegin(); label != scene.labels.rend(); ++label)
    if (label->set && label->box.Holds(place)) return label->set;
  int near = 0;
  double nearest = kNearLine;
  for (auto mark = scene.marks.rbegin(); mark != scene.marks.rend(); ++mark) {
    if (!mark->IsLine()) {
      // A filled shape hides whatever was painted before it, so the search ends here, even at a
      // wall with set 0. A near line found earlier lies on top and wins.
      if (Holds(mark->outline, place)) return near ? near : mark->set;
    } else if (mark->set) {
      const double distance = DistanceTo(mark->outline.points, place);
      if (distance < nearest) nearest = distance, near = mark->set;
    }
  }
  return near;
}

}  // namespace vlt::gui
