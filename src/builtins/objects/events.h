// Events: what happens to an object is told to a method of another one, or to the program's next
// input as a control code.
//
// An object of the class "*system" hears what happens to the interpreter: FileOpen, FileClose,
// DataAvailable, LoadClass, Timeout. Each is off until ENABLE EVENT asks for it. A method that
// answers an event runs in the middle of whatever the program does and leaves no trace there; its
// errors are its own.
#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>

#include "builtins/program/calls.h"

namespace vlt {

struct MethodDef;

struct EventBinding {
  std::string name;
  int code = 0;  // for the next input; 0 for none
  int32_t target = 0;
  const MethodDef* method = nullptr;  // of the target
};

class Events {
 public:
  void Bind(Interpreter& in, Cursor& c);  // ON EVENT
  void Enable(Interpreter& in, Cursor& c, bool on);
  // Both ends of a binding know each other; one of them goes.
  void Forget(Interpreter& in, Object& object);

  // An event of an object, by the rooms that know of it. False when nobody has asked for it.
  bool Perform(Interpreter& in, int32_t source, std::string_view event, Arguments arguments);

  void FileOpened(Interpreter& in, int channel);
  void FileClosing(Interpreter& in, int channel);
  void DataArrived(Interpreter& in, int channel);  // once for each burst
  void DataRead(int channel) { signalled_.erase(channel); }
  void ClassMissing(Interpreter& in, std::string_view name);

  int32_t systemObject = 0;
  int32_t source = 0;  // of the event that is being performed

 private:
  void BindAll(Interpreter& in, Object& source, Object& target);
  void StopTimer(Interpreter& in);

  bool fileOpen_ = false, loadClass_ = false;
  std::set<int> closing_, arriving_, signalled_;  // channels
  int timer_ = 0;
  bool inTimeout_ = false;
};

}  // namespace vlt
