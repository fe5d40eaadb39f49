/*
 * Carries out the two-character codes that control the text screen. Run offers a code to the
 * colours, the actions, the table of switches and the program's definitions, in this order, and
 * refuses it if no one knows it. Actions change the current window, the screen or, through
 * effects_, things outside them such as the bell and the input. Switches set or clear bits in the
 * current window or in outputSwitches and terminalSwitches, which other codes consult later.
 * Resets go through ResetModes and ResetLook, so a new switch that must not outlive them has to be
 * handled there.
 */
#include "terminal/mnemonics.h"

#include <algorithm>

#include "base/error.h"
#include "drawing/printer_mnemonics.h"

namespace vlt {
namespace {

// The word that holds the bits of a switch. The first, second and fourth belong to the current
// window, the others to this object.
enum class Word { kAttributes, kModes, kOutput, kWindow, kTerminal };

// One code that sets or clears bits in one word. RunSwitch needs no further code for a new row.
struct Switch {
  uint16_t code;
  Word word;
  uint32_t bits;
  bool on;
};

// Most codes come in pairs. T is stored inverted, so +T clears its bit. The last three rows can
// only switch on: BK ends with the next suitable colour or a reset of the modes, -U with the
// action +U, and SL with a reset of the modes.
constexpr Switch kSwitches[] = {
    {MnemonicCode("BB"), Word::kAttributes, kBlink, true},
    {MnemonicCode("EB"), Word::kAttributes, kBlink, false},
    {MnemonicCode("BR"), Word::kAttributes, kReverse, true},
    {MnemonicCode("ER"), Word::kAttributes, kReverse, false},
    {MnemonicCode("BU"), Word::kAttributes, kUnderline, true},
    {MnemonicCode("EU"), Word::kAttributes, kUnderline, false},
    {MnemonicCode("SB"), Word::kAttributes, kDim, true},
    {MnemonicCode("SF"), Word::kAttributes, kDim, false},
    {MnemonicCode("GS"), Word::kAttributes, kGraphics, true},
    {MnemonicCode("GE"), Word::kAttributes, kGraphics, false},

    {MnemonicCode("EW"), Word::kModes, kNoWrap, true},
    {MnemonicCode("BW"), Word::kModes, kNoWrap, false},
    {MnemonicCode("ME"), Word::kModes, kModeME, true},
    {MnemonicCode("MN"), Word::kModes, kModeME, false},
    {MnemonicCode("UC"), Word::kModes, kUpperInput, true},
    {MnemonicCode("LC"), Word::kModes, kUpperInput, false},
    {MnemonicCode("SD"), Word::kModes, kNoScroll, true},
    {MnemonicCode("SE"), Word::kModes, kNoScroll, false},
    {MnemonicCode("BJ"), Word::kModes, kModeBJ, true},
    {MnemonicCode("EJ"), Word::kModes, kModeBJ, false},
    {MnemonicCode("SX"), Word::kModes, kExtended, true},
    {MnemonicCode("SN"), Word::kModes, kExtended, false},

    {MnemonicCode("EE"), Word::kOutput, kEchoOff, true},
    {MnemonicCode("BE"), Word::kOutput, kEchoOff, false},
    {MnemonicCode("EG"), Word::kOutput, kIgnoreErrors, true},
    {MnemonicCode("BG"), Word::kOutput, kIgnoreErrors, false},

    {MnemonicCode("+E"), Word::kWindow, kWindowE, true},
    {MnemonicCode("-E"), Word::kWindow, kWindowE, false},
    {MnemonicCode("+F"), Word::kWindow, kWindowF, true},
    {MnemonicCode("-F"), Word::kWindow, kWindowF, false},
    {MnemonicCode("+I"), Word::kWindow, kWindowI, true},
    {MnemonicCode("-I"), Word::kWindow, kWindowI, false},
    {MnemonicCode("+P"), Word::kWindow, kWindowP, true},
    {MnemonicCode("-P"), Word::kWindow, kWindowP, false},
    {MnemonicCode("+T"), Word::kWindow, kWindowNoT, false},
    {MnemonicCode("-T"), Word::kWindow, kWindowNoT, true},
    {MnemonicCode("+V"), Word::kWindow, kWindowV, true},
    {MnemonicCode("-V"), Word::kWindow, kWindowV, false},
    {MnemonicCode("+X"), Word::kWindow, kWindowX, true},
    {MnemonicCode("-X"), Word::kWindow, kWindowX, false},
    {MnemonicCode("+Z"), Word::kWindow, kWindowZ, true},
    {MnemonicCode("-Z"), Word::kWindow, kWindowZ, false},
    {MnemonicCode("2D"), Word::kWindow, kWindow3D | kWindow4D, false},
    {MnemonicCode("3D"), Word::kWindow, kWindow3D, true},
    {MnemonicCode("4D"), Word::kWindow, kWindow4D, true},

    {MnemonicCode("BK"), Word::kTerminal, kColourBehindNext, true},
    {MnemonicCode("-U"), Word::kTerminal, kHoldUpdates, true},
    {MnemonicCode("SL"), Word::kTerminal, kLineStore, true},
};

// Codes for debuggers, remote terminals and drawings. They are accepted, but have no effect on a character
// screen, like those of printers.
constexpr uint16_t kIdle[] = {
    MnemonicCode("+C"), MnemonicCode("-C"), MnemonicCode("GF"), MnemonicCode("ES"),
    MnemonicCode("BI"), MnemonicCode("EI"), MnemonicCode("BO"), MnemonicCode("EO"),
    MnemonicCode("ET"), MnemonicCode("BT"), MnemonicCode("RC"), MnemonicCode("TR"),
    MnemonicCode("RL"), MnemonicCode("NI"), MnemonicCode("RP"), MnemonicCode("+W"),
    MnemonicCode("-W"), MnemonicCode("CA"), MnemonicCode("CD"), MnemonicCode("+N"),
    MnemonicCode("-N"), MnemonicCode("!w")};

// Calculates in at least 32 bits and casts back to the type of the word, which may be narrower.
// Clearing bit 2 in 6 gives 4.
template <typename T>
void Set(T& word, uint32_t bits, bool on) {
  word = static_cast<T>(on ? word | bits : word & ~bits);
}

}  // namespace

void Mnemonics::Run(uint16_t code) {
  // The first function that knows the code ends the search. A program's definition therefore can't
  // replace a colour, action or switch, but it does take precedence over printer and idle codes.
  // Colours can come first because the second character of a code like BS or CS lies above '?' and
  // is rejected there.
  bool known = RunColour(static_cast<char>(code >> 8), static_cast<char>(code & 0xFF)) ||
               RunAction(code) || RunSwitch(code) || RunDefinition(code) ||
               IsPrinterMnemonic(code) ||
               std::find(std::begin(kIdle), std::end(kIdle), code) != std::end(kIdle);
  if (!known) screen_.Refuse();
}

// F0 to F?, B0 to B?, C0 to C3 and S0 to S? contain a number, with ':' to '?' for 10 to 15. After f and b,
// the byte is the number of any palette entry.
bool Mnemonics::RunColour(char letter, char digit) {
  Attributes& attributes = screen_.window().attributes;
  // A plain char may be signed, and palette entries from 128 would then become negative.
  int number = static_cast<uint8_t>(digit);
  bool binary = letter == 'f' || letter == 'b';
  if (!binary) {
    if (digit < '0' || digit > '?') return false;
    // F: gives 10 and F? gives 15.
    number -= '0';
  }
  switch (letter) {
    case 'F':
    case 'f':
      // BK turns the next foreground colour into a background, once. An entry from kFixed on isn't
      // affected: it sets the foreground, and BK keeps waiting.
      if (number < Palette::kFixed && (terminalSwitches & kColourBehindNext)) {
        Set(terminalSwitches, kColourBehindNext, false);
        attributes = attributes.WithBackground(number);
      } else {
        attributes = attributes.WithForeground(number);
      }
      return true;
    case 'B':
    case 'b':
      attributes = attributes.WithBackground(number);
      return true;
    case 'C':
      if (number > 3) return false;
      // The shape is kept twice, in the low three bits of the window's modes and in the caret of
      // the screen, and both must change together.
      screen_.window().modes =
          static_cast<uint16_t>((screen_.window().modes & ~7) | (number & kCursorShapeMask));
      screen_.caret = static_cast<Caret>(number);
      return true;
    case 'S':
      // Valid only after SL. The code still counts as known, so that Run doesn't try the other
      // functions or refuse it a second time.
      if (!(terminalSwitches & kLineStore)) screen_.Refuse();
      return true;
    default:
      return false;
  }
}

bool Mnemonics::RunSwitch(uint16_t code) {
  auto found = std::find_if(std::begin(kSwitches), std::end(kSwitches),
                            [code](const Switch& s) { return s.code == code; });
  if (found == std::end(kSwitches)) return false;
  TextWindow& w = screen_.window();
  switch (found->word) {
    case Word::kAttributes:
      Set(w.attributes.word, found->bits, found->on);
      break;
    case Word::kModes:
      Set(w.modes, found->bits, found->on);
      break;
    case Word::kOutput:
      Set(outputSwitches, found->bits, found->on);
      // The screen has its own copy of this bit, which must be renewed whenever the word changes.
      screen_.ignoreErrors = (outputSwitches & kIgnoreErrors) != 0;
      break;
    case Word::kWindow:
      Set(w.switches, found->bits, found->on);
      break;
    case Word::kTerminal:
      Set(terminalSwitches, found->bits, found->on);
      break;
  }
  return true;
}

bool Mnemonics::RunAction(uint16_t code) {
  TextWindow& w = screen_.window();
  switch (code) {
    case MnemonicCode("LF"):
      screen_.LineFeed();
      return true;
    case MnemonicCode("CR"):
      // Keeps the line; only the column returns to 0.
      w.MoveTo(0, w.line());
      return true;
    case MnemonicCode("CH"):
      screen_.MoveTo(0, 0);
      return true;
    case MnemonicCode("BS"):
    case MnemonicCode("LT"):
    case MnemonicCode("RT"):
    case MnemonicCode("UP"):
    case MnemonicCode("VT"):
    case MnemonicCode("DN"):
      MoveBy(code);
      return true;

    case MnemonicCode("CS"):
    case MnemonicCode("FF"):
      ClearScreen();
      return true;
    case MnemonicCode("DO"):
      effects_.ClearDrawings();
      return true;
    case MnemonicCode("CE"):
      w.ClearToEnd();
      return true;
    case MnemonicCode("CF"):
      w.ClearUnprotected();
      return true;
    case MnemonicCode("CL"):
      w.ClearLine();
      return true;
    case MnemonicCode("IC"):
      w.InsertCharacter();
      return true;
    case MnemonicCode("DC"):
      w.DeleteCharacter();
      return true;
    case MnemonicCode("LI"):
      w.InsertLine();
      return true;
    case MnemonicCode("LD"):
      w.DeleteLine();
      return true;

    case MnemonicCode("DF"):
      // The current attributes become those that ResetLook restores.
      w.normal = w.attributes;
      return true;
    case MnemonicCode("ZX"):
      // With kExtended, ResetLook restores the normal attributes in full and not only their
      // colours.
      Set(w.modes, kExtended, true);
      Set(w.switches, kWindowZX, true);
      return true;
    case MnemonicCode("RM"):
      ResetModes();
      return true;
    case MnemonicCode("RS"):
      // Within a window, only the attributes are reset. Otherwise the whole screen is reset first,
      // and ResetModes then fetches the window that is current afterwards.
      if (screen_.isInWindow()) {
        ResetLook();
        return true;
      }
      screen_.Reset();
      ResetModes();
      return true;
    case MnemonicCode("SR"):
      // The area is relative to the window, so it starts at 0, 0 and covers the whole window.
      w.SetArea({0, 0, w.place.width, w.place.height});
      return true;
    case MnemonicCode("WC"):
      screen_.Duplicate();
      return true;
    case MnemonicCode("WR"):
      screen_.DropCurrent();
      return true;
    case MnemonicCode("WS"):
      screen_.Exchange();
      return true;

    case MnemonicCode("CI"):
      effects_.ClearInput();
      return true;
    case MnemonicCode("TW"):
      AnswerWindowNumbers();
      return true;
    case MnemonicCode("RB"):
      effects_.Bell();
      return true;
    case MnemonicCode("+U"):
      // Cleared first, so that updates are no longer held when ShowNow runs.
      Set(terminalSwitches, kHoldUpdates, false);
      effects_.ShowNow();
      return true;
    case MnemonicCode("BM"):  // a printer mode
      // Handled here because Run would otherwise go on to the printer codes. True keeps it from
      // being refused twice.
      screen_.Refuse();
      return true;
    case MnemonicCode("EL"):
    case MnemonicCode("FL"): {
      // Nothing reads the captured text, so it is displayed as usual. Only the error for a nested capture is
      // kept.
      bool open = (terminalSwitches & kCapture) != 0;
      Set(terminalSwitches, kCapture, !open);
      if (open) Fail(Error::Capture);
      return true;
    }
    default:
      return false;
  }
}

// Sends the program's own definition of a mnemonic to the device unchanged. Its effect there is unknown, so
// the screen is reset.
bool Mnemonics::RunDefinition(uint16_t code) {
  // Without a lookup function, the program has no definitions.
  const MnemonicDefinition* definition = findDefinition ? findDefinition(code) : nullptr;
  if (!definition) return false;
  effects_.SendToDevice(definition->text);
  screen_.Reset();
  ResetModes();
  // A size of 0 keeps the present one: 132 columns and 0 lines turn 80 by 24 into 132 by 24. The
  // size is set after the reset.
  if (definition->columns || definition->lines)
    screen_.Resize(definition->columns ? definition->columns : screen_.columns(),
                   definition->lines ? definition->lines : screen_.lines());
  return true;
}

void Mnemonics::ResetLook() {
  TextWindow& w = screen_.window();
  // Without kExtended, only the colours of the normal attributes return, and the other attributes
  // are dropped.
  w.attributes = w.modes & kExtended ? w.normal : w.normal.ColoursOnly();
}

void Mnemonics::ClearScreen() {
  // Comes before Clear, so that the screen is cleared with the attributes already reset.
  ResetLook();
  screen_.Clear();
  effects_.ClearDrawings();
}

void Mnemonics::ResetModes() {
  // These bits survive a reset, all others are cleared. The 1 added below goes into the low bits
  // that C0 to C3 write, and the caret is set along with it.
  constexpr uint16_t kModesKept = 0x0400 | kModeBJ | kExtended;
  ResetLook();
  TextWindow& w = screen_.window();
  w.modes = static_cast<uint16_t>((w.modes & kModesKept) | 1);
  screen_.caret = Caret::kNormal;
  // Switches the echo on again after EE. The copy of the error switch in the screen must be
  // cleared as well.
  outputSwitches = 0;
  screen_.ignoreErrors = false;
  // kHoldUpdates is left out on purpose of the list: a reset doesn't release held updates, only +U
  // does.
  Set(terminalSwitches, kColourBehindNext | kLineStore | kCapture, false);
}

// Moves one step. At the edge of the window, most moves continue at the opposite side.
void Mnemonics::MoveBy(uint16_t code) {
  TextWindow& w = screen_.window();
  int column = w.column(), line = w.line();
  switch (code) {
    case MnemonicCode("BS"):
      // Stops at the left edge and never changes the line, unlike LT.
      if (column > 0) --column;
      break;
    case MnemonicCode("LT"):
      // In a window of 80 by 24, LT goes from 0, 0 to 79, 23.
      if (--column < 0) {
        column = w.lastColumn();
        line = line > 0 ? line - 1 : w.lastLine();
      }
      break;
    case MnemonicCode("RT"):
      // The reverse of LT: from 79, 23 the cursor goes to 0, 0.
      if (++column > w.lastColumn()) {
        column = 0;
        line = line < w.lastLine() ? line + 1 : 0;
      }
      break;
    case MnemonicCode("DN"):
      // On the last line, the cursor stays there unless SD has switched scrolling off; then it
      // goes to the top.
      if (line < w.lastLine())
        ++line;
      else if (w.modes & kNoScroll)
        line = 0;
      break;
    default:
      // UP and VT, which go from the first line to the last.
      line = line > 0 ? line - 1 : w.lastLine();
  }
  screen_.MoveTo(column, line);
}

// Answers with the number of windows, then their numbers, the current one first.
void Mnemonics::AnswerWindowNumbers() {
  // The count is sent as one byte with that value, not as a digit.
  std::string answer(1, static_cast<char>(screen_.windows().size()));
  // The list is read backwards, so its last window is answered first. Numbers count from
  // firstNumber: if that is 0, window 3 is answered as 2.
  for (auto w = screen_.windows().rbegin(); w != screen_.windows().rend(); ++w)
    answer += static_cast<char>((*w)->number - 1 + firstNumber);
  effects_.AnswerInput(answer);
}

}  // namespace vlt
