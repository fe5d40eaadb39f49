/*
 * Checks conversions between dates, day numbers and text, and a clock that programs can set. Most
 * tests pass a date through a day number and compare the result as text made by Iso, while ErrorOf
 * turns a thrown ValueError into a value that can be compared. Formats are written and read with
 * the same list of names, kNames, so both directions must agree on its order. One long walk over
 * successive days checks the calendar's rules against each other instead of against fixed results.
 */
#include "base/calendar.h"

#include <gtest/gtest.h>

#include "base/clock.h"
#include "base/error.h"

namespace vlt {
namespace {

// Position decides the meaning: months, weekdays from Monday, then the halves of the day in small
// and capital letters; after that the short forms in the same order. The last name ends with a
// comma too.
constexpr char kNames[] =
    "January,February,March,April,May,June,July,August,September,October,November,December,"
    "Monday,Tuesday,Wednesday,Thursday,Friday,Saturday,Sunday,morning,afternoon,MORNING,AFTERNOON,"
    "Jan,Feb,Mar,Apr,May,Jun,Jul,Aug,Sep,Oct,Nov,Dec,Mon,Tue,Wed,Thu,Fri,Sat,Sun,am,pm,AM,PM,";

template <typename Action>
Error ErrorOf(Action action) {
  try {
    action();
  } catch (const ValueError& e) {
    return e.error;
  }
  // Reached if nothing was thrown, so a missing error fails the comparison. Exceptions of other
  // types pass through.
  return Error{-1};
}

std::string Iso(const Date& d) {
  return std::to_string(d.year) + "-" + std::to_string(d.month) + "-" + std::to_string(d.day);
}

TEST(Calendar, DayNumbers) {
  EXPECT_EQ(DateToDays(1970), 3640735);
  EXPECT_EQ(DateToDays(2000), 3651692);
  EXPECT_EQ(DateToDays(1), 2921573);
  // There is no year 0: it counts as year 1, and the day before year 1 belongs to year -1.
  EXPECT_EQ(DateToDays(0), 2921573);
  EXPECT_EQ(DateToDays(-7999), 0);
  // January and 28 days of February make 59, so this offset from 1 January reaches 29 February in
  // a leap year and 1 March in others.
  EXPECT_EQ(Iso(SplitDayNumber(3651692 + 59)), "2000-2-29");
  EXPECT_EQ(Iso(SplitDayNumber(3640735 + 59)), "1970-3-1");
  EXPECT_EQ(Iso(SplitDayNumber(2921572)), "-1-12-31");
  EXPECT_EQ(DateToJulianDay(1970, 1, 1), 2440588);
  // The digits are a Julian day in hexadecimal: 0x253D8C is 2440588.
  EXPECT_EQ(Iso(*DecodeHexDate("253D8C")), "1970-1-1");
  EXPECT_FALSE(DecodeHexDate("      "));
  for (int year : {2000, 2400, -4}) EXPECT_EQ(DaysInMonth(year, 2), 29) << year;
  // 4000 and 8000 have no leap day here, although both are divisible by 400.
  for (int year : {1900, 2100, 4000, 8000, 2023}) EXPECT_EQ(DaysInMonth(year, 2), 28) << year;
}

TEST(Calendar, EveryDayFollowsTheOneBefore) {
  Date last = SplitDayNumber(-1500000);
  for (int n = -1500000 + 1; n < 6000000; ++n) {
    Date date = SplitDayNumber(n);
    bool nextDay = date.day == last.day + 1 && date.month == last.month;
    bool nextMonth = date.day == 1 && last.day == DaysInMonth(last.year, last.month) &&
                     date.month == last.month % 12 + 1;
    // The year after -1 is 1.
    int nextYear = last.year == -1 ? 1 : last.year + 1;
    // ASSERT stops at the first wrong day; otherwise one mistake could be reported for millions of
    // days.
    ASSERT_TRUE(nextDay || nextMonth) << n;
    ASSERT_EQ(date.year, date.dayOfYear == 1 ? nextYear : last.year) << n;
    ASSERT_EQ(DateToDays(date.year) + date.dayOfYear - 1, n);
    last = date;
  }
}

TEST(Calendar, DateValues) {
  // 30 years from 1970 have 10957 days, and 59 more lead to 29 February. With base 0 the value is
  // the Julian day.
  EXPECT_EQ(ToDateValue(DateToDayNumber(2000, 2, 29), 1970), 11016);
  EXPECT_EQ(ToDateValue(DateToDayNumber(1970, 1, 1), 0), 2440588);
  EXPECT_EQ(Iso(SplitDayNumber(FromDateValue(11016, 1970))), "2000-2-29");
  EXPECT_EQ(ErrorOf([] { FromDateValue(2147483647, 1970); }), Error::Range);

  Date today{2026, 12, 31};
  EXPECT_EQ(Iso(SplitDayNumber(CompleteDate(0, 0, 0, today))), "2026-12-31");
  // Zeros are filled in from today, here the month; the year 5 becomes 2005.
  EXPECT_EQ(Iso(SplitDayNumber(CompleteDate(5, 0, 1, today))), "2005-12-1");
  // Years of two digits turn at 70: 69 is 2069, and 70 is 1970.
  EXPECT_EQ(Iso(SplitDayNumber(ParseMonthDayYear("2/1/69"))), "2069-2-1");
  EXPECT_EQ(Iso(SplitDayNumber(ParseMonthDayYear("2.1.70"))), "1970-2-1");
  for (const char* text : {"", "2/1", "2/1/70/", "2//1/70", "13/1/70", "2/30/70", "-1/1/70"})
    EXPECT_EQ(ErrorOf([&] { ParseMonthDayYear(text); }), Error::Date) << text;
  EXPECT_EQ(ErrorOf([] { DateToDayNumber(1900, 2, 29); }), Error::Date);
}

TEST(Calendar, Formats) {
  // The seconds count from midnight: 48901 is 13 * 3600 + 35 * 60 + 1, thus 13:35:1. A full 86400
  // shows hour 24 of the same day. AA is replaced only if yearLetters is set; otherwise it stays
  // as text.
  const struct {
    int year, month, day, second;
    bool yearLetters;
    const char *format, *text;
  } cases[] = {
      {2024, 7, 5, 0, false, "DD.MM.YYYY", "05.07.2024"},
      {2024, 7, 5, 0, false, "%D/%M/%Yz", "5/7/24"},
      {2024, 7, 5, 0, false, "%Mz%Ml%Ms", "07JulyJul"},
      {2024, 7, 5, 300, false, "%h:%mz %P", "12:05 AM"},
      {2024, 7, 5, 48901, false, "%H:%m:%s %h%p %S", "13:35:1 1pm 48901"},
      {2024, 7, 5, 0, false, "%Dl %Ds %W %Wl %J", "Friday Fri 5 Friday 187"},
      {2024, 7, 5, 0, false, "100%% %x Y M%", "100% %x Y M%"},
      {2024, 12, 24, 0, true, "AAMMDD", "C41224"},
      {2024, 12, 24, 0, false, "AAMMDD", "AA1224"},
      {1999, 12, 24, 0, false, "%A %YpYYY",
       "99 \x63"
       "99Y"},
      {2024, 7, 5, 86400, false, "%H", "24"},
  };
  for (const auto& c : cases) {
    DateTime time = MakeDateTime(DateToDayNumber(c.year, c.month, c.day), c.second);
    EXPECT_EQ(FormatDateTime(c.format, c.yearLetters, time, kNames), c.text);
  }
  DateTime time = MakeDateTime(0, 0);
  EXPECT_EQ(FormatDateTime("%Ml", false, time, ""), "");  // a list without names
}

TEST(Calendar, MasksOfFixedWidth) {
  Date today{2026, 12, 31};
  Date date{2015, 3, 5};
  // The letter stands for the decade from 2000 on: A for 200x, B for 201x, so 2015 is B5.
  EXPECT_EQ(FormatDateByMask(date, "AAMMDD"), "B50305");
  EXPECT_EQ(FormatDateByMask(date, "MM/DD/YY %D"), "03/05/15 %D");
  EXPECT_EQ(Iso(SplitDayNumber(ParseDateByMask("B50305", "AAMMDD", today))), "2015-3-5");
  EXPECT_EQ(Iso(SplitDayNumber(ParseDateByMask("03/05/15", "MM/DD/YY", today))), "2015-3-5");
  // The text must be as long as the mask. A character that is no digit gives Range, and a month
  // that does not exist gives Date.
  EXPECT_EQ(ErrorOf([&] { ParseDateByMask("3/5/15", "MM/DD/YY", today); }), Error::Length);
  EXPECT_EQ(ErrorOf([&] { ParseDateByMask("0x/05/15", "MM/DD/YY", today); }), Error::Range);
  EXPECT_EQ(ErrorOf([&] { ParseDateByMask("13/05/15", "MM/DD/YY", today); }), Error::Date);

  // K starts a second series of letters, so 2024 is M4 there and C4 with A. Letters restore the
  // full year when read; YY gives only 24.
  const struct {
    const char *mask, *text;
    int back;
  } cases[] = {
      {"YYYYMMDD", "20241225", 20241225}, {"MM/DD/YY", "12/25/24", 241225},
      {"AYMMDD", "C41225", 20241225},     {"aammdd", "C41225", 20241225},
      {"KYMMDD", "M41225", 20241225},     {"KKMMDD", "M41225", 20241225},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(FormatFieldDate("2024-12-25", c.mask), c.text) << c.mask;
    EXPECT_EQ(ParseFieldDate(c.text, c.mask), c.back) << c.mask;
  }
  EXPECT_EQ(FormatFieldDate("19991231", "AAMMDD"), "991231");
  EXPECT_EQ(FormatFieldDate("20241225", ""), std::nullopt);
  // Another separator is accepted, but not a digit in its place, as the next case shows.
  EXPECT_EQ(ParseFieldDate("12x25", "MM/DD"), 1225);
  EXPECT_EQ(ParseFieldDate("12525", "MM/DD"), 0);
  EXPECT_EQ(ParseFieldDate("1a/25", "MM/DD"), 0);
  EXPECT_EQ(ParseFieldDate("1225", "MM/DD"), 0);
  // Twenty digits exceed even 64 bits; the result must be 0, not an overflowed number.
  EXPECT_EQ(ParseFieldDate(std::string(20, '9'), std::string(20, 'Y')), 0);
}

// A calendar next to a field needs this.
TEST(Calendar, ReadsWhatAFormatHasWritten) {
  const DateTime time = MakeDateTime(DateToDayNumber(2027, 5, 9), 0);
  for (const char* format :
       {"%Dz/%Mz/%Yl", "%Dl, %D %Ml %Y", "%Ms%Dz%Y", "YYYY-MM-DD%%", "%Ds DD.MM.YYYY"})
    EXPECT_EQ(ParseFormattedDate(FormatDateTime(format, true, time, kNames), format, kNames),
              20270509)
        << format;
  // %Yz writes two digits, so the century is missing from the result.
  EXPECT_EQ(ParseFormattedDate("9/5/27", "%Dz/%Mz/%Yz", kNames), 270509);
  for (const char* text : {"", "9/5", "9.5.2027", "9/5/2027 "})
    EXPECT_EQ(ParseFormattedDate(text, "%D/%M/%Y", kNames), 0) << text;
}

TEST(Clock, OffsetsMoveWholeDaysIntoTheDate) {
  ProgramClock clock;
  MachineTime noon{1000, kDayMs / 2};
  clock.SetTime(noon, 86400);  // midnight at the end of today
  EXPECT_EQ(clock.TimeOfDayMs(noon), 0);
  EXPECT_EQ(clock.Today(noon), 1001);

  MachineTime evening{1000, kDayMs - 1000};
  for (int i = 0; i < 3; ++i) {
    // Each round moves the date on by one day, so the offsets from earlier rounds must add up.
    int today = clock.Today(evening);
    clock.SetTime(evening, 86400);
    EXPECT_EQ(clock.Today(evening), today + 1);
    // An ordinary time leaves the date that the program sees unchanged.
    clock.SetTime(evening, 3600);
    EXPECT_EQ(clock.TimeOfDayMs(evening), 3600000);
    EXPECT_EQ(clock.Today(evening), today + 1);
  }
  clock.SetDate(noon, 5);
  EXPECT_EQ(clock.Today(noon), 5);
  clock.Reset();
  EXPECT_EQ(clock.Today(noon), 1000);
  EXPECT_EQ(HoursOfDay(45000000).mantissa, 12500000);
}

}  // namespace
}  // namespace vlt
