/*
 * Decodes picture files into 32-bit pixels and encodes such pixels again, through a library loaded
 * at run time. ReadPicture checks the raw bytes, then lets Read work on a copy in a thread of its
 * own while it polls for signals. During loading, the library calls ChooseSize, which sets the
 * size and leaves its findings in the Reading that Read owns; PictureFrom then copies the result.
 * WritePicture does its work on the caller's thread. Both directions share one PixbufLibrary and
 * must see an empty `failure` before they call its entries.
 */
#include "drawing/picture_file.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <future>
#include <memory>

#include "base/error.h"
#include "base/text.h"
#include "drawing/pictures.h"
#include "platform/library.h"
#include "platform/signals.h"
#include "platform/thread.h"

namespace vlt {
namespace {

// Both stay incomplete, as this code handles nothing but pointers to them.
struct Pixbuf;  // types of the library
struct Loader;

// The entry points, declared by hand. The casts in the constructor hide any mismatch from the
// compiler, so each signature must agree with the library's C interface, where truth values are
// ints.
struct PixbufLibrary {
  Libraries libraries;
  // Empty if everything was found. Otherwise entries may be null and mustn't be called.
  std::string failure;

  Loader* (*newLoader)();
  int (*load)(Loader*, const unsigned char* bytes, size_t count, void** error);
  int (*closeLoader)(Loader*, void** error);
  void (*setSize)(Loader*, int width, int height);
  unsigned long (*connect)(void* object, const char* event, void (*handler)(), void* data,
                           void (*release)(void*, void*), int options);
  void* (*formatOf)(Loader*);
  int (*hasShapes)(void* format);
  Pixbuf* (*pictureOf)(Loader*);
  int (*width)(const Pixbuf*);
  int (*height)(const Pixbuf*);
  int (*rowLength)(const Pixbuf*);
  int (*channels)(const Pixbuf*);
  const unsigned char* (*pixels)(const Pixbuf*);
  Pixbuf* (*newPicture)(const unsigned char* data, int colours, int hasAlpha, int bits, int width,
                        int height, int rowLength, void (*release)(unsigned char*, void*), void*);
  int (*save)(Pixbuf*, char** bytes, size_t* count, const char* type, const char* const* options,
              const char* const* values, void** error);
  void (*release)(void* object);
  void (*free)(void* memory);

