// The terminal of an interpreter, on which the prompt appears, programs print and the user types. All other
// classes in this folder are used through this one.
//
// Text and keys are bytes in Windows-1252. Printed text contains mnemonics in the format of
// mnemonic_stream.h.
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

// Options for reading one line.
struct LineRequest {
  size_t limit = 0;            // maximum number of characters; 0: no limit
  std::string mask;            // input mask (number_field.h, input_mask.h)
  bool isNumber = false;       // the input must be a number
  std::string text;            // offered for editing, with the cursor after it
  std::optional<int> cursor;   // cursor position in that text
  std::string old;             // the variable's value if it isn't offered, see old_value.h
  int timeLimit = -1;          // timeout for each key in hundredths of a second; -1: none
  bool commandPrompt = false;  // the keys for the command history end the line too
  const Arithmetic* arithmetic = nullptr;  // for the mask of a number
  char fieldSeparator = '\0';              // separator of the record to which the text may be added
};

// The result of ReadLine.
struct LineInput {
  enum class End {
    kKey,          // Enter, or another key or event with a value: see `control`
    kTimeLimit,    // timeout; `text` contains the text typed so far
    kEndOfInput,   // end of the script, or the tty was closed
    kInterrupted,  // Ctrl+C
    kRefused,      // the mask has rejected a whole line
  };
  std::string text;
  bool changed = false;  // characters were typed or deleted
  End end = End::kKey;
  int control = 0;           // value for CTL in programs: 0 for Enter
  std::string terminator;    // bytes of the key that ended the line, at most 10
  int column = 0, line = 0;  // position where the input began
  int cursor = 0;            // final cursor position in the text
};

// Type-ahead: a line of queued input that is read as if typed.
struct TypedAhead {
  std::string text;
  // Code after the text. 0: Enter. An EditCode continues editing. Any other value ends the line with that
  // value.
  int code = 0;
  bool stays = false;         // 'CI' doesn't remove it
  std::optional<int> cursor;  // if the text is to be edited
};

// Data that another module keeps with a terminal: its controls.
class TerminalAddition {
 public:
  virtual ~TerminalAddition() = default;
  virtual void Cleared(TextWindow& window) = 0;  // called by 'CS'
  virtual void ShowChanges() = 0;                // called before the screen is displayed
  virtual void InputCleared() = 0;               // discards events that the program hasn't read
  // Called before the program gets this key. Reports a changed value to the program first. Returns true if
  // there was one: the key is then queued after the report.
  virtual bool TellFirst(std::string_view key) = 0;
  // Takes the key that is queued after such a report, or returns an empty string. A message box that opens
  // now puts the key back when it closes.
  virtual std::string TakeWaitingKey() = 0;
  // Ends the input in a control, because the user has chosen something else, such as a menu item.
  virtual void FinishEntry() = 0;
  // Called for a key that neither the program nor the line being typed uses. Returns true if a control uses
  // it. Keys typed with Alt are passed here before the program gets them.
  virtual bool TakeSpareKey(std::string_view key) = 0;
  // Called when the prompt begins to read a command, and when it has one. In between, all keys are for the
  // prompt.
  virtual void PromptReads(bool on) = 0;
};

inline constexpr char kInterruptKey = 3;  // returned by ReadKey for Ctrl+C

class Terminal {
 public:
  enum class Kind { kStream, kText, kWindow, kHidden, kRemote };

  // Opens the terminal on standard input and output. If both are a tty, it is a text terminal, otherwise a
  // stream that prints plain lines and never echoes.
  static std::unique_ptr<Terminal> OpenStandard(WaitPoint& wait);
  // Opens a text terminal on a connection, such as a serial port.
  static std::unique_ptr<Terminal> OpenAt(WaitPoint& wait, std::unique_ptr<TerminalLine> line,
                                          int columns, int lines);
  // Opens a terminal without a user, for services and tests. Input comes only from its ring. If the ring is
  // empty, reading without a timeout returns the end of input, unless the program waits for events.
  static std::unique_ptr<Terminal> OpenHidden(WaitPoint& wait, bool awaitsEvents = false);
  // Opens a terminal that the given view displays. The caller puts the user's input into its ring.
  static std::unique_ptr<Terminal> OpenWith(Kind kind, WaitPoint& wait, int columns, int lines,
                                            std::unique_ptr<View> view, bool blackOnWhite = false);

  ~Terminal();  // calls HangUp
  // Displays the last picture and ignores all further input. Waiting reads return the end of input, because
  // program code that runs meanwhile may call this too. The terminal itself must exist until nobody uses it.
  void HangUp();
  Kind kind() const;
  bool IsAttended() const;    // there is a user who can answer questions
  bool IsGone() const;        // the user has left: the program should end
  bool SendsSignals() const;  // Ctrl+C sends a signal; false: it must be read as input

