#include "base/number_field.h"

#include <algorithm>

#include "base/characters.h"
#include "base/number_text.h"

namespace vlt {
namespace {

// With "," "." and "$", whatever the settings have. A point that is also the separator is a point:
// people type amounts.
std::string Plain(const Arithmetic& a, std::string_view text) {
  Arithmetic settings = a;
  if (settings.thousands == settings.point) settings.thousands = '\0';
  std::string plain(text);
  UnlocalizeNumberText(settings, plain);
  return plain;
}

bool ReadPlain(const Arithmetic& a, std::string_view text, Number& x) {
  Arithmetic settings = a;
  settings.localText = false;
  settings.currency = '$';
  return ParseNumber(settings, text, x);
}

// "1.234.567", but not "1234.5", "0.250" or "1.23".
bool PartsThousands(std::string_view text) {
  constexpr size_t kGroup = 3;
  const auto digits = [&] { return std::min(text.find_first_not_of("0123456789"), text.size()); };
  text.remove_prefix(std::min(text.find_first_of("0123456789."), text.size()));
  const size_t first = digits();
  if (first == 0 || first > kGroup || text[0] == '0') return false;
  text.remove_prefix(first);
  while (text.starts_with('.')) {
    text.remove_prefix(1);
    if (digits() != kGroup) return false;
    text.remove_prefix(kGroup);
  }
  return true;
}

}  // namespace

bool ReadNumberField(const Arithmetic& a, std::string_view text, Number& x) {
  return ReadPlain(a, Plain(a, text), x);
}

bool ReadWrittenNumber(const Arithmetic& a, std::string_view text, Number& x) {
  const bool isPoint = a.thousands == '.' && text.find('.') != text.npos && !PartsThousands(text);
  return isPoint ? ReadPlain(a, text, x) : ReadNumberField(a, text, x);
}

bool FitsNumberMask(const Arithmetic& a, std::string_view mask, std::string_view text,
                    Typing typing) {
  const std::string plain = Plain(a, text);
  const MaskRoom room = RoomIn(mask);
  if (plain.find('-') != plain.npos && !room.minus) return false;
  if (plain.find_first_of("Ee") != plain.npos) return false;  // no mask shows an exponent
  size_t point = plain.find('.');
  if (point != plain.npos) {
    auto decimals =
        std::count_if(plain.begin() + static_cast<ptrdiff_t>(point), plain.end(), IsDigit);
    if (room.decimals == 0 || decimals > room.decimals) return false;
  }
  Number x;
  // A sign or a point alone becomes a number with the next digit.
  bool isNumber =
      ReadPlain(a, plain, x) || (typing == Typing::kGoesOn && ReadPlain(a, plain + '0', x));
  return isNumber && ToDigits(x).point <= room.whole;
}

std::string NumberToEdit(const Arithmetic& a, std::string_view mask, Number x) {
  Arithmetic settings = a;
  settings.localText = true;
  std::string text = NumberToText(settings, {}, x);
  const size_t wanted = static_cast<size_t>(RoomIn(mask).decimals);
  if (wanted == 0 || text.find('E') != text.npos) return text;
  size_t point = text.find(a.point);
  if (point == text.npos) {
    point = text.size();
    text += a.point;
  }
  text.resize(std::max(text.size(), point + 1 + wanted), '0');
  return text;
}

bool StandsInNumberMask(std::string_view mask, size_t digits, char c) {
  auto isDigitPlace = [](char place) { return place == '#' || place == '0'; };
  for (char place : mask) {
    if (isDigitPlace(place)) {
      if (digits-- == 0) return false;
    } else if (digits == 0 && place == c) {
      return true;
    }
  }
  return false;
}

std::string DigitsThroughMask(const Arithmetic& a, std::string_view mask, std::string_view text) {
  Number x;
  if (text.empty() || !FitsNumberMask(a, mask, text, Typing::kDone) || !ReadNumberField(a, text, x))
    return std::string(text);
  std::string_view whole = text.substr(0, text.find(a.point));
  auto digits = std::count_if(whole.begin(), whole.end(), IsDigit);
  std::string always(mask);  // places of typed digits show zeros too
  for (size_t i = std::min(mask.find_first_of(".!"), mask.size()); i-- > 0 && digits > 0;) {
    if (always[i] != '#' && always[i] != '0') continue;
    always[i] = '0';
    --digits;
  }
  std::string shown;
  return FormatNumberMask(a, x, always, shown) ? shown : std::string(text);
}

}  // namespace vlt
