// An expression that somebody has typed. It is worked out in whatever program runs, and leaves no trace there: no
// error, no branch, no other channel. An endless loop in it ends by Ctrl+C.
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
    std::string text;  // of a number too
    bool isTrue = false;
  };

  explicit TypedExpression(std::string source) : source_(std::move(source)) {}

  const std::string& source() const { return source_; }
  Result Evaluate(Interpreter& in);
  // Where it makes no sense; nothing when it does.
  static std::optional<size_t> Fault(Interpreter& in, const std::string& source);
  // The first of its variables that a program does not mention; empty when it has all.
  static std::string NameMissingIn(const Program& program, Interpreter& in,
                                   const std::string& source);

 private:
  void Compile(Interpreter& in);

  std::string source_;
  // Compiled for one program, as its names have numbers there.
  std::shared_ptr<Program> program_;
  std::unique_ptr<Line> line_;
  const uint8_t* value_ = nullptr;
  State withoutValue_ = kInvalid;
};

}  // namespace vlt
