// The interface to the libraries for printing: cairo, CUPS and libharu. libvltpaper implements it,
// and is loaded when the first page or printer is needed. Strings are Windows-1252, lengths are
// dots.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "devices/page/page_file.h"
#include "drawing/canvas.h"

namespace vlt {

class Interpreter;
class PdfDocument;
struct PdfOptions;

// Pages one after the other, or a single picture. If the sink throws, the call that ends the page
// throws the same, and so do all later ones.
class Sheet : public Canvas {
 public:
  // For a monospaced font: draws each letter in a cell of that width.
  virtual void TextInCells(Point at, std::string_view text, const TextLook& look, double cell) = 0;
  virtual void EndPage(Size next) = 0;  // clears a picture
  virtual Picture Shown() const = 0;    // for pictures only
  virtual std::string Finish() = 0;  // returns why the document is incomplete, or an empty string
};

struct PrinterFacts {
  std::string name, description;
  bool isDefault = false, takesJobs = true;
};

struct PrinterList {
  std::vector<PrinterFacts> printers;
  std::string failure;  // why the print server could not be asked
};

// Facts that a printer reports about itself. Lengths are hundredths of a millimetre.
struct PrinterDetails {
  int dotsPerInch = 600;
  int width = 21000, height = 29700;
  int left = 635, top = 635, right = 635, bottom = 635;
  std::vector<std::string> trays;
};

struct PrintJob {
  std::string printer, title;
  std::string type;  // application/pdf, or application/vnd.cups-raw for plain bytes
  std::vector<std::pair<std::string, std::string>> options;
  // The size of its paper, in hundredths of a millimetre; 0: the printer's default.
  int width = 0, height = 0;
  const File* file = nullptr;
};

class Paper {
 public:
  virtual ~Paper() = default;
  virtual std::unique_ptr<Sheet> NewDocument(ByteSink sink, Size page, double dotsPerInch) = 0;
  virtual std::unique_ptr<Sheet> NewPicture(Size pixels) = 0;
  virtual std::unique_ptr<PdfDocument> NewPdf(const PdfOptions& options, ByteSink sink) = 0;

  // These wait for the print server. They run on a thread of their own, and return soon after
  // `cancel` is set.
  using Cancel = std::atomic<int>;
  virtual PrinterList Printers(const Cancel& cancel) = 0;
  // An empty name returns the usual paper of this machine.
  virtual PrinterDetails Ask(const std::string& printer, const Cancel& cancel) = 0;
  // Returns why the job was refused, or an empty string.
  virtual std::string Send(const PrintJob& job, const Cancel& cancel) = 0;
};

// The function that libvltpaper exports.
using OpenPaper = Paper* (*)();
inline constexpr const char* kOpenPaperName = "VltOpenPaper";

// Throws Error::SystemCall, with the reason, if this machine can't print.
Paper& PaperOf(Interpreter& in);

}  // namespace vlt
