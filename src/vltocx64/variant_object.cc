// *VARIANT
#include "vltocx64/value_objects.h"

namespace vlt::ocx {
namespace {

using Type = VariantType;

enum {
  kTypeLetter = 1,
  kValue,
  kLength,
  kAdd,
  kClear,
  kByRef,
  kExplicit,
  kByteLength,
  kBytes,
  kAddBytes
};

// The flags limit which numbers reach each method, so the default branches of Get and Put stand
// for "ExplicitByRef". "_" and "Val" are the same value, but only "Val" accepts a reference.
constexpr Member kMembers[] = {
    {"_", kValue, kGet | kPut},
    {"Type", kTypeLetter, kGet | kPut},
    {"Val", kValue, kGet | kPut | kPutReference},
    {"Len", kLength, kGet},
    {"Add", kAdd, kCall},
    {"Clear", kClear, kCall},
    {"PassByRef", kByRef, kGet | kPut},
    {"ExplicitByRef", kExplicit, kGet | kPut},
    {"LenB", kByteLength, kGet},
    {"ValB", kBytes, kGet | kPut},
    {"AddB", kAddBytes, kCall},
};

// `inBytes` matters for text alone, which is stored with two bytes per character: six bytes are a
// "Len" of 3 and a "LenB" of 6. For other types, both members return the same size.
int SizeOf(const Variant& value, bool inBytes) {
  switch (value.type) {
    case Type::kEmpty:
    case Type::kNull:
    case Type::kRecord:
      return 0;
    case Type::kShort:
    case Type::kBoolean:
      return 2;
    case Type::kInteger:
    case Type::kSingle:
      return 4;
    case Type::kLong:
    case Type::kDouble:
    case Type::kCurrency:
    case Type::kDate:
      return 8;
    case Type::kText:
      return static_cast<int>(value.text.size() / (inBytes ? 1 : 2));
    case Type::kByte:
      return 1;
    default:
      return 24;
  }
}

void Change(Variant& value, Type type) {
  if (!ChangeType(value, type)) throw Failure{kWrongType};
}

// Adding works on single values only; arrays, records and objects are refused.
bool IsPlain(const Variant& value) {
  return !value.array && !value.record && value.type != Type::kObject;
}

}  // namespace

std::span<const Member> VariantObject::members() const {
  return kMembers;
}

Answer VariantObject::Get(Command& command, int member) {
  command.NeedCount(0);
  switch (member) {
    case kTypeLetter:
      return Variant::Text(std::string(1, LetterOf(value_.type)));
    case kBytes:
      // "ValB" differs from "Val" only in the form of the answer; the value takes the same path.
      command.form = Command::kBytes;
      [[fallthrough]];
    case kValue: {
      // Converts only if the caller wants text, so that otherwise the value keeps its exact type.
      if (!command.wantsText || value_.type == Type::kText) return value_;
      std::optional<Variant> text = ToText(value_);
      if (!text) return value_;  // an object: its handle
      return std::move(*text);
    }
    case kLength:
    case kByteLength:
      return Variant::Integer(SizeOf(value_, member == kByteLength));
    case kByRef:
      return Variant::Boolean(byReference);
    default:
      return Variant::Boolean(explicitly);
  }
}

// Returns false for anything but one known letter, and then leaves the value as it was.
bool VariantObject::SetType(std::string_view letter) {
  const std::optional<Type> type = letter.size() == 1 ? TypeOfLetter(letter[0]) : std::nullopt;
  if (!type) return false;
  // Other values aren't converted to an object: the old value is dropped, and an object value
  // without content takes its place.
  if (*type == Type::kObject && value_.type != Type::kObject) value_ = Variant(Type::kObject);
  return ChangeType(value_, *type);
}

void VariantObject::Put(Command& command, int member) {
  command.NeedCount(1);
  switch (member) {
    case kTypeLetter:
      if (!SetType(command.Text(0))) command.Refuse(kWrongType);
      return;
    case kBytes:
      command.form = Command::kBytes;
      [[fallthrough]];
    case kValue:
      // The new value brings its own type; it isn't converted to the type that was set before.
      value_ = command.Value(0);
      return;
    case kByRef:
      byReference = command.Truth(0);
      return;
    default:
      explicitly = command.Truth(0);
  }
}

// Afterwards, both share the array.
Answer VariantObject::PutReference(Command& command, int) {
  command.NeedCount(1);
  Object* other = command.ObjectAt(0);
  if (!other) command.Refuse(kNoParameter);
  // AsValue hands out the array itself, whereas AsKeptValue would make a copy and end the sharing.
  // A VariantObject is refused below even if it holds an array, since the source must be an
  // ArrayObject.
  Variant value = other->AsValue();
  if (!value.array || !dynamic_cast<ArrayObject*>(other)) command.Refuse(kWrongType);
  value_ = std::move(value);
  return Variant::Boolean(true);
}

Answer VariantObject::Call(Command& command, int member) {
  command.NeedCount(member == kClear ? 0 : 1);
  if (member == kClear) {
    value_ = {};
  } else if (member == kAdd) {
    Add(command);
  } else {
    AddBytes(command);
  }
  return {};
}

void VariantObject::Add(Command& command) {
  if (!IsPlain(value_)) command.Refuse(kWrongType);
  // The type of the argument decides the type of the result, so the stored value is converted
  // first: text is appended to text, a real number is added as kDouble, and a whole number as
  // kInteger.
  switch (command.arguments[0].type) {
    case kMissing:
      command.Refuse(kNotOptional);
    case kHandle:
      return AddObject(command);
    case kText:
      Change(value_, Type::kText);
      value_.text += command.Value(0).text;
      return;
    case kReal:
      Change(value_, Type::kDouble);
      value_.real += command.arguments[0].real;
      return;
    default:
      Change(value_, Type::kInteger);
      // The sum is formed without a sign because signed overflow is undefined. It wraps around:
      // 2147483647 plus 1 gives -2147483648.
      value_.number = Number(static_cast<int32_t>(static_cast<uint32_t>(value_.number.mantissa) +
                                                  command.arguments[0].natural));
  }
}

// Adds the value of another VariantObject and takes over its type, which may be more exact than
// the types a plain argument can have.
void VariantObject::AddObject(Command& command) {
  auto* const other = dynamic_cast<VariantObject*>(command.ObjectAt(0));
  if (!other || !IsPlain(other->value_)) command.Refuse(kWrongType);
  // Without the copy, adding an object to itself would read a value that the steps below are
  // changing.
  const Variant more = other->value_;  // it may be this one itself
  Change(value_, more.type);
  if (more.type == Type::kText) {
    value_.text += more.text;
  } else if (more.type == Type::kBoolean) {
    // For truth values, adding means "and": the result is true only if both are true.
    value_ = Variant::Boolean(!value_.number.IsZero() && !more.number.IsZero());
  } else if (more.HasReal()) {
    value_.real += more.real;
  } else if (!more.IsEmpty()) {
    // The other numeric types are added as kDecimal, not as floating-point numbers, and the sum is
    // then changed to the type of the added value. Change throws before the assignment, so a sum
    // that can't be converted is never stored.
    Arithmetic exact;
    exact.floating = true;
    Variant sum(Type::kDecimal, vlt::Add(exact, value_.number, more.number));
    Change(sum, more.type);
    value_ = sum;
  }
}

void VariantObject::AddBytes(Command& command) {
  // Unlike Add, this doesn't convert the stored value: it must be text already.
  if (value_.type != Type::kText) command.Refuse(kWrongType);
  if (command.IsText(0)) {
    // Appends the bytes as they came, without the conversion that Value would do. The size may
    // become odd: with three bytes, "LenB" is 3 and "Len" is 1.
    value_.text.append(command.arguments[0].text, command.arguments[0].length);
    return;
  }
  auto* const other = dynamic_cast<VariantObject*>(command.ObjectAt(0));
  if (!other || other->value_.type != Type::kText) command.Refuse(kWrongType);
  value_.text += std::string(other->value_.text);
}

std::shared_ptr<Object> MakeValueObject(Library& library, const ObjectName& name) {
  if (EqualIgnoringCase(name.parts[0], "*VARARRAY"))
    return std::make_shared<ArrayObject>(library, ListOf({}));
  if (!EqualIgnoringCase(name.parts[0], "*VARIANT")) return nullptr;
  auto object = std::make_shared<VariantObject>(library, Variant::Integer(0));
  // The result is ignored on purpose of the default: with an unknown type letter, the object stays
  // the integer 0.
  object->SetType(name.Option("type"));
  const std::string byReference = name.Option("passbyref");
  // Only "0", "no" and "false" switch this off; any other text leaves it on.
  object->byReference = byReference != "0" && !EqualIgnoringCase(byReference, "no") &&
                        !EqualIgnoringCase(byReference, "false");
  return object;
}

}  // namespace vlt::ocx
