// Pictures by the names that programs use: in windows, on buttons, in menus and on pages.
//
//     !Calendar    a built-in one (library/programs/_bmp/pictures), else the file *bmp/calendar.bmp
//     !SYS_STOP    an icon of the system; also _EXCLAMATION, _INFO, _QUESTION
//     logo.png     a file; logo alone is logo.bmp
//     #3           what has been drawn on channel 3 so far
//
// ",T" after the name makes the colour of its upper left corner transparent, ",G" replaces its light grey by the colour
// on which the picture lies.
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
  std::optional<Rgb> face;  // the colour on which the picture lies
  PictureRoom room = {};
  bool isFromText = false;  // the name was printed, see MadePicture
};

// Call this when the program's own 'PICTURE'( has named a picture. Printed text may come from anywhere: a record,
// another machine, a file. Any other name in it leads only to pictures in the program's folder, in that of
// UsePictureFolder, in the library and below them. Otherwise the picture is left out, and the log says so.
void MadePicture(Interpreter& in, std::string_view name);
bool HasMadePicture(Interpreter& in, std::string_view name);

// Raises Error::NoFile if there is no such picture, Error::FileType if it is damaged. The same file gives the same
// pixels as long as somebody has them and the file doesn't change. Returns an empty picture for one that is left out.
Picture FindPicture(Interpreter& in, std::string_view name, const PictureUse& use = {});

// A program may continue to draw on a channel that is shown as a picture. This turns "#3" into "#3:17": the page that
// is open there now, and not one that may follow. Other names stay as they are.
std::string NameOfPage(Interpreter& in, std::string_view name);
// Returns the same pixels until more is drawn there, and an empty picture if the page is closed.
Picture PictureOfPage(Interpreter& in, std::string_view page);

// Returns what was drawn on a channel, as a file in the format that the name's extension says.
std::string PictureFileOf(Channel& channel, std::string_view name);

// The file of a picture, for code that reads it itself or sends it to another machine
struct PictureFile {
  std::string path;     // empty if there is none
  std::string version;  // changes as soon as the file is changed or replaced
  std::shared_ptr<const std::string> sent;
  Links links = Links::kFollowed;
  bool isLeftOut = false;  // it has no path then

  std::string Bytes() const;
};
PictureFile FindPictureFile(Interpreter& in, std::string_view name, bool isFromText);
// Returns nothing for built-in pictures, which are the same on every machine.
std::optional<PictureFile> FileOfOwnPicture(Interpreter& in, std::string_view name,
                                            bool isFromText);

// On a client: a program of another machine means its own pictures, which that machine sends
// (devices/remote/pictures.h). Only names with "[rmt]" mean files here, if the user lets the program use them. Others
// are treated as missing.
struct SentPicture {
  std::string page;                         // see NameOfPage
  std::shared_ptr<const std::string> file;  // empty: there is no such picture
};
using MayShow = std::function<bool(const std::string& path)>;
void ShowSentPictures(Interpreter& in, MayShow mayShow);
void TakeSentPicture(Interpreter& in, std::string_view name, SentPicture picture);

// Sets the folder in which pictures named "!..." are looked for first. Returns false if it is no folder.
bool UsePictureFolder(Interpreter& in, std::string_view folder);
std::string PictureFolder(Interpreter& in);  // empty: none

// Returns the names of the built-in pictures, separated by commas.
std::string PictureNames(Interpreter& in);

}  // namespace vlt
