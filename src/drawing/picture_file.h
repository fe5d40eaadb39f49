// Reads and writes picture files of all common formats with gdk-pixbuf. The library is loaded when
// the first picture needs it, and stays loaded.
#pragma once

#include <string>
#include <string_view>

#include "drawing/canvas.h"

namespace vlt {

enum class PictureFormat { kPng, kJpeg, kBmp };
// Returns the format for the extension of a file's name; BMP for unknown ones.
PictureFormat FormatOf(std::string_view fileName);

// Returns why this machine can't load pictures; an empty string if it can.
std::string WhyNoPictures();

inline constexpr int64_t kMostPixels = int64_t{1} << 27;  // of one picture

// Throws Error::FileType if the bytes are no picture or a truncated one, and Error::SystemCall if
// it is too large or the library is missing. Vector drawings (SVG) are rendered for `room`. A few
// of them can take hours: a signal ends that with Error::Interrupted.
Picture ReadPicture(std::string_view bytes, const PictureRoom& room = {});
std::string WritePicture(const Picture& picture, PictureFormat format);

// True for a .bmp file with 16 colours.
bool HasSixteenColours(std::string_view bytes);

}  // namespace vlt
