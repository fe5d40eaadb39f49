#include "terminal/old_value.h"

#include <algorithm>
#include <string_view>

#include "base/characters.h"
#include "base/number_field.h"
#include "base/text.h"

namespace vlt {
namespace {

bool IsOfWord(char c) {
  return IsDigit(c) || IsLetter(c) || static_cast<uint8_t>(c) >= 0xC0;
}

// Compares also with the rounded value, because the program may have displayed fewer decimals.
bool IsShownAs(const Arithmetic& a, Number value, std::string_view word) {
  Number shown;
  if (word.empty() || !ReadTypedNumber(a, word, shown)) return false;
  return Compare(a, value, shown) == 0 ||
         Compare(a, ScaleNumber(value, shown.scale, ScaleMode::kRound), shown) == 0;
}

size_t OwnSize(const LineRequest& request, std::string_view text) {
  const std::string_view value = TrimRight(request.text.empty() ? request.old : request.text);
  if (value.empty()) return 0;
  if (!request.isNumber) return text.starts_with(value) ? value.size() : 0;
  static const Arithmetic usual;
  const Arithmetic& a = request.arithmetic ? *request.arithmetic : usual;
  const size_t from = std::min(text.find_first_not_of(' '), text.size());
  const size_t to = std::min(text.find(' ', from), text.size());
  Number number;
  const bool isOwn =
      ReadTypedNumber(a, value, number) && IsShownAs(a, number, text.substr(from, to - from));
  return isOwn ? to : 0;
}

// The text ends before two spaces. Only a number may have more than one leading space.
size_t AnySize(const LineRequest& request, std::string_view text) {
  if (request.limit > 0) text = text.substr(0, request.limit);
  const size_t from = std::min(text.find_first_not_of(' '), text.size());
  text = text.substr(0, text.find("  ", from));
  if (from > 1 &&
      std::none_of(text.begin(), std::find(text.begin() + from, text.end(), ' '), IsDigit))
    return 0;
  // Text without letters and digits is a guide for the input.
  return std::ranges::any_of(text, IsOfWord) ? text.size() : 0;
}

}  // namespace

OldValue FindOldValue(const LineRequest& request, const WrittenText& written) {
  const std::string_view text = TrimRight(written.text);
  size_t own = OwnSize(request, text);
  if (!written.beginsHere) return {own, own};
  // If more characters follow directly, this is another value with the same beginning.
  if (own < text.size() && IsOfWord(text[own])) own = 0;
  return {own, own ? own : AnySize(request, text)};
}

}  // namespace vlt
