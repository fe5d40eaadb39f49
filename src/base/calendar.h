// The calendar: days counted from 1 January of the year -7999, which is day 0. Gregorian, but years
// that are multiples of 4000 are no leap years, and there is no year 0: the year before 1 is -1.
//
// Also dates as text, by the formats and masks of the language.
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
int DateToDayNumber(int year, int month, int day);  // Error::Date when there is no such day
int DateToJulianDay(int year, int month, int day);

// A moment of a day. 86400 seconds, the end of the day, read as 24 hours.
DateTime MakeDateTime(int dayNumber, int secondOfDay);

// Dates as programs compute with them: days since the base year began, or Julian days when that
// is 0.
int ToDateValue(int dayNumber, int baseYear);
int FromDateValue(int64_t value, int baseYear);  // Error::Range beyond the calendar

// Fills in what was left 0, from today; a year below 100 gets today's century.
int CompleteDate(int year, int month, int day, const Date& today);
int ParseMonthDayYear(std::string_view text);  // 12/31/99, any separators; Error::Date

// The format of a date and time. Names holds 47 items joined by commas: 12 months, 7 weekdays from
// Monday on, 4 half-day words, the short forms of all these, and an empty one.
//
//   YYYY YY MM DD   the date, two digits each but for YYYY
//   AA              decade letter (C in the 2020s) and last digit of the year; in masks only
//   %Y %M %D %J     year, month, day, day of the year
//   %W              weekday, Monday is 1
//   %H %h %m %s     hour to 23, hour to 12, minute, second
//   %S              second of the day
//   %p %P           half-day word, small or capital
//   %A %%           as AA; a percent sign
//
// Behind the others a letter chooses the form: d decimal, z two digits, p one raw byte, l the long
// and s the short name (of the weekday for %D).
std::string FormatDateTime(std::string_view format, bool yearLetters, const DateTime& time,
                           std::string_view names);
// The date in a text of that format: yyyymmdd with the year as it stands there, or 0.
int ParseFormattedDate(std::string_view text, std::string_view format, std::string_view names);

// Through a date mask of YYYY, YY, MM, DD and AA, where the two sides have equal lengths.
std::string FormatDateByMask(const Date& date, std::string_view mask);
// The day number; Error::Length, Error::Range or Error::Date for text that does not fit.
int ParseDateByMask(std::string_view text, std::string_view mask, const Date& today);

// Masks of fixed-width date fields, which also know single letters and K, the decade letter that
// counts from A in 1900.
//
// The text is read as yyyymmdd, whatever stands between its digits. Nothing for an empty mask or
// one above 30 characters.
std::optional<std::string> FormatFieldDate(std::string_view text, std::string_view mask);
int ParseFieldDate(std::string_view text, std::string_view mask);  // yyyymmdd, or 0

// A Julian day in hexadecimal digits, as foreign data files hold it. Nothing for blanks.
std::optional<Date> DecodeHexDate(std::string_view digits);

}  // namespace vlt
