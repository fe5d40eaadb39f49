/*
 * Turns day numbers into years, months and days and back, and reads and writes dates as text.
 * DateToDayNumber and SplitDayNumber are the two directions of the arithmetic, and most readers of
 * text end in the former. The helpers for formats remove what they have handled from the front of
 * the view, so a loop ends when nothing is left. Some readers return a day number and fail with an
 * error, while ParseFormattedDate and ParseFieldDate return yyyymmdd, or 0 for text that doesn't
 * fit. Nothing is kept between calls: today's date and the names come from the caller.
 */
#include "base/calendar.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr int kFirstYear = -7999;
constexpr int kDaysBeforeYear1 = 2921573;
constexpr int kDaysIn4000Years = 1460969;
constexpr int kDaysIn400Years = 146097;
constexpr int kDaysIn100Years = 36524;
constexpr int kDaysIn4Years = 1461;
constexpr int kJulianDayOffset = 1200147;  // day number of Julian day 0

// Rounds down for negative a as well: -1 and 4 give -1, where plain division gives 0. Days before
// day 0 need this. Expects a positive b.
int64_t FloorDivide(int64_t a, int64_t b) {
  return a / b - (a % b < 0 ? 1 : 0);
}

bool IsLeapYear(int year) {
  return year % 4 == 0 && year % 4000 != 0 && (year % 400 == 0 || year % 100 != 0);
}

// Day numbers are calculated in 64 bits and narrowed here, so that one too large for an int
// becomes Error::Range instead of a wrong date.
int CheckedDay(int64_t dayNumber) {
  if (dayNumber != static_cast<int>(dayNumber)) Fail(Error::Range);
  return static_cast<int>(dayNumber);
}

// Returns 0 to 9 for the decades of the twentieth century and before, and A onwards from 2000 on.
char DecadeLetter(int decade) {
  return static_cast<char>(decade < 200 ? '0' + std::abs(decade) % 10 : 'A' + decade - 200);
}

// Letters count the decades from A in 1900. Returns -1 for anything else.
int DecadeFrom1900(char letter) {
  char capital = MapByte(letter, kUpperCase);
  return capital >= 'A' && capital <= 'Z' ? 190 + (capital - 'A') : -1;
}

// Digits stand for the decades from 1900 on, letters for those from 2000 on: 7 gives 197, and C
// gives 192 + 10 = 202. Anything else gives -1.
int DecadeOf(char letter) {
  if (IsDigit(letter)) return 190 + (letter - '0');
  int decade = DecadeFrom1900(letter);
  return decade < 0 ? -1 : decade + 10;
}

void AppendDecimal(std::string& out, int value, size_t width = 1) {
  if (value < 0) out += '-';
  out += ZeroPadded(std::abs(value), width);
}

void AppendYearLetter(std::string& out, int year) {
  out += DecadeLetter(year / 10);
  out += static_cast<char>('0' + std::abs(year) % 10);
}

// If the format continues with YYYY, YY, MM, DD or AA, removes it from the format, appends its
// value and returns true.
bool AppendDoubledLetters(std::string& out, std::string_view& format, bool yearLetters,
                          const Date& date) {
  size_t length = 2;
  // YYYY has to be tried before YY, which would otherwise take it as two years of two digits.
  if (format.starts_with("YYYY")) {
    AppendDecimal(out, date.year);
    length = 4;
  } else if (format.starts_with("YY")) {
    AppendDecimal(out, date.year % 100, 2);
  } else if (format.starts_with("MM")) {
    AppendDecimal(out, date.month, 2);
  } else if (format.starts_with("DD")) {
    AppendDecimal(out, date.day, 2);
  } else if (yearLetters && format.starts_with("AA")) {
    AppendYearLetter(out, date.year);
  } else {
    return false;
  }
  format.remove_prefix(length);
  return true;
}

// Meaning of a directive after a percent sign.
struct Directive {
  int value;
  int firstName;  // index of the name for value 1 in the list of names
  bool alwaysName = false;
};

constexpr int kNoNames = -1, kMonths = 0, kWeekdays = 12, kHalfDays = 42, kHalfDayCapitals = 44;
// The 23 long names (12 months, 7 weekdays, 4 half-day words) come first, and the short ones
// follow in the same order. The half-day words at 42 and 44 are already short ones, so they don't
// get this added.
constexpr int kFromLongToShort = 23;
constexpr std::string_view kForms = "dlpsz";

