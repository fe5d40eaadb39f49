// The steps of the frequent statements, and what blocks, loops and jumps share.
#pragma once

#include "core/interpreter.h"
#include "core/level.h"
#include "core/step.h"

namespace vlt {

// Error::NoLine that says which one.
[[noreturn]] void RaiseMissingLabel(Interpreter& in, std::string_view label);

inline constexpr size_t kMostFrames = 1 << 20;  // far beyond a program that means it

const Step* RunHandler(Interpreter& in, const Step& step);
const Step* RunNothing(Interpreter& in, const Step& step);
const Step* RunLineEnd(Interpreter& in, const Step& step);  // on to the next line
// The next statement for whoever looks at the program: the end of a line is none, unless it is all that the line has.
const Step* PassLineEnd(Interpreter& in, const Step* step);
const Step* RunStop(Interpreter& in, const Step& step);  // the end of a line typed at the prompt

const Step* RunAssignNumber(Interpreter& in, const Step& step);
const Step* RunAssignPlaceNumber(Interpreter& in, const Step& step);
const Step* RunChangeNumber(Interpreter& in, const Step& step);
Step::Run AssignText(const Expression& place, const Expression& value, uint32_t name);

const Step* RunIf(Interpreter& in, const Step& step);
const Step* RunElse(Interpreter& in, const Step& step);
const Step* RunBlockEnd(Interpreter& in, const Step& step);
const Step* RunGoto(Interpreter& in, const Step& step);
// Outside the program: RUN goes on there.
const Step* RunGotoLater(Interpreter& in, const Step& step);
const Step* RunGosub(Interpreter& in, const Step& step);
const Step* RunReturn(Interpreter& in, const Step& step);
const Step* RunNext(Interpreter& in, const Step& step);
const Step* RunWhile(Interpreter& in, const Step& step);
const Step* RunWend(Interpreter& in, const Step& step);
const Step* BehindWhile(Interpreter& in, const Step& loop);  // where it goes on behind its WEND

// What S+=X and its like make of S.
Number Combine(Interpreter& in, Token op, Number left, Number right);
void AssignmentStatement(Interpreter& in, Cursor& c);  // from the first token on
void IncrementStatement(Interpreter& in, Cursor& c);

// Whether functions or members between two places of a line may run program code, which may change a variable whose
// text is in use.
bool MayRunCode(const uint8_t* from, const uint8_t* end);

// A place in a program's code.
struct CodePlace {
  Line* line;
  const uint8_t* code;
};
// Behind the token that closes the block, inner blocks of the same kind passed over.
// Error::Structure without one before the end of the program.
CodePlace FindBlockEnd(Interpreter& in, CodePlace from, Token close, Token open);
// Whether each block of the program that begins with `open` has one end of its own.
bool HasAsManyEnds(Interpreter& in, const Program& program, Token close, Token open);

// Behind the END_SWITCH of the block that the line stands in.
CodePlace FindSwitchEnd(Interpreter& in, Line& from);

// The innermost open block that is not a SWITCH; those above it are dropped. Null when there is
// none.
ControlFrame* InnermostLoop(Interpreter& in);
// Raises `other` if the frame is a loop or subroutine of another kind; otherwise drops the SWITCH blocks above it.
void RequireLoop(Interpreter& in, const ControlFrame* frame, FrameKind kind,
                 Error other = Error::Structure);
// Raises the error of an end that meets an open loop or subroutine to which it doesn't belong.
[[noreturn]] void RaiseOpenInside(Interpreter& in, Error error, const ControlFrame& frame);

// GOTO leaves loops open. If the statement `end` closes an outer loop of this kind in the text of the program, the loops
// inside that one are dropped. Requires: the innermost open loop is of this kind.
void FindLoopOf(Interpreter& in, const Step& end, FrameKind kind);
inline void CloseInnerLoops(Interpreter& in, const Step& end, FrameKind kind) {
  if (end.jump.step != in.level->frames.back().back ||
      end.jump.edition != end.line->program->Edition()) [[unlikely]]
    FindLoopOf(in, end, kind);
}

// BREAK and CONTINUE
void LeaveBlock(Interpreter& in);
void NextIteration(Interpreter& in);
void ReturnStatement(Interpreter& in, Cursor& c);

// Short texts are noticed when the process has grown by many.
inline void CountGrowth(Interpreter& in, size_t size, size_t added) {
  constexpr size_t kLong = 1 << 12;
  if (size > kLong) [[unlikely]]
    in.memory.Grow(in, static_cast<int64_t>(added));
}

inline const Step* Following(Interpreter& in, const Step& step) {
  if (step.next) [[likely]]
    return step.next;
  return step.next = StepBehind(in, *step.line, step.end);
}

}  // namespace vlt
