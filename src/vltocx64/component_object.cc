// A component as a program sees it: its members by name, its events, and its description.
#include <algorithm>

#include "platform/whole_file.h"
#include "vltocx64/block_values.h"
#include "vltocx64/buses.h"
#include "vltocx64/exported_objects.h"
#include "vltocx64/small_objects.h"
#include "vltocx64/state_file.h"
#include "vltocx64/type_names.h"
#include "vltocx64/value_objects.h"

namespace vlt::ocx {

// Turns the null that the component returns on failure into an exception, so the other methods can
// use the result untested. The destructor must not throw and asks the component directly instead.
const ComponentType& ComponentObject::type() const {
  Failure why;
  const ComponentType* type = component_->type(why);
  if (!type) throw why;
  return *type;
}

// Members
// ------------------------------------------------------------------------------------------------

namespace {

// The id is the position in type.members, the number that the component's own Get, Put and Call
// take. The index isn't checked here.
FoundMember FoundAt(const ComponentType& type, size_t index) {
  const ComponentMember& member = type.members[index];
  // A method without arguments may be read like a property, and a property called like a method.
  const int uses = member.isMethod ? kCall | kGet : kCall | kGet | kPut | kPutReference;
  return {static_cast<int>(index), uses};
}

}  // namespace

std::string_view ComponentObject::kindName() const {
  return type().name;
}

// Ignores case and takes the first member that fits, then remembers its position in members_, so
// the next search for that name skips the loop. An unknown name throws; it doesn't return nothing.
std::optional<FoundMember> ComponentObject::FindOwn(std::string_view name) {
  // This copy keeps the component alive until the method returns, even if component_ changes
  // meanwhile. Other methods below do the same.
  const std::shared_ptr<Component> held = component_;
  const ComponentType& known = type();
  if (const auto found = members_.find(name); found != members_.end())
    return FoundAt(known, static_cast<size_t>(found->second));
  for (size_t i = 0; i < known.members.size(); ++i) {
    if (!EqualIgnoringCase(known.members[i].name, name)) continue;
    members_.emplace(name, static_cast<int>(i));
    return FoundAt(known, i);
  }
  throw Failure{kUnknownName};
}

// Prefers the exact spelling. If a type has "Size" before "size", FindOwn returns the first for
// both spellings, while this tells them apart. Without an exact match the usual search decides.
std::optional<FoundMember> ComponentObject::FindExactly(std::string_view name) {
  const ComponentType& known = type();
  for (size_t i = 0; i < known.members.size(); ++i)
    if (known.members[i].name == name) return FoundAt(known, i);
  return Find(name);
}

void ComponentObject::ListOwn(std::vector<std::string>& names) {
  for (const ComponentMember& member : type().members) {
    // The brackets keep a property and a method of one name apart: "Size" and "Size()" are both
    // listed, while a second "Size" is dropped.
    const std::string name = member.name + (member.isMethod ? "()" : "");
    if (std::find(names.begin(), names.end(), name) == names.end()) names.push_back(name);
  }
}

namespace {

// Copies the code into the Failure before throwing it, so the exception has the returned code as
// well as the details that the component filled in.
void Check(uint32_t code, Failure& why) {
  if (code == kDone) return;
  why.code = code;
  throw why;
}

}  // namespace

Answer ComponentObject::Get(Command&, int member) {
  const std::shared_ptr<Component> held = component_;
  Failure why;
  Variant value;
  const auto index = static_cast<size_t>(member);
  // FoundAt lets a method be read, so a read of a method becomes a call without arguments.
  const bool isMethod = MemberAt(member).isMethod;
  Check(isMethod ? held->Call(index, {}, value, why) : held->Get(index, value, why), why);
  return value;
}

void ComponentObject::Put(Command& command, int member) {
  if (command.count() == 0) command.Refuse(kWrongCount);
  const std::shared_ptr<Component> held = component_;
  Failure why;
  if (command.count() > 1)
    command.Refuse(kWrongCount);  // nothing here has properties with an index
  // "o" is the bus type of an object path. Such a property takes the argument as an object, any
  // other as a plain value.
  const bool isObject = MemberAt(member).result == "o";
  const Variant value = isObject ? command.PassedObject(0) : command.Passed(0);
  Check(held->Put(static_cast<size_t>(member), value, why), why);
}

// Returns the method of the same name, if there is one: a name may stand for a property and a
// method.
int ComponentObject::MethodInPlaceOf(int property) const {
  // Returns the property itself if no method shares its name, so the caller has to look at
  // isMethod again.
  const std::vector<ComponentMember>& members = type().members;
  for (size_t i = 0; i < members.size(); ++i)
    if (members[i].isMethod && EqualIgnoringCase(members[i].name, MemberAt(property).name))
      return static_cast<int>(i);
  return property;
}

Answer ComponentObject::Call(Command& command, int member) {
  // The search by name may have found the property of a pair, but a call means the method. If
  // there is only a property, the number of arguments decides: none reads it, one sets it, and Put
  // refuses more.
  if (!MemberAt(member).isMethod) member = MethodInPlaceOf(member);
  if (!MemberAt(member).isMethod) {
    if (command.count() == 0) return Get(command, member);
    Put(command, member);
    return {};
  }
  const std::shared_ptr<Component> held = component_;
  std::vector<Variant> arguments;
  // The arguments keep the order in which the program gave them.
  for (size_t i = 0; i < command.count(); ++i) arguments.push_back(command.Passed(i));
  Failure why;
  Variant result;
  Check(held->Call(static_cast<size_t>(member), arguments, result, why), why);
  return result;
}

// Description
// ------------------------------------------------------------------------------------------------

Answer ComponentObject::ForEach(Command&) {
  // The whole list is fetched now, and the child object gets it by move. It walks through these
  // items without asking the component for the list again.
  const std::shared_ptr<Component> held = component_;
  std::vector<Variant> items;
  Failure why;
  Check(held->List(items, why), why);
  return Answer::Of(library_.EnterChild(
      *this, "VltForEach", std::make_shared<ForEachObject>(library_, std::move(items))));
}

Answer ComponentObject::Constants(Command&) {
  return Answer::Of(library_.EnterChild(
      *this, "VltConstants", std::make_shared<ConstantsObject>(library_, type().constants)));
}

// Collects the record types in results and parameters of all members. Records lists them and
// AllocateRecord accepts nothing else.
static std::vector<std::string> RecordTypes(const ComponentType& type) {
  std::vector<std::string> types;
  for (const ComponentMember& member : type.members) {
    FindRecordTypes(member.result, types);
    for (const ComponentValue& parameter : member.parameters)
      FindRecordTypes(parameter.type, types);
  }
  return types;
}

std::string ComponentObject::Records() {
  return JoinSorted(RecordTypes(type()));
}

Answer ComponentObject::AllocateRecord(Command& command) {
  const std::string wanted = command.Text(0);
  const std::vector<std::string> types = RecordTypes(type());
  // The comparison is exact, including case, in contrast to the search for members.
  if (std::find(types.begin(), types.end(), wanted) == types.end()) command.Refuse(kNoInterface);
  // Only the type is filled in here, so that the record can later be matched with the parameter it
  // is meant for.
  Variant value(VariantType::kRecord);
  value.record = std::make_shared<VariantRecord>();
  value.record->type = wanted;
  return Answer::Of(
      library_.EnterChild(*this, command.name, std::make_shared<RecordObject>(library_, value)));
}

// Gives one "Key=value" line for each fact, then one for each parameter. They are numbered from 1:
// the first, called x, gives "Param1=x(...)" with its type in the brackets. Built-in members have
// no entry in the type and count as unknown.
std::vector<std::string> ComponentObject::Describe(std::string_view name) {
  const std::optional<FoundMember> found = FindExactly(name);
  if (!found || found->isBuiltIn) throw Failure{kUnknownName};
  const ComponentMember& member = MemberAt(found->id);
  std::vector<std::string> lines = {
      "Name=" + member.name,
      "HelpString=\"\"",
      std::string("CallType=") + (member.isMethod ? "Method" : "Property"),
      "ResultType=" + TypeName(member.result),
      "ParamCount=" + std::to_string(member.parameters.size()),
      "OptionalCount=0"};
  for (size_t i = 0; i < member.parameters.size(); ++i) {
    const ComponentValue& parameter = member.parameters[i];
    lines.push_back("Param" + std::to_string(i + 1) + "=" + parameter.name + "(" +
                    TypeName(parameter.type) + ")");
  }
  return lines;
}

// Events
// ------------------------------------------------------------------------------------------------

void ComponentObject::Bind(int32_t object) {
  // Only binding needs events. Zero unbinds and gets past this test for any component.
  if (object && type().events.empty()) throw Failure{kNoInterface};
  boundTo_ = object;
  if (object) return Listen();
  for (size_t event : events_) component_->Attend(event, false);
  events_.clear();
}

// Connects the component's callbacks to this object. Repeated calls just replace the same two
// functions. runsProgram tells the component whether the program has a method with the event's
// name.
void ComponentObject::Listen() {
  component_->onEvents = [this] { Deliver(); };
  component_->runsProgram = [this](size_t event) {
    return host->HasMethod(handle, type().events[event].name);
  };
}

void ComponentObject::Attend(std::string_view name, bool on) {
  const std::vector<ComponentEvent>& events = type().events;
  const auto event = std::find_if(events.begin(), events.end(), [&](const ComponentEvent& e) {
    return EqualIgnoringCase(e.name, name);
  });
  if (event == events.end()) throw Failure{kNoMember, "There is no event " + std::string(name)};
  const auto number = static_cast<size_t>(event - events.begin());
  // Nothing changes if the event is already in the wanted state, so the component isn't told
  // twice.
  if (on == events_.contains(number)) return;
  if (on)
    events_.insert(number);
  else
    events_.erase(number);
  // The callbacks must be in place before the component begins to report the event.
  Listen();
  // A global object attends to all events for other programs. Switching one off here would take it
  // from them, so only events_ changes, and Deliver goes by that.
  if (global_.empty()) component_->Attend(number, on);
}

// Sorted without regard to case, each name with its state in front and a comma behind, such as
// "+Click,-Move,". Without events the text is empty.
std::string ComponentObject::Events() const {
  std::vector<std::string> names;
  const std::vector<ComponentEvent>& events = type().events;
  for (size_t i = 0; i < events.size(); ++i) names.push_back(events[i].name);
  std::stable_sort(names.begin(), names.end(), LessIgnoringCase());
  std::string list;
  for (const std::string& name : names) {
    // Sorting has lost the positions, and events_ holds positions, so the event is looked up
    // again.
    const auto event = std::find_if(events.begin(), events.end(),
                                    [&](const ComponentEvent& e) { return e.name == name; });
    list +=
        (events_.contains(static_cast<size_t>(event - events.begin())) ? "+" : "-") + name + ",";
  }
  return list;
}

// Each event calls the method that has its name. Program code runs here and may do anything.
void ComponentObject::Deliver() {
  // Program code may release this object while it runs. The two copies keep object and component
  // alive until the loop ends, and the loop stops as soon as the handle no longer leads to this
  // same object.
  const std::shared_ptr<Object> self = library_.Find(handle);
  const std::shared_ptr<Component> held = component_;
  size_t event = 0;
  std::vector<Variant> arguments;
  while (self && library_.Find(handle) == self && held->TakeEvent(event, arguments)) {
    const ComponentEvent& description = type().events[event];
    // Other programs get the event whether or not this program attends to it.
    if (!global_.empty()) EmitGlobal(library_.buses().User(*host), global_, description, arguments);
    // The event may have been taken only for the global object. The arguments are cleared because
    // the next round uses the same vector.
    if (!events_.contains(event)) {
      arguments.clear();
      continue;
    }
    // The block holds only a pointer, so this copy has to live until Notify returns.
    const std::string name = description.name;
    VltBlock block = {};
    block.code = VLT_CALL;
    block.handle = boundTo_;
    block.name = name.c_str();
    const ObjectArguments values(library_, *this, block, arguments);
    host->Notify(handle, block);
    arguments.clear();
  }
}

// Gives up the global name first, then calls the finalizer. Its failure is ignored whether it
// comes as a code or as an exception, since the object goes anyway.
void ComponentObject::Leave() {
  if (!global_.empty()) WithdrawGlobal(library_.buses().User(*host), global_);
  if (finalizer.empty()) return;
  const std::shared_ptr<Component> held = component_;
  Failure ignored;
  Variant result;
  try {
    if (const std::optional<FoundMember> method = FindOwn(finalizer))
      held->Call(static_cast<size_t>(method->id), {}, result, ignored);
  } catch (const Failure&) {
  }
}

// From then on, other programs receive all of its events.
Answer ComponentObject::MakeGlobal(Command& command) {
  const std::string name = command.Text(0);
  // An object can have one global name at a time. If OfferGlobally throws, global_ stays empty and
  // the object is as before.
  if (!global_.empty()) command.Refuse(kNameTaken);
  global_ = OfferGlobally(library_.buses().User(*host), name, component_);
  Listen();
  // Goes past events_ on purpose: that set keeps just what this program wants, which is how
  // Deliver tells the two apart.
  for (size_t event = 0; event < type().events.size(); ++event) component_->Attend(event, true);
  return Variant::Boolean(true);
}

// Answers 1 if the file was written and 0 for a failure or for a component that is no widget.
Answer ComponentObject::Save(Command& command) {
  const std::string name = command.Text(0);
  if (!component_->IsWidget()) return Variant::Integer(0);
  Failure ignored;  // the old file remains then
  const uint32_t code = Guarded(ignored, [&] {
    const std::string path = host->FilePath(StateFileName(name), true);
    // Type name and changed properties are what OpenDesign needs to make the widget again.
    WriteWholeFile(path, WriteState({type().name, component_->Changes()}));
  });
  return Variant::Integer(code == kDone);
}

ComponentObject::~ComponentObject() {
  if (events_.empty() && global_.empty()) return;
  // Others may still hold the component, and both callbacks point to this object, so they are
  // removed before the events are switched off.
  component_->onEvents = nullptr;
  component_->runsProgram = nullptr;
  Failure gone;
  // If the type can't be had, known is null and the loop doesn't run.
  const ComponentType* const known = component_->type(gone);
  for (size_t event = 0; known && event < known->events.size(); ++event)
    component_->Attend(event, false);
}

}  // namespace vlt::ocx
