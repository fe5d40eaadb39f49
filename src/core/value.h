// The value of an expression: a number or a string.
#pragma once

#include <string_view>

#include "base/error.h"
#include "base/number.h"

namespace vlt {

enum class Kind : uint8_t {
  Number = 1,
  Text = 2,
  Either = 3,  // for a function whose result depends on its arguments
};

// A string is only a view. It is valid until the end of the statement that made it (see Scratch),
// or until its variable changes. Copy it before you store, call or run anything.
struct Value {
  vlt::Number number;
  std::string_view text;
  Kind kind = Kind::Number;

  Value() = default;
  Value(vlt::Number n) : number(n) {}
  Value(int64_t n) : number(n) {}
  Value(int n) : number(n) {}
  Value(std::string_view t) : text(t), kind(Kind::Text) {}
  // Most values are copied as soon as they are made. Copying in words is faster: a wider load would
  // have to wait for the preceding stores.
  Value(const Value& other)
      : number(other.number.mantissa, other.number.scale),
        text(other.text.data(), other.text.size()),
        kind(other.kind) {}
  Value& operator=(const Value& other) {
    number = {other.number.mantissa, other.number.scale};
    text = {other.text.data(), other.text.size()};
    kind = other.kind;
    return *this;
  }

  bool IsText() const { return kind == Kind::Text; }
  vlt::Number AsNumber() const {
    if (IsText()) Fail(Error::ValueKind);
    return number;
  }
  std::string_view AsText() const {
    if (!IsText()) Fail(Error::ValueKind);
    return text;
  }
};

}  // namespace vlt
