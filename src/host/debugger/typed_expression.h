// An expression typed by a user, as in a watch. It can be evaluated in any running program without
// side effects on its state: errors, ERR= branches and the selected channel stay as they were.
// Ctrl+C ends an endless loop in it.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "core/interpreter.h"

namespace vlt {

class TypedExpression {
 public:
  enum State { kValue, kInvalid, kFailed };
  struct Result {
    State state = kInvalid;
    bool isText = false;
    std::string text;  // also set for a number
    bool isTrue = false;
  };

  explicit TypedExpression(std::string source) : source_(std::move(source)) {}

  const std::string& source() const { return source_; }
  Result Evaluate(Interpreter& in);
  // Returns the position of a syntax error, or nothing if the expression is valid.
  static std::optional<size_t> Fault(Interpreter& in, const std::string& source);
  // Returns the first of its variables that doesn't occur in a program, or an empty string if all
  // do.
  static std::string NameMissingIn(const Program& program, Interpreter& in,
                                   const std::string& source);

 private:
  void Compile(Interpreter& in);

  std::string source_;
  // Program for which it is compiled, since names are stored as indexes of that program.
  std::shared_ptr<Program> program_;
  std::unique_ptr<Line> line_;
  const uint8_t* value_ = nullptr;
  State withoutValue_ = kInvalid;
};

}  // namespace vlt
