/*
 * Writes a PDF report with libharu: pages, paths, texts, pictures and bookmarks are collected in
 * one document in memory, which Finish saves and hands to the sink in pieces. BeginPage sets
 * page_, to which the drawing methods add, so it must come first. FindFont measures a font file
 * once and returns facts whose address HandleOf later uses to load that font into the document.
 * Errors of the library come to TakeError, which notes and clears them, so a failed font or
 * picture doesn't stop the report; only errors while saving do.
 */
#include "devices/print_backend/library/haru_document.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/bytes.h"
#include "base/error.h"
#include "base/text.h"
#include "drawing/pictures.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {
namespace {

constexpr const char* kEncoding = "CP1252";
constexpr int kLargestFont = HPDF_MAX_FONTSIZE;

// The library ends the process for fonts without letters, with more widths than letters, or without
// a unit.
bool IsSound(const std::string& file) {
  // A font file starts with a header and a list of tables, 16 bytes an entry. This reads up to 12
  // + 16 * 256 = 4108 bytes of it; a shorter file yields less.
  constexpr size_t kHeader = 12, kEntry = 16, kMostTables = 256;
  try {
    const File font = File::Open(PathOfEntry(file), Access::kRead);
    const std::string tables = font.Read(0, kHeader + kEntry * kMostTables);
    const auto number = [&](std::string_view table, size_t place) -> int {
      // An entry begins with the name of its table and has the table's offset at byte 8. A missing
      // table or a short read gives 0, which the test below rejects.
      for (size_t at = kHeader; at + kEntry <= tables.size(); at += kEntry) {
        if (tables.compare(at, table.size(), table) != 0) continue;
        const std::string bytes = font.Read(ReadBig<uint32_t>(&tables[at + 8]) + place, 2);
        return bytes.size() == 2 ? ReadBig<uint16_t>(bytes.data()) : 0;
      }
      return 0;
    };
    const int letters = number("maxp", 4), widths = number("hhea", 34), unit = number("head", 18);
    return letters > 0 && unit > 0 && widths > 0 && widths <= letters;
  } catch (const OsError&) {
    return false;
  }
}

// Uses a document of its own, because the library embeds each letter that is measured.
LetterWidths Measure(const std::string& file) {
  // Widths of zero mean that the font can't be used; FindFont tests for this.
  LetterWidths widths = {};
  if (!IsSound(file)) return widths;
  const HPDF_Doc document = HPDF_New(nullptr, nullptr);
  const char* name = HPDF_LoadTTFontFromFile(document, file.c_str(), HPDF_FALSE);
  if (const HPDF_Font font = name ? HPDF_GetFont(document, name, kEncoding) : nullptr)
    for (size_t i = 0; i < widths.size(); ++i) {
      // The first width belongs to the blank, so 'a' has index 97 - 32 = 65.
      const auto letter = static_cast<HPDF_BYTE>(i + ' ');
      widths[i] = static_cast<uint16_t>(HPDF_Font_TextWidth(font, &letter, 1).width);
    }
  HPDF_Free(document);
  return widths;
}

}  // namespace

// Clears the error: otherwise the library would refuse all further work, and the whole report would
// be lost.
void HaruDocument::TakeError(HPDF_STATUS number, HPDF_STATUS, void* document) {
  auto& self = *static_cast<HaruDocument*>(document);
  // Only the last error is kept. Finish sets it back before saving, so earlier ones don't count
  // there.
  self.failure_ = number;
  // The library may report an error while the constructor still waits for HPDF_New, before there
  // is a document to reset.
  if (self.document_) HPDF_ResetError(self.document_);
}

HaruDocument::HaruDocument(const PdfOptions& options, ByteSink sink)
    : options_(options), sink_(std::move(sink)) {
  document_ = HPDF_New(TakeError, this);
  if (!document_) Fail(Error::Memory);
  HPDF_SetCompressionMode(document_, options.compresses ? HPDF_COMP_ALL : HPDF_COMP_NONE);
  // Must precede the texts below, because the library encodes them with the current encoder.
  HPDF_SetCurrentEncoder(document_, kEncoding);
  const std::pair<HPDF_InfoType, const std::string*> texts[] = {
      {HPDF_INFO_AUTHOR, &options.author},     {HPDF_INFO_CREATOR, &options.creator},
      {HPDF_INFO_TITLE, &options.title},       {HPDF_INFO_SUBJECT, &options.subject},
      {HPDF_INFO_KEYWORDS, &options.keywords}, {HPDF_INFO_PRODUCER, &options.producer}};
  for (const auto& [kind, text] : texts) HPDF_SetInfoAttr(document_, kind, text->c_str());
  const LocalTime now = ToLocalTime(Clock().Seconds());
  HPDF_SetInfoDateAttr(document_, HPDF_INFO_CREATION_DATE,
                       {now.year, now.month, now.day, now.hour, now.minute, now.second, ' ', 0, 0});
}

