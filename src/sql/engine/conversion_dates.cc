// Dates and times, as records have them and as databases do.
#include <algorithm>
#include <cstdio>

#include "base/calendar.h"
#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/engine/conversion.h"
#include "sql/engine/packed.h"

namespace vlt::sql {
namespace {

using Type = ColumnFacts::Type;
using Bound = Conversion::Bound;

// Three integers of any size fit: at most 11 characters each, two hyphens and the end make 36. The
// day isn't checked, so "2024-02-31" can come out, and callers have to deal with it.
std::string DayText(int year, int month, int day) {
  char text[40];
  std::snprintf(text, sizeof text, "%04d-%02d-%02d", year, month, day);
  return text;
}

constexpr std::string_view kNoDay = "0000-00-00";  // some servers store it

bool FitsDigits(std::string_view text, std::string_view form) {  // 0 is any digit
  return text.size() == form.size() && std::ranges::equal(text, form, [](char c, char f) {
           return f == '0' ? IsDigit(c) : c == f;
         });
}

bool IsDay(std::string_view text) {
  // Text of another shape gets month 0, which fails below before DaysInMonth is asked.
  const int month = FitsDigits(text, kNoDay) ? ToInt(text.substr(5, 2)) : 0;
  // The minimum keeps substr from throwing on text with fewer than 8 characters.
  const int day = ToInt(text.substr(std::min<size_t>(text.size(), 8)));
  return month > 0 && month <= 12 && day > 0 && day <= DaysInMonth(ToInt(text.substr(0, 4)), month);
}

// 2024-01-15T10:11:12Z or 2024-01-15 10:11:12+01:00
std::string_view WithoutZone(std::string_view text) {
  constexpr std::string_view kZone = "00:00";
  if (text.ends_with('Z')) return text.substr(0, text.size() - 1);
  const size_t at = text.find_last_of("+-");
  // The sign must come after the date, or the hyphens of "2024-01-15" would count. Only offsets
  // such as +01:00 are taken off.
  const bool hasZone =
      at != text.npos && at > kDateLength && FitsDigits(text.substr(at + 1), kZone);
  return hasZone ? text.substr(0, at) : text;
}

// A day, a time or both: 2024-01-15 10:11:12.5
bool IsMoment(std::string_view text) {
  text = WithoutZone(text);
  const bool hasDay = text.size() >= kDateLength && IsDay(text.substr(0, kDateLength));
  if (hasDay) text.remove_prefix(kDateLength);
  if (hasDay && text.empty()) return true;
  // Takes off one blank or "T". Any other character stays and makes the test of the time fail.
  if (hasDay) text.remove_prefix(text[0] == ' ' || text[0] == 'T');
  // Splits "10:11:12.5" into the time and ".5". A point without digits after it is refused.
  const std::string_view time = text.substr(0, text.find('.'));
  const std::string_view rest = text.substr(time.size());
  return (FitsDigits(time, "00:00") || FitsDigits(time, "00:00:00")) && ToInt(time) < 24 &&
         ToInt(time.substr(3)) < 60 && rest.size() != 1 &&
         std::ranges::all_of(rest.substr(std::min<size_t>(rest.size(), 1)), IsDigit);
}

// A time may lack its end, too: 08:3. The first one has no seconds, since 08:30 comes before 08:30:00 in a file.
std::string TimeWithin(std::string_view text, bool isLast) {
  constexpr size_t kMinutes = 5, kSeconds = 8;
  // Long enough already: five characters for the first moment, eight for the last.
  if (text.empty() || text.size() >= (isLast ? kSeconds : kMinutes)) return std::string(text);
  const std::string_view edge = isLast ? "23:59:59.999999" : "00:00";
  std::string time(text);
  // One digit is completed to an hour: "1" gives "10" or "19", but "2" gives "20" or "23", since
  // there is no hour 29.
  if (time.size() == 1) time += isLast ? (time == "2" ? '3' : '9') : '0';
  // The rest comes from the same place in `edge`: "08:3" becomes "08:30", or "08:39:59.999999" as
  // the last.
  return time.append(edge.substr(time.size()));
}

// A date that doesn't exist, as programs write "2024-02-31" or "2024-02" for the end of a range, stands for the nearest
// one within the range. `sign`: between a date and its time.
std::string DayWithin(std::string_view text, Bound bound, bool hasTime, char sign) {
  const bool isLast = bound == Bound::kLast;
  std::string day(text.substr(0, kDateLength));
  // In a column with times, text such as "08:3" is the start of a time and has no day to correct.
  if (hasTime && FitsDigits(text, std::string_view("00:00:00").substr(0, text.size())))
    return TimeWithin(text, isLast);
  // Without a year of four digits, as in a word, there is nothing to complete.
  if (day.size() < 4 || !std::ranges::all_of(day.substr(0, 4), IsDigit)) return std::string(text);
  // What is missing is filled with digits beyond the range, which the steps below bring back:
  // "2024-02" becomes "2024-02-99" or "2024-02-00".
  day += std::string_view(isLast ? "9999-99-99" : "0000-00-00").substr(day.size());
  int year = std::max(ToInt(day.substr(0, 4)), 1), month = ToInt(day.substr(5, 2)),
      number = ToInt(day.substr(8, 2));
  if (isLast) {
    // Day 0 lies before the month, so the last day up to it ends the month before: "2024-03-00"
    // gives 2024-02-29. The month has to be settled before the day is cut to its length.
    if (number == 0) --month, number = 31;
    // Going back from January, or a month 0, ends in December of the year before.
    if (month <= 0) --year, month = 12, number = 31;
    if (month > 12) month = 12, number = 31;
    number = std::min(number, DaysInMonth(year, month));
  } else {
    // The first day from "2024-02-31" on is 2024-03-01. After December this makes month 13, which
    // the next line turns into January 1 of the next year.
    if (month > 0 && month <= 12 && number > DaysInMonth(year, month)) ++month, number = 1;
    if (month > 12) ++year, month = number = 1;
    if (month == 0) month = number = 1;
    number = std::max(number, 1);
  }
  day = DayText(year, month, number);
  // A time after the day is kept, with the character between them, and only completed.
  if (text.size() > kDateLength)
    return day + text[kDateLength] + TimeWithin(text.substr(kDateLength + 1), isLast);
  // A day alone reaches to its last moment, "23:59:59.999999". As the first bound it needs no
  // time.
  return hasTime && isLast ? day + sign + TimeWithin("23", true) : day;
}

}  // namespace

std::string_view Conversion::LocalMoment(const Column& column, std::string_view value,
                                         std::string& made) const {
  if (!column.facts.isMoment || database_.wholeMoment.empty()) return value;
  // The search starts at the blank after the date, so its hyphens aren't taken for an offset:
  // "2024-01-15 10:11:12+01" loses only "+01".
  const size_t offset = value.find_first_of("+-", value.find(' '));  // none in "-infinity"
  if (offset == value.npos) return value;
  const size_t era = value.find(' ', offset);  // BC
  if (era == value.npos) return value.substr(0, offset);
  return made = std::string(value.substr(0, offset)) + std::string(value.substr(era));
}

std::string Conversion::DateText(std::string_view date) const {
  constexpr int kFirstYear = 1801, kLastYear = 2299;
  constexpr std::string_view kNoDays = "      ";
  const bool hasDay = date.size() >= kDateLength && date[4] == '-';  // not a time alone
  if (options_.dates == DateForm::kText) {
    // Times alone and words such as "infinity" stay as they are.
    if (!hasDay) return std::string(date);
    if (!options_.dateMask.empty())
      return FormatFieldDate(date, options_.dateMask).value_or(std::string(date));
    if (!prefix_.hasSlashes) return std::string(date);
    std::string text(date.substr(0, kDateLength));
    std::ranges::replace(text, '-', '/');
    return text;
  }
  const int year = hasDay ? ToInt(date.substr(0, 4)) : 0;
  const int month = hasDay ? ToInt(date.substr(5, 2)) : 0;
  const int day = hasDay ? ToInt(date.substr(8, 2)) : 0;
  const bool isDay =
      year > 0 && month > 0 && month <= 12 && day > 0 && day <= DaysInMonth(year, month);
  if (options_.dates == DateForm::kDays) {
    // Six blanks, as wide as the six hex digits of a day, so the field keeps its width without a
    // date.
    if (!isDay) return std::string(kNoDays);
    char text[20];
    std::snprintf(text, sizeof text, "%06X",
                  static_cast<unsigned>(DateToJulianDay(year, month, day)));
    return text;
  }
  // This form can't show earlier years, and they look the same as no date.
  if (!isDay || year < kFirstYear) return "";
  // Later dates, such as 9999-12-31, all become the last day of 2299.
  if (year > kLastYear) return PackYear(kLastYear) + "1231";
  return PackYear(year) + ZeroPadded(month, 2) + ZeroPadded(day, 2);
}

// Returns a date from the record's own form. It may not exist.
std::string Conversion::DayOf(std::string_view text) const {
  if (options_.dates == DateForm::kDays) {
    const std::optional<Date> date = DecodeHexDate(text);
    if (!date) Fail(Error::ValueKind);
    return DayText(date->year, date->month, date->day);
  }
  if (options_.dates == DateForm::kYears) {
    if (text.size() < kYearLength) Fail(Error::ValueKind);
    const int year = UnpackYear(text), given = ToInt(text.substr(2, 2)),
              day = ToInt(text.substr(std::min<size_t>(4, text.size())));
    // A month that is missing or 0 stands for December, and a missing day for the last of its
    // month: 2024 with month 02 gives 2024-02-29. For a month above 12 the day stays as it is,
    // since such a month has no length.
    const int month = given ? given : 12;
    return DayText(year, month, day || month > 12 ? day : DaysInMonth(year, month));
  }
  const int date = ParseFieldDate(text, options_.dateMask);
  if (date == 0) Fail(Error::ValueKind);
  // The date is one number, with the year before the last four digits. Years below 100 belong to
  // this century: 240115 gives 2024-01-15.
  const int year = date / 10000;
  return DayText(year < 100 ? year + 2000 : year, date / 100 % 100, date % 100);
}

bool Conversion::IsPartOfDay(const Column& column, std::string_view text) const {
  constexpr size_t kYear = 4;
  // Only dates in plain text can be incomplete in this way, and they need at least the whole year.
  if (!column.facts.IsDate() || !HasPlainDates(column) || text.size() < kYear) return false;
  std::string day(text);
  std::ranges::replace(day, '/', '-');  // some prefixes show dates like this
  // True for "2024-02" and "2024-02-31", but not for 2024-02-15, for the day of zeros or for text
  // with a time.
  return day != kNoDay && !IsDay(day) && FitsDigits(day, kNoDay.substr(0, day.size()));
}

Value Conversion::DateValue(const Column& column, std::string_view text, Bound bound) const {
  const bool hasOwnForm = !HasPlainDates(column);
  // The record's own form is decoded first, so that bounds and checks see the same shape for all
  // forms.
  std::string day(hasOwnForm ? DayOf(text) : text);
  // Programs have written either character into a file, and "T" comes last.
  const char sign = database_.isFile ? 'T' : ' ';
  if (bound != Bound::kNone) day = DayWithin(day, bound, column.facts.type == Type::kTime, sign);
  // Servers know words for some dates, and say themselves what is none. A file takes any string.
  const bool isTime = day.size() > 2 && day[2] == ':';
  // The length alone doesn't tell a day, since "10:11:12.5" has ten characters, too.
  if (day.size() != kDateLength || !IsDigit(day[0]) || isTime) {
    if (database_.isFile && !IsMoment(day)) Fail(Error::ValueKind);
    return day;
  }
  // Brings "2024/01/15" into the form of the database before it is checked.
  day[4] = day[7] = '-';
  // Servers may get the day of zeros, and a file may not.
  if (!IsDay(day) && (database_.isFile || day != kNoDay)) Fail(Error::ValueKind);
  return day;
}

}  // namespace vlt::sql