std::optional<Directive> FindDirective(char letter, const DateTime& time) {
  const Date& date = time.date;
  // Day 0 is a Thursday, which is 4. Adding 7 keeps the remainder from being negative for earlier
  // days. Day 3640735, 1 January 1970, is a multiple of 7 and so a Thursday too.
  int weekday = (time.dayNumber % 7 + 7 + 3) % 7 + 1;
  int half = time.hour < 12 ? 1 : 2;
  switch (letter) {
    case 'Y':
      return Directive{date.year, kNoNames};
    case 'M':
      return Directive{date.month, kMonths};
    case 'D':
      return Directive{date.day, kNoNames};
    case 'W':
      return Directive{weekday, kWeekdays};
    case 'J':
      return Directive{date.dayOfYear, kNoNames};
    case 'H':
      return Directive{time.hour, kNoNames};
    case 'h':
      return Directive{time.hour % 12 == 0 ? 12 : time.hour % 12, kNoNames};
    case 'm':
      return Directive{time.minute, kNoNames};
    case 's':
      return Directive{time.second, kNoNames};
    case 'S':
      return Directive{(60 * time.hour + time.minute) * 60 + time.second, kNoNames};
    case 'p':
      return Directive{half, kHalfDays, true};
    case 'P':
      return Directive{half, kHalfDayCapitals, true};
    default:
      return std::nullopt;
  }
}

// The index counts from 0. A list that is too short gives an empty name.
std::string_view NameAt(std::string_view names, int index) {
  for (; index > 0; --index) {
    size_t comma = names.find(',');
    if (comma == names.npos) return {};
    names.remove_prefix(comma + 1);
  }
  return names.substr(0, names.find(','));
}

// Handles the directive after a percent sign, and removes it from the format.
void AppendDirective(std::string& out, std::string_view& format, const DateTime& time,
                     std::string_view names) {
  char letter = format.empty() ? 0 : format[0];
  std::optional<Directive> directive = FindDirective(letter, time);
  if (!directive) {
    // An unknown letter stays in the format, and the caller then treats it as ordinary text, so %x
    // comes out as %x. A percent sign at the very end is written as it is.
    if (letter != 'A') out += '%';
    if (letter == 'A') AppendYearLetter(out, time.date.year);
    if (letter == 'A' || letter == '%') format.remove_prefix(1);
    return;
  }
  format.remove_prefix(1);

  char form = 'd';
  if (!format.empty() && kForms.find(format[0]) != kForms.npos) {
    form = format[0];
    format.remove_prefix(1);
  }
  bool wantsName = form == 'l' || form == 's';
  // The day of the month has no name, so %Dl and %Ds take that of the weekday.
  if (letter == 'D' && wantsName) directive = FindDirective('W', time);
  if (directive->alwaysName || (wantsName && directive->firstName != kNoNames)) {
    // For %Ms in March, this is 0 + 3 - 1, and 23 more for the short form: item 25.
    int index = directive->firstName + directive->value - 1;
    if (!directive->alwaysName && form == 's') index += kFromLongToShort;
    out += NameAt(names, index);
  } else if (form == 'z') {
    AppendDecimal(out, directive->value % 100, 2);
  } else if (form == 'p') {
    out += static_cast<char>(std::abs(directive->value) % 100);
  } else {
    AppendDecimal(out, directive->value);
  }
}

// If the text continues with one of the names, removes it and returns its number, from 1. Otherwise returns 0.
int TakeName(std::string_view& text, std::string_view names, int first, int count) {
  for (int form : {0, kFromLongToShort})  // long names first: a short name may begin a long one
    for (int i = 0; i < count; ++i) {
      const std::string_view name = NameAt(names, first + i + form);
      // An empty name would fit any text and count as found.
      if (name.empty() || !BeginsIgnoringCase(text, name)) continue;
      text.remove_prefix(name.size());
      return i + 1;
    }
  return 0;
}

