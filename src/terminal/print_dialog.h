// The dialog before printing on a text terminal: a line for each setting, changed by arrows or typed.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {

class PrintDialog {
 public:
  // Settings are a list like "PRINTER=Office;COPIES=2".
  PrintDialog(const std::vector<std::string>& printers, std::string_view settings);

  struct Line {
    std::string_view name;  // in the list
    std::string label;
    std::vector<std::pair<std::string, std::string>> choices;  // a value, and how it is shown
    size_t chosen = 0;
    std::string typed;  // where there is no choice
  };
  const std::vector<Line>& lines() const { return lines_; }
  static std::string Shown(const Line& line);

  size_t at = 0;
  void Go(int by);      // to another line
  void Change(int by);  // the value of this one
  void Type(char c);
  void TakeBack();

  std::string Settings() const;

 private:
  std::vector<Line> lines_;
};

}  // namespace vlt
