// The value of an expression: a number or a text.
#pragma once

#include <string_view>

#include "base/error.h"
#include "base/number.h"

namespace vlt {

enum class Kind : uint8_t {
  Number = 1,
  Text = 2,
  Either = 3,  // of a function whose kind depends on its arguments
};

// A text is a view: it lives until the end of the statement that made it (see Scratch), or until
// the variable that it shows changes. Copy it before you store, call or run anything.
struct Value {
  vlt::Number number;
  std::string_view text;
  Kind kind = Kind::Number;

  Value() = default;
  Value(vlt::Number n) : number(n) {}
  Value(int64_t n) : number(n) {}
  Value(int n) : number(n) {}
  Value(std::string_view t) : text(t), kind(Kind::Text) {}
  // Most are copied as soon as they are made. Word by word: a wider copy would make the processor wait for what
  // has just been written.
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
