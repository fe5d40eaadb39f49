/*
 * Reads the list of options that a program writes for a printer, and holds the small tables of
 * papers and trays. ReadPrinterOptions cuts the list at semicolons and each item at its equals
 * sign, then compares the name with those it knows. Values for the program's own layout go into
 * fields, while those for the print server are collected in forServer as pairs of attribute and
 * value. Margins pass through PrinterLength at once, but the source stays text, because TrayName
 * needs the trays of a particular printer to resolve it. Nothing here keeps state between calls.
 */
#include "devices/printer/options.h"

#include <algorithm>
#include <cstdlib>

#include "base/characters.h"
#include "base/text.h"

namespace vlt {
namespace {

int NumberOf(std::string_view text) {
  return std::atoi(std::string(text).c_str());
}

std::pair<int, int> PairOf(std::string_view text) {
  const int first = NumberOf(TakePart(text, ":"));
  return {first, NumberOf(text)};
}

}  // namespace

// "1i" and "0.5" are inches, "10m" millimetres, "500" thousandths of an inch.
int PrinterLength(std::string_view text) {
  double value = 0, place = 0;
  char unit = 0;
  bool isGiven = false;
  for (char c : text) {
    // A minus sign anywhere makes the whole length count as not given.
    if (c == '-') return -1;
    if (IsDigit(c)) {
      value = place > 0 ? value + (c - '0') * place : value * 10 + (c - '0');
      // Before a point, place is 0 and stays 0. After it, "1.25" adds 2 * 0.1 and then 5 * 0.01.
      place /= 10;
      isGiven = true;
    } else if (c == '.') {
      place = 0.1;
    } else if (Capital(c) == 'I' || Capital(c) == 'M') {
      unit = Capital(c);
    }
  }
  if (!isGiven) return -1;
  // Keeps the conversion to int in range: the largest result is 1e6 * 1000.
  value = std::min(value, 1e6);
  // A bare number is inches up to 24 and thousandths above, so "8" gives 8000 but "500" stays 500.
  // "10m" gives 393. The small addition at the end keeps a product just below a whole number from
  // losing one.
  const bool isThousandths = !unit && text.find('.') == text.npos && value > 24;
  return static_cast<int>((unit == 'M'     ? value * 10000 / 254
                           : isThousandths ? value
                                           : value * 1000) +
                          1e-6);
}

Size PaperSize(int number) {
  // In hundredths of a millimetre and upright: number 9 is 210 by 297 mm.
  constexpr struct {
    int number, width, height;
  } kPapers[] = {{1, 21590, 27940},  {5, 21590, 35560},  {8, 29700, 42000},  {9, 21000, 29700},
                 {11, 14800, 21000}, {12, 25000, 35300}, {13, 17600, 25000}, {27, 11000, 22000}};
  for (const auto& paper : kPapers)
    if (paper.number == number) return {paper.width, paper.height};
  return {};
}

std::string TrayName(std::string_view source, const std::vector<std::string>& trays) {
  constexpr int kFirstOwn = 257;
  constexpr std::pair<int, std::string_view> kUsual[] = {
      {1, "top"}, {2, "bottom"}, {3, "middle"}, {4, "manual"}, {5, "envelope"}, {7, "auto"}};
  if (source.empty()) return {};
  // A name is only put into lower case; it isn't looked up among the trays.
  if (!IsDigit(source.front())) return MapBytes(source, kLowerCase);
  const int number = NumberOf(source);
  for (const auto& [known, name] : kUsual)
    if (known == number) return std::string(name);
  // "258" gives trays[1]. A number below 257 wraps round to a huge index here, so the number
  // itself is tested as well before the list is read.
  const size_t own = static_cast<size_t>(number - kFirstOwn);
  return number >= kFirstOwn && own < trays.size() ? trays[own] : std::string();
}

PrinterOptions ReadPrinterOptions(std::string_view text) {
  PrinterOptions options;
  while (!text.empty()) {
    std::string_view value = TakePart(text, ";");
    const std::string name = MapBytes(TakePart(value, "="), kUpperCase);
    // Without a value the item changes nothing, and front() below needs a character.
    if (value.empty()) continue;
    const bool isYes = Capital(value.front()) == 'Y';
    const int number = NumberOf(value);
    const auto send = [&](const char* what, std::string how) {
      options.forServer.emplace_back(what, std::move(how));
    };
    if (name == "PAPERSIZE") options.paper = number;
    if (name == "PAPERWIDTH") options.width = number;
    if (name == "PAPERLENGTH") options.height = number;
    if (name == "ORIENTATION") options.isWide = EqualIgnoringCase(value, "LANDSCAPE");
    if (name == "SCALE" && number > 0) options.scale = number;
    if (name == "SOURCE") options.source = value;
    if (name == "FILE" && value != "+" && value != "-") options.file = value;
    if (name == "FORCE6X10") options.narrowCells = isYes;
    if (name == "RESOLUTION") options.dotsAcross = PairOf(value).first;
    if (name == "OFFSET") options.offset = {PairOf(value).first, PairOf(value).second};
    if (name == "MARGIN" || name == "MARGINS")
      for (int& margin : options.margins) margin = PrinterLength(TakePart(value, ":xX"));
    if (name == "COPIES" && number > 0) send("copies", std::to_string(number));
    if (name == "COLLATE")
      send("multiple-document-handling",
           isYes ? "separate-documents-collated-copies" : "separate-documents-uncollated-copies");
    if (name == "COLOR") send("print-color-mode", isYes ? "color" : "monochrome");
    // The test of the range also protects the index: DUPLEX=2 takes element 1, the long edge.
    if (name == "DUPLEX" && number >= 1 && number <= 3)
      send("sides", std::array{"one-sided", "two-sided-long-edge",
                               "two-sided-short-edge"}[static_cast<size_t>(number - 1)]);
    // A negative quality is a grade for the server, a positive one is a resolution in dots, and 0
    // changes neither.
    if (name == "QUALITY" && number < 0)
      send("print-quality", number == -4 ? "5" : number == -3 ? "4" : "3");
    if (name == "QUALITY" && number > 0) options.dotsAcross = number;
  }
  return options;
}

}  // namespace vlt
