// Pictures as programs name them: in windows, on buttons, in menus and on pages.
//
//     !Calendar    a built-in one (library/programs/_bmp/pictures), else the file *bmp/calendar.bmp
//     !SYS_STOP    a sign of the system; also _EXCLAMATION, _INFO, _QUESTION
//     logo.png     a file; logo alone is logo.bmp
//     #3           what has been drawn on channel 3 so far
//
// ",T" behind the name makes the colour of its upper left corner clear, ",G" gives its light grey the colour that
// the picture lies on.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "drawing/canvas.h"
#include "platform/file.h"

namespace vlt {

class Channel;

struct PictureUse {
  double scale = 1;         // of the display, for pictures that have no size of their own
  std::optional<Rgb> face;  // what the picture lies on
  PictureRoom room = {};
  bool isFromText = false;  // the name was printed, see MadePicture
};

// The program's own 'PICTURE'( has named it. Printed text may come from anywhere: a record, a partner, a file. Any other
// name that stands there leads to pictures in the program's folder, in that of UsePictureFolder, in the library and below
// them. Else the picture is left out, and the log tells.
void MadePicture(Interpreter& in, std::string_view name);
bool HasMadePicture(Interpreter& in, std::string_view name);

// Error::NoFile where there is none, Error::FileType for a damaged one. The same file gives the same pixels
// as long as somebody has them and the file stays as it is. An empty one is left out.
Picture FindPicture(Interpreter& in, std::string_view name, const PictureUse& use = {});

// A program goes on drawing on a channel that pictures show. "#3" becomes "#3:17": the page that is open there now,
// and not the one that may follow. Other names stay as they are.
std::string NameOfPage(Interpreter& in, std::string_view name);
// The same pixels until more is drawn there; an empty picture when the page is closed.
Picture PictureOfPage(Interpreter& in, std::string_view page);

// What was drawn on a channel, as a file in the format of that name's ending.
std::string PictureFileOf(Channel& channel, std::string_view name);

// A picture as its file has it, for who reads that himself or sends it on.
struct PictureFile {
  std::string path;     // empty: there is none
  std::string version;  // another one as soon as the file has changed or been replaced
  std::shared_ptr<const std::string> sent;
  Links links = Links::kFollowed;
  bool isLeftOut = false;  // it has no path then

  std::string Bytes() const;
};
PictureFile FindPictureFile(Interpreter& in, std::string_view name, bool isFromText);
// Nothing for built-in pictures, which are the same on every machine.
std::optional<PictureFile> FileOfOwnPicture(Interpreter& in, std::string_view name,
                                            bool isFromText);

// At a client: a program of another machine means its own pictures. They come from there (devices/remote/pictures.h),
// and only names with "[rmt]" are those of files here, where the person lets it use them. Others are not there.
struct SentPicture {
  std::string page;                         // see NameOfPage
  std::shared_ptr<const std::string> file;  // empty: there is no such picture
};
using MayShow = std::function<bool(const std::string& path)>;
void ShowSentPictures(Interpreter& in, MayShow mayShow);
void TakeSentPicture(Interpreter& in, std::string_view name, SentPicture picture);

// Pictures named "!..." are looked for there first. False for what is no folder.
bool UsePictureFolder(Interpreter& in, std::string_view folder);
std::string PictureFolder(Interpreter& in);  // empty: none

// The built-in ones, with commas between them.
std::string PictureNames(Interpreter& in);

}  // namespace vlt