  void Write(std::string_view bytes);
  void DropUnfinished();  // discards an incomplete mnemonic
  void Mnemonic(uint16_t code);
  void MoveTo(int column, int line);  // throws Error::Position outside the current window
  void MoveToColumn(int column);
  void BeginLine();  // unless the cursor is at the beginning of a line

  // Cursor position in the current window, and the size of that window.
  int column() const;
  int line() const;
  int columns() const;
  int lines() const;

  // Sets the attributes of the following output; and closes all windows except the first.
  void SetLook(Attributes look);
  void DropWindows();

  LineInput ReadLine(const LineRequest& request);
  // Moves the cursor to the next line after the user's input.
  void EndInput();
  // Reads the next byte of a key, without echo. Returns nothing on a timeout or at the end of input.
  std::optional<uint8_t> ReadKey(int timeLimit = -1);
  // For code that sends keys to another machine. Waits for a key or until done() returns true. `isAwaited`: a
  // program there waits for a key.
  void AwaitKey(const std::function<bool()>& done, bool isAwaited);
  // Takes the next key that isn't for a control, or a whole pasted text; empty if there is none. Keys typed
  // ahead are meant for the field that is active when the program asks for input, so they are held until then
  // (kNotYet). Keys after the requested one may be sent along (kAlong), except those that a menu or control
  // may use, because the program may be about to move the focus.
  enum class Wanted { kNotYet, kAlong, kNow };
  std::string TakeKey(Wanted wanted);
  // Handles a pending interrupt. Returns true if the program is to be interrupted, and false if a control has
  // used the key (only if `isAsked`: the program waits for input).
  bool TakeInterrupt(bool isAsked);
  // True while a read is in progress: program code that runs meanwhile must not destroy the terminal.
  bool IsReading() const;
  // Like IsReading, but also true while the view waits for an answer from the user's side.
  bool IsInUse() const;
  bool IsTypedAt(int column, int line) const;  // true if the user is typing a line at that position
  void TypeAhead(TypedAhead line, bool first = false);
  bool HasTypedAhead() const;
  int64_t TypedAheadSize() const;  // in bytes
  // Like Ctrl+Break: also discards keys typed before.
  void Interrupt();
  // Ends the current or next input line with this value.
  void PutEvent(int value);
  void PutEventFirst(int value);  // placed before all queued input, even if it is queued already
  bool DropEvent(int value);      // returns false if it isn't queued

  // The user's terminal may be smaller than the screen: how many of `columns`, and of lines(), are visible at
  // once.
  int ColumnsInView(int columns) const;
  int linesInView() const;

  // Waits for a key if text was printed since the last one, in a window that closes with the program.
  void AwaitReader();
  // True if input is available. After AttendInput(true), ring().onInput also reports input of a script.
  bool HasInput() const;
  void AttendInput(bool on);
  // Reads the keys typed so far, so that an interrupt at a port is noticed while the program runs.
  void TakeTyped();
  // Displays the output. Reads do so automatically.
  void Flush();
  // For the statement loop: displays the output if the last update was more than a twentieth of a second ago.
  void FlushIfDue();

  // Restores the initial state of the tty for another program, and takes the tty over again. Suspend returns false if
  // there is no tty, or it is suspended already.
  bool Suspend();
  void Resume();

  // For statements and functions that need more than this interface.
  Screen& screen();
  Mnemonics& mnemonics();
  KeyDefinitions& keys();
  InputRing& ring();
  Dialogs& dialogs() { return *dialogs_; }
  void SetDialogs(std::unique_ptr<Dialogs> dialogs);
  Forms* forms() { return forms_.get(); }  // null for a script, which displays nothing
  void SetForms(std::unique_ptr<Forms> forms);
  std::unique_ptr<TerminalAddition>& addition();  // null until it is set
  View& view();
  const MouseState& mouse() const;

 private:
  struct Parts;
  class Input;
  class KeyboardInput;
  class Script;
  explicit Terminal(std::unique_ptr<Parts> parts);
  void ConnectTty();
  static std::unique_ptr<Terminal> OpenText(WaitPoint& wait, std::unique_ptr<TerminalLine> line,
                                            ConsoleSize picture, ColourDepth depth);
  std::unique_ptr<Forms> forms_;  // declared first, because it must outlive the controls in parts_
  std::unique_ptr<Parts> parts_;
  std::unique_ptr<Dialogs> dialogs_;
};

// A channel that has a terminal.
class TerminalHolder {
 public:
  virtual ~TerminalHolder() = default;
  virtual Terminal& terminal() = 0;
};

}  // namespace vlt
