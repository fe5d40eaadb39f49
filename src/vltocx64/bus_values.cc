/*
 * Converts between the values of components and the typed contents of D-Bus messages. Reader
 * follows the types found in the message and calls itself for what is inside containers. Writer
 * follows the type that the receiver expects, and fits the value to it or throws a Failure with
 * the number of the parameter. Both work at the current position of the message, so a container
 * that was entered or opened must be left or closed before the next value. A null path or a
 * dictionary with text keys that Reader has produced can be written again by Writer.
 */
#include "vltocx64/bus_values.h"

#include <charconv>
#include <cmath>
#include <cstring>

#include "base/encoding.h"
#include "base/text.h"
#include "vltocx64/bus_object.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/type_names.h"

namespace vlt::ocx {

// Reading
// ------------------------------------------------------------------------------------------------

namespace {

void Check(int result) {
  if (result < 0) throw Failure{kWrongType, "The answer cannot be read"};
}

// Use one Reader for all values of a message, since its count limits them together.
class Reader {
 public:
  Reader(Bus& bus, sd_bus_message& message) : bus_(bus), message_(message) {}

  Variant Read() {
    char type = 0;
    const char* inner = nullptr;
    Check(sd_bus_message_peek_type(&message_, &type, &inner));
    // Containers and the values inside them all count, at any depth, so neither a long list nor
    // deep nesting gets around the limit.
    if (++count_ > VariantArray::kMost) throw Failure{kTooLarge};
    switch (type) {
      case 'y':
        return {VariantType::kByte, Number(Basic<uint8_t>(type))};
      case 'b':
        // The library stores a boolean as an int, so reading into a bool would write past it.
        return Variant::Boolean(Basic<int>(type) != 0);
      case 'n':
        return {VariantType::kShort, Number(Basic<int16_t>(type))};
      case 'q':
        return Variant::Integer(Basic<uint16_t>(type));
      case 'i':
        return Variant::Integer(Basic<int32_t>(type));
      case 'u':
        return Variant::Integer(Basic<uint32_t>(type));
      case 'x':
        return Variant::Integer(Basic<int64_t>(type));
      case 't': {
        const auto number = Basic<uint64_t>(type);
        if (number <= INT64_MAX) return Variant::Integer(static_cast<int64_t>(number));
        return Variant::Text(std::to_string(number));  // no number type here keeps all its digits
      }
      case 'd': {
        const auto real = Basic<double>(type);
        if (!std::isfinite(real)) throw Failure{kTooLarge, "A value is infinite or no number"};
        return {VariantType::kDouble, real};
      }
      case 's':
      case 'g':
        return Variant::TextFromUtf8(Basic<const char*>(type));
      case 'o':
        return ObjectAt(Basic<const char*>(type));
      case 'v': {
        Enter(type, inner);
        Variant value = Read();
        Leave();
        return value;
      }
      case 'a':
        // The order matters: bytes are taken as one block instead of value by value, and
        // dictionaries with string keys become records. Other dictionaries, such as those with
        // paths as keys, become lists of pairs through the case of 'e'.
        if (!std::strcmp(inner, "y")) return Bytes();
        if (inner[0] == '{' && inner[1] == 's') return Record(inner);
        return List(type, inner);
      case 'r':
      case 'e':
        return List(type, inner);
      default:  // open files, which programs can't take over
        throw Failure{kWrongType};
    }
  }

  bool IsAtEnd() {
    const int end = sd_bus_message_at_end(&message_, false);
    Check(end);
    return end > 0;
  }

 private:
  template <typename T>
  T Basic(char type) {
    T value{};
    Check(sd_bus_message_read_basic(&message_, type, &value));
    return value;
  }
  void Enter(char type, const char* inner) {
    Check(sd_bus_message_enter_container(&message_, type, inner));
  }
  void Leave() { Check(sd_bus_message_exit_container(&message_)); }

  Variant ObjectAt(const std::string& path) {
    // D-Bus has no null object, and the root path stands for it here. Writer turns a 0 back into
    // this path.
    if (path == "/") return Variant::Integer(0);
    // The address uses the unique name of the sender, so the object stays tied to the program that
    // sent it, even if the service changes hands.
    return Variant::Object(
        ComponentAt(bus_, {TextOrEmpty(sd_bus_message_get_sender(&message_)), path}));
  }