HaruDocument::~HaruDocument() {
  // Frees the pages, fonts and pictures as well, so the handles kept here need no release of their
  // own.
  HPDF_Free(document_);
}

void HaruDocument::BeginPage() {
  HPDF_ResetError(document_);
  page_ = HPDF_AddPage(document_);
  // The order of this list gives the page numbers that AddBookmarks looks up.
  pages_.push_back(page_);
  HPDF_Page_SetWidth(page_, static_cast<HPDF_REAL>(options_.width));
  HPDF_Page_SetHeight(page_, static_cast<HPDF_REAL>(options_.height));
  HPDF_Page_SetLineJoin(page_, HPDF_ROUND_JOIN);
}

// Fonts
// -------------------------------------------------------------------------------------------------

const std::vector<SystemFont>& HaruDocument::Fonts() {
  // The fonts are listed on the first call only. Afterwards the list doesn't change, so FindFont
  // may hold pointers into it.
  if (std::exchange(hasListedFonts_, true)) return fonts_;
  if (const auto folder = EnvironmentValue(kPdfFontFolder)) fonts_ = ListFonts(*folder);
  std::erase_if(fonts_, [](const SystemFont& font) { return !font.isTrueType; });
  // Without a TrueType font in the given folder, the fonts of the system are taken. They have not
  // been filtered yet, hence the second removal.
  if (fonts_.empty()) fonts_ = ListFonts();
  std::erase_if(fonts_, [](const SystemFont& font) { return !font.isTrueType; });
  return fonts_;
}

std::string HaruDocument::FontNames() {
  std::string names;
  for (const SystemFont& font : Fonts())
    names += font.family + (font.bold || font.italic ? "-" : "") + (font.bold ? "Bold" : "") +
             (font.italic ? "Oblique" : "") + ",";
  return names;
}

// Finds a font by its family, or by a family whose letters have the same widths.
const PdfFont* HaruDocument::FindFont(std::string_view face, bool bold, bool italic) {
  // Prefers the exact style, otherwise takes the first font of the family, so a request for bold
  // may return a plain font.
  const auto find = [&](std::string_view family) {
    const SystemFont* found = nullptr;
    for (const SystemFont& font : Fonts()) {
      if (!EqualIgnoringCase(font.family, family)) continue;
      if (font.bold == bold && font.italic == italic) return &font;
      if (!found) found = &font;
    }
    return found;
  };
  if (face.empty()) return nullptr;
  const SystemFont* found = find(face);
  if (!found)
    for (const std::string& family : FamiliesLike(face))
      if ((found = find(family))) break;
  if (!found) return nullptr;
  // The font is measured only when its file is new here. Unusable fonts stay in the map as well,
  // so they aren't tried again.
  const EmbeddedFont& font = embedded_.try_emplace(found->file, *found).first->second;
  return font.widths['a' - ' '] ? &font.facts : nullptr;  // the library can't read every font
}

HaruDocument::EmbeddedFont::EmbeddedFont(const SystemFont& f) : font(f), widths(Measure(f.file)) {}

// Returns the document's handle for a font and loads its file on first use. The font is found by
// address, so it must be the object that FindFont returned; one that isn't in embedded_ is
// requested by its name. A null handle is not remembered: the next call tries again.
HPDF_Font HaruDocument::HandleOf(const PdfFont& font) {
  HPDF_Font& handle = handles_[&font];
  if (handle) return handle;
  std::string name(font.name);
  for (const auto& [file, embedded] : embedded_) {
    if (&embedded.facts != &font) continue;
    const char* loaded = HPDF_LoadTTFontFromFile(document_, file.c_str(), HPDF_TRUE);
    if (loaded) name = loaded;
  }
  return handle = HPDF_GetFont(document_, name.c_str(), font.HasOwnOrder() ? nullptr : kEncoding);
}

// Page contents
// -------------------------------------------------------------------------------------------------

