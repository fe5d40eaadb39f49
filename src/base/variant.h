// Values as other programs and widgets have them: each of an exact type, which a program can set.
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
  kAny,  // of an array's elements: each has a type of its own
  kRecord,
  kArray,
};

struct Variant {
  VariantType type = VariantType::kEmpty;
  Number number;     // of all that are exact; -1 and 0 for truth
  double real = 0;   // kSingle, kDouble, kDate
  std::string text;  // UTF-16, the low byte first: programs may also see, set and halve its bytes
  std::shared_ptr<Component> object;
  std::shared_ptr<VariantArray> array;  // copies of the variant share it, as they do a record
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

// Each dimension has its size, and is counted from 0. The last one runs fastest.
struct VariantArray {
  static constexpr int64_t kMost = 2'000'000;  // elements; of bytes alone there may be more
  static constexpr int64_t kMostBytes = 256 << 20;

  VariantType element = VariantType::kAny;
  std::vector<int32_t> sizes;

  size_t Count() const { return IsBytes() ? bytes.size() : items.size(); }
  Variant At(size_t i) const;
  bool Set(size_t i, Variant value);  // false when it cannot be changed to the type
  bool Resize();                      // to the sizes; false for too many
  bool IsBytes() const { return element == VariantType::kByte; }

  std::vector<Variant> items;
  std::string bytes;  // in their place, where they are no more than that
};

struct VariantRecord {
  std::string type;  // its description, where it has one
  std::vector<std::pair<std::string, Variant>> fields;
  Variant* Find(std::string_view name);  // without regard to case
};

// With arrays and records of its own.
Variant CopyOf(const Variant& value);
Variant ListOf(std::vector<Variant> items);
Variant ListOfBytes(std::string bytes);

// Texts
std::string BytesOf(const Variant& text);  // Windows-1252; "?" for what it lacks
std::string Utf8Of(const Variant& text);
// As a person reads it; nothing for objects, arrays and records.
std::optional<Variant> ToText(const Variant& value);
std::string DateText(double date);  // 2026-12-24, or with the time 2026-12-24 15:04:05
std::optional<double> ParseDate(std::string_view text);

// Numbers; nothing for a text that is none.
std::optional<double> ToReal(const Variant& value);
std::string RealText(double number);  // at most 15 digits; whole ones have 16

// The same value as another type, if it has one there.
bool ChangeType(Variant& value, VariantType type);

// Each type has a letter by which programs know it.
std::optional<VariantType> TypeOfLetter(char letter);
std::optional<VariantType> ElementTypeOfLetter(char letter);
char LetterOf(VariantType type);  // 'I' for one that has none

}  // namespace vlt
