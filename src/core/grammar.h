// The grammar of the language as a table of operations, made by the build from library/grammar.md.
//
// One machine (grammar_machine.h) runs it in two directions: over source text it writes token code,
// over token code it writes source text. It tries alternatives in their order and goes back when
// one fails.
#pragma once

#include <bitset>
#include <cstdint>

#include "core/token.h"

namespace vlt::grammar {

// Every token has a slot: its byte, or 256 and its second byte, or 512 and its second byte behind
// the prefixes 251 and 254. No two tokens share one.
inline constexpr int kSlots = 768;

constexpr uint16_t SlotOf(Token token) {
  int value = static_cast<int>(token);
  if (value < 256) return static_cast<uint16_t>(value);
  return static_cast<uint16_t>((value >> 8 < 240 ? 256 : 512) + (value & 255));
}

// What a value may be. A comparison of strings is a number, so whether a string may stand at a
// place shows only later.
enum Kind : uint8_t {
  kNumber = 1,
  kString = 2,
  kEither = 3,
  kComparing = 4,  // a string behind an operator of numbers: a comparison must follow
  kCompared = 8,   // a number that ends in a string, which a + could still join
};

enum class Op : uint8_t {
  Match,        // arg: the slot of a token that must come next; it is taken
  MatchAny,     // arg: a set of tokens, one of which must come next
  Number,       // a numeric literal
  Name,         // arg: slot 1, 2 or 250; a name, also where its letters are a word of the language
  Rest,         // everything to the end of the line
  Digits,       // hexadecimal digits
  Drop,         // arg: slot; stands in the source, but not in the code
  Byte,         // arg: a byte of the code that the source does not show
  Call,         // target
  CallFits,     // the same; the value must fit the one before it and the operator between them
  Return,       // from a rule; the kind of the last value stays that from before the call
  ReturnValue,  // from a rule that is a value
  Choice,       // goes on at target should what follows fail
  Commit,       // forgets the last choice and jumps
  Jump,
  Test,       // arg: set; jumps when none of its tokens can come next
  TestOne,    // arg: slot
  Look,       // arg: set; fails when none of its tokens comes next, and takes none
  LookNot,    // arg: set; fails when one of them does
  Switch,     // arg: table; jumps by the next token, or fails
  Kind,       // arg: the value just read is of this kind
  NeedKind,   // arg: fails unless the value just read can be of this kind
  Complete,   // the expression ends here
  Whole,      // whole arrays are operands from here to the end of the rule
  NeedWhole,  // fails where they are none
  End,        // the line is complete
};

struct Instruction {
  Op op;
  uint16_t arg;
  uint16_t target;
};

using TokenSet = std::bitset<kSlots>;

extern const Instruction kProgram[];
extern const uint64_t kSets[][kSlots / 64];
extern const uint16_t kSwitches[][kSlots];

}  // namespace vlt::grammar
