// A canvas that records what is drawn on it, one line for each call. Its letters are half as wide
// as high: 8 by 16 points in the usual font.
#pragma once

#include <sstream>
#include <string>
#include <utility>

#include "drawing/canvas.h"
#include "drawing/flood.h"

namespace vlt {

// Tests draw on it, call Take and compare the text with the lines they expect, so a change of
// wording here changes what those tests must say. Colours that can be read back come from the
// member picture and not from what was drawn.
class LineCanvas : public Canvas {
 public:
  Size Measure(std::string_view text, const Font& font) override {
    // A font without a positive height counts as 16 points. Five bytes of text then measure 5 * 16
    // / 2 = 40 across. Multiplying before halving keeps odd heights exact: 3 bytes at 15 give 22,
    // not 21. A letter of two bytes counts twice.
    const int height = font.height > 0 ? static_cast<int>(font.height) : 16;
    return {static_cast<int>(text.size()) * height / 2, height};
  }
  void Text(Point at, std::string_view text, const TextLook& look) override {
    out_ << "text " << at.x << ',' << at.y << ' ' << text;
    if (!look.font.face.empty()) out_ << " in " << look.font.face;
    if (look.font.angle) out_ << " turned " << look.font.angle;
    if (look.font.underlined) out_ << " underlined";
    if (look.filled) out_ << " filled";
    out_ << Named(look.colour) << '\n';
  }
  void Lines(std::span<const Point> points, const Pen& pen) override {
    out_ << "line";
    for (Point p : points) out_ << ' ' << p.x << ',' << p.y;
    Describe(pen);
    out_ << '\n';
  }
  void Shape(const Outline& shape, const Pen& pen, const Brush& brush) override {
    static constexpr const char* kKinds[] = {"rectangle", "ellipse", "pie", "arc", "polygon"};
    // The kind is used as the index, so these names must stand in the order of Outline's kinds.
    out_ << kKinds[shape.kind];
    for (Point p : shape.points) out_ << ' ' << p.x << ',' << p.y;
    if (shape.points.empty()) Describe(shape.box);
    if (shape.radius) out_ << " round " << shape.radius;
    if (shape.kind == Outline::kPie || shape.kind == Outline::kArc)
      out_ << " from " << shape.start << " to " << shape.end;
    Describe(pen);
    if (brush.pattern != Brush::kHollow) out_ << " filled" << Named(brush.colour);
    // A blend to black ends in a bare " to", because Named returns nothing for black.
    if (brush.blend) out_ << " to" << Named(brush.second);
    out_ << '\n';
  }
  void Image(const Picture& picture, Box part, Box place) override {
    out_ << "picture " << picture.width << 'x' << picture.height;
    Describe(part);
    out_ << " at";
    Describe(place);
    out_ << '\n';
  }
  Box Flood(Point from, Rgb boundary, const Brush& brush) override {
    Box whole;
    // The rows are found from the pixels that At returns and come out as one rectangle without a
    // pen for each row. They don't alter picture, so a second flood finds the same rows.
    for (Box row : FloodedRows(from, boundary, [this](Point p) { return At(p); })) {
      Shape({.box = row}, {.style = Pen::kNone}, brush);
      whole = whole.Around(row);
    }
    return whole;
  }
  std::optional<Rgb> At(Point place) const override {
    if (place.x < 0 || place.y < 0 || place.y >= static_cast<int>(picture.size()))
      return std::nullopt;
    const std::string& row = picture[static_cast<size_t>(place.y)];
    // Rows may differ in length, so x is checked against its own row.
    if (place.x >= static_cast<int>(row.size())) return std::nullopt;
    return row[static_cast<size_t>(place.x)] == '#' ? kBlack : kWhite;
  }
  void Clip(Box inside) override {
    // The exchange stores the new box and hands back the old one, so that only a change is
    // written. Take leaves clip_ alone: the same box set again after it writes nothing.
    if (inside == std::exchange(clip_, inside)) return;
    out_ << "inside";
    Describe(inside);
    out_ << '\n';
  }

  // Returns what was drawn since the last call.
  std::string Take() {
    std::string lines = out_.str();
    out_.str({});
    return lines;
  }

  std::vector<std::string> picture;  // readable pixels: "#" is black

 private:
  static std::string Named(Rgb colour) {
    if (colour == kBlack) return {};
    std::ostringstream name;
    name << " rgb " << int{colour.red} << ',' << int{colour.green} << ',' << int{colour.blue};
    return name.str();
  }
  void Describe(Box box) {
    // Clipping to an empty box therefore reads "inside all".
    if (box.IsEmpty())
      out_ << " all";
    else
      out_ << ' ' << box.x << ',' << box.y << ' ' << box.width << 'x' << box.height;
  }
  void Describe(const Pen& pen) {
    if (pen.style == Pen::kNone) out_ << " no pen";
    // Relies on the order of the styles: whatever comes after kSolid reads as dashed.
    if (pen.style > Pen::kSolid) out_ << " dashed";
    if (pen.width != 1) out_ << " wide " << pen.width;
    out_ << Named(pen.colour);
  }

  std::ostringstream out_;
  Box clip_;
};

}  // namespace vlt
