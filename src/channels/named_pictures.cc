#include "channels/named_pictures.h"

#include "base/characters.h"
#include "base/text.h"
#include "channels/state.h"
#include "core/file_names.h"
#include "drawing/palette.h"
#include "drawing/picture_file.h"
#include "drawing/pictures.h"
#include "drawing/sketch_book.h"
#include "platform/folder.h"
#include "platform/whole_file.h"

namespace vlt {

struct PictureShelf {
  struct Known {
    uint64_t version;
    Picture picture;  // without its pixels
    std::weak_ptr<const std::vector<uint32_t>> pixels;
  };

  std::map<std::string, Known> files;
  SketchBook sketches;
};

namespace {

constexpr std::string_view kSketches = "/_bmp/pictures";
constexpr Rgb kLightGrey = {192, 192, 192};

PictureShelf& ShelfOf(Interpreter& in) {
  std::shared_ptr<PictureShelf>& shelf = StateOf(in).pictures;
  if (!shelf) {
    const std::string name = in.fileNames.libraryFolder + std::string(kSketches);
    shelf = std::make_shared<PictureShelf>(
        PictureShelf{.sketches = SketchBook(FindFile(name) ? ReadWholeFile(name) : std::string())});
  }
  return *shelf;
}

bool HasEnding(std::string_view name) {
  const size_t point = name.rfind('.'), folder = name.find_last_of("/\\");
  return point != name.npos && (folder == name.npos || point > folder);
}

std::string FindPath(Interpreter& in, std::string name) {
  if (!HasEnding(name)) name += ".bmp";
  for (FileName places(in, name); places.Next();)
    if (const auto file = FindFile(places.Path()); file && file->kind == FileKind::kFile)
      return places.Path();
  RaiseError(in, Error::NoFile);
}

Picture Load(Interpreter& in, const std::string& path, bool isBuiltIn, char option,
             std::optional<Rgb> face) {
  if (const std::string reason = WhyNoPictures(); !reason.empty())
    RaiseError(in, Error::SystemCall, reason);
  const std::string bytes = ReadWholeFile(path);
  const Picture picture = ReadPicture(bytes);
  if (option == 'T') {
    const std::optional<Rgb> corner = FirstColour(picture);
    return corner ? ReplaceColour(picture, *corner, std::nullopt) : picture;
  }
  if (isBuiltIn && option != 'G') return ReplaceColour(picture, kLightGrey, std::nullopt);
  const bool takesFace =
      option == 'G' || (HasSixteenColours(bytes) &&
                        IniFile(in.start.settingsFile).Number("Config", "GrayMapping", 1) != 0);
  return face && takesFace ? ReplaceColour(picture, kLightGrey, face) : picture;
}

}  // namespace

Picture FindPicture(Interpreter& in, std::string_view typed, const PictureUse& use) {
  PictureShelf& shelf = ShelfOf(in);
  const size_t comma = std::min(typed.find(','), typed.size());
  const char option = comma + 1 < typed.size() ? Capital(typed[comma + 1]) : ' ';
  std::string name(typed.substr(0, comma));
  const bool isBuiltIn = name.starts_with('!');
  if (isBuiltIn) {
    name.erase(0, 1);
    if (Picture sketch = shelf.sketches.Draw(name, use.scale); !sketch.IsEmpty()) return sketch;
    name.insert(0, "*bmp/");
  }

  const std::string path = FindPath(in, name);
  const uint64_t version = FindFile(path)->version;
  std::string key = path + ',' + option;
  if (use.face) key += ColourText(use.face);
  PictureShelf::Known& known = shelf.files[key];
  if (auto pixels = known.pixels.lock(); pixels && known.version == version) {
    Picture picture = known.picture;
    picture.pixels = std::move(pixels);
    return picture;
  }
  Picture picture = Load(in, path, isBuiltIn, option, use.face);
  known = {version, picture, picture.pixels};
  known.picture.pixels.reset();
  return picture;
}

std::string PictureNames(Interpreter& in) {
  return ShelfOf(in).sketches.Names();
}

}  // namespace vlt