  Variant Bytes() {
    const void* bytes = nullptr;
    size_t size = 0;
    Check(sd_bus_message_read_array(&message_, 'y', &bytes, &size));
    return ListOfBytes({static_cast<const char*>(bytes), size});
  }

  Variant List(char type, const char* inner) {
    std::vector<Variant> items;
    Enter(type, inner);
    while (!IsAtEnd()) items.push_back(Read());
    Leave();
    return ListOf(std::move(items));
  }

  Variant Record(const std::string& entry) {
    Variant value(VariantType::kRecord);
    value.record = std::make_shared<VariantRecord>();
    // The full type is kept so that OwnType can send the record back as it came, for example as
    // a{si} and not as a{sv}.
    value.record->type = "a" + entry;
    Enter('a', entry.c_str());
    while (!IsAtEnd()) {
      // Without its braces, {sv} gives sv, the form in which the library wants the contents of an
      // entry.
      Enter('e', entry.substr(1, entry.size() - 2).c_str());
      const std::string name = FromUtf8(Basic<const char*>('s'));
      value.record->fields.emplace_back(name, Read());
      Leave();
    }
    Leave();
    return value;
  }

  Bus& bus_;
  sd_bus_message& message_;
  int64_t count_ = 0;
};

}  // namespace

Variant ReadValue(Bus& bus, sd_bus_message& message) {
  return Reader(bus, message).Read();
}

Variant ReadValues(Bus& bus, sd_bus_message& message) {
  Reader reader(bus, message);
  std::vector<Variant> values;
  while (!reader.IsAtEnd()) values.push_back(reader.Read());
  // No value gives an empty one, and a single value is returned as it is. Only several are put
  // into a list, so two numbers arrive as a list of two.
  if (values.empty()) return {};
  return values.size() == 1 ? values[0] : ListOf(std::move(values));
}

// Writing
// ------------------------------------------------------------------------------------------------

namespace {

using Wide = __int128;  // whole numbers on the bus have 64 bits, signed or unsigned

class Writer {
 public:
  Writer(Bus& bus, sd_bus_message& message, int parameter)
      : bus_(bus), message_(message), parameter_(parameter) {}

  void Append(std::string_view type, const Variant& value) {
    if (type.empty()) Refuse();
    switch (type[0]) {
      case 'y':
        return Whole<uint8_t>(type[0], value);
      case 'n':
        return Whole<int16_t>(type[0], value);
      case 'q':
        return Whole<uint16_t>(type[0], value);
      case 'i':
        return Whole<int32_t>(type[0], value);
      case 'u':
        return Whole<uint32_t>(type[0], value);
      case 'x':
        return Whole<int64_t>(type[0], value);
      case 't':
        return Whole<uint64_t>(type[0], value);
      case 'b': {
        // The library reads a boolean through a pointer to int, so a bool would be too small.
        const int truth = IsTrue(value);
        return Basic('b', &truth);
      }
      case 'd':
      case 'D': {
        const double real = Real(value);
        return Basic('d', &real);
      }
      case 's':
      case 'g':
        return Text(type[0], value);
      case 'o':
        return Path(value);
      case 'v': {
        // A variant has no declared type for its content, so the value decides, and its type must
        // be known before the container is opened.
        const std::string own = OwnType(value);
        Open('v', own);
        Append(own, value);
        return Close();
      }
      case 'a':
        return Array(std::string(type.substr(1)), value);
      case '(':
      case '{':
        return Structure(type, value);
      default:
        Refuse();
    }
  }

 private:
  [[noreturn]] void Refuse() const { throw Failure{kWrongType, "", "", parameter_}; }
  void Check(int result) const {
    if (result < 0) Refuse();
  }
  void Basic(char type, const void* value) {
    Check(sd_bus_message_append_basic(&message_, type, value));
  }
  void Open(char type, const std::string& inner) {
    Check(sd_bus_message_open_container(&message_, type, inner.c_str()));
  }
  void Close() { Check(sd_bus_message_close_container(&message_)); }

