// What the interpreter needs of the libraries for printing. They stand behind libvltpaper, which is loaded by its
// name when the first page or printer is asked for. Texts are Windows-1252, lengths are dots.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "drawing/canvas.h"

namespace vlt {

// Pages one after the other, or a single picture.
class Sheet : public Canvas {
 public:
  virtual void EndPage(Size next) = 0;  // a picture becomes white again
  virtual Picture Shown() const = 0;    // of a picture
  virtual std::string Finish() = 0;     // the reason why it is not whole; empty when it is
};

struct PrinterFacts {
  std::string name, description;
  bool isDefault = false, takesJobs = true;
};

// What a printer says of itself, in hundredths of a millimetre where lengths are meant.
struct PrinterDetails {
  int dotsPerInch = 600;
  int width = 21000, height = 29700;
  int left = 635, top = 635, right = 635, bottom = 635;
  std::vector<std::string> trays;
};

struct PrintJob {
  std::string printer, title, file,
      type;  // application/pdf, or application/vnd.cups-raw for plain bytes
  std::vector<std::pair<std::string, std::string>> options;
};

class Paper {
 public:
  virtual ~Paper() = default;
  // Pages in a PDF file with that path; nothing of it is there before Finish.
  virtual std::unique_ptr<Sheet> NewDocument(const std::string& file, Size page,
                                             int dotsPerInch) = 0;
  virtual std::unique_ptr<Sheet> NewPicture(Size pixels) = 0;

  virtual std::vector<PrinterFacts> Printers() = 0;
  virtual PrinterDetails Ask(const std::string& printer) = 0;
  virtual std::string Send(const PrintJob& job) = 0;  // the server's reason, when it refuses
};

// What libvltpaper offers.
using OpenPaper = Paper* (*)();
inline constexpr const char* kOpenPaperName = "VltOpenPaper";

// Nullptr, with the reason, where printing cannot be done.
Paper* LoadPaper(std::string& reason);

}  // namespace vlt
