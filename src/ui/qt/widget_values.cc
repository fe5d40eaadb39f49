/*
 * Converts values between Variant and QVariant and keeps no state. FromQt goes by the Qt type it
 * is given, while ToQt first goes by the wanted type (dates, points, sizes, rectangles) and then
 * by the kind of value, leaving the last step to QVariant::convert. Lists are converted item by
 * item through recursion. ToQt and ToEnumeration report failure by returning false and may have
 * changed the output by then, so callers must check the result before they use it.
 */
#include "ui/qt/widget_values.h"

#include <QDateTime>
#include <QIcon>
#include <QPixmap>
#include <QRect>
#include <limits>

#include "ui/qt/canvas.h"

namespace vlt::ui::qt {
namespace {

// Day 0 of a date, which is a number of days with the time as its fraction: 1.25 is 31 December
// 1899, 06:00.
const QDate kFirstDay(1899, 12, 30);
constexpr double kMilliseconds = 86'400'000;  // per day

QString TextOf(const Variant& text) {
  return QString::fromUtf8(Utf8Of(text));
}

Variant ListOfNumbers(std::initializer_list<int> numbers) {
  std::vector<Variant> items;
  for (int number : numbers) items.push_back(Variant::Integer(number));
  return ListOf(std::move(items));
}

// The time is added even for days before day 0, so 29 December 1899, 18:00 is -1 + 0.75 = -0.25.
// An invalid time gives an empty Variant.
Variant DateFrom(const QDateTime& time) {
  if (!time.isValid()) return {};
  return {VariantType::kDate, static_cast<double>(kFirstDay.daysTo(time.date())) +
                                  time.time().msecsSinceStartOfDay() / kMilliseconds};
}

bool ToDate(const Variant& value, QDateTime& time) {
  Variant date = value;
  // ChangeType works in place, hence the copy. The comparison is negated so that NaN fails too,
  // and the limit keeps the cast to whole days in range.
  if (!ChangeType(date, VariantType::kDate) || !(std::abs(date.real) < 3e6)) return false;
  // Rounding down, not towards zero, matches DateFrom: -0.25 becomes day -1 and a remainder of
  // 0.75, which is 18:00.
  const double day = std::floor(date.real);
  time = QDateTime(kFirstDay.addDays(static_cast<qint64>(day)), QTime(0, 0))
             .addMSecs(std::llround((date.real - day) * kMilliseconds));
  return time.isValid();
}

// Checks the range, because Qt would truncate numbers that don't fit.
template <typename T>
bool IsWithin(double number) {
  // The margin of one half admits fractions next to the limits: for uint8_t, 255.4 fits, but 255.5
  // and -0.5 don't. NaN fails both comparisons.
  return number > double{std::numeric_limits<T>::min()} - 0.5 &&
         number < double{std::numeric_limits<T>::max()} + 0.5;
}

// Only integer types of up to 32 bits listed here have a limit. Every other type passes, and the
// conversion decides.
bool Fits(double number, QMetaType type) {
  switch (type.id()) {
    case QMetaType::SChar:
      return IsWithin<int8_t>(number);
    case QMetaType::Char:
    case QMetaType::UChar:
      return IsWithin<uint8_t>(number);
    case QMetaType::Short:
      return IsWithin<int16_t>(number);
    case QMetaType::UShort:
      return IsWithin<uint16_t>(number);
    case QMetaType::Int:
      return IsWithin<int32_t>(number);
    case QMetaType::UInt:
      return IsWithin<uint32_t>(number);
    default:
      return true;
  }
}

// Returns the numbers of a point, size or rectangle, or nothing if an item isn't a 32-bit integer.
std::vector<int> NumbersOf(const Variant& list) {
  // A value without an array also gives an empty list, so callers only have to compare the size
  // with the one they need.
  std::vector<int> numbers;
  for (size_t i = 0; list.array && i < list.array->Count(); ++i) {
    const std::optional<double> number = ToReal(list.array->At(i));
    if (!number || !IsWithin<int32_t>(*number)) return {};
    // The cast drops the fraction, so 2.7 becomes 2. It can't overflow, because numbers let
    // through by the margin of IsWithin, such as 2147483647.4, are cut back to the limit.
    numbers.push_back(static_cast<int>(*number));
  }
  return numbers;
}

bool ToPicture(const Component& component, QMetaType type, QVariant& converted) {
  const Picture picture = component.picture();
  if (picture.IsEmpty()) return false;
  const QImage image = ToQt(picture);
  if (type.id() == QMetaType::QIcon)
    converted = QIcon(QPixmap::fromImage(image));
  else if (type.id() == QMetaType::QPixmap)
    converted = QPixmap::fromImage(image);
  else
    converted = image;
  // QVariant as the wanted type means that any type will do, so the QImage stays as it is.
  return type.id() == QMetaType::QVariant || converted.convert(type);
}

}  // namespace

Variant FromQt(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::Bool:
      return Variant::Boolean(value.toBool());
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::LongLong:
    case QMetaType::ULong:
    case QMetaType::ULongLong:
      return Variant::Integer(value.toLongLong());
    case QMetaType::Float:
    case QMetaType::Double:
      return {VariantType::kDouble, value.toDouble()};
    case QMetaType::QDate:
      return DateFrom(value.toDate().startOfDay());
    case QMetaType::QDateTime:
      return DateFrom(value.toDateTime());
    case QMetaType::QTime:
      // A time without a date falls on day 0, so 06:00 is 0.25.
      return {VariantType::kDate, value.toTime().msecsSinceStartOfDay() / kMilliseconds};
    case QMetaType::QByteArray:
      return ListOfBytes(value.toByteArray().toStdString());
    case QMetaType::QStringList:
    case QMetaType::QVariantList: {
      std::vector<Variant> items;
      // An item that has no counterpart becomes an empty Variant but keeps its place, so positions
      // in the list stay the same.
      for (const QVariant& item : value.toList()) items.push_back(FromQt(item));
      return ListOf(std::move(items));
    }
    case QMetaType::QPoint:
      return ListOfNumbers({value.toPoint().x(), value.toPoint().y()});
    case QMetaType::QSize:
      return ListOfNumbers({value.toSize().width(), value.toSize().height()});
    case QMetaType::QRect: {
      const QRect box = value.toRect();
      return ListOfNumbers({box.x(), box.y(), box.width(), box.height()});
    }
    default:
      if (!value.canConvert<QString>()) return {};
      return Variant::TextFromUtf8(value.toString().toStdString());
  }
}

