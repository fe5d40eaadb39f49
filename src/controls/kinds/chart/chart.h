// The data and settings of a chart: numbers, texts, colours and places. scene.h decides how they are
// displayed.
//
// Sets, such as regions, and their points, such as months, count from 1. Texts have the names that programs
// use, a set and a point: {n, 0} is the name of set n in the legend, {0, m} the label of point m, and two
// negative numbers mean a title.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "drawing/canvas.h"

namespace vlt::gui {

enum class ChartKind { kArea, kBar, kColumn, kLine, kPie, kRibbon, kScatter, kStack };

struct Element {
  int set = 0, point = 0;

  bool IsAll() const { return set == 0 && point == 0; }
  bool IsValue() const { return set >= 1 && point >= 1; }
  bool IsText() const { return set == 0 ? point > 0 : set > 0 ? point == 0 : point < 0; }
};

struct ChartText {
  enum Part { kTitle, kSubtitle, kFooter, kAcross, kUp, kDeep, kLegends, kPoints, kParts };

  std::string text;  // only for titles
  std::optional<Rgb> colour;
  bool growsWithChart = true;
  std::string fontText;  // the program's font string
  std::optional<Font> font;
  // In percent of the chart, from its upper left corner. Unset: placed automatically.
  struct Place {
    double across = 0, down = 0;
  };
  std::optional<Place> place;

  // Returns nothing for elements without a text of their own. {0, 0} stands for all texts and returns the
  // title.
  static std::optional<Part> PartAt(Element element);
};

// Colour of a wall of the box.
struct ChartFace {
  Rgb usual;  // default, as returned to programs
  std::optional<Rgb> chosen = std::nullopt;

  Rgb colour() const { return chosen.value_or(usual); }
};

// Space between the chart's edges and its box, in percent of the chart.
struct Margins {
  double top = 10, bottom = 10, left = 20, right = 10;
  friend bool operator==(const Margins&, const Margins&) = default;
};

// Height and depth of the box, in percent of its width.
struct Proportions {
  double height = 100, depth = 50;
};

struct Range {
  double low = 0, high = 0;
};

class Chart {
 public:
  // --- Chart type, such as "3DPIE" ---
  ChartKind kind = ChartKind::kLine;
  bool isDeep = false;
  std::string KindText() const;
  void SetKind(std::string_view text);  // an invalid text means a flat line chart
  // Throws Error::Component if the text doesn't begin with 2D or 3D.
  void ChangeKind(std::string_view text);

  // --- Numbers ---
  int setCount() const { return setCount_; }
  int pointCount() const { return pointCount_; }
  void SetCounts(int sets, int points);  // throws Error::Component while there are numbers
  // Returns 0 for a number that was never written. Throws Error::Component outside the counts.
  double At(Element element) const;
  void Write(Element element, double value);
  // Loads numbers from a string such as "North=12,18|South=7,11|". Its last character becomes the separator
  // of sets, unless it is the separator of items. Returns false, without changes, if a name is in the middle
  // of a set.
  bool Load(std::string_view text, char betweenItems, char& behindSet, char point = '.');
  void ClearNumbers();  // also the labels of the points
  void ClearAll();      // also all other texts

  // Only sets with numbers. Each ends with the last number written.
  std::span<const std::vector<double>> sets() const { return sets_; }
  size_t longest() const;  // number of points in the longest set
  Range Values() const;
  Range Sums() const;  // range of the sums in a stack
  std::optional<double> wishedLow, wishedHigh;

  // --- Texts ---
  // These functions throw Error::Component for a name or label that doesn't exist.
  std::string TextOf(Element element) const;
  void SetText(Element element, std::string_view text);
  std::array<ChartText, ChartText::kParts> texts;
  ChartText* PartOf(Element element) {  // null for an element without a text of its own
    const std::optional<ChartText::Part> part = ChartText::PartAt(element);
    return part ? &texts[*part] : nullptr;
  }
  const std::vector<std::string>& legends() const { return legends_; }
  const std::vector<std::string>& pointTexts() const { return pointTexts_; }
  void SetPointTexts(std::vector<std::string> texts) { pointTexts_ = std::move(texts); }
  // Labels next to the values of a stack, if there is only one.
  const std::vector<std::string>& stackTexts() const { return stackTexts_; }
  std::string StackText(int set) const;
  void SetStackText(int set, std::string_view text);

  // --- Appearance ---
  // Colours as returned to programs. colours.h decides how colours are painted that no program has chosen.
  static constexpr int kColourCount = 32;  // further sets repeat the colours
  static size_t ColourPlace(int set) { return static_cast<size_t>(set - 1) % kColourCount; }
  Rgb ColourOf(int set) const { return ChosenColour(set).value_or(kColours[ColourPlace(set)]); }
  std::optional<Rgb>& ChosenColour(int set) { return colours_[ColourPlace(set)]; }
  const std::optional<Rgb>& ChosenColour(int set) const { return colours_[ColourPlace(set)]; }
  std::array<std::optional<Rgb>, 3> axisColours;  // colours of the texts and lines along the axes
  ChartFace back = {{192, 192, 192}}, bottom = {{128, 128, 128}}, left = {{192, 192, 192}};
  bool hasGround = false;   // the program has chosen a background, even if it is the default white
  bool HasOwnLook() const;  // the program has set a colour or a picture
  // How points are placed. 1: with space on both sides; 2: from edge to edge; 3: like 2, but counted from 1.
  int indexMode = 1;

  enum LegendPlace { kTopLeft = 1, kLeft, kBottomLeft, kTopRight, kRight, kBottomRight };
  int legendPlace = kRight;
  enum TitlePlace { kAcrossBack = 1, kAcrossBottom, kUpBack, kUpLeft, kDeepBottom, kDeepLeft };
  std::array<int, 3> titlePlaces = {kAcrossBottom, kUpLeft, kDeepLeft};

  std::optional<Margins> margins() const {
    return hasMargins_ ? std::optional(margins_) : std::nullopt;
  }
  Margins MarginsInForce() const;
  void SetMargins(const Margins& margins) { margins_ = margins, hasMargins_ = true; }
  void SetMargin(double Margins::*side, double percent) {
    margins_.*side = percent, hasMargins_ = true;
  }
  void FreeMargins() { hasMargins_ = false; }

  Proportions ProportionsInForce() const;
  // 0: restores the default for both.
  void SetProportion(double Proportions::*which, double percent);
  // Stretches the box in both directions, regardless of its proportions.
  std::optional<bool> fillsMargins;
  // True if the program has placed nothing itself: the box then takes all the room that the texts leave.
  bool IsFree() const;

  // --- Background picture ---
  std::string wallpaperName;
  Picture wallpaper;
  enum WallpaperPlace {
    kStretch = 6,
    kTile = 7,
    kInBox = 8
  };  // 0 to 5: at an edge, as LegendPlace 1 to 6
  int wallpaperPlace = 0;
  Box wallpaperBox;

 private:
  std::vector<double>& Grown(size_t set, size_t points);

  int setCount_ = 0, pointCount_ = 0;
  std::vector<std::vector<double>> sets_;
  size_t stored_ = 0;  // number of values in all sets
  std::vector<std::string> legends_, pointTexts_, stackTexts_;
  Margins margins_;
  bool hasMargins_ = false;
  std::optional<Proportions> proportions_;
  std::array<std::optional<Rgb>, kColourCount> colours_;
  static const std::array<Rgb, kColourCount> kColours;
};

}  // namespace vlt::gui
