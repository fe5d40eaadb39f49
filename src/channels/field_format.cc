#include "channels/field_format.h"

#include <algorithm>
#include <optional>

#include "base/bytes.h"
#include "base/number_field.h"
#include "base/number_text.h"
#include "base/tagged_field.h"
#include "base/text.h"
#include "channels/channel.h"
#include "channels/state.h"
#include "core/text_style.h"

namespace vlt {
namespace {

constexpr int kMostPlaces = 20;
constexpr int kMostReadBinary = 6;
constexpr int kMostWrittenBinary = 8;
constexpr int kMostWidth = 4096;

enum class Code : uint8_t {
  kSignedBinary = static_cast<uint8_t>(Token::FnBin),
  kText = static_cast<uint8_t>(Token::FnChr),
  kPicture = static_cast<uint8_t>(Token::FnDec),
  kBinary = static_cast<uint8_t>(Token::FnInt),
  kRawText = static_cast<uint8_t>(Token::FnLen),
  kDigits = static_cast<uint8_t>(Token::FnNum),
  kSignedDigits = static_cast<uint8_t>(Token::FnSgn),
  kQuoted = static_cast<uint8_t>(Token::FnStr),
};

// :[CODE(length, decimals, SIZ=..., SEP=...)]
struct Format {
  Code code;
  std::optional<int> length;
  int terminator = -1;  // the character that ends the field, instead of a length
  int places = 0;       // decimal places without a point in the field
  int separator = -1;   // SEP=: may end the field before its length
};

Format ReadFormat(Interpreter& in, Cursor& c, const Request& request, int leastLength) {
  Format format{static_cast<Code>(c.Byte())};
  Value length = c.Any();
  if (!length.IsText()) {
    format.length = ToInt32(length.number);
    if (*format.length < leastLength) RaiseError(in, Error::Range);
  } else if (!length.text.empty()) {
    format.terminator = static_cast<uint8_t>(length.text[0]);
  }
  if (c.Accept(Token::Comma)) format.places = c.Integer(0, kMostPlaces);
  if (c.Accept(Token::OptSiz)) {
    int width = c.Integer(0, kMostWidth);
    if (leastLength > 0) format.length = width;
    if (c.Accept(Token::Comma)) format.places = c.Integer(0, kMostPlaces);
  }
  if (c.Accept(Token::OptSep)) {
    std::string_view text = c.Text();
    format.separator = text.empty() ? request.separator : static_cast<uint8_t>(text[0]);
  }
  c.Expect(Token::CloseSubscript);
  return format;
}

size_t FindByte(std::string_view text, int byte) {
  return byte < 0 ? text.npos : text.find(static_cast<char>(byte));
}

// Reads a big-endian number of `length` bytes. If the record is too short for its last bytes, they repeat the sign.
int64_t BinaryValue(std::string_view bytes, int length, bool isSigned) {
  const bool negative = isSigned && !bytes.empty() && static_cast<signed char>(bytes[0]) < 0;
  uint64_t value = negative ? ~uint64_t{0} : 0;
  for (int i = 0; i < length; ++i)
    value = value << 8 | (static_cast<size_t>(i) < bytes.size() ? static_cast<uint8_t>(bytes[i])
                          : negative                            ? 0xFF
                                                                : 0);
  return static_cast<int64_t>(value);
}

// Takes a quoted string off the front of the record: "text" with each quote in it doubled, up to a quote and the
// terminator. The record continues after them.
std::string_view TakeQuoted(Interpreter& in, std::string_view& record, int terminator) {
  char* text = in.scratch.Allocate(record.size());
  char* to = text;
  size_t i = 1;
  for (; i < record.size(); ++i) {
    if (record[i] != '"') {
      *to++ = record[i];
      continue;
    }
    if (++i == record.size()) break;
    if (static_cast<uint8_t>(record[i]) == terminator) {
      ++i;
      break;
    }
    *to++ = record[i];
  }
  record.remove_prefix(std::min(i, record.size()));
  return {text, static_cast<size_t>(to - text)};
}

// The decimal point of such a field is "." in every country. If numbers are read with another one, it is replaced.
std::string_view WithLocalPoint(Interpreter& in, std::string_view field) {
  const Arithmetic& a = in.arithmetic;
  const size_t point = field.find('.');
  if (!a.localText || point == field.npos || field.find('.', point + 1) != field.npos ||
      field.find(a.point) != field.npos)
    return field;
  std::string text(field);
  text[point] = a.point;
  return in.scratch.Copy(text);
}

Value TakeFormatted(Interpreter& in, Cursor& c, const Request& request, std::string_view rest,
                    std::string_view& record) {
  const Format format = ReadFormat(in, c, request, 0);
  if (format.code == Code::kQuoted && record.starts_with('"'))
    return TakeQuoted(in, record, format.terminator);

  const size_t separator = FindByte(record, format.separator);
  const size_t end =
      format.length ? static_cast<size_t>(*format.length) : FindByte(record, format.terminator);
  std::string_view field = record.substr(0, std::min({separator, end, record.size()}));
  const bool ended = field.size() < record.size() &&
                     (field.size() == separator || (!format.length && field.size() == end));
  const size_t available = field.size() + (ended ? 1 : 0);

  Value value;
  switch (format.code) {
    case Code::kSignedBinary:
    case Code::kBinary: {
      const int length =
          format.length.value_or(static_cast<int>(std::min<size_t>(field.size(), 7)));
      if (length > kMostReadBinary) RaiseError(in, Error::Length);
      if (field.size() == record.size()) field = rest.substr(0, static_cast<size_t>(length));
      value = vlt::Number(BinaryValue(field, length, format.code == Code::kSignedBinary),
                          format.places);
      break;
    }
    case Code::kSignedDigits:
      if (format.length && *format.length < 1) RaiseError(in, Error::Length);
      [[fallthrough]];
    case Code::kDigits: {
      vlt::Number number = NumberFromField(in, field);
      number.scale = static_cast<int8_t>(number.scale + format.places);
      value = number;
      break;
    }
    case Code::kPicture:
      value = WithLocalPoint(in, TrimRight(field));
      break;
    case Code::kText:
    case Code::kQuoted:
      value = TrimRight(field);
      break;
    case Code::kRawText:
      value = field;
      break;
    default:
      RaiseError(in, Error::Code);
  }
  record.remove_prefix(available);
  return value;
}

size_t ByteFieldLength(const Request& request, std::string_view before) {
  const Channel* channel = request.channel;
  return channel && channel->hasByteFields ? channel->ByteFieldLength(before) : 0;
}

}  // namespace

Value TakeField(Interpreter& in, Cursor& c, const Request& request, std::string_view whole,
                std::string_view& record) {
  const auto at = static_cast<size_t>(record.data() - whole.data());
  if (c.Accept(Token::ColonSubscript)) [[unlikely]]
    return TakeFormatted(in, c, request, whole.substr(at), record);
  if (request.separator < 0) {
    std::string_view rest = whole.substr(at);
    const TaggedField field = TakeTaggedField(rest);
    record.remove_prefix(std::min(whole.size() - at - rest.size(), record.size()));
    return field.isNumber ? Value(field.number) : Value(field.text);
  }
  const size_t bytes = ByteFieldLength(request, whole.substr(0, at));
  const size_t end = bytes ? bytes : FindByte(record, request.separator);
  std::string_view field = record.substr(0, end);
  record.remove_prefix(end >= record.size() ? record.size() : end + 1);
  return field;
}

int ReadSeparator(Cursor& c) {
  if (c.Accept(Token::Star)) return -1;
  std::string_view text = c.Text();
  return text.empty() ? -1 : static_cast<uint8_t>(text[0]);
}

vlt::Number NumberFromField(Interpreter& in, std::string_view text, const Variable* into) {
  constexpr size_t kMostShown = 40;
  vlt::Number number;
  if (ReadStoredNumber(in.arithmetic, text, number)) return number;
  if (!into || into->name.empty() || in.level->program->isProtected) RaiseNoNumber(in, text);
  RaiseErrorWithHint(in, Error::ValueKind,
                     '"' + std::string(text.substr(0, kMostShown)) +
                         "\" is not a number and can't be stored in " + into->name);
}

std::string_view TextOfNumber(Interpreter& in, Cursor& c, vlt::Number number) {
  if (!c.Accept(Token::Colon)) return NumberText(in, number);
  std::string_view mask = c.Text();
  std::string text;
  if (!c.At(Token::OptErr)) {
    if (!FormatNumber(in.arithmetic, TextStyle(in), number, mask, text))
      RaiseMaskMismatch(in, NumberText(in, number), mask);
  } else if (!FormatNumberMask(in.arithmetic, number, mask, text)) {
    // The item's own branch takes precedence over what the parameters say of numbers that don't fit.
    c.ErrClause();
    RaiseMaskMismatch(in, NumberText(in, number), mask);
  }
  return in.scratch.Copy(text);
}

// Writing
// ------------------------------------------------------------------------------------------------

namespace {

std::string DigitsOf(int64_t value) {
  return std::to_string(value < 0 ? -static_cast<uint64_t>(value) : static_cast<uint64_t>(value));
}

void AppendDigits(const std::string& digits, int width, std::string& record) {
  const size_t length = static_cast<size_t>(width);
  if (digits.size() < length)
    record.append(length - digits.size(), '0').append(digits);
  else
    record.append(digits, digits.size() - length);
}

// A number that loses digits would be read as another one.
[[noreturn]] void RaiseNoRoom(Interpreter& in, Cursor item, std::string_view number,
                              const std::string& why) {
  const bool isVariable = item.At(Token::NumberName) || item.At(Token::StringName);
  const std::string field = isVariable ? item.Name().name : "its field";
  RaiseErrorWithHint(in, Error::Mask,
                     std::string(number) + " does not fit into " + field + ": " + why);
}

[[noreturn]] void RaiseNoRoom(Interpreter& in, const Cursor& item, vlt::Number number, int width) {
  RaiseNoRoom(in, item, NumberText(in, number), "it has " + std::to_string(width) + " characters");
}

// Appends the number with its point, as wide as the field: "-###0.00".
void AppendPicture(Interpreter& in, const Cursor& item, vlt::Number number, int width, int places,
                   std::string& record) {
  std::string mask = "-";
  const int whole = width - 1 - (places ? places + 1 : 0);
  if (whole > 1) mask.append(static_cast<size_t>(whole - 1), '#');
  if (whole > 0) mask += '0';
  if (places) mask.append(".").append(static_cast<size_t>(places), '0');
  const size_t start = record.size();
  if (!FormatNumberMask(in.arithmetic, number, mask, record)) RaiseNoRoom(in, item, number, width);
  std::replace(record.begin() + static_cast<ptrdiff_t>(start), record.end(), in.arithmetic.point,
               '.');
}

// Returns the number as a string, with as many of its decimals as fit into the field.
std::string_view FittingText(Interpreter& in, const Cursor& item, vlt::Number number, int width) {
  std::string_view text = NumberText(in, number);
  for (int places = std::min<int>(number.scale, width); text.size() > static_cast<size_t>(width);
       --places) {
    if (places < 0) RaiseNoRoom(in, item, number, width);
    text = NumberText(in, ScaleNumber(number, places, ScaleMode::kRound));
  }
  return text;
}

void AppendText(std::string_view text, std::optional<int> length, bool toTheRight,
                std::string& record) {
  const size_t width = length ? static_cast<size_t>(*length) : text.size();
  text = text.substr(0, width);
  if (toTheRight) record.append(width - text.size(), ' ');
  record += text;
  if (!toTheRight) record.append(width - text.size(), ' ');
}

// Appends the lowest bytes of the number. A number below 0 may stand in an unsigned field, too: -1 sets all bits.
void AppendBinary(Interpreter& in, const Cursor& item, int64_t number, int length, bool isSigned,
                  std::string& record) {
  const auto fits = [&](bool withSign) {
    const int bits = 8 * length - (withSign || number < 0);
    return bits >= 63 || (number < 0 ? ~number : number) >> bits == 0;
  };
  if (!fits(isSigned)) {
    const std::string size = std::to_string(length);
    const std::string other = (StateOf(in).fieldsInHand ? "U(" : "INT(") + size + ") holds it";
    RaiseNoRoom(in, item, std::to_string(number),
                isSigned && fits(false) ? other : "it has " + size + " bytes");
  }
  char bytes[kMostWrittenBinary];
  WriteBigField(bytes, length, static_cast<uint64_t>(number));
  record.append(bytes, static_cast<size_t>(length));
}

// Returns the room of a field that may contain any bytes, see Channel::ByteFieldLength.
size_t RoomForBytes(Interpreter& in, const Request& request, std::string_view record,
                    std::string_view bytes) {
  const size_t room = ByteFieldLength(request, record);
  if (room && TrimRight(bytes, '\0').size() > room)
    RaiseErrorWithSystemText(in, Error::SystemCall,
                             "The record has room for " + std::to_string(room) +
                                 " bytes there, not " + std::to_string(bytes.size()));
  return room;
}

void AppendFormatted(Interpreter& in, Cursor& c, const Cursor& item, const Request& request,
                     Value value, std::string& record) {
  const bool isNumber = !value.IsText();
  const Format format = ReadFormat(in, c, request, 1);
  auto needLength = [&](int least, int most) {
    if (!format.length || *format.length < least || *format.length > most)
      RaiseError(in, Error::Length);
    return *format.length;
  };
  auto whole = [&] {  // the value as an integer, which includes the decimals that the field holds
    vlt::Number number = isNumber ? value.number : NumberFromField(in, value.text);
    for (int i = 0; i < format.places; ++i) number = Multiply(in.arithmetic, number, 10);
    return ToInt64(TruncateForStore(number));
  };
  int end = format.terminator;
  switch (format.code) {
    case Code::kSignedBinary:
    case Code::kBinary: {
      const int length = needLength(1, kMostWrittenBinary);
      AppendBinary(in, item, whole(), length, format.code == Code::kSignedBinary, record);
      break;
    }
    case Code::kDigits: {
      const std::string digits = DigitsOf(whole());
      AppendDigits(digits, format.length.value_or(static_cast<int>(digits.size())), record);
      if (format.separator >= 0) end = format.separator;
      break;
    }
    case Code::kSignedDigits: {
      const int length = needLength(2, kMostWidth);
      const int64_t number = whole();
      const std::string digits = DigitsOf(number);
      if (digits.size() >= static_cast<size_t>(length))
        RaiseNoRoom(in, item, isNumber ? value.number : NumberFromField(in, value.text), length);
      AppendDigits(digits, length - 1, record);
      record += number < 0 ? '-' : '+';
      if (format.separator >= 0) end = format.separator;
      break;
    }
    case Code::kPicture:
      AppendPicture(in, item, isNumber ? value.number : NumberFromField(in, value.text),
                    needLength(1, kMostWidth), format.places, record);
      break;
    case Code::kQuoted:
      if (isNumber)
        record += TextOfNumber(in, c, value.number);
      else
        record += QuoteBasicString(value.text);
      break;
    case Code::kText:
    case Code::kRawText:
      if (!isNumber) RoomForBytes(in, request, record, value.text);
      if (isNumber)
        value.text = format.length && !c.At(Token::Colon)
                         ? FittingText(in, item, value.number, *format.length)
                         : TextOfNumber(in, c, value.number);
      AppendText(value.text, format.length, isNumber, record);
      break;
    default:
      RaiseError(in, Error::Code);
  }
  if (end >= 0) record += static_cast<char>(end);
}

}  // namespace

void AppendField(Interpreter& in, Cursor& c, const uint8_t* item, const Request& request,
                 const Value& value, std::string& record) {
  if (c.Accept(Token::ColonSubscript)) [[unlikely]]
    return AppendFormatted(in, c, Cursor(in, c.InLine(), item), request, value, record);
  if (request.separator == -1) {
    if (value.IsText())
      AppendTaggedField(record, value.text);
    else
      AppendTaggedField(record, value.number);
    return;
  }
  if (value.IsText()) {
    const size_t begin = record.size(), bytes = RoomForBytes(in, request, record, value.text);
    record += value.text;
    if (bytes) record.resize(begin + bytes);
  } else if (ByteFieldLength(request, record)) {
    RaiseErrorWithHint(
        in, Error::ValueKind,
        "The record has bytes there: give the number a format, such as A:[INT(4)],*");
  } else if (c.At(Token::Colon)) {
    record += TextOfNumber(in, c, value.number);
  } else {
    char text[kMostNumberText];
    record.append(text, WriteNumber(in.arithmetic, TextStyle(in), value.number, text));
  }
  if (request.separator >= 0) record += static_cast<char>(request.separator);
}

}  // namespace vlt
