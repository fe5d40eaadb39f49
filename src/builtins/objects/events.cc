/*
 * Connects event sources with the methods or control codes that answer them, and runs those when
 * an event occurs. Objects of a class keep their bindings themselves; other sources have theirs in
 * others_ and must be told through Attend which events to report. Perform and PerformOther find
 * the binding, and Answer then sends the code, calls the method, or does both. The switches set by
 * Enable decide which file, class and timer events go to the system object. Forget has to be
 * called for an object that goes away, since bindings refer to it by index.
 */
#include "builtins/objects/events.h"

#include <algorithm>

#include "base/number_text.h"
#include "base/text.h"
#include "builtins/objects/member_access.h"
#include "builtins/objects/objects.h"
#include "builtins/program/programs.h"
#include "core/inner_run.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_path.h"
#include "core/waiting.h"

namespace vlt {
namespace {

EventBinding* FindBinding(EventBindings& bindings, std::string_view name) {
  for (EventBinding& binding : bindings)
    if (EqualIgnoringCase(binding.name, name)) return &binding;
  return nullptr;
}

// Adds an empty binding if there is none. The caller must fill it, or call DropEmpty; the
// reference may become invalid when the list changes.
EventBinding& BindingOf(EventBindings& bindings, std::string_view name) {
  EventBinding* binding = FindBinding(bindings, name);
  return binding ? *binding : bindings.emplace_back(EventBinding{std::string(name)});
}

// Keeps the rule that a listed binding has a code or a target, so finding one means that the event
// is answered.
void DropEmpty(EventBindings& bindings) {
  std::erase_if(bindings, [](const EventBinding& b) { return !b.code && !b.target; });
}

// Code 0 removes the code. The binding itself goes too, unless a method still handles the event.
void SetCode(EventBindings& bindings, std::string_view name, int code) {
  BindingOf(bindings, name).code = code;
  DropEmpty(bindings);
}

// Takes an object's index, not its handle. Target and method are cleared together, while a control
// code for the same event survives.
void DropTarget(EventBindings& bindings, int32_t target) {
  for (EventBinding& binding : bindings)
    if (binding.target == target) binding.target = 0, binding.method = nullptr;
  DropEmpty(bindings);
}

// The parameter decides which sign handles have, and one with the other sign is refused before the
// lookup.
Object& NeedHandle(Objects& objects, Interpreter& in, int64_t handle) {
  if (handle < 0 && !in.parameters[param::kNegativeHandles]) RaiseError(in, Error::Object);
  if (handle > 0 && in.parameters[param::kNegativeHandles]) RaiseError(in, Error::Object);
  return objects.Need(handle);
}

// Collects the methods of a class, for each name and signature the most derived one.
void CollectMethods(const ClassDef& type, std::vector<const MethodDef*>& methods) {
  // The last declaration comes first and the class precedes its parents, so the first method found
  // for a name and signature is the one to keep.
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

void BindMethods(EventBindings& bindings, Object& target) {
  std::vector<const MethodDef*> methods;
  CollectMethods(*target.type, methods);
  for (const MethodDef* method : methods) {
    // An overriding method without an event has already displaced the inherited one in the list,
    // so that event isn't bound.
    if (method->event.empty()) continue;
    EventBinding& binding = BindingOf(bindings, method->event);
    binding.target = target.index;
    binding.method = method;
    // Tells Forget that other sources may refer to this object; without it the search there is
    // skipped.
    target.isEventTarget = true;
  }
}

struct OtherSource {
  MemberOwner* owner = nullptr;
  int32_t number = 0;
};

// Asks the owners in turn; the first that returns a number other than 0 has the source. An
// object's handle is never passed to them, and a null owner in the result means that none was
// found.
OtherSource FindOther(Interpreter& in, int64_t handle) {
  if (!ProgramsOf(in).objects.IsObjectHandle(handle))
    for (const auto& owner : ProgramsOf(in).memberOwners)
      if (const int32_t number = owner->EventSource(in, static_cast<int32_t>(handle)))
        return {owner.get(), number};
  return {};
}

}  // namespace

// Binding
// ------------------------------------------------------------------------------------------------

// Sources that aren't objects of a class report an event only while something is bound to it.
void Events::BindOther(Interpreter& in, MemberOwner& owner, int32_t source, int32_t target) {
  Other& other = others_[source];
  // Target 0 ends the connection. Events that also have a control code stay bound and attended.
  if (target == 0) {
    const int32_t before = std::exchange(other.target, 0);
    // The copy is needed to find out which names DropTarget has removed, as the owner must stop
    // reporting exactly these.
    const EventBindings all = other.bindings;
    // The target is stored as a handle here but as an index in the bindings, hence the
    // subtraction.
    DropTarget(other.bindings, before - kFirstHandle);
    for (const EventBinding& binding : all)
      if (!FindBinding(other.bindings, binding.name)) owner.Attend(in, source, binding.name, false);
    // The lookup at the top creates an entry even for a source that had none, so an empty one is
    // removed here.
    if (others_[source].bindings.empty()) others_.erase(source);
    return owner.Connect(in, source, 0);
  }
  Object& object = NeedHandle(ProgramsOf(in).objects, in, target);
  if (other.target || !other.bindings.empty())
    RaiseError(in, Error::NoMember, "Event support is already active");
  // The binding is recorded last. If Connect or Attend raises an error, no event leads to the
  // object yet.
  owner.Connect(in, source, kFirstHandle + object.index);
  EventBindings wanted;
  BindMethods(wanted, object);
  for (const EventBinding& binding : wanted) owner.Attend(in, source, binding.name, true);
  // Needed even if no method handles an event, because the source is still connected and Forget
  // has to undo that.
  object.isEventTarget = true;
  others_[source] = {kFirstHandle + object.index, std::move(wanted)};
}

void Events::SetOtherCode(Interpreter& in, MemberOwner& owner, int32_t source,
                          std::string_view name, int code) {
  // Attending comes first, so a code isn't stored for an event that the owner refuses with an
  // error.
  if (code) owner.Attend(in, source, name, true);
  EventBindings& bindings = others_[source].bindings;
  SetCode(bindings, name, code);
  // Still bound, by the new code or by a method, so the owner has to go on reporting the event.
  if (FindBinding(bindings, name)) return;
  // The reference bindings points into this entry and must not be used after the erasure.
  if (bindings.empty() && !others_[source].target) others_.erase(source);
  if (!code) owner.Attend(in, source, name, false);
}

// Returns the client's objects if the source is one of them. Its events can only go to an object
// there, or come back as control codes.
static RemoteObjects* DistantSource(Interpreter& in, int64_t source) {
  RemoteObjects* const distant = ProgramsOf(in).distant.get();
  return distant && distant->Has(source) ? distant : nullptr;
}

// Handles two forms: FROM source PROCESS target binds the methods of an object, and name FROM
// source with PREINPUT or REMOVE sets or clears one code. In both, the source is looked for on the
// client first, then among the member owners, and last among the objects of classes.
void Events::Bind(Interpreter& in, Cursor& c) {
  Objects& objects = ProgramsOf(in).objects;
  std::string name;
  const bool bindsAll = c.At(Token::WordFrom);
  if (!bindsAll) name = c.Text();
  c.Expect(Token::WordFrom);
  const int64_t source = c.Integer();
  if (bindsAll) {
    c.Accept(Token::Process);
    const int32_t target = c.Integer();
    c.ErrClause();
    if (RemoteObjects* const distant = DistantSource(in, source)) {
      if (target > 0) RaiseError(in, Error::Object);
      return distant->Execute("ON EVENT FROM " + std::to_string(source) + " PROCESS " +
                              std::to_string(target));
    }
    if (const OtherSource other = FindOther(in, source); other.owner)
      return BindOther(in, *other.owner, other.number, target);
    return BindMethods(NeedHandle(objects, in, source).events, NeedHandle(objects, in, target));
  }
  // REMOVE leaves the code at 0, which SetCode and the statement for the client take as removal.
  int code = 0;
  if (c.Accept(Token::Preinput))
    code = c.Integer(-32000, 32000);
  else
    c.Expect(Token::Remove);
  c.ErrClause();
  if (RemoteObjects* const distant = DistantSource(in, source))
    return distant->Execute("ON EVENT " + QuoteBasicString(name) + " FROM " +
                            std::to_string(source) + " PREINPUT " + std::to_string(code));
  if (const OtherSource other = FindOther(in, source); other.owner)
    return SetOtherCode(in, *other.owner, other.number, name, code);
  SetCode(NeedHandle(objects, in, source).events, name, code);
}

void Events::Forget(Interpreter& in, Object& object) {
  object.events.clear();
  if (object.isEventTarget) {
    Objects& objects = ProgramsOf(in).objects;
    // Starts at 1, as index 0 stands for no object.
    for (size_t i = 1; i < objects.Size(); ++i) {
      Object* source = objects.ByIndex(static_cast<int32_t>(i));
      if (source) DropTarget(source->events, object.index);
    }
    // BindOther may erase entries of others_, so the sources are gathered before it is called for
    // them.
    std::vector<int32_t> followers;
    for (auto& [source, other] : others_)
      if (other.target == kFirstHandle + object.index) followers.push_back(source);
    for (int32_t source : followers)
      if (const OtherSource other = FindOther(in, source); other.owner)
        BindOther(in, *other.owner, source, 0);
  }
  // Without the system object nobody receives these events, so their switches and the timer are
  // turned off.
  if (systemObject != object.index) return;
  systemObject = 0;
  fileOpen_ = loadClass_ = false;
  StopTimer(in);
}

// Performing
// ------------------------------------------------------------------------------------------------

bool Events::Perform(Interpreter& in, int32_t from, std::string_view event, Arguments arguments) {
  Object* object = ProgramsOf(in).objects.ByIndex(from);
  return Answer(in, from, object ? FindBinding(object->events, event) : nullptr,
                std::move(arguments));
}

// An event's value may have any type; a method with a string parameter receives numbers as strings.
static void GiveTexts(const MethodDef& method, Arguments& arguments) {
  uint64_t kinds = method.signature;  // the last parameter first
  // Reads the signature from its lowest bit, which belongs to the last parameter, until the
  // leading 1 is left. For binary 110 the last argument becomes text if it is a number, and the
  // first stays as it is. The signature of "*" is 1, so nothing is converted.
  for (auto at = arguments.rbegin(); at != arguments.rend() && kinds > 1; ++at, kinds >>= 1)
    if (!(kinds & 1) && at->kind == Kind::Number) *at = Argument(NumberToText({}, {}, at->number));
}

bool Events::PerformOther(Interpreter& in, int32_t source, std::string_view event,
                          Arguments arguments) {
  const auto other = others_.find(source);
  const EventBinding* const found =
      other == others_.end() ? nullptr : FindBinding(other->second.bindings, event);
  if (found && found->method) GiveTexts(*found->method, arguments);
  // The source isn't an object of a class, so 0 is passed in place of an index.
  return Answer(in, 0, found, std::move(arguments));
}

// True only if an object handles the event; a control code alone doesn't count.
bool Events::HasMethod(int32_t otherSource, std::string_view event) {
  const auto other = others_.find(otherSource);
  const EventBinding* const binding =
      other == others_.end() ? nullptr : FindBinding(other->second.bindings, event);
  return binding && binding->target;
}

// Returns true if the event is bound, even if the method isn't run or ends with an error.
bool Events::Answer(Interpreter& in, int32_t from, const EventBinding* found, Arguments arguments) {
  if (!found) return false;
  // A program that is being stopped must not start again.
  if (in.pending & kPendingStop) return true;
  Objects& objects = ProgramsOf(in).objects;
  // A copy, because the method may change the bindings while it runs, and found points into them.
  const EventBinding binding = *found;
  if (binding.code) in.host->PreInput(binding.code);
  Object* target = objects.ByIndex(binding.target);
  // A binding with just a control code ends here.
  if (!target) return true;

  // Events can nest, so the previous source and interrupted level are kept and put back rather
  // than cleared.
  const struct Answering {  // restores the state also if an exception passes
    Interpreter& in;
    int32_t& source;
    const int32_t before;
    const Level* const interrupted = std::exchange(in.interrupted, in.level.get());
    ~Answering() {
      in.interrupted = interrupted;
      source = before;
    }
  } answering{in, source, std::exchange(source, from)};
  const AttemptGuard attempt(in);
  LastStatements last(in);
  const Lend lend = Lend::Nothing;
  try {
    // The owner is the class that declares the method, which may be a parent of the target's
    // class. The code is present, because the parser reads an event only for methods that aren't
    // inline.
    const Outcome outcome = objects.Call(*target, *binding.method->owner, *binding.method->code,
                                         binding.method->name, std::move(arguments), lend);
    // The interrupted program doesn't get the error of a method; it is logged, unless the outcome
    // is an exit.
    if (outcome.IsError() && !outcome.isExit) ProgramsOf(in).LogUnheardError(outcome.code);
  } catch (const Resume&) {
    EndWaitingRun(in);  // the event may have been raised outside of a statement
  }
  last.PutBack();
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
  // The channel's state is cleared before the method runs, so a file opened later under the same
  // number starts without these switches.
  signalled_.erase(channel);
  arriving_.erase(channel);
  // Erasing is also the test, so the event is performed once for each time it was enabled.
  if (closing_.erase(channel))
    Perform(in, systemObject, "FileClose", {Argument(vlt::Number(channel))});
}

void Events::DataArrived(Interpreter& in, int channel) {
  // A second arrival on the channel is ignored until ENABLE or DISABLE for its data, or its
  // closing, clears the mark.
  if (!arriving_.contains(channel) || !signalled_.insert(channel).second) return;
  Perform(in, systemObject, "DataAvailable", {Argument(vlt::Number(channel))});
}

void Events::ClassMissing(Interpreter& in, std::string_view name) {
  if (loadClass_) Perform(in, systemObject, "LoadClass", {Argument(name)});
}

// Switches
// ------------------------------------------------------------------------------------------------

void Events::StopTimer(Interpreter& in) {
  // The timer's number is set to 0 in the same step, so a repeated call does nothing.
  if (timer_) in.host->StopTimer(std::exchange(timer_, 0));
}

void Events::Enable(Interpreter& in, Cursor& c, bool on) {
  // Reads the channel number and insists that the channel is open, when switching off as well as
  // on.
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
      if (!in.channels->AttendInput(number, on)) RaiseError(in, Error::NotAllowed);
      // Allows the next arrival to raise an event again, so a method can enable it anew after
      // reading.
      signalled_.erase(number);
      if (on)
        arriving_.insert(number);
      else
        arriving_.erase(number);
      // Runs for any channel, but passes on the state of channel 0, which the host itself has to
      // watch.
      in.host->AttendInput(arriving_.contains(0));
      break;
    }
    case Token::VarTimeOfDay: {
      // Stopping first keeps at most one timer running, and a new interval replaces the old one.
      StopTimer(in);
      if (!on) break;
      c.Take();
      vlt::Number seconds = c.Number();
      // Lowering the scale by 3 multiplies by 1000, turning seconds into milliseconds: 2.5 becomes
      // 2500.
      seconds.scale -= 3;
      int32_t milliseconds = ToInt32(seconds);
      // Zero, negative and too small intervals are refused here, after the old timer has been
      // stopped.
      if (milliseconds < 1) RaiseError(in, Error::Range);
      // The callback keeps references to this object and the interpreter, so both must outlive the
      // timer.
      timer_ = in.host->StartTimer(milliseconds, {"timer"},
                                   [this, &in] { Perform(in, systemObject, "Timeout", {}); });
      break;
    }
    default:
      break;
  }
}

}  // namespace vlt
