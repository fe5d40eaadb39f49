// Objects and controls on the client, the machine that shows this program's terminal. A chain of
// members is sent as one string: "Parent'Find$(\"Ann\",_1[ALL])". An array argument is sent before
// it, under a name of its own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

class RemoteObjects {
 public:
  virtual ~RemoteObjects() = default;
  virtual int Level() const = 0;  // protocol level of the client
  virtual bool Has(int64_t handle) const = 0;
  virtual std::string Read(int64_t handle, std::string_view path, Kind kind) = 0;
  virtual void Write(int64_t handle, std::string_view path, Kind kind, std::string_view value) = 0;
  virtual int32_t New(std::string_view type, std::string_view arguments) = 0;
  virtual int32_t ChangeReferences(int64_t handle, int by) = 0;
  virtual void Drop(int64_t handle) = 0;
  virtual void Execute(std::string_view statements) = 0;
};

// Reads the arguments of a call up to the closing parenthesis and converts them to a string. Arrays
// among them exist on the client until this object is destroyed.
class RemoteArguments {
 public:
  RemoteArguments(Interpreter& in, RemoteObjects& objects) : in_(in), objects_(objects) {}
  ~RemoteArguments();
  RemoteArguments(const RemoteArguments&) = delete;

  std::string Read(Cursor& c);

 private:
  std::string SendArray(const Variable& variable);

  Interpreter& in_;
  RemoteObjects& objects_;
  std::string sent_;  // names of the arrays, in the form that DIM takes
  int count_ = 0;
};

}  // namespace vlt
