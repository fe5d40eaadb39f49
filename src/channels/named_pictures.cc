/*
 * Turns the names by which programs show pictures into pixels, and shares decoded pixels while
 * somebody holds them. FindPicture tries a page sent by another machine, then what is drawn on a
 * channel; a name with "!" goes on to the picture folder and the built-in sketches, and what is
 * left becomes a file that LookFor finds and Load decodes. Each interpreter has one PictureCache,
 * made by ShelfOf at first use, which also holds the sent pictures, the picture folder and the
 * names a program has made. Once ShowSentPictures has set mayShow there, the interpreter acts as a
 * client: files need permission, and CheckRoom limits the pixels.
 */
#include "channels/named_pictures.h"

#include <algorithm>
#include <cstdlib>
#include <set>

#include "base/characters.h"
#include "base/text.h"
#include "channels/state.h"
#include "core/file_names.h"
#include "core/level.h"
#include "core/ports.h"
#include "core/program.h"
#include "core/waiting.h"
#include "drawing/palette.h"
#include "drawing/picture_file.h"
#include "drawing/pictures.h"
#include "drawing/sketch_book.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/signals.h"
#include "platform/whole_file.h"

namespace vlt {

// Cache of pictures: as long as somebody still shows one, it need not be loaded again.
struct PictureCache {
  // An entry holds its pixels weakly, so that the cache doesn't keep them in memory. When the last
  // user drops them, the entry stays but counts as empty, and the next Get makes the picture
  // again.
  struct Known {
    std::string version;
    Picture picture;  // without its pixels
    std::weak_ptr<const std::vector<uint32_t>> pixels;
  };

  // Calls make unless the pixels are still alive and the version is the same. If make or CheckRoom
  // raises an error, the former entry stays as it was.
  template <typename Make>
  Picture Get(const std::string& key, const std::string& version, Make make) {
    if (const auto known = pictures.find(key); known != pictures.end()) {
      Picture picture = known->second.picture;
      picture.pixels = known->second.pixels.lock();
      if (!picture.IsEmpty() && known->second.version == version) return picture;
    }
    Picture picture = make();
    CheckRoom(picture);
    Known known = {version, picture, picture.pixels};
    // The strong reference has to go, or the pixels would live as long as the cache. The local
    // picture still holds them for the caller.
    known.picture.pixels.reset();
    // An empty picture isn't stored, so the next call tries again.
    if (!picture.IsEmpty()) pictures.insert_or_assign(key, std::move(known));
    return picture;
  }

  // A picture with a page is decoded on arrival and lies in shown. Any other has an empty shown,
  // and its file is decoded when FindPicture needs it.
  struct Sent {
    SentPicture picture;
    int version;
    Picture shown;  // of a page
  };

  // A few bytes can stand for half a gigabyte of one colour, and another machine may send them again and again.
  void CheckRoom(const Picture& another) const {
    if (!mayShow || another.IsEmpty()) return;
    // The new pixels are not in the maps yet, so they are counted first. Then come those that
    // somebody still holds, and the sent pages, which the shelf itself keeps alive.
    size_t all = another.pixels->size();
    for (const auto& [key, known] : pictures)
      if (const auto pixels = known.pixels.lock()) all += pixels->size();
    for (const auto& [name, one] : sent)
      if (!one.shown.IsEmpty()) all += one.shown.pixels->size();
    if (all > kMostPixels) Fail(Error::Memory);
  }
  const Sent* FindSent(std::string_view name) const {
    const auto found = sent.find(name);
    return found == sent.end() ? nullptr : &found->second;
  }

