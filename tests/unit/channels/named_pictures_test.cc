/*
 * Checks how a name leads to pixels and which errors stop it. A small helper writes a picture of
 * two by two pixels with a chosen color in two corners, and calling it again changes the file
 * behind a name that was already looked up. The extension may be left out, and options follow a
 * comma.
 */
#include "channels/named_pictures.h"

#include <filesystem>

#include "channels/program.h"
#include "drawing/picture_file.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

TEST(NamedPictures, AreFoundReadOnceAndMadeClear) {
  char folder[] = "/tmp/pictures.XXXXXX";
  const std::string name = std::string(mkdtemp(folder)) + "/logo";
  const auto write = [&](uint32_t first) {
    const auto pixels = std::make_shared<const std::vector<uint32_t>>(
        std::vector<uint32_t>{first, 0xFF00FF00, 0xFFC0C0C0, first});
    WriteWholeFile(name + ".bmp", WritePicture({2, 2, pixels}, PictureFormat::kBmp));
  };
  BasicProgram program;
  Interpreter& in = program.in;

  write(0xFFFF0000);
  const Picture picture = FindPicture(in, name);
  EXPECT_EQ(picture.pixels, FindPicture(in, name + ".bmp").pixels);
  // The option clears every pixel that has the color of the first one, so both red corners become
  // 0.
  EXPECT_EQ(*FindPicture(in, name + ",t").pixels,
            (std::vector<uint32_t>{0, 0xFF00FF00, 0xFFC0C0C0, 0}));
  // The light gray C0C0C0 gives way to the face color 1, 2, 3.
  EXPECT_EQ(FindPicture(in, name + ",G", {.face = Rgb{1, 2, 3}}).pixels->at(2), 0xFF010203);
  write(0xFF0000FF);
  // The changed file is read again, while the picture found earlier keeps its own red pixels.
  EXPECT_EQ(FindPicture(in, name).pixels->front(), 0xFF0000FF);
  EXPECT_EQ(picture.pixels->front(), 0xFFFF0000);

  EXPECT_EQ(CatchError(in, [&] { FindPicture(in, name + ".png"); }), Error::NoFile);
  WriteWholeFile(name + ".png", "no picture");
  EXPECT_EQ(CatchError(in, [&] { FindPicture(in, name + ".png"); }), Error::FileType);
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace vlt
