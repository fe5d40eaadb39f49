// The terminal of one interpreter: the place where its prompt appears, where programs print and
// where people type. Everything else in this folder stands behind it.
//
// Text and keys are bytes of Windows-1252. Printed text carries its mnemonics as the language
// builds them: ESC and two letters, ESC @ 1 column, ESC @ 2 column line, ESC m n kind length data.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace vlt {

// A mnemonic's two letters, the first in the high byte: MnemonicCode("CS").
constexpr uint16_t MnemonicCode(const char (&letters)[3]) {
  return static_cast<uint16_t>(static_cast<uint8_t>(letters[0]) << 8 |
                               static_cast<uint8_t>(letters[1]));
}

// How one line is to be read.
struct LineRequest {
  int limit = 0;               // most characters to take; 0: as many as fit
  std::string mask;            // guides the typing: "000-00", "AA", or a number mask with '#'
  std::string text;            // offered for editing
  int cursor = 0;              // where in that text the cursor starts
  int timeLimit = -1;          // hundredths of a second; -1: as long as it takes
  bool commandPrompt = false;  // the recall keys end the line too, for the prompt's history
};

// What a read brought, and what ended it.
struct LineInput {
  enum class End {
    kKey,          // Enter, or another key or event that has a value: see `control`
    kTimeLimit,    // the text typed so far is kept
    kEndOfInput,   // a script has no more lines
    kInterrupted,  // Ctrl-C
  };
  std::string text;
  End end = End::kKey;
  int control = 0;         // what programs see as CTL: 0 for Enter
  std::string terminator;  // the bytes that ended the line, at most 10; empty for Enter
};

class Terminal {
 public:
  enum class Kind { kStream, kText };

  // The terminal on standard input and output: text when both are a tty, otherwise a stream that
  // prints plain lines and never echoes.
  static std::unique_ptr<Terminal> OpenStandard();

  ~Terminal();
  Kind kind() const;

  void Write(std::string_view bytes);
  void Mnemonic(uint16_t code);
  void MoveTo(int column, int line);  // Error::Position outside the current window
  void MoveToColumn(int column);

  // The cursor's place in the current window, and that window's size.
  int column() const;
  int line() const;
  int columns() const;
  int lines() const;

  LineInput ReadLine(const LineRequest& request);
  // The next byte of the next key, without echo; nothing when the time is up or the input ends.
  std::optional<uint8_t> ReadKey(int timeLimit = -1);
  // A line that the next ReadLine takes as if it had been typed. Its code says what comes then: 0
  // Enter, -1000 goes on editing, another value ends the line with that value.
  void TypeAhead(std::string_view text, int code = 0);

  // Shows what has been printed. Reading does so by itself.
  void Flush();
  // True once after Ctrl-C was typed while no key was being read.
  bool TakeInterrupt();
  // Gives the tty to somebody else, as it was at the start, and takes it back.
  void Suspend();
  void Resume();

 private:
  struct Parts;
  explicit Terminal(std::unique_ptr<Parts> parts);
  std::unique_ptr<Parts> parts_;
};

}  // namespace vlt
