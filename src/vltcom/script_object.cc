/*
 * Shows a BASIC object to the bus as a component whose members are read from the interpreter once,
 * in the constructor. The index of a member leads both to its bus name in type_ and to its BASIC
 * name in written_, so the two lists must grow together. Get, Put and Call pass through Do, which
 * first makes sure that the handle still belongs to the same object. Drop sets the handle to 0,
 * and from then on the object counts as gone.
 */
#include "vltcom/script_object.h"

#include "base/text.h"
#include "vltocx64/type_names.h"

namespace vlt::com {

ScriptObject::ScriptObject(Engine& engine, int32_t handle, std::string instance, Wrap wrap)
    : engine_(engine),
      handle_(handle),
      ordinal_(engine.OrdinalOf(handle)),
      instance_(std::move(instance)),
      wrap_(std::move(wrap)) {
  type_.name = "VltDispatch";
  const auto add = [&](const char* name, bool isMethod, const char* result) {
    ComponentMember member{name, isMethod, true, false};
    member.result = result;
    type_.members.push_back(std::move(member));
  };
  add("Instance", false, "s");
  add("CmdHandle", false, "i");
  add("ScriptObject", false, "o");
  add("DropObject", true, "");
  add("FinalDropObject", true, "");
  // Empty names for the object's own members keep the indexes of written_ equal to those of
  // type_.members.
  written_.resize(kOwnMembers);
  const std::string list = BytesOf(engine_.Do(VLT_GET, handle, "_TYPE$", {}).value);
  for (const std::string& item : ocx::SplitList(list)) AddMember(item);
}

// A property can also be read by a call without arguments, which scripts prefer.
void ScriptObject::AddMember(const std::string& item) {
  // Price$(A,B) gives the name Price, the type letter S and two parameters, one more than there
  // are commas; Reset() has none. A plain Count becomes four members: NCount and OCount, both as
  // property and as method.
  const std::string written = item.substr(0, item.find('('));
  const bool isMethod = written.size() < item.size();
  const char last = written.back();
  const std::string name = written.substr(0, written.find_last_not_of("$%") + 1);
  size_t parameters = 0;
  if (isMethod && item[written.size() + 1] != ')')
    parameters = 1 + static_cast<size_t>(std::count(item.begin(), item.end(), ','));
  const auto add = [&](char letter, const char* type, bool asMethod) {
    ComponentMember member{letter + name, asMethod};
    member.result = type;
    for (size_t i = 0; asMethod && i < parameters; ++i) member.parameters.push_back({"", "v"});
    type_.members.push_back(std::move(member));
    written_.push_back(written);
  };
  for (const bool asMethod : {false, true}) {
    if (isMethod && !asMethod) continue;
    if (last == '$') {
      add('S', "s", asMethod);
    } else if (last == '%') {
      add('I', "i", asMethod);
    } else {
      add('N', "v", asMethod);
      add('O', "v", asMethod);
    }
  }
}

const ComponentType* ScriptObject::type(Failure&) {
  return &type_;
}

Variant ScriptObject::Do(uint32_t code, size_t member, std::span<const Variant> arguments) {
  if (!IsThere()) throw Failure{kReleased, kObjectIsDropped};
  Answer answer = engine_.Do(code, handle_, written_[member], arguments);
  const bool isObject = type_.members[member].name[0] == 'O';
  const auto number = static_cast<int32_t>(ToReal(answer.value).value_or(0));
  // BASIC programs keep objects as numbers. For a member with O, 100001 becomes an object if one
  // has that handle now; otherwise the number itself is returned. The same member with N returns
  // the plain number.
  if (isObject && !answer.object && engine_.OrdinalOf(number)) answer.object = number;
  if (answer.object) return Variant::Object(wrap_(answer.object));
  const bool isText = type_.members[member].name[0] == 'S';
  if (answer.value.IsEmpty()) return isText ? Variant::Text("") : Variant::Integer(0);
  return answer.value;
}

uint32_t ScriptObject::Get(size_t member, Variant& value, Failure& why) {
  return Guarded(why, [&] {
    if (member == kInstance)
      value = Variant::Text(instance_);
    else if (member == kCmdHandle)
      value = Variant::Integer(IsThere() ? handle_ : 0);
    else if (member == kScriptObject)
      value = Variant::Text(kScriptPath);
    else
      value = Do(VLT_GET, member, {});
  });
}

uint32_t ScriptObject::Put(size_t member, const Variant& value, Failure& why) {
  return Guarded(why, [&] { Do(VLT_SET, member, {&value, 1}); });
}

uint32_t ScriptObject::Call(size_t member, std::span<const Variant> arguments, Variant& result,
                            Failure& why) {
  return Guarded(why, [&] {
    // Of the object's own members, just the two that drop it are methods, so one comparison tells
    // them apart.
    if (member < kOwnMembers) return Drop(member == kFinalDropObject);
    result = Do(arguments.empty() ? VLT_GET : VLT_CALL, member, arguments);
  });
}

// An object that was only lent is released without telling the interpreter.
void ScriptObject::Drop(bool always) {
  const bool isThere = IsThere();
  // The handle is cleared before the command, so the object is gone for scripts even if the
  // interpreter refuses, and a second Drop does nothing. IsThere must be asked before that, since
  // it needs the handle.
  const int32_t handle = std::exchange(handle_, 0);
  if (!isThere || !(isOwner || always)) return;
  try {
    engine_.Do(VLT_DROP, handle, "", {});
  } catch (const Failure&) {  // others still have it
  }
}

}  // namespace vlt::com
