// Lengths and papers as programs name them.
#pragma once

#include <optional>
#include <string_view>

namespace vlt {

// "8.5i" and "0.5" are inches, "210m" millimetres, "500" thousandths of an inch. To a printer a plain number up
// to 24 means inches too.
enum class PlainNumbers { kThousandths, kInchesWhenSmall };
// In inches; nothing where none is given, or one below zero.
std::optional<double> ReadLength(std::string_view text, PlainNumbers plain);

struct PaperForm {
  int number;  // by which programs store it
  std::string_view name;
  int width, height;  // hundredths of a millimetre
};
// Null for one that nobody knows.
const PaperForm* FindPaper(int number);
const PaperForm* FindPaper(std::string_view name);

}  // namespace vlt