  PixbufLibrary() {
    const int64_t library = libraries.Load("libgdk_pixbuf-2.0.so.0");
    if (!library) {
      failure = libraries.LastFailure();
      return;
    }
    // The type to cast to comes from the member itself. A missing name doesn't stop the search, so
    // `failure` names the last one missing.
    const auto find = [&](auto& entry, std::string_view name) {
      entry =
          reinterpret_cast<std::remove_reference_t<decltype(entry)>>(libraries.Find(library, name));
      if (!entry) failure = std::string(name).append(" is missing");
    };
    find(newLoader, "gdk_pixbuf_loader_new");
    find(load, "gdk_pixbuf_loader_write");
    find(closeLoader, "gdk_pixbuf_loader_close");
    find(setSize, "gdk_pixbuf_loader_set_size");
    // This function and the last two belong to GObject and GLib, which gdk-pixbuf depends on, yet
    // they are looked up through the same handle.
    find(connect, "g_signal_connect_data");
    find(formatOf, "gdk_pixbuf_loader_get_format");
    find(hasShapes, "gdk_pixbuf_format_is_scalable");
    find(pictureOf, "gdk_pixbuf_loader_get_pixbuf");
    find(width, "gdk_pixbuf_get_width");
    find(height, "gdk_pixbuf_get_height");
    find(rowLength, "gdk_pixbuf_get_rowstride");
    find(channels, "gdk_pixbuf_get_n_channels");
    find(pixels, "gdk_pixbuf_read_pixels");
    find(newPicture, "gdk_pixbuf_new_from_data");
    find(save, "gdk_pixbuf_save_to_bufferv");
    find(release, "g_object_unref");
    find(free, "g_free");
  }
};

// Never unloaded: its types stay registered with GObject.
const PixbufLibrary& Library() {
  // The object is never destroyed, so a thread that ReadPicture has abandoned can go on using it
  // while the program ends. Initialization of a local static happens once, even if several threads
  // arrive together.
  static const PixbufLibrary& library = *new PixbufLibrary;
  return library;
}

// Reads up to four bytes, the last one first: 2C 01 gives 1, then 1 * 256 + 44 = 300. The range
// isn't checked here; callers test IsBmp first, whose minimum size covers the header's fields.
uint32_t LittleEndian(std::string_view bytes, size_t at, size_t width) {
  uint32_t value = 0;
  for (size_t i = width; i-- > 0;) value = value << 8 | static_cast<uint8_t>(bytes[at + i]);
  return value;
}

// The header of a .bmp file.
constexpr size_t kBmpHeader = 54, kPixelsAt = 10, kWidthAt = 18, kHeightAt = 22, kDepthAt = 28,
                 kCompressionAt = 30;

bool IsBmp(std::string_view bytes) {
  return bytes.starts_with("BM") && bytes.size() >= kBmpHeader;
}

// The library accepts a truncated .bmp file.
bool IsCutShort(std::string_view bytes) {
  // The length can be computed from the header only for uncompressed pixels, which compression 0
  // stands for.
  if (!IsBmp(bytes) || LittleEndian(bytes, kCompressionAt, 4) != 0) return false;
  const uint64_t width = LittleEndian(bytes, kWidthAt, 4);
  // A negative height means that the rows are stored from the top down. Widening to 64 bits first
  // lets even the lowest 32-bit value be negated.
  const int64_t height = static_cast<int32_t>(LittleEndian(bytes, kHeightAt, 4));
  // Rows are padded to a multiple of four bytes: 3 pixels of 24 bits are 72 bits, (72 + 31) / 32 =
  // 3 units, so 12 bytes.
  const uint64_t row = (width * LittleEndian(bytes, kDepthAt, 2) + 31) / 32 * 4;
  const uint64_t rows = static_cast<uint64_t>(height < 0 ? -height : height);
  // The claimed start of the pixels may lie beyond the end; the limit makes `have` 0 then instead
  // of wrapping around.
  const uint64_t have =
      bytes.size() - std::min<uint64_t>(LittleEndian(bytes, kPixelsAt, 4), bytes.size());
  // Dividing avoids the product of row and rows, which can exceed 64 bits. With 10 rows of 12
  // bytes, 119 bytes give 11 and are too few, 120 give 12 and suffice.
  return rows > 0 && row > have / rows;
}

// The library also accepts a truncated .png file.
bool MissesEnd(std::string_view bytes) {
  return bytes.starts_with("\x89PNG") && bytes.rfind("IEND") == bytes.npos;
}

// The library scales only drawings that state their size. In others, the shapes keep their size.
bool CanBeScaled(std::string_view svg) {
  const size_t at = svg.find("<svg");
  if (at == svg.npos) return false;
  // Without a ">", the huge count makes substr take everything up to the end.
  const std::string_view root = svg.substr(at, svg.find('>', at) - at);
  const auto says = [&](std::string_view name) {
    // The name must follow a blank or line break, so that "stroke-width" doesn't pass for "width".
    // There is always a character before it, because `root` begins with "<svg".
    size_t found = root.find(name);
    while (found != root.npos && root[found - 1] > ' ') found = root.find(name, found + 1);
    return found != root.npos;
  };
  // A percentage is relative to the surroundings and states no size of its own.
  return says("viewBox") || (says("width") && says("height") && root.find('%') == root.npos);
}

constexpr double kLargestSide = 32767;

// Returns the pixels per point for a vector drawing. Whatever size the drawing claims, it gets no
// more pixels than people can see, and a small one that fills a sheet of paper doesn't become a
// large print job.
double ScaleOfShapes(double width, double height, const PictureRoom& room) {
  // Limits for the number of pixels. Their square roots are taken below because the scale applies
  // to both sides. Width and height must be positive, which ChooseSize has checked.
  constexpr double kMostShown = 1 << 25, kMostGrown = 1 << 22;
  const double most =
      std::min(kLargestSide / std::max(width, height), std::sqrt(kMostShown / width / height));
  if (room.IsNone()) return std::min(most, 1.0);
  const double across = room.width / width, down = room.height / height;
  // For a drawing of 100 by 100 in a room of 400 by 300, the ratios are 4 and 3: filling takes 4,
  // fitting 3.
  const double wished = room.isFilled ? std::max(across, down) : std::min(across, down);
  // The last limit holds back enlargement only: 100 by 100 points grow at most 20.48 times, and
  // being at least 1, it never shrinks a drawing that is large already.
  return std::min({wished, most, std::max(std::sqrt(kMostGrown / width / height), 1.0)});
}

// What Read and the callback ChooseSize exchange, passed through the library as an untyped
// pointer. It must live until the loader is closed.
struct Reading {
  PictureRoom room;
  double scale = 1;
  bool isTooLarge = false;
};

// Called when the size is known. A file of a few bytes can claim billions of pixels, and the
// library would allocate them; with size 0 it gives up.
void ChooseSize(Loader* loader, int width, int height, Reading* reading) {
  const PixbufLibrary& library = Library();
  if (width > 0 && height > 0 && library.hasShapes(library.formatOf(loader))) {
    reading->scale = ScaleOfShapes(width, height, reading->room);
    const auto pixels = [&](int points) {
      // At least 1, since a thin drawing could otherwise round to 0, the size that makes the
      // library give up.
      return std::max(static_cast<int>(std::lround(points * reading->scale)), 1);
    };
    if (reading->scale != 1) library.setSize(loader, pixels(width), pixels(height));
    return;
  }
  // The product is computed in 64 bits because two large ints would overflow. 16384 by 8192 is
  // just allowed.
  reading->isTooLarge =
      std::max(width, height) > kLargestSide || int64_t{width} * height > kMostPixels;
  if (reading->isTooLarge) library.setSize(loader, 0, 0);
}

Picture PictureFrom(const PixbufLibrary& library, const Pixbuf* from, double scale) {
  Picture picture{.width = library.width(from), .height = library.height(from), .scale = scale};
  const size_t channels = static_cast<size_t>(library.channels(from));
  auto pixels = std::make_shared<std::vector<uint32_t>>();
  pixels->reserve(static_cast<size_t>(picture.width) * static_cast<size_t>(picture.height));
  for (int y = 0; y < picture.height; ++y) {
    // Rows may be followed by padding, so each start is computed from the row length, not from
    // where the previous row ended.
    const unsigned char* at = library.pixels(from) + ptrdiff_t{y} * library.rowLength(from);
    // The library delivers bytes in the order red, green, blue and perhaps alpha; without alpha,
    // 10 20 30 becomes the opaque 0xFF102030.
    for (int x = 0; x < picture.width; ++x, at += channels)
      pixels->push_back((channels == 4 ? uint32_t{at[3]} << 24 : 0xFF000000) |
                        uint32_t{at[0]} << 16 | uint32_t{at[1]} << 8 | at[2]);
  }
  picture.pixels = std::move(pixels);
  return picture;
}

Picture Read(std::string_view bytes, const PictureRoom& room) {
  const PixbufLibrary& library = Library();
  const std::unique_ptr<Loader, void (*)(void*)> loader(library.newLoader(), library.release);
  Reading reading{.room = CanBeScaled(bytes) ? room : PictureRoom()};
  library.connect(loader.get(), "size-prepared", reinterpret_cast<void (*)()>(ChooseSize), &reading,
                  nullptr, 0);
  const bool isLoaded = library.load(
      loader.get(), reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size(), nullptr);
  // Closing marks the end of the data, and some formats are decoded only then. It is also due
  // after a failed load, before the loader is released, so the results are tested afterwards.
  const bool isWhole = library.closeLoader(loader.get(), nullptr);
  // The loader owns this picture, so PictureFrom must copy the pixels before `loader` goes out of
  // scope.
  const Pixbuf* picture = isLoaded && isWhole ? library.pictureOf(loader.get()) : nullptr;
  // Tested first, because refusing the size also makes loading fail, which would otherwise be
  // reported as a wrong file type.
  if (reading.isTooLarge) Fail(Error::SystemCall);
  if (!picture || MissesEnd(bytes)) Fail(Error::FileType);
  return PictureFrom(library, picture, reading.scale);
}

// Returns red, green, blue and, for formats that have it, alpha. Other formats get a white
// background.
std::string BytesOf(const Picture& picture, bool hasAlpha) {
  std::string bytes;
  // Rows follow each other without padding, which WritePicture relies on when it states the row
  // length.
  bytes.reserve(picture.pixels->size() * (hasAlpha ? 4 : 3));
  for (uint32_t pixel : *picture.pixels) {
    for (int shift : {16, 8, 0})
      bytes += static_cast<char>(hasAlpha ? pixel >> shift & 0xFF : PartOnWhite(pixel, shift));
    if (hasAlpha) bytes += static_cast<char>(pixel >> 24);
  }
  return bytes;
}

}  // namespace

std::string WhyNoPictures() {
  return Library().failure;
}

PictureFormat FormatOf(std::string_view fileName) {
  if (EndsIgnoringCase(fileName, ".png")) return PictureFormat::kPng;
  return EndsIgnoringCase(fileName, ".jpg") || EndsIgnoringCase(fileName, ".jpeg")
             ? PictureFormat::kJpeg
             : PictureFormat::kBmp;
}

bool HasSixteenColours(std::string_view bytes) {
  // Four bits for a pixel allow 2^4 = 16 colours. IsBmp has to come first, as it ensures that the
  // depth can be read.
  return IsBmp(bytes) && LittleEndian(bytes, kDepthAt, 2) == 4;
}

Picture ReadPicture(std::string_view bytes, const PictureRoom& room) {
  const PixbufLibrary& library = Library();
  if (!library.failure.empty()) Fail(Error::SystemCall);
  if (bytes.empty() || IsCutShort(bytes)) Fail(Error::FileType);
  // The library can't be interrupted. After a signal, its thread is abandoned with everything that
  // it uses.
  using Task = std::packaged_task<Picture()>;
  // The thread may outlive this call, so it gets its own copy of the bytes and the room, and a
  // share in the task.
  const auto task =
      std::make_shared<Task>([copy = std::string(bytes), room] { return Read(copy, room); });
  // Unlike a future from std::async, this one doesn't wait for the task when destroyed, so an
  // interrupted call can return at once.
  std::future<Picture> picture = task->get_future();
  std::thread thread = StartThread([task] { (*task)(); });
  const bool isEnding = EndRequested();  // what a program draws while it ends is still wanted
  while (picture.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready) {
    // An interrupt always stops the waiting; a request to end does so only if it came after the
    // reading began.
    if (!InterruptPending() && (isEnding || !EndRequested())) continue;
    // Destroying a thread that is neither joined nor detached would terminate the program.
    thread.detach();
    Fail(Error::Interrupted);
  }
  thread.join();
  // Also rethrows here what Read threw in the other thread.
  return picture.get();
}

std::string WritePicture(const Picture& picture, PictureFormat format) {
  const PixbufLibrary& library = Library();
  if (!library.failure.empty() || picture.IsEmpty()) Fail(Error::SystemCall);
  // Indexed by PictureFormat, so the order must match the enumeration.
  constexpr const char* kTypes[] = {"png", "jpeg", "bmp"};
  constexpr const char* kNone[] = {nullptr};
  // Names and values correspond by position, and a null pointer ends each list.
  constexpr const char* kQuality[] = {"quality", nullptr};
  constexpr const char* kBest[] = {"92", nullptr};
  const bool isJpeg = format == PictureFormat::kJpeg, hasAlpha = format == PictureFormat::kPng;
  // Must be declared before `source`, which refers to these bytes without copying them and so has
  // to be destroyed first.
  const std::string pixels = BytesOf(picture, hasAlpha);
  const std::unique_ptr<Pixbuf, void (*)(void*)> source(
      library.newPicture(reinterpret_cast<const unsigned char*>(pixels.data()), 0, hasAlpha, 8,
                         picture.width, picture.height, picture.width * (hasAlpha ? 4 : 3), nullptr,
                         nullptr),
      library.release);
  char* bytes = nullptr;
  size_t count = 0;
  const bool isSaved = library.save(source.get(), &bytes, &count, kTypes[static_cast<int>(format)],
                                    isJpeg ? kQuality : kNone, isJpeg ? kBest : kNone, nullptr);
  // Takes over the buffer before the check, so that it is freed on failure as well as after the
  // copy below.
  const std::unique_ptr<char, void (*)(void*)> owner(bytes, library.free);
  if (!isSaved) Fail(Error::SystemCall);
  return std::string(bytes, count);
}

}  // namespace vlt