// Removes the next part of a format: a directive such as "%Dz" (the meaning of DD), or one
// character that stands for itself.
std::string_view TakeFormatPart(std::string_view& format) {
  // Doubled letters become directives, so that the caller has a single notation to interpret. YYYY
  // stands before YY in order to be found first.
  constexpr std::pair<std::string_view, std::string_view> kDoubled[] = {
      {"YYYY", "%Yd"}, {"YY", "%Yz"}, {"MM", "%Mz"}, {"DD", "%Dz"}};
  for (const auto& [letters, part] : kDoubled) {
    if (!format.starts_with(letters)) continue;
    format.remove_prefix(letters.size());
    return part;
  }
  // A percent sign takes no form: in %%d, the d is text.
  const bool hasForm =
      format.size() > 2 && format[1] != '%' && kForms.find(format[2]) != kForms.npos;
  const std::string_view part = format.substr(0, format[0] == '%' ? 2 + hasForm : 1);
  format.remove_prefix(part.size());
  return part;
}

// Stops early at anything but a digit, and returns 0 if there is none. The limits that the callers
// pass, 2 and 4, keep the number far from overflowing.
int TakeNumber(std::string_view& text, size_t mostDigits) {
  int number = 0;
  for (; mostDigits > 0 && !text.empty() && IsDigit(text[0]); --mostDigits, text.remove_prefix(1))
    number = number * 10 + (text[0] - '0');
  return number;
}

int LastDigit(int& number) {
  int digit = number % 10;
  number /= 10;
  return digit;
}

}  // namespace

// Expects a month from 1 to 12. For others, at() throws std::out_of_range, not Error::Date.
int DaysInMonth(int year, int month) {
  constexpr std::array<int, 12> kDays = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  return month == 2 && IsLeapYear(year) ? 29 : kDays.at(static_cast<size_t>(month - 1));
}

int DateToDays(int year) {
  int64_t years = int64_t{year} - kFirstYear;
  // Adds the leap days of the years gone by. The division works on years since -7999 because -8000
  // is a multiple of 4000. For 1970, 9969 years give 3638685 + 2492 - 99 + 24 - 2 = 3641100.
  int64_t days = 365 * years + FloorDivide(years, 4) - FloorDivide(years, 100) +
                 FloorDivide(years, 400) - FloorDivide(years, 4000);
  // Takes out the year 0, which the count includes but the calendar doesn't have: for 1970,
  // 3641100 becomes 3640735.
  return CheckedDay(year > 0 ? days - 365 : days);
}

Date SplitDayNumber(int dayNumber) {
  int64_t days = dayNumber;
  if (days >= kDaysBeforeYear1) days += 365;  // as if there were a year 0
  // Rounding down gives days before day 0 a negative cycle, while the rest stays at 0 or above.
  int cycle = static_cast<int>(FloorDivide(days, kDaysIn4000Years));
  int rest = static_cast<int>(days - int64_t{cycle} * kDaysIn4000Years);
  Date date;
  date.year = kFirstYear + 4000 * cycle + 400 * (rest / kDaysIn400Years);
  rest %= kDaysIn400Years;
  // The last unit of each kind may be a day longer than the others.
  auto take = [&](int length, int years, int most) {
    // On the last day of a leap year, the rest can be 1460, and 1460 / 365 = 4 would lead into the
    // next year. The limit of 3 keeps the day in its own.
    int units = std::min(rest / length, most);
    rest -= units * length;
    date.year += units * years;
  };
  take(kDaysIn100Years, 100, 3);
  take(kDaysIn4Years, 4, 24);
  take(365, 1, 3);

  date.dayOfYear = rest + 1;
  for (date.month = 1; rest >= DaysInMonth(date.year, date.month); ++date.month)
    rest -= DaysInMonth(date.year, date.month);
  date.day = rest + 1;
  return date;
}

int DateToDayNumber(int year, int month, int day) {
  if (month < 1 || month > 12 || day < 1 || day > DaysInMonth(year, month)) Fail(Error::Date);
  int64_t days = DateToDays(year);
  for (int m = 1; m < month; ++m) days += DaysInMonth(year, m);
  return CheckedDay(days + day - 1);
}

int DateToJulianDay(int year, int month, int day) {
  return DateToDayNumber(year, month, day) - kJulianDayOffset;
}

DateTime MakeDateTime(int dayNumber, int secondOfDay) {
  return {SplitDayNumber(dayNumber), dayNumber, secondOfDay / 3600, secondOfDay / 60 % 60,
          secondOfDay % 60};
}

