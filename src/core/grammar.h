// The grammar of the language as a table of instructions, which the build generates from library/grammar.md.
//
// The machine in grammar_machine.h runs it in two directions: from source text to token code, and
// from token code to source text. It tries alternatives in their order, and backtracks if one fails.
#pragma once

#include <bitset>
#include <cstdint>

#include "core/token.h"

namespace vlt::grammar {

// Every token has a slot of its own: its byte; 256 plus its second byte; or 512 plus its second
// byte after the prefixes 251 and 254.
inline constexpr int kSlots = 768;

constexpr uint16_t SlotOf(Token token) {
  int value = static_cast<int>(token);
  if (value < 256) return static_cast<uint16_t>(value);
  return static_cast<uint16_t>((value >> 8 < 240 ? 256 : 512) + (value & 255));
}

// The kinds that a value may have. A comparison of strings is a number. So only later tokens show
// whether a string is allowed.
enum Kind : uint8_t {
  kNumber = 1,
  kString = 2,
  kEither = 3,
  kComparing = 4,  // a string after a numeric operator: a comparison must follow
  kCompared = 8,   // a number that ends in a string, to which a + could still append
};

enum class Op : uint8_t {
  Match,        // arg: the slot of the token that must come next; consumes it
  MatchAny,     // arg: a set of tokens; one of them must come next; consumes it
  Number,       // a numeric literal
  Name,         // arg: slot 1, 2 or 250; a name, even if it is spelled like a word of the language
  Rest,         // everything to the end of the line
  Digits,       // hexadecimal digits
  Drop,         // arg: slot; is in the source, but not in the code
  Byte,         // arg: a byte of the code that isn't in the source
  Call,         // target
  CallFits,     // the same; the value must fit the one before it and the operator between them
  Return,       // from a rule; the kind of the last value stays that from before the call
  ReturnValue,  // from a rule that is a value
  Choice,       // continues at target if what follows fails
  Commit,       // drops the last choice and jumps
  Jump,
  Test,       // arg: set; jumps if none of its tokens can come next
  TestOne,    // arg: slot
  Look,       // arg: set; fails if none of its tokens comes next; consumes nothing
  LookNot,    // arg: set; fails if one of them comes next
  Switch,     // arg: table; jumps by the next token, or fails
  Kind,       // arg: the kind of the value just read
  NeedKind,   // arg: fails unless the value just read can be of this kind
  Complete,   // the expression ends here
  Whole,      // whole arrays are operands from here to the end of the rule
  NeedWhole,  // fails where they aren't allowed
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
