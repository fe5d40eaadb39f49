// Paper. What is printed stands in a file until the channel closes, and goes to the print server then.
//
//     *winprt*                       the default printer
//     *winprt*;Office;COPIES=2       the printer of that name
//     *winprt*;ASIS                  as *winprt*, without a question
//     *windev*;Labels                the printer gets the program's bytes as they are; so with the item RAW
//
// The section [printers] of the settings file says which printer a name means that programs bring along.
#include "devices/printer/printer.h"

#include <algorithm>

#include "base/text.h"
#include "channels/named_pictures.h"
#include "channels/text_channel.h"
#include "core/file_names.h"
#include "devices/devices.h"
#include "devices/page/page_channel.h"
#include "platform/clock.h"
#include "platform/folder.h"
#include "platform/ini_file.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

constexpr std::string_view kPages = "application/pdf", kBytes = "application/vnd.cups-raw";
constexpr int kColumns = 80;  // lists are made for so many

int DotsOf(int thousandthsOfInch, int dotsPerInch) {
  return static_cast<int>(int64_t{thousandthsOfInch} * dotsPerInch / 1000);
}
int ThousandthsOf(int hundredthsOfMillimetre) {
  return static_cast<int>(int64_t{hundredthsOfMillimetre} * 1000 / 2540);
}

// Which printer, and what it is to do.
struct Choice {
  std::string printer;
  bool isRaw = false;
  PrinterOptions options;
};

std::string NoPrinter(const std::vector<PrinterFacts>& printers, const std::string& wanted) {
  if (printers.empty()) return "PrintDlg Error - Dev Names Structure is Null: no printer is set up";
  std::string text = "No printer is called " + wanted + ". There are: ";
  for (const PrinterFacts& printer : printers)
    text.append(&printer == &printers.front() ? "" : ", ").append(printer.name);
  return text;
}

// "Office" or "Office on CUPS", by its name or description.
const PrinterFacts* FindPrinter(const std::vector<PrinterFacts>& printers, std::string_view name) {
  for (;;) {
    for (const PrinterFacts& printer : printers)
      if (EqualIgnoringCase(printer.name, name) || EqualIgnoringCase(printer.description, name))
        return &printer;
    const size_t port = name.rfind(" on ");
    if (port == name.npos) return nullptr;
    name = name.substr(0, port);
  }
}

std::string ChoosePrinter(Interpreter& in, std::string name) {
  const std::vector<PrinterFacts> printers = PaperOf(in).Printers();
  const PrinterFacts* found = nullptr;
  if (name.empty()) {
    const auto usual = std::ranges::find(printers, true, &PrinterFacts::isDefault);
    if (!printers.empty()) found = usual == printers.end() ? &printers.front() : &*usual;
  } else {
    name = IniFile(in.start.settingsFile).Text("printers", name, name);
    found = FindPrinter(printers, name);
  }
  if (!found) RaiseError(in, Error::NoFile, NoPrinter(printers, name));
  if (!found->takesJobs)
    RaiseError(in, Error::SystemCall, "The printer " + found->name + " takes no jobs now");
  return found->name;
}

Choice ReadChoice(Interpreter& in, const Opening& opening) {
  const size_t nameEnd = opening.path.find('*', 1) + 1;
  Choice choice{.isRaw = BeginsIgnoringCase(opening.path, "*windev*")};
  std::string_view rest = std::string_view(opening.path).substr(nameEnd);
  if (rest.starts_with(';')) rest.remove_prefix(1);
  std::string printer;
  // The first item may be the printer; words that mean something else are no name.
  if (std::string_view first = rest.substr(0, std::min(rest.find(';'), rest.size()));
      first.find('=') == first.npos && !EqualIgnoringCase(first, "RAW")) {
    TakePart(rest, ";");
    const bool isDefault = std::ranges::any_of(
        std::array<std::string_view, 4>{"NORMAL", "SETUP", "ASIS", "DEFAULT"},
        [first](std::string_view word) { return EqualIgnoringCase(first, word); });
    if (!isDefault) printer = first;
  }
  if (BeginsIgnoringCase(rest, "RAW")) {
    choice.isRaw = true;
    TakePart(rest, ";");
  }
  choice.options = ReadPrinterOptions(std::string(rest) + ";" + opening.options);
  if (choice.options.file.empty()) choice.printer = ChoosePrinter(in, printer);
  return choice;
}

// A file until the print server has it. What was never sent stays there.
class Spool {
 public:
  Spool(Interpreter& in, Choice choice) : in_(in), choice_(std::move(choice)) {
    if (choice_.options.file.empty()) {
      static constexpr std::string_view kFolder = "/tmp/";
      path_ = std::string(kFolder) + "print-" + std::to_string(ProcessId()) + "-" +
              std::to_string(Ticks()) + (choice_.isRaw ? ".prn" : ".pdf");
      return;
    }
    FileName name(in, choice_.options.file);
    name.RestartForCreation();
    if (!name.Next()) RaiseError(in, Error::FileName);
    path_ = name.Path();
  }

  const std::string& path() const { return path_; }
  const Choice& choice() const { return choice_; }
  std::vector<std::pair<std::string, std::string>> options;

  void Send() {
    if (choice_.printer.empty()) return;
    PrintJob job{.printer = choice_.printer,
                 .title = std::string(FileNamePart(in_.level->program->name)),
                 .file = path_,
                 .type = std::string(choice_.isRaw ? kBytes : kPages),
                 .options = choice_.options.forServer};
    job.options.insert(job.options.end(), options.begin(), options.end());
    const std::string reason = PaperOf(in_).Send(job);
    if (!reason.empty())
      RaiseError(in_, Error::SystemCall, std::string(TrimRight(reason, '.')) + ". The job is kept in " + path_);
    EraseFile(path_);
  }
  void Drop() {
    if (FindFile(path_)) EraseFile(path_);
  }

