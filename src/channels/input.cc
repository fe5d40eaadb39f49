// INPUT and OBTAIN: prompts and variables in one list.
#include <algorithm>

#include "base/number_field.h"
#include "base/text.h"
#include "channels/field_format.h"
#include "channels/field_list.h"
#include "channels/saved_positions.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "core/code.h"
#include "core/parameter_names.h"

namespace vlt {
namespace {

// :( ... ) after a variable: the values that may be typed. Raises Error::ValueKind for everything else.
class AcceptedValues {
 public:
  AcceptedValues(Interpreter& in, Cursor& c) : in_(in), c_(c) {}

  // Each string has a line, where the program continues.
  void Check(std::string_view text) {
    // The list is read to its end even after a match, since the cursor must stand behind the
    // closing parenthesis. The first match decides the line.
    bool found = false;
    LineReference target;
    do {
      std::string_view listed = c_.Text();
      c_.Expect(Token::Equal, Error::ValueList);
      // With padding, what was typed is filled up to the length of the listed string: "NO" matches
      // a listed "NO  ".
      const bool matches =
          !found && (text == listed || (Pads() && PadRight(text, listed.size()) == listed));
      LineReference line = c_.Reference();
      if (matches) target = line;
      found |= matches;
    } while (c_.Accept(Token::Comma));
    c_.Expect(Token::CloseParen, Error::ValueList);
    if (!found) RaiseError(in_, Error::ValueKind);
    Goto(in_, target);
    if (!in_.jump && !c_.InLine().executed) EndRun(in_);
  }

  // Both ends of a range belong to it, and a single value is a range of itself: 1 TO 5, 9 accepts
  // 1, 5 and 9 but not 7, and 5 TO 1 accepts nothing. It returns false instead of raising an
  // error, so that Fill can end the line first.
  bool Contain(vlt::Number number) {
    bool found = false;
    do {
      vlt::Number low = c_.Number(), high = low;
      if (c_.Accept(Token::To)) high = c_.Number();
      found |=
          Compare(in_.arithmetic, number, low) >= 0 && Compare(in_.arithmetic, number, high) <= 0;
    } while (c_.Accept(Token::Comma));
    c_.Expect(Token::CloseParen, Error::ValueList);
    return found;
  }

 private:
  bool Pads() const { return in_.parameters[param::kPadAcceptedInput]; }

  Interpreter& in_;
  Cursor& c_;
};

// Walks once through the list of one statement: a star reads and drops a line, a variable standing
// alone is filled, and everything else is printed. The channel is looked up anew at each step,
// because a function in the list could close it.
class InputWalk {
 public:
  InputWalk(Interpreter& in, Cursor& c, Request& request, bool edit, bool noLineEnds)
      : in_(in), c_(c), request_(request), edit_(edit), noLineEnds_(noLineEnds) {}

  void Run() {
    LiveChannel(in_, request_).BeginInput();
    FieldListWalk walk(in_, c_, request_);
    while (walk.Next()) {
      Channel& channel = LiveChannel(in_, request_);
      if (c_.Accept(Token::Star)) {
        std::string_view dropped;
        if (!Read(dropped)) return;
        EndLine(walk);
      } else if ((c_.At(Token::NumberName) || c_.At(Token::StringName)) && IsWholeItem(c_)) {
        // ForEachElement can't be left early, so the flag makes it pass over the remaining
        // elements once the program continues elsewhere.
        bool goesOn = true;
        walk.ForEachElement([&] {
          if (goesOn) goesOn = Fill(walk);
        });
        if (!goesOn) return;
      } else {
        PrepareOutput(channel);
        // A mnemonic is tried first; only what isn't one is worked out and printed as a value.
        if (!TakeMnemonic(in_, c_, request_))
          walk.ForEachElement([&] { PutValue(in_, c_, request_, c_.Any(), SignPlace::kDropped); });
      }
    }
    // Prompts behind the last variable have no Read after them that would send them out.
    LiveChannel(in_, request_).EndText(request_);
  }

 private:
  // Returns false if the program continues elsewhere.
  bool Fill(FieldListWalk& walk) {
    // The place is worked out before the wait, and the mask behind it is read next, in the order
    // of the list.
    Place place = c_.Target();
    request_.input.mask =
        c_.Accept(Token::Colon) ? in_.scratch.Copy(c_.Text()) : std::string_view();
    request_.input.isNumber = !place.IsText();
    const uint16_t length = FixedLength(place);
    // A fixed length limits the input only without a mask.
    request_.input.room = request_.input.mask.empty() ? length : 0;
    // The present value is fetched only when it can be shown: for editing, or on a device.
    const bool isSeen = edit_ || LiveChannel(in_, request_).kind.isDevice;
    const Value present = isSeen ? ValueOf(place) : Value();
    request_.input.isOffered = edit_;
    request_.input.present = edit_    ? Offer(present, length > 0)
                             : isSeen ? Printed(present)
                                      : std::string_view();
    request_.input.offerTaken = false;
    std::string_view text;
    // Nothing has been stored yet, so the variable keeps its value when the input ends in another
    // way.
    if (!Read(text)) return false;

    // If the user only presses Enter, the variable stays as it is.
    const bool stays = edit_ && request_.input.offerTaken;
    AcceptedValues accepted(in_, c_);
    // A string is stored before the list is checked, so the variable holds what was typed even if
    // that isn't accepted. With a list the result is false, because Check has chosen the line
    // where the program continues.
    if (place.IsText()) {
      if (stays)
        text = present.text;
      else
        Store(in_, place, text);
      EndLine(walk);
      if (!c_.Accept(Token::ColonOpen)) return true;
      accepted.Check(text);
      return false;
    }
    vlt::Number number = stays ? present.number : vlt::Number();
    const bool isNumber = stays || ReadNumber(text, number);
    // The list must be read even if the text was no number, to bring the cursor behind it. The
    // result doesn't matter then, as the missing number is reported first.
    const bool isAccepted = !c_.Accept(Token::ColonOpen) || accepted.Contain(number);
    // Unlike a string, a number is stored only once it is accepted.
    if (isNumber && isAccepted && !stays) Store(in_, place, number);
    EndLine(walk);  // also if the program asks again
    if (!isNumber) RaiseNoNumber(in_, text);
    if (!isAccepted) RaiseError(in_, Error::ValueKind);
    return true;
  }

