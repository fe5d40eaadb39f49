// PRINT, and how the values of a list are sent to a channel.
#include "base/text.h"
#include "channels/field_format.h"
#include "channels/field_list.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/code.h"
#include "core/text_style.h"

namespace vlt {

bool IsWholeItem(const Cursor& c) {
  const uint8_t next = *SkipOperand(c.Code(), c.InLine().End());
  return !(kTokenClasses[next] & kOperatorToken);
}

// 'XX' and @(column, line) move the cursor or switch something if they stand alone.
bool TakeMnemonic(Interpreter& in, Cursor& c, const Request& request) {
  if (c.At(Token::LitMnemonic) && IsWholeItem(c)) {
    c.Take();
    LiveChannel(in, request).Mnemonic(static_cast<uint16_t>(c.Short()));
    return true;
  }
  if (c.At(Token::FnAt) && IsWholeItem(c)) {
    c.Take();
    const int column = c.Integer();
    if (c.Accept(Token::Comma)) {
      const int line = c.Integer();
      LiveChannel(in, request).MoveTo(column, line);
    } else {
      LiveChannel(in, request).MoveToColumn(column);
    }
    c.Expect(Token::CloseParen);
    return true;
  }
  return false;
}

// Returns a number as a string that begins with a place for its sign.
static std::string_view SignedText(Interpreter& in, Number x) {
  char* text = in.scratch.Allocate(1 + kMostNumberText);
  const char* end = WriteNumber(in.arithmetic, TextStyle(in), x, text + 1);
  text[0] = ' ';
  if (text[1] == '-') ++text;
  return {text, static_cast<size_t>(end - text)};
}

void PutValue(Interpreter& in, Cursor& c, const Request& request, const Value& value,
              SignPlace place) {
  auto put = [&](std::string_view text) {
    Channel& channel = LiveChannel(in, request);
    if (request.table.empty())
      channel.PutText(text);
    else
      channel.PutText(TranslateBytes(text, request.table));
  };
  if (value.IsText()) return put(value.text);
  const bool hasSign = place == SignPlace::kKept && !c.At(Token::Colon);
  put(hasSign ? SignedText(in, value.number) : TextOfNumber(in, c, value.number));
}

namespace {

// The text that a statement prints, which is undone if the statement fails.
class Printing {
 public:
  Printing(Interpreter& in, Channel& channel) : in_(in), step_(in.step), channel_(channel) {
    in.errors.attempt.at.channel = channel.serial;
    ++channel.texts;
    channel.BeginText();
  }
  ~Printing() {
    if (ended_ || channel_.closed || !channel_.TakeBackText()) return;
    ++channel_.texts;
    // An error may have led out of the statement already.
    if (in_.step == step_) in_.errors.attempt.at = {};
  }
  Printing(const Printing&) = delete;

  void End(const Request& request) {
    channel_.EndText(request);
    ended_ = true;
  }

 private:
  Interpreter& in_;
  const Step* const step_;
  Channel& channel_;
  bool ended_ = false;
};

// Variables and string literals alone: most of what programs print. They need no FieldListWalk.
bool IsPlainList(const Cursor& c) {
  const uint8_t* const end = c.InLine().End();
  for (const uint8_t* at = c.Code();; ++at) {
    if (!IsAt(at, Token::NumberName) && !IsAt(at, Token::StringName) && !IsAt(at, Token::LitString))
      return false;
    at = SkipToken(at, end);
    if (EndsStatement(*at)) return true;
    if (!IsAt(at, Token::Comma)) return false;
    if (EndsStatement(at[1])) return true;
  }
}

void EndItem(Interpreter& in, size_t increments) {
  if (in.pending & kPendingIncrements) [[unlikely]]
    KeepIncrements(in, increments);
  if (in.pending & kPendingAgain) [[unlikely]]
    PositionsOf(in).EndItem(in);
}

// PutPlainList and PutList return true if a line ends after the list. Items that an earlier attempt of the statement
// has printed are not printed again.
bool PutPlainList(Interpreter& in, Cursor& c, const Request& request) {
  uint32_t& part = in.errors.attempt.at.part;
  uint32_t stands = part;
  do {
    if (stands > 0) {
      --stands;
      c.Skip();
    } else {
      PutValue(in, c, request, c.Any());
      ++part;
    }
    if (!c.Accept(Token::Comma)) return true;
  } while (!c.AtEnd());
  return false;
}

bool PutList(Interpreter& in, Cursor& c, Request& request) {
  Progress& at = in.errors.attempt.at;
  const uint32_t partsDone = at.part, elementsDone = at.element;
  const size_t increments = in.errors.increments.size();  // of the channel clause
  FieldListWalk walk(in, c, request);
  for (uint32_t part = 0; walk.Next(); ++part) {
    if (part < partsDone) {
      c.Skip();
      continue;
    }
    uint32_t elements = part == partsDone ? elementsDone : 0;
    at.part = part;
    at.element = elements;
    if (elements == 0 && TakeMnemonic(in, c, request)) {
      at.element = 1;
      EndItem(in, increments);
      continue;
    }
    walk.ForEachElement([&] {
      if (elements > 0) {
        --elements;
        return c.Skip();
      }
      PutValue(in, c, request, c.Any());
      ++at.element;
      EndItem(in, increments);
    });
  }
  return !walk.EndedWithComma();
}

// Returns true if the statement is retried, and nothing else was printed after its earlier text.
bool GoesOnPrinting(Interpreter& in, const Channel& channel) {
  const SideEffectPtr before = SideEffectsOf(in).Earlier(in, SideEffect::kPrinted);
  if (!before || before->serial != channel.serial || before->changes.writes != channel.texts)
    return false;
  PositionsOf(in).GoForward(in, before->moves);
  return true;
}

}  // namespace

void PrintFields(Interpreter& in, Cursor& c, Request& request) {
  Channel& channel = LiveChannel(in, request);
  if (channel.kind.isKeyed) channel.RefuseSaying(kTakesNoText);
  PrepareOutput(channel);

  Progress& at = in.errors.attempt.at;
  if (at.HasBegun() && !GoesOnPrinting(in, channel)) at = {};
  Printing printing(in, channel);
  const bool isPlain = request.recordName.empty() && IsPlainList(c);
  const bool endsLine = isPlain ? PutPlainList(in, c, request) : PutList(in, c, request);
  if (endsLine) LiveChannel(in, request).Mnemonic(MnemonicCode("LF"));
  LiveChannel(in, request);
  printing.End(request);
  EndParts(in);
}

void RegisterPrintStatements(Interpreter& in) {
  in.handlers.Set(Token::Print, [](Interpreter& i, Cursor& c) {
    if (ReadChannelClause(i, c, Token::Print)) PrintFields(i, c, CurrentRequest(i));
  });
}

}  // namespace vlt
