// Events: what happens to an object is told to a method of another one, or to the program's next
// input as a control code.
//
// An object of the class "*system" hears what happens to the interpreter: FileOpen, FileClose,
// DataAvailable, LoadClass, Timeout. Each is off until ENABLE EVENT asks for it. A method that
// answers an event runs in the middle of whatever the program does and leaves no trace there; its
// errors are its own.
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
  int code = 0;  // for the next input; 0 for none
  int32_t target = 0;
  const MethodDef* method = nullptr;  // of the target
};
using EventBindings = std::vector<EventBinding>;

class Events {
 public:
  void Bind(Interpreter& in, Cursor& c);  // ON EVENT
  void Enable(Interpreter& in, Cursor& c, bool on);
  // Both ends of a binding know each other; one of them goes.
  void Forget(Interpreter& in, Object& object);
  void ForgetOther(int32_t source) { others_.erase(source); }
  // Something that stands for an object goes with it.
  void Follow(int32_t source, int32_t target) { others_[source].target = target; }

  // An event of an object, by the rooms that know of it. False when nobody has asked for it.
  bool Perform(Interpreter& in, int32_t source, std::string_view event, Arguments arguments);
  // The same of something else, by its owner (MemberOwner::EventSource).
  bool PerformOther(Interpreter& in, int32_t source, std::string_view event, Arguments arguments);
  bool HasMethod(int32_t otherSource, std::string_view event);

  void FileOpened(Interpreter& in, int channel);
  void FileClosing(Interpreter& in, int channel);
  void DataArrived(Interpreter& in, int channel);  // once for each burst
  void DataRead(int channel) { signalled_.erase(channel); }
  void ClassMissing(Interpreter& in, std::string_view name);

  int32_t systemObject = 0;
  int32_t source = 0;  // of the event that is being performed

 private:
  struct Other {
    int32_t target = 0;  // whose methods hear of all that they can answer
    EventBindings bindings;
  };
  void BindOther(Interpreter& in, MemberOwner& owner, int32_t source, int32_t target);
  void SetOtherCode(Interpreter& in, MemberOwner& owner, int32_t source, std::string_view name,
                    int code);
  bool Answer(Interpreter& in, int32_t from, const EventBinding* found, Arguments arguments);
  void StopTimer(Interpreter& in);

  bool fileOpen_ = false, loadClass_ = false;
  std::map<int32_t, Other> others_;               // sources that are no objects
  std::set<int> closing_, arriving_, signalled_;  // channels
  int timer_ = 0;
};

}  // namespace vlt