  std::map<std::string, Known> pictures;
  std::map<std::string, Sent, std::less<>> sent;
  // Becomes the version of a sent picture. A second one of the same name gets a higher number, so
  // Get doesn't return the pixels of the first.
  int timesSent = 0;
  MayShow mayShow;  // at a client
  VectorIcons sketches;
  std::string folder;  // of the program's own
  std::set<std::string, std::less<>> made;
};

namespace {

constexpr std::string_view kSketches = "/_bmp/pictures";
constexpr Rgb kLightGrey = {192, 192, 192};

// The sketches are read once, at the first call, so the library folder must be known by then.
// Without the file, the shelf starts with an empty text for them.
PictureCache& ShelfOf(Interpreter& in) {
  std::shared_ptr<PictureCache>& shelf = StateOf(in).pictures;
  if (!shelf) {
    const std::string name = in.fileNames.libraryFolder + std::string(kSketches);
    shelf = std::make_shared<PictureCache>(PictureCache{
        .sketches = VectorIcons(FindFile(name) ? ReadWholeFile(name) : std::string())});
  }
  return *shelf;
}

// A point in a folder's name doesn't count: in "pics.old/logo" the point is at 4 and the slash at
// 8, so there is no ending, and LookFor adds ".bmp".
bool HasEnding(std::string_view name) {
  const size_t point = name.rfind('.'), folder = name.find_last_of("/\\");
  return point != name.npos && (folder == name.npos || point > folder);
}

// Includes the inode and the size, because another file of that name may have been created in the same moment.
std::string FileVersion(const std::string& path) {
  const std::optional<FileInfo> file = FindFile(path);
  if (!file) return {};
  return std::to_string(file->id.inode) + ':' + std::to_string(file->version) + ':' +
         std::to_string(file->size);
}

PictureFile FileAt(const std::string& path) {
  return {path, FileVersion(path), nullptr};
}

std::string_view WithoutLook(std::string_view name) {
  return name.substr(0, name.find(','));
}

// Expects a path whose links are already resolved, and resolves the folder likewise. The added
// slash keeps "/a/pics2/x.png" from counting as below "/a/pics".
bool IsBelow(const std::string& real, std::string_view folder) {
  const std::string above = folder.empty() ? std::string() : RealPath(folder);
  return !above.empty() && real.starts_with(above + "/");
}

// Returns true if a printed text may show this file. A program that was typed in has no folder but the current one.
bool IsAmongOwn(Interpreter& in, const std::string& real) {
  if (IsBelow(real, ShelfOf(in).folder) || IsBelow(real, in.fileNames.libraryFolder)) return true;
  // Walks from the running program through its callers; the folder of any of them will do. The
  // current folder counts if none of them has an absolute path.
  bool hasFolder = false;
  for (const Level* level = in.level.get(); level; level = level->caller.get()) {
    const std::string& program = level->program->path;
    if (!program.starts_with('/')) continue;
    hasFolder = true;
    if (IsBelow(real, FolderPart(program))) return true;
  }
  return !hasFolder && IsBelow(real, CurrentFolder());
}

PictureFile LeftOut(Interpreter& in, std::string_view name) {
  in.host->Log("Left out, because only printed text names it: the picture " + std::string(name));
  return {.isLeftOut = true};
}

// A program of another machine can get everything that is shown for it as a file: it takes a picture of its window.
// Pictures of the library are available to everybody. For others, the result has no path unless the user lets the
// program use them.
PictureFile FileToShow(Interpreter& in, const std::string& path) {
  const MayShow& mayShow = ShelfOf(in).mayShow;
  if (!mayShow) return FileAt(path);
  const std::string real = RealPath(path), library = RealPath(in.fileNames.libraryFolder);
  const bool isOfLibrary = !library.empty() && real.starts_with(library + "/");
  if (!isOfLibrary && !mayShow(real)) return {};
  // Passes on the resolved path, the one that mayShow was asked about, and refuses links when it
  // is read.
  return {real, FileVersion(real), nullptr, Links::kRefused};
}

// Text that was printed before the picture can't be undone. So if somebody interrupts this, the statement fails,
// and is not retried automatically.
Picture ReadUnlessInterrupted(Interpreter& in, std::string_view bytes, const PictureRoom& room) {
  try {
    return ReadPicture(bytes, room);
  } catch (const ValueError& failure) {
    if (failure.error != Error::Interrupted) throw;
  }
  ClearInterrupt();
  TakeSignals(in);
  RaiseError(in, Error::Interrupted);
}

Picture Load(Interpreter& in, const PictureFile& file, bool isBuiltIn, char option,
             const PictureUse& use) {
  const std::optional<Rgb>& face = use.face;
  if (const std::string reason = WhyNoPictures(); !reason.empty())
    RaiseError(in, Error::SystemCall, reason);
  const std::string bytes = file.Bytes();
  const Picture picture = ReadUnlessInterrupted(in, bytes, use.room);
  // The option T comes first, for built-in pictures too. Then a built-in one gets transparent
  // light grey, unless G and a face are given. For the rest, light grey becomes the face if G asks
  // for it, or if the picture has sixteen colours and GrayMapping isn't 0. Without a face, these
  // stay unchanged.
  if (option == 'T') {
    const std::optional<Rgb> corner = FirstColour(picture);
    return corner ? ReplaceColour(picture, *corner, std::nullopt) : picture;
  }
  if (isBuiltIn && !(option == 'G' && face))
    return ReplaceColour(picture, kLightGrey, std::nullopt);
  const bool takesFace =
      option == 'G' || (HasSixteenColours(bytes) &&
                        IniFile(in.start.settingsFile).Number("Config", "GrayMapping", 1) != 0);
  return face && takesFace ? ReplaceColour(picture, kLightGrey, face) : picture;
}

}  // namespace

std::string PictureFile::Bytes() const {
  // A sent picture has a path such as "sent/logo", which is a key for the cache and no place on
  // the disk. So its bytes must come first.
  return sent ? *sent : ReadWholeFile(path, links);
}

void MadePicture(Interpreter& in, std::string_view name) {
  // Stored without the look, so that a name made as "logo.png,T" also permits "logo.png" and
  // "logo.png,G".
  ShelfOf(in).made.emplace(WithoutLook(name));
}

bool HasMadePicture(Interpreter& in, std::string_view name) {
  return ShelfOf(in).made.contains(WithoutLook(name));
}

// Returns an empty path if nothing is found, where FindPictureFile raises an error. A name that
// wasn't sent goes on to the search for files, at a client too.
static PictureFile LookFor(Interpreter& in, std::string name, bool isFromText) {
  constexpr std::string_view kHere = "[rmt]";
  const PictureCache& shelf = ShelfOf(in);
  const bool isStrange = isFromText && !shelf.mayShow && !HasMadePicture(in, name);
  if (shelf.mayShow && BeginsIgnoringCase(name, kHere)) {
    name.erase(0, kHere.size());
  } else if (const PictureCache::Sent* sent = shelf.FindSent(name)) {
    // The other machine has said that there is no such picture, so no file of that name is looked
    // for here.
    if (sent->picture.file->empty()) return {};
    return {"sent/" + name, std::to_string(sent->version), sent->picture.file};
  }
  if (!HasEnding(name)) name += ".bmp";
  for (FileName places(in, name); places.Next();) {
    const std::optional<FileInfo> there = FindFile(places.Path());
    if (!there || there->kind != FileKind::kFile) continue;
    if (isStrange) {
      const std::string real = RealPath(places.Path());
      // The first file found decides for a printed name: if it lies elsewhere, later places are
      // not tried. A file that FileToShow refuses, however, lets the search go on.
      if (!IsAmongOwn(in, real)) return LeftOut(in, places.Path());
      return {real, FileVersion(real), nullptr, Links::kRefused};
    }
    PictureFile file = FileToShow(in, places.Path());
    if (!file.path.empty()) return file;
  }
  return {};
}

PictureFile FindPictureFile(Interpreter& in, std::string_view name, bool isFromText) {
  PictureFile file = LookFor(in, std::string(name), isFromText);
  if (file.path.empty() && !file.isLeftOut)
    Fail(Error::NoFile);  // a program that prints with 'EG' skips the picture
  return file;
}

// Returns the path of a picture of any format in a folder, or an empty string if there is none.
static std::string FileInFolder(const std::string& folder, const std::string& name) {
  // A name with a slash could lead out of the folder. The endings are tried in this order, so a
  // .png wins over a .bmp of the same name; the files must have names in lower case.
  if (folder.empty() || name.find_first_of("/\\") != name.npos) return {};
  for (const char* ending : {".png", ".bmp", ".ico", ".gif", ".jpg"}) {
    const std::string path = folder + '/' + MapBytes(name, kLowerCase) + ending;
    if (FindFile(path)) return path;
  }
  return {};
}

std::optional<PictureFile> FileOfOwnPicture(Interpreter& in, std::string_view name,
                                            bool isFromText) {
  if (!name.starts_with('!')) return LookFor(in, std::string(name), isFromText);
  const std::string own = FileInFolder(ShelfOf(in).folder, std::string(name.substr(1)));
  if (own.empty()) return std::nullopt;
  return FileAt(own);
}

void ShowSentPictures(Interpreter& in, MayShow mayShow) {
  ShelfOf(in).mayShow = std::move(mayShow);
}

void TakeSentPicture(Interpreter& in, std::string_view name, SentPicture picture) {
  PictureCache& shelf = ShelfOf(in);
  // A picture of the same name will be replaced, so its size is left out of the sum. Both checks
  // come before the change: if one fails, the former picture stays.
  size_t all = name.size() + picture.file->size();
  for (const auto& [other, sent] : shelf.sent)
    if (other != name) all += other.size() + sent.picture.file->size();
  if (all > static_cast<size_t>(in.memory.limit)) RaiseError(in, Error::Memory);
  Picture shown;
  if (!picture.page.empty() && !picture.file->empty()) shown = ReadPicture(*picture.file);
  shelf.CheckRoom(shown);
  shelf.sent.insert_or_assign(std::string(name),
                              PictureCache::Sent{std::move(picture), ++shelf.timesSent, shown});
}

bool UsePictureFolder(Interpreter& in, std::string_view folder) {
  const std::optional<FileInfo> found = folder.empty() ? std::nullopt : FindFile(folder);
  if (!folder.empty() && (!found || found->kind != FileKind::kFolder)) return false;
  // At a client, the user must let the program use what lies in the folder; "any" stands for such
  // a file and need not exist.
  if (!folder.empty() && FileToShow(in, std::string(folder) + "/any").path.empty()) return false;
  ShelfOf(in).folder = folder.empty() ? "" : FullPath(folder);
  return true;
}

std::string PictureFolder(Interpreter& in) {
  return ShelfOf(in).folder;
}

static Channel* ChannelNamed(Interpreter& in, std::string_view name) {
  if (!name.starts_with('#') || !std::all_of(name.begin() + 1, name.end(), IsDigit)) return nullptr;
  return FindChannel(in, ToInt(name.substr(1)));
}

static std::string PageOn(Channel& channel) {
  return channel.Fact("HDC").value_or("");
}

std::string NameOfPage(Interpreter& in, std::string_view name) {
  // A sent page comes before a channel of this interpreter with the same number, as in FindPicture
  // and PictureOfPage.
  if (const PictureCache::Sent* sent = ShelfOf(in).FindSent(name); sent && name.starts_with('#'))
    return std::string(name) + ":" + sent->picture.page;
  Channel* channel = ChannelNamed(in, name);
  return std::string(name) + (channel ? ":" + PageOn(*channel) : "");
}

Picture PictureOfPage(Interpreter& in, std::string_view page) {
  const size_t colon = page.find(':');
  if (colon == page.npos) return {};
  if (const PictureCache::Sent* sent = ShelfOf(in).FindSent(page.substr(0, colon)))
    return sent->picture.page == page.substr(colon + 1) ? sent->shown : Picture();
  Channel* channel = ChannelNamed(in, page.substr(0, colon));
  // If the channel has another page by now, "#3:17" no longer matches, and the result is empty
  // instead of the wrong page.
  return channel && PageOn(*channel) == page.substr(colon + 1) ? channel->Shown() : Picture();
}

Picture FindPicture(Interpreter& in, std::string_view typed, const PictureUse& use) {
  PictureCache& shelf = ShelfOf(in);
  // For "logo,T" the comma is at 4 and the option is T. For "logo" and "logo," nothing follows,
  // and the option is a blank.
  const size_t comma = std::min(typed.find(','), typed.size());
  const char option = comma + 1 < typed.size() ? Capital(typed[comma + 1]) : ' ';
  std::string name(typed.substr(0, comma));
  const PictureCache::Sent* const sent = shelf.FindSent(name);
  if (sent && !sent->shown.IsEmpty()) return sent->shown;
  if (Channel* channel = ChannelNamed(in, name))
    if (Picture shown = channel->Shown(); !shown.IsEmpty()) {
      if (!use.isFromText || shelf.mayShow || HasMadePicture(in, name)) return shown;
      LeftOut(in, name);
      return {};
    }
  const bool isBuiltIn = name.starts_with('!');
  const auto load = [&](const PictureFile& file) {
    if (file.isLeftOut) return Picture();
    // The key names everything that changes the pixels: "/p/logo.bmp,T" and "/p/logo.bmp,G" are
    // separate entries. The "!" marks built-in pictures, whose grey Load treats differently.
    std::string key = file.path + (isBuiltIn ? '!' : ',') + option;
    if (use.face) key += ColourText(use.face);
    PictureUse its = use;
    if (!EndsIgnoringCase(file.path, ".svg")) its.room = {};  // the same pixels for all places
    if (const PictureRoom& room = its.room; !room.IsNone())
      key += ":" + std::to_string(room.width) + (room.isFilled ? "x" : "-") +
             std::to_string(room.height);
    // The version was taken before the bytes are read. If the file changes in between, the entry
    // has the older version, and the next call loads it again.
    return shelf.Get(key, file.version, [&] { return Load(in, file, isBuiltIn, option, its); });
  };
  if (isBuiltIn && !sent) {
    name.erase(0, 1);
    if (const std::string own = FileInFolder(shelf.folder, name); !own.empty())
      return load(FileToShow(in, own));
    // Sketches are drawn for a scale, so each scale has its own entry: "!Calendar" at 1.5 has the
    // key "CALENDAR*1.500000". They come from no changing file, so their version is empty.
    const std::string key = MapBytes(name, kUpperCase) + '*' + std::to_string(use.scale);
    Picture sketch = shelf.Get(key, {}, [&] { return shelf.sketches.Draw(name, use.scale); });
    if (!sketch.IsEmpty()) return sketch;
    // No sketch has this name, so "!Calendar" is now looked for as "*bmp/Calendar", to which
    // LookFor adds ".bmp". isBuiltIn stays true, so Load still makes its light grey transparent.
    name.insert(0, "*bmp/");
  }
  return load(FindPictureFile(in, name, use.isFromText));
}

std::string PictureFileOf(Channel& channel, std::string_view name) {
  const Picture picture = channel.Shown();
  if (picture.IsEmpty()) RaiseError(channel.in, Error::FileType);
  if (const std::string reason = WhyNoPictures(); !reason.empty())
    RaiseError(channel.in, Error::SystemCall, reason);
  return WritePicture(picture, FormatOf(name));
}

std::string PictureNames(Interpreter& in) {
  return ShelfOf(in).sketches.Names();
}

}  // namespace vlt
