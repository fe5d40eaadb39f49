/*
 * Keeps the printer settings in step with their text form, a list such as COPIES=2;DUPLEX=2, and
 * translates them for the print server. The table kItems serves both directions: each row has a
 * name, a function that sets a field from text and one that tells it as text. Apply takes the list
 * apart and looks each name up in the table, while Text goes through the table and joins what the
 * rows tell. Apply changes only the fields that belong to the items given, so settings build up
 * over several calls. ForServer bypasses the table and reads the fields directly.
 */
#include "devices/printer/settings.h"

#include <algorithm>

#include "base/characters.h"
#include "base/text.h"
#include "devices/page/lengths.h"

namespace vlt {
namespace {

// 0 means not given and becomes empty text, which Text() leaves out of the list.
std::string Shown(int number) {
  return number ? std::to_string(number) : std::string();
}

// TakePart also removes the first number from the text, so the two calls must stay in this order:
// "600:300" gives 600 and 300.
std::array<int, 2> PairOf(std::string_view text) {
  const int first = ToInt(TakePart(text, ":"));
  return {first, ToInt(text)};
}
std::string Shown(const std::array<int, 2>& pair) {
  return std::to_string(pair[0]) + ":" + std::to_string(pair[1]);
}

// Three cases: without a value the text is empty, which differs from an explicit no.
std::string Shown(std::optional<bool> value, const char* yes, const char* no) {
  return value ? *value ? yes : no : "";
}
bool IsYes(std::string_view text) {
  return !text.empty() && Capital(text.front()) == 'Y';
}

// Each RANGE replaces the earlier one, including the offer to choose. Pages need a start above 0
// and an end not before it: "2:5" is kept, "5:2" becomes ALL.
void SetRange(PrinterSettings& settings, std::string_view value) {
  settings.offersRange = EqualIgnoringCase(value, "QUERY");
  const auto [from, to] = PairOf(value);
  settings.range = EqualIgnoringCase(value, "SELECTION") ? "SELECTION"
                   : from > 0 && to >= from              ? Shown(std::array{from, to})
                                                         : "ALL";
}

using Settings = PrinterSettings;
using Value = std::string_view;

// One row of the table. The functions are plain pointers, so the lambdas in the rows can't capture
// anything.
struct Item {
  std::string_view name;
  void (*set)(Settings& settings, Value value);
  std::string (*tell)(const Settings& settings);
};

// The field is a template argument because a lambda with a capture would not convert to the
// function pointer in Item.
template <int Settings::*member>
constexpr Item NumberItem(std::string_view name) {
  return {name, [](Settings& s, Value value) { s.*member = ToInt(value); },
          [](const Settings& s) { return Shown(s.*member); }};
}
// A switch that is off tells nothing, so its absence from a complete list means off.
template <bool Settings::*member>
constexpr Item SwitchItem(std::string_view name) {
  return {name, [](Settings& s, Value value) { s.*member = IsYes(value); },
          [](const Settings& s) { return std::string(s.*member ? "YES" : ""); }};
}

// The order of the rows is the order of the items in Text(). MARGIN is a second spelling that can
// be set but tells nothing, so the margins appear once, under MARGINS. COPIES is held between 1
// and 9999, so COPIES=0 means one copy. DRIVER ignores what it is given but always tells a value,
// by which WritePrinter recognises a complete list.
constexpr Item kItems[] = {
    {"RANGE", SetRange, [](const Settings& s) { return s.range; }},
    {"COLLATE", [](Settings& s, Value v) { s.collates = IsYes(v) || EqualIgnoringCase(v, "AUTO"); },
     [](const Settings& s) { return Shown(s.collates, "YES", "NO"); }},
    {"COPIES", [](Settings& s, Value v) { s.copies = std::clamp(ToInt(v), 1, 9999); },
     [](const Settings& s) { return Shown(s.copies); }},
    {"ORIENTATION", [](Settings& s, Value v) { s.isWide = EqualIgnoringCase(v, "LANDSCAPE"); },
     [](const Settings& s) { return Shown(s.isWide, "LANDSCAPE", "PORTRAIT"); }},
    NumberItem<&Settings::paper>("PAPERSIZE"),
    NumberItem<&Settings::length>("PAPERLENGTH"),
    NumberItem<&Settings::width>("PAPERWIDTH"),
    NumberItem<&Settings::scale>("SCALE"),
    {"SOURCE", [](Settings& s, Value v) { s.source = v; },
     [](const Settings& s) { return s.source; }},
    {"QUALITY",
     [](Settings& s, Value v) {
       s.quality = ToInt(v);
       // Quality and resolution exclude each other: whichever is set later clears the other, so a
       // list never tells both.
       s.resolution = {};
     },
     [](const Settings& s) { return Shown(s.quality); }},
    {"RESOLUTION",
     [](Settings& s, Value v) {
       s.resolution = PairOf(v);
       s.quality = 0;
     },
     [](const Settings& s) { return s.resolution[0] ? Shown(s.resolution) : std::string(); }},
    {"MARGIN", [](Settings& s, Value v) { s.margins = ReadMargins(v); },
     [](const Settings&) { return std::string(); }},
    {"MARGINS", [](Settings& s, Value v) { s.margins = ReadMargins(v); },
     [](const Settings& s) {
       // All four numbers are written, also those that are -1, so that each keeps its place.
       return Shown(std::array{s.margins[0], s.margins[1]}) + ":" +
              Shown(std::array{s.margins[2], s.margins[3]});
     }},
    {"OFFSET", [](Settings& s, Value v) { s.offset = PairOf(v); },
     [](const Settings& s) { return Shown(s.offset); }},
    {"COLOR", [](Settings& s, Value v) { s.inColour = IsYes(v); },
     [](const Settings& s) { return Shown(s.inColour, "YES", "NO"); }},
    NumberItem<&Settings::duplex>("DUPLEX"),
    NumberItem<&Settings::trueType>("TRUETYPE"),
    {"FILE",
     [](Settings& s, Value v) {
       // A plus or minus sign only switches printing to a file on or off and keeps the name; any
       // other value is the name and leaves the switch alone.
       if (v == "+" || v == "-")
         s.printsToFile = v == "+";
       else
         s.file = v;
     },
     [](const Settings& s) { return std::string(s.printsToFile ? "+" : ""); }},
    {"DRIVER", [](Settings&, Value) {}, [](const Settings&) { return std::string("CUPS"); }},
    SwitchItem<&Settings::preStretches>("PRESTRETCH"),
    SwitchItem<&Settings::forces6x10>("FORCE6X10"),
};

}  // namespace

// Each pass cuts one part off the text, at a colon or an x. Half an inch becomes 500, and a part
// that isn't a length becomes -1.
std::array<int, 4> ReadMargins(std::string_view text) {
  constexpr double kNearly = 1e-6;
  std::array<int, 4> margins;
  for (int& margin : margins) {
    const auto length = ReadLength(TakePart(text, ":xX"), PlainNumbers::kInchesWhenSmall);
    margin = length ? static_cast<int>(*length * 1000 + kNearly) : -1;
  }
  return margins;
}

void PrinterSettings::Apply(std::string_view list) {
  while (!list.empty()) {
    std::string_view value = TakePart(list, ";");
    const std::string_view name = TakePart(value, "=");
    // An item without a value leaves its field unchanged, as does a name that no row has. If an
    // item is repeated, the last one counts.
    if (value.empty()) continue;
    for (const Item& item : kItems)
      if (EqualIgnoringCase(item.name, name)) item.set(*this, value);
  }
}

std::array<int, 4> PrinterSettings::NamedMargins() const {
  // Left or top decides for all four: {-1, 500, -1, -1} is returned as it is, but {-1, -1, 300,
  // 300} gives the defaults.
  return margins[0] >= 0 || margins[1] >= 0 ? margins : PrinterSettings().margins;
}

std::string PrinterSettings::Text() const {
  std::string list;
  for (const Item& item : kItems) {
    const std::string value = item.tell(*this);
    if (value.empty()) continue;
    if (!list.empty()) list += ';';
    list.append(item.name).append("=").append(value);
  }
  return list;
}

// Builds the attributes for one job. What has not been set is left out, so the queue's own default
// applies, except for the scaling, which is always sent.
std::vector<std::pair<std::string, std::string>> PrinterSettings::ForServer() const {
  constexpr const char* kSides[] = {"one-sided", "two-sided-long-edge", "two-sided-short-edge"};
  // If the queue fitted pages to its paper, text would miss its place on a preprinted form.
  std::vector<std::pair<std::string, std::string>> list = {{"print-scaling", "none"}};
  // A single copy needs no attribute. PrintJobs relies on this when it sends several parts in turn
  // and sets copies to 1 for each.
  if (copies > 1) list.emplace_back("copies", std::to_string(copies));
  if (collates)
    list.emplace_back("multiple-document-handling", *collates
                                                        ? "separate-documents-collated-copies"
                                                        : "separate-documents-uncollated-copies");
  // The range is tested before the index is formed: 3 takes the last element, the short edge.
  if (duplex >= 1 && duplex <= 3) list.emplace_back("sides", kSides[duplex - 1]);
  if (inColour) list.emplace_back("print-color-mode", *inColour ? "color" : "monochrome");
  if (quality < 0)  // from -1, a draft, to -4
    list.emplace_back("print-quality", quality >= -2 ? "3" : quality == -3 ? "4" : "5");
  // With 600 dots and a second resolution of 300 this gives "600x300dpi", without the second
  // "600dpi".
  if (const int dots = Dots())
    list.emplace_back("printer-resolution",
                      std::to_string(dots) +
                          (resolution[1] > 0 ? "x" + std::to_string(resolution[1]) : "") + "dpi");
  // These pairs are added unchanged at the end, even if an attribute is already in the list.
  list.insert(list.end(), forServer.begin(), forServer.end());
  return list;
}

}  // namespace vlt
