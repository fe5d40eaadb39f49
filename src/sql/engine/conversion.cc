/*
 * Turns column values into the text of record fields, and field text back into values for
 * statements. On the way out, both forms of FieldText end in Shown, which picks a rule by the
 * column's form and type, while AnswerText does the same for statement answers, whose columns have
 * no form. On the way back ToValue does the conversion, and Changed, ToKeyValue and FromKey adjust
 * its input or its result. IsAsGiven joins both directions: it converts the stored value again and
 * compares that with the field. Many results are views into the value or into the caller's `made`,
 * so both must outlive them.
 */
#include "sql/engine/conversion.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "sql/client/literal.h"
#include "sql/engine/packed.h"

namespace vlt::sql {
namespace {

using Type = ColumnFacts::Type;
using Form = Column::Form;

// Returns true for numbers as programs write them, large ones with an exponent: .1E+21.
bool IsNumber(std::string_view text) {
  // Takes off one sign at most, so the loop below rejects "--1".
  const auto skipSign = [](std::string_view& rest) {
    if (rest.starts_with('-') || rest.starts_with('+')) rest.remove_prefix(1);
  };
  skipSign(text);
  // The exponent needs a digit of its own: "1E" and "1E+" are no numbers. With ".1E+21", "21"
  // passes here and ".1" is left for the loop.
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
  // A point alone has no digit, and "1.10.2" has two points.
  return digits > 0 && points < 2;
}

// Returns as many pairs of hex digits as there are.
std::string_view DigitPairs(std::string_view text) {
  // The search finds nothing if all characters are hex digits, hence the minimum. An odd digit at
  // the end is dropped: "ABC" gives "AB".
  const size_t digits = std::min(text.find_first_not_of("0123456789ABCDEFabcdef"), text.size());
  return text.substr(0, digits / 2 * 2);
}

// Looks only at which characters occur, not at their order. An exponent or a plus sign makes the
// answer false, and an empty string passes.
bool IsPlain(std::string_view number) {
  return number.find_first_not_of("-.0123456789") == number.npos;
}

// A column for numbers in a file may have any string, such as "1.10.2": that stays as it is.
std::string_view WithSign(std::string_view number, char sign, std::string& made) {
  // With a point as the sign there is nothing to replace, and the view comes back without a copy.
  const size_t point = sign == '.' ? number.npos : number.find('.');
  if (point == number.npos || !IsNumber(number)) return number;
  // `number` may be a view into `made`, so the new text is built apart and moved there last.
  std::string text(number);
  text[point] = sign;
  return made = std::move(text);
}

constexpr size_t kSure = 15;  // digits that a floating-point number surely keeps

// Numbers with decimals are floating-point numbers in a file, and come back with this many digits. A file also takes
// larger ones than the column was made for, which no other database does.
std::string ExcessDigits(const ColumnFacts& column, std::string_view number) {
  std::string made;
  // Splits the number at the point: `whole` gets what is before it, and `decimals` keeps the rest.
  std::string_view decimals = PlainNumber(number, made);
  std::string_view whole = TakePart(decimals, ".");
  // Neither the sign nor leading zeros use up digits: "-007" counts as one digit, and "0" as none.
  whole.remove_prefix(std::min(whole.find_first_not_of("-+0"), whole.size()));
  // A column with 0 here has no limit before the point.
  const size_t most = static_cast<size_t>(column.wholeDigits);
  if (most > 0 && whole.size() > most)
    return "The column " + column.name + " takes " + std::to_string(most) +
           " digits before the decimal point, and " + std::string(number) + " has more";
  // Only decimals that the column keeps are counted. With two of them, 12345678901234.56 needs 14
  // + 2 = 16 digits and is refused. With one it needs 15 and fits.
  const size_t kept = std::min(decimals.size(), static_cast<size_t>(column.decimals));
  if (kept == 0 || whole.size() + kept <= kSure) return "";
  return "The column " + column.name + " keeps " + std::to_string(kSure) +
         " digits of a number with decimals, and " + std::string(number) + " has more";
}

// Returns true for a string that a number would show as well, so that nothing is lost when it becomes one: not "007",
// and not "1.50".
bool IsExact(std::string_view number) {
  std::string made;
  // 1 if there is a minus sign, so that the test for zeros starts at the first digit.
  const size_t begin = number.starts_with('-');
  // A zero in front is fine alone or before the point, as in "0" and "0.5", but not in "-07".
  const bool hasZeros = number.substr(begin).starts_with('0') && number.size() > begin + 1 &&
                        number[begin + 1] != '.';
  constexpr size_t kSureOfWhole = 18;
  const size_t digits = static_cast<size_t>(std::ranges::count_if(number, IsDigit));
  // Whole numbers may have 18 digits, those with a point only 15: "1234567890.123456" has 16 and
  // remains a string.
  const size_t most = number.find('.') == number.npos ? kSureOfWhole : kSure;
  // Text that is no number arrives here as an empty string from NumberIn, and fails for having no
  // digits.
  return digits > 0 && digits <= most && !hasZeros && IsPlain(number) &&
         PlainNumber(number, made) == number;
}

// In a column without a type each value tells its own kind, so `value` has to be the literal as
// the database gave it, with its quotes.
bool IsNumber(const Column& column, std::string_view value) {
  return column.IsNumber() ||
         (column.facts.isLiteral && ReadLiteral(value).kind == Literal::Kind::kNumber);
}

}  // namespace

// Overwrites one character with one, so the record keeps its length and positions in it stay
// valid. Separators before `begin` remain.
void HideSeparators(std::string& record, size_t begin, char separator) {
  for (size_t at = begin; (at = record.find(separator, at)) != record.npos;) record[at] = '?';
}

// The options are copied, but the database, the prefix and the arithmetic are only referred to and
// must outlive this object. Through that reference a switch of the decimal sign takes effect at
// the next call.
Conversion::Conversion(const Options& options, int usualTextMax, const Database& database,
                       const Prefix& prefix, const Arithmetic& arithmetic)
    : options_(options), database_(database), prefix_(prefix), arithmetic_(arithmetic) {
  // 0 means that no maximum was given.
  if (options_.textMax == 0) options_.textMax = usualTextMax;
}

// Goes by the type alone and not by the form. Dates count as text if the prefix has plain dates.
ValueKind Conversion::KindOf(const Column& column) const {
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

// --- From values to fields

std::string_view Conversion::FieldText(const Column& column, std::optional<std::string_view> value,
                                       std::string& made, char sign) const {
  // Literals have to be read before they can be shown, and single-precision numbers shortened.
  // NULL and other values go straight to Shown.
  const ColumnFacts& facts = column.facts;
  if (!value || !(facts.isLiteral || facts.isSingle))
    return Shown(column, value, column.IsNumber(), made, sign);
  // A single-precision value that is no literal is a bare number already, and is wrapped as one so
  // that both cases share the code below.
  const Literal literal =
      facts.isLiteral ? ReadLiteral(*value) : Literal{Literal::Kind::kNumber, std::string(*value)};
  const bool isNumber = literal.kind == Literal::Kind::kNumber;
  const std::string whole = facts.isSingle ? ShortSingle(literal.text)
                            : isNumber     ? ShortDouble(literal.text)
                                           : literal.text;
  const std::string_view shown = Shown(column, whole, isNumber || column.IsNumber(), made, sign);
  // `shown` may point into `whole`, which ends with this call, so the result is copied into
  // `made`. Amounts kept as texts were not treated as numbers by Shown, and get their sign here.
  return made = std::string(facts.HasAmountsAsTexts() ? WithSign(shown, sign, made) : shown);
}

// The order of the cases matters. Packed numbers, years and dates come before the test for NULL,
// since they may have a blank form of their own; other columns show NULL as an empty field.
// Numbers return before the cut at the end, so they are never shortened to another number.
std::string_view Conversion::Shown(const Column& column, std::optional<std::string_view> value,
                                   bool isNumber, std::string& made, char sign) const {
  const size_t length = static_cast<size_t>(column.length);
  if (column.form == Form::kPacked)
    return made = PackNumber(value ? PlainNumber(*value, made) : "", length, column.decimals);
  if (column.form == Form::kYear) {
    // NULL and the year 0 both become two blanks.
    const int year = value ? ToInt(value->substr(0, 4)) : 0;
    return made = year > 0 ? PackYear(year) : "  ";
  }
  if (column.facts.type == Type::kDate && value && prefix_.hidesTimes)
    value = value->substr(0, kDateLength);
  // A column of another type may hold days as well, and such a value is shown like a date.
  const bool isDay = column.facts.mayHaveDays && value && BeginsWithDay(*value);
  if (column.facts.IsDate() || isDay)
    return made = DateText(LocalMoment(column, value.value_or(""), made));
  if (!value) return "";
  if (isNumber) {
    const std::string_view text = WithSign(PlainNumber(*value, made), sign, made);
    // Numbers are moved to the right only in columns of a number type: with length 5, "42" becomes
    // "   42". Longer ones stay whole.
    if (!options_.alignsNumbers || !column.IsNumber() || text.size() >= length) return text;
    return made = std::string(length - text.size(), ' ') + std::string(text);
  }
  // The database has hex digits here and the record has the bytes, so `length` counts bytes: half
  // as many as there are digits.
  if (column.form == Form::kHex && column.facts.type == Type::kText)
    return made = HexToBytes(DigitPairs(*value)).substr(0, length);
  if (column.facts.type == Type::kText && !options_.keepsBlanks) *value = TrimRight(*value);
  return value->substr(0, static_cast<size_t>(column.most));
}

std::string Conversion::FieldText(const Column& column, std::optional<std::string_view> value,
                                  char separator) const {
  std::string made;
  std::string text(FieldText(column, value, made));
  // Binary fields end by their length, so a byte that equals the separator does no harm there and
  // has to stay.
  if (!column.IsBinary()) HideSeparators(text, 0, separator);
  return text;
}

// Two prefixes leave out the time of day. Numbers keep the zeros that the database shows.
std::string_view Conversion::AnswerText(const ColumnFacts& column, std::string_view value,
                                        char separator, std::string& made) const {
  // Holds the text of a literal until the end of this call. `value` may point to it, so it is
  // copied into `made` before the return.
  std::string plain;
  bool isNumber = column.type == Type::kNumber, isBytes = column.type == Type::kBytes;
  if (column.isLiteral) {
    const Literal literal = ReadLiteral(value);
    isNumber = literal.kind == Literal::Kind::kNumber;
    isBytes = literal.kind == Literal::Kind::kBytes;
    value = plain = isNumber ? ShortDouble(literal.text) : literal.text;
  }
  if (column.HasAmountsAsTexts() && IsNumber(value)) isNumber = true;
  value = value.substr(0, static_cast<size_t>(options_.textMax));
  // Slashes always leave out the time. A prefix that hides times does so only for columns without
  // decimals.
  const bool isDay = prefix_.hasSlashes || (prefix_.hidesTimes && column.decimals == 0);
  // A hyphen at position 4 means that a year comes first, which leaves out times alone and words.
  // With slashes, "2024-01-15 10:11:12" becomes "2024/01/15".
  if (column.IsDate() && isDay && value.find('-') == 4) {
    made = value.substr(0, kDateLength);
    if (prefix_.hasSlashes) std::ranges::replace(made, '-', '/');
    value = made;
  } else if (isNumber) {
    // Plain digits skip PlainNumber and keep their zeros, so "1.50" stays. Only numbers with an
    // exponent or a plus sign are rewritten.
    value = WithSign(IsPlain(value) ? value : PlainNumber(value, made), Sign(), made);
  }
  const bool hasSeparators = !isBytes && value.find(separator) != value.npos;
  // `value` may already point into `made`, which is why a temporary string is made first.
  if (column.isLiteral || hasSeparators) value = made = std::string(value);
  // `value` still points into `made` and sees the change, since the length stays the same.
  if (hasSeparators) HideSeparators(made, 0, separator);
  return options_.keepsBlanks ? value : TrimRight(value);
}

// --- And back

// Returns the number with a point, which WRITE takes as well: lists of fields have it in every country, and so have
// strings that were read before '!D' was switched. Empty if the text is no number.
std::string Conversion::NumberIn(std::string_view text) const {
  // With a comma as the sign, "1,5" and "1.5" both give "1.5", while "1.234,5" becomes "1.234.5"
  // and is no number.
  std::string number(text);
  std::ranges::replace(number, Sign(), '.');
  return IsNumber(number) ? number : "";
}

// The steps depend on their order: packed fields are taken before anything is trimmed, since their
// bytes may look like blanks or zeros. Then filling is removed, empty fields are settled, and only
// what is left is converted by form and type.
Value Conversion::ToValue(const Column& column, std::string_view text, Bound bound) const {
  if (column.form == Form::kPacked) return UnpackNumber(text, column.decimals);
  const bool isBytes = column.facts.type == Type::kBytes || column.form == Form::kHex;
  if (column.facts.isBits) {  // programs may have the bytes, too
    const std::string_view plain = TrimLeft(TrimRight(text));
    // Text that reads as a number counts as one; other bytes are read as one number if they fit
    // into 64 bits. Longer ones go on to the checks below.
    const bool isNumber = plain.empty() || !NumberIn(plain).empty();
    if (!isNumber && plain.size() <= sizeof(uint64_t)) return std::to_string(ReadBigField(plain));
  }
  if (!isBytes) {
    text = TrimRight(text, '\0');
    // Blanks at the end remain only in text columns, and only if empty texts are written: there a
    // blank string differs from an empty one.
    if (!options_.writesEmptyTexts || column.facts.type != Type::kText) text = TrimRight(text);
    if (text.find('\0') != text.npos)
      Fail(Error::ValueKind);  // databases would cut the value there
  }
  if (column.facts.type != Type::kText && !isBytes) text = TrimLeft(text);
  if (text.empty()) {
    // An empty field is NULL where the table takes it. Otherwise numbers become 0 and texts an
    // empty string, which texts also do if the options ask for it.
    if (column.IsNumber() && !column.takesNull) return "0";
    const bool isEmpty = options_.writesEmptyTexts || !column.takesNull;
    return column.facts.type == Type::kText && isEmpty ? EmptyString(column) : std::nullopt;
  }
  if (column.form == Form::kYear) {
    if (text.size() != kYearLength) Fail(Error::ValueKind);
    return ZeroPadded(UnpackYear(text), 4);
  }
  if (column.facts.IsDate()) return DateValue(column, text, bound);
  if (column.IsNumber()) {
    std::string number = NumberIn(text);
    if (!number.empty()) return number;
    // No number, but perhaps a day. A copy of the column with a date type takes it through
    // DateValue, which returns a value or throws, so `day` is never NULL.
    if (!column.facts.mayHaveDays) Fail(Error::ValueKind);
    Column days = column;
    days.facts.type = Type::kDate;
    const Value day = DateValue(days, text, bound);
    return column.facts.isLiteral ? InQuotes(day->text) : day;
  }
  if (column.form == Form::kHex && column.facts.type == Type::kText) return BytesToHex(text);
  if (!column.facts.isLiteral) return std::string(text);
  const std::string number = NumberIn(text);
  // In a column without a type, "12" is stored as a number but "007" as a string, since a number
  // would lose its zeros. With a comma as the sign, "1,50" is stored as the string "1.50".
  return IsExact(number) ? number : InQuotes(number.empty() ? text : number);
}

// ToValue decides by the text alone and would turn the string '7' into the number 8 when a program
// writes "8". Here the old value decides: '7' becomes '8', and a number stays one even for "008".
Value Conversion::Changed(const Column& column, std::string_view text,
                          std::optional<std::string_view> before) const {
  Value value = ToValue(column, text);
  if (!value || !before || !column.facts.isLiteral || column.IsNumber()) return value;
  std::string number = NumberIn(TrimRight(text));
  if (number.empty()) return value;
  return IsNumber(column, *before) ? number : InQuotes(number);
}

// Where ToValue gives NULL, BlankPart may still put an empty string, so that the search can find
// rows that have one.
Value Conversion::ToKeyValue(const Column& column, std::string_view text, Bound bound) const {
  const Value value = ToValue(column, column.IsPlainText() ? TrimRight(text) : text, bound);
  return value ? value : BlankPart(column);
}

// KEY( may have returned the part before '!D' was switched: a number may have either sign there.
Value Conversion::FromKey(const Column& column, std::string_view part, Bound bound) const {
  // Replaces the country's sign even if it isn't in force now. A point needs no change.
  std::string number(TrimRight(part));
  std::ranges::replace(number, arithmetic_.point, '.');
  if (column.facts.isLiteral && !column.IsNumber() && IsExact(number)) return number;
  // Packed and other special forms go on as they came, since their bytes must not be changed as
  // text.
  if (!column.IsNumber() || column.form != Form::kUsual) return ToKeyValue(column, part, bound);
  // Drops zeros in front but keeps the last digit before the end or the point: "00042" gives "42",
  // "000" gives "0" and "00.5" gives "0.5".
  size_t zeros = 0;
  while (zeros + 1 < number.size() && number[zeros] == '0' && number[zeros + 1] != '.') ++zeros;
  return ToKeyValue(column, std::string_view(number).substr(zeros), bound);
}

// If a column always has a value, or if nobody can tell, this is an empty string.
Value Conversion::BlankPart(const Column& column) const {
  // Asks the facts, while ToValue asks the column itself, so a search can use an empty string
  // where a write would store NULL.
  const bool isEmpty = !column.facts.takesNull || options_.writesEmptyTexts;
  return column.facts.type == Type::kText && isEmpty ? EmptyString(column) : std::nullopt;
}

Value Conversion::EmptyString(const Column& column) {
  // Values of such columns are literals, so the empty string needs its quotes.
  return column.facts.isLiteral ? InQuotes("") : "";
}

Value Conversion::LastAlike(const Column& column, const Value& value) const {
  // Only then can NULL and an empty string stand in the same column and look alike in a key.
  const bool mayBeEmpty =
      column.facts.takesNull && column.facts.isString && column.facts.type == Type::kText;
  if (!value) return mayBeEmpty ? LastAlike(column, EmptyString(column)) : value;
  // If the database doesn't count blanks, the value already equals all strings that look like it.
  if (value->form != Content::Form::kBytes || !column.IsPlainText() || !column.facts.countsBlanks)
    return value;
  const auto fill = [&column](std::string_view text) {
    // Some columns have room for gigabytes, and those without a limit have size 0.
    constexpr int64_t kMost = 4096;
    // A column of size 20 is filled up to 20 characters, one of size 5000 up to 4096, and one
    // without a limit up to 127, or to its length in the key if that is more.
    const int64_t size =
        column.facts.size > 0 ? std::min(column.facts.size, kMost) : kLongestSegment;
    const auto room = static_cast<size_t>(std::max<int64_t>(column.length, size));
    return PadRight(text, std::max(text.size(), room));
  };
  if (!column.facts.isLiteral) return fill(value->text);
  // Blanks go inside the quotes. Numbers and bytes have none to add.
  const Literal literal = ReadLiteral(value->text);
  return literal.kind == Literal::Kind::kText ? InQuotes(fill(literal.text)) : value;
}

std::string Conversion::Excess(const Column& column, const Value& value) const {
  // Size 0 means that there is no limit, and NULL always fits.
  if (!database_.isFile || column.facts.size < 1 || !value) return "";
  if (column.IsNumber()) return ExcessDigits(column.facts, value->text);
  // Blanks at the end don't count: "abc" with ten of them fits into three characters.
  const size_t most = static_cast<size_t>(column.facts.size),
               size = TrimRight(value->Bytes()).size();
  if (column.facts.IsDate() || size <= most) return "";
  return "The column " + column.name + " takes " + std::to_string(most) +
         " characters, and the string has " + std::to_string(size);
}

// --- What has stayed as it was

bool Conversion::IsAsGiven(const Column& column, std::string_view field,
                           std::optional<std::string_view> value, char separator) const {
  // The stored value goes the same way as when the record was read, so an untouched field matches,
  // even where the value had been cut or had its separators replaced.
  const std::string given = FieldText(column, value, separator);
  // The field may come with or without its filling.
  if (column.IsFilledUp()) return field == given || field == WithoutFilling(given);
  if (column.form == Form::kHex) return TrimRight(field, '\0') == TrimRight(given, '\0');
  if (column.IsBinary()) return field == given;
  // Leading blanks count in strings: " A" is not "A".
  const bool isText = column.facts.type == Type::kText;
  // Numbers may be aligned to the right, so blanks on both sides are ignored for all types but
  // text.
  const auto trimmed = [isText](std::string_view text) {
    return TrimRight(isText ? text : TrimLeft(text));
  };
  const std::string_view text = trimmed(field), before = trimmed(given);
  const bool mayBeNumber = value && (IsNumber(column, *value) || column.facts.HasAmountsAsTexts());
  if (text == before || !mayBeNumber) return text == before;
  std::string made;
  // The record may have been read with the country's sign, before it was switched off.
  if (text == trimmed(FieldText(column, value, made, arithmetic_.point))) return true;
  // Numbers of programs have fewer digits than those of some databases.
  const Arithmetic plain;
  // At last the amounts are compared, so "1.5" matches 1.50. Text that can't be parsed counts as
  // changed.
  vlt::Number number, was;
  const std::string written = NumberIn(text);
  return !written.empty() && ParseNumber(plain, written, number) &&
         ParseNumber(plain, NumberIn(before), was) && Compare(Arithmetic(), number, was) == 0;
}

bool Conversion::IsZero(const Column& column, std::string_view field) const {
  if (!column.IsNumber()) return false;
  // An empty field is zero only if the column doesn't take NULL, because ToValue gives "0" there.
  // Text that is no number throws.
  const Value number = ToValue(column, field);
  return number && number->text.find_first_not_of("+-.0") == std::string::npos;
}

}  // namespace vlt::sql
