// The pictures of a PDF file. The file contains each one once, however often it is drawn, as it was
// when it was drawn first.
#include <algorithm>

#include "base/bytes.h"
#include "base/error.h"
#include "base/text.h"
#include "channels/named_pictures.h"
#include "devices/pdf/pdf_pages.h"
#include "drawing/pictures.h"
#include "platform/crypto.h"

namespace vlt {
namespace {

constexpr size_t kMostRecent = 8;

// The marker that begins the frame contains the size and the number of colours.
JpegFrame FrameOf(std::string_view bytes) {
  // Steps from marker to marker until it finds a frame, and fails if the data isn't a JPEG or ends
  // before one.
  constexpr uint8_t kMark = 0xFF;
  const auto byte = [&](size_t at) {
    // Reading past the end gives 0, so the check of the first two bytes also rejects empty data.
    return at < bytes.size() ? static_cast<uint8_t>(bytes[at]) : 0;
  };
  if (byte(0) != kMark || byte(1) != 0xD8) Fail(Error::Cancelled);
  // The condition keeps the size and the number of colours, up to 9 bytes after the marker, inside
  // the data.
  for (size_t at = 2; at + 9 < bytes.size();) {
    const uint8_t kind = byte(at + 1);
    if (byte(at) != kMark || kind == 0xD9) break;
    // C4, C8 and CC lie in the range of the frame markers but don't begin a frame; C4, for
    // instance, holds Huffman tables.
    const bool isFrame =
        kind >= 0xC0 && kind <= 0xCF && kind != 0xC4 && kind != 0xC8 && kind != 0xCC;
    if (isFrame)
      return {ReadBig<uint16_t>(&bytes[at + 7]), ReadBig<uint16_t>(&bytes[at + 5]), byte(at + 9)};
    // The length counts its own two bytes but not the two of the marker: a length of 16 moves on
    // by 18.
    at += 2 + size_t{ReadBig<uint16_t>(&bytes[at + 2])};
  }
  Fail(Error::Cancelled);
}

bool IsJpeg(std::string_view name) {
  return EndsIgnoringCase(name, ".jpg") || EndsIgnoringCase(name, ".jpeg");
}

std::string KeyOf(const Picture& picture) {
  constexpr int kSha1 = 4;
  // The size is part of the key because the digest covers just the pixels, which can be equal for
  // 2 by 8 and 4 by 4.
  return std::to_string(picture.width) + ":" + std::to_string(picture.scale) +
         MessageDigest(kSha1, {reinterpret_cast<const char*>(picture.pixels->data()),
                               picture.pixels->size() * sizeof(uint32_t)});
}

}  // namespace

// Returns the number of the picture, or 0 if it is left out. A name stands for the same picture
// while its file doesn't change.
int PdfPages::StoreJpeg(const std::string& name) {
  const PictureFile file = FindPictureFile(in_, name, true);
  if (file.isLeftOut) return 0;
  // With the version in the key, a changed file is stored as a new picture, and the old number
  // stays valid for what was drawn before.
  const std::string key = file.path + "," + file.version;
  const auto known = std::ranges::find(pictures_, key, &StoredPicture::key);
  // Numbers start at 1, since 0 means that nothing is drawn.
  if (known != pictures_.end()) return static_cast<int>(known - pictures_.begin()) + 1;
  const std::string bytes = file.Bytes();
  const JpegFrame frame = FrameOf(bytes);
  // Checked before anything is stored, so a failure adds nothing to the document or the list.
  // DrawPicture also divides by these sizes.
  if (frame.width == 0 || frame.height == 0) Fail(Error::Cancelled);
  document_->AddJpeg(bytes, frame);
  // Must follow each picture added to the document, as the place in this list is its number. One
  // pixel counts as one point here.
  pictures_.push_back({key, double(frame.width), double(frame.height)});
  return static_cast<int>(pictures_.size());
}

int PdfPages::Store(const PictureDrawing& drawing, double pointsForUnit) {
  constexpr double kScale = 3;
  if (IsJpeg(drawing.name)) return StoreJpeg(drawing.name);
  // Asks for three pixels per point, so the room is enlarged by the same factor; 600 pixels at
  // scale 3 are stored as 200 points.
  const Picture picture = FindPicture(
      in_, drawing.name,
      {.scale = kScale, .room = RoomOf(drawing, pointsForUnit * kScale), .isFromText = true});
  if (picture.IsEmpty()) return 0;
  // A hit saves the digest of all pixels in KeyOf.
  for (const auto& [recent, number] : recent_)
    if (recent.pixels == picture.pixels) return number;
  const std::string key = KeyOf(picture);
  const auto known = std::ranges::find(pictures_, key, &StoredPicture::key);
  // For a new picture `known` is the end of the list, so this is already the number it gets below.
  const int number = static_cast<int>(known - pictures_.begin()) + 1;
  if (known == pictures_.end()) {
    document_->AddPicture(picture);
    pictures_.push_back({key, picture.width / picture.scale, picture.height / picture.scale});
  }
  // The oldest entry makes room once there are 8.
  if (recent_.size() == kMostRecent) recent_.erase(recent_.begin());
  recent_.emplace_back(picture, number);
  return number;
}

void PdfPages::DrawPicture(const PictureDrawing& drawing, const PageState& state) {
  const Point units = {drawing.to.x - drawing.from.x, drawing.to.y - drawing.from.y};
  // A box whose corners are reversed or on one line draws nothing, and its picture isn't stored
  // either.
  if (units.x <= 0 || units.y <= 0 || drawing.name.empty()) return;
  const int number = Store(drawing, PointsOf(1, state));
  if (number == 0) return;
  const auto& [key, width, height] = pictures_[static_cast<size_t>(number) - 1];
  const PdfPoint corner = PointsOf(drawing.from, state), box = PointsOf(units, state);
  // Positions are relative to the upper left corner of the box.
  const auto draw = [&](double w, double h, double right = 0, double down = 0) {
    // The document is given the lower left corner, so the height is added before OnPage turns y
    // around.
    document_->DrawPicture(number, OnPage({corner.x + right, corner.y + down + h}), w, h);
  };
  // The smaller ratio keeps the whole picture inside: 200 by 100 in a box of 100 by 100 gives 0.5,
  // so 100 by 50.
  const double fit = std::min(box.x / width, box.y / height);
  switch (drawing.mode) {
    case PictureDrawing::kCorner:
      return draw(width, height);
    case PictureDrawing::kCentre:
      return draw(width, height, (box.x - width) / 2, (box.y - height) / 2);
    case PictureDrawing::kTile:
      // Draws whole tiles only: a width of 30 in a box of 100 gives 3 columns and leaves 10 points
      // empty.
      for (int row = 0; (row + 1) * height <= box.y; ++row)
        for (int column = 0; (column + 1) * width <= box.x; ++column)
          draw(width, height, column * width, row * height);
      return;
    case PictureDrawing::kFit:
      return draw(width * fit, height * fit);
    case PictureDrawing::kFitCentre:
      return draw(width * fit, height * fit, (box.x - width * fit) / 2, (box.y - height * fit) / 2);
    default:
      // Stretches the picture to the box, whatever its proportions.
      return draw(box.x, box.y);
  }
}

}  // namespace vlt
