#include "base/number_field.h"

#include <algorithm>
#include <optional>

#include "base/characters.h"

namespace vlt {
namespace {

// Returns the part of the text that may contain thousands separators. If the separator is a blank, that is only the
// part from the first to the last digit: masks fill up with blanks, as in "   1 234,50".
std::string_view SeparatedPart(char separator, std::string_view text) {
  if (separator != ' ') return text;
  constexpr std::string_view kDigits = "0123456789";
  const size_t first = std::min(text.find_first_of(kDigits), text.size());
  return text.substr(first, text.find_last_of(kDigits) + 1 - first);
}

// Returns the text with "," "." and "$" instead of the characters of the settings. If decimal point
// and thousands separator are the same character, it counts as a decimal point, since people type amounts.
std::string Plain(const Arithmetic& a, std::string_view text) {
  Arithmetic settings = a;
  if (settings.thousands == settings.point) settings.thousands = '\0';
  std::string plain(text);
  UnlocalizeNumberText(settings, plain);
  if (settings.thousands == ' ') {
    const std::string_view separated = SeparatedPart(' ', text);
    const auto first = static_cast<size_t>(separated.data() - text.data());
    for (size_t i = 0; i < text.size(); ++i)
      if (text[i] == ' ' && (i < first || i >= first + separated.size())) plain[i] = ' ';
  }
  return plain;
}

bool ReadPlain(const Arithmetic& a, std::string_view text, Number& x) {
  Arithmetic settings = a;
  settings.localText = false;
  settings.currency = '$';
  return ParseNumber(settings, text, x);
}

constexpr size_t kThousand = 3;  // digits after a comma

// Accepts "1,234,567" and "12,34,567", but not "12,50", "0,250" or "1234,5".
bool PartsThousands(std::string_view text) {
  if (text.find(',') == text.npos) return true;
  text.remove_prefix(std::min(text.find_first_of("0123456789,"), text.size()));
  if (text.starts_with('0')) return false;
  size_t digits = 0, least = 1, at = 0;
  for (; at < text.size() && (IsDigit(text[at]) || text[at] == ','); ++at) {
    if (IsDigit(text[at])) {
      ++digits;
      continue;
    }
    if (digits < least || digits > kThousand) return false;
    digits = 0, least = 2;
  }
  return digits == kThousand && text.find(',', at) == text.npos;
}

// Returns the text as Plain() does, with commas only as thousands separators. Returns nothing if a comma can be
// neither that nor a decimal point. A blank or an apostrophe is never a decimal point: 1 23 is a typing error.
std::optional<std::string> Understood(const Arithmetic& a, std::string_view text) {
  std::string plain = Plain(a, text);
  if (PartsThousands(plain)) return plain;
  const size_t comma = plain.find(',');
  if (text[comma] != ',' && text[comma] != '.') return {};
  if (plain.find('.') != plain.npos || plain.find(',', comma + 1) != plain.npos) return {};
  plain[comma] = '.';
  return plain;
}

// Appends the zeros that are missing in a group of thousands that the user has begun.
std::string WithWholeThousands(std::string plain) {
  const size_t comma = plain.rfind(',');
  if (comma != plain.npos &&
      std::all_of(plain.begin() + static_cast<ptrdiff_t>(comma) + 1, plain.end(), IsDigit))
    plain.resize(std::max(plain.size(), comma + 1 + kThousand), '0');
  return plain;
}

size_t CountDigits(std::string_view text) {
  return static_cast<size_t>(std::count_if(text.begin(), text.end(), IsDigit));
}

bool FitsPlain(const Arithmetic& a, const TypingRoom& room, const std::string& plain,
               Typing typing) {
  if (plain.find('-') != plain.npos && !room.minus) return false;
  if (plain.find_first_of("Ee") != plain.npos) return false;  // no mask shows an exponent
  const size_t point = std::min(plain.find('.'), plain.size());
  const std::string_view whole = std::string_view(plain).substr(0, point);
  const size_t decimals = CountDigits(std::string_view(plain).substr(point));
  if (point < plain.size() && room.decimals == 0) return false;
  if (decimals > static_cast<size_t>(room.decimals)) return false;
  if (room.keepsZeros && CountDigits(whole) > static_cast<size_t>(room.whole)) return false;
  Number x;
  // A sign or a decimal point alone becomes a number with the next digit.
  bool isNumber =
      ReadPlain(a, plain, x) || (typing == Typing::kUnfinished && ReadPlain(a, plain + '0', x));
  return isNumber && ToDigits(x).point <= room.whole;
}

}  // namespace

bool ReadNumberField(const Arithmetic& a, std::string_view text, Number& x) {
  const std::optional<std::string> plain = Understood(a, text);
  return plain && ReadPlain(a, *plain, x);
}

bool ReadTypedNumber(const Arithmetic& a, std::string_view text, Number& x) {
  Arithmetic signs = a;
  if (!a.localText) signs.point = '.', signs.thousands = ',';
  if (SeparatedPart(signs.thousands, text).find(signs.thousands) == text.npos)
    return ParseNumber(a, text, x);
  return ReadNumberField(signs, text, x);
}

namespace {

// Returns true if the author's settings may have decimal point and separator swapped: 12,50, 0,125
// and 1234,567 would then be read as too large, and 1.250,500 as too small. Masks with zeros write
// 0,012.50 and 000,125, which are accepted.
bool MayHaveOtherPoint(const Arithmetic& a, std::string_view text) {
  const char point = a.localText ? a.point : '.', separator = a.localText ? a.thousands : ',';
  text = SeparatedPart(separator, text);
  const size_t last = text.rfind(separator);
  if (last == text.npos || separator == point) return false;
  const std::string_view behind = text.substr(last + 1);
  const size_t digits = std::min(behind.find_first_not_of("0123456789"), behind.size());
  if (digits == 0) return false;
  if (digits != kThousand) return true;
  if (const size_t at = text.find(point); at != text.npos) return at < last;
  const std::string_view before = text.substr(0, text.find(separator));
  const size_t first = CountDigits(before);
  return first == 0 || first > kThousand || (first == 1 && before.ends_with('0'));
}

}  // namespace

bool ReadStoredNumber(const Arithmetic& a, std::string_view text, Number& x) {
  return !MayHaveOtherPoint(a, text) && ParseNumber(a, text, x);
}

TypingRoom::TypingRoom(const Arithmetic& a, std::string_view mask, std::string_view offered,
                       bool textKeepsZeros)
    : MaskRoom(RoomIn(mask)), keepsZeros(textKeepsZeros) {
  const std::string plain = Plain(a, offered);
  Number x;
  if (plain.find_first_of("Ee") != plain.npos || !ReadPlain(a, plain, x)) return;
  const size_t point = std::min(plain.find('.'), plain.size());
  const auto digits = static_cast<int>(CountDigits(std::string_view(plain).substr(0, point)));
  whole = std::max(whole, keepsZeros ? digits : ToDigits(x).point);
  decimals = std::max(decimals, static_cast<int>(CountDigits(plain)) - digits);
  minus |= x.mantissa < 0;
}

bool Fits(const Arithmetic& a, const TypingRoom& room, std::string_view text, Typing typing) {
  if (typing == Typing::kUnfinished) {
    const std::string whole = WithWholeThousands(Plain(a, text));
    if (PartsThousands(whole) && FitsPlain(a, room, whole, typing)) return true;
  }
  const std::optional<std::string> understood = Understood(a, text);
  return understood && FitsPlain(a, room, *understood, typing);
}

bool DropLooseThousands(const Arithmetic& a, const TypingRoom& room, std::string& text) {
  const size_t before = text.size();
  const bool mayBePoint = a.thousands == ',' || a.thousands == '.';
  for (size_t separator;
       !Fits(a, room, text, Typing::kDone) && (separator = text.rfind(a.thousands)) != text.npos;)
    text.erase(separator, mayBePoint ? text.npos : 1);
  return text.size() != before;
}

bool PartsDigits(const Arithmetic& a, std::string_view mask, char c) {
  const std::string_view places = mask.substr(0, std::min(mask.find_last_of("#0"), mask.size()));
  return c != '.' && c != ',' && c != a.point &&
         places.find(c, places.find_first_of("#0")) != places.npos;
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

namespace {

// Returns true if the character at this place is a decimal point between two digits.
bool HoldsPoint(const Arithmetic& a, std::string_view text, size_t at) {
  const bool isWithin = at > 0 && at + 1 < text.size() && IsDigit(text[at - 1]) &&
                        !IsDigit(text[at]) && IsDigit(text[at + 1]);
  if (!isWithin || text[at] == a.point) return isWithin;
  // Users may write the decimal point in another way. It is one if the number changes without it,
  // which is never the case for thousands separators.
  std::string with(text);
  with[at + 1] = '1';
  std::string without = with;
  std::erase(without, text[at]);
  Number x, y;
  return ReadNumberField(a, with, x) && ReadNumberField(a, without, y) && Compare(a, x, y) != 0;
}

// Removes the thousands separators and returns the new position of the cursor.
size_t JoinThousands(const Arithmetic& a, std::string& text, size_t cursor) {
  const size_t first = text.find(a.thousands);
  if (first == text.npos || HoldsPoint(a, text, first)) return cursor;
  const auto before =
      std::count(text.begin(), text.begin() + static_cast<ptrdiff_t>(cursor), a.thousands);
  std::erase(text, a.thousands);
  return cursor - static_cast<size_t>(before);
}

}  // namespace

void MakePlace(const Arithmetic& a, EditedText& number, std::string_view typed) {
  if (std::min(number.from, number.to) == static_cast<int>(number.text.size())) return;
  std::string text = number.text;
  number.to = static_cast<int>(JoinThousands(a, text, static_cast<size_t>(number.to)));
  number.from = static_cast<int>(JoinThousands(a, number.text, static_cast<size_t>(number.from)));
  const size_t at = static_cast<size_t>(number.to);
  if (!number.isOver || at == number.text.size() || typed.empty()) return;
  const char next = number.text[at];
  number.isOver = IsDigit(typed[0]) ? IsDigit(next) : next == typed[0];
}

bool EraseSign(const Arithmetic& a, EditedText& number, bool back) {
  if (number.to == (back ? 0 : static_cast<int>(number.text.size()))) return false;
  const size_t at = static_cast<size_t>(number.to) - back;
  const bool isPoint = HoldsPoint(a, number.text, at);
  if (isPoint && !back) return false;
  const bool isSeparator = !isPoint && number.text[at] == a.thousands;
  // Backspace after the decimal point deletes the digit before it.
  const size_t size = number.text.size();
  const size_t digit = JoinThousands(a, number.text, at - isPoint);
  const bool isGone = isSeparator && number.text.size() < size;
  if (!isGone) number.text.erase(digit, 1);
  number.from = number.to = static_cast<int>(digit);
  return true;
}

std::vector<int> PlacesToEdit(const Arithmetic& a, std::string_view shown,
                              std::string_view edited) {
  const int size = static_cast<int>(edited.size());
  const size_t first = std::min(edited.find_first_of("0123456789"), edited.size());
  const int point =
      static_cast<int>(std::min(edited.find_first_not_of("0123456789", first), edited.size()));
  int decimals = 0;
  if (point < size && shown.find(a.point) != shown.npos)
    for (char c : shown.substr(shown.rfind(a.point))) decimals += IsDigit(c);
  std::vector<int> places(shown.size() + 1, size);
  int behind = 0;  // number of digits from `at` on
  for (size_t at = shown.size(); at-- > 0;) {
    behind += IsDigit(shown[at]);
    const bool isWhole = behind > decimals || (behind == decimals && !IsDigit(shown[at]));
    places[at] = isWhole ? std::max(static_cast<int>(first), point - (behind - decimals))
                         : std::min(size, point + 1 + decimals - behind);
  }
  places[0] = 0;
  return places;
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
  if (text.empty() || !Fits(a, TypingRoom(a, mask, "", true), text, Typing::kDone) ||
      !ReadNumberField(a, text, x))
    return std::string(text);
  size_t digits = CountDigits(text.substr(0, text.find(a.point)));
  std::string always(mask);  // shows zeros at the places of typed digits, too
  for (size_t i = std::min(mask.find_first_of(".!"), mask.size()); i-- > 0 && digits > 0;) {
    if (always[i] != '#' && always[i] != '0') continue;
    always[i] = '0';
    --digits;
  }
  std::string shown;
  return FormatNumberMask(a, x, always, shown) ? shown : std::string(text);
}

}  // namespace vlt
