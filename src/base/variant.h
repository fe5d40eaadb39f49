// Variants: values that programs exchange with other programs and with widgets. Each has an exact
// type, which a program can set.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/number.h"

namespace vlt {

class Component;  // ui/component.h
struct VariantArray;
struct VariantRecord;

enum class VariantType : uint8_t {
  kEmpty,
  kNull,
  kShort,    // 16 bits
  kInteger,  // 32 bits
  kLong,     // 64 bits
  kSingle,
  kDouble,
  kCurrency,  // four decimal places
  kDate,      // days since 30 December 1899; the time is a fraction
  kText,
  kObject,
  kBoolean,
  kDecimal,
  kByte,
  kAny,  // for arrays: each element has a type of its own
  kRecord,
  kArray,
};

struct Variant {
  VariantType type = VariantType::kEmpty;
  Number number;     // for all exact types; booleans are -1 and 0
  double real = 0;   // kSingle, kDouble, kDate
  std::string text;  // UTF-16, little-endian; programs may also see, set and halve its bytes
  std::shared_ptr<Component> object;
  std::shared_ptr<VariantArray> array;  // shared by copies of the variant, as is a record
  std::shared_ptr<VariantRecord> record;

  Variant() = default;
  explicit Variant(VariantType t) : type(t) {}
  Variant(VariantType t, Number n) : type(t), number(n) {}
  Variant(VariantType t, double r) : type(t), real(r) {}

  static Variant Integer(int64_t n) {
    return {n == static_cast<int32_t>(n) ? VariantType::kInteger : VariantType::kLong, Number(n)};
  }
  static Variant Boolean(bool b) { return {VariantType::kBoolean, Number(b ? -1 : 0)}; }
  static Variant Text(std::string_view bytes);  // Windows-1252
  static Variant TextFromUtf8(std::string_view utf8);
  static Variant Object(std::shared_ptr<Component> object);

  bool IsEmpty() const { return type == VariantType::kEmpty || type == VariantType::kNull; }
  bool HasReal() const {
    return type == VariantType::kSingle || type == VariantType::kDouble ||
           type == VariantType::kDate;
  }
};

// The indices of each dimension begin at 0. The last dimension varies fastest.
struct VariantArray {
  static constexpr int64_t kMost = 2'000'000;  // elements, unless they are bytes
  static constexpr int64_t kMostBytes = 256 << 20;

  VariantType element = VariantType::kAny;
  std::vector<int32_t> sizes;

  size_t Count() const { return IsBytes() ? bytes.size() : items.size(); }
  Variant At(size_t i) const;
  bool Set(size_t i, Variant value);  // false if the value can't be converted to the element type
  bool Resize();                      // allocates `sizes`; false if there are too many elements
  bool IsBytes() const { return element == VariantType::kByte; }

  std::vector<Variant> items;
  std::string bytes;  // used instead of `items` for an array of bytes
};

struct VariantRecord {
  std::string type;  // describes its type, such as a D-Bus signature; may be empty
  std::vector<std::pair<std::string, Variant>> fields;
  Variant* Find(std::string_view name);  // ignores case
};

// Returns a deep copy: arrays and records are copied, objects are shared.
Variant CopyOf(const Variant& value);
Variant ListOf(std::vector<Variant> items);
Variant ListOfBytes(std::string bytes);

// Strings
std::string BytesOf(const Variant& text);  // Windows-1252, with "?" for characters that it lacks
std::string Utf8Of(const Variant& text);
// Converts a value to a string for people. Returns nothing for objects, arrays and records.
std::optional<Variant> ToText(const Variant& value);
std::string DateText(double date);  // 2026-12-24, or with the time 2026-12-24 15:04:05
std::optional<double> ParseDate(std::string_view text);

// Numbers. ToReal returns nothing if a string isn't a number.
std::optional<double> ToReal(const Variant& value);
std::string RealText(double number);  // at most 15 digits, or 16 for whole numbers

// Converts a value to another type. Returns false, and leaves it unchanged, if that isn't possible.
bool ChangeType(Variant& value, VariantType type);

// Programs name each type by a letter.
std::optional<VariantType> TypeOfLetter(char letter);
std::optional<VariantType> ElementTypeOfLetter(char letter);
char LetterOf(VariantType type);  // 'I' if the type has no letter

}  // namespace vlt
