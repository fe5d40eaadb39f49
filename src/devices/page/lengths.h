// Lengths and paper sizes as programs write them.
#pragma once

#include <optional>
#include <string_view>

namespace vlt {

// "8.5i" and "0.5" are inches, "210m" millimetres, "500" thousandths of an inch. For a printer, a
// plain number up to 24 means inches too.
enum class PlainNumbers { kThousandths, kInchesWhenSmall };
// Returns inches, or nullopt if no length is given or it is negative.
std::optional<double> ReadLength(std::string_view text, PlainNumbers plain);

struct PaperForm {
  int number;  // by which programs store it
  std::string_view name;
  int width, height;  // hundredths of a millimetre
};
// Return nullptr for an unknown paper size.
const PaperForm* FindPaper(int number);
const PaperForm* FindPaper(std::string_view name);

}  // namespace vlt
