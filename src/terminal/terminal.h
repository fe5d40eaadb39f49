// The terminal of one interpreter: the place where its prompt appears, where programs print and
// where people type. Everything else in this folder stands behind it.
//
// Text and keys are bytes of Windows-1252. Printed text carries its mnemonics as the language builds
// them (mnemonic_stream.h).
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/mnemonic_code.h"

namespace vlt {

struct Arithmetic;
struct ConsoleSize;
enum class ColourDepth;
struct Attributes;
class Dialogs;
class Forms;
class InputRing;
class KeyDefinitions;
class Mnemonics;
class Screen;
class TerminalLine;
class TextWindow;
class View;
class WaitPoint;
struct MouseState;

// How one line is to be read.
struct LineRequest {
  size_t limit = 0;            // most characters to take; 0: any number
  std::string mask;            // guides the typing (number_field.h, input_mask.h)
  bool isNumber = false;       // what is typed is to be a number
  std::string text;            // offered for editing, the cursor behind it
  std::optional<int> cursor;   // ... or at this place
  std::string old;             // the variable's value where it isn't offered, see old_value.h
  int timeLimit = -1;          // hundredths of a second for each key; -1: as long as it takes
  bool commandPrompt = false;  // the recall keys end the line too, for the prompt's history
  const Arithmetic* arithmetic = nullptr;  // for a number's mask
  char fieldSeparator = '\0';              // of records, of which the text may become a part
};

// What a read brought, and what ended it.
struct LineInput {
  enum class End {
    kKey,          // Enter, or another key or event that has a value: see `control`
    kTimeLimit,    // the text typed so far is kept
    kEndOfInput,   // a script has no more lines, or the tty is gone
    kInterrupted,  // Ctrl-C
    kRefused,      // a whole line that does not fit the mask
  };
  std::string text;
  bool changed = false;  // something was typed or deleted
  End end = End::kKey;
  int control = 0;           // what programs see as CTL: 0 for Enter
  std::string terminator;    // the bytes of the key that ended the line, at most 10
  int column = 0, line = 0;  // where the input began
  int cursor = 0;            // where it ended, in the text
};

// A line of input that waits to be taken as if it had been typed.
struct TypedAhead {
  std::string text;
  int code = 0;        // what follows the text: 0 Enter, an EditCode goes on editing, another value
                       // ends the line with that value
  bool stays = false;  // 'CI' leaves it
  std::optional<int> cursor;  // in a text to be edited
};

// What another room keeps with a terminal: its controls.
class TerminalAddition {
 public:
  virtual ~TerminalAddition() = default;
  virtual void Cleared(TextWindow& window) = 0;  // by 'CS'
  virtual void ShowChanges() = 0;                // before somebody looks
  virtual void InputCleared() = 0;               // what people did and no program has heard of
  // Before the program gets this key, it hears of what somebody has changed. True when there was something:
  // the key then waits behind it.
  virtual bool TellFirst(std::string_view key) = 0;
  // The key that waits in this way, or nothing: a box that opens now puts it back when it closes.
  virtual std::string TakeWaitingKey() = 0;
  // Somebody has chosen something else, such as an item of the menu bar: what he was typing is done.
  virtual void FinishEntry() = 0;
  // For which neither the program nor the line being typed has a use. True when this has one. Alt and a letter come
  // here before the program gets them.
  virtual bool TakeSpareKey(std::string_view key) = 0;
  // The prompt begins to wait for a command, or has one: until then keys are meant for it alone.
  virtual void PromptReads(bool on) = 0;
};

inline constexpr char kInterruptKey = 3;  // what ReadKey gives for Ctrl+C

class Terminal {
 public:
  enum class Kind { kStream, kText, kWindow, kHidden, kRemote };

  // The terminal on standard input and output: text when both are a tty, otherwise a stream that
  // prints plain lines and never echoes.
  static std::unique_ptr<Terminal> OpenStandard(WaitPoint& wait);
  // A text terminal at the other end of a line, such as a port.
  static std::unique_ptr<Terminal> OpenAt(WaitPoint& wait, std::unique_ptr<TerminalLine> line,
                                          int columns, int lines);
  // One that nobody sits at: a service's, a test's. Input comes through its ring alone. Without a time limit it is at
  // its end where none waits, unless the program is there for events.
  static std::unique_ptr<Terminal> OpenHidden(WaitPoint& wait, bool awaitsEvents = false);
  // One that such a view shows. Whoever opens it puts what people do into its ring.
  static std::unique_ptr<Terminal> OpenWith(Kind kind, WaitPoint& wait, int columns, int lines,
                                            std::unique_ptr<View> view, bool blackOnWhite = false);

