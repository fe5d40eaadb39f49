/*
 * Converts variants between their types and to and from text. Strings are held as UTF-16 code
 * units, two bytes each with the low one first, and ForEachCharacter joins these to characters
 * again. ChangeType tries the forms of text and date first; other conversions go through ToReal,
 * whose double decides whether the value fits. Arrays and records hang on shared pointers, so a
 * plain copy of a variant shares them, and CopyOf separates them. A table at the end links types
 * to letters.
 */
#include "base/variant.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "base/calendar.h"
#include "base/encoding.h"
#include "base/foreign_number.h"
#include "base/number_text.h"
#include "base/text.h"

namespace vlt {
namespace {

using Type = VariantType;

void AppendUnit(std::string& text, uint32_t unit) {
  text += static_cast<char>(unit);
  text += static_cast<char>(unit >> 8);
}

void AppendCharacter(std::string& text, char32_t character) {
  if (character < 0x10000) return AppendUnit(text, character);
  // Above U+FFFF, the offset from 0x10000 is split into two halves of 10 bits: U+1F600 has the
  // offset 0xF600 and becomes 0xD83D 0xDE00.
  AppendUnit(text, 0xD800 + ((character - 0x10000) >> 10));
  AppendUnit(text, 0xDC00 + ((character - 0x10000) & 0x3FF));
}

// Ignores half a code unit at the end. Half a surrogate pair becomes U+FFFD.
template <typename Take>
void ForEachCharacter(const std::string& text, Take take) {
  const auto unit = [&](size_t at) -> char32_t {
    return static_cast<uint8_t>(text[at]) | static_cast<uint8_t>(text[at + 1]) << 8;
  };
  for (size_t at = 0; at + 1 < text.size(); at += 2) {
    char32_t character = unit(at);
    if (character >= 0xD800 && character < 0xE000) {
      const char32_t low = at + 3 < text.size() ? unit(at + 2) : 0;
      if (character < 0xDC00 && low >= 0xDC00 && low < 0xE000) {
        character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
        // Skips the second half; the loop itself skips the first.
        at += 2;
      } else {
        character = 0xFFFD;
      }
    }
    take(character);
  }
}

bool FitsWhole(Type type, double value) {
  switch (type) {
    case Type::kByte:
      return value >= 0 && value <= 255;
    case Type::kShort:
      // The 0.5 centres the range, which has one more negative number: 32767 and -32768 both give
      // 32767.5, while 32768 and -32769 give 32768.5 and are refused. NaN fails the comparisons,
      // too.
      return std::abs(value + 0.5) <= 32768;
    case Type::kInteger:
      return std::abs(value + 0.5) <= 2147483648.0;
    default:
      // This is just below 2^63, so a later cast to int64_t can't overflow.
      return std::abs(value) < 9e18;
  }
}

// Keeps all digits of the value.
Number ExactNumber(const Variant& value) {
  if (!value.HasReal()) return value.number;
  Arithmetic all;
  all.floating = true;
  return FromForeign(all, value.real);
}

}  // namespace

// Construction
// ------------------------------------------------------------------------------------------------

Variant Variant::Text(std::string_view bytes) {
  Variant value(Type::kText);
  value.text.reserve(bytes.size() * 2);
  for (char byte : bytes) AppendUnit(value.text, ToUnicode(byte));
  return value;
}

Variant Variant::TextFromUtf8(std::string_view utf8) {
  Variant value(Type::kText);
  value.text.reserve(utf8.size() * 2);
  while (!utf8.empty()) {
    const int32_t character = NextUtf8(utf8);
    AppendCharacter(value.text, character < 0 ? 0xFFFD : static_cast<char32_t>(character));
  }
  return value;
}

Variant Variant::Object(std::shared_ptr<Component> object) {
  Variant value(Type::kObject);
  value.object = std::move(object);
  return value;
}

// Returns a pointer into the record, so writing through it changes the record. The first field
// with that name wins.
Variant* VariantRecord::Find(std::string_view name) {
  for (auto& [field, value] : fields)
    if (EqualIgnoringCase(field, name)) return &value;
  return nullptr;
}

Variant CopyOf(const Variant& value) {
  // This copy still shares the array and the record. Both are copied below, and so are those
  // nested in them. Objects stay shared.
  Variant copy = value;
  if (value.array) {
    copy.array = std::make_shared<VariantArray>(*value.array);
    for (Variant& item : copy.array->items)
      if (item.array || item.record) item = CopyOf(item);
  }
  if (value.record) {
    copy.record = std::make_shared<VariantRecord>(*value.record);
    for (auto& [name, field] : copy.record->fields)
      if (field.array || field.record) field = CopyOf(field);
  }
  return copy;
}

Variant ListOf(std::vector<Variant> items) {
  Variant list(Type::kArray);
  list.array = std::make_shared<VariantArray>();
  // The size must be read before the items are moved away.
  list.array->sizes.assign(1, static_cast<int32_t>(items.size()));
  list.array->items = std::move(items);
  return list;
}

Variant ListOfBytes(std::string bytes) {
  Variant list(Type::kArray);
  list.array = std::make_shared<VariantArray>();
  list.array->element = Type::kByte;
  list.array->sizes.assign(1, static_cast<int32_t>(bytes.size()));
  list.array->bytes = std::move(bytes);
  return list;
}

// Arrays
// ------------------------------------------------------------------------------------------------

Variant VariantArray::At(size_t i) const {
  if (!IsBytes()) return items[i];
  return {Type::kByte, Number(static_cast<uint8_t>(bytes[i]))};
}

// If the conversion fails, the item stays as it was. The index isn't checked, so the caller must
// keep it within the array.
bool VariantArray::Set(size_t i, Variant value) {
  if (element != Type::kAny && !ChangeType(value, element)) return false;
  if (IsBytes())
    bytes[i] = static_cast<char>(value.number.mantissa);
  else
    items[i] = std::move(value);
  return true;
}

// Replaces the contents by fresh items, as many as the product of the sizes: 3 and 4 give 12, and
// no sizes at all give one. If a size is negative or the product exceeds the limit, the old
// contents stay.
bool VariantArray::Resize() {
  int64_t count = 1;
  for (int32_t size : sizes)
    if (size < 0 || (count *= size) > (IsBytes() ? kMostBytes : kMost)) return false;
  if (IsBytes())
    bytes.assign(static_cast<size_t>(count), '\0');
  else
    items.assign(static_cast<size_t>(count),
                 Variant(element == Type::kAny ? Type::kEmpty : element));
  return true;
}

// Strings
// ------------------------------------------------------------------------------------------------

std::string BytesOf(const Variant& text) {
  std::string bytes;
  bytes.reserve(text.text.size() / 2);
  ForEachCharacter(text.text, [&](char32_t character) {
    if (!AppendByte(bytes, character)) bytes += '?';
  });
  return bytes;
}

std::string Utf8Of(const Variant& text) {
  std::string utf8;
  utf8.reserve(text.text.size() / 2);
  ForEachCharacter(text.text, [&](char32_t character) { AppendUtf8(utf8, character); });
  return utf8;
}

// printf and strtod would use the decimal point of the desktop's language.
std::string RealText(double number) {
  constexpr double kMostExact = 9007199254740992;  // 2^53
  // Whole numbers up to 2^53 are exact in a double and written in full, 1000000000000000 instead
  // of 1e+15. For others, 15 digits hide the rounding of binary fractions: 0.1 + 0.2 gives 0.3.
  if (number == std::trunc(number) && std::abs(number) <= kMostExact)
    return std::to_string(static_cast<int64_t>(number));
  char text[40];
  constexpr int kDigits = 15;
  return {text,
          std::to_chars(text, text + sizeof text, number, std::chars_format::general, kDigits).ptr};
}

std::optional<Variant> ToText(const Variant& value) {
  switch (value.type) {
    case Type::kText:
      return value;
    case Type::kEmpty:
    case Type::kNull:
      return Variant(Type::kText);
    case Type::kObject:
    case Type::kArray:
    case Type::kRecord:
    case Type::kAny:
      return std::nullopt;
    case Type::kDate:
      return Variant::Text(DateText(value.real));
    case Type::kSingle:
    case Type::kDouble:
      return Variant::Text(RealText(value.real));
    default: {
      const Number& number = value.number;  // a whole one has up to 19 digits
      return Variant::Text(number.scale ? NumberToText({}, {}, number)
                                        : std::to_string(number.mantissa));
    }
  }
}

namespace {

constexpr int kFirstYear = 100, kLastYear = 9999;

// This is the day that the date 0 stands for, so 1.5 is noon of 1899-12-31.
int FirstDay() {
  static const int day = DateToDayNumber(1899, 12, 30);
  return day;
}

}  // namespace

std::string DateText(double date) {
  constexpr double kSecondsOfDay = 86400;
  // The negated test also catches NaN, and the bound keeps the casts to int in range.
  if (!(std::abs(date) < 3e6)) return RealText(date);
  // Unlike a cast, floor keeps the seconds from being negative for dates before the first day.
  double day = std::floor(date);
  int second = static_cast<int>(std::lround((date - day) * kSecondsOfDay));
  // Rounding can reach midnight: 0.999999 gives 86400 seconds, which must count as second 0 of the
  // next day.
  if (second == kSecondsOfDay) ++day, second = 0;
  const DateTime time = MakeDateTime(FirstDay() + static_cast<int>(day), second);
  char text[64];
  int length = std::snprintf(text, sizeof text, "%04d-%02d-%02d", time.date.year, time.date.month,
                             time.date.day);
  if (second)
    std::snprintf(text + length, sizeof text - static_cast<size_t>(length), " %02d:%02d:%02d",
                  time.hour, time.minute, time.second);
  return text;
}

std::optional<double> ParseDate(std::string_view text) {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0, end = 0;
  const std::string line(text);
  // Neither %n nor the skipped blank or T is counted, so found is 3 for a date and 6 with a time;
  // 5 means that the seconds are missing. The second %n overwrites the end that the first has set
  // after the day. Comparing it with the length refuses anything left over, as in 2024-01-05x.
  const int found = std::sscanf(line.c_str(), "%4d-%2d-%2d%n%*1[ T]%2d:%2d:%2d%n", &year, &month,
                                &day, &end, &hour, &minute, &second, &end);
  if ((found != 3 && found != 6) || end != static_cast<int>(line.size())) return std::nullopt;
  const bool isDay = year >= kFirstYear && year <= kLastYear && month >= 1 && month <= 12 &&
                     day >= 1 && day <= DaysInMonth(year, month);
  const bool isTime =
      hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60;
  if (!isDay || !isTime) return std::nullopt;
  return DateToDayNumber(year, month, day) - FirstDay() +
         (hour * 3600 + minute * 60 + second) / 86400.0;
}

// Numbers and other types
// ------------------------------------------------------------------------------------------------

std::optional<double> ToReal(const Variant& value) {
  switch (value.type) {
    case Type::kText: {
      const std::string text = BytesOf(value);
      const char *const end = text.data() + text.size(), *begin = text.data();
      // from_chars refuses a plus, so it is skipped. In +-5 it stays and makes the text fail.
      if (text.size() > 1 && text[0] == '+' && text[1] != '-') ++begin;
      double number = 0;
      const auto [last, failed] = std::from_chars(begin, end, number);
      // The whole text must be a number, without blanks around it. from_chars also reads inf and
      // nan, which are refused here.
      if (failed != std::errc() || last != end || !std::isfinite(number)) return std::nullopt;
      return number;
    }
    case Type::kObject:
    case Type::kArray:
    case Type::kRecord:
    case Type::kAny:
      return std::nullopt;
    default:
      return value.HasReal() ? value.real : ToForeign(value.number);
  }
}

// The value is assigned only where the conversion succeeds, so after false it is unchanged.
bool ChangeType(Variant& value, VariantType type) {
  if (value.type == type) return true;
  // An empty value becomes the initial value of any type, even of an array or object, which the
  // steps below can't produce.
  if (type == Type::kEmpty || type == Type::kNull || value.IsEmpty()) {
    value = Variant(type);
    return true;
  }
  if (type == Type::kText) {
    std::optional<Variant> text = ToText(value);
    if (text) value = std::move(*text);
    return text.has_value();
  }
  if (type == Type::kDate && value.type == Type::kText) {
    // Text that isn't a date goes on to ToReal, so 1.5 becomes the date with that number.
    if (const std::optional<double> date = ParseDate(BytesOf(value))) {
      value = {type, *date};
      return true;
    }
  }
  const std::optional<double> real = ToReal(value);
  if (!real) return false;
  switch (type) {
    case Type::kSingle:
      value = {type, static_cast<double>(static_cast<float>(*real))};
      return true;
    case Type::kDouble:
    case Type::kDate:
      value = {type, *real};
      return true;
    case Type::kBoolean:
      value = Variant::Boolean(*real != 0);
      return true;
    case Type::kCurrency:
    case Type::kDecimal: {
      // With the four places of a currency, 9e14 needs a mantissa of 9e18, which still fits in 64
      // bits.
      if (std::abs(*real) > 9e14) return false;
      const int places = type == Type::kCurrency ? 4 : kMostPlaces;
      // A text has been parsed to a double above. Other types start from the value itself, whose
      // digits the double may have rounded.
      const Number exact =
          value.type == Type::kText ? ExactNumber({Type::kDouble, *real}) : ExactNumber(value);
      value = {type, exact.scale > places ? ScaleNumber(exact, places, ScaleMode::kRound) : exact};
      return true;
    }
    case Type::kByte:
    case Type::kShort:
    case Type::kInteger:
    case Type::kLong: {
      const double whole = std::nearbyint(*real);  // halves go to the even neighbour
      if (!FitsWhole(type, whole)) return false;
      // A whole number is kept as it is, since the detour through a double would turn
      // 9007199254740993 into 9007199254740992.
      value = {type, value.HasReal() || value.type == Type::kText || value.number.scale
                         ? Number(static_cast<int64_t>(whole))
                         : value.number};
      return true;
    }
    default:
      return false;
  }
}

// Letters
// ------------------------------------------------------------------------------------------------

namespace {

// A letter may name a type for single values, for elements of arrays, for both or for neither.
// With neither, as for A, only LetterOf uses the row.
struct Letter {
  char letter;
  Type type;
  bool isForValues, isForArrays;
};
constexpr Letter kLetters[] = {
    {'E', Type::kEmpty, true, false},   {'Z', Type::kNull, true, false},
    {'N', Type::kShort, true, true},    {'I', Type::kInteger, true, true},
    {'F', Type::kSingle, true, true},   {'R', Type::kDouble, true, true},
    {'M', Type::kCurrency, true, true}, {'D', Type::kDate, true, true},
    {'S', Type::kText, true, true},     {'O', Type::kObject, true, true},
    {'B', Type::kBoolean, true, true},  {'L', Type::kDecimal, true, true},
    {'C', Type::kByte, true, true},     {'X', Type::kRecord, true, false},
    {'V', Type::kAny, false, true},     {'A', Type::kArray, false, false},
};

// The member pointer selects the column to test. Lower case letters work as well, since the table
// has capitals only.
std::optional<Type> FindType(char letter, bool Letter::*use) {
  for (const Letter& row : kLetters)
    if (row.letter == MapByte(letter, kUpperCase) && row.*use) return row.type;
  return std::nullopt;
}

}  // namespace

std::optional<VariantType> TypeOfLetter(char letter) {
  return FindType(letter, &Letter::isForValues);
}

std::optional<VariantType> ElementTypeOfLetter(char letter) {
  return FindType(letter, &Letter::isForArrays);
}

char LetterOf(VariantType type) {
  for (const Letter& row : kLetters)
    if (row.type == type) return row.letter;
  // A type without a row, such as kLong, gets the letter of kInteger, so TypeOfLetter doesn't lead
  // back to it.
  return 'I';
}

}  // namespace vlt
