// What is served between two statements: Ctrl-C, the memory limit, single steps, stop lines.
#include "core/control.h"

namespace vlt {
namespace {

// With the memory used up, only what can free some, or end, may run.
bool FreesMemory(const uint8_t* code) {
  switch (*code) {
    case 149:
      return code[1] == 159;
    case 151:
    case 153:
    case 158:
    case 166:
    case 189:
    case 202:
    case 205:
    case 223:
      return true;
    default:
      return false;
  }
}

}  // namespace

const Step* ServeInterrupt(Interpreter& in, const Step* next) {
  in.interrupts = 0;
  Level& level = *in.level;
  if (!next->line || !next->line->Number()) return nullptr;
  if (level.interrupt) {
    in.errors.number = static_cast<int>(Error::Interrupted);
    in.step = next;
    PushFrame(in, FrameKind::Gosub, next);
    return FindTarget(in, level.interrupt);
  }
  level.continueStep = next;
  in.host->Stopped();
  return nullptr;
}

const Step* ServePending(Interpreter& in, const Step* next) {
  if (in.pending & kPendingMemory) {
    in.pending &= ~kPendingMemory;
    in.memory.grown = CountMemory(in);
    if (in.memory.grown > in.memory.limit && !in.parameters["IZ"]) {
      in.Request(kPendingMemory);
      if (!FreesMemory(next->code)) {
        in.step = next;
        RaiseError(in, Error::MemoryLimit);
      }
    }
  }
  return next;
}

}  // namespace vlt
