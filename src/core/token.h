// The tokens of the language: the bytes that stand for each word in compiled lines.
//
// A token has one byte, or two when the first is a prefix.
#pragma once

#include <cstdint>

namespace vlt {

// The first byte of those with two.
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

  // What is no word.
  NumberName = 1,
  StringName = 2,
  LitScaled = 3,
  LitExponent = 4,
  LineNumber = 7,
  Label = 10,
  LitInteger = 11,
  Handle = 250,
  StoredLine = 252,   // by its index in a stored program
  StoredLabel = 253,  // of that line
  EndOfLine = 255,

// The words, which the build takes from library/keywords.tsv.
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
