// Printed text: characters mixed with the sequences by which programs control a terminal.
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

// The bytes of a window mnemonic, in the short form if that can hold them.
std::string WindowMnemonicText(uint8_t kind, std::string_view data);

// Whoever prints: a screen, a stream, a file or a printer.
class TextSink {
 public:
  virtual ~TextSink() = default;
  virtual void Print(std::string_view characters) = 0;
  virtual void Mnemonic(uint16_t code) = 0;
  virtual void MoveTo(int column, int line) = 0;
  virtual void MoveToColumn(int column) = 0;
  virtual void WindowMnemonic(uint8_t kind, std::string_view data) = 0;
};

// Puts what was printed together again, for another terminal.
class MnemonicWriter : public TextSink {
 public:
  void Print(std::string_view characters) override { bytes += characters; }
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  void WindowMnemonic(uint8_t kind, std::string_view data) override;

  std::string bytes;
};

// Takes printed bytes apart. A sequence may arrive in pieces. When the sink throws, the rest of the
// text is not printed and the next text begins afresh.
class MnemonicStream {
 public:
  void Write(std::string_view bytes, TextSink& sink);
  // Forgets an unfinished sequence. Whatever a program does beside its texts, such as to end the line, ends one: a text
  // from somewhere that was cut short, or made so, would else swallow all that is printed behind it.
  void Reset() { sequence_.clear(); }
  bool IsInside() const { return !sequence_.empty(); }
  // What the sink gets just now stood in a text, and may come from anywhere.
  bool IsWriting() const { return isWriting_; }

 private:
  void Finish(TextSink& sink);

  std::string sequence_;  // from its ESC on
  size_t need_ = 0;       // its length, as far as that is known
  bool isWriting_ = false;
};

}  // namespace vlt