int ToDateValue(int dayNumber, int baseYear) {
  // Value 0 is 1 January of the base year. With base year 0, day 3640735 becomes the Julian day
  // 2440588.
  int64_t first = baseYear != 0 ? DateToDays(baseYear) : kJulianDayOffset;
  return CheckedDay(dayNumber - first);
}

int FromDateValue(int64_t value, int baseYear) {
  int64_t first = baseYear != 0 ? DateToDays(baseYear) : kJulianDayOffset;
  if (value != static_cast<int>(value)) Fail(Error::Range);
  return CheckedDay(value + first);
}

int CompleteDate(int year, int month, int day, const Date& today) {
  if (year == 0 && month == 0 && day == 0)
    return DateToDayNumber(today.year, today.month, today.day);
  // If today is in 2024, 15 becomes 2015. A year of 0 beside a month or day becomes 2000, not the
  // current year.
  if (year >= 0 && year < 100) year += today.year / 100 * 100;
  // Today's day may not exist in the given month: February with day 0 throws Error::Date on the
  // 31st.
  return DateToDayNumber(year, month != 0 ? month : today.month, day != 0 ? day : today.day);
}

int ParseMonthDayYear(std::string_view text) {
  std::array<int, 3> numbers{};
  for (size_t i = 0; i < numbers.size(); ++i) {
    if (i > 0) {
      if (text.empty() || IsDigit(text[0])) Fail(Error::Date);
      text.remove_prefix(1);
    }
    if (text.empty() || !IsDigit(text[0])) Fail(Error::Date);
    for (; !text.empty() && IsDigit(text[0]); text.remove_prefix(1)) {
      numbers[i] = numbers[i] * 10 + (text[0] - '0');
      if (numbers[i] > 99999) Fail(Error::Date);
    }
  }
  if (!text.empty()) Fail(Error::Date);
  auto [month, day, year] = numbers;
  // 69 means 2069, and 70 means 1970.
  if (year < 100) year += year < 70 ? 2000 : 1900;
  return DateToDayNumber(year, month, day);
}

std::string FormatDateTime(std::string_view format, bool yearLetters, const DateTime& time,
                           std::string_view names) {
  std::string out;
  while (!format.empty()) {
    if (AppendDoubledLetters(out, format, yearLetters, time.date)) continue;
    char c = format[0];
    format.remove_prefix(1);
    if (c == '%') {
      AppendDirective(out, format, time, names);
    } else {
      out += c;
    }
  }
  return out;
}

int ParseFormattedDate(std::string_view text, std::string_view format, std::string_view names) {
  int year = 0, month = 0, day = 0;
  while (!format.empty()) {
    const std::string_view part = TakeFormatPart(format);
    // For a single character and for %%, the letter is a percent sign, and the form is the
    // character that the text must have at this place.
    const char letter = part.size() > 1 ? part[1] : '%', form = part.back();
    const bool isNamed = part.size() > 2 && (form == 'l' || form == 's');
    if (letter == 'Y') {
      year = TakeNumber(text, form == 'z' ? 2 : 4);
    } else if (letter == 'M') {
      month = isNamed ? TakeName(text, names, kMonths, 12) : TakeNumber(text, 2);
    } else if (isNamed && (letter == 'D' || letter == 'W')) {
      TakeName(text, names, kWeekdays, 7);
    } else if (letter == 'D') {
      day = TakeNumber(text, 2);
    } else if (letter == '%' && text.starts_with(form)) {
      text.remove_prefix(1);
    } else {
      return 0;
    }
  }
  return text.empty() ? year * 10000 + month * 100 + day : 0;
}

std::string FormatDateByMask(const Date& date, std::string_view mask) {
  std::string out;
  while (!mask.empty()) {
    if (AppendDoubledLetters(out, mask, true, date)) continue;
    out += mask[0];
    mask.remove_prefix(1);
  }
  return out;
}

