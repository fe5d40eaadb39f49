// Picture files of every usual kind, read and written by gdk-pixbuf. That library is loaded by its name when
// the first picture needs it, and stays.
#pragma once

#include <string>
#include <string_view>

#include "drawing/canvas.h"

namespace vlt {

enum class PictureFormat { kPng, kJpeg, kBmp };
// By the ending of a file's name; BMP for all others.
PictureFormat FormatOf(std::string_view fileName);

// The reason why there are no pictures on this machine; empty when there are.
std::string WhyNoPictures();

inline constexpr int64_t kMostPixels = int64_t{1} << 27;  // of a picture

// Error::FileType for bytes that are no picture, or only the beginning of one. What consists of shapes (SVG) is drawn for
// its room. A few of them can ask for hours of work: a signal ends that with Error::Interrupted.
Picture ReadPicture(std::string_view bytes, const PictureRoom& room = {});
std::string WritePicture(const Picture& picture, PictureFormat format);

// A .bmp file of 16 colours.
bool HasSixteenColours(std::string_view bytes);

}  // namespace vlt
