// Events: calls a method of one object when something happens to another one, or passes a control
// code to the program's next input.
//
// An object of the class "*system" receives the events of the interpreter: FileOpen, FileClose,
// DataAvailable, LoadClass, Timeout. Each is off until ENABLE EVENT turns it on. The method that
// handles an event is a callback: it runs in the middle of whatever the program does and leaves
// that program's state as it was. Its errors don't reach the program.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "builtins/program/calls.h"

namespace vlt {

class MemberOwner;
struct MethodDef;

struct EventBinding {
  std::string name;
  int code = 0;  // control code for the next input; 0: none
  int32_t target = 0;
  const MethodDef* method = nullptr;  // of the target
};
using EventBindings = std::vector<EventBinding>;

class Events {
 public:
  void Bind(Interpreter& in, Cursor& c);  // ON EVENT
  void Enable(Interpreter& in, Cursor& c, bool on);
  // Removes all bindings of an object that is being destroyed, both as source and as target.
  void Forget(Interpreter& in, Object& object);
  void ForgetOther(int32_t source) { others_.erase(source); }
  // Binds the lifetime of `source`, which represents an object but isn't one, to that object.
  void Follow(int32_t source, int32_t target) { others_[source].target = target; }

  // Raises an event of an object; called by the modules that detect it. Returns false if nothing is
  // bound to it.
  bool Perform(Interpreter& in, int32_t source, std::string_view event, Arguments arguments);
  // Raises an event of a source that isn't an object of a class (MemberOwner::EventSource).
  bool PerformOther(Interpreter& in, int32_t source, std::string_view event, Arguments arguments);
  bool HasMethod(int32_t otherSource, std::string_view event);

  void FileOpened(Interpreter& in, int channel);
  void FileClosing(Interpreter& in, int channel);
  void DataArrived(Interpreter& in, int channel);  // raises one event for each burst
  void DataRead(int channel) { signalled_.erase(channel); }
  void ClassMissing(Interpreter& in, std::string_view name);

  int32_t systemObject = 0;
  int32_t source = 0;  // of the event that is being handled

 private:
  struct Other {
    int32_t target = 0;  // object whose methods receive all events that they can handle
    EventBindings bindings;
  };
  void BindOther(Interpreter& in, MemberOwner& owner, int32_t source, int32_t target);
  void SetOtherCode(Interpreter& in, MemberOwner& owner, int32_t source, std::string_view name,
                    int code);
  bool Answer(Interpreter& in, int32_t from, const EventBinding* found, Arguments arguments);
  void StopTimer(Interpreter& in);

  bool fileOpen_ = false, loadClass_ = false;
  std::map<int32_t, Other> others_;               // sources that aren't objects of a class
  std::set<int> closing_, arriving_, signalled_;  // channels
  int timer_ = 0;
};

}  // namespace vlt
