// The steps of the frequent statements, and functions that blocks, loops and jumps share.
#pragma once

#include "core/interpreter.h"
#include "core/level.h"
#include "core/step.h"

namespace vlt {

// Raises Error::NoLine with the label in the message.
[[noreturn]] void RaiseMissingLabel(Interpreter& in, std::string_view label);

inline constexpr size_t kMostFrames = 1 << 20;  // far beyond any sensible program

const Step* RunHandler(Interpreter& in, const Step& step);
const Step* RunNothing(Interpreter& in, const Step& step);
const Step* RunLineEnd(Interpreter& in, const Step& step);  // continues in the next line
// Returns the next statement as users see it: for stops, single steps, traces and display. That is never the end of a
// line, unless the line has nothing else.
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
// GOTO in a line typed at the prompt: RUN continues at its target.
const Step* RunGotoLater(Interpreter& in, const Step& step);
const Step* RunGosub(Interpreter& in, const Step& step);
const Step* RunReturn(Interpreter& in, const Step& step);
const Step* RunNext(Interpreter& in, const Step& step);
const Step* RunWhile(Interpreter& in, const Step& step);
const Step* RunWend(Interpreter& in, const Step& step);
const Step* BehindWhile(Interpreter& in, const Step& loop);  // the step after its WEND

// Returns the value that S+=X and similar assignments give to S.
Number Combine(Interpreter& in, Token op, Number left, Number right);
void AssignmentStatement(Interpreter& in, Cursor& c);  // begins at the first token
void IncrementStatement(Interpreter& in, Cursor& c);

// Returns true if a function or member between two places of a line may run program code, which may
// change a variable whose string is in use.
bool MayRunCode(const uint8_t* from, const uint8_t* end);

struct CodePlace {
  Line* line;
  const uint8_t* code;
};
// Returns the place after the token that closes the block, and skips inner blocks of the same kind.
// Raises Error::Structure if the program ends first.
CodePlace FindBlockEnd(Interpreter& in, CodePlace from, Token close, Token open);
// Returns true if the program ends as many blocks of this kind as it begins.
bool HasAsManyEnds(Interpreter& in, const Program& program, Token close, Token open);

// Returns the place after the END_SWITCH of the block that contains the line.
CodePlace FindSwitchEnd(Interpreter& in, Line& from);

// Returns the innermost open loop or subroutine, whatever SWITCH blocks are open inside it. Null if there is none.
ControlFrame* InnermostLoop(Interpreter& in);
// Raises `other` if the frame is a loop or subroutine of another kind; otherwise drops the SWITCH blocks above it.
void RequireLoop(Interpreter& in, const ControlFrame* frame, FrameKind kind,
                 Error other = Error::Structure);
// Raises the error of an end that meets an open loop or subroutine to which it doesn't belong.
[[noreturn]] void RaiseOpenInside(Interpreter& in, Error error, const ControlFrame& frame);

// GOTO leaves loops open. If the statement `end` closes an outer loop of this kind in the text of the
// program, the loops inside that one are dropped. Requires: the innermost open loop is of this kind.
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

// Counts the growth of a long string at once. Short strings are noticed when many of them have made the process grow.
inline void CountGrowth(Interpreter& in, size_t size, size_t added) {
  constexpr size_t kLong = 1 << 12;
  if (size > kLong) [[unlikely]]
    in.memory.Grow(in, static_cast<int64_t>(added));
}

inline const Step* Following(Interpreter& in, const Step& step) {
  if (step.next) [[likely]]
    return step.next;
  return step.next = StepAfter(in, *step.line, step.end);
}

}  // namespace vlt
