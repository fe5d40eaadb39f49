// *VARARRAY and *RECORD
#include <algorithm>

#include "vltocx64/small_objects.h"
#include "vltocx64/type_names.h"
#include "vltocx64/value_objects.h"

namespace vlt::ocx {
namespace {

using Type = VariantType;

enum {
  kDimensions = 1,
  kCreate,
  kLowerBound,
  kUpperBound,
  kSetData,
  kGetData,
  kGetDataObject,
  kClear,
  kTypeLetter,
  kCopy,
  kCreateVector,
  kCreateTyped,
  kArrayType,
  kCreateBytes,
  kOleArray,
  kByRef,
};

// The flags tell which way a member may be reached, and the numbers link the names to the branches
// of Get, Put and Call. "_" and "GetData" share one number, so both end in the default branch of
// Call. PassByRef is the one member with kPut, which is why Put can ignore the number it is given.
constexpr Member kMembers[] = {
    {"_", kGetData, kCall},
    {"Dimensions", kDimensions, kGet},
    {"Create", kCreate, kCall},
    {"LBound", kLowerBound, kCall},
    {"UBound", kUpperBound, kCall},
    {"SetData", kSetData, kCall},
    {"GetData", kGetData, kCall},
    {"GetDataEx", kGetDataObject, kCall},
    {"Clear", kClear, kCall},
    {"Type", kTypeLetter, kCall},
    {"Copy", kCopy, kGet},
    {"CreateVector", kCreateVector, kCall},
    {"CreateEx", kCreateTyped, kCall},
    {"ArrayType", kArrayType, kGet},
    {"CreateByteArray", kCreateBytes, kCall},
    {"OleArray", kOleArray, kGet},
    {"PassByRef", kByRef, kGet | kPut},
};

Variant Letter(Type type) {
  return Variant::Text(std::string(1, LetterOf(type)));
}

}  // namespace

std::span<const Member> ArrayObject::members() const {
  return kMembers;
}

Answer ArrayObject::Get(Command& command, int member) {
  command.NeedCount(0);
  switch (member) {
    case kDimensions:
      return Variant::Integer(static_cast<int64_t>(array().sizes.size()));
    case kArrayType:
      return Letter(array().element);
    case kByRef:
      return Variant::Boolean(byReference_);
    case kCopy:
      return value_;
    default: {  // each element as a value with a type of its own
      Variant copy = value_;
      // `copy` shares its array with `value_` until this line gives it one of its own. Without it,
      // the lines below would change the sizes and items of this object's array.
      copy.array = std::make_shared<VariantArray>();
      copy.array->sizes = array().sizes;
      for (size_t i = 0; i < array().Count(); ++i) copy.array->items.push_back(array().At(i));
      return copy;
    }
  }
}

void ArrayObject::Put(Command& command, int) {
  command.NeedCount(1);
  byReference_ = command.Truth(0);
}

// Returns the position of an element. Requires as many arguments as the array has dimensions.
size_t ArrayObject::Find(Command& command, size_t indices) const {
  // The last index varies fastest. With sizes {3, 4}, the indices (2, 1) give 0 * 3 + 2 = 2 and
  // then 2 * 4 + 1 = 9, the tenth of 12 elements. A surplus index is refused in the loop before
  // `sizes[i]` is read, a missing one after the loop.
  const std::vector<int32_t>& sizes = array().sizes;
  size_t place = 0;
  for (size_t i = 0; i < indices; ++i) {
    const int32_t index = command.Index(i);
    if (i >= sizes.size() || index < 0 || index >= sizes[i]) command.Refuse(kWrongIndex);
    place = place * static_cast<size_t>(sizes[i]) + static_cast<size_t>(index);
  }
  if (indices != sizes.size()) command.Refuse(kWrongIndex);
  return place;
}

// `firstSize` is the number of arguments that precede the sizes: 0 for Create, 1 for CreateEx,
// whose first argument is the type letter. At least one size must follow.
void ArrayObject::Create(Command& command, Type element, size_t firstSize) {
  if (command.count() <= firstSize) command.Refuse(kWrongCount);
  auto fresh = std::make_shared<VariantArray>();
  fresh->element = element;
  for (size_t i = firstSize; i < command.count(); ++i) fresh->sizes.push_back(command.Index(i));
  if (!fresh->Resize()) command.Refuse(kTooLarge);
  // The new array replaces the old one as the last step, so a refused size or a failed Resize
  // leaves the object with the array it had.
  value_.array = std::move(fresh);
}

// Accepts a text, or a *VARIANT object that holds one. The length comes with the argument rather
// than from a terminator, so zero bytes within the text are counted.
void ArrayObject::CreateBytes(Command& command) {
  command.NeedCount(1);
  if (command.IsText(0)) {
    value_ = ListOfBytes({command.arguments[0].text, command.arguments[0].length});
    return;
  }
  auto* const text = dynamic_cast<VariantObject*>(command.ObjectAt(0));
  if (!text || text->value().type != Type::kText) command.Refuse(kWrongType);
  value_ = ListOfBytes(text->value().text);
}

Answer ArrayObject::Bound(Command& command, bool upper) const {
  command.NeedCount(1);
  // Dimensions count from 1, but indices count from 0. An array of sizes {5, 8} therefore has the
  // upper bounds 4 and 7, and each lower bound is 0.
  const int32_t dimension = command.Index(0);
  if (dimension < 1 || dimension > static_cast<int32_t>(array().sizes.size()))
    command.Refuse(kWrongIndex);
  return Variant::Integer(upper ? array().sizes[static_cast<size_t>(dimension) - 1] - 1 : 0);
}

Answer ArrayObject::Call(Command& command, int member) {
  switch (member) {
    case kCreate:
      Create(command, Type::kAny, 0);
      return {};
    case kCreateTyped: {
      const std::string letter = command.Text(0);
      // A text of no letter or of several counts as an unknown type. The letter is checked before
      // Create, so a wrong one changes nothing.
      const std::optional<Type> type =
          letter.size() == 1 ? ElementTypeOfLetter(letter[0]) : std::nullopt;
      if (!type) command.Refuse(kWrongType);
      Create(command, *type, 1);
      return {};
    }
    case kCreateVector: {
      std::vector<Variant> items;
      for (size_t i = 0; i < command.count(); ++i) items.push_back(command.Value(i));
      value_ = ListOf(std::move(items));
      return {};
    }
    case kCreateBytes:
      CreateBytes(command);
      return {};
    case kLowerBound:
    case kUpperBound:
      return Bound(command, member == kUpperBound);
    case kSetData: {
      if (command.count() == 0) command.Refuse(kWrongCount);
      // The value comes last, after the indices: SetData(2, 1, v) has `last` = 2, and Find reads
      // arguments 0 and 1. The check above keeps this unsigned subtraction from wrapping around.
      const size_t last = command.count() - 1;
      Variant value = command.Value(last);
      if (array().IsBytes() && value.type == Type::kText) {  // one byte
        if (command.arguments[last].length != 1) command.Refuse(kWrongType);
        // Stores the code of the byte, so "A" becomes 65. The cast keeps codes above 127 positive
        // where char is signed: 0xE9 becomes 233, not -23.
        value = Variant::Integer(static_cast<uint8_t>(*command.arguments[last].text));
      }
      if (!array().Set(Find(command, last), std::move(value))) command.Refuse(kWrongType);
      return {};
    }
    case kClear: {
      // An array of kAny gets an empty value here. In a typed array the new value is made from the
      // element type, so that it still fits.
      const bool any = array().element == Type::kAny;
      array().Set(Find(command, command.count()), Variant(any ? Type::kEmpty : array().element));
      return {};
    }
    case kTypeLetter: {
      // The indices are checked even if the array's own type gives the answer. `items` is read
      // just for kAny, where the type can differ from element to element.
      const size_t at = Find(command, command.count());
      const bool any = array().element == Type::kAny;
      return Letter(any ? array().items[at].type : array().element);
    }
    case kGetDataObject: {
      Variant value = array().At(Find(command, command.count()));
      return Answer::Of(library_.EnterChild(
          *this, "*VARIANT", std::make_shared<VariantObject>(library_, CopyOf(value))));
    }
    default:
      return array().At(Find(command, command.count()));
  }
}

Answer ArrayObject::ForEach(Command& command) {
  if (array().sizes.size() != 1) command.Refuse(kWrongType);
  std::vector<Variant> items;
  // The elements are gathered before the loop object is made, so a later SetData doesn't change
  // what the loop goes through.
  for (size_t i = 0; i < array().Count(); ++i) items.push_back(CopyOf(array().At(i)));
  return Answer::Of(library_.EnterChild(
      *this, "VltForEach", std::make_shared<ForEachObject>(library_, std::move(items))));
}

// *RECORD
// ------------------------------------------------------------------------------------------------

// Number 0 is 'PassByRef; every other member is a field by its name.
FoundMember RecordObject::NumberOf(std::string_view name) {
  const auto known = std::find(names_.begin(), names_.end(), name);
  // The number is taken before emplace_back, which may invalidate both iterators. If `names_`
  // holds two names, a third gets number 3. Appending leaves the numbers given out earlier as they
  // are.
  const auto number = known - names_.begin() + 1;
  if (known == names_.end()) names_.emplace_back(name);
  return {static_cast<int>(number), kGet | kPut};
}

// Doesn't fail for a name without a field, because assigning to it is how a field comes into
// being. Such a name gets a number in lower case; Get then refuses it, while Put adds the field.
// An existing field is found in any case and keeps its spelling.
std::optional<FoundMember> RecordObject::FindOwn(std::string_view name) {
  if (EqualIgnoringCase(name, "PassByRef") || name == "_") return FoundMember{0, kGet | kPut};
  for (const auto& [field, value] : value_.record->fields)
    if (EqualIgnoringCase(field, name)) return NumberOf(field);
  return NumberOf(MapBytes(name, kLowerCase));
}

void RecordObject::ListOwn(std::vector<std::string>& names) {
  for (const auto& [name, value] : value_.record->fields) names.push_back(name);
  names.push_back("PassByRef");
}

Answer RecordObject::Get(Command& command, int member) {
  if (member == 0) return Variant::Boolean(byReference_);
  const Variant* field = value_.record->Find(names_[static_cast<size_t>(member) - 1]);
  if (!field) command.Refuse(kUnknownName);
  return *field;
}

void RecordObject::Put(Command& command, int member) {
  command.NeedCount(1);
  if (member == 0) {
    byReference_ = command.Truth(0);
    return;
  }
  Variant value = command.Value(0);
  const std::string& name = names_[static_cast<size_t>(member) - 1];
  if (Variant* field = value_.record->Find(name))
    *field = std::move(value);
  else
    value_.record->fields.emplace_back(name, std::move(value));
}

// The lines have the form key=value. VltDescribe joins them into one text.
std::vector<std::string> RecordObject::Describe(std::string_view name) {
  const Variant* field = value_.record->Find(name);
  if (!field) throw Failure{kUnknownName};
  return {"Name=" + std::string(name),        "HelpString=\"\"", "CallType=Property",
          "ResultType=" + TypeNameOf(*field), "ParamCount=0",    "OptionalCount=0"};
}

}  // namespace vlt::ocx
