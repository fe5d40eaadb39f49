// "*pdf*": a PDF file, printed to like paper. Its name may go on with options, as OPT= may:
//
//     FILE=name   FORM=A4 or FORM=name:210mx297m   ORIENTATION=Landscape   MARGINS=left:top:right:bottom
//     TITLE= SUBJECT= AUTHOR= PRODUCER= CREATOR= KEYWORDS=   NOCOMPRESSION
//
// The library's program *ext/pdf gets them first, and the options used last, and may ask for what is missing.
#include "devices/pdf/pdf.h"

#include <algorithm>

#include "base/characters.h"
#include "base/text.h"
#include "builtins/program/calls.h"
#include "channels/channel_kind.h"
#include "core/file_names.h"
#include "devices/page/page_channel.h"
#include "devices/pdf/pdf_writer.h"
#include "platform/folder.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

constexpr std::string_view kName = "*pdf*";
constexpr double kPointsOfInch = 72, kMillimetresOfInch = 25.4;

// "8.5i" and "8.5" are inches, "210m" millimetres, "500" thousandths of an inch.
int PointsOf(std::string_view length) {
  double value = 0, place = 0;
  double unit = 0;
  for (char c : length) {
    if (IsDigit(c)) {
      value = place > 0 ? value + (c - '0') * place : value * 10 + (c - '0');
      place /= 10;
    } else if (c == '.') {
      place = 0.1;
    } else if (c == '-') {
      return 0;
    } else if (Capital(c) == 'I') {
      unit = kPointsOfInch;
    } else if (Capital(c) == 'M') {
      unit = kPointsOfInch / kMillimetresOfInch;
    }
  }
  if (unit == 0) unit = length.find('.') == length.npos ? kPointsOfInch / 1000 : kPointsOfInch;
  return static_cast<int>(value * unit + 1e-9);
}

void SetForm(std::string_view form, PdfOptions& options) {
  constexpr struct {
    std::string_view name, size;
  } kPapers[] = {{"Letter", "8.5ix11i"}, {"Legal", "8.5ix14i"},       {"A3", "297mx420m"},
                 {"A4", "210mx297m"},    {"A5", "148mx210m"},         {"B4", "250mx354m"},
                 {"B5", "182mx257m"},    {"Executive", "7.25ix10.5i"}};
  const size_t colon = form.find(':');
  std::string_view size = colon == form.npos ? std::string_view() : form.substr(colon + 1);
  for (const auto& paper : kPapers)
    if (colon == form.npos && EqualIgnoringCase(form, paper.name)) size = paper.size;
  for (int* length : {&options.width, &options.height})
    if (const int points = PointsOf(TakePart(size, ":xX")); points > 0) *length = points;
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
        if (const int points = PointsOf(TakePart(rest, ":")); points > 0) *margin = points;
    }
  }
  if (isWide) std::swap(options.width, options.height);
  return options;
}

// An existing file is written anew. Its path comes with it.
File OpenNew(Interpreter& in, std::string_view typed, std::string& path) {
  FileName name(in, typed);
  while (name.Next()) {
    path = name.Path();
    if (!FindFile(path)) continue;
    File file = File::Open(path, Access::kReadWrite, Sharing::kAlone);
    file.Resize(0);
    return file;
  }
  std::optional<OsError> failure;
  for (name.Restart(); name.Next();) {
    path = name.Path();
    try {
      File file = File::Create(path, Sharing::kAlone);
      file.Publish();
      return file;
    } catch (const OsError& error) {
      failure = error;
    }
  }
  if (failure) throw *failure;
  RaiseError(in, Error::NoFile);
}

class PdfChannel : public PageChannel {
 public:
  PdfChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<PdfWriter> writer,
             std::string path)
      : PageChannel(i, k, std::move(writer), {.face = "Courier", .height = 12, .ofLetters = true}),
        path_(std::move(path)) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }

  void Close() override {
    PrintRun();
    auto& writer = static_cast<PdfWriter&>(target());
    if (IsAborted() || writer.IsEmpty())
      writer.Remove(path_);
    else
      writer.Finish();
  }

 private:
  const std::string path_;
};

// What the options program makes of them.
std::string AskForOptions(Interpreter& in, std::string given) {
  Arguments arguments;
  arguments.emplace_back(std::string_view(given));
  arguments.emplace_back(std::string_view());
  const Outcome outcome = RunProgram(in, "*ext/pdf", std::move(arguments), Lend::Nothing, true);
  if (outcome.IsError() && outcome.hasRun) RaiseError(in, static_cast<Error>(outcome.code));
  if (outcome.code != Outcome::kWithValue || !outcome.value.IsText() || outcome.value.text.empty())
    RaiseError(in, Error::NoFile);
  return std::string(outcome.value.text);
}

std::unique_ptr<Channel> OpenPdf(Interpreter& in, Opening& opening) {
  std::string given = opening.path.substr(kName.size());
  if (!opening.options.empty()) given += ";" + opening.options;
  if (given.starts_with(';')) given.erase(0, 1);
  const PdfOptions options = ReadOptions(AskForOptions(in, given));
  std::string path;
  File file = OpenNew(in, options.file, path);
  auto writer = std::make_unique<PdfWriter>(in, std::move(file), options);
  return std::make_unique<PdfChannel>(in, *opening.kind, std::move(writer), path);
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
