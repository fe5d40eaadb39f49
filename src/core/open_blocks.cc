/*
 * Finds a loop or block of the running program whose end word is absent, and maps a control frame
 * back to the line of its statement. One pass over the tokens notes the first opening line of each
 * sort of block and whether an end occurs. The frames of the current level then select the loop to
 * report. Nesting isn't examined.
 */
#include "core/open_blocks.h"

#include "core/code.h"
#include "core/control.h"

namespace vlt {
namespace {

struct Block {
  FrameKind kind;  // kind of the loop's frame while it runs
  const char *word, *end;
  int line = 0;  // line of the first one in the program
  bool isClosed = false;
};

class Blocks {
 public:
  explicit Blocks(const Program& program) {
    for (const auto& line : program.Lines()) {
      Token before = Token::None;
      for (const uint8_t *at = line->FirstToken(), *end = line->End(); !EndsLine(at);
           at = SkipToken(at, end)) {
        const Token token = TokenAt(at, end);
        // The neighbours are passed along because NEXT and { mean different things depending on
        // them.
        Take(token, before, TokenAt(SkipToken(at, end), end), line->Number());
        before = token;
      }
    }
    braces_.isClosed = closedBraces_ > 0;
  }

  // Returns null if the frame isn't a loop.
  const Block* Of(FrameKind kind) const {
    for (const Block* loop : {&for_, &while_, &repeat_, &select_})
      if (loop->kind == kind) return loop;
    return nullptr;
  }
  const Block& braces() const { return braces_; }

 private:
  static void Open(Block& block, int line) {
    // Keeps the first line found; 0 still means that the program has no such block.
    if (!block.line) block.line = line;
  }

  void Take(Token token, Token before, Token behind, int line) {
    switch (token) {
      case Token::For:
        return Open(for_, line);
      case Token::While:
        return Open(while_, line);
      case Token::Repeat:
        return Open(repeat_, line);
      case Token::Select:
        return Open(select_, line);
      case Token::Next:
        if (before != Token::Star) (behind == Token::Record ? select_ : for_).isClosed = true;
        return;
      case Token::Wend:
        while_.isClosed = true;
        return;
      case Token::Until:
        repeat_.isClosed = true;
        return;
      case Token::OpenBrace:  // an array slice has its own }, which isn't counted
        // Any other { takes one off in advance for its own }. So a slice adds -1 + 1 = 0, and the
        // sum is above zero only if some } is left over for a block.
        if (before == Token::Then || before == Token::Else)
          Open(braces_, line);
        else
          --closedBraces_;
        return;
      case Token::CloseBrace:
        ++closedBraces_;
        return;
      default:
        return;
    }
  }

  Block for_{FrameKind::For, "FOR", "NEXT"};
  Block while_{FrameKind::While, "WHILE", "WEND"};
  Block repeat_{FrameKind::Repeat, "REPEAT", "UNTIL"};
  Block select_{FrameKind::Selection, "SELECT", "NEXT RECORD"};
  // Of() doesn't search this one, so its kind is never compared.
  Block braces_{FrameKind::Switch, "{", "}"};
  int closedBraces_ = 0;
};

}  // namespace

std::string UnclosedBlock(const Interpreter& in) {
  const Program& program = *in.level->program;
  if (program.isProtected) return {};
  const Blocks blocks(program);
  // Reported only if no loop qualifies below, as braces are not looked up by frame.
  const Block* unclosed = &blocks.braces();
  // Runs from the outermost frame inwards, so the outermost unclosed loop is named.
  for (const ControlFrame& frame : in.level->frames) {
    const Block* loop = blocks.Of(frame.kind);
    if (loop && loop->line && !loop->isClosed) {
      unclosed = loop;
      break;
    }
  }
  if (!unclosed->line || unclosed->isClosed) return {};
  return std::string(unclosed->word) + " in line " + std::to_string(unclosed->line) + " has no " +
         unclosed->end;
}

// A frame only has the step after the statement, which can be on the next line.
int LineOf(Interpreter& in, const ControlFrame& frame) {
  if (!frame.back || !frame.back->line) return 0;
  Line& line = *frame.back->line;
  const Program& program = *line.program;
  const size_t index = program.IndexAt(line.Number());
  const bool isNext =
      frame.kind != FrameKind::While && index > 0 && frame.back->code == FirstStep(in, line)->code;
  return isNext ? program.Lines()[index - 1]->Number() : line.Number();
}

}  // namespace vlt
