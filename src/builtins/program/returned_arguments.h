// Returns the arguments of a called program to its caller's variables when its level ends.
//
// Leaving a level never throws: an error would have to leave the same level again. So the statement
// that ends the program looks for records whose fields don't fit beforehand, while the program can
// still correct them.
#pragma once

#include <memory>
#include <optional>

#include "builtins/program/calls.h"

namespace vlt {

// For a program that ends without an error. Raises the error of the first record whose fields don't
// fit.
void JoinReturnedRecords(Interpreter& in);

class ReturnedArguments {
 public:
  // Returns the values from the running level. Records wait for Split.
  explicit ReturnedArguments(Interpreter& in);
  // Requires: the caller's level is the running one again, since the fields of its records are
  // looked up there.
  void Split();
  // Returns the first error of a record that couldn't be returned. The caller's record keeps its
  // old value.
  std::optional<Error> Failed() const { return failed_; }

 private:
  void ReturnText(Argument& argument);
  void ReturnRecord(Argument& argument);
  bool Try(Callable operation);

  Interpreter& in_;
  CallData& call_;
  std::optional<Error> failed_;
};

// Returns true if a program that has received a record by reference may also reach this variable as
// one of the record's fields. Then the variable must keep its value, since the record gets lengths
// and bounds from it.
bool IsInRecord(const Variable& variable, const Arguments& arguments);

inline std::unique_ptr<Array> CopyOf(const Array* array) {
  return array ? std::make_unique<Array>(*array) : nullptr;
}

}  // namespace vlt
