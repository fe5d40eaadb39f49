/*
 * Carries out the calls that programs on the bus make to the script object, and keeps track of the
 * BASIC objects they receive. Call checks the number of arguments and that Init has run, then Do
 * hands the work to the engine. Objects in answers go through Wrap, which offers them at a path of
 * their own and notes the current caller as a holder. When a caller leaves the bus, ClearAfter
 * takes it off the holders and withdraws what nobody holds any more. Until Init has started the
 * interpreter, the properties are the part that works.
 */
#include "vltcom/script.h"

#include <systemd/sd-id128.h>

#include <algorithm>

#include "base/text.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "vltocx64/bus_object.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/type_names.h"

namespace vlt::com {
namespace {

// The values are indexes into the members of ScriptType, so both must keep the same order:
// kParameter is 5, and Parameter is the sixth member added there.
enum Member {
  kInit,
  kExecute,
  kEvaluate,
  kRun,
  kReset,
  kParameter,
  kSetParameter,
  kNewObject,
  kAddNamedObject,
  kDeleteNamedObject,
  kInstance,
  kState,
  kTraceOn,
};

const ComponentType& ScriptType() {
  static const ComponentType type = [] {
    ComponentType t{"Script"};
    const auto method = [&](const char* name, std::vector<ComponentValue> parameters,
                            const char* result) {
      ComponentMember member{name, true, true, false, std::move(parameters)};
      member.result = result;
      t.members.push_back(std::move(member));
    };
    const auto property = [&](const char* name, const char* type, bool canWrite) {
      ComponentMember member{name, false, true, canWrite};
      member.result = type;
      t.members.push_back(std::move(member));
    };
    method("Init", {{"Path", "s"}}, "");
    method("Execute", {{"CmdLine", "s"}}, "");
    method("Evaluate", {{"Expression", "s"}}, "v");
    method("Run", {{"ProgramName", "s"}}, "");
    method("Reset", {}, "");
    method("Parameter", {{"Name", "s"}}, "v");
    method("SetParameter", {{"Name", "s"}, {"Value", "v"}}, "");
    method("NewObject", {{"ClassName", "s"}, {"Values", "av"}}, "o");
    method("AddNamedObject", {{"Name", "s"}, {"Object", "o"}}, "b");
    method("DeleteNamedObject", {{"Name", "s"}}, "b");
    property("Instance", "s", false);
    property("State", "i", false);
    property("TraceOn", "b", true);
    return t;
  }();
  return type;
}

// Returns an identifier such as {3E7B19D4-71C5-4F0A-9D61-B2C8E47A5F03}.
std::string NewInstance() {
  sd_id128_t id;
  if (sd_id128_randomize(&id) < 0) return {};
  char digits[SD_ID128_STRING_MAX];
  std::string text = MapBytes(sd_id128_to_string(id, digits), kUpperCase);
  // Goes from the back, so that a dash doesn't move the places still to come. The 32 digits become
  // groups of 8, 4, 4, 4 and 12.
  for (size_t at : {20, 16, 12, 8}) text.insert(at, "-");
  return "{" + text + "}";
}

// Checks the name, because it becomes part of a line that the interpreter executes.
std::string VariableNamed(const std::string& name) {
  constexpr std::string_view kAllowed = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
  // Capitals come first, so the list above needs no small letters: total_1 becomes %TOTAL_1, while
  // 1A, A$ and an empty name are refused.
  const std::string variable = MapBytes(name, kUpperCase);
  if (variable.empty() || variable[0] < 'A' || variable[0] > 'Z' ||
      variable.find_first_not_of(kAllowed) != variable.npos)
    throw Failure{kWrongType, "This is not a valid variable name"};
  return "%" + variable;
}

// Folders already in PATH are searched first. An empty PATH gets no colon in front, as an empty
// entry would mean the current folder.
void AppendToPath(const std::string& text) {
  const std::string path = EnvironmentValue("PATH").value_or("");
  SetEnvironmentValue("PATH", path.empty() ? text : path + ":" + text);
}

}  // namespace

Script::Script(ocx::Bus& bus) : bus_(bus), instance_(NewInstance()) {
  // A caller may leave while its call still runs. The call can then still hand out objects in its
  // name, after the first ClearAfter, so they are cleared once more after the answer.
  bus.offered().onAnswered = [this](const std::string& caller) {
    if (!callers_.contains(caller)) ClearAfter(caller);
  };
}

const ComponentType* Script::type(Failure&) {
  return &ScriptType();
}

// Members
// ------------------------------------------------------------------------------------------------

uint32_t Script::Get(size_t member, Variant& value, Failure&) {
  if (member == kInstance) value = Variant::Text(instance_);
  if (member == kState) value = Variant::Integer(engine_.isStarted());
  if (member == kTraceOn) value = Variant::Boolean(engine_.traces);
  return kDone;
}

// TraceOn is the one property that can be written, so the index isn't needed. A value that is no
// number turns tracing off. This works before Init, too.
uint32_t Script::Put(size_t, const Variant& value, Failure&) {
  engine_.traces = ToReal(value).value_or(0) != 0;
  return kDone;
}

uint32_t Script::Call(size_t member, std::span<const Variant> arguments, Variant& result,
                      Failure& why) {
  return Guarded(why, [&] {
    if (arguments.size() != ScriptType().members[member].parameters.size())
      throw Failure{kWrongCount};
    if (member != kInit && !engine_.isStarted())
      throw Failure{kRefused, "Init must first be called before accessing this method"};
    result = Do(member, arguments);
  });
}

Variant Script::Do(size_t member, std::span<const Variant> arguments) {
  const std::string first = arguments.empty() ? "" : BytesOf(arguments[0]);
  switch (member) {
    case kInit:
      Init(first);
      return {};
    case kExecute:
      return engine_.Execute(first);
    case kEvaluate: {
      // Calls Do rather than Execute, because the handle of an object is needed here and Execute
      // passes on nothing but the value. The object is lent: it isn't dropped with its last
      // holder.
      const Answer answer = engine_.Do(VLT_EVALUATE, 0, "", arguments);
      return answer.object ? Variant::Object(Wrap(answer.object, false)) : answer.value;
    }
    case kRun:
      Run(first);
      return {};
    case kReset:
      return engine_.Execute("BEGIN");
    case kParameter:
      return engine_.Do(VLT_GET_PARAMETER, 0, "", arguments).value;
    case kSetParameter:
      return engine_.Do(VLT_SET_PARAMETER, 0, "", arguments).value;
    case kNewObject:
      return NewObject(arguments);
    case kAddNamedObject:
      return AddNamedObject(first, arguments[1]);
    default:
      return DeleteNamedObject(first);
  }
}

namespace {

// The folder in which programs begin to look for their files. A folder of the accounting product
// brings its neighbours along.
struct Place {
  std::string folder, searched;
  bool isOfProduct = false;
};

Place PlaceAt(std::string path) {
  if (path.size() > 1 && (path.back() == '/' || path.back() == '\\')) path.pop_back();
  path = FullPath(path);
  const std::optional<FileInfo> folder = FindFile(path);
  if (!folder || folder->kind != FileKind::kFolder)
    throw Failure{kRefused, "The specified path does not exist"};
  // The added slash lets a path that ends in /ORLAN match, while /ORLANDO doesn't. The position
  // also fits the path itself, since capitals are mapped byte by byte. For /srv/ORLAN/SOA it is 4:
  // programs begin in /srv/ORLAN/HOME, and /srv and its three product folders are searched.
  // /srv/ORLAN/DATA isn't among these, so it is added at the end.
  const size_t at = MapBytes(path + "/", kUpperCase).rfind("/ORLAN/");
  if (at == path.npos) return {path, path};
  const std::string product = path.substr(0, at) + "/ORLAN";
  const std::string inside = MapBytes(path.substr(at), kUpperCase);
  std::string searched =
      path.substr(0, at) + ":" + product + "/HOME:" + product + "/SOA:" + product + "/SY";
  const bool isKnown = inside == "/ORLAN" || inside == "/ORLAN/HOME" || inside == "/ORLAN/SOA" ||
                       inside == "/ORLAN/SY";
  if (!isKnown) searched += ":" + path;
  return {product + "/HOME", searched, true};
}

}  // namespace

// Each caller may begin with Init. A caller that needs another folder than the current one must
// learn that it doesn't get it.
void Script::Init(const std::string& path) {
  const std::optional<Place> place = path.empty() ? std::nullopt : std::optional(PlaceAt(path));
  if (engine_.isStarted()) {
    const std::string inUse = CurrentFolder();
    // Real paths are compared, so another spelling or a link to the same folder is accepted. So is
    // another folder of the same product, because PlaceAt turns both into its HOME. An empty path
    // asks for no folder and always passes.
    if (place && RealPath(place->folder) != RealPath(inUse))
      throw Failure{
          kRefused,
          "Init has already been called for the script object: the folder in use is " + inUse};
    return;
  }
  if (place) {
    try {
      ChangeFolder(place->folder);
    } catch (const OsError& error) {
      // The HOME folder was derived, not given by the caller, and may be missing. Programs then
      // begin in the current folder, but the product's folders are still searched.
      if (!place->isOfProduct) throw Failure{kRefused, error.Text()};
    }
    AppendToPath(place->searched);
  }
  engine_.Start();
}

void Script::Run(const std::string& program) {
  // A quote would end the string in the LOAD line, and a line break would end the line itself. If
  // LOAD is refused, its Failure also skips RUN, so no program loaded earlier runs instead.
  if (program.find_first_of("\"\r\n") != program.npos)
    throw Failure{kWrongType, "This is not a valid program name"};
  engine_.Execute("LOAD \"" + program + "\"");
  engine_.Execute("RUN");
}

// Languages that ignore descriptions send the object's path as a string.
Variant Script::AddNamedObject(const std::string& name, const Variant& given) {
  // Stands outside the try block, so a bad name is reported as a failure and not as false.
  const std::string variable = VariableNamed(name);
  try {
    std::shared_ptr<Component> object = given.object;
    // A path says nothing about its program, so it is taken as one of the current caller's.
    if (const std::string path = BytesOf(given); path.starts_with('/'))
      object = ocx::ComponentAt(bus_, {bus_.offered().caller(), path});
    if (!object) throw Failure{kNoValue};
    engine_.Name(variable, *object);
    return Variant::Boolean(true);
  } catch (const Failure& failure) {
    // This failure tells the caller how to change its program, which a plain false would hide.
    if (failure.code == kCallCancelled) throw;
    return Variant::Boolean(false);
  }
}

Variant Script::DeleteNamedObject(const std::string& name) {
  const std::string variable = VariableNamed(name);
  // Runs DELETE OBJECT %X and then %X=0, so that the variable keeps no number. Each has its own
  // try block: the second must run even if the first is refused.
  for (const char* verb : {"DELETE OBJECT ", ""}) {
    try {
      engine_.Execute(verb + variable + (*verb ? "" : "=0"));
    } catch (const Failure&) {  // there was none
    }
  }
  return Variant::Boolean(true);
}

Variant Script::NewObject(std::span<const Variant> arguments) {
  std::vector<Variant> values;
  const std::shared_ptr<VariantArray>& list = arguments[1].array;
  // Without an array, the object is made without values.
  for (size_t i = 0; list && i < list->Count(); ++i) values.push_back(list->At(i));
  const Answer answer = engine_.Do(VLT_NEW_OBJECT, 0, BytesOf(arguments[0]), values);
  if (!answer.object) throw Failure{kNoInterface};
  return Variant::Object(Wrap(answer.object, true));
}

// Objects
// ------------------------------------------------------------------------------------------------

std::shared_ptr<Component> Script::Wrap(int32_t handle, bool isOwner) {
  Handed& handed = objects_[handle];
  std::shared_ptr<ScriptObject>& object = handed.object;
  // A new object is needed if nobody holds one for this handle, or if the interpreter has given
  // the handle to another object since. The entry in objects_ outlives its objects, so that uses
  // goes on counting and no path is used twice.
  if (!object || !object->IsThere()) {
    if (object) bus_.offered().Withdraw(handed.path);
    handed.path = std::string(kScriptPath).append("/").append(std::to_string(handle));
    if (++handed.uses > 1) handed.path += "_" + std::to_string(handed.uses);
    object = std::make_shared<ScriptObject>(engine_, handle, instance_,
                                            [this](int32_t other) { return Wrap(other, false); });
    bus_.offered().Offer(handed.path, ocx::kObjectInterface, object);
  }
  // Ownership is never taken back: an object from NewObject stays owned when Evaluate returns it
  // later.
  object->isOwner |= isOwner;
  object->holders.insert(bus_.offered().caller());
  return object;
}

void Script::CallerCalls(const std::string& caller) {
  callers_.insert(caller);
}

bool Script::CallerLeaves(const std::string& caller) {
  return callers_.erase(caller) > 0;
}

void Script::ClearAfter(const std::string& caller) {
  if (engine_.isStarted()) engine_.CallerGone(caller);
  for (auto& [handle, handed] : objects_) {
    if (!handed.object) continue;
    handed.object->holders.erase(caller);
    if (!handed.object->holders.empty()) continue;
    // The entry is emptied, but this pointer keeps the object alive until it is withdrawn and
    // dropped. Drop(false) then tells the interpreter just about objects that a script has made.
    const std::shared_ptr<ScriptObject> object = std::exchange(handed.object, nullptr);
    bus_.offered().Withdraw(handed.path);
    object->Drop(false);
  }
}

void Script::End() {
  engine_.Stop();
}

}  // namespace vlt::com
