// What programs ask of a printer, as a list in its name or in OPT=: COPIES=2;DUPLEX=2;MARGINS=1i:1i:1i:1i
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "devices/paper/paper.h"

namespace vlt {

struct PrinterOptions {
  int paper = 0;              // by its number; 0: the printer's own
  int width = 0, height = 0;  // tenths of a millimetre
  bool isWide = false;
  int dotsAcross = 0;
  int scale = 100;
  std::string source;  // a number or a name
  std::string file;
  std::array<int, 4> margins = {-1, -1, -1,
                                -1};  // left, top, right, bottom in thousandths of an inch
  std::array<int, 2> offset = {};     // across and down
  bool narrowCells = false;           // FORCE6X10
  std::vector<std::pair<std::string, std::string>> forServer;
};

PrinterOptions ReadPrinterOptions(std::string_view text);

// -1 for a length that is not given.
int PrinterLength(std::string_view text);

// Width and height in hundredths of a millimetre; 0 for a number that no paper has.
Size PaperSize(int number);
// What a server calls the tray: by its number, or by its place behind 256 among those that there are.
std::string TrayName(std::string_view source, const std::vector<std::string>& trays);

}  // namespace vlt
