/*
 * Puts an optional button beside a field and opens a calendar whose picked date goes back into
 * that field. Set stores the settings and discards both views, and Show rebuilds the button from
 * the stored state. Open starts the calendar on the date that DateInField reads from the field,
 * and TakeDate writes the picked day with the same Format used for reading. HandleEvent drives
 * both from the keyboard and from events of the two views.
 */
#include "controls/kinds/date_choice.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/calendar.h"
#include "base/characters.h"
#include "builtins/state.h"
#include "controls/kinds/settings_text.h"
#include "terminal/forms.h"

namespace vlt::gui {
namespace {

void ReadSize(std::string_view text, int& hundredths) {
  constexpr double kHighest = 32767;
  double size = 0;
  std::from_chars(text.data(), text.data() + text.size(), size);
  if (size < 0) hundredths = -1;
  if (size >= 0 && size * 100 <= kHighest) hundredths = static_cast<int>(std::lround(size * 100));
}

std::string SizeText(int hundredths) {
  std::string text = std::to_string(hundredths / 100);
  // 150 first gives 1.50 and then 1.5, 105 stays 1.05, and 200 gets no fraction.
  if (hundredths % 100) text += "." + ZeroPadded(hundredths % 100, 2);
  if (hundredths % 100 && text.back() == '0') text.pop_back();
  return text;
}

}  // namespace

void DateChoice::Set(std::string_view settings) {
  // Only an empty string restores the defaults; otherwise settings that aren't named keep their
  // values.
  if (settings.empty()) {
    isOn_ = false, showsButton_ = true;
    contents_.clear(), format_.clear();
    width_ = height_ = -1;
  }
  ForEachSetting(settings, [&](std::string_view name, std::string_view value) {
    auto is = [&](std::string_view wanted) { return EqualIgnoringCase(name, wanted); };
    if (is("CALENDAR")) isOn_ = !EqualIgnoringCase(value, "NO");
    if (is("SHOWBUTTON")) showsButton_ = !EqualIgnoringCase(value, "NO");
    if (is("CONTENTS")) contents_ = value;
    if (is("DTE")) format_ = value;
    if (is("HEIGHT")) ReadSize(value, height_);
    if (is("WIDTH")) ReadSize(value, width_);
  });
  // Show gives a button its face only when creating it, so the old one must go for new contents to
  // appear.
  button_.reset();
  calendar_.reset();
  Show();
}

std::string DateChoice::Settings() const {
  if (!isOn_) return "";
  std::string text = Setting("CALENDAR", true);
  if (!contents_.empty()) text += Setting("CONTENTS", contents_);
  if (!format_.empty()) text += Setting("DTE", format_);
  if (height_ >= 0) text += Setting("HEIGHT", SizeText(height_));
  text += Setting("SHOWBUTTON", showsButton_);
  if (width_ >= 0) text += Setting("WIDTH", SizeText(width_));
  text.pop_back();
  return text;
}

void DateChoice::Show() {
  Forms* forms = owner_.terminal().forms();
  const bool isShown = isOn_ && showsButton_ && forms && forms->system();
  if (!isShown) return button_.reset();
  const Box field = field_.PlaceInPoints();
  // By default the button is a square as high as the field, touching its right edge. A width_ of
  // 150 with cells 8 wide makes it 12 wide.
  Box place{field.x + field.width, field.y, field.height, field.height};
  if (width_ >= 0) place.width = width_ * forms->cell().width / 100;
  if (height_ >= 0) place.height = height_ * forms->cell().height / 100;
  if (!button_) {
    button_ = field_.NewMaker()->NewButton(place);
    ui::ButtonFace face{.takesKeys = false};
    const std::string_view contents = contents_.empty() ? "{!Date}" : std::string_view(contents_);
    // Contents in braces name a picture, so {!Date} looks up !Date; other contents become the
    // caption.
    if (contents.starts_with('{') && contents.ends_with('}')) {
      const std::optional<Picture> picture =
          owner_.FindPicture(contents.substr(1, contents.size() - 2));
      if (picture) face.picture = face.pressedPicture = *picture;
    } else {
      face.caption = contents;
    }
    button_->SetFace(face);
    button_->SetSpoken("Calendar", "");
  }
  button_->Place(place);
  button_->Change({.shown = field_.IsHidden() ? ui::ViewState::kOff : ui::ViewState::kOn,
                   .enabled = field_.IsUsable() ? ui::ViewState::kOn : ui::ViewState::kOff});
}

std::string DateChoice::Format() const {
  if (!format_.empty()) return format_;
  const std::string& usual = owner_.interpreter->builtins->dateMask;
  return usual.empty() ? "MM/DD/YY" : usual;
}

int DateChoice::DateInField() const {
  constexpr int kPivot = 70;
  const std::string text = field_.EditedText().text;
  const std::string format = Format();
  int date = format.find('%') == format.npos
                 ? ParseFieldDate(text, format)
                 : ParseFormattedDate(text, format, DateNames(*owner_.interpreter));
  const int year = date / 10000;
  constexpr auto kOfDayAndMonth = 4;
  const std::string typed = field_.Text();
  // A year of 0 is either missing or typed as 00, and the digits tell which: 12/25 has four and
  // gets the current year, 12/25/00 has six and becomes 2000. Other years below 100 fall in 1970
  // to 2069.
  const bool isWithoutYear =
      year == 0 && std::count_if(typed.begin(), typed.end(), IsDigit) <= kOfDayAndMonth;
  if (date && isWithoutYear)
    date += SplitDayNumber(Today(*owner_.interpreter->builtins)).year * 10000;
  else if (date && year < 100)
    date += (year < kPivot ? 2000 : 1900) * 10000;
  const int month = date / 100 % 100, day = date % 100;
  // Checked only after the century is added, because the length of February depends on the full
  // year.
  const bool isThere =
      month >= 1 && month <= 12 && day >= 1 && day <= DaysInMonth(date / 10000, month);
  return isThere ? date : 0;
}

void DateChoice::Open() {
  Forms* forms = owner_.terminal().forms();
  if (!isOn_ || calendar_ || !forms) return;
  const Box field = field_.PlaceInPoints();
  calendar_ = field_.NewMaker()->NewCalendar(field, DateInField());
}

void DateChoice::TakeDate(int date) {
  const int year = date / 10000, month = date / 100 % 100, day = date % 100;
  const Interpreter& in = *owner_.interpreter;
  // The current time of day is included for formats that show more than the date.
  const DateTime time =
      MakeDateTime(DateToDayNumber(year, month, day), TimeOfDayMs(*in.builtins) / 1000);
  const std::string text = FormatDateTime(Format(), true, time, DateNames(in));
  calendar_.reset();
  field_.TakeOffer(text);
}

bool DateChoice::Owns(ui::Id id) const {
  return (button_ && button_->id() == id) || (calendar_ && calendar_->id() == id);
}

bool DateChoice::HandleEvent(const ui::Event& event) {
  const bool isOpened =
      event.kind == ui::Event::kKey && event.code == ui::kKeyF1 + 1 && event.modifiers & ui::kShift;
  if (isOpened) Open();
  // Shift+F2 counts as handled whether or not Open showed a calendar.
  if (isOpened || !Owns(event.source)) return isOpened;
  if (!calendar_ || event.source != calendar_->id()) {
    if (event.kind == ui::Event::kPressed) Open();
  } else if (event.kind == ui::Event::kPicked) {
    TakeDate(event.code);
  } else if (event.kind == ui::Event::kClosed) {
    calendar_.reset();
  }
  return true;
}

}  // namespace vlt::gui
