// "*pdf*": a PDF file, printed to like paper. Its name may continue with options, and so may OPT=:
//
//     FILE=name   FORM=A4 or FORM=name:210mx297m   ORIENTATION=Landscape   MARGINS=left:top:right:bottom
//     TITLE= SUBJECT= AUTHOR= PRODUCER= CREATOR= KEYWORDS=   NOCOMPRESSION
//
// The library's program *ext/pdf receives them first, with the options used last, and may ask for
// missing ones.
#include "devices/pdf/pdf.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/program/calls.h"
#include "builtins/program/program_files.h"
#include "channels/channel_kind.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "devices/page/lengths.h"
#include "devices/page/page_channel.h"
#include "devices/pdf/pdf_pages.h"
#include "devices/pdf/pdf_writer.h"
#include "devices/print_backend/paper.h"
#include "devices/state.h"
#include "drawing/system_fonts.h"
#include "platform/process.h"

namespace vlt {
namespace {

constexpr std::string_view kName = "*pdf*";

// Returns whole points; 0 if no length is given.
int PointsIn(std::string_view length) {
  constexpr double kPointsOfInch = 72, kNearly = 1e-6;
  constexpr double kLargestSide = 14400;  // 200 inches: other programs show no larger page
  const double inches = ReadLength(length, PlainNumbers::kThousandths).value_or(0);
  return static_cast<int>(std::min(inches * kPointsOfInch + kNearly, kLargestSide));
}

void SetForm(std::string_view form, PdfOptions& options) {
  constexpr int kHundredthsOfInch = 2540, kPointsOfInch = 72;
  const size_t colon = form.find(':');
  if (colon == form.npos) {
    const PaperForm* paper = FindPaper(form);
    if (!paper) return;
    options.width = paper->width * kPointsOfInch / kHundredthsOfInch;
    options.height = paper->height * kPointsOfInch / kHundredthsOfInch;
    return;
  }
  std::string_view size = form.substr(colon + 1);
  for (int* length : {&options.width, &options.height})
    if (const int points = PointsIn(TakePart(size, ":xX")); points > 0) *length = points;
}

PdfOptions ReadOptions(std::string_view text) {
  PdfOptions options;
  bool isWide = false;
  while (!text.empty()) {
    const std::string_view item = TakePart(text, ";");
    const auto is = [&](std::string_view name) { return BeginsIgnoringCase(item, name); };
    const std::string_view value = item.substr(std::min(item.find('=') + 1, item.size()));
    const std::pair<std::string_view, std::string*> kTexts[] = {
        {"FILE=", &options.file},         {"TITLE=", &options.title},
        {"SUBJECT=", &options.subject},   {"AUTHOR=", &options.author},
        {"PRODUCER=", &options.producer}, {"CREATOR=", &options.creator},
        {"KEYWORDS=", &options.keywords}};
    for (const auto& [name, target] : kTexts)
      if (is(name)) *target = value;
    if (is("ORIENTATION=")) isWide = BeginsIgnoringCase(value, "L");
    if (is("FORM=")) SetForm(value, options);
    if (is("NOCOMPRESSION")) options.compresses = false;
    if (is("MARGIN=") || is("MARGINS=")) {
      std::string_view rest = value;
      for (int* margin : {&options.left, &options.top, &options.right, &options.bottom})
        if (const int points = PointsIn(TakePart(rest, ":")); points > 0) *margin = points;
    }
  }
  if (isWide) std::swap(options.width, options.height);
  return options;
}

class PdfChannel : public PageChannel {
 public:
  PdfChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<PageFile> file,
             std::unique_ptr<PdfPages> pages)
      : PageChannel(i, k, std::move(pages), {.face = "Courier", .height = 12, .ofLetters = true}),
        file_(std::move(file)) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }

  // A document that can't be written completely is discarded. The channel stays open after that
  // error, and the next CLOSE succeeds.
  void Close() override {
    if (std::exchange(isClosing_, true)) return;
    try {
      PrintRun();
      auto& pages = static_cast<PdfPages&>(target());
      if (pages.IsEmpty() || (IsAborted() && !pages.rules().keepsAborted)) return file_->Remove();
      pages.Finish();
      file_->Finish();
    } catch (...) {
      file_->GiveUp();
      throw;
    }
  }

 private:
  const std::unique_ptr<PageFile> file_;  // the pages refer to it
  bool isClosing_ = false;
};

// The reference says where fonts are searched for. This logs why a folder that the user has set
// doesn't count.
void TraceFonts(Interpreter& in) {
  const std::optional<std::string> folder = EnvironmentValue(kPdfFontFolder);
  if (!in.parameters[ParameterName("!U")] || !folder || !ListFonts(*folder).empty()) return;
  in.host->Log("Failed to get fonts from location \"" + *folder +
               "\" ( defined by environment variable \"" + std::string(kPdfFontFolder) +
               "\" ). Fonts from default system location will be used...");
}

// Returns the options that the program *ext/pdf makes of the given ones.
std::string AskForOptions(Interpreter& in, const std::string& given) {
  std::string& last = DevicesOf(in).pdfOptions;
  Arguments arguments;
  arguments.emplace_back(std::string_view(given));
  arguments.emplace_back(std::string_view(last));
  if (!HasSystemProgram(in, "*ext/pdf")) RaiseError(in, Error::NoFile);
  const Outcome outcome = RunProgram(in, "*ext/pdf", std::move(arguments), Lend::Nothing, true);
  if (outcome.IsError()) RaiseError(in, static_cast<Error>(outcome.code));
  if (outcome.code != Outcome::kWithValue || !outcome.value.IsText() || outcome.value.text.empty())
    RaiseError(in, Error::NoFile);
  return last = outcome.value.text;
}

std::unique_ptr<Channel> OpenPdf(Interpreter& in, Opening& opening) {
  std::string given = opening.path.substr(kName.size());
  if (!opening.options.empty()) given += ";" + opening.options;
  if (given.starts_with(';')) given.erase(0, 1);
  // The writer that is chosen here remains until the file is closed.
  const bool isByLibrary = in.parameters[ParameterName("HP")] != 0;
  Paper* library = isByLibrary ? &PaperOf(in) : nullptr;
  const PdfOptions options = ReadOptions(AskForOptions(in, given));
  if (options.left >= options.width || options.top >= options.height)  // nothing would be visible
    RaiseError(in, Error::NoFile, "Specified margins are invalid");
  auto file = std::make_unique<PageFile>(PageFile::OpenNew(in, options.file));
  std::unique_ptr<PdfDocument> document;
  if (library) TraceFonts(in);
  if (library)
    document = library->NewPdf(options, [&to = *file](std::string_view bytes) { to.Write(bytes); });
  else
    document = std::make_unique<PdfWriter>(*file, options);
  auto pages = std::make_unique<PdfPages>(in, std::move(document), options,
                                          library ? kLibraryRules : kWriterRules);
  opening.path = "*Pdf*";
  opening.options = DevicesOf(in).pdfOptions;
  return std::make_unique<PdfChannel>(in, *opening.kind, std::move(file), std::move(pages));
}

constinit const ChannelKind kPdfKind = {.names = {kName},
                                        .open = OpenPdf,
                                        .code = {15, 1, 'F'},
                                        .takesRecordSize = true,
                                        .isDevice = true,
                                        .hasPage = true};

}  // namespace

void RegisterPdf(Interpreter& in) {
  AddChannelKind(in, kPdfKind);
}

}  // namespace vlt
