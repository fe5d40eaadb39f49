/*
 * Turns a line of icon text into a picture with transparent surroundings. Draw() finds the line
 * and lets AddLayers() parse it into polygons in field coordinates, following "use" into other
 * icons. It then samples each pixel at several places and asks the layers, topmost first, for the
 * colour there. Every shape, even a disc, ends up as a list of corners, so Holds() and HasOnEdge()
 * are the only geometry needed.
 */
#include "drawing/sketch_book.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <optional>

#include "base/error.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr double kField = 16;
constexpr int kSamples = 4;  // per pixel, in each direction
// Limits the nesting of "use". An icon that uses itself fails at depth 6 instead of recursing
// until the stack is full.
constexpr int kDeepest = 5;
// One corner for every 15 degrees. With radius 8, the sides stay within 0.07 units of the true
// circle.
constexpr int kRoundCorners = 24;

// Filled shapes with an edge take light and dark; lines and flat areas take middle.
struct Colour {
  std::string_view name;
  Rgb light, middle, dark;
};
constexpr Colour kColours[] = {
    {"white", {255, 255, 255}, {238, 238, 236}, {136, 138, 133}},
    {"grey", {211, 215, 207}, {186, 189, 182}, {85, 87, 83}},
    {"black", {136, 138, 133}, {46, 52, 54}, {20, 22, 23}},
    {"red", {239, 90, 90}, {204, 0, 0}, {150, 0, 0}},
    {"orange", {252, 175, 62}, {245, 121, 0}, {190, 85, 0}},
    {"yellow", {252, 233, 79}, {237, 212, 0}, {176, 145, 0}},
    {"brown", {233, 185, 110}, {193, 125, 17}, {130, 80, 2}},
    {"green", {138, 226, 52}, {115, 210, 22}, {60, 125, 6}},
    {"blue", {114, 159, 207}, {52, 101, 164}, {32, 74, 135}},
    {"violet", {173, 127, 168}, {117, 80, 123}, {92, 53, 102}},
};

const Colour& ColourOf(std::string_view name) {
  const auto found = std::ranges::find(kColours, name, &Colour::name);
  if (found == std::end(kColours)) Fail(Error::FileType);
  return *found;
}

std::string_view Trimmed(std::string_view text) {
  return TrimLeft(TrimRight(text));
}

double ReadNumber(std::string_view text) {
  double value = 0;
  const char* end = text.data() + text.size();
  // The number must take up the whole text: "3x" fails because parsing stops before its end.
  if (text.empty() || std::from_chars(text.data(), end, value).ptr != end) Fail(Error::FileType);
  return value;
}

}  // namespace

// Parses the words of one shape.
struct VectorIcons::Reader {
  // What is still unread of the shape. Each call takes its part from the front, so the order of
  // calls must follow the order of the words.
  std::string_view rest;

  std::string_view Word() {
    rest = TrimLeft(rest);
    return TakePart(rest, " ");
  }
  double Number() { return ReadNumber(Word()); }
  Corner Pair(std::string_view between) {
    std::string_view word = Word();
    const double first = ReadNumber(TakePart(word, between));
    return {first, ReadNumber(word)};
  }
  // Reads up to the end of the shape, so it must be the last call. A single corner has no side to
  // draw and fails.
  std::vector<Corner> Corners() {
    std::vector<Corner> corners;
    while (!(rest = TrimLeft(rest)).empty()) corners.push_back(Pair(","));
    if (corners.size() < 2) Fail(Error::FileType);
    return corners;
  }
};

// Counts the sides that a ray to the right crosses; an odd number means inside. In a square from
// 2,2 to 6,6, the ray from 4,4 crosses only the right side. Comparing with > at both ends counts a
// shared corner once, and skips level sides, which would divide by zero.
bool VectorIcons::Layer::Holds(Corner place) const {
  bool inside = false;
  for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
    const Corner a = corners[i], b = corners[j];
    if ((a.y > place.y) != (b.y > place.y) &&
        place.x < (b.x - a.x) * (place.y - a.y) / (b.y - a.y) + a.x)
      inside = !inside;
  }
  return inside;
}

bool VectorIcons::Layer::HasOnEdge(Corner place) const {
  // Side i runs from corner i to the one before it. Side 0 closes the polygon, so an open line
  // starts at 1.
  for (size_t i = isFilled ? 0 : 1; i < corners.size(); ++i) {
    const Corner a = corners[i], b = corners[i ? i - 1 : corners.size() - 1];
    const double x = b.x - a.x, y = b.y - a.y, length = x * x + y * y;
    // The position of the nearest point on the side, from 0 at a to 1 at b. With a at 0,0 and b at
    // 4,0, the place 6,1 gives 24 / 16 = 1.5, clamped to the end b. Two equal corners have length
    // 0 and count as one point.
    const double along =
        length > 0 ? std::clamp(((place.x - a.x) * x + (place.y - a.y) * y) / length, 0.0, 1.0) : 0;
    if (std::hypot(a.x + along * x - place.x, a.y + along * y - place.y) <= edgeWidth / 2)
      return true;
  }
  return false;
}

// The result points into text_ and holds what follows the colon. It is empty both for an unknown
// name and for a line without shapes. The first of several lines with the same name wins.
std::string_view VectorIcons::LineOf(std::string_view name) const {
  for (std::string_view rest = text_; !rest.empty();) {
    std::string_view line = TakePart(rest, "\n");
    if (line.starts_with(';')) continue;
    if (line.starts_with('+')) line.remove_prefix(1);
    const std::string_view its = TakePart(line, ":");
    if (EqualIgnoringCase(its, name)) return line;
  }
  return {};
}

