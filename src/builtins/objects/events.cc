#include "builtins/objects/events.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/objects/objects.h"
#include "builtins/program/programs.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_path.h"

namespace vlt {
namespace {

EventBinding* FindBinding(Object& source, std::string_view name) {
  for (EventBinding& binding : source.events)
    if (EqualIgnoringCase(binding.name, name)) return &binding;
  return nullptr;
}

void DropIfEmpty(Object& source, const EventBinding& binding) {
  if (binding.code || binding.target) return;
  std::erase_if(source.events, [&](const EventBinding& other) { return &other == &binding; });
}

void SetCode(Object& source, std::string_view name, int code) {
  EventBinding* binding = FindBinding(source, name);
  if (!binding) {
    if (!code) return;
    binding = &source.events.emplace_back(EventBinding{std::string(name)});
  }
  binding->code = code;
  DropIfEmpty(source, *binding);
}

Object& NeedHandle(Objects& objects, Interpreter& in, int64_t handle) {
  if (handle < 0 && !in.parameters[param::kNegativeHandles]) RaiseError(in, Error::Object);
  if (handle > 0 && in.parameters[param::kNegativeHandles]) RaiseError(in, Error::Object);
  return objects.Need(handle);
}

// The methods of a class that answer events, the most derived one of each name and pattern.
void CollectMethods(const ClassDef& type, std::vector<const MethodDef*>& methods) {
  for (auto at = type.methods.rbegin(); at != type.methods.rend(); ++at) {
    const MethodDef& method = **at;
    bool isKnown = std::any_of(methods.begin(), methods.end(), [&](const MethodDef* other) {
      return other->kind == method.kind && other->signature == method.signature &&
             other->arrays == method.arrays && EqualIgnoringCase(other->name, method.name);
    });
    if (!isKnown) methods.push_back(&method);
  }
  for (const ClassDef* parent : type.parents) CollectMethods(*parent, methods);
}

}  // namespace

// Binding
// ------------------------------------------------------------------------------------------------

void Events::BindAll(Interpreter&, Object& source, Object& target) {
  std::vector<const MethodDef*> methods;
  CollectMethods(*target.type, methods);
  for (const MethodDef* method : methods) {
    if (method->event.empty()) continue;
    EventBinding* binding = FindBinding(source, method->event);
    if (!binding) binding = &source.events.emplace_back(EventBinding{method->event});
    binding->target = target.index;
    binding->method = method;
    target.isEventTarget = true;
  }
}

void Events::Bind(Interpreter& in, Cursor& c) {
  Objects& objects = ProgramsOf(in).objects;
  std::string name;
  const bool bindsAll = c.At(Token::WordFrom);
  if (!bindsAll) name = c.Text();
  c.Expect(Token::WordFrom);
  const int64_t source = c.Integer();
  if (bindsAll) {
    c.Accept(Token::Process);
    const int64_t target = c.Integer();
    c.ErrClause();
    return BindAll(in, NeedHandle(objects, in, source), NeedHandle(objects, in, target));
  }
  int code = 0;
  if (c.Accept(Token::Preinput))
    code = c.Integer(-32000, 32000);
  else
    c.Expect(Token::Remove);
  c.ErrClause();
  SetCode(NeedHandle(objects, in, source), name, code);
}

void Events::Forget(Interpreter& in, Object& object) {
  object.events.clear();
  if (object.isEventTarget) {
    Objects& objects = ProgramsOf(in).objects;
    for (size_t i = 1; i < objects.Size(); ++i) {
      Object* source = objects.ByIndex(static_cast<int32_t>(i));
      if (!source) continue;
      for (EventBinding& binding : source->events)
        if (binding.target == object.index) binding.target = 0, binding.method = nullptr;
      std::erase_if(source->events, [](const EventBinding& b) { return !b.code && !b.target; });
    }
  }
  if (systemObject != object.index) return;
  systemObject = 0;
  fileOpen_ = loadClass_ = false;
  StopTimer(in);
}

// Performing
// ------------------------------------------------------------------------------------------------

bool Events::Perform(Interpreter& in, int32_t from, std::string_view event, Arguments arguments) {
  Objects& objects = ProgramsOf(in).objects;
  Object* object = objects.ByIndex(from);
  const EventBinding* found = object ? FindBinding(*object, event) : nullptr;
  if (!found) return false;
  const EventBinding binding = *found;
  if (binding.code) in.host->PreInput(binding.code);
  Object* target = objects.ByIndex(binding.target);
  if (!target) return true;

  const int32_t outerSource = std::exchange(source, from);
  const int number = in.errors.number;
  const std::shared_ptr<ErrorInfo> info = in.errors.info;
  in.errors.info = nullptr;
  const Lend lend = Lend::Nothing;
  try {
    objects.Call(*target, *binding.method->owner, *binding.method->code, binding.method->name,
                 std::move(arguments), lend);
  } catch (const Resume&) {
    // The method has ended the whole program. Who raised the event may be no statement.
    in.Request(kPendingStop);
  }
  in.errors.number = number;
  in.errors.info = info;
  source = outerSource;
  return true;
}

void Events::FileOpened(Interpreter& in, int channel) {
  if (!fileOpen_) return;
  Arguments arguments;
  arguments.emplace_back(PathForProgram(in, in.fileNames.lastPath));
  arguments.emplace_back(vlt::Number(channel));
  Perform(in, systemObject, "FileOpen", std::move(arguments));
}

void Events::FileClosing(Interpreter& in, int channel) {
  signalled_.erase(channel);
  arriving_.erase(channel);
  if (closing_.erase(channel))
    Perform(in, systemObject, "FileClose", {Argument(vlt::Number(channel))});
}

void Events::DataArrived(Interpreter& in, int channel) {
  if (!arriving_.contains(channel) || !signalled_.insert(channel).second) return;
  Perform(in, systemObject, "DataAvailable", {Argument(vlt::Number(channel))});
}

void Events::ClassMissing(Interpreter& in, std::string_view name) {
  if (loadClass_) Perform(in, systemObject, "LoadClass", {Argument(name)});
}

// Switches
// ------------------------------------------------------------------------------------------------

void Events::StopTimer(Interpreter& in) {
  if (timer_) in.host->StopTimer(std::exchange(timer_, 0));
}

void Events::Enable(Interpreter& in, Cursor& c, bool on) {
  auto channel = [&] {
    constexpr int kMostChannel = 65000;
    int number = c.Integer(0, kMostChannel);
    c.ErrClause();
    if (!in.channels->IsOpen(number)) RaiseError(in, Error::NotAllowed);
    return number;
  };
  switch (c.Take()) {
    case Token::Open:
      fileOpen_ = on;
      break;
    case Token::Load:
      loadClass_ = on;
      break;
    case Token::Close:
      if (int number = channel(); on)
        closing_.insert(number);
      else
        closing_.erase(number);
      break;
    case Token::Data: {
      const int number = channel();
      if (!in.channels->TellsOfInput(number)) RaiseError(in, Error::NotAllowed);
      signalled_.erase(number);
      if (on)
        arriving_.insert(number);
      else
        arriving_.erase(number);
      in.host->AttendInput(arriving_.contains(0));
      break;
    }
    case Token::VarTimeOfDay: {
      StopTimer(in);
      if (!on) break;
      c.Take();
      vlt::Number seconds = c.Number();
      seconds.scale -= 3;
      int32_t milliseconds = ToInt32(seconds);
      if (milliseconds < 1) RaiseError(in, Error::Range);
      timer_ = in.host->StartTimer(milliseconds, [this, &in] {
        if (inTimeout_) return;  // its method waits: the next tick comes in time
        inTimeout_ = true;
        Perform(in, systemObject, "Timeout", {});
        inTimeout_ = false;
      });
      break;
    }
    default:
      break;
  }
}

}  // namespace vlt
