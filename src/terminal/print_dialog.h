// State of the print dialog on a text terminal: one line for each setting, which is changed with arrow keys
// or typed.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {

class PrintDialog {
 public:
  // Settings are a string such as "PRINTER=Office;COPIES=2".
  PrintDialog(const std::vector<std::string>& printers, std::string_view settings);

  struct Line {
    std::string_view name;  // name of the setting
    std::string label;
    std::vector<std::pair<std::string, std::string>> choices;  // values with their displayed texts
    size_t chosen = 0;
    std::string typed;  // if there are no choices
  };
  const std::vector<Line>& lines() const { return lines_; }
  static std::string Shown(const Line& line);

  size_t at = 0;
  void Go(int by);      // selects another line
  void Change(int by);  // changes the value of the selected line
  void Type(char c);
  void TakeBack();

  std::string Settings() const;

 private:
  std::vector<Line> lines_;
};

}  // namespace vlt