  bool ReadNumber(std::string_view text, vlt::Number& number) {
    const bool hasMask = !request_.input.mask.empty();
    if (LiveChannel(in_, request_).kind.isDevice)
      return (hasMask ? ReadNumberField : ReadTypedNumber)(in_.arithmetic, text, number);
    // A copy is changed, so the other rule for signs holds for this one number and not for the
    // program's arithmetic.
    Arithmetic signs = in_.arithmetic;
    signs.localText |= hasMask;  // PRINT through a mask writes its own point and separator
    return ReadStoredNumber(signs, text, number);
  }

  bool Read(std::string_view& text) {
    Channel& channel = LiveChannel(in_, request_);
    // NotePrinted notes this count when a statement fails, so it goes up before the question is
    // sent.
    ++channel.texts;
    channel.EndText(request_);  // the question must be visible
    Answer answer = WaitForRecord(channel, request_, text);
    PositionsOf(in_).HasUsed(in_, channel);
    // End of file, for one, or any other answer that isn't kDone is left to EndAt, and Fill stores
    // nothing.
    if (answer != Answer::kDone) {
      EndAt(in_, answer);
      return false;
    }
    // The text belongs to the channel, so a copy is taken that doesn't depend on what the channel
    // does next.
    text = in_.scratch.Copy(text);
    if (!request_.table.empty()) text = in_.scratch.Copy(TranslateBytes(text, request_.table));
    return true;
  }

  Value ValueOf(const Place& place) {
    const Value value = ValueAt(in_, place);
    // The copy keeps the old text readable after Store has changed the variable.
    return value.IsText() ? Value(in_.scratch.Copy(value.text)) : value;
  }

  // Returns the fixed length of a string, or 0 if it takes as much as somebody types.
  uint16_t FixedLength(const Place& place) {
    if (!place.IsText()) return 0;
    // A length given with the place goes before that of the variable; a negative one means that
    // none was given.
    if (place.length >= 0) return Short(static_cast<size_t>(place.length));
    return place.variable->flags & kFixedLength ? Short(ValueAt(in_, place).text.size()) : 0;
  }
  // Nobody types more than that.
  static uint16_t Short(size_t size) {
    // A string of 70000 bytes gives 65535 instead of wrapping round to 4464.
    return static_cast<uint16_t>(std::min<size_t>(size, UINT16_MAX));
  }

  // Blanks that only fill a string up are not offered: nobody has typed them, and there would be no place after them.
  std::string_view OfferedText(std::string_view text, bool isFixed) const {
    const std::string_view typed = TrimRight(text);
    const size_t blanks = text.size() - typed.size(),
                 longest = static_cast<size_t>(request_.LongestLine());
    // A single blank at the end may have been typed, so "AB " is offered whole if the string isn't
    // fixed, has no mask and is shorter than the longest line. Two blanks, or nothing but blanks,
    // are cut off.
    const bool fillsUp = isFixed || !request_.input.mask.empty() || typed.empty() || blanks > 1 ||
                         (longest > 0 && text.size() >= longest);
    return fillsUp ? typed : text;
  }

  // Returns the value as PRINT writes it without a mask.
  std::string_view Printed(const Value& present) {
    if (present.IsText()) return present.text;
    const std::string_view digits = NumberText(in_, present.number);
    // A blank takes the place of the sign: 12 becomes " 12", while -12 stays as it is.
    return digits.starts_with('-') ? digits : in_.scratch.Copy(" " + std::string(digits));
  }

  std::string_view Offer(const Value& present, bool isFixed) {
    if (present.IsText()) return OfferedText(present.text, isFixed);
    // Without a mask the number is offered without the leading blank that Printed adds, so the
    // user doesn't have to edit around it.
    return in_.scratch.Copy(
        request_.input.mask.empty()
            ? NumberText(in_, present.number)
            : NumberToEdit(in_.arithmetic, request_.input.mask, present.number));
  }

  void EndLine(const FieldListWalk& walk) {
    // A comma at the end of the list keeps the line open, as OBTAIN does throughout.
    if (!noLineEnds_ && !walk.AtLastComma()) LiveChannel(in_, request_).EndInput();
  }

  Interpreter& in_;
  Cursor& c_;
  Request& request_;
  const bool edit_, noLineEnds_;
};

}  // namespace

void InputFields(Interpreter& in, Cursor& c, bool edit, bool noLineEnds) {
  // The option of an earlier input is cleared before the channel clause is read, so it is gone
  // even if the statement ends there.
  StateOf(in).last.inputOption.clear();
  if (!ReadChannelClause(in, c, Token::Input)) return;
  InputWalk(in, c, CurrentRequest(in), edit, noLineEnds).Run();
}

void RegisterInputStatements(Interpreter& in) {
  in.handlers.Set(Token::Input, [](Interpreter& i, Cursor& c) {
    InputFields(i, c, c.Accept(Token::Edit), false);
  });
  in.handlers.Set(Token::Obtain, [](Interpreter& i, Cursor& c) {
    InputFields(i, c, c.Accept(Token::Edit), true);
  });
}

}  // namespace vlt
