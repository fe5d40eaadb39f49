// What the interpreter needs of the libraries for printing. They stand behind libvltpaper, which is loaded by its
// name when the first page or printer is asked for. Texts are Windows-1252, lengths are dots.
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

// Pages one after the other, or a single picture. What the sink throws comes out of the call that ends a page, and
// of all behind it.
class Sheet : public Canvas {
 public:
  // In a font whose letters are alike, each in a cell of that width.
  virtual void TextInCells(Point at, std::string_view text, const TextLook& look, double cell) = 0;
  virtual void EndPage(Size next) = 0;  // a picture becomes white again
  virtual Picture Shown() const = 0;    // of a picture
  virtual std::string Finish() = 0;     // the reason why it is not whole; empty when it is
};

struct PrinterFacts {
  std::string name, description;
  bool isDefault = false, takesJobs = true;
};

struct PrinterList {
  std::vector<PrinterFacts> printers;
  std::string failure;  // why they could not be asked for
};

// What a printer says of itself, in hundredths of a millimetre where lengths are meant.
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
  // Of its paper, in hundredths of a millimetre; 0: what the printer usually takes.
  int width = 0, height = 0;
  const File* file = nullptr;
};

class Paper {
 public:
  virtual ~Paper() = default;
  virtual std::unique_ptr<Sheet> NewDocument(ByteSink sink, Size page, double dotsPerInch) = 0;
  virtual std::unique_ptr<Sheet> NewPicture(Size pixels) = 0;
  virtual std::unique_ptr<PdfDocument> NewPdf(const PdfOptions& options, ByteSink sink) = 0;

  // These wait for the print server. They run on a thread of their own, and end soon once `cancel` is not 0.
  using Cancel = std::atomic<int>;
  virtual PrinterList Printers(const Cancel& cancel) = 0;
  virtual PrinterDetails Ask(const std::string& printer, const Cancel& cancel) = 0;  // empty: none
  virtual std::string Send(const PrintJob& job, const Cancel& cancel) = 0;  // why it was refused
};

// What libvltpaper offers.
using OpenPaper = Paper* (*)();
inline constexpr const char* kOpenPaperName = "VltOpenPaper";

// Error::SystemCall, with the reason, where printing cannot be done.
Paper& PaperOf(Interpreter& in);

}  // namespace vlt