int ParseDateByMask(std::string_view text, std::string_view mask, const Date& today) {
  if (text.size() != mask.size()) Fail(Error::Length);
  int year = 0, month = 0, day = 0;
  bool centuryKnown = false;
  for (size_t i = 0; i < mask.size(); ++i) {
    // The first A is the decade and a later one a digit: with AA, C5 gives 202 and then 202 * 10 +
    // 5 = 2025.
    bool isCentury = mask[i] == 'A' && !centuryKnown;
    if (isCentury) {
      centuryKnown = true;
      year = DecadeOf(text[i]);
      if (year < 0) Fail(Error::Range);
      continue;
    }
    int* part = mask[i] == 'Y' || mask[i] == 'A' ? &year
                : mask[i] == 'M'                 ? &month
                : mask[i] == 'D'                 ? &day
                                                 : nullptr;
    if (part == nullptr) continue;
    if (!IsDigit(text[i]) || *part > 99999) Fail(Error::Range);
    *part = *part * 10 + (text[i] - '0');
  }
  if (year < 100) year += today.year / 100 * 100;
  return DateToDayNumber(year, month, day);
}

std::optional<std::string> FormatFieldDate(std::string_view text, std::string_view mask) {
  if (mask.empty() || mask.size() > 30) return std::nullopt;
  int number = 0, digits = 0;
  for (char c : text) {
    if (!IsDigit(c)) continue;
    number = number * 10 + (c - '0');
    if (++digits == 8) break;
  }
  // Six digits work too: 150303 is split into 15, 3 and 3, and the year becomes 2015.
  int year = number / 10000, month = number / 100 % 100, day = number % 100;
  if (year < 100) year += 2000;

  std::string result(mask);
  int restOfYear = year;
  // Goes from right to left, since each letter takes the last digit that remains: for month 12, MM
  // gets the 2 first and then the 1.
  for (size_t i = mask.size(); i-- > 0;) {
    char& c = result[i];
    switch (MapByte(c, kUpperCase)) {
      case 'D':
        c = static_cast<char>('0' + LastDigit(day));
        break;
      case 'M':
        c = static_cast<char>('0' + LastDigit(month));
        break;
      case 'Y':
        c = static_cast<char>('0' + LastDigit(restOfYear));
        break;
      case 'A':
        // For AA and 2025, the right A takes the 5. The left one finds 202, which is below 1000
        // and so a decade, and becomes C.
        if (restOfYear >= 1000) {
          c = static_cast<char>('0' + LastDigit(restOfYear));
        } else {
          c = DecadeLetter(restOfYear);
          restOfYear = 0;
        }
        break;
      case 'K':
        // At the start of the mask, K is the decade: 2025 gives A + 202 - 190 = M. Elsewhere it is
        // the last digit of the year, so KK gives M5.
        c = static_cast<char>(i == 0 ? 'A' + year / 10 - 190 : '0' + restOfYear % 10);
        break;
      default:
        break;
    }
  }
  return result;
}

int ParseFieldDate(std::string_view text, std::string_view mask) {
  if (text.size() != mask.size()) return 0;
  int year = 0, month = 0, day = 0;
  bool yearBegun = false;
  for (size_t i = 0; i < mask.size(); ++i) {
    char symbol = MapByte(mask[i], kUpperCase);
    bool isLetter = symbol == 'A' || symbol == 'K';
    if (isLetter && !yearBegun) {
      year = symbol == 'A' ? DecadeOf(text[i]) : DecadeFrom1900(text[i]);
      if (year < 0) return 0;
      yearBegun = true;
      continue;
    }
    int* part = isLetter || symbol == 'Y' ? &year
                : symbol == 'M'           ? &month
                : symbol == 'D'           ? &day
                                          : nullptr;
    yearBegun |= part == &year;
    // The text must have digits exactly where the mask has a letter of the date. Which other
    // characters separate them doesn't matter.
    if (IsDigit(text[i]) != (part != nullptr)) return 0;
    if (part != nullptr) *part = *part * 10 + (text[i] - '0');
    // These limits keep the result within an int: it is at most 999999999.
    if (year > 99999 || month > 99 || day > 99) return 0;
  }
  return year * 10000 + month * 100 + day;
}

std::optional<Date> DecodeHexDate(std::string_view digits) {
  // Seven digits make at most 268435455, so the sum with the offset fits an int.
  if (digits.empty() || digits.size() > 7) return std::nullopt;
  int julianDay = 0;
  for (char c : digits) {
    int digit = HexDigit(c);
    if (digit < 0) return std::nullopt;
    julianDay = julianDay * 16 + digit;
  }
  // 253D8C is Julian day 2440588, which becomes day 3640735, 1 January 1970.
  return SplitDayNumber(julianDay + kJulianDayOffset);
}

}  // namespace vlt
