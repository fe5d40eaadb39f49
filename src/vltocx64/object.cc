#include "vltocx64/object.h"

#include <algorithm>
#include <cmath>

#include "vltocx64/library.h"

namespace vlt::ocx {

// Arguments
// ------------------------------------------------------------------------------------------------

void Command::NeedCount(size_t number) const {
  if (arguments.size() != number) Refuse(kWrongCount);
}

std::string Command::Text(size_t i) const {
  if (i >= arguments.size() || !IsText(i) || !arguments[i].length) Refuse(kWrongType);
  return {arguments[i].text, arguments[i].length};
}

int32_t Command::Index(size_t i) const {
  if (i >= arguments.size() || arguments[i].type != kInteger) Refuse(kWrongType);
  return arguments[i].integer;
}

int32_t Command::Integer(size_t i) const {
  Variant value = Value(i);
  if (value.object || value.array || value.record) return arguments[i].integer;
  const std::optional<double> real = ToReal(value);
  if (!real || !(std::abs(*real) < 2147483647.5)) Refuse(kWrongType);
  return static_cast<int32_t>(std::lround(*real));
}

bool Command::Truth(size_t i) const {
  const BlockValue& argument = arguments[i];
  if (argument.type == kReal) return argument.real != 0;
  if (argument.type == kLong) return true;
  if (argument.type != kText) return argument.type != kMissing && argument.integer != 0;
  const std::string_view text(argument.text, argument.length);
  return !text.empty() && text != "0" && !EqualIgnoringCase(text, "no") &&
         !EqualIgnoringCase(text, "false");
}

Object* Command::ObjectAt(size_t i) const {
  const BlockValue& argument = arguments[i];
  const bool mayBe = argument.type == kHandle || argument.type == kInteger;
  return mayBe ? library.Find(argument.integer).get() : nullptr;
}

static Variant PlainValue(const BlockValue& argument) {
  switch (argument.type) {
    case kBoolean:
      return Variant::Boolean(argument.integer != 0);
    case kUnsigned:
      return Variant::Integer(argument.natural);
    case kReal:
      return {VariantType::kDouble, argument.real};
    case kLong:
      return Variant::Integer(argument.whole);
    case kText:
      return Variant::Text({argument.text, argument.length});
    default:
      return Variant::Integer(argument.integer);
  }
}

Variant Command::Value(size_t i) const {
  const BlockValue& argument = arguments[i];
  if (argument.type == kHandle) {
    Object* other = ObjectAt(i);
    if (!other) Refuse(kNoParameter);
    return other->AsKeptValue();
  }
  if (argument.type == kText && form == kBytes) {
    Variant value(VariantType::kText);
    value.text.assign(argument.text, argument.length);
    return value;
  }
  return PlainValue(argument);
}

Variant Command::Passed(size_t i) const {
  const BlockValue& argument = arguments[i];
  if (argument.type == kMissing) return {};
  if (argument.type != kHandle) return PlainValue(argument);
  Object* other = ObjectAt(i);
  return other ? other->AsValue() : Variant::Integer(argument.integer);
}

Variant Command::PassedObject(size_t i) const {
  const BlockValue& argument = arguments[i];
  const std::shared_ptr<Object> known =
      argument.type == kInteger ? library.Find(static_cast<int32_t>(argument.length)) : nullptr;
  return known ? known->AsValue() : Passed(i);
}

// Members
// ------------------------------------------------------------------------------------------------

namespace {

std::optional<FoundMember> FindIn(std::span<const Member> members, std::string_view name,
                                  bool isBuiltIn) {
  for (const Member& member : members)
    if (member.name.size() == name.size() && EqualIgnoringCase(member.name, name))
      return FoundMember{member.id, member.uses, isBuiltIn};
  return std::nullopt;
}

bool IsBuiltInName(std::string_view name) {
  return name.starts_with('*') || BeginsIgnoringCase(name, "VLT");
}

}  // namespace

std::optional<FoundMember> Object::FindOwn(std::string_view name) {
  return FindIn(members(), name, false);
}

std::optional<FoundMember> Object::Find(std::string_view name) {
  if (!aliases_.empty()) {
    const auto alias = aliases_.find(name);
    if (alias != aliases_.end()) return alias->second;
  }
  if (IsBuiltInName(name))
    if (std::optional<FoundMember> found = FindIn(BuiltInMembers(), name, true)) return found;
  return FindOwn(name);
}

void Object::AddAlias(std::string_view name, std::string_view newName) {
  for (std::string_view known : {name, newName})
    if (known == "_" || known == "*") throw Failure{kWrongType};
  const std::optional<FoundMember> member = FindExactly(name);
  if (!member) throw Failure{kUnknownName};
  aliases_[std::string(newName)] = *member;
}

void Object::ListOwn(std::vector<std::string>& names) {
  for (const Member& member : members())
    if (member.name != "_")
      names.push_back(std::string(member.name) + (member.uses == kCall ? "()" : ""));
}

std::vector<std::string> Object::Names(bool withBuiltIns) {
  std::vector<std::string> names;
  ListOwn(names);
  for (const auto& [name, member] : aliases_)
    names.push_back(name + (member.uses == kCall ? "()" : ""));
  if (withBuiltIns)
    for (const Member& member : BuiltInMembers())
      if (member.name != "*")
        names.push_back(std::string(member.name) + (member.uses == kCall ? "()" : ""));
  return names;
}

Answer Object::Do(Command& command, const FoundMember& member) {
  if (!(member.uses & command.use)) throw Failure{kNoMember};
  const bool isBuiltIn = member.isBuiltIn;
  switch (command.use) {
    case kGet:
      return isBuiltIn ? GetBuiltIn(command, member.id) : Get(command, member.id);
    case kCall:
      return isBuiltIn ? CallBuiltIn(command, member.id) : Call(command, member.id);
    case kPutReference:
      return PutReference(command, member.id);
    default:
      isBuiltIn ? PutBuiltIn(command, member.id) : Put(command, member.id);
      return {};
  }
}

// Texts
// ------------------------------------------------------------------------------------------------

std::string JoinSorted(std::vector<std::string> names) {
  std::stable_sort(names.begin(), names.end(), LessIgnoringCase());
  std::string list;
  for (const std::string& name : names) list += name + ",";
  return list;
}

std::string TextOf(const Failure& failure) {
  static constexpr struct {
    uint32_t code;
    const char* text;
  } kTexts[] = {
      {kNameTaken, "The name is in use already"},
      {kNotImplemented, "The object cannot do this"},
      {kNoInterface, "The object does not offer this"},
      {kNoValue, "There is no value"},
      {kAborted, "Cancelled"},
      {kFailed, "The operation has failed"},
      {kWrongVerb, "Members are read, set or called"},
      {kCallCancelled, "The call was cancelled"},
      {kUnknownInterface, "This result has no other form"},
      {kNoMember, "The object has no such member, or it is used in another way"},
      {kNoParameter, "A parameter is missing"},
      {kWrongType, "The value is of a wrong type"},
      {kUnknownName, "The object has no such name"},
      {kWrongVariant, "The type of the value is invalid"},
      {kRefused, "The object has reported an error"},
      {kTooLarge, "The value is out of range"},
      {kWrongIndex, "The index is out of range"},
      {kWrongCount, "The number of parameters is wrong"},
      {kNotOptional, "This parameter may not be left out"},
      {kNotRunning, "The object is not running"},
      {kNoClass, "There is no such class"},
      {kReleased, "The object is gone"},
  };
  std::string text = failure.text;
  for (const auto& row : kTexts)
    if (text.empty() && row.code == failure.code) text = row.text;
  if (text.empty()) text = "HRESULT(" + std::to_string(static_cast<int32_t>(failure.code)) + ")";
  if (failure.parameter) text += " (Parameter " + std::to_string(failure.parameter) + ")";
  return text;
}

}  // namespace vlt::ocx