std::string VectorIcons::Names() const {
  std::string names;
  for (std::string_view rest = text_; !rest.empty();) {
    std::string_view line = TakePart(rest, "\n");
    if (line.empty() || line.front() == ';' || line.front() == '+') continue;
    if (!names.empty()) names += ',';
    names += TakePart(line, ":");
  }
  return names;
}

// Appends the shapes from bottom to top. `at` and `scale` place this icon's field within the
// outermost one.
void VectorIcons::AddLayers(std::string_view name, Corner at, double scale, int depth,
                            std::vector<Layer>& layers) const {
  std::string_view shapes = Trimmed(LineOf(name));
  if (shapes.empty() || depth > kDeepest) Fail(Error::FileType);
  while (!shapes.empty()) {
    Reader reader{Trimmed(TakePart(shapes, ";"))};
    const std::string_view kind = reader.Word(), what = reader.Word();
    if (kind == "use") {
      // The position is read in a statement of its own because it precedes the size in the text.
      // At the top level, "8,8 8" gives the origin 8,8 and the scale 8 / 16 = 0.5, so the inner
      // corner 16,16 lands on 16,16.
      const Corner place = reader.Pair(",");
      AddLayers(what, {at.x + place.x * scale, at.y + place.y * scale},
                scale * reader.Number() / kField, depth + 1, layers);
      continue;
    }
    const Colour& colour = ColourOf(what);
    Layer layer{.inside = colour.light, .edge = colour.dark, .edgeWidth = 1};
    if (kind == "box") {
      const Corner from = reader.Pair(","), size = reader.Pair("x");
      const Corner to = {from.x + size.x, from.y + size.y};
      layer.corners = {from, {to.x, from.y}, to, {from.x, to.y}};
    } else if (kind == "disc") {
      const Corner middle = reader.Pair(",");
      const double radius = reader.Number();
      for (int i = 0; i < kRoundCorners; ++i) {
        const double turn = 2 * std::numbers::pi * i / kRoundCorners;
        layer.corners.push_back(
            {middle.x + radius * std::cos(turn), middle.y + radius * std::sin(turn)});
      }
    } else if (kind == "line") {
      layer.isFilled = false;
      layer.edge = colour.middle;
      layer.edgeWidth = reader.Number();
      layer.corners = reader.Corners();
    } else if (kind == "area" || kind == "flat") {
      if (kind == "flat") layer.inside = colour.middle, layer.edgeWidth = 0;
      layer.corners = reader.Corners();
    } else {
      Fail(Error::FileType);
    }
    layer.edgeWidth *= scale;
    // The box starts inside out, from 16,16 to 0,0, and each corner can only widen it. It may be
    // larger than the shape, but never smaller.
    layer.from = {kField, kField};
    for (Corner& corner : layer.corners) {
      corner = {at.x + corner.x * scale, at.y + corner.y * scale};
      layer.from = {std::min(layer.from.x, corner.x), std::min(layer.from.y, corner.y)};
      layer.to = {std::max(layer.to.x, corner.x), std::max(layer.to.y, corner.y)};
    }
    layers.push_back(std::move(layer));
  }
}

Picture VectorIcons::Draw(std::string_view name, double scale) const {
  // An unknown name must return here, since AddLayers() throws for it.
  if (name.empty() || LineOf(name).empty()) return {};
  std::vector<Layer> layers;
  AddLayers(name, {0, 0}, 1, 0, layers);
  // With the topmost layer first, the search in colourAt can stop at its first hit.
  std::ranges::reverse(layers);

  const auto colourAt = [&layers](Corner place) -> std::optional<Rgb> {
    for (const Layer& layer : layers) {
      const double edge = layer.edgeWidth / 2;
      if (place.x < layer.from.x - edge || place.x > layer.to.x + edge ||
          place.y < layer.from.y - edge || place.y > layer.to.y + edge)
        continue;
      // The edge goes first because half its width lies over the inside. Without the test for 0, a
      // place exactly on the outline of a flat area would get the edge colour.
      if (edge > 0 && layer.HasOnEdge(place)) return layer.edge;
      if (layer.isFilled && layer.Holds(place)) return layer.inside;
    }
    return std::nullopt;
  };

  const int size = std::max(static_cast<int>(std::lround(kField * scale)), 1);
  auto pixels = std::make_shared<std::vector<uint32_t>>();
  pixels->reserve(static_cast<size_t>(size) * static_cast<size_t>(size));
  constexpr uint32_t kAll = kSamples * kSamples;
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      uint32_t covered = 0, red = 0, green = 0, blue = 0;
      for (uint32_t i = 0; i < kAll; ++i) {
        // The centre of a sample, in units of the field. At 16 pixels, the first pixel is sampled
        // at 0.125, 0.375, 0.625 and 0.875.
        const Corner place = {(x + (i % kSamples + 0.5) / kSamples) * kField / size,
                              (y + (i / kSamples + 0.5) / kSamples) * kField / size};
        if (const std::optional<Rgb> colour = colourAt(place)) {
          ++covered;
          red += colour->red;
          green += colour->green;
          blue += colour->blue;
        }
      }
      // Colours are averaged over the covered samples only, and the top byte holds the coverage.
      // With 8 of 16 covered it is 8 * 255 / 16 = 127, while the colour keeps its full strength,
      // so edges don't darken.
      pixels->push_back(covered == 0 ? 0
                                     : covered * 255 / kAll << 24 | red / covered << 16 |
                                           green / covered << 8 | blue / covered);
    }
  }
  // The last value is the scale after rounding: 1.3 asks for 20.8 pixels, gets 21, and reports
  // 1.3125.
  return {size, size, std::move(pixels), size / kField};
}

}  // namespace vlt
