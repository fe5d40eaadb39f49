#include "devices/pdf/pdf_writer.h"

#include <zlib.h>

#include <algorithm>
#include <cstdio>
#include <utility>

#include "base/error.h"
#include "base/text.h"
#include "drawing/palette.h"
#include "platform/clock.h"

namespace vlt {
namespace {

std::string Reference(int object) {
  return std::to_string(object) + " 0 R";
}

// 20261231235959
std::string Now() {
  const LocalTime now = ToLocalTime(Clock().Seconds());
  char digits[32];
  std::snprintf(digits, sizeof digits, "%04d%02d%02d%02d%02d%02d", now.year, now.month, now.day,
                now.hour, now.minute, now.second);
  return digits;
}

}  // namespace

PdfWriter::PdfWriter(Interpreter& in, File file, const PdfOptions& options)
    : in_(in), options_(options), file_(std::move(file)) {
  drawnFont_ = {.face = "Courier", .height = 12, .ofLetters = true};
  file_.Begin();
  file_.Line("<<");
  file_.Line("/Producer " + PdfText(options.producer));
  file_.Line("/Author " + PdfText(options.author));
  file_.Line("/CreationDate (D:" + Now() + ")");
  file_.Line("/Creator " + PdfText(options.creator));
  file_.Line("/Keywords " + PdfText(options.keywords));
  file_.Line("/Subject " + PdfText(options.subject));
  file_.Line("/Title " + PdfText(options.title));
  file_.Line("/ModDate ()");
  file_.Line(">>");
  file_.End();
}

PdfWriter::~PdfWriter() {
  if (zip_) deflateEnd(zip_.get());
}

// One compressor serves all pages: to set up a new one takes longer than most pages do.
std::string PdfWriter::Compressed(std::string_view bytes) {
  if (zip_) {
    deflateReset(zip_.get());
  } else {
    zip_ = std::make_unique<z_stream>();
    if (deflateInit(zip_.get(), Z_DEFAULT_COMPRESSION) != Z_OK) Fail(Error::Memory);
  }
  std::string out(deflateBound(zip_.get(), bytes.size()), '\0');
  zip_->next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
  zip_->avail_in = static_cast<uInt>(bytes.size());
  zip_->next_out = reinterpret_cast<Bytef*>(out.data());
  zip_->avail_out = static_cast<uInt>(out.size());
  deflate(zip_.get(), Z_FINISH);
  out.resize(zip_->total_out);
  return out;
}

void PdfWriter::StartPage() {
  if (std::exchange(isOpen_, true)) return;
  pages_.push_back(file_.Begin());
}

void PdfWriter::EndPage() {
  if (!std::exchange(isOpen_, false)) return;
  const std::string bytes = options_.compresses ? Compressed(content_) : std::move(content_);
  file_.Line("<< /Length " + std::to_string(bytes.size()));
  if (options_.compresses) file_.Line("/Filter /FlateDecode");
  file_.Line(" >>");
  file_.EndWithData(bytes);
  content_.clear();
}

Size PdfWriter::PageSize() const {
  return {options_.width - options_.left - options_.right,
          options_.height - options_.top - options_.bottom};
}

void PdfWriter::Set(std::string_view name, std::string_view value, const PageState& state) {
  if (!EqualIgnoringCase(name, "BOOKMARK") || value.empty()) return;
  StartPage();
  std::vector<Bookmark>* level = &bookmarks_;
  Bookmark* mark = nullptr;
  while (!value.empty()) {
    const auto end =
        std::ranges::find_if(value, [](char c) { return static_cast<uint8_t>(c) < ' '; });
    const std::string title(value.begin(), end);
    value.remove_prefix(std::min(title.size() + 1, value.size()));
    auto found = std::ranges::find(*level, title, &Bookmark::title);
    if (found == level->end()) found = level->insert(found, Bookmark{.title = title});
    mark = &*found;
    level = &mark->inside;
  }
  mark->page = static_cast<int>(pages_.size());
  mark->place = state.pen;
  mark->look = state.look;
  mark->colour = state.palette.At(state.look.foreground());
}

void PdfWriter::Finish() {
  EndPage();
  WriteFonts();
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
  WritePictures();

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

  const int outline = WriteOutline();
  const int catalog = file_.Begin();
  file_.Line("<< /Type /Catalog");
  file_.Line("/Pages " + Reference(pages));
  file_.Line("/Outlines " + Reference(outline));
  if (!bookmarks_.empty()) file_.Line("/PageMode /UseOutlines");
  file_.Line(">>");
  file_.End();
  file_.Finish(catalog);
}

void PdfWriter::WriteFonts() {
  for (size_t i = 0; i < fonts_.size(); ++i) {
    const StandardFont& font = *fonts_[i].first;
    fonts_[i].second = file_.Begin();
    file_.Line("<< /Type /Font");
    file_.Line("/Subtype /Type1");
    file_.Line("/Name /F" + std::to_string(i + 1));
    file_.Line("/BaseFont /" + std::string(font.name));
    // The two fonts of signs have an order of their own.
    if (font.family != "Symbol" && font.family != "ZapfDingbats")
      file_.Line("/Encoding /WinAnsiEncoding");
    file_.Line(">>");
    file_.End();
  }
}

void PdfWriter::WritePictures() {
  for (StoredPicture& picture : pictures_) {
    file_.Begin();
    for (const std::string& line : picture.lines) file_.Line(line);
    file_.EndWithData(std::exchange(picture.bytes, {}));
  }
}

// Each bookmark is followed by those inside it.
int PdfWriter::WriteOutline() {
  const int outline = file_.Begin();
  int next = outline;
  const auto number = [&next](auto& self, std::vector<Bookmark>& level) -> void {
    for (Bookmark& mark : level) {
      mark.number = ++next;
      self(self, mark.inside);
    }
  };
  number(number, bookmarks_);
  file_.Line("<< /Type /Outlines");
  if (!bookmarks_.empty()) {
    file_.Line("/First " + Reference(bookmarks_.front().number));
    file_.Line("/Last " + Reference(bookmarks_.back().number));
  }
  file_.Line("/Count " + std::to_string(bookmarks_.size()));
  file_.Line(">>");
  file_.End();
  WriteBookmarks(bookmarks_, outline);
  return outline;
}

void PdfWriter::WriteBookmarks(std::vector<Bookmark>& level, int parent) {
  for (size_t i = 0; i < level.size(); ++i) {
    Bookmark& mark = level[i];
    file_.Begin();
    file_.Line("<< /Title " + PdfText(mark.title));
    file_.Line("/Parent " + Reference(parent));
    if (i > 0) file_.Line("/Prev " + Reference(level[i - 1].number));
    if (i + 1 < level.size()) file_.Line("/Next " + Reference(level[i + 1].number));
    if (!mark.inside.empty()) {
      file_.Line("/First " + Reference(mark.inside.front().number));
      file_.Line("/Last " + Reference(mark.inside.back().number));
      file_.Line("/Count -" + std::to_string(mark.inside.size()));
    }
    file_.Line("/Dest [" + Reference(firstPage_ + std::max(mark.page, 1) - 1) + " /XYZ " +
               std::to_string(X(mark.place.x)) + " " + std::to_string(Y(mark.place.y)) + " null]");
    if (mark.colour != kBlack) file_.Line("/C [" + ColourOperands(mark.colour) + "]");
    if (const uint32_t look = mark.look.word >> 1 & 3) file_.Line("/F " + std::to_string(look));
    file_.Line(">>");
    file_.End();
    WriteBookmarks(mark.inside, mark.number);
  }
}

}  // namespace vlt
