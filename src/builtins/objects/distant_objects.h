// Objects and controls of the machine that shows this program's terminal. A chain of members goes there as one
// text: "Parent'Find$(\"Ann\",_1[ALL])". A whole array is sent ahead of it and has a name of its own there.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

class DistantObjects {
 public:
  virtual ~DistantObjects() = default;
  virtual int Level() const = 0;  // what the client knows
  virtual bool Has(int64_t handle) const = 0;
  virtual std::string Read(int64_t handle, std::string_view path, Kind kind) = 0;
  virtual void Write(int64_t handle, std::string_view path, Kind kind, std::string_view value) = 0;
  virtual int32_t New(std::string_view type, std::string_view arguments) = 0;
  virtual int32_t ChangeReferences(int64_t handle, int by) = 0;
  virtual void Drop(int64_t handle) = 0;
  virtual void Execute(std::string_view statements) = 0;
};

// Reads the arguments at the cursor up to the parenthesis that closes them, and gives them as text. The arrays
// among them are there until it goes.
class DistantArguments {
 public:
  DistantArguments(Interpreter& in, DistantObjects& objects) : in_(in), objects_(objects) {}
  ~DistantArguments();
  DistantArguments(const DistantArguments&) = delete;

  std::string Read(Cursor& c);

 private:
  std::string SendArray(const Variable& variable);

  Interpreter& in_;
  DistantObjects& objects_;
  std::string sent_;  // the names of the arrays, as DIM takes them
  int count_ = 0;
};

}  // namespace vlt
