// Trigger programs: a channel may name a program that controls everything done on it. The program is run at a label
// before and after each operation, for example at PRE_READ and POST_READ. A PRE_ label can allow the operation (it
// ends), replace it (it returns a value) or refuse it (it ends with an error's number).
//
// A label receives six values: how the record is named (1 KEY=, 2 IND=, 3 RNO=, 0 not at all), the
// key, the key's or record's number, the record, which options the statement has (1 DOM=, 2 END=,
// 4 ERR=, 8 BUSY=, 16 FIND, 32 EXTRACT), and KNO=.
#pragma once

#include <optional>

#include "channels/channel.h"

namespace vlt {

enum class Label : uint32_t {
  kPreRead = 0x1,
  kPostRead = 0x2,
  kPreExtract = 0x4,
  kPostExtract = 0x8,
  kPreWrite = 0x10,
  kPostWrite = 0x20,
  kPrePurge = 0x40,
  kPostPurge = 0x80,
  kPreRemove = 0x100,
  kPostRemove = 0x200,
  kPreLock = 0x400,
  kPostLock = 0x800,
  kPreUnlock = 0x1000,
  kPostUnlock = 0x2000,
  kGetPassword = 0x4000,
  kPreKey = 0x10000,
  kPreKef = 0x20000,
  kPreKel = 0x40000,
  kPreKep = 0x80000,
  kPreKec = 0x100000,
  kPreKen = 0x200000,
  kPreRno = 0x400000,
  kPreInd = 0x800000,
  kPostFib = 0x1000000,
  kPostFid = 0x2000000,
  kPostFin = 0x4000000,
  kPreClose = 0x10000000,
};

// Runs a label. Returns the value if the program has replaced the operation; its string lives until the end of the
// statement. Raises the error with which the program refuses.
std::optional<Value> RunTrigger(Interpreter& in, Channel& channel, Label label,
                                std::string_view record = {});

// Runs a label before the work of the running statement, unless the label had already run when that work was
// interrupted.
std::optional<Value> RunLabelBefore(Interpreter& in, Channel& channel, Label label);

// Call this after an OPEN: runs the trigger program from its start, so that it can prepare itself. Raises the error
// that it ends with. A trigger program that does not exist is dropped.
void CheckTriggerProgram(Interpreter& in, Channel& channel);

}  // namespace vlt