namespace {

void SetInside(HPDF_Page page, Rgb c) {
  HPDF_Page_SetRGBFill(page, c.red / 255.0f, c.green / 255.0f, c.blue / 255.0f);
}

void SetLine(HPDF_Page page, Rgb c, double width) {
  HPDF_Page_SetRGBStroke(page, c.red / 255.0f, c.green / 255.0f, c.blue / 255.0f);
  HPDF_Page_SetLineWidth(page, static_cast<HPDF_REAL>(width));
}

constexpr HPDF_REAL Real(double value) {
  return static_cast<HPDF_REAL>(value);
}

void BeginPath(HPDF_Page page, const PathLook& look) {
  constexpr std::array<HPDF_UINT16, 2> kDashes = {3, 3}, kDots = {1, 2};
  const Pen& pen = look.pen;
  // Saves the state that EndPath restores, so dashes, colours and width end with this path. They
  // must be set before its first step, since PDF allows no such changes inside a path.
  HPDF_Page_GSave(page);
  // A single length serves for dash and gap, 3 each; dots are 1 long with gaps of 2.
  if (pen.style == Pen::kDash) HPDF_Page_SetDash(page, kDashes.data(), 1, 0);
  if (pen.style == Pen::kDot) HPDF_Page_SetDash(page, kDots.data(), 2, 0);
  SetInside(page, look.inside);
  SetLine(page, pen.colour, pen.width / 2.0);
}

// A filled path is closed before it is stroked, an unfilled one stays open. With neither pen nor
// filling the path must still be ended, or the state could not be restored.
void EndPath(HPDF_Page page, const PathLook& look) {
  if (look.pen.style == Pen::kNone)
    look.isFilled ? HPDF_Page_Fill(page) : HPDF_Page_EndPath(page);
  else
    look.isFilled ? HPDF_Page_ClosePathFillStroke(page) : HPDF_Page_Stroke(page);
  HPDF_Page_GRestore(page);
}

}  // namespace

void HaruDocument::Draw(std::span<const PathStep> path, const PathLook& look) {
  BeginPath(page_, look);
  for (const PathStep& step : path) {
    const HPDF_REAL x = Real(step.at.x), y = Real(step.at.y);
    const HPDF_REAL toX = Real(step.to.x), toY = Real(step.to.y);
    switch (step.kind) {
      case PathStep::kMove:
        HPDF_Page_MoveTo(page_, x, y);
        break;
      case PathStep::kLine:
        HPDF_Page_LineTo(page_, x, y);
        break;
      case PathStep::kCurve:
        // The first two points steer the curve, the third is its end.
        HPDF_Page_CurveTo(page_, x, y, toX, toY, Real(step.end.x), Real(step.end.y));
        break;
      case PathStep::kClose:
        HPDF_Page_ClosePath(page_);
        break;
      case PathStep::kRectangle:
        // For rectangles the second point holds width and height, not a corner.
        HPDF_Page_Rectangle(page_, x, y, toX, toY);
        break;
    }
  }
  EndPath(page_, look);
}

void HaruDocument::Fill(Box place, Rgb colour) {
  HPDF_Page_GSave(page_);
  SetInside(page_, colour);
  HPDF_Page_Rectangle(page_, Real(place.x), Real(place.y), Real(place.width), Real(place.height));
  HPDF_Page_Fill(page_);
  HPDF_Page_GRestore(page_);
}

void HaruDocument::Underline(Point from, Point to, int width, Rgb colour) {
  HPDF_Page_GSave(page_);
  SetLine(page_, colour, width);
  HPDF_Page_MoveTo(page_, Real(from.x), Real(from.y));
  HPDF_Page_LineTo(page_, Real(to.x), Real(to.y));
  HPDF_Page_Stroke(page_);
  HPDF_Page_GRestore(page_);
}

// Moves the origin to the given point and turns the axes by the angle whose cosine and sine are
// given: 0 and 1 make a quarter turn counterclockwise. Coordinates count from that point until
// TurnBack, which must follow to restore the state.
void HaruDocument::Turn(Point about, double across, double up) {
  const auto a = static_cast<HPDF_REAL>(across), b = static_cast<HPDF_REAL>(up);
  HPDF_Page_GSave(page_);
  HPDF_Page_Concat(page_, a, b, -b, a, Real(about.x), Real(about.y));
}

void HaruDocument::TurnBack() {
  HPDF_Page_GRestore(page_);
}

// Starts a text block, to which ShowText adds lines until EndText. The library refuses fonts above
// its largest size, so the size is capped.
void HaruDocument::BeginText(const PdfFont& font, double size, double across, Rgb colour) {
  textAt_ = {};
  HPDF_Page_BeginText(page_);
  SetInside(page_, colour);
  HPDF_Page_SetFontAndSize(page_, HandleOf(font),
                           static_cast<HPDF_REAL>(std::min<double>(size, kLargestFont)));
  isWidened_ = across != 1;
  if (isWidened_) HPDF_Page_SetHorizontalScalling(page_, static_cast<HPDF_REAL>(across * 100));
}

void HaruDocument::ShowText(Point at, std::string_view line) {
  // PDF moves relative to the start of the previous line: after (50, 700), a line at (50, 688)
  // moves by (0, -12). A block starts at the origin, which is why BeginText clears textAt_.
  HPDF_Page_MoveTextPos(page_, Real(at.x - textAt_.x), Real(at.y - textAt_.y));
  HPDF_Page_ShowText(page_, std::string(line).c_str());
  textAt_ = at;
}

