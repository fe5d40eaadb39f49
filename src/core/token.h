// The tokens of the language: the bytes that represent each word in compiled lines. A token has one
// byte, or two if the first one is a prefix.
#pragma once

#include <cstdint>

namespace vlt {

// First bytes of two-byte tokens.
enum TokenPrefix : uint8_t {
  kVariablePrefix = 12,
  kOperatorPrefix = 35,
  kFunctionPrefix = 72,
  kOptionPrefix = 132,
  kStatementPrefix = 149,
  kWordPrefix = 251,
  kMoreFunctionsPrefix = 254,
};

constexpr uint16_t Two(int prefix, int code) {
  return static_cast<uint16_t>(prefix << 8 | code);
}

enum class Token : uint16_t {
  None = 0,

  // Literals, names and structure.
  NumberName = 1,
  StringName = 2,
  LitScaled = 3,
  LitExponent = 4,
  LineNumber = 7,
  Label = 10,
  LitInteger = 11,
  Handle = 250,
  StoredLine = 252,   // index of a line in a stored program
  StoredLabel = 253,  // label of that line
  EndOfLine = 255,

// The words. The build generates them from library/keywords.tsv.
#include "words.inc"
};

constexpr bool IsTwoByte(Token token) {
  return static_cast<uint16_t>(token) > 255;
}

constexpr bool IsTokenPrefix(uint8_t byte) {
  return byte == kVariablePrefix || byte == kOperatorPrefix || byte == kFunctionPrefix ||
         byte == kOptionPrefix || byte == kStatementPrefix || byte == kWordPrefix ||
         byte == kMoreFunctionsPrefix;
}

}  // namespace vlt
