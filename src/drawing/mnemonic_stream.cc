/*
 * Splits printed bytes into runs of characters, control characters and escape sequences, and
 * passes each to a TextSink; the writer and WindowMnemonicText turn such calls back into bytes.
 * Write has two states: outside a sequence it prints runs, inside it collects bytes until need_ is
 * reached. Finish then asks SequenceLength again and either waits for more bytes or empties the
 * buffer and calls the sink. The buffer outlives the call, so a sequence may be spread over
 * several strings.
 */
#include "drawing/mnemonic_stream.h"

#include <algorithm>
#include <utility>

#include "base/bytes.h"
#include "base/error.h"
#include "base/mnemonic_code.h"

namespace vlt {
namespace {

constexpr size_t kShortHeader = 5, kLongHeader = 8;
// No drawing or text comes near this. A longer length is garbage that would swallow all output.
constexpr uint32_t kLongestData = 1 << 20;
constexpr size_t kAbsurd = static_cast<size_t>(-1);  // marks a sequence with such a length

uint8_t Byte(std::string_view bytes, size_t at) {
  return static_cast<uint8_t>(bytes[at]);
}

uint32_t LongLength(std::string_view s) {
  return ReadBig<uint32_t>(&s[4]);
}

// Returns the length of a sequence, as far as its first bytes determine it.
size_t SequenceLength(std::string_view s) {
  // A result above the present size means that more bytes must come before the length can be
  // settled. For ESC m n with three bytes of data, successive calls return 2, 3, 5 and finally 8.
  if (s.size() < 2) return 2;
  if (s[1] == 1) return 3;
  if (s[1] == 2) return 4;
  if (s.size() < 3) return 3;
  std::string_view letters = s.substr(1, 2);
  if (letters == "@1") return 4;
  if (letters == "@2") return 5;
  if (letters == "mn") return s.size() < kShortHeader ? kShortHeader : kShortHeader + Byte(s, 4);
  if (letters == "mx") {
    if (s.size() < kLongHeader) return kLongHeader;
    return LongLength(s) > kLongestData ? kAbsurd : kLongHeader + LongLength(s);
  }
  return 3;
}

bool IsPrintable(char c) {
  // The comparison is unsigned so that bytes from 128 up count as characters. Control characters
  // that are not listed below, such as a tab, are printed too.
  if (static_cast<uint8_t>(c) > kEscape) [[likely]]
    return true;
  return c != '\n' && c != '\r' && c != '\b' && c != '\f' && c != kEscape;
}

}  // namespace

std::string WindowMnemonicText(uint8_t kind, std::string_view data) {
  const bool isShort = data.size() <= UINT8_MAX;
  std::string bytes = isShort ? "\x1bmn" : "\x1bmx";
  bytes += static_cast<char>(kind);
  if (isShort)
    bytes += static_cast<char>(data.size());
  else
    AppendBig<uint32_t>(bytes, static_cast<uint32_t>(data.size()));
  return bytes.append(data);
}

void MnemonicWriter::Mnemonic(uint16_t code) {
  bytes += {kEscape, static_cast<char>(code >> 8), static_cast<char>(code)};
}
void MnemonicWriter::MoveTo(int column, int line) {
  bytes += {kEscape, '@', '2', static_cast<char>(column), static_cast<char>(line)};
}
void MnemonicWriter::MoveToColumn(int column) {
  bytes += {kEscape, '@', '1', static_cast<char>(column)};
}
void MnemonicWriter::WindowMnemonic(uint8_t kind, std::string_view data) {
  bytes += WindowMnemonicText(kind, data);
}

void MnemonicStream::Write(std::string_view bytes, TextSink& sink) {
  struct Writing {
    bool& flag;
    // Restores the earlier value rather than false: if the sink writes through this stream again,
    // the flag stays set until the outermost call ends, even by an exception.
    const bool before = std::exchange(flag, true);
    ~Writing() { flag = before; }
  } writing{isWriting_};
  while (!bytes.empty()) {
    if (IsInside()) {
      // Inside a sequence need_ is greater than the size collected, so each pass takes at least
      // one byte and the loop moves on.
      size_t take = std::min(bytes.size(), need_ - sequence_.size());
      sequence_.append(bytes.substr(0, take));
      bytes.remove_prefix(take);
      if (sequence_.size() == need_) Finish(sink);
      continue;
    }
    size_t run = 0;
    while (run < bytes.size() && IsPrintable(bytes[run])) ++run;
    if (run > 0) {
      sink.Print(bytes.substr(0, run));
      bytes.remove_prefix(run);
      continue;
    }
    char c = bytes.front();
    bytes.remove_prefix(1);
    switch (c) {
      case '\n':
        sink.Mnemonic(MnemonicCode("LF"));
        break;
      case '\r':
        sink.Mnemonic(MnemonicCode("CR"));
        break;
      case '\b':
        sink.Mnemonic(MnemonicCode("BS"));
        break;
      case '\f':
        sink.Mnemonic(MnemonicCode("FF"));
        break;
      default:
        // Only ESC gets here. One more byte is the least that tells sequences apart.
        sequence_ = c;
        need_ = 2;
    }
  }
}

// All bytes that were known to be needed have arrived: they ask for more, or the sequence is
// complete.
void MnemonicStream::Finish(TextSink& sink) {
  need_ = SequenceLength(sequence_);
  if (need_ > sequence_.size() && need_ != kAbsurd) return;
  // The sink may throw, or print more text through this stream.
  std::string s;
  // The swap empties the buffer before anything can throw or call Write again, so the next bytes
  // start outside a sequence. The views passed to the sink point into the local string and stay
  // valid during the call.
  s.swap(sequence_);
  if (need_ == kAbsurd) Fail(Error::Position);
  std::string_view letters = std::string_view(s).substr(1, 2);
  if (s[1] == 1) return sink.MoveToColumn(Byte(s, 2));
  if (s[1] == 2) return sink.MoveTo(Byte(s, 2), Byte(s, 3));
  if (letters == "@1") return sink.MoveToColumn(Byte(s, 3));
  if (letters == "@2") return sink.MoveTo(Byte(s, 3), Byte(s, 4));
  if (letters == "mn")
    return sink.WindowMnemonic(Byte(s, 3), std::string_view(s).substr(kShortHeader));
  if (letters == "mx")
    return sink.WindowMnemonic(Byte(s, 3), std::string_view(s).substr(kLongHeader));
  sink.Mnemonic(MnemonicCode(s[1], s[2]));
}

}  // namespace vlt
