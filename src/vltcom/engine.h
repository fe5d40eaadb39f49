// The interpreter of the automation server, reached like by any C program (embed/varlenta.h).
#pragma once

#include <map>
#include <span>
#include <string>

#include "embed/varlenta.h"
#include "ui/component.h"

namespace vlt::com {

struct Answer {
  Variant value;
  int32_t object = 0;  // in its place: an object of a class
};

class Engine {
 public:
  bool traces = false;  // each command, to standard error

  void Start();  // a Failure when it does not
  void Stop();
  bool isStarted() const { return isStarted_; }

  // A command and its answer. What the interpreter refuses is a Failure with its text.
  Answer Do(uint32_t code, int32_t handle, const std::string& name,
            std::span<const Variant> arguments);
  Variant Execute(const std::string& line);
  // Of the object that has the handle now; 0 for none.
  int64_t OrdinalOf(int32_t handle);
  // Gives a variable of all programs an object of the caller's.
  void Name(const std::string& variable, Component& object);
  void CallerGone(const std::string& caller);  // ... and with him all that he has lent

 private:
  Variant Evaluate(const std::string& expression);
  bool IsAt(const std::string& variable, const std::string& address);
  int32_t NumberOf(const Variant& value);
  void Trace(const VltBlock& block) const;

  bool isStarted_ = false;
  std::map<std::string, int32_t> lent_;  // numbers of callers' objects, by their addresses
};

}  // namespace vlt::com
