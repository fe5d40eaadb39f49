// What a program has set of a chart: its numbers, texts, colours and places. What becomes of them on the
// display is decided in scene.h.
//
// Sets, such as regions, and their points, such as months, count from 1. Texts are named as programs name them,
// by a set and a point: {n, 0} is the name of set n in the legend, {0, m} the label of point m, and two negative
// numbers a title.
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

  std::string text;  // of a title
  std::optional<Rgb> colour;
  bool growsWithChart = true;
  std::string fontText;  // as the program gave it
  std::optional<Font> font;
  // In percent of the chart, from its upper left corner. Nothing: where it fits.
  struct Place {
    double across = 0, down = 0;
  };
  std::optional<Place> place;

  // Nothing for what has no text of its own. All together are told by the title.
  static std::optional<Part> PartAt(Element element);
};

// A wall of the box.
struct ChartFace {
  Rgb usual;  // as programs read it
  std::optional<Rgb> chosen = std::nullopt;

  Rgb colour() const { return chosen.value_or(usual); }
};

// Between the chart's edges and its box, in percent of the chart.
struct Margins {
  double top = 10, bottom = 10, left = 20, right = 10;
  friend bool operator==(const Margins&, const Margins&) = default;
};

// Of the box, in percent of its width.
struct Proportions {
  double height = 100, depth = 50;
};

struct Range {
  double low = 0, high = 0;
};

class Chart {
 public:
  // --- Its kind, such as "3DPIE" ---
  ChartKind kind = ChartKind::kLine;
  bool isDeep = false;
  std::string KindText() const;
  void SetKind(std::string_view text);     // what makes no sense is a flat line chart
  void ChangeKind(std::string_view text);  // Error::Component for what has neither 2D nor 3D

  // --- Numbers ---
  int setCount() const { return setCount_; }
  int pointCount() const { return pointCount_; }
  void SetCounts(int sets, int points);  // Error::Component while there are numbers
  // 0 for one that was never written. Error::Component beyond the counts.
  double At(Element element) const;
  void Write(Element element, double value);
  // "North=12,18|South=7,11|": a text that does not end with the separator of items ends with that of sets,
  // which is used from then on. False for a name in the middle; then nothing has changed.
  bool Load(std::string_view text, char betweenItems, char& behindSet, char point = '.');
  void ClearNumbers();  // and the labels of the points
  void ClearAll();      // and all other texts

  // Of the sets with numbers; each ends with the last one that was written.
  std::span<const std::vector<double>> sets() const { return sets_; }
  size_t longest() const;  // how many points the longest has
  Range Values() const;
  Range Sums() const;  // of stacks
  std::optional<double> wishedLow, wishedHigh;

  // --- Texts ---
  // Error::Component for a name or label that there is none of.
  std::string TextOf(Element element) const;
  void SetText(Element element, std::string_view text);
  std::array<ChartText, ChartText::kParts> texts;
  ChartText* PartOf(Element element) {  // null for what has no text of its own
    const std::optional<ChartText::Part> part = ChartText::PartAt(element);
    return part ? &texts[*part] : nullptr;
  }
  const std::vector<std::string>& legends() const { return legends_; }
  const std::vector<std::string>& pointTexts() const { return pointTexts_; }
  void SetPointTexts(std::vector<std::string> texts) { pointTexts_ = std::move(texts); }
  // Beside the values of a stack, when there is one alone.
  const std::vector<std::string>& stackTexts() const { return stackTexts_; }
  std::string StackText(int set) const;
  void SetStackText(int set, std::string_view text);

  // --- Looks ---
  // As programs read them; how those are painted that no program has chosen is decided in colours.h.
  static constexpr int kColourCount = 32;  // then they repeat
  static size_t ColourPlace(int set) { return static_cast<size_t>(set - 1) % kColourCount; }
  Rgb ColourOf(int set) const { return ChosenColour(set).value_or(kColours[ColourPlace(set)]); }
  std::optional<Rgb>& ChosenColour(int set) { return colours_[ColourPlace(set)]; }
  const std::optional<Rgb>& ChosenColour(int set) const { return colours_[ColourPlace(set)]; }
  std::array<std::optional<Rgb>, 3> axisColours;  // of what stands along them
  ChartFace back = {{192, 192, 192}}, bottom = {{128, 128, 128}}, left = {{192, 192, 192}};
  bool hasGround = false;   // chosen, also when it is the usual white
  bool HasOwnLook() const;  // a colour or a picture of the program
  // How points are placed: 1 with room on both sides, 2 from edge to edge, 3 that way, but counted from 1.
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
  void SetProportion(double Proportions::*which, double percent);  // 0: both are the usual ones
  std::optional<bool> fillsMargins;  // in both directions, whatever its proportions
  // Without a place of the program's own for anything, the box takes all that the texts leave.
  bool IsFree() const;

  // --- A picture behind it all ---
  std::string wallpaperName;
  Picture wallpaper;
  enum WallpaperPlace {
    kStretch = 6,
    kTile = 7,
    kInBox = 8
  };  // 0 to 5: at an edge, as 1 to 6 above
  int wallpaperPlace = 0;
  Box wallpaperBox;

 private:
  std::vector<double>& Grown(size_t set, size_t points);

  int setCount_ = 0, pointCount_ = 0;
  std::vector<std::vector<double>> sets_;
  size_t stored_ = 0;  // values in all of them
  std::vector<std::string> legends_, pointTexts_, stackTexts_;
  Margins margins_;
  bool hasMargins_ = false;
  std::optional<Proportions> proportions_;
  std::array<std::optional<Rgb>, kColourCount> colours_;
  static const std::array<Rgb, kColourCount> kColours;
};

}  // namespace vlt::gui
