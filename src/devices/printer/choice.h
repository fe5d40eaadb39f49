// Finds out which printer a program means, and its settings.
//
//     *winprt*                       the printer chosen in the dialog, or the usual one
//     *winprt*;ASIS                  the usual printer, without a dialog
//     *winprt*;DEFAULT               the system's own default printer
//     *winprt*;Office;COPIES=2       the printer with that name or description
//     *windev*;Labels                sends the program's bytes unchanged; so does the item RAW
//
// The section [printers] of the settings file says which printer a name in old programs means, or
// NUL: if its output is discarded.
#pragma once

#include <string>

#include "channels/channel_kind.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "devices/print_backend/paper.h"
#include "devices/printer/settings.h"
#include "platform/wait.h"

namespace vlt {

struct PrinterChoice {
  std::string printer;      // empty: prints into the file of the settings
  std::string replacement;  // opened instead of a printer
  bool isRaw = false;
  bool onlyMeasures = false;  // for OPEN INPUT: nothing is printed
  PrinterSettings settings;
};
PrinterChoice ChoosePrinter(Interpreter& in, const Opening& opening);

// The printers of the print server. The constructor throws Error::NoFile, with an explanation, if
// there are none.
class InstalledPrinters {
 public:
  explicit InstalledPrinters(Interpreter& in);
  const std::vector<PrinterFacts>& all() const { return all_; }
  // Returns the printer with that name; an empty name means the usual one. Throws Error::NoFile if
  // there is none.
  const PrinterFacts& Find(const std::string& name) const;

 private:
  Interpreter& in_;
  std::vector<PrinterFacts> all_;
};

// Shows the dialog, which changes the defaults from now on. Throws Error::NoFile if the user
// cancels it.
void AskForPrinter(Interpreter& in, const InstalledPrinters& printers);

// Calls the print server on another thread, so that Ctrl+C, timers and windows keep working. Throws
// if a signal ends the wait.
template <typename Call>
auto AtPrintServer(Interpreter& in, Call call) {
  Paper& paper = PaperOf(in);
  Paper::Cancel cancel = 0;
  decltype(call(paper, cancel)) answer;
  const bool hasEnded = in.host->waitPoint().RunInBackground(
      [&] { answer = call(paper, cancel); }, WaitPoint::kForever, [&] { cancel = 1; });
  if (hasEnded) return answer;
  TakeSignals(in);
  RaiseError(in, Error::Interrupted);
}

}  // namespace vlt
