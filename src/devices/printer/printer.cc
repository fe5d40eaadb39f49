// Channels on paper. The pages are in a temporary file until the channel closes, and are sent to
// the print server then.
#include "devices/printer/printer.h"

#include <algorithm>
#include <deque>

#include "base/text.h"
#include "channels/named_pictures.h"
#include "channels/state.h"
#include "channels/text_channel.h"
#include "core/parameter_names.h"
#include "devices/page/lengths.h"
#include "devices/page/page_channel.h"
#include "devices/printer/choice.h"
#include "devices/printer/trays.h"
#include "devices/state.h"
#include "drawing/printer_mnemonics.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/temporary_file.h"

namespace vlt {
namespace {

constexpr int kColumns = 80;  // for which lists are designed

int ThousandthsOf(int hundredthsOfMillimetre) {
  return static_cast<int>(int64_t{hundredthsOfMillimetre} * 1000 / 2540);
}

// The print jobs of a channel: one, unless the tray changes in between.
class PrintJobs {
 public:
  PrintJobs(Interpreter& in, PrinterChoice choice) : in_(in), choice_(std::move(choice)) {}

  Size paper;  // in hundredths of a millimetre, if the program has chosen one

  PageFile& Begin(std::string tray) {
    Part& part = parts_.emplace_back();
    part.tray = std::move(tray);
    if (choice_.printer.empty() && !choice_.onlyMeasures) {
      part.file = std::make_unique<PageFile>(PageFile::OpenNew(in_, choice_.settings.file));
    } else {
      TemporaryFile made = NewTemporaryFile("print-", choice_.isRaw ? ".prn" : ".pdf");
      part.file = std::make_unique<PageFile>(std::move(made.file));
      part.path = made.path;
    }
    return *part.file;
  }

  // The files stay until the channel is destroyed: the program may still print to it, without
  // effect.
  void DropLast() { Drop(parts_.back(), &PageFile::GiveUp); }  // an empty job
  void Drop() {
    for (Part& part : parts_) Drop(part);
  }
  void GiveUp() {
    for (Part& part : parts_) Drop(part, &PageFile::GiveUp);
  }

  // If the server refuses a job, the next call retries from that job on.
  void Send() {
    if (choice_.onlyMeasures) return Drop();
    if (isSending_) RaiseError(in_, Error::NotAllowed);  // called by an event during the wait
    std::vector<Part*> jobs;
    for (Part& part : parts_)
      if (!part.isDropped) jobs.push_back(&part);
    try {
      for (const Part* part : jobs)
        choice_.printer.empty() ? part->file->Finish() : part->file->Complete();
    } catch (...) {  // the document is incomplete
      GiveUp();
      throw;
    }
    if (choice_.printer.empty()) return;
    const int copies = jobs.size() > 1 ? choice_.settings.copies : 1;
    for (; sent_ < jobs.size() * static_cast<size_t>(copies); ++sent_)
      SendPart(*jobs[sent_ % jobs.size()], copies > 1);
    Drop();
  }

 private:
  struct Part {
    std::unique_ptr<PageFile> file;
    std::string path;  // of a job; the file only exists if the server has refused it
    std::string tray;
    bool isDropped = false;
  };

  void Drop(Part& part, void (PageFile::*how)() = &PageFile::Remove) {
    if (std::exchange(part.isDropped, true)) return;
    const bool wasRefused = !part.path.empty() && part.file->file().HasName();
    (part.file.get()->*how)();
    if (wasRefused) EraseFile(part.path);
  }

  void SendPart(Part& part, bool isCopied) {
    struct Guard {
      bool& flag;
      explicit Guard(bool& f) : flag(f) { flag = true; }
      ~Guard() { flag = false; }
    } guard(isSending_);
    PrinterSettings settings = choice_.settings;
    if (isCopied) settings.copies = 1;
    PrintJob job{.printer = choice_.printer,
                 .title = std::string(FileNamePart(in_.level->program->name)),
                 .type = choice_.isRaw ? "application/vnd.cups-raw" : "application/pdf",
                 .options = settings.ForServer(),
                 .width = paper.width,
                 .height = paper.height,
                 .file = &part.file->file()};
    if (!part.tray.empty())
      job.options.emplace_back("media-col", "{media-source=" + part.tray + "}");
    const std::string reason = AtPrintServer(
        in_, [&](Paper& paper, const Paper::Cancel& cancel) { return paper.Send(job, cancel); });
    if (!reason.empty()) Refuse(part, reason);
  }

  // Saves the report to a file, so that it isn't lost whatever the program does.
  [[noreturn]] void Refuse(Part& part, const std::string& reason) {
    part.file->file().Publish();
    const std::string text =
        std::string(TrimRight(reason, '.')) + ". The output is kept in " + part.path;
    if (StateOf(in_).isEnding) in_.host->Warn(text);
    RaiseError(in_, Error::SystemCall, text);
  }

