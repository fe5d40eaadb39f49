// Dates and times: functions and statements that read, format and set the clock that programs see.
#include "base/calendar.h"
#include "builtins/functions.h"
#include "builtins/state.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

constexpr int kSecondsOfDay = 86400;

// An empty mask stands for the default. DateMaskStatement relies on this when it stores an empty
// string.
std::string_view DateMask(const Interpreter& in) {
  return in.builtins->dateMask.empty() ? std::string_view("MM/DD/YY") : in.builtins->dateMask;
}

int BaseYear(const Interpreter& in) {
  return in.parameters[param::kBaseYear];
}

int ParseDate(Interpreter& in, std::string_view text) {
  const std::string_view mask = DateMask(in);
  // The lengths must agree exactly: with MM/DD/YY, 1/2/24 is refused and 01/02/24 is read. The
  // hint quotes at most 20 characters of the text.
  if (text.size() != mask.size())
    RaiseErrorWithHint(in, Error::Length,
                       '"' + std::string(text.substr(0, 20)) + "\" is not written as " +
                           std::string(mask) + ", the form that DATEMASK sets");
  return ParseDateByMask(text, mask, SplitDayNumber(Today(*in.builtins)));
}

// Converts hours or a fraction of a day to seconds.
int ToSeconds(Interpreter& in, Number time, int secondsOfUnit) {
  int seconds = ToInt32(Multiply(in.arithmetic, time, secondsOfUnit));
  // The end of the day is allowed, so 24 hours give 86400.
  if (seconds < 0 || seconds > kSecondsOfDay) RaiseError(in, Error::Range);
  return seconds;
}

// Returns the second that is running at that time; rounding up would put a log entry into the
// future. But a time with few decimals stands for all times that are rounded to it, so 8.33333
// hours are 8:20:00. The same applies to what TIM cuts off. The result reaches the end of the day
// only if the time itself does.
int ToRunningSecond(Interpreter& in, Number time, int secondsOfUnit) {
  constexpr Number kCutOffByTim(36, 4);
  const int nearest = ToSeconds(in, time, secondsOfUnit);
  // The comparisons use an Arithmetic of their own and not the interpreter's.
  Arithmetic exact;
  // Positive if ToSeconds rounded up. It is the part of a second by which the time falls short.
  const Number missing = Subtract(exact, nearest, Multiply(exact, time, secondsOfUnit));
  // Returning zero at once also keeps the last line from giving -1.
  if (nearest == 0 || Compare(exact, missing, 0) <= 0) return nearest;
  // Half a unit of the time's last decimal, in seconds. For 8.33333 hours this is 0.018, and
  // 29999.988 lacks only 0.012, so second 30000 counts as reached. For 8.3332 hours it is 0.18,
  // but 0.48 is missing, so the result is 29999.
  const Number rounding = Multiply(exact, Number(5, time.scale + 1), secondsOfUnit);
  const bool isReached = nearest < kSecondsOfDay && (Compare(exact, missing, rounding) <= 0 ||
                                                     Compare(exact, missing, kCutOffByTim) <= 0);
  return isReached ? nearest : nearest - 1;
}

Value Jul(Interpreter& in, Cursor& c) {
  Value first = c.Any();
  if (first.IsText()) return ToDateValue(ParseDate(in, first.text), BaseYear(in));
  int64_t year = ToInt64(first.number);
  // Checked before the year is narrowed to an int for CompleteDate.
  if (year < -6000 || year > 32000) RaiseError(in, Error::Range);
  c.Expect(Token::Comma);
  // Month and day may be 0. CompleteDate receives today's date along with them.
  int month = c.Integer(0, 12);
  c.Expect(Token::Comma);
  int day = c.Integer(0, 31);
  const Date today = SplitDayNumber(Today(*in.builtins));
  return ToDateValue(CompleteDate(static_cast<int>(year), month, day, today), BaseYear(in));
}

Value Dte(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Star)) return in.scratch.Copy(DateNames(in));
  Value date = c.Any();
  // The whole part of a number is the day. The fraction is kept for the "*" form of the time; for
  // a date given as a string, `value` stays zero.
  const Number value = date.IsText() ? Number() : date.number, whole = TruncateForStore(value);
  int day;
  if (date.IsText()) {
    day = ParseDate(in, date.text);
  } else if (whole.IsZero()) {
    day = Today(*in.builtins);
  } else {
    int64_t days = ToInt64(whole);
    // With a base year of 0, day -1 gives an empty string instead of a date.
    if (days == -1 && BaseYear(in) == 0) return std::string_view();
    day = FromDateValue(days, BaseYear(in));
  }
  // Without a time after the comma, the present time of day is used.
  int second = TimeOfDayMs(*in.builtins) / 1000;
  if (c.Accept(Token::Comma)) {
    // A star takes the time from the fraction of the date: .25 is 21600 seconds, or 6:00.
    // Otherwise the time is given in hours.
    if (c.Accept(Token::Star))
      second = ToRunningSecond(in, Subtract(in.arithmetic, value, whole), kSecondsOfDay);
    else
      second = ToRunningSecond(in, c.Number(), 3600);
  }
  // Without a colon the DATEMASK form applies. FormatDateTime is told which of the two kinds of
  // format it gets.
  bool isMask = !c.Accept(Token::Colon);
  std::string_view format = isMask ? DateMask(in) : c.Text();
  if (format.size() > kMostText) RaiseError(in, Error::Length);
  return in.scratch.Copy(FormatDateTime(format, isMask, MakeDateTime(day, second), DateNames(in)));
}

Value Day(Interpreter& in) {
  return in.scratch.Copy(FormatDateByMask(SplitDayNumber(Today(*in.builtins)), DateMask(in)));
}

Value TimeOfDay(Interpreter& in) {
  Number hours = HoursOfDay(TimeOfDayMs(*in.builtins));
  if (in.parameters[param::kForeignPrograms]) hours = RoundToPrecision(in.arithmetic, hours);
  return hours;
}

void SetTimeStatement(Interpreter& in, Cursor& c) {
  int seconds = ToSeconds(in, c.Number(), 3600);
  // The clause is read before the clock is set, so an error in it leaves the clock unchanged.
  c.ErrClause();
  in.builtins->programClock.SetTime(Now(*in.builtins), seconds);
}

void SetDateStatement(Interpreter& in, Cursor& c) {
  std::string_view text = c.Text();
  c.ErrClause();
  ProgramClock& clock = in.builtins->programClock;
  if (text.empty())
    clock.Reset();
  else
    clock.SetDate(Now(*in.builtins), ParseMonthDayYear(text));
}

void DateMaskStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Read)) {
    Place place = c.Target();
    c.ErrClause();
    return Store(in, place, DateMask(in));
  }
  // Without an argument the mask becomes empty, which brings back the default.
  std::string_view mask = c.AtEnd() ? std::string_view() : c.Text();
  c.ErrClause();
  if (mask.size() > kMostText) RaiseError(in, Error::Length);
  in.builtins->dateMask = mask;
}

}  // namespace

void RegisterDates(HandlerTables& t) {
  t.Set(Token::FnJul, Jul, Kind::Number);
  t.Set(Token::FnDte, Dte, Kind::Text);
  t.Set(Token::VarDay, Day, Kind::Text);
  t.Set(Token::VarTim, TimeOfDay, Kind::Number);
  t.Set(Token::VarTimeOfDay, TimeOfDay, Kind::Number);
  t.Set(Token::Settime, SetTimeStatement);
  t.Set(Token::Setdate, SetDateStatement);
  t.Set(Token::Datemask, DateMaskStatement);
}

}  // namespace vlt