void HaruDocument::EndText() {
  // The scaling outlasts the text block and would widen or narrow later texts.
  if (isWidened_) HPDF_Page_SetHorizontalScalling(page_, 100);
  HPDF_Page_EndText(page_);
}

// Pictures
// -------------------------------------------------------------------------------------------------

void HaruDocument::AddJpeg(std::string_view bytes, const JpegFrame&) {
  // A picture that can't be read is stored as null, so the numbers of those after it stay right.
  pictures_.push_back(HPDF_LoadJpegImageFromMem(document_,
                                                reinterpret_cast<const HPDF_BYTE*>(bytes.data()),
                                                static_cast<HPDF_UINT>(bytes.size())));
}

void HaruDocument::AddPicture(const Picture& picture) {
  const auto load = [&](std::vector<HPDF_BYTE> rows, HPDF_ColorSpace colours) {
    return HPDF_LoadRawImageFromMem(document_, rows.data(), static_cast<HPDF_UINT>(picture.width),
                                    static_cast<HPDF_UINT>(picture.height), colours, 8);
  };
  std::vector<HPDF_BYTE> rows;
  rows.reserve(picture.pixels->size() * 3);
  for (uint32_t pixel : *picture.pixels)
    for (int shift : {16, 8, 0}) rows.push_back(PartUnderMask(pixel, shift));
  pictures_.push_back(load(std::move(rows), HPDF_CS_DEVICE_RGB));
  if (picture.IsOpaque() || !pictures_.back()) return;
  // Images in PDF have no alpha of their own, so it goes into a second, grey image that serves as
  // a mask. If that one can't be made, the picture is drawn without it.
  std::vector<HPDF_BYTE> alphas;
  alphas.reserve(picture.pixels->size());
  for (uint32_t pixel : *picture.pixels) alphas.push_back(static_cast<HPDF_BYTE>(pixel >> 24));
  if (const HPDF_Image mask = load(std::move(alphas), HPDF_CS_DEVICE_GRAY))
    HPDF_Image_AddSMask(pictures_.back(), mask);
}

// A picture that the library could not read leaves its place empty.
void HaruDocument::DrawPicture(int number, PdfPoint at, double width, double height) {
  // Pictures are numbered from 1 in the order in which they were added.
  const HPDF_Image picture = pictures_[static_cast<size_t>(number) - 1];
  if (picture)
    HPDF_Page_DrawImage(page_, picture, Real(at.x), Real(at.y), static_cast<HPDF_REAL>(width),
                        static_cast<HPDF_REAL>(height));
}

// The end of the file
// -------------------------------------------------------------------------------------------------

void HaruDocument::AddBookmarks(const std::vector<Bookmark>& level, HPDF_Outline parent) {
  for (const Bookmark& mark : level) {
    const HPDF_Outline item = HPDF_CreateOutline(document_, parent, mark.title.c_str(),
                                                 HPDF_GetEncoder(document_, kEncoding));
    // Without its item a bookmark is left out together with those inside it.
    if (!item) continue;
    // Pages count from 1, and smaller numbers lead to the first page. The page must have been
    // begun already.
    const HPDF_Page page = pages_[static_cast<size_t>(std::max(mark.page, 1)) - 1];
    const HPDF_Destination place = HPDF_Page_CreateDestination(page);
    // PDF counts y from the bottom, so the height of the page is its upper edge; the last number
    // is the zoom.
    HPDF_Destination_SetXYZ(place, 0, HPDF_Page_GetHeight(page), 1);
    HPDF_Outline_SetDestination(item, place);
    HPDF_Outline_SetOpened(item, HPDF_FALSE);
    AddBookmarks(mark.inside, item);
  }
}

// Adds the bookmarks, which need the finished list of pages, then saves the document in memory and
// passes it on. The sink receives nothing if saving fails.
void HaruDocument::Finish(const std::vector<Bookmark>& bookmarks) {
  AddBookmarks(bookmarks, nullptr);
  failure_ = HPDF_OK;
  HPDF_ResetError(document_);
  HPDF_SaveToStream(document_);
  if (failure_ != HPDF_OK) Fail(Error::SystemCall);
  HPDF_ResetStream(document_);
  std::array<HPDF_BYTE, 65536> part;
  for (;;) {
    // Goes in as the room in the buffer and comes back as the bytes read, so it is set anew each
    // time. 150000 bytes arrive as 65536, 65536 and 18928; then 0 ends the loop.
    HPDF_UINT32 count = part.size();
    HPDF_ReadFromStream(document_, part.data(), &count);
    if (count == 0) return;
    sink_({reinterpret_cast<const char*>(part.data()), count});
  }
}

}  // namespace vlt
