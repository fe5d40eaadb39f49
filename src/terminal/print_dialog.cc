/*
 * Turns a settings string of NAME=value parts into editable lines and back again. The constructor
 * builds the lines and fills them from the string; Go, Change, Type and TakeBack then act on the
 * line at index `at`, and Settings joins the result. A line with choices keeps an index into them
 * and a line without choices keeps typed text, and this difference decides how a key or a value is
 * treated.
 */
#include "terminal/print_dialog.h"

#include <algorithm>
#include <cstdlib>

#include "base/characters.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr std::string_view kCopies = "COPIES";

// The first part with this name counts: "COPIES=2;DUPLEX=1" gives "1" for DUPLEX. A missing
// setting gives an empty string.
std::string ValueOf(std::string_view settings, std::string_view name) {
  while (!settings.empty()) {
    std::string_view value = TakePart(settings, ";");
    if (EqualIgnoringCase(TakePart(value, "="), name)) return std::string(value);
  }
  return {};
}

}  // namespace

PrintDialog::PrintDialog(const std::vector<std::string>& printers, std::string_view settings) {
  lines_ = {{"PRINTER", "Printer", {}},
            {kCopies, "Copies", {}},
            {"DUPLEX",
             "Both sides",
             {{"0", "printer's default"},
              {"1", "no"},
              {"2", "flipped on the long edge"},
              {"3", "flipped on the short edge"}}},
            {"PAPERSIZE",
             "Paper",
             {{"0", "printer's default"},
              {"9", "A4"},
              {"11", "A5"},
              {"8", "A3"},
              {"1", "Letter"},
              {"5", "Legal"}}},
            {"ORIENTATION", "Orientation", {{"PORTRAIT", "portrait"}, {"LANDSCAPE", "landscape"}}},
            {"FILE", "Print to file", {}}};
  // RANGE=QUERY is the last setting.
  if (settings.ends_with("RANGE=QUERY")) lines_.push_back({"RANGE", "Pages (2:5)", {}});
  // PRINTER must stay the first line. Without printers it has no choices, so the name can be
  // typed.
  for (const std::string& printer : printers) lines_[0].choices.emplace_back(printer, printer);
  for (Line& line : lines_) {
    const std::string value = ValueOf(settings, line.name);
    const auto found =
        std::ranges::find(line.choices, value, [](const auto& c) { return c.first; });
    // A missing or unknown value leaves the first choice selected.
    if (found != line.choices.end())
      line.chosen = static_cast<size_t>(found - line.choices.begin());
    if (line.choices.empty() && value != "+" && value != "ALL") line.typed = value;
  }
}

std::string PrintDialog::Shown(const Line& line) {
  return line.choices.empty() ? line.typed : line.choices[line.chosen].second;
}

void PrintDialog::Go(int by) {
  at = (at + lines_.size() + static_cast<size_t>(by + 1) - 1) % lines_.size();
}

void PrintDialog::Change(int by) {
  Line& line = lines_[at];
  const size_t count = line.choices.size();
  if (count > 0) line.chosen = (line.chosen + count + static_cast<size_t>(by + 1) - 1) % count;
  // Empty text counts as 0, so one step up gives 1.
  if (line.name == kCopies)
    line.typed = std::to_string(std::clamp(std::atoi(line.typed.c_str()) + by, 1, 999));
}

// Letters select a line, unless the current line takes text.
void PrintDialog::Type(char c) {
  Line& line = lines_[at];
  if (line.choices.empty() && (line.name != kCopies || IsDigit(c))) {
    // A semicolon would split the value when the settings are read again.
    if (c != ';') line.typed += c;
    return;
  }
  for (size_t i = 0; i < lines_.size(); ++i)
    if (Capital(lines_[i].label.front()) == Capital(c)) at = i;
}

void PrintDialog::TakeBack() {
  if (std::string& typed = lines_[at].typed; !typed.empty()) typed.pop_back();
}

std::string PrintDialog::Settings() const {
  std::string settings;
  for (const Line& line : lines_) {
    const std::string& value = line.choices.empty() ? line.typed : line.choices[line.chosen].first;
    // Empty lines are left out. For choices, the value is written and not the displayed text.
    if (!value.empty()) settings.append(line.name).append("=").append(value).append(";");
  }
  return settings;
}

}  // namespace vlt
