#include "vltocx64/library.h"

#include <algorithm>
#include <cstdlib>

#include "base/foreign_number.h"
#include "vltocx64/buses.h"
#include "vltocx64/small_objects.h"
#include "vltocx64/value_objects.h"

namespace vlt::ocx {
namespace {

constexpr size_t kLongestText = 32000;  // of one answer; 'VltExtData has the rest

constexpr struct {
  std::string_view name;
  uint8_t use;
  Command::Form form;
} kSuffixes[] = {
    {"GET", kGet, Command::kPlain},      {"PUT", kPut, Command::kPlain},
    {"CALL", kCall, Command::kPlain},    {"GETB", kGet, Command::kBytes},
    {"GETV", kGet, Command::kVariant},   {"CALLB", kCall, Command::kBytes},
    {"CALLV", kCall, Command::kVariant}, {"PUTREF", kPutReference, Command::kPlain},
};

// Removes the suffix from the name if it is a known one. A dot in a name may also mean nothing.
void TakeSuffix(std::string_view& name, uint8_t& use, Command::Form& form) {
  if (name.size() <= 4) return;
  const size_t from = std::max<size_t>(1, name.size() < 7 ? 1 : name.size() - 7);
  const size_t dot = name.find('.', from);
  if (dot == name.npos || dot > name.size() - 4) return;
  for (const auto& suffix : kSuffixes) {
    if (!EqualIgnoringCase(name.substr(dot + 1), suffix.name)) continue;
    use = suffix.use, form = suffix.form;
    name = name.substr(0, dot);
    return;
  }
}

// Returns the number of the interpreter's error, from the text of another program of this system.
uint32_t FirstNumber(const std::string& text) {
  const size_t digit = std::min(text.find_first_of("0123456789"), text.size());
  return static_cast<uint32_t>(std::strtoul(&text[digit], nullptr, 10));
}

}  // namespace

Library::Library() : buses_(std::make_unique<Buses>()) {}
Library::~Library() = default;

// The table
// ------------------------------------------------------------------------------------------------

std::shared_ptr<Object> Library::Find(int32_t handle) const {
  const int64_t index = int64_t{handle} - kFirstHandle;
  if (index < 0 || index >= static_cast<int64_t>(objects_.size())) return nullptr;
  return objects_[static_cast<size_t>(index)];
}

int32_t Library::Enter(std::shared_ptr<Object> object, ComponentHost* host) {
  if (free_.empty()) {
    free_.push_back(static_cast<int32_t>(objects_.size()));
    objects_.emplace_back();
  }
  const int32_t index = free_.back();
  free_.pop_back();
  object->handle = kFirstHandle + index;
  object->host = host;
  objects_[static_cast<size_t>(index)] = std::move(object);
  return kFirstHandle + index;
}

int32_t Library::EnterChild(Object& parent, std::string_view member,
                            std::shared_ptr<Object> object) {
  std::string name = parent.className;  // Calc (SHEETS:FIRST)
  if (!name.empty()) {
    const bool isChild = name.ends_with(')');
    if (isChild) name.pop_back();
    name.append(isChild ? ":" : " (").append(member).append(")");
  }
  object->className = std::move(name);
  object->parent = parent.handle;
  object->level = parent.level + 1;
  parent.hasChildren = true;
  return Enter(std::move(object), parent.host);
}

int32_t Library::EnterComponent(Object& parent, std::string_view member,
                                std::shared_ptr<Component> component) {
  return EnterChild(parent, member,
                    std::make_shared<ComponentObject>(*this, "", std::move(component)));
}

int32_t Library::EnterValue(Object& parent, std::string_view member, const Variant& value) {
  if (value.object) return EnterComponent(parent, member, value.object);
  if (value.array)
    return EnterChild(parent, member, std::make_shared<ArrayObject>(*this, CopyOf(value)));
  if (value.record)
    return EnterChild(parent, member, std::make_shared<RecordObject>(*this, CopyOf(value)));
  return 0;
}

void Library::Release(int32_t handle) {
  const std::shared_ptr<Object> object = Find(handle);  // a call may still use it
  if (!object) return;
  ReleaseChildren(handle);
  if (Find(handle) != object) return;  // program code that ran meanwhile has released it
  const int32_t index = handle - kFirstHandle;
  objects_[static_cast<size_t>(index)].reset();
  free_.push_back(index);
  try {
    object->Leave();
  } catch (const Failure& failure) {  // it is released all the same
    Note(failure);
  }
}

void Library::ReleaseChildren(int32_t handle) {
  const std::shared_ptr<Object> parent = Find(handle);
  if (parent && !std::exchange(parent->hasChildren, false)) return;
  for (size_t i = 0; i < objects_.size(); ++i)
    if (objects_[i] && objects_[i]->parent == handle)
      Release(kFirstHandle + static_cast<int32_t>(i));
}

void Library::ReleaseAll() {
  for (size_t i = objects_.size(); i-- > 0;) Release(kFirstHandle + static_cast<int32_t>(i));
}

std::vector<int32_t> Library::Handles() const {
  std::vector<int32_t> handles;
  for (const auto& object : objects_)
    if (object) handles.push_back(object->handle);
  return handles;
}

void Library::Note(const Failure& failure) {
  last = {failure.code, 0, failure.source, TextOf(failure)};
  if (failure.code != kRefused) return;
  last.number = failure.source.starts_with("Varlenta.") ? FirstNumber(failure.text) : failure.code;
}

// Making objects
// ------------------------------------------------------------------------------------------------

ObjectName::ObjectName(std::string_view name) {
  constexpr size_t kMost = 32;
  while (!name.empty()) {
    const std::string_view part = TakePart(name, "];");
    bool isOption = false;
    for (std::string_view option : {"passbyref", "type", "finalize"})
      isOption |= BeginsIgnoringCase(part, option) && part.find('=') != part.npos;
    std::vector<std::string>& list = isOption ? options_ : parts;
    if (list.size() < kMost) list.emplace_back(part);
  }
}

std::string ObjectName::Option(std::string_view name) const {
  const std::string begin = std::string(name) + "=";
  for (const std::string& option : options_)
    if (BeginsIgnoringCase(option, begin)) return option.substr(begin.size());
  return {};
}

std::shared_ptr<Object> Library::Make(std::string_view text, ComponentHost& host, Box place) {
  const ObjectName name(text);
  if (name.parts.empty()) throw Failure{kNoParameter};
  if (std::shared_ptr<Object> object = MakeValueObject(*this, name)) return object;
  if (std::shared_ptr<Object> object = MakeSmallObject(*this, name, host)) return object;
  return MakeComponentObject(*this, name, host, place);
}

int32_t Library::Create(std::string_view name, ComponentHost& host, Box place, std::string& why) {
  ++calls;
  int32_t handle = 0;
  Failure failure;
  if (Guarded(failure, [&] { handle = Enter(Make(name, host, place), &host); }) == kDone)
    return handle;
  Note(failure);
  why = last.description;
  return 0;
}

// Commands
// ------------------------------------------------------------------------------------------------

void Library::GiveText(BlockValue& answer, std::string text) {
  text_ = std::move(text);
  answer.type = kText;
  answer.length = static_cast<uint32_t>(text_.size());
  answer.text = text_.data();
}

void Library::Give(CommandBlock& block, Object& object, Answer answer, Command::Form form,
                   bool wantsText, std::string_view member) {
  BlockValue& out = block.answer;
  const auto giveHandle = [&](int32_t handle) { out.type = kHandle, out.integer = handle; };
  const Variant& value = answer.value;
  if (answer.handle) return giveHandle(answer.handle);
  if (form == Command::kVariant)
    return giveHandle(
        EnterChild(object, member, std::make_shared<VariantObject>(*this, CopyOf(value))));
  if (const int32_t handle = EnterValue(object, member, value)) return giveHandle(handle);
  switch (value.type) {
    case VariantType::kText: {
      std::string text = form == Command::kBytes ? value.text : BytesOf(value);
      if (text.size() > kLongestText) {
        object.rest = text.substr(kLongestText);
        text.resize(kLongestText);
      }
      return GiveText(out, std::move(text));
    }
    case VariantType::kDate:
      if (wantsText) return GiveText(out, DateText(value.real));
      [[fallthrough]];
    case VariantType::kSingle:
    case VariantType::kDouble:
      out.type = kReal, out.real = value.real;
      return;
    case VariantType::kByte:
      if (wantsText) return GiveText(out, std::string(1, static_cast<char>(value.number.mantissa)));
      break;
    case VariantType::kEmpty:
    case VariantType::kNull:
      if (wantsText) return GiveText(out, {});
      break;
    default:
      break;
  }
  const Number& number = value.number;
  const auto whole = static_cast<int32_t>(number.mantissa);
  constexpr int64_t kMostExact = int64_t{1} << 53;  // as a double
  if (number.scale == 0 && whole == number.mantissa) {
    out.type = value.type == VariantType::kBoolean ? kBoolean : kInteger;
    out.integer = whole;
  } else if (number.scale == 0 && (number.mantissa > kMostExact || number.mantissa < -kMostExact)) {
    GiveText(out, std::to_string(number.mantissa));
  } else {
    out.type = kReal, out.real = ToForeign(number);
  }
}

Answer Library::Execute(CommandBlock& block, const std::shared_ptr<Object>& object,
                        Command::Form& form, bool wantsText) {
  if (!block.name) throw Failure{kWrongVariant};
  if (block.verb < 1 || block.verb > 3) throw Failure{kWrongVerb};
  constexpr uint8_t kUses[] = {kGet, kPut, kCall};
  Command command{
      *this,
      *object,
      block.name,
      {block.arguments, static_cast<size_t>(std::clamp(block.count, 0, kMostArguments))}};
  command.wantsText = wantsText;
  TakeSuffix(command.name, command.forced, command.form);
  command.use = command.forced ? command.forced : kUses[block.verb - 1];
  const std::optional<FoundMember> member = object->Find(command.name);
  if (!member) throw Failure{kNoMember};
  constexpr int kErrorMember = 1;  // 'VltError is about the command before
  if (!member->isBuiltIn || member->id != kErrorMember) object->lastError = 0;
  Answer answer = object->Do(command, *member);
  form = command.form;
  return answer;
}

// Releases the object in the middle of X'A'B'C, and makes its result belong to X.
void Library::LeaveChain(CommandBlock& block, Object& passed, bool failed) {
  const std::shared_ptr<Object> made =
      block.answer.type == kHandle ? Find(block.answer.integer) : nullptr;
  if (made && made->parent == passed.handle) {
    made->parent = passed.parent;
    made->level = passed.level;
  }
  const std::shared_ptr<Object> parent = Find(passed.parent);
  if (parent) parent->hasChildren = true;
  if (failed && parent) parent->lastError = last.code, parent->lastText = last.description;
  Release(passed.handle);
}

bool Library::Run(CommandBlock& block) {
  ++calls;
  const bool follows = block.verb & kMemberFollows, begins = block.verb & kBeginsChain;
  block.verb &= ~(kMemberFollows | kBeginsChain);
  const bool wantsText = block.answer.type == kText;
  block.answer = {};
  const std::shared_ptr<Object> object = Find(block.handle);
  if (!object && block.verb == 3 && block.name && EqualIgnoringCase(block.name, "VltFree")) {
    block.answer.type = kBoolean, block.answer.integer = -1;  // it is gone, as requested
    return true;
  }
  Failure failure;
  const bool failed = Guarded(failure, [&] {
    if (!object) throw Failure{kReleased};
    Command::Form form = Command::kPlain;
    Answer answer = Execute(block, object, form, wantsText);
    std::string_view member = block.name;
    Give(block, *object, std::move(answer), form, wantsText, member.substr(0, member.find('.', 1)));
  });
  if (failed) {
    Note(failure);
    if (object) object->lastError = last.code, object->lastText = last.description;
    GiveText(block.answer, last.description);
  } else if (follows && block.answer.type == kHandle) {
    if (const std::shared_ptr<Object> made = Find(block.answer.integer)) made->isPassing = true;
  }
  if (object && object->isPassing && !begins) LeaveChain(block, *object, failed);
  return !failed;
}

}  // namespace vlt::ocx
