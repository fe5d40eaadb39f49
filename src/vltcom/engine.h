// The interpreter of the automation server, called like by any C program (embed/varlenta.h).
#pragma once

#include <map>
#include <span>
#include <string>

#include "embed/varlenta.h"
#include "ui/component.h"

namespace vlt::com {

struct Answer {
  Variant value;
  int32_t object = 0;  // instead of a value: an object of a class
};

class Engine {
 public:
  bool traces = false;  // each command, to standard error

  void Start();  // throws a Failure if it can't start
  void Stop();
  bool isStarted() const { return isStarted_; }

  // Runs a command and returns its answer. Throws a Failure with the interpreter's text if that
  // refuses.
  Answer Do(uint32_t code, int32_t handle, const std::string& name,
            std::span<const Variant> arguments);
  Variant Execute(const std::string& line);
  // Returns the number of the object that has the handle now, which no later object gets; 0 if
  // there is none.
  int64_t OrdinalOf(int32_t handle);
  // Assigns an object of the caller's to a variable of all programs.
  void Name(const std::string& variable, Component& object);
  void CallerGone(const std::string& caller);  // releases all objects that this caller has lent

 private:
  Variant Evaluate(const std::string& expression);
  bool IsAt(const std::string& variable, const std::string& address);
  int32_t NumberOf(const Variant& value);
  void Trace(const VltBlock& block) const;

  bool isStarted_ = false;
  std::map<std::string, int32_t> lent_;  // numbers of callers' objects, by their addresses
};

}  // namespace vlt::com
