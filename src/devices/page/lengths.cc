/*
 * Reads lengths as inches and looks up paper sizes. Both forms of FindPaper search kPapers and
 * pass the result through OrNull, which turns the end of the table into nullptr.
 */
#include "devices/page/lengths.h"

#include <algorithm>
#include <iterator>

#include "base/characters.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr double kMillimetresOfInch = 25.4;

constexpr PaperForm kPapers[] = {
    {1, "Letter", 21590, 27940}, {5, "Legal", 21590, 35560}, {7, "Executive", 18415, 26670},
    {8, "A3", 29700, 42000},     {9, "A4", 21000, 29700},    {11, "A5", 14800, 21000},
    {12, "B4", 25000, 35400},    {13, "B5", 18200, 25700},   {27, "DL", 11000, 22000}};

const PaperForm* OrNull(const PaperForm* found) {
  return found == std::end(kPapers) ? nullptr : found;
}

}  // namespace

std::optional<double> ReadLength(std::string_view text, PlainNumbers plain) {
  constexpr double kMost = 1e6, kLargestInches = 24;
  double value = 0, place = 0;
  char unit = 0;
  bool isGiven = false;
  for (char c : text) {
    if (c == '-') return std::nullopt;
    if (IsDigit(c)) {
      // `place` is 0 until the point, then the weight of the next digit: "0.25" gives 0.2, then
      // 0.25. The whole part can't exceed kMost, however many digits follow.
      value = place > 0 ? value + (c - '0') * place : std::min(value * 10 + (c - '0'), kMost);
      place /= 10;
      isGiven = true;
    } else if (c == '.') {
      place = 0.1;
    } else if (Capital(c) == 'I' || Capital(c) == 'M') {
      unit = Capital(c);
    }
  }
  if (!isGiven) return std::nullopt;
  if (unit == 'M') return value / kMillimetresOfInch;
  // With kInchesWhenSmall, "24" is 24 inches, but "25" is 0.025.
  const bool isInches = unit == 'I' || text.find('.') != text.npos ||
                        (plain == PlainNumbers::kInchesWhenSmall && value <= kLargestInches);
  return isInches ? value : value / 1000;
}

const PaperForm* FindPaper(int number) {
  return OrNull(std::ranges::find(kPapers, number, &PaperForm::number));
}

const PaperForm* FindPaper(std::string_view name) {
  return OrNull(std::ranges::find_if(
      kPapers, [name](const PaperForm& paper) { return EqualIgnoringCase(paper.name, name); }));
}

}  // namespace vlt