 private:
  Interpreter& in_;
  Choice choice_;
  std::string path_;
};

class PrinterChannel : public PageChannel {
 public:
  PrinterChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<CanvasTarget> target,
                 const Font& font, Spool spool)
      : PageChannel(i, k, std::move(target), font), spool_(std::move(spool)) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }

  // When the server refuses, the channel stays open and the next CLOSE tries again.
  void Close() override {
    PrintRun();
    auto& pages = static_cast<CanvasTarget&>(target());
    if (!std::exchange(isFinished_, true))
      if (const std::string reason = pages.sheet().Finish(); !reason.empty())
        RaiseError(in, Error::SystemCall, reason);
    if (IsAborted() || pages.IsEmpty()) return spool_.Drop();
    spool_.Send();
  }

 private:
  Spool spool_;
  bool isFinished_ = false;
};

class RawPrinterChannel : public TextChannel {
 public:
  RawPrinterChannel(Interpreter& i, const ChannelKind& k, Spool spool)
      : TextChannel(i, k), spool_(std::move(spool)) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }
  Answer Write(const Request&, std::string_view record) override {
    bytes_ += record;
    return Answer::kDone;
  }
  void Close() override {
    if (bytes_.empty()) return;
    WriteWholeFile(spool_.path(), bytes_);
    spool_.Send();
  }

 protected:
  void EndLine(std::string_view text) override { bytes_.append(text).append("\r\n"); }
  void PutPart(std::string_view text) override { bytes_ += text; }

 private:
  Spool spool_;
  std::string bytes_;
};

CanvasPage PageOf(const PrinterOptions& options, const PrinterDetails& printer) {
  const int dots = options.dotsAcross >= 72 ? options.dotsAcross : printer.dotsPerInch;
  Size paper = PaperSize(options.paper);
  if (paper.width == 0) paper = {printer.width, printer.height};
  if (options.width > 0) paper.width = options.width * 10;
  if (options.height > 0) paper.height = options.height * 10;
  std::array<int, 4> margins = {ThousandthsOf(printer.left), ThousandthsOf(printer.top),
                                ThousandthsOf(printer.right), ThousandthsOf(printer.bottom)};
  if (options.isWide) std::swap(paper.width, paper.height);
  CanvasPage page{.sheet = {DotsOf(ThousandthsOf(paper.width), dots),
                            DotsOf(ThousandthsOf(paper.height), dots)},
                  .dotsPerInch = dots,
                  .font = {.face = "Courier New", .height = dots / 6.0, .ofLetters = true},
                  .fineCellWidth = dots * 100,
                  .fineLineHeight = dots * 1000 / 6};
  SetMargins(options, margins, page);
  // Upright paper of the usual sizes has room for 79 columns: the cells give way.
  if (page.size.width < page.size.height && page.size.width > dots * 7)
    page.fineCellWidth = std::min(page.fineCellWidth, page.size.width * 1000 / kColumns);
  return page;
}

}  // namespace

Paper& PaperOf(Interpreter& in) {
  std::string reason;
  Paper* paper = LoadPaper(reason);
  if (!paper) RaiseError(in, Error::SystemCall, reason);
  return *paper;
}

void SetMargins(const PrinterOptions& options, std::array<int, 4> own, CanvasPage& page) {
  const bool areGiven = options.margins[0] >= 0 || options.margins[1] >= 0;
  const auto dots = [&](size_t i) {
    return DotsOf(areGiven && options.margins[i] >= 0 ? options.margins[i] : own[i],
                  page.dotsPerInch);
  };
  page.origin = {dots(0) + DotsOf(options.offset[0], page.dotsPerInch),
                 dots(1) + DotsOf(options.offset[1], page.dotsPerInch)};
  page.size = {page.sheet.width - dots(0) - dots(2), page.sheet.height - dots(1) - dots(3)};
}

std::unique_ptr<Channel> OpenPrinter(Interpreter& in, Opening& opening) {
  Choice choice = ReadChoice(in, opening);
  Spool spool(in, choice);
  if (choice.isRaw) return std::make_unique<RawPrinterChannel>(in, *opening.kind, std::move(spool));

  const PrinterDetails printer =
      choice.printer.empty() ? PrinterDetails() : PaperOf(in).Ask(choice.printer);
  const CanvasPage page = PageOf(choice.options, printer);
  if (page.size.width < page.dotsPerInch / 2 || page.size.height < page.dotsPerInch / 10)
    RaiseError(in, Error::NoFile, "Specified margins are invalid");
  // A queue that fits pages to its paper would move what stands on a preprinted form.
  spool.options.emplace_back("print-scaling", "none");
  if (const std::string tray = TrayName(choice.options.source, printer.trays); !tray.empty())
    spool.options.emplace_back("media-source", tray);
  auto target = std::make_unique<CanvasTarget>(
      PaperOf(in).NewDocument(spool.path(), page.sheet, page.dotsPerInch), page, true);
  target->loadPicture = [&in](std::string_view name) {
    return FindPicture(in, name, {.scale = 4});
  };
  return std::make_unique<PrinterChannel>(in, *opening.kind, std::move(target), page.font,
                                          std::move(spool));
}

}  // namespace vlt
