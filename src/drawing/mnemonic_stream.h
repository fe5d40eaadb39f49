// Printed text: characters mixed with the escape sequences (mnemonics) by which programs control a
// terminal.
//
//     ESC a b                     mnemonic of two letters, as ESC C S
//     ESC @ 1 column              moves to a column          (also ESC 01 column)
//     ESC @ 2 column line         moves to a place           (also ESC 02 column line)
//     ESC m n kind length data    window mnemonic, length in one byte
//     ESC m x kind length data    window mnemonic, length in four bytes, high byte first
//
// 01 and 02 are bytes, not digits: ESC 2 D is the mnemonic '2D'.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// Returns the bytes of a window mnemonic, in the short form if the data fits.
std::string WindowMnemonicText(uint8_t kind, std::string_view data);

// Receives parsed output: a screen, a stream, a file or a printer.
class TextSink {
 public:
  virtual ~TextSink() = default;
  virtual void Print(std::string_view characters) = 0;
  virtual void Mnemonic(uint16_t code) = 0;
  virtual void MoveTo(int column, int line) = 0;
  virtual void MoveToColumn(int column) = 0;
  virtual void WindowMnemonic(uint8_t kind, std::string_view data) = 0;
};

// Converts parsed output back to bytes, for another terminal.
class MnemonicWriter : public TextSink {
 public:
  void Print(std::string_view characters) override { bytes += characters; }
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  void WindowMnemonic(uint8_t kind, std::string_view data) override;

  std::string bytes;
};

// Parses printed bytes. An escape sequence may arrive in pieces. If the sink throws, the rest of
// the string is not printed, and parsing starts afresh with the next string.
class MnemonicStream {
 public:
  void Write(std::string_view bytes, TextSink& sink);
  // Discards an unfinished sequence. Whatever a program does besides printing strings, such as
  // ending the line, ends a sequence: otherwise a string from an untrusted source that was
  // truncated, by accident or on purpose, would swallow everything printed after it.
  void Reset() { sequence_.clear(); }
  bool IsInside() const { return !sequence_.empty(); }
  // True while the sink receives the contents of a string, which may come from an untrusted source.
  bool IsWriting() const { return isWriting_; }

 private:
  void Finish(TextSink& sink);

  std::string sequence_;  // from its ESC on
  size_t need_ = 0;       // its length, as far as known
  bool isWriting_ = false;
};

}  // namespace vlt
