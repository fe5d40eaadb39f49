// Values, as records have them and as databases do.
#include <algorithm>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/engine/layout.h"
#include "sql/engine/packed.h"

namespace vlt::sql {
namespace {

using Type = ColumnFacts::Type;
using Form = Column::Form;

// As programs write numbers, large ones with an exponent: .1E+21.
bool IsNumber(std::string_view text) {
  const auto skipSign = [](std::string_view& rest) {
    if (rest.starts_with('-') || rest.starts_with('+')) rest.remove_prefix(1);
  };
  skipSign(text);
  if (const size_t e = text.find_first_of("Ee"); e != text.npos) {
    std::string_view exponent = text.substr(e + 1);
    skipSign(exponent);
    if (exponent.empty() || !std::ranges::all_of(exponent, IsDigit)) return false;
    text = text.substr(0, e);
  }
  size_t digits = 0, points = 0;
  for (char c : text) {
    digits += IsDigit(c);
    points += c == '.';
    if (!IsDigit(c) && c != '.') return false;
  }
  return digits > 0 && points < 2;
}

// As many as there are.
std::string_view DigitPairs(std::string_view text) {
  const size_t digits = std::min(text.find_first_not_of("0123456789ABCDEFabcdef"), text.size());
  return text.substr(0, digits / 2 * 2);
}

}  // namespace

ValueKind Layout::KindOf(const Column& column) const {
  switch (column.facts.type) {
    case Type::kNumber:
      return ValueKind::kNumber;
    case Type::kBytes:
      return ValueKind::kBytes;
    case Type::kDate:
    case Type::kTime:
      return prefix_.hasPlainDates ? ValueKind::kText : ValueKind::kDate;
    default:
      return ValueKind::kText;
  }
}

std::string_view Layout::FieldText(const Column& column, std::optional<std::string_view> value,
                                   std::string& made) const {
  const size_t length = static_cast<size_t>(column.length);
  if (column.form == Form::kPacked)
    return made = PackNumber(value ? PlainNumber(*value, made) : "", length, column.decimals);
  if (column.form == Form::kYear) {
    const int year = value ? ToInt(value->substr(0, 4)) : 0;
    return made = year > 0 ? PackYear(year) : "  ";
  }
  if (column.facts.type == Type::kDate && value && prefix_.hidesTimes)
    value = value->substr(0, kDateLength);
  if (column.facts.IsDate()) return made = DateText(value.value_or(""));
  if (!value) return "";
  if (column.IsNumber()) {
    std::string shorter;
    if (column.facts.isSingle) *value = shorter = ShortSingle(std::string(*value));
    std::string_view text = PlainNumber(*value, made);
    if (column.facts.isSingle || options_.point != '.') text = made = std::string(text);
    std::ranges::replace(made, '.', options_.point);
    if (!options_.alignsNumbers || text.size() >= length) return text;
    return made = std::string(length - text.size(), ' ') + std::string(text);
  }
  if (column.form == Form::kHex && column.facts.type == Type::kText)
    return made = HexToBytes(DigitPairs(*value)).substr(0, length);
  if (column.facts.type == Type::kText && !options_.keepsBlanks) *value = TrimRight(*value);
  return value->substr(0, length);
}

Value Layout::ToValue(const Column& column, std::string_view text) const {
  if (column.form == Form::kPacked) return UnpackNumber(text, column.decimals);
  const bool isBytes = column.facts.type == Type::kBytes || column.form == Form::kHex;
  if (!isBytes) {
    text = TrimRight(text, '\0');
    if (!options_.writesEmptyTexts || column.facts.type != Type::kText) text = TrimRight(text);
    if (text.find('\0') != text.npos)
      Fail(Error::ValueKind);  // databases would cut the value there
  }
  if (column.facts.type != Type::kText && !isBytes) text = TrimLeft(text);
  if (text.empty()) {
    const bool takesNull = column.facts.takesNull || column.sorted != column.quoted;
    if (column.IsNumber() && !takesNull) return "0";
    const bool isEmpty = options_.writesEmptyTexts || !takesNull;
    return column.facts.type == Type::kText && isEmpty ? Value("") : std::nullopt;
  }
  if (column.form == Form::kYear) {
    if (text.size() != kYearLength) Fail(Error::ValueKind);
    return ZeroPadded(UnpackYear(text), 4);
  }
  if (column.facts.IsDate()) return DateValue(text);
  if (column.IsNumber()) {
    std::string number(text);
    std::ranges::replace(number, options_.point, '.');
    if (!IsNumber(number)) Fail(Error::ValueKind);
    return number;
  }
  if (column.form == Form::kHex && column.facts.type == Type::kText) return BytesToHex(text);
  return std::string(text);
}

bool Layout::ShowsAll(const Column& column, std::string_view value, char separator) const {
  if (column.IsNumber() && column.form == Form::kUsual) return true;
  try {
    std::string made, other;
    const Value back = ToValue(column, FieldText(column, value, separator));
    if (column.IsNumber())
      return back && PlainNumber(back->text, made) == PlainNumber(value, other);
    return TrimRight(back ? std::string_view(back->text) : "") == TrimRight(value);
  } catch (const ValueError&) {
    return false;
  }
}

}  // namespace vlt::sql