  double Real(const Variant& value) const {
    const std::optional<double> real = ToReal(value);
    if (!real) Refuse();
    return *real;
  }

  template <typename T>
  static std::optional<T> Parse(const std::string& text) {
    const char* const end = text.data() + text.size();
    T whole = 0;
    const auto [last, failed] = std::from_chars(text.data(), end, whole);
    // The whole text has to be a number that fits. "12 " leaves a character over and 300 overflows
    // a byte, and both give no result.
    return failed == std::errc() && last == end ? std::optional(whole) : std::nullopt;
  }

  // Whole numbers stay away from double where possible, because it keeps only 53 bits. The text
  // 18446744073709551615 is exact as uint64_t, but as a double it would become one more and no
  // longer fit.
  Wide WholeNumber(const Variant& value) const {
    if (value.IsEmpty()) return 0;
    if (value.object || value.array || value.record) Refuse();
    if (value.type == VariantType::kText) {  // it may have more digits than a double keeps
      const std::string text = BytesOf(value);
      if (const auto whole = Parse<int64_t>(text)) return *whole;
      if (const auto natural = Parse<uint64_t>(text)) return *natural;
    } else if (!value.HasReal() && !value.number.scale) {
      return value.number.mantissa;
    }
    const double real = Real(value);
    // Fractions and NaN fail the first test, infinity the second. The limit lies just above the
    // largest 64-bit number, about 1.8e19, and keeps the cast below defined. Whole checks the
    // exact range.
    if (real != std::floor(real) || std::abs(real) >= 2e19) Refuse();
    return static_cast<Wide>(real);
  }

  template <typename T>
  void Whole(char type, const Variant& value) {
    const Wide number = WholeNumber(value);
    // Narrowing and widening again shows whether the number fits: 300 as uint8_t becomes 44, and
    // -1 becomes 255, so both are refused and not sent altered.
    const auto fitted = static_cast<T>(number);
    if (static_cast<Wide>(fitted) != number) Refuse();
    Basic(type, &fitted);
  }

  static bool IsTrue(const Variant& value) {
    // A value that can't be converted to a number counts as true. For text, only the empty one, 0,
    // no and false are false, so "0.0" is true.
    if (value.type != VariantType::kText) return ToReal(value).value_or(1) != 0;
    const std::string text = BytesOf(value);
    return !text.empty() && text != "0" && !EqualIgnoringCase(text, "no") &&
           !EqualIgnoringCase(text, "false");
  }

  void Text(char type, const Variant& value) {
    const std::optional<Variant> text = ToText(value);
    if (!text) Refuse();
    const std::string utf8 = Utf8Of(*text);
    // The library takes a C string, which would silently end at the first zero character.
    if (utf8.find('\0') != utf8.npos) Refuse();
    Basic(type, utf8.c_str());
  }

  // Objects get a path from the offered ones, for the receiver of this message. An empty value or
  // a zero gives the root, the null object. The library rejects text that isn't a valid path,
  // which ends in Refuse.
  void Path(const Variant& value) {
    std::string path = "/";
    if (value.object) {
      path = bus_.offered().PathOf(value.object,
                                   TextOrEmpty(sd_bus_message_get_destination(&message_)));
    } else if (value.type == VariantType::kText) {
      path = Utf8Of(value);
    } else if (!value.IsEmpty() && Real(value) != 0) {
      Refuse();
    }
    Basic('o', path.c_str());
  }

  void Array(const std::string& inner, const Variant& value) {
    if (inner == "y") {
      const bool isBytes = value.array && value.array->IsBytes();
      // Only byte arrays, text and empty values can become bytes. A list of other numbers is
      // refused, even if each would fit.
      if (!isBytes && !value.IsEmpty() && value.type != VariantType::kText) Refuse();
      const std::string bytes = isBytes ? value.array->bytes : BytesOf(value);
      return Check(sd_bus_message_append_array(&message_, 'y', bytes.data(), bytes.size()));
    }
    Open('a', inner);
    // For {sa{sv}} the entry is opened with sa{sv}, the key is written as s, and the field gets
    // the type that remains, a{sv}.
    if (value.record && inner.size() > 2 && inner[0] == '{') {
      for (const auto& [name, field] : value.record->fields) {
        Open('e', inner.substr(1, inner.size() - 2));
        Text(inner[1], Variant::Text(name));
        Append(std::string_view(inner).substr(2, inner.size() - 3), field);
        Close();
      }
    } else if (value.array && value.array->sizes.size() == 1) {
      for (size_t i = 0; i < value.array->Count(); ++i) Append(inner, value.array->At(i));
    } else if (!value.IsEmpty()) {
      Refuse();
    }
    Close();
  }

