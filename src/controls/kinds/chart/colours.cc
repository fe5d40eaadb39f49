#include "controls/kinds/chart/colours.h"

#include <algorithm>

#include "controls/kinds/chart/scene.h"
#include "drawing/pictures.h"
#include "drawing/shown_colours.h"

namespace vlt::gui {
namespace {

constexpr double kShapeContrast = 2;
constexpr double kLeastChosen = 1.5;  // below it, a line is invisible on white
constexpr Rgb kFloor = {236, 238, 240};
constexpr int kDarkFloor = 8;  // percentage of white in the floor's colour on a dark desktop

// Colours of the first sets. All further ones are pale, and darkening them on white is enough.
constexpr Rgb kPainted[] = {
    {196, 60, 60},  {76, 150, 90}, {46, 105, 170}, {226, 170, 50}, {140, 90, 160},  {60, 160, 170},
    {140, 70, 50},  {40, 60, 110}, {60, 110, 60},  {226, 125, 50}, {100, 160, 210}, {110, 90, 170}};

// Returns true if the program has chosen a colour that is invisible on white. Old programs chose yellow or
// white for a grey wall.
bool NeedsGreyWalls(const Chart& chart) {
  for (size_t set = 1; set <= chart.sets().size(); ++set) {
    const std::optional<Rgb>& chosen = chart.ChosenColour(static_cast<int>(set));
    if (chosen && Contrast(*chosen, kWhite) < kLeastChosen) return true;
  }
  return false;
}

}  // namespace

ChartColours::ChartColours(const Chart& chart, const Sheet& sheet) {
  const bool isGrey = sheet.wall == kWhite && NeedsGreyWalls(chart);
  const Rgb floor = sheet.wall == kWhite ? kFloor : Blend(kWhite, sheet.wall, kDarkFloor);
  const auto painted = [&](const ChartFace& face, Rgb calm) {
    return face.chosen ? *face.chosen : isGrey ? face.usual : calm;
  };
  back = painted(chart.back, sheet.wall);
  left = painted(chart.left, sheet.wall);
  bottom = painted(chart.bottom, floor);
  const Rgb behind = chart.kind == ChartKind::kPie ? sheet.ground : back;
  const bool isThin = chart.kind == ChartKind::kLine || chart.kind == ChartKind::kScatter ||
                      (chart.kind == ChartKind::kRibbon && !chart.isDeep);
  for (int set = 1; set <= Chart::kColourCount; ++set) {
    const size_t place = Chart::ColourPlace(set);
    const Rgb calm = place < std::size(kPainted) ? kPainted[place] : chart.ColourOf(set);
    sets_[place] = chart.ChosenColour(set).value_or(
        WithContrast(calm, behind, isThin ? kLineContrast : kShapeContrast));
  }
}

Rgb EdgeColour(Rgb filling) {
  constexpr int kShare = 70;
  return Blend(filling, kBlack, kShare);
}

}  // namespace vlt::gui
