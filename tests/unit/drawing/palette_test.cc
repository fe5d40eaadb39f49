#include "drawing/palette.h"

#include <gtest/gtest.h>

#include "drawing/readable.h"

namespace vlt {
namespace {

TEST(Palette, ReadsAndNamesColours) {
  Palette palette;
  const struct {
    const char* text;
    std::optional<Rgb> colour;
  } kTexts[] = {
      {" DARK RED ", Rgb{128, 0, 0}},    {"light red", Rgb{255, 0, 0}},
      {"RGB:300,0,12", Rgb{255, 0, 12}}, {"COLOUR 3", Rgb{255, 255, 0}},
      {"COLOUR 99", std::nullopt},       {"DEFAULT", std::nullopt},
      {"GRAY", Rgb{192, 192, 192}},      {"DARK GRAY", Rgb{128, 128, 128}},
      {"PURPLE", std::nullopt},
  };
  for (auto& t : kTexts) EXPECT_EQ(palette.Parse(t.text), t.colour) << t.text;
  EXPECT_EQ(palette.Parse("RED", true), (Rgb{128, 0, 0}));
  EXPECT_EQ(ColourText(Rgb{192, 192, 192}), "GRAY");
  EXPECT_EQ(ColourText(Rgb{255, 0, 0}), "LIGHT RED");
  EXPECT_EQ(ColourText(Rgb{1, 2, 3}), "RGB:1,2,3");
}

TEST(Palette, AFullOneGivesTheNearestColour) {
  Palette palette;
  for (int i = 0; palette.size() < Palette::kMost; ++i)
    palette.Add({static_cast<uint8_t>(i), 0, 0});
  int nearest = palette.Add({100, 1, 0});
  EXPECT_EQ(palette.size(), Palette::kMost);
  EXPECT_EQ(palette.At(nearest), (Rgb{100, 0, 0}));
  EXPECT_EQ(palette.At(300), (Rgb{255, 0, 0}));
}

TEST(Palette, TextsCanBeReadOnAnyGround) {
  const Rgb yellow{255, 255, 0}, navy{0, 0, 128};
  EXPECT_EQ(ReadableOn(yellow, kBlack), kBlack);
  EXPECT_EQ(ReadableOn(yellow, {239, 240, 241}), kBlack);
  EXPECT_EQ(ReadableOn(navy, kBlack), kWhite);
}

}  // namespace
}  // namespace vlt