  Interpreter& in_;
  PrinterChoice choice_;
  std::deque<Part> parts_;
  size_t sent_ = 0;
  bool isSending_ = false;
};

class PrinterChannel : public PageChannel {
 public:
  PrinterChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<CanvasTarget> target,
                 const CanvasPage& page, std::unique_ptr<PrintJobs> jobs, PrinterDetails printer)
      : PageChannel(i, k, std::move(target), page.font),
        jobs_(std::move(jobs)),
        printer_(std::move(printer)) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }

  // Complete pages wait for the print server, and only 'AB' may still change that.
  void PutText(std::string_view text) override {
    if (text.empty()) return;
    NeedPages();
    PageChannel::PutText(text);
  }
  void Mnemonic(uint16_t code) override {
    if (code != kGiveUpPages) NeedPages();
    PageChannel::Mnemonic(code);
  }
  void MoveTo(int column, int line) override {
    NeedPages();
    PageChannel::MoveTo(column, line);
  }

  // If the server refuses the job, the channel stays open and the next CLOSE retries. Pages that
  // could not be written are lost: after that error, the next CLOSE succeeds.
  void Close() override {
    if (state_ == kBroken) return;
    if (state_ == kPrinting) {
      state_ = kBroken;
      try {
        FinishPages();
      } catch (...) {
        jobs_->GiveUp();
        throw;
      }
      state_ = kWhole;
    }
    IsAborted() ? jobs_->GiveUp() : jobs_->Send();
  }

  const PrinterDetails& printer() const { return printer_; }

 private:
  void NeedPages() const {
    if (state_ != kPrinting && !IsAborted())
      RaiseErrorWithHint(in, Error::NotAllowed,
                         "Earlier output waits for the print server: CLOSE tries again, PRINT of "
                         "'AB' discards it");
  }

  void FinishPages() {
    PrintRun();
    if (IsAborted()) return;
    auto& pages = static_cast<CanvasTarget&>(target());
    if (pages.IsEmpty())
      jobs_->DropLast();
    else if (const std::string reason = pages.sheet().Finish(); !reason.empty())
      RaiseError(in, Error::SystemCall, reason);
  }

  const std::unique_ptr<PrintJobs> jobs_;  // the pages refer to it
  const PrinterDetails printer_;
  enum { kPrinting, kBroken, kWhole } state_ = kPrinting;
};

class RawPrinterChannel : public TextChannel {
 public:
  RawPrinterChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<PrintJobs> jobs)
      : TextChannel(i, k), jobs_(std::move(jobs)), file_(jobs_->Begin({})) {
    recordSize = bufferSize = 512;
    exclusive = true;
  }
  Answer Write(const Request&, std::string_view record) override {
    file_.Write(record);
    return Answer::kDone;
  }
  void Mnemonic(uint16_t code) override {
    if (code == kGiveUpPages && !FindDefinition(code))
      isGivenUp_ |= !IsWithinText();
    else
      TextChannel::Mnemonic(code);
  }
  void Close() override { file_.size() > 0 && !isGivenUp_ ? jobs_->Send() : jobs_->GiveUp(); }

 protected:
  void EndLine(std::string_view text) override {
    file_.Write(text);
    file_.Write("\r\n");
  }
  void PutPart(std::string_view text) override { file_.Write(text); }

 private:
  const std::unique_ptr<PrintJobs> jobs_;
  PageFile& file_;
  bool isGivenUp_ = false;
};

// Returns the paper that the program has chosen, in hundredths of a millimetre; 0 where it leaves
// that to the printer.
Size ChosenPaper(const PrinterSettings& settings) {
  Size paper;
  if (const PaperForm* form = FindPaper(settings.paper)) paper = {form->width, form->height};
  if (settings.width > 0) paper.width = settings.width * 10;
  if (settings.length > 0) paper.height = settings.length * 10;
  return paper;
}

CanvasPage PageOf(const PrinterSettings& settings, const PrinterDetails& printer) {
  constexpr int kFinest = 4800, kLargestSide = 508000;  // 200 inches, as in every PDF file
  const int dots = std::min(settings.Dots() >= 72 ? settings.Dots() : printer.dotsPerInch, kFinest);
  const double sheetDots =
      dots * 100.0 / std::clamp(settings.scale ? settings.scale : 100, 10, 1000);
  Size paper = ChosenPaper(settings);
  if (paper.width == 0) paper.width = printer.width;
  if (paper.height == 0) paper.height = printer.height;
  const auto side = [&](int length) {
    return static_cast<int>(ThousandthsOf(std::min(length, kLargestSide)) * sheetDots / 1000);
  };
  CanvasPage page{.sheet = {side(paper.width), side(paper.height)},
                  .sheetDotsPerInch = sheetDots,
                  .ownMargins = {ThousandthsOf(printer.left), ThousandthsOf(printer.top),
                                 ThousandthsOf(printer.right), ThousandthsOf(printer.bottom)},
                  .offset = {settings.offset[0], settings.offset[1]},
                  .dotsPerInch = dots,
                  .font = {.face = "Courier New", .height = dots / 6.0, .ofLetters = true},
                  .fineCellWidth = dots * 100,
                  .fineLineHeight = dots * 1000 / 6,
                  .forces6x10 = settings.forces6x10};
  if (settings.isWide.value_or(false)) page.Turn();
  page.namedMargins = settings.NamedMargins();  // for the page after it has been turned
  // Portrait paper of the usual sizes has space for 79 columns, so the cells become narrower.
  const Box area = page.TextArea();
  if (area.width < area.height && area.width > dots * 7)
    page.fineCellWidth = std::min(page.fineCellWidth, area.width * 1000 / kColumns);
  return page;
}

