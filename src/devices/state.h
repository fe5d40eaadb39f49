// The state of printing, one per interpreter.
#pragma once

#include <string>

#include "devices/printer/settings.h"

namespace vlt {

class Interpreter;

struct DevicesState {
  int pages = 0;             // opened so far
  std::string pdfOptions;    // the last result of *ext/pdf
  std::string printer;       // if a program names none; empty: the system's default
  PrinterSettings printing;  // the settings of that printer
};
DevicesState& DevicesOf(Interpreter& in);

}  // namespace vlt