  ~Terminal();  // hangs up
  // People see the last picture, and nothing of what they do counts any more. Whoever waits for them is at the end of the
  // input: program code that runs meanwhile may hang up, too, and the terminal goes when nobody uses it.
  void HangUp();
  Kind kind() const;
  bool IsAttended() const;    // a person sits there, who can be asked
  bool IsGone() const;        // nobody reads or types any more: the run should end
  bool SendsSignals() const;  // for Ctrl+C; else somebody has to read it

  void Write(std::string_view bytes);
  void DropUnfinished();  // a mnemonic that came in part
  void Mnemonic(uint16_t code);
  void MoveTo(int column, int line);  // Error::Position outside the current window
  void MoveToColumn(int column);
  void BeginLine();  // unless the cursor stands at the beginning of one

  // The cursor's place in the current window, and that window's size.
  int column() const;
  int line() const;
  int columns() const;
  int lines() const;

  // What is printed next looks like this; and all windows but the first one go.
  void SetLook(Attributes look);
  void DropWindows();

  LineInput ReadLine(const LineRequest& request);
  // Goes on behind the line on which somebody has typed.
  void EndInput();
  // The next byte of the next key, without echo; nothing when the time is up or the input ends.
  std::optional<uint8_t> ReadKey(int timeLimit = -1);
  // For who passes keys on to another machine. Waits for a key or for done(); `isAwaited`: a program there
  // waits for one.
  void AwaitKey(const std::function<bool()>& done, bool isAwaited);
  // The next one that is no control's, or a whole text that was pasted; empty when none waits. One that was typed ahead
  // is meant for what the program shows when it asks. Those that follow the key for which it asks may go along, unless
  // a menu or a control may want them: the program may be about to move the focus.
  enum class Wanted { kNotYet, kAlong, kNow };
  std::string TakeKey(Wanted wanted);
  // What is pending interrupts the program, unless it asks and its form takes the key.
  bool TakeInterrupt(bool isAsked);
  // Somebody waits in one of these: program code that runs meanwhile must leave the terminal alive.
  bool IsReading() const;
  // The same for all that people are asked in any way.
  bool IsInUse() const;
  bool IsTypedAt(int column, int line) const;  // the line that somebody types stands there
  void TypeAhead(TypedAhead line, bool first = false);
  bool HasTypedAhead() const;
  int64_t TypedAheadSize() const;  // in bytes
  // As Ctrl+Break does: what was typed before is not meant for whatever comes now.
  void Interrupt();
  // Something happened: the line that is being read, or the next one, ends with this value.
  void PutEvent(int value);
  void PutEventFirst(int value);  // before all that waits, also if it waits already
  bool DropEvent(int value);      // false if it doesn't wait

  // A person's terminal may be smaller than ours: what is seen at once of so many columns, and of lines().
  int ColumnsInView(int columns) const;
  int linesInView() const;

  // Where the terminal goes with the program: what was printed since the last key stays until another one.
  void AwaitReader();
  // Input waits to be read. With AttendInput ring().onInput also tells of that of a script.
  bool HasInput() const;
  void AttendInput(bool on);
  // Takes what was typed so far, so that an interrupt at a port is heard while the program runs.
  void TakeTyped();
  // Shows what has been printed. Reading does so by itself.
  void Flush();
  // For the statement loop: shows it when that was not done for a twentieth of a second.
  void FlushNowAndThen();

  // Gives the tty to somebody else, as it was at the start, and takes it back. False when there is none to
  // give, or somebody has it already.
  bool Suspend();
  void Resume();

  // For the statements and functions that reach further in.
  Screen& screen();
  Mnemonics& mnemonics();
  KeyDefinitions& keys();
  InputRing& ring();
  Dialogs& dialogs() { return *dialogs_; }
  void SetDialogs(std::unique_ptr<Dialogs> dialogs);
  Forms* forms() { return forms_.get(); }  // null for a script: nothing is shown there
  void SetForms(std::unique_ptr<Forms> forms);
  std::unique_ptr<TerminalAddition>& addition();  // null until somebody puts one there
  View& view();
  const MouseState& mouse() const;

 private:
  struct Parts;
  class Input;
  class Typist;
  class Script;
  explicit Terminal(std::unique_ptr<Parts> parts);
  void ConnectTty();
  static std::unique_ptr<Terminal> OpenText(WaitPoint& wait, std::unique_ptr<TerminalLine> line,
                                            ConsoleSize picture, ColourDepth depth);
  std::unique_ptr<Forms> forms_;  // outlives the controls, which go with the parts
  std::unique_ptr<Parts> parts_;
  std::unique_ptr<Dialogs> dialogs_;
};

// Whatever has a terminal: the channel of programs that is one.
class TerminalHolder {
 public:
  virtual ~TerminalHolder() = default;
  virtual Terminal& terminal() = 0;
};

}  // namespace vlt
