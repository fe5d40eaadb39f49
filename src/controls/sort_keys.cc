/*
 * Turns texts into sort keys and puts the keys in order. SortKeyOf fills one member of a key, a
 * number, a date as digits or plain text, depending on the sort order; ComesBefore compares two
 * keys, and InOrder uses it to arrange a whole list. Keys are comparable only if they were made
 * with the same order. MonthNames packs names into the three-character form that DateKey searches.
 */
#include "controls/sort_keys.h"

#include <algorithm>
#include <numeric>

#include "base/characters.h"
#include "base/text.h"

namespace vlt::gui {
namespace {

bool IsLetterOfAnyLanguage(char c) {
  return IsLetter(c) || static_cast<unsigned char>(c) >= 0xC0;
}

// Reads a number from any text: all digits count, and a minus or parenthesis anywhere makes it negative.
long double ReadLoosely(std::string_view text, char point) {
  // With '.' as the point, "(1,234.50)" collects 123450 and a scale of 100, which gives -1234.5.
  // The scale stays 0 until a point occurs; a second point starts it again at 1.
  long double value = 0, scale = 0;
  bool isNegative = false;
  for (char c : text) {
    if (IsDigit(c)) {
      value = value * 10 + (c - '0');
      scale *= 10;
    } else if (c == point) {
      scale = 1;
    } else if (c == '-' || c == '(' || c == ')') {
      isNegative = true;
    }
  }
  if (scale > 1) value /= scale;
  return isNegative ? -value : value;
}

int MonthNamed(std::string_view name, std::string_view names) {
  for (size_t month = 0; month * 3 < names.size(); ++month)
    if (EqualIgnoringCase(name, names.substr(month * 3, 3))) return static_cast<int>(month) + 1;
  return 0;
}

// Returns the date as eight digits, and the text that follows it.
std::string DateKey(std::string_view text, const SortOrder& order) {
  // This cap keeps long runs of digits from overflowing, and the key within eight digits.
  constexpr int64_t kHighest = 99'999'999;
  int64_t key = 0;
  size_t at = 0;
  for (char letter : MapBytes(std::string_view(order.date).substr(0, 3), kUpperCase)) {
    while (at < text.size() && !IsDigit(text[at]) && !IsLetterOfAnyLanguage(text[at])) ++at;
    if (at == text.size()) break;
    int64_t part = 0;
    if (at < text.size() && IsLetterOfAnyLanguage(text[at])) {
      // Three letters are compared, then the rest of the word is skipped. An unknown name counts
      // as month 0.
      part = MonthNamed(text.substr(at, 3), order.monthNames);
      while (at < text.size() && IsLetterOfAnyLanguage(text[at])) ++at;
    } else {
      for (; at < text.size() && IsDigit(text[at]); ++at)
        part = std::min(part * 10 + (text[at] - '0'), kHighest);
    }
    // 50 becomes 2050, and 51 becomes 1951.
    if (letter == 'Y' && part < 100) part += part <= 50 ? 2000 : 1900;
    // With the order DMY, 24.12.95 gives 24 + 1200 + 19950000 = 19951224. A missing part adds
    // nothing.
    key += part * (letter == 'Y' ? 10000 : letter == 'M' ? 100 : letter == 'D' ? 1 : 0);
  }
  const int digits = static_cast<int>(std::min(key, kHighest));
  return ZeroPadded(digits, 8).append(text.substr(at, 10));
}

}  // namespace

SortKey SortKeyOf(std::string_view text, const SortOrder& order) {
  if (order.point) return {.number = ReadLoosely(text, order.point)};
  if (!order.date.empty()) return {.text = DateKey(text, order)};
  return {.text = order.ignoresCase ? MapBytes(text, kUpperCase) : std::string(text)};
}

bool ComesBefore(const SortKey& first, const SortKey& second, bool downwards) {
  if (first.rank != second.rank) return first.rank < second.rank;
  // Exchanging the keys instead of negating the result leaves equal keys unordered, as stable_sort
  // requires. Ranks were compared before, so `downwards` doesn't reverse them.
  const SortKey &low = downwards ? second : first, &high = downwards ? first : second;
  return low.number != high.number ? low.number < high.number : low.text < high.text;
}

// Returns indices and moves no keys: the texts b, a give 1, 0 upwards. Equal keys keep their
// order, downwards as well.
std::vector<size_t> InOrder(const std::vector<SortKey>& keys, bool downwards) {
  std::vector<size_t> places(keys.size());
  std::iota(places.begin(), places.end(), size_t{0});
  std::stable_sort(places.begin(), places.end(),
                   [&](size_t a, size_t b) { return ComesBefore(keys[a], keys[b], downwards); });
  return places;
}

std::string MonthNames(std::string_view dateNames) {
  std::string names;
  for (int item = 1; item <= 35; ++item) {
    const std::string_view name = TakePart(dateNames, ",");
    // Items 1 to 23 are taken just to get past them. The names are padded because MonthNamed
    // advances in steps of three.
    if (item >= 24) names += PadRight(name, 3);
  }
  return names;
}

}  // namespace vlt::gui
