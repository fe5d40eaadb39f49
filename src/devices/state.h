// What the room keeps for an interpreter.
#pragma once

#include <string>

#include "devices/printer/settings.h"

namespace vlt {

class Interpreter;

struct DevicesState {
  int pages = 0;             // opened so far
  std::string pdfOptions;    // what *ext/pdf gave last
  std::string printer;       // for whoever names none; empty: the system's default
  PrinterSettings printing;  // and what it is to do
};
DevicesState& DevicesOf(Interpreter& in);

}  // namespace vlt
