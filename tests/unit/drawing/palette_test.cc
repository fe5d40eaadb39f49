/*
 * Checks how colours are read from text, kept in a palette and turned into pairs of text and
 * ground that people can read. Palette gives colours by number, and ShownColours combines them
 * with a window's own pair to find what Attributes look like on the screen. Contrast is the
 * measure: 4.5 is the least for usual text, 3 for faint or disabled text. Each test builds its own
 * palette, so changes to one don't reach another.
 */
#include "drawing/palette.h"

#include <gtest/gtest.h>

#include "drawing/readable.h"
#include "drawing/shown_colours.h"

namespace vlt {
namespace {

TEST(Palette, ReadsAndNamesColours) {
  Palette palette;
  // Capitals and outer blanks make no difference, and a part above 255 is cut to it: 300 becomes
  // 255. Unknown names, the number 99 and DEFAULT give no colour.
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
  // With true as second argument, a bare RED must be the dark one.
  EXPECT_EQ(palette.Parse("RED", true), (Rgb{128, 0, 0}));
  EXPECT_EQ(ColourText(Rgb{192, 192, 192}), "GRAY");
  EXPECT_EQ(ColourText(Rgb{255, 0, 0}), "LIGHT RED");
  // A colour without a name is written in the form that Parse reads.
  EXPECT_EQ(ColourText(Rgb{1, 2, 3}), "RGB:1,2,3");
}

TEST(Palette, AFullOneGivesTheNearestColour) {
  Palette palette;
  // The loop watches the size and not i, because adding a colour that is already there need not
  // make the palette larger.
  for (int i = 0; palette.size() < Palette::kMost; ++i)
    palette.Add({static_cast<uint8_t>(i), 0, 0});
  // No room is left for this colour, so Add must return the number of the closest one, which
  // differs by 1 in green.
  int nearest = palette.Add({100, 1, 0});
  EXPECT_EQ(palette.size(), Palette::kMost);
  EXPECT_EQ(palette.At(nearest), (Rgb{100, 0, 0}));
  EXPECT_EQ(palette.At(300), (Rgb{255, 0, 0}));
}

TEST(Palette, TextsCanBeReadOnAnyGround) {
  const Rgb yellow{255, 255, 0}, navy{0, 0, 128};
  EXPECT_EQ(ReadableOn(yellow, kBlack), kBlack);
  // The first argument is the ground. A wanted colour that reads badly gives way to black or
  // white: light grey on yellow becomes black, and black on navy below becomes white.
  EXPECT_EQ(ReadableOn(yellow, {239, 240, 241}), kBlack);
  EXPECT_EQ(ReadableOn(navy, kBlack), kWhite);
}

// Colours that terminals showed on black are readable in windows, on any background.
TEST(ShownColours, TextCanBeReadUntilAProgramChoosesItsGround) {
  const Palette palette;
  const ColourPair light{{35, 38, 41}, kWhite}, dark{{239, 240, 241}, {42, 46, 50}};
  constexpr int kOnWhite = 7, kOnBlue = 4, kTexts = 16;
  for (const ColourPair& own : {light, dark}) {
    const ShownColours colours(palette, own);
    for (int text = 0; text < kTexts; ++text) {
      const Attributes look = Attributes{0}.WithForeground(text).WithBackground(kOnWhite);
      // Reversed text swaps the pair, and must be as readable as the plain one.
      for (Attributes shown : {look, look.With(kReverse)}) {
        const ColourPair pair = colours.Of(shown);
        EXPECT_GE(Contrast(pair.text, pair.ground), 4.5) << text;
      }
      const ColourPair faint = colours.Of(look.With(kDim));
      EXPECT_GE(Contrast(faint.text, faint.ground), 3) << text;
      const Attributes both = look.WithBackground(kOnBlue);
      // Once a program sets a ground other than 7, the palette's colours are shown unchanged, even
      // for text 4 on ground 4, blue on blue.
      EXPECT_EQ(colours.Of(both), (ColourPair{palette.At(text), {0, 0, 128}}));
    }
    const Attributes usual = Attributes{0}.WithBackground(kOnWhite);
    EXPECT_EQ(colours.Of(usual), own);
    EXPECT_EQ(colours.Of(usual.WithForeground(kOnWhite)), own);  // was white on black
    // Black lines take the window's text colour, or they would vanish on the dark ground.
    EXPECT_EQ(colours.Line(kBlack), own.text);
  }
}

// For any colours that a program has chosen for a control.
TEST(ShownColours, WhatIsDisabledStandsBackAndCanBeRead) {
  const Palette palette;
  constexpr int kColours = 16;
  for (const Rgb around : {Rgb{239, 240, 241}, Rgb{42, 46, 50}})
    for (int text = 0; text < kColours; ++text)
      for (int ground = 0; ground < kColours; ++ground) {
        const ColourPair own{palette.At(text), palette.At(ground)}, pale = Paled(own, around);
        EXPECT_GE(Contrast(pale.text, pale.ground), 3) << text << " on " << ground;
        // Only pairs that were readable must lose contrast. One with text and ground alike has to
        // gain some to reach 3.
        if (Contrast(own.text, own.ground) >= 4.5)
          EXPECT_LT(Contrast(pale.text, pale.ground), Contrast(own.text, own.ground)) << text;
      }
}

TEST(ShownColours, APaletteOfItsOwnIsShownAsItIs) {
  Palette palette;
  // A changed colour counts as the program's choice, so it must come out exactly, although this
  // yellow is hard to read on white.
  palette.Set(3, {250, 250, 0});
  const Attributes yellow = Attributes{0}.WithForeground(3).WithBackground(7);
  const ColourPair light{kBlack, kWhite}, dark{{239, 240, 241}, {42, 46, 50}};
  EXPECT_EQ(ShownColours(palette, light).Of(yellow).text, (Rgb{250, 250, 0}));
  // Now ground 7 is chosen too: the dark window shows white there instead of its own ground.
  palette.Set(7, kWhite);
  EXPECT_EQ(ShownColours(palette, dark).Of(yellow), (ColourPair{{250, 250, 0}, kWhite}));
}

}  // namespace
}  // namespace vlt