// Text is first looked up as a key, or for flags as several keys joined by "|". Text that isn't
// known is then tried as a number like any other value.
bool ToEnumeration(const Variant& value, const QMetaEnum& names, QVariant& converted) {
  if (value.type == VariantType::kText) {
    bool isKnown = false;
    const QByteArray text = TextOf(value).toUtf8();
    const int number =
        names.isFlag() ? names.keysToValue(text, &isKnown) : names.keyToValue(text, &isKnown);
    if (isKnown) converted = number;
    if (isKnown) return true;
  }
  const std::optional<double> number = ToReal(value);
  if (!number || !IsWithin<int32_t>(*number)) return false;
  const int code = static_cast<int>(*number);
  // Set before the check below, so it holds the rejected number if the result is false. Flags skip
  // that check because a combination such as 1 | 4 = 5 needn't have a key of its own.
  converted = code;
  // Widgets don't check whether the value is valid.
  return names.isFlag() || names.valueToKey(code);
}

bool ToQt(const Variant& value, QMetaType type, QVariant& converted) {
  // Read up front for the three cases below that need it. It is empty for anything but a list of
  // numbers, so their size checks also reject values of the wrong kind.
  const std::vector<int> numbers = NumbersOf(value);
  QDateTime time;
  // Comes before the switch, so an object can only be converted as its picture, whatever type is
  // wanted.
  if (value.object) return ToPicture(*value.object, type, converted);
  switch (type.id()) {
    case QMetaType::QDate:
      if (!ToDate(value, time)) return false;
      converted = time.date();
      return true;
    case QMetaType::QDateTime:
      if (!ToDate(value, time)) return false;
      converted = time;
      return true;
    case QMetaType::QTime:
      if (!ToDate(value, time)) return false;
      converted = time.time();
      return true;
    case QMetaType::QPoint:
      if (numbers.size() != 2) return false;
      converted = QPoint(numbers[0], numbers[1]);
      return true;
    case QMetaType::QSize:
      if (numbers.size() != 2) return false;
      converted = QSize(numbers[0], numbers[1]);
      return true;
    case QMetaType::QRect:
      if (numbers.size() != 4) return false;
      // The last two numbers are width and height, in the same order as FromQt returns them.
      converted = QRect(numbers[0], numbers[1], numbers[2], numbers[3]);
      return true;
    default:
      break;
  }
  if (value.array) {
    if (value.array->IsBytes()) {
      converted = QByteArray::fromStdString(value.array->bytes);
    } else {
      QVariantList list;
      for (size_t i = 0; i < value.array->Count(); ++i) {
        QVariant item;
        // Items have no wanted type, so they keep the one that suits their value. One item that
        // can't be converted makes the whole list fail.
        if (!ToQt(value.array->At(i), QMetaType(QMetaType::QVariant), item)) return false;
        list.append(item);
      }
      converted = list;
    }
  } else if (value.type == VariantType::kText) {
    converted = TextOf(value);
  } else if (value.type == VariantType::kDate && type.id() == QMetaType::QString) {
    // Without this case, a date would reach a text property as its number of days.
    converted = QString::fromStdString(DateText(value.real));
  } else if (const std::optional<double> number = ToReal(value)) {
    // Must come before the conversion at the end, which wouldn't report a number that is too
    // large.
    if (!Fits(*number, type)) return false;
    // A Boolean stays one, so that it turns into "true" and not "1" if text is wanted. Whole
    // numbers become integers: 5.0 arrives as 5, 5.5 as a double. Below 9e15, which is just under
    // 2^53, a double holds every whole number exactly.
    if (value.type == VariantType::kBoolean)
      converted = *number != 0;
    else if (*number == std::floor(*number) && std::abs(*number) < 9e15)
      converted = static_cast<qlonglong>(*number);
    else
      converted = *number;
  } else {
    return false;
  }
  // Fails if Qt has no such conversion or can't read the text, for example "abc" as an integer.
  return type.id() == QMetaType::QVariant || converted.convert(type);
}

// The groups mirror the forms that ToQt accepts: lists of integers for points, sizes and
// rectangles, and objects for pictures.
std::string TypeLetter(QMetaType type) {
  switch (type.id()) {
    case QMetaType::Void:
      return "";
    case QMetaType::Bool:
      return "b";
    case QMetaType::Int:
      return "i";
    case QMetaType::UInt:
      return "u";
    case QMetaType::Double:
    case QMetaType::Float:
      return "d";
    case QMetaType::QDate:
    case QMetaType::QDateTime:
    case QMetaType::QTime:
      return "D";
    case QMetaType::QByteArray:
      return "ay";
    case QMetaType::QStringList:
      return "as";
    case QMetaType::QPixmap:
    case QMetaType::QImage:
    case QMetaType::QIcon:
      return "o";
    case QMetaType::QPoint:
    case QMetaType::QSize:
    case QMetaType::QRect:
      return "ai";
    default:
      // Qt can also turn Booleans, numbers and dates into text, so types that need another letter
      // must have a case above.
      return QMetaType::canConvert(type, QMetaType(QMetaType::QString)) ? "s" : "v";
  }
}

}  // namespace vlt::ui::qt