  // Writes a list, with a value for each part of the structure.
  void Structure(std::string_view type, const Variant& value) {
    const bool isEntry = type[0] == '{';
    std::string_view parts = type.substr(1, type.size() - 2);
    Open(isEntry ? 'e' : 'r', std::string(parts));
    size_t i = 0;
    while (!parts.empty()) {
      const std::string_view part = TakeType(parts);
      // An empty value fills all parts with empty values, so (ii) gets two zeros. Otherwise the
      // list needs exactly one value for each part: too few are refused here, too many after the
      // loop.
      if (!value.IsEmpty() && (!value.array || i >= value.array->Count())) Refuse();
      Append(part, value.IsEmpty() ? Variant() : value.array->At(i++));
    }
    if (value.array && i != value.array->Count()) Refuse();
    Close();
  }

  Bus& bus_;
  sd_bus_message& message_;
  const int parameter_;
};

}  // namespace

std::string OwnType(const Variant& value) {
  switch (value.type) {
    case VariantType::kShort:
      return "n";
    case VariantType::kInteger:
      return "i";
    case VariantType::kLong:
      return "x";
    case VariantType::kByte:
      return "y";
    case VariantType::kBoolean:
      return "b";
    case VariantType::kSingle:
    case VariantType::kDouble:
    case VariantType::kCurrency:
    // D-Bus has no decimal or date type, so these go as doubles and may lose digits.
    case VariantType::kDecimal:
    case VariantType::kDate:
      return "d";
    case VariantType::kObject:
      return "o";
    case VariantType::kArray:
      // The declared element type counts, not the contents, so even an empty array of kInteger has
      // a type, ai.
      return "a" + OwnType(Variant(value.array->element));
    case VariantType::kAny:
      return "v";
    case VariantType::kRecord:
      // The stored type is used only if it is a valid dictionary with string keys, because it
      // becomes the signature of a container.
      return value.record->type.starts_with("a{s") && IsValidType(value.record->type)
                 ? value.record->type
                 : "a{sv}";
    default:
      return "s";
  }
}

// If this throws, the message may have containers that are still open. It can't be sent then and
// has to be dropped.
void AppendValue(Bus& bus, sd_bus_message& message, std::string_view type, const Variant& value,
                 int parameter) {
  Writer(bus, message, parameter).Append(type, value);
}

// Follows the rules of D-Bus for signatures, so that a valid type can't surprise a writer.
bool IsValidType(std::string_view types) {
  constexpr size_t kLongest = 255;
  constexpr std::string_view kBasic = "ybnqiuxtdsogh";
  if (types.empty() || types.size() > kLongest) return false;
  while (!types.empty()) {
    std::string_view type = TakeType(types);
    int depth = 0;
    while (type.size() > 1 && type[0] == 'a' && ++depth <= 32) type.remove_prefix(1);
    if (type[0] == '(') {
      if (type.size() < 3 || type.back() != ')' || !IsValidType(type.substr(1, type.size() - 2)))
        return false;
    } else if (type[0] == '{') {
      // An entry is valid only directly inside an array, which a depth of zero rules out, and its
      // key must be a basic type.
      if (type.size() < 4 || type.back() != '}' || !depth || kBasic.find(type[1]) == kBasic.npos)
        return false;
      std::string_view inner = type.substr(2, type.size() - 3);
      // Exactly one type may follow the key. In a{svv} the rest, vv, is valid as a sequence, but
      // taking one type leaves a v, so it is refused.
      if (!IsValidType(inner) || (TakeType(inner), !inner.empty())) return false;
    } else if (type.size() != 1 || (kBasic.find(type[0]) == kBasic.npos && type[0] != 'v')) {
      return false;
    }
  }
  return true;
}

}  // namespace vlt::ocx
