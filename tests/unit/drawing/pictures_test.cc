#include "drawing/pictures.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <sstream>

#include "base/error.h"
#include "drawing/line_canvas.h"
#include "drawing/picture_file.h"
#include "drawing/sketch_book.h"

namespace vlt {
namespace {

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kClear = 0, kPlain = 0xFFFFFFFF;

Picture PictureOf(int width, std::vector<uint32_t> pixels) {
  const int height = static_cast<int>(pixels.size()) / width;
  return {width, height, std::make_shared<const std::vector<uint32_t>>(std::move(pixels))};
}

TEST(PictureFiles, GiveBackWhatWasWritten) {
  const Picture picture = PictureOf(3, {kRed, kGreen, kClear, kClear, kGreen, kRed});
  const std::string pngFile = WritePicture(picture, PictureFormat::kPng);
  const Picture png = ReadPicture(pngFile);
  EXPECT_EQ(png.width, 3);
  EXPECT_EQ(*png.pixels, *picture.pixels);
  const std::string bmp = WritePicture(picture, PictureFormat::kBmp);
  EXPECT_EQ(*ReadPicture(bmp).pixels,
            (std::vector<uint32_t>{kRed, kGreen, kPlain, kPlain, kGreen, kRed}));
  EXPECT_EQ(ReadPicture(WritePicture(picture, PictureFormat::kJpeg)).height, 2);

  // The end is missing; nothing at all; no picture.
  for (const std::string& damaged :
       {bmp.substr(0, bmp.size() - 12), pngFile.substr(0, pngFile.size() - 12), std::string(),
        std::string(99, 'x')})
    EXPECT_THROW(ReadPicture(damaged), ValueError);
}

TEST(PictureFiles, StandInTheirPlaceAsTheModeSays) {
  const Picture picture = PictureOf(20, std::vector<uint32_t>(200));
  const struct {
    Box place;
    PictureDrawing::Mode mode;
    const char* lines;
  } kCases[] = {
      {{5, 5, 12, 30}, PictureDrawing::kCorner, "picture 20x10 0,0 12x10 at 5,5 12x10\n"},
      {{0, 0, 10, 30}, PictureDrawing::kCentre, "picture 20x10 5,0 10x10 at 0,10 10x10\n"},
      {{0, 0, 7, 70}, PictureDrawing::kStretch, "picture 20x10 0,0 20x10 at 0,0 7x70\n"},
      {{0, 0, 25, 10},
       PictureDrawing::kTile,
       "picture 20x10 0,0 20x10 at 0,0 20x10\npicture 20x10 0,0 5x10 at 20,0 5x10\n"},
      {{0, 0, 40, 40}, PictureDrawing::kFit, "picture 20x10 0,0 20x10 at 0,0 40x20\n"},
      {{0, 0, 40, 40}, PictureDrawing::kFitCentre, "picture 20x10 0,0 20x10 at 0,10 40x20\n"},
  };
  LineCanvas canvas;
  for (const auto& c : kCases) {
    DrawPicture(canvas, picture, c.place, c.mode);
    EXPECT_EQ(canvas.Take(), c.lines);
  }
}

TEST(PictureFiles, ADisabledOneKeepsItsEdges) {
  const Picture picture =
      PictureOf(4, {kPlain, kPlain, kPlain, kPlain, kPlain, kRed, kRed, kPlain,  //
                    kPlain, kRed, kRed, kPlain, kPlain, kPlain, kPlain, kPlain});
  EXPECT_EQ(*MakeDisabled(picture, {0, 255, 0}, {255, 0, 0}).pixels,
            (std::vector<uint32_t>{kRed, kRed, 0, 0, kRed, 0, kGreen, 0,  //
                                   0, kGreen, kGreen, 0, 0, 0, 0, 0}));
  EXPECT_EQ(Shade(kBlack, 50), (Rgb{127, 127, 127}));
  EXPECT_EQ(Shade(kWhite, -50), (Rgb{127, 127, 127}));
  EXPECT_EQ(Blend({200, 0, 0}, {0, 100, 0}, 25), (Rgb{50, 75, 0}));
}

TEST(SketchBook, DrawsEveryBuiltInPictureInEverySize) {
  const char* root = std::getenv("VLT_ROOT");
  std::ifstream file(std::string(root ? root : ".") + "/library/programs/_bmp/pictures");
  const SketchBook book(std::string(std::istreambuf_iterator<char>(file), {}));
  const std::string names = book.Names();
  EXPECT_TRUE(names.starts_with("ToStart,Down,ToEnd,"));
  EXPECT_TRUE(names.ends_with(",Edget,Pointer"));
  std::istringstream each(names + ",sys_stop,SYS_EXCLAMATION,SYS_INFO,SYS_QUESTION");
  for (std::string name; std::getline(each, name, ',');) {
    const Picture picture = book.Draw(name, 1.5);
    ASSERT_EQ(picture.width, 24) << name;
    EXPECT_TRUE(std::ranges::any_of(*picture.pixels, [](uint32_t pixel) { return pixel != 0; }))
        << name;
  }
  EXPECT_TRUE(book.Draw("nobody", 1).IsEmpty());
}

}  // namespace
}  // namespace vlt
