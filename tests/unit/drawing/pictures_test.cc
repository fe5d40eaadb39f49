/*
 * Checks the way of pictures from the bytes of a file to pixels and on to a canvas. Small pictures
 * made in memory are written and read back, and SVG texts are drawn at the size that a given room
 * allows. DrawPicture is judged by the lines that a LineCanvas records, and VectorIcons by the
 * pixels it makes from the library's own file of icons. The request to interrupt is shared by the
 * whole process, so the test that makes it must also clear it.
 */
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
#include "platform/signals.h"

namespace vlt {
namespace {

// Pixels hold opacity in the top byte, then red, green and blue. kClear is fully transparent,
// kPlain is opaque white.
constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kClear = 0, kPlain = 0xFFFFFFFF;

Picture PictureOf(int width, std::vector<uint32_t> pixels) {
  // Pixels come row after row, so their count must be a multiple of the width: 6 at width 3 make 2
  // rows. The height is worked out before the move below empties the vector.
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
  // Transparency is lost in a BMP file here: clear pixels come back white.
  EXPECT_EQ(*ReadPicture(bmp).pixels,
            (std::vector<uint32_t>{kRed, kGreen, kPlain, kPlain, kGreen, kRed}));
  // JPEG doesn't keep exact colours, so only the height is compared.
  EXPECT_EQ(ReadPicture(WritePicture(picture, PictureFormat::kJpeg)).height, 2);

  // A truncated file, an empty one, and one that isn't a picture.
  for (const std::string& damaged :
       {bmp.substr(0, bmp.size() - 12), pngFile.substr(0, pngFile.size() - 12), std::string(),
        std::string(99, 'x')})
    EXPECT_THROW(ReadPicture(damaged), ValueError);
}

// The attributes in size go into the root element. The usual shape is a black rectangle of 100 by
// 50, which gives a picture its size when the attributes don't.
std::string Svg(std::string_view size, std::string_view shapes = "<path d='M0 0H100V50H0z'/>") {
  return "<svg xmlns='http://www.w3.org/2000/svg'\n" + std::string(size) + ">" +
         std::string(shapes) + "</svg>";
}

TEST(PictureFiles, OfShapesAreDrawnAsLargeAsTheyAreShown) {
  // A picture keeps its proportions in the room. For 100 by 50 in 300 by 300 the factors are 3 and
  // 6: the smaller gives 300 by 150, and with true the larger gives 600 by 300, which covers the
  // room. Huge sizes are held back: without a room to 5793 by 5793, about 33.6 million pixels, and
  // in a room of 1e5 by 1e5 to 2896 by 1448, about 4.2 million.
  const struct {
    const char* size;
    PictureRoom room;
    int width, height;  // in pixels
    double points;      // across
  } kCases[] = {
      {"viewBox='0 0 100 50'", {}, 100, 50, 100},
      {"viewBox='0 0 100 50'", {300, 300}, 300, 150, 100},
      {"viewBox='0 0 100 50'", {300, 300, true}, 600, 300, 100},
      {"viewBox='0 0 100 50' width='100%'", {10, 50}, 10, 5, 100},
      {"width='96' height='96'", {48, 500}, 48, 48, 96},
      {"stroke-width='1'", {300, 300}, 100, 50, 100},  // the picture doesn't define its size
      {"width='1e9' height='1e9'", {300, 200}, 200, 200, 1e9},
      {"width='1e9' height='1e9'", {}, 5793, 5793, 1e9},
      {"viewBox='0 0 100 50'", {1e5, 1e5}, 2896, 1448, 100},
  };
  for (const auto& c : kCases) {
    const Picture picture = ReadPicture(Svg(c.size), c.room);
    EXPECT_EQ(picture.width, c.width) << c.size;
    EXPECT_EQ(picture.height, c.height) << c.size;
    // The scale is pixels for each point: 300 pixels at scale 3 are 100 points. One percent is
    // left for rounding to whole pixels.
    EXPECT_NEAR(picture.width / picture.scale, c.points, c.points / 100) << c.size;
    // The shape fills its half of the picture, not only a corner.
    if (std::string_view(c.size).starts_with("view"))
      EXPECT_EQ(picture.pixels->back(), 0xFF000000) << c.size;
  }
}

TEST(PictureFiles, ASignalEndsTheWorkOnThem) {
  // Noise of 30 octaves over four million pixels takes long enough for the request to be noticed
  // before the drawing is done.
  const std::string slow = Svg("width='2000' height='2000'",
                               "<filter id='f'><feTurbulence baseFrequency='.9' numOctaves='30'/>"
                               "</filter><rect width='2000' height='2000' filter='url(#f)'/>");
  // The request is already pending when both pictures are read, so the test needs no second thread
  // and no timing.
  RequestInterrupt();
  // Quick work isn't interrupted.
  EXPECT_EQ(ReadPicture(Svg("viewBox='0 0 100 50'")).width, 100);
  try {
    ReadPicture(slow);
    // Reached only if the slow picture was finished in spite of the request.
    ADD_FAILURE();
  } catch (const ValueError& failure) {
    EXPECT_EQ(failure.error, Error::Interrupted);
  }
  // Without this, the request could end slow work in a later test of the same process.
  ClearInterrupt();
}

TEST(PictureFiles, StandInTheirPlaceAsTheModeSays) {
  // 200 pixels at width 20 make 10 rows. They can all be clear, since the canvas writes sizes and
  // places but no pixels.
  const Picture picture = PictureOf(20, std::vector<uint32_t>(200));
  // Centred in 10 by 30, the picture loses (20 - 10) / 2 = 5 columns on the left and starts (30 -
  // 10) / 2 = 10 down. Tiles across 25 are one whole picture and 5 columns of the next. Fitting
  // into 40 by 40 takes the smaller of the factors 2 and 4, so it becomes 40 by 20, and centring
  // that leaves 10 above.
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

TEST(PictureFiles, ColoursAreBlended) {
  // The number is the percentage of the first colour: 25% of 200 is 50, and 75% of 100 is 75.
  EXPECT_EQ(Blend({200, 0, 0}, {0, 100, 0}, 25), (Rgb{50, 75, 0}));
}

TEST(VectorIcons, DrawsEveryBuiltInPictureInEverySize) {
  // Without VLT_ROOT the library is looked for below the working directory.
  const char* root = std::getenv("VLT_ROOT");
  std::ifstream file(std::string(root ? root : ".") + "/library/programs/_bmp/pictures");
  const VectorIcons book(std::string(std::istreambuf_iterator<char>(file), {}));
  const std::string names = book.Names();
  EXPECT_TRUE(names.starts_with("ToStart,Down,ToEnd,"));
  EXPECT_TRUE(names.ends_with(",Edget,Pointer"));
  // The four system names are added by hand, so that they are drawn whether or not Names lists
  // them, one of them in small letters.
  std::istringstream each(names + ",sys_stop,SYS_EXCLAMATION,SYS_INFO,SYS_QUESTION");
  for (std::string name; std::getline(each, name, ',');) {
    const Picture picture = book.Draw(name, 1.5);
    // Icons are 16 points wide, so a scale of 1.5 gives 24 pixels.
    ASSERT_EQ(picture.width, 24) << name;
    EXPECT_TRUE(std::ranges::any_of(*picture.pixels, [](uint32_t pixel) { return pixel != 0; }))
        << name;
  }
  // An unknown name gives an empty picture and doesn't throw.
  EXPECT_TRUE(book.Draw("nobody", 1).IsEmpty());
}

}  // namespace
}  // namespace vlt
