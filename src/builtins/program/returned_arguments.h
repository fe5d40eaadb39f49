// What a called program gives back to its caller's variables when its level ends.
//
// Leaving a level never throws: an error would have to leave the same level again. A record whose fields don't fit is
// therefore found earlier, by the statement that ends the program, which can still correct it.
#pragma once

#include <memory>
#include <optional>

#include "builtins/program/calls.h"

namespace vlt {

// For a program that ends by itself. Raises the error of the first record whose fields don't fit.
void JoinReturnedRecords(Interpreter& in);

class ReturnedArguments {
 public:
  // Returns the values of the running level. Records wait for Split.
  explicit ReturnedArguments(Interpreter& in);
  // Requires: the caller's level is the running one, since the fields of its records are found there.
  void Split();
  // The first error of a record that couldn't be returned. The caller keeps the one that it had.
  std::optional<Error> Failed() const { return failed_; }

 private:
  void ReturnText(Argument& argument);
  void ReturnRecord(Argument& argument);
  bool Try(Callable operation);

  Interpreter& in_;
  CallData& call_;
  std::optional<Error> failed_;
};

// Whether a program that has a record by reference can reach the variable as one of its fields, too. It then keeps its
// value, since the record has its length and its bounds from there.
bool IsInRecord(const Variable& variable, const Arguments& arguments);

inline std::unique_ptr<Array> CopyOf(const Array* array) {
  return array ? std::make_unique<Array>(*array) : nullptr;
}

}  // namespace vlt
