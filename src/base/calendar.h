// The calendar. Days are counted from 1 January of the year -7999, which is day 0. It is Gregorian,
// except that multiples of 4000 aren't leap years. There is no year 0: the year before 1 is -1.
//
// Also converts dates to and from strings, by the formats and masks of the language.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vlt {

struct Date {
  int year = 0;
  int month = 0;      // 1 to 12
  int day = 0;        // 1 to 31
  int dayOfYear = 0;  // 1 to 366
};

struct DateTime {
  Date date;
  int dayNumber = 0;
  int hour = 0, minute = 0, second = 0;
};

int DaysInMonth(int year, int month);
int DateToDays(int year);  // the day number of 1 January
Date SplitDayNumber(int dayNumber);
int DateToDayNumber(int year, int month, int day);  // throws Error::Date if there is no such day
int DateToJulianDay(int year, int month, int day);

// Second 86400, the end of the day, becomes hour 24.
DateTime MakeDateTime(int dayNumber, int secondOfDay);

// Dates as programs calculate with them: days since the start of the base year, or Julian days if
// the base year is 0.
int ToDateValue(int dayNumber, int baseYear);
int FromDateValue(int64_t value, int baseYear);  // throws Error::Range beyond the calendar

// Returns the day number of a date whose month or day may be 0, which means today's. A year from 0
// to 99 gets today's century. If all three are 0, the date is today.
int CompleteDate(int year, int month, int day, const Date& today);
int ParseMonthDayYear(std::string_view text);  // 12/31/99, any separators; throws Error::Date

// Formats a date and time. `names` is a list of 47 items, separated by commas: 12 months, 7 weekdays
// from Monday on, 4 half-day words, the short forms of all these, and an empty one.
//
//   YYYY YY MM DD   the date, two digits each except for YYYY
//   AA              decade letter (C in the 2020s) and last digit of the year; in masks only
//   %Y %M %D %J     year, month, day, day of the year
//   %W              weekday, Monday is 1
//   %H %h %m %s     hour to 23, hour to 12, minute, second
//   %S              second of the day
//   %p %P           half-day word, in lower or upper case
//   %A %%           as AA; a percent sign
//
// After any of the others, a letter chooses the form: d decimal, z two digits, p one raw byte, l the
// long and s the short name (with %D, that of the weekday).
std::string FormatDateTime(std::string_view format, bool yearLetters, const DateTime& time,
                           std::string_view names);
// Reads a date in such a format. Returns it as yyyymmdd, with the year as it is written, or 0 if
// the text doesn't fit the format.
int ParseFormattedDate(std::string_view text, std::string_view format, std::string_view names);

// Formats a date by a mask of YYYY, YY, MM, DD and AA.
std::string FormatDateByMask(const Date& date, std::string_view mask);
// Returns the day number of a date that is written by such a mask. Throws Error::Length unless text
// and mask are equally long, and Error::Range or Error::Date if the text isn't a date.
int ParseDateByMask(std::string_view text, std::string_view mask, const Date& today);

// Masks of date fields of fixed width. They also allow single letters, and K: a decade letter that
// counts from A in 1900.
//
// Reads the digits in `text` as yyyymmdd and ignores everything between them. Returns nothing if
// the mask is empty or longer than 30 characters.
std::optional<std::string> FormatFieldDate(std::string_view text, std::string_view mask);
int ParseFieldDate(std::string_view text, std::string_view mask);  // returns yyyymmdd, or 0

// Reads a Julian day in hexadecimal digits, as data files of other systems contain it. Returns
// nothing unless the text consists of 1 to 7 such digits.
std::optional<Date> DecodeHexDate(std::string_view digits);

}  // namespace vlt
