// Converts values for the command block by which objects of BASIC classes are reached
// (embed/varlenta.h).
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "embed/varlenta.h"
#include "ui/component.h"

namespace vlt::ocx {

class Library;
class Object;

// Puts arguments into a block. The destructor frees what they and the answer need.
class BlockArguments {
 public:
  // Returns a number by which programs know a component, an array or a record while the block
  // exists.
  using NumberOf = std::function<int32_t(const Variant& value, size_t argument)>;

  BlockArguments(VltBlock& block, std::span<const Variant> arguments, const NumberOf& numberOf);
  ~BlockArguments();
  BlockArguments(const BlockArguments&) = delete;

 private:
  VltBlock& block_;
};

// The same with objects of the library, which are released at the end.
class ObjectArguments {
 public:
  ObjectArguments(Library& library, Object& parent, VltBlock& block,
                  std::span<const Variant> arguments);
  ~ObjectArguments();

 private:
  Library& library_;
  std::vector<int32_t> made_;
  BlockArguments arguments_;
};

// For anything but an object.
Variant ValueOf(const VltValue& value);
std::string TextOf(const VltValue& value);  // empty if it is no string

}  // namespace vlt::ocx
