/*
 * Builds a PDF file object by object. The drawing methods append operators to the content of the
 * open page, so they belong between BeginPage and EndPage, which writes that content out. Fonts
 * and pictures are collected along the way, and Finish, the last call, writes them together with
 * the page tree and the bookmarks. Many references in that last part are calculated before their
 * targets are written. They hold because the file numbers its objects consecutively, so the order
 * of writing must match the arithmetic.
 */
#include "devices/pdf/pdf_writer.h"

#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/error.h"
#include "drawing/pictures.h"
#include "platform/clock.h"
#include "platform/temporary_file.h"

namespace vlt {
namespace {

std::string Reference(int object) {
  return std::to_string(object) + " 0 R";
}

// Returns the time as 20261231235959.
std::string Now() {
  const LocalTime now = ToLocalTime(Clock().Seconds());
  char digits[32];
  // The padding keeps each field in its place: 7:08:09 on 5 March 2026 gives 20260305070809.
  std::snprintf(digits, sizeof digits, "%04d%02d%02d%02d%02d%02d", now.year, now.month, now.day,
                now.hour, now.minute, now.second);
  return digits;
}

// Returns the number of bookmarks, including nested ones.
int CountOf(const std::vector<Bookmark>& level) {
  // Two bookmarks, the first with three inside it, count as (1 + 3) + (1 + 0) = 5.
  int count = 0;
  for (const Bookmark& mark : level) count += 1 + CountOf(mark.inside);
  return count;
}

}  // namespace

PdfWriter::PdfWriter(PageFile& file, const PdfOptions& options) : options_(options), file_(file) {
  WriteInformation();
}

PdfWriter::~PdfWriter() {
  // zlib allocates memory of its own behind the stream, which deleting the z_stream alone would
  // not free.
  if (zip_) deflateEnd(zip_.get());
}

void PdfWriter::WriteInformation() {
  file_.Begin();
  file_.Line("<<");
  file_.Line("/Producer " + PdfText(options_.producer));
  file_.Line("/Author " + PdfText(options_.author));
  file_.Line("/CreationDate (D:" + Now() + ")");
  file_.Line("/Creator " + PdfText(options_.creator));
  file_.Line("/Keywords " + PdfText(options_.keywords));
  file_.Line("/Subject " + PdfText(options_.subject));
  file_.Line("/Title " + PdfText(options_.title));
  file_.Line("/ModDate ()");
  file_.Line(">>");
  file_.End();
}

// All pages share one compressor, because a new one takes longer to set up than most pages take to
// compress. The lines of a page are so alike that a longer search for repeats takes time and saves
// nothing.
std::string PdfWriter::Compressed(std::string_view bytes) {
  if (zip_) {
    // A reset keeps memory and settings but forgets the earlier bytes, so each result can be
    // unpacked on its own.
    deflateReset(zip_.get());
  } else {
    // make_unique fills the struct with zeros, and null allocator fields make zlib use its default
    // ones.
    zip_ = std::make_unique<z_stream>();
    constexpr int kLevel = 4, kMemory = 8;
    if (deflateInit2(zip_.get(), kLevel, Z_DEFLATED, MAX_WBITS, kMemory, Z_FILTERED) != Z_OK)
      Fail(Error::Memory);
  }
  // deflateBound gives the largest size the result can have, so a single call with Z_FINISH has
  // room for everything and no loop is needed.
  std::string out(deflateBound(zip_.get(), bytes.size()), '\0');
  zip_->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  zip_->avail_in = static_cast<uInt>(bytes.size());
  zip_->next_out = reinterpret_cast<Bytef*>(out.data());
  zip_->avail_out = static_cast<uInt>(out.size());
  deflate(zip_.get(), Z_FINISH);
  // total_out starts at 0 after each reset, so it is the length of this result alone.
  out.resize(zip_->total_out);
  return out;
}

void PdfWriter::BeginPage() {
  // This object holds the content and stays open until EndPage. The page object that refers to it
  // by this number comes in Finish.
  pages_.push_back(file_.Begin());
}

void PdfWriter::EndPage() {
  // Compression comes before the dictionary, because /Length needs the final size.
  const std::string bytes = options_.compresses ? Compressed(content_) : std::move(content_);
  file_.Line("<< /Length " + std::to_string(bytes.size()));
  if (options_.compresses) file_.Line("/Filter /FlateDecode");
  file_.Line(" >>");
  file_.EndWithData(bytes);
  // A string that was moved from may still hold anything, so it is cleared in both cases before
  // the next page.
  content_.clear();
}

// Page contents
// -------------------------------------------------------------------------------------------------

void PdfWriter::Draw(std::span<const PathStep> path, const PathLook& look) {
  const Pen& pen = look.pen;
  // The dashes, colours and pen width set below last until the matching Q and don't affect what is
  // drawn next.
  Add("q");
  Add(pen.style == Pen::kNone   ? "[0 10]0 d"
      : pen.style == Pen::kDash ? "[3]0 d"
      : pen.style == Pen::kDot  ? "[1 2]0 d"
                                : "[]0 d");
  for (const PathStep& step : path) {
    // The kind of a step is itself the letter of its PDF operator. A rectangle is the exception,
    // because its operator has two letters.
    const std::string name = step.kind == PathStep::kRectangle ? "re" : std::string(1, step.kind);
    // The kind decides how many points precede the operator: none to close, one to move or draw a
    // line, three for a curve. A rectangle has two, and the second stands where "re" expects width
    // and height.
    if (step.kind == PathStep::kClose)
      Add(name);
    else if (step.kind == PathStep::kMove || step.kind == PathStep::kLine)
      Add(Operation({step.at}, name));
    else if (step.kind == PathStep::kCurve)
      Add(Operation({step.at, step.to, step.end}, name));
    else
      Add(Operation({step.at, step.to}, name));
  }
  Add(ColourOperands(look.inside) + " rg");
  // Without a pen, "f" fills the path and "n" drops it unpainted.
  if (pen.style == Pen::kNone) {
    Add(look.isFilled ? "f" : "n");
  } else {
    Add(ColourOperands(pen.colour) + " RG");
    // Pen widths are in half points: 3 becomes 1.5.
    Add(Decimals(pen.width / 2.0, 6) + " w");
    // "b" closes the path before it fills and strokes it, while "S" strokes it as it is, open or
    // closed.
    Add(look.isFilled ? "b" : "S");
  }
  Add("Q");
}

void PdfWriter::Fill(Box place, Rgb colour) {
  Add("q " + ColourOperands(colour) + " rg");
  // "re" takes x, y, width and height, so the size is passed as if it were a second point.
  Add(Operation({Point{place.x, place.y}, Point{place.width, place.height}}, "re f Q"));
}

void PdfWriter::Underline(Point from, Point to, int width, Rgb colour) {
  Add("q " + ColourOperands(colour) + " RG " + std::to_string(width) + " w");
  Add(Operation({from}, "m ") + Operation({to}, "l S Q"));
}

// Moves the origin to `about` and turns the axes, with `across` as cosine and `up` as sine of the
// angle. For 0 and 1 the matrix begins with 0 1 -1 0, a quarter turn counterclockwise. The "q"
// stays open until TurnBack adds its "Q", so the two calls must be paired within a page.
void PdfWriter::Turn(Point about, double across, double up) {
  Add("q " + Decimals(across, 6) + " " + Decimals(up, 6) + " " + Decimals(-up, 6) + " " +
      Decimals(across, 6) + " " + Operation({about}, "cm"));
}

void PdfWriter::BeginText(const PdfFont& font, double size, double across, Rgb colour) {
  // "BT" puts the text position back to the origin, so the first ShowText must write its full
  // position.
  textAt_ = {};
  // Fonts are compared by address, and Finish still reads them, so they must outlive the writer.
  // The font comes first because it starts as null: the other fields have no values before the
  // first text.
  if (&font != textStart_.font || size != textStart_.size || across != textStart_.across ||
      colour != textStart_.colour) {
    auto known = std::ranges::find(fonts_, &font, &std::pair<const PdfFont*, int>::first);
    // A font is named after its place in the list, the third being /F3. New ones therefore go to
    // the end and none may be removed.
    if (known == fonts_.end()) known = fonts_.insert(known, {&font, 0});
    const std::string colours = ColourOperands(colour);
    textStart_ = {&font, size, across, colour,
                  "BT\r\n" + colours + " RG\r\n" + colours + " rg\r\n/F" +
                      std::to_string(known - fonts_.begin() + 1) + " " + ShortDecimal(size) +
                      " Tf"};
    // "Tz" takes a percentage, 80 for an `across` of 0.8. It outlasts the text object, which is
    // why EndText sets it back to 100.
    if (across != 1) textStart_.lines += "\r\n" + ShortDecimal(across * 100) + " Tz";
  }
  Add(textStart_.lines);
}

void PdfWriter::ShowText(Point at, std::string_view line) {
  // "Td" moves relative to the start of the previous line. Lines at (72, 700) and (72, 688) give
  // "72 700 Td" and then "0 -12 Td".
  content_.append(std::to_string(at.x - textAt_.x)).append(" ");
  content_.append(std::to_string(at.y - textAt_.y)).append(" Td");
  AppendPdfString(content_, line);
  Add(" Tj");
  textAt_ = at;
}

void PdfWriter::DrawPicture(int number, PdfPoint at, double width, double height) {
  // A picture fills the unit square, so the matrix stretches that to width and height with its
  // lower left corner at `at`.
  Add("q " + Decimals(width, 6) + " 0 0 " + Decimals(height, 6) + " " + Operation({at}, "cm"));
  // Callers count pictures from 1 in the order they were added, without masks. If a transparent
  // picture comes first, its mask is /Im1 and drawn_ starts with 2, so number 1 draws /Im2.
  Add("/Im" + std::to_string(drawn_[static_cast<size_t>(number) - 1]) + " Do");
  Add("Q");
}

// Pictures
// -------------------------------------------------------------------------------------------------

void PdfWriter::AddJpeg(std::string_view bytes, const JpegFrame& frame) {
  std::vector<std::string> format = {frame.colours == 1   ? "/ColorSpace /DeviceGray"
                                     : frame.colours == 4 ? "/ColorSpace /DeviceCMYK"
                                                          : "/ColorSpace /DeviceRGB",
                                     "/BitsPerComponent 8"};
  // Programs that write JPEG files with four colours store them inverted.
  if (frame.colours == 4) format.push_back("/Decode [1 0 1 0 1 0 1 0]");
  // JPEG data is stored as it came, whether or not the file is compressed, since readers decode it
  // themselves.
  format.push_back("/Filter /DCTDecode");
  Store({frame.width, frame.height}, std::move(format), bytes);
  drawn_.push_back(static_cast<int>(pictures_.size()));
}

// If the file is compressed, each colour is stored as its difference from the pixel to the left,
// which compresses better. Transparency is a grey picture of its own.
void PdfWriter::AddPicture(const Picture& picture) {
  int mask = 0;
  // The mask is stored before its picture, so its number is known when the picture needs it. It
  // takes a number in pictures_ but no entry in drawn_.
  if (!picture.IsOpaque()) {
    std::string alphas;
    alphas.reserve(picture.pixels->size());
    for (uint32_t pixel : *picture.pixels) alphas += static_cast<char>(pixel >> 24);
    std::vector<std::string> format = {"/ColorSpace /DeviceGray", "/BitsPerComponent 8"};
    if (options_.compresses) {
      format.push_back("/Filter /FlateDecode");
      alphas = Compressed(alphas);
    }
    Store({picture.width, picture.height}, std::move(format), alphas);
    mask = static_cast<int>(pictures_.size());
  }
  std::string rows;
  rows.reserve(picture.pixels->size() * 3);
  const uint32_t* pixel = picture.pixels->data();
  for (int y = 0; y < picture.height; ++y) {
    // Each row starts again from zero, because the predictor works on single rows.
    uint32_t before[3] = {};
    for (int x = 0; x < picture.width; ++x, ++pixel) {
      for (int i = 0; i < 3; ++i) {
        const uint32_t part = PartUnderMask(*pixel, 16 - 8 * i);
        // The cast keeps the low eight bits, so differences wrap. From 250 to 4 it stores 10, and
        // the reader gets 250 + 10 = 260, which is 4 again.
        rows += static_cast<char>(part - before[i]);
        // Without compression `before` stays 0, and the colours themselves are stored.
        if (options_.compresses) before[i] = part;
      }
    }
  }
  std::vector<std::string> format = {"/ColorSpace /DeviceRGB", "/BitsPerComponent 8"};
  if (options_.compresses) {
    format.push_back("/Filter /FlateDecode");
    // Tells the reader to add the differences up again. Predictor 2 must go with the subtraction
    // above: one without the other spoils the colours.
    format.push_back("/DecodeParms << /Predictor 2 /Colors 3 /Columns " +
                     std::to_string(picture.width) + ">>");
    rows = Compressed(rows);
  }
  Store({picture.width, picture.height}, std::move(format), rows);
  pictures_.back().mask = mask;
  drawn_.push_back(static_cast<int>(pictures_.size()));
}

void PdfWriter::Store(Size size, std::vector<std::string> format, std::string_view bytes) {
  if (!pictureStore_) pictureStore_ = NewTemporaryFile().file;
  pictureStore_.Write(stored_, bytes);
  // The entry takes the old value of stored_ as its offset, so the total may grow only afterwards.
  StoredPicture& stored = pictures_.emplace_back(StoredPicture{
      .lines = {"<< /Type /XObject", "/Subtype /Image", "/Width " + std::to_string(size.width),
                "/Height " + std::to_string(size.height)},
      .offset = stored_,
      .length = bytes.size()});
  stored_ += bytes.size();
  std::ranges::move(format, std::back_inserter(stored.lines));
  stored.lines.push_back("/Length " + std::to_string(bytes.size()));
  // The new entry is already counted here, so the first picture is /Im1, as in the resources that
  // Finish writes.
  stored.lines.push_back("/Name /Im" + std::to_string(pictures_.size()));
}

// The end of the file
// -------------------------------------------------------------------------------------------------

void PdfWriter::Finish(const std::vector<Bookmark>& bookmarks) {
  // Fonts come first, because the resources need their object numbers.
  WriteFonts();
  // Fixes the numbers of what follows. If the page tree is object 10 and there are three pictures,
  // the resources are 11, the pictures 12 to 14 and the first page is 15. Another object written
  // in between would shift them and break the references.
  const int pages = file_.Begin(), resources = pages + 1;
  const int pictures = static_cast<int>(pictures_.size());
  firstPage_ = resources + pictures + 1;
  file_.Line("<< /Type /Pages");
  file_.Line("/Kids [");
  for (size_t i = 0; i < pages_.size(); ++i)
    file_.Line(Reference(firstPage_ + static_cast<int>(i)));
  file_.Line("]");
  file_.Line("/Count " + std::to_string(pages_.size()));
  file_.Line(">>");
  file_.End();

  file_.Begin();
  file_.Line("<< /ProcSet [ /PDF /Text /ImageC]");
  file_.Line("/XObject << ");
  for (int i = 1; i <= pictures; ++i)
    file_.Line("/Im" + std::to_string(i) + " " + Reference(resources + i));
  file_.Line(">>");
  file_.Line("/Font << ");
  for (size_t i = 0; i < fonts_.size(); ++i)
    file_.Line("/F" + std::to_string(i + 1) + " " + Reference(fonts_[i].second) + " ");
  file_.Line(">>");
  file_.Line(">>");
  file_.End();
  // Must directly follow the resources, whose /Im entries already point to these numbers.
  WritePictures(resources);

  for (int content : pages_) {
    file_.Begin();
    file_.Line("<< /Type /Page");
    file_.Line("/Parent " + Reference(pages));
    file_.Line("/MediaBox [ 0 0 " + std::to_string(options_.width) + " " +
               std::to_string(options_.height) + "]");
    file_.Line("/Contents " + Reference(content));
    file_.Line("/Resources " + Reference(resources));
    file_.Line(">>");
    file_.End();
  }

  // Bookmarks lead to pages by firstPage_, so it must be set by now.
  const int outline = WriteOutline(bookmarks);
  const int catalog = file_.Begin();
  file_.Line("<< /Type /Catalog");
  file_.Line("/Pages " + Reference(pages));
  file_.Line("/Outlines " + Reference(outline));
  if (!bookmarks.empty()) file_.Line("/PageMode /UseOutlines");
  file_.Line(">>");
  file_.End();
  file_.Finish(catalog);
}

void PdfWriter::WriteFonts() {
  for (size_t i = 0; i < fonts_.size(); ++i) {
    const PdfFont& font = *fonts_[i].first;
    fonts_[i].second = file_.Begin();
    file_.Line("<< /Type /Font");
    file_.Line("/Subtype /Type1");
    file_.Line("/Name /F" + std::to_string(i + 1));
    file_.Line("/BaseFont /" + std::string(font.name));
    // Without /Encoding, a font with its own order keeps its built-in one.
    if (!font.HasOwnOrder()) file_.Line("/Encoding /WinAnsiEncoding");
    file_.Line(">>");
    file_.End();
  }
}

void PdfWriter::WritePictures(int before) {
  for (const StoredPicture& picture : pictures_) {
    file_.Begin();
    for (const std::string& line : picture.lines) file_.Line(line);
    // Pictures are written in the order of their numbers, so number n is object `before` + n, for
    // masks too.
    if (picture.mask) file_.Line("/SMask " + Reference(before + picture.mask));
    file_.Line(">>");
    file_.EndWithData(pictureStore_.Read(picture.offset, picture.length));
  }
}

int PdfWriter::WriteOutline(const std::vector<Bookmark>& bookmarks) {
  const int outline = file_.Begin();
  file_.Line("<< /Type /Outlines");
  if (!bookmarks.empty()) {
    file_.Line("/First " + Reference(outline + 1));
    // The last bookmark of the top level is followed only by those inside it. With the outline as
    // object 20, five bookmarks in all and one inside the last, it is 20 + 5 - 1 = 24.
    file_.Line("/Last " +
               Reference(outline + CountOf(bookmarks) - CountOf(bookmarks.back().inside)));
  }
  file_.Line("/Count " + std::to_string(bookmarks.size()));
  file_.Line(">>");
  file_.End();
  WriteBookmarks(bookmarks, outline, outline + 1);
  return outline;
}

// Each bookmark is followed by those inside it, so its number determines theirs.
void PdfWriter::WriteBookmarks(const std::vector<Bookmark>& level, int parent, int number) {
  int before = 0;
  for (const Bookmark& mark : level) {
    // Skips the whole subtree: bookmark 21 with two inside it has its next neighbour at 24.
    const int next = number + 1 + CountOf(mark.inside);
    file_.Begin();
    file_.Line("<< /Title " + PdfText(mark.title));
    file_.Line("/Parent " + Reference(parent));
    if (before) file_.Line("/Prev " + Reference(before));
    if (&mark != &level.back()) file_.Line("/Next " + Reference(next));
    if (!mark.inside.empty()) {
      file_.Line("/First " + Reference(number + 1));
      file_.Line("/Last " + Reference(next - 1 - CountOf(mark.inside.back().inside)));
      // A negative count makes readers show the bookmark closed.
      file_.Line("/Count -" + std::to_string(mark.inside.size()));
    }
    // Pages count from 1, and lower numbers lead to the first page. With firstPage_ 15, page 3 is
    // object 17. The null keeps the reader's zoom.
    file_.Line("/Dest [" + Reference(firstPage_ + std::max(mark.page, 1) - 1) + " /XYZ " +
               std::to_string(mark.place.x) + " " + std::to_string(mark.place.y) + " null]");
    if (mark.colour != kBlack) file_.Line("/C [" + ColourOperands(mark.colour) + "]");
    if (mark.look) file_.Line("/F " + std::to_string(mark.look));
    file_.Line(">>");
    file_.End();
    // The nested bookmarks must be written before the next neighbour, or the calculated numbers
    // would not fit.
    WriteBookmarks(mark.inside, number, number + 1);
    before = std::exchange(number, next);
  }
}

}  // namespace vlt
