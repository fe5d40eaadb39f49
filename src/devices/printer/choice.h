// Which printer a program means, and what it is to do.
//
//     *winprt*                       whatever is chosen in the dialog, or the usual printer
//     *winprt*;ASIS                  the usual printer, without a question
//     *winprt*;DEFAULT               the system's own usual one
//     *winprt*;Office;COPIES=2       the printer of that name or description
//     *windev*;Labels                it gets the program's bytes as they are; so with the item RAW
//
// The section [printers] of the settings file says which printer a name means that programs bring along, or NUL:
// for one that goes nowhere.
#pragma once

#include <string>

#include "channels/channel_kind.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "devices/paper/paper.h"
#include "devices/printer/settings.h"
#include "platform/wait.h"

namespace vlt {

struct PrinterChoice {
  std::string printer;      // empty: into the settings' file
  std::string replacement;  // what the name stands for instead; there is no printer then
  bool isRaw = false;
  bool onlyMeasures = false;  // for OPEN INPUT: nothing is printed
  PrinterSettings settings;
};
PrinterChoice ChoosePrinter(Interpreter& in, const Opening& opening);

// Those that the print server has. Error::NoFile, with a text that says so, where there is none.
class InstalledPrinters {
 public:
  explicit InstalledPrinters(Interpreter& in);
  const std::vector<PrinterFacts>& all() const { return all_; }
  // The one that is meant; an empty name means the usual one. Error::NoFile where nobody has it.
  const PrinterFacts& Find(const std::string& name) const;

 private:
  Interpreter& in_;
  std::vector<PrinterFacts> all_;
};

// The dialog, which changes what is usual from now on. Error::NoFile when printing was called off.
void AskForPrinter(Interpreter& in, const InstalledPrinters& printers);

// Waits for the print server, and lets everything else live on meanwhile.
template <typename Call>
auto AtPrintServer(Interpreter& in, Call call) {
  Paper& paper = PaperOf(in);
  Paper::Cancel cancel = 0;
  decltype(call(paper, cancel)) answer;
  const bool hasEnded = in.host->waitPoint().RunAside([&] { answer = call(paper, cancel); },
                                                      WaitPoint::kForever, [&] { cancel = 1; });
  if (hasEnded) return answer;
  TakeSignals(in);
  RaiseError(in, Error::Interrupted);
}

}  // namespace vlt