// Returns the name of a PDF channel that replaces printing to this file.
std::string AsPdf(const PrinterSettings& settings) {
  std::string name = "*pdf*;FILE=" + settings.file;
  if (settings.margins != PrinterSettings().margins) {
    name += ";MARGINS=";
    for (int margin : settings.margins) name += std::to_string(margin) + ":";
  }
  if (settings.isWide.value_or(false)) name += ";ORIENTATION=LANDSCAPE";
  if (const Size paper = ChosenPaper(settings); paper.width > 0 && paper.height > 0)
    name += ";FORM=own:" + std::to_string(ThousandthsOf(paper.width)) + "x" +
            std::to_string(ThousandthsOf(paper.height));
  return name;
}

}  // namespace

std::string CellLetter(const Interpreter& in) {
  const int letter = in.parameters[ParameterName("VP")];
  return std::string(1, letter ? static_cast<char>(letter) : '0');
}

std::unique_ptr<Channel> OpenPrinter(Interpreter& in, Opening& opening) {
  const PrinterChoice choice = ChoosePrinter(in, opening);
  const PrinterSettings& settings = choice.settings;
  const bool isPdf = in.parameters[ParameterName("AP")] && EndsIgnoringCase(settings.file, ".pdf");
  if (!choice.replacement.empty() || (isPdf && !choice.isRaw)) {
    opening.path = choice.replacement.empty() ? AsPdf(settings) : choice.replacement;
    return nullptr;
  }
  auto jobs = std::make_unique<PrintJobs>(in, choice);
  if (choice.isRaw) return std::make_unique<RawPrinterChannel>(in, *opening.kind, std::move(jobs));

  const PrinterDetails printer = AtPrintServer(in, [&](Paper& paper, const Paper::Cancel& cancel) {
    return paper.Ask(choice.printer, cancel);
  });
  CanvasPage page = PageOf(settings, printer);
  page.cellOf = CellLetter(in);
  const Box area = page.TextArea();
  if (area.width < page.sheetDotsPerInch / 2 || area.height < page.sheetDotsPerInch / 10) {
    DevicesOf(in).printing.margins.fill(-1);  // otherwise they would apply to the next printer too
    RaiseError(in, Error::NoFile, "Specified margins are invalid");
  }
  jobs->paper = ChosenPaper(settings);
  const auto newSheet = [&in, &jobs = *jobs, dots = page.sheetDotsPerInch](std::string tray,
                                                                           Size size) {
    PageFile& file = jobs.Begin(std::move(tray));
    return PaperOf(in).NewDocument([&file](std::string_view bytes) { file.Write(bytes); }, size,
                                   dots);
  };
  auto target = std::make_unique<CanvasTarget>(
      newSheet(TrayName(settings.source, printer.trays), page.sheet), page, true);
  target->loadPicture = [&in](std::string_view name, const PictureRoom& room) {
    return FindPicture(in, name, {.scale = 4, .room = room, .isFromText = true});
  };
  // The print server has one tray for a whole job.
  if (!choice.printer.empty())
    target->newSheet = [newSheet, trays = printer.trays](std::string_view source, Size size) {
      const std::string tray = TrayName(source, trays);
      return tray.empty() ? nullptr : newSheet(tray, size);
    };
  return std::make_unique<PrinterChannel>(in, *opening.kind, std::move(target), page,
                                          std::move(jobs), printer);
}

// FIN(channel,"SOURCELIST") and "HDC"
std::optional<std::string> PrinterFact(Channel& channel, std::string_view name) {
  auto* page = dynamic_cast<PageChannel*>(&channel);
  if (EqualIgnoringCase(name, "HDC")) return page ? std::to_string(page->page()) : "";
  auto* printer = dynamic_cast<PrinterChannel*>(&channel);
  if (!EqualIgnoringCase(name, "SOURCELIST")) return std::nullopt;
  return printer ? TrayList(printer->printer().trays) : "";
}

}  // namespace vlt
