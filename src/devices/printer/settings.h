// Printer settings, which programs give as a list: in the printer's name, in OPT= or after PRINTER
// WRITE PROPERTIES.
//
//     COPIES=2;DUPLEX=2;MARGINS=1i:1i:1i:1i
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {

struct PrinterSettings {
  std::string range = "ALL";  // only for the program that offers it
  bool offersRange = false;
  std::optional<bool> collates, isWide, inColour;
  int copies = 1;
  // `paper` is its number; length and width are tenths of a millimetre.
  int paper = 0, length = 0, width = 0;
  int scale = 0, quality = 0, duplex = 0, trueType = 0;
  std::array<int, 2> resolution = {};  // across and down
  std::string source;                  // a number or a name
  // Left, top, right, bottom in thousandths of an inch.
  std::array<int, 4> margins = {-1, -1, -1, -1};
  std::array<int, 2> offset = {};  // across and down, likewise
  bool printsToFile = false;
  std::string file;
  bool preStretches = false, forces6x10 = false;
  // Chosen by a user for this printer alone. Programs don't see it.
  std::vector<std::pair<std::string, std::string>> forServer;

  void Apply(std::string_view list);
  // Returns the program's margins, which only count if it has named the left or the upper one. -1
  // means the printer's own.
  std::array<int, 4> NamedMargins() const;
  int Dots() const {
    return resolution[0] > 0 ? resolution[0] : quality > 0 ? quality : 0;
  }                          // per inch
  std::string Text() const;  // in the order of the reference, without settings that nobody has made
  // Returns the options for the print server.
  std::vector<std::pair<std::string, std::string>> ForServer() const;
};

// Returns left, top, right and bottom in thousandths of an inch; -1 for a missing one.
std::array<int, 4> ReadMargins(std::string_view text);

}  // namespace vlt
