/*
 * Splits the raw bytes of the tty into keys, mouse events and pasted texts and puts them into the
 * input ring. Decode collects the bytes in `held_` and calls DecodeOne or DecodePasted until one
 * returns 0, which means that the rest is incomplete and stays there for the next call. If nothing
 * more comes, GiveUp turns that rest into single keys. A sequence passes through DecodeEscape or
 * DecodeKeyPad to Sequence, which looks up the key, hands mouse reports to Mouse, or sets
 * `pasting_`. While that flag is set, all bytes go to DecodePasted, until the end mark clears it.
 */
#include "terminal/key_decoder.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>

#include "base/encoding.h"
#include "base/mnemonic_code.h"
#include "base/text.h"
#include "base/typed_letters.h"
#include "platform/clock.h"
#include "terminal/key_definitions.h"

namespace vlt {
namespace {

constexpr std::string_view kPasteEnd = "\x1b[201~";
// An escape sequence without an end is held back until it has this many bytes. Then it is dropped,
// so that it can't block the input after it.
constexpr size_t kLongestSequence = 64;
constexpr int kDoubleClickMilliseconds = 500;

// Keys whose sequence ends with a letter: ESC [ A, ESC O A, ESC [ 1 ; 5 A, ESC O 5 A.
int LetterKey(char letter) {
  switch (letter) {
    case 'A':
      return kKeyUp;
    case 'B':
      return kKeyDown;
    case 'C':
      return kKeyRight;
    case 'D':
      return kKeyLeft;
    case 'F':
      return kKeyEnd;
    case 'H':
      return kKeyHome;
    case 'P':
    case 'Q':
    case 'R':
    case 'S':
      return kKeyF1 + (letter - 'P');
    default:
      return 0;
  }
}

// Keys whose sequence is a number: ESC [ 5 ~. The numbers of the function keys have gaps.
int NumberedKey(int number) {
  constexpr int kPad[] = {kKeyHome,   kKeyInsert,   kKeyDelete, kKeyEnd,
                          kKeyPageUp, kKeyPageDown, kKeyHome,   kKeyEnd};
  // The position in this list gives the key: 17 is at index 5, so it is F6. Numbers that aren't
  // listed give 0, which PutKey ignores.
  constexpr int kFunctions[] = {11, 12, 13, 14, 15, 17, 18, 19, 20, 21, 23, 24,
                                25, 26, 28, 29, 31, 32, 33, 34, 42, 43, 44, 45};
  if (number >= 1 && number <= 8) return kPad[number - 1];
  auto f = std::find(std::begin(kFunctions), std::end(kFunctions), number);
  return f == std::end(kFunctions) ? 0 : kKeyF1 + static_cast<int>(f - std::begin(kFunctions));
}

// Converts the modifiers of a sequence, which are 1 + Shift 1 + Alt 2 + Ctrl 4.
int Modifiers(int parameter) {
  // A missing parameter is 0 and counts as no modifiers. Example: 6 gives bits 5, which are Shift
  // and Ctrl. The bit of Alt is ignored.
  int bits = std::max(0, parameter - 1);
  return (bits & 1 ? kShift : 0) | (bits & 4 ? kCtrl : 0);
}

// Reads up to three numbers with one separator character between them. A missing number stays 0,
// because from_chars then changes neither the value nor the position: "1;5" gives 1, 5, 0 and ";5"
// gives 0, 5, 0.
std::array<int, 3> Numbers(std::string_view parameters) {
  std::array<int, 3> numbers{};
  for (int& number : numbers) {
    auto end = std::from_chars(parameters.data(), parameters.data() + parameters.size(), number);
    parameters.remove_prefix(static_cast<size_t>(end.ptr - parameters.data()));
    if (!parameters.empty()) parameters.remove_prefix(1);
  }
  return numbers;
}

// Returns the character of a number pad key in application mode, where ESC O p is 0. Returns 0 for other
// letters.
char PadCharacter(char letter) {
  constexpr std::string_view kFromJ = "*+,-./0123456789";
  if (letter == 'M') return '\r';
  if (letter == 'X') return '=';
  // Example: p is 6 letters after j, and index 6 is 0. Letters before j become huge numbers here,
  // so the next line also compares the letter itself.
  const auto at = static_cast<size_t>(letter - 'j');
  return letter >= 'j' && at < kFromJ.size() ? kFromJ[at] : '\0';
}

// Takes the length from the first byte alone. A stray continuation byte, 80 to BF, counts as 1, so
// nothing waits for more bytes after it.
size_t Utf8Length(char first) {
  auto byte = static_cast<uint8_t>(first);
  return byte >= 0xF0 ? 4 : byte >= 0xE0 ? 3 : byte >= 0xC0 ? 2 : 1;
}

}  // namespace

// The lookup functions return 0 for unknown keys. Their sequences are thus consumed without an
// event.
void KeyDecoder::PutKey(int modifiers, int code) {
  if (code != 0) ring_.Put(SpecialKey(modifiers, code));
}

void KeyDecoder::Decode(std::string_view bytes) {
  held_.append(bytes);
  size_t taken = 0;
  while (taken < held_.size()) {
    std::string_view rest = std::string_view(held_).substr(taken);
    size_t used = pasting_ ? DecodePasted(rest) : DecodeOne(rest);
    if (used == 0) break;
    taken += used;
  }
  // The decoders get views into `held_`, so it is shortened only after the loop.
  held_.erase(0, taken);
}

void KeyDecoder::GiveUp() {
  if (pasting_) {  // the end mark is still to come
    // The paste stays open: its text is still collected up to the end mark and then discarded.
    // Otherwise the rest of it would arrive as typed keys.
    isPasteForgotten_ = true;
    return;
  }
  std::string keys = std::exchange(held_, {});
  const bool isAltKey = keys.size() == 2 && keys[0] == kEscape;  // O and [ also begin sequences
  if (isAltKey) return PutKey(kAltKey, keys[1]);
  // In the ring, a zero byte begins a special key, so it must not be put there as a character.
  for (char c : keys)
    if (c != 0) ring_.Put({&c, 1});
}

size_t KeyDecoder::DecodeOne(std::string_view bytes) {
  char c = bytes.front();
  // To be read before the next line overwrites the flag. CR has already given Enter, so the LF of
  // a CR LF is swallowed, even if it arrives in a later call.
  bool lineFeedOfPair = c == '\n' && afterReturn_;
  afterReturn_ = c == '\r';
  if (c == kEscape) return DecodeEscape(bytes);
  if (static_cast<uint8_t>(c) >= 0x80) return DecodeCharacter(bytes);
  if (c == 0) PutKey(kCtrl, ' ');
  if (lineFeedOfPair || c == 0) return 1;
  if (c == '\x7F') c = '\b';
  if (c == '\n') c = '\r';
  // A combining mark may follow, as in an ü of two characters.
  std::string letter(1, c);
  std::string_view rest = bytes.substr(1);
  // The next character is incomplete and may be a combining mark, so the letter waits for it. If
  // nothing follows the letter, it is passed on at once.
  if (!rest.empty() && rest.size() < Utf8Length(rest[0])) return 0;
  const int32_t mark = rest.empty() || rest[0] >= 0 ? -1 : NextUtf8(rest);
  // The mark was merged only if the text is still one byte long. Then u and U+0308 use 1 + 2
  // bytes. Otherwise only the letter is used, and the next pass decodes the other character by
  // itself.
  const bool isJoined =
      mark >= 0 && AppendTyped(letter, static_cast<char32_t>(mark)) && letter.size() == 1;
  PutCharacter(letter[0]);
  return isJoined ? bytes.size() - rest.size() : 1;
}

size_t KeyDecoder::DecodeCharacter(std::string_view bytes, bool hasAlt) {
  if (bytes.size() < Utf8Length(bytes.front())) return 0;
  std::string_view rest = bytes;
  int32_t character = NextUtf8(rest);
  std::string letter;
  if (character >= 0 && AppendTyped(letter, static_cast<char32_t>(character)))
    hasAlt ? PutKey(kAltKey, letter[0]) : PutCharacter(letter[0]);
  else if (onRefused)
    onRefused();
  return bytes.size() - rest.size();
}

size_t KeyDecoder::DecodeEscape(std::string_view bytes) {
  if (bytes.size() < 2) return 0;
  const char kind = bytes[1];
  if (kind == 'O') return DecodeKeyPad(bytes);
  if (kind != '[') {
    // Alt sends ESC before the bytes of a character. Some other keys send a sequence after it.
    if (static_cast<uint8_t>(kind) > ' ' && kind != '\x7F') {
      // An incomplete character must return 0 and not 1, or the ESC would be consumed and the
      // character would arrive without Alt.
      const size_t length = DecodeCharacter(bytes.substr(1), true);
      return length ? length + 1 : 0;
    }
    // Only the ESC is used, and the next byte is decoded anew: ESC ESC [ A gives Escape and then
    // the Up key.
    PutCharacter(kEscape);
    return 1;
  }
  // This must come before the search for the final byte, which would take the second [ as the end.
  if (bytes.size() > 2 && bytes[2] == '[') {  // F1 to F5 of the Linux console
    if (bytes.size() < 4) return 0;
    if (bytes[3] >= 'A' && bytes[3] <= 'E') PutKey(0, kKeyF1 + bytes[3] - 'A');
    return 4;
  }
  const auto ends = [](char c) { return c >= '@' || c == '$'; };
  const auto final = std::find_if(bytes.begin() + 2, bytes.end(), ends);
  if (final == bytes.end()) return bytes.size() < kLongestSequence ? 0 : bytes.size();
  const auto length = static_cast<size_t>(final - bytes.begin()) + 1;
  // Leaves out ESC, [ and the final byte: ESC [ 1 ; 5 A has length 6 and the parameters "1;5".
  Sequence(bytes.substr(2, length - 3), *final);
  return length;
}

// Decodes ESC O, modifiers on some terminals, and a letter.
size_t KeyDecoder::DecodeKeyPad(std::string_view bytes) {
  const size_t at = bytes.find_first_not_of("0123456789;", 2);
  if (at == bytes.npos) return bytes.size() < kLongestSequence ? 0 : bytes.size();
  const char letter = bytes[at];
  const bool isArrow = letter >= 'A' && letter <= 'D';
  if (const char c = PadCharacter(letter)) {
    PutCharacter(c);
  } else if (letter >= 'a' && letter <= 'd') {
    // Lower case means Ctrl after ESC O, but Shift after ESC [, as handled in Sequence.
    PutKey(kCtrl, LetterKey(MapByte(letter, kUpperCase)));
  } else if (at == 2 && isArrow && hasNormalArrows) {
    // Only without parameters. ESC O 5 A states its modifiers and goes to Sequence.
    PutKey(kCtrl, LetterKey(letter));
  } else if (LetterKey(letter)) {
    Sequence(bytes.substr(2, at - 2), letter);
  } else {
    // No known key, so it was Alt+O. Only these two bytes are used, and what follows is decoded as
    // further input.
    PutKey(kAltKey, 'O');
    return 2;
  }
  return at + 1;
}

void KeyDecoder::Sequence(std::string_view parameters, char final) {
  if (parameters.starts_with('<')) return Mouse(parameters.substr(1), final == 'M');
  auto [first, second, third] = Numbers(parameters);
  if (final == '~') {
    if (first == 200) {
      pasting_ = true;
    } else if (first == 27) {  // any key with modifiers: ESC [ 27 ; modifiers ; character ~
      if (third == kKeyTab) PutKey(Modifiers(second), kKeyTab);
    } else {
      PutKey(Modifiers(second), NumberedKey(first));
    }
    // These replace ~ with Shift, Ctrl, or both.
  } else if (final == '$' || final == '^' || final == '@') {
    // $ is Shift, ^ is Ctrl and @ is both: ESC [ 3 ^ is Ctrl+Delete.
    PutKey((final != '^' ? kShift : 0) | (final != '$' ? kCtrl : 0), NumberedKey(first));
  } else if (final == 'Z') {
    PutKey(kShift, kKeyTab);
  } else if (final >= 'a' && final <= 'd') {
    PutKey(kShift, LetterKey(MapByte(final, kUpperCase)));
  } else {
    // ESC [ 1 ; 5 A has the modifiers in the second number, ESC O 5 A in the first. Without
    // numbers, both are 0.
    PutKey(Modifiers(second ? second : first), LetterKey(final));
  }
}

void KeyDecoder::Mouse(std::string_view parameters, bool pressed) {
  constexpr int kShiftBit = 4, kCtrlBit = 16, kMotionBit = 32, kWheelBit = 64;
  const auto [code, column, line] = Numbers(parameters);
  // The tty counts columns and lines from 1, the screen from 0.
  const Point place{column - 1, line - 1}, cell = cellAt ? cellAt(place) : place;
  const bool moved = std::exchange(mouse_, cell) != cell;
  ring_.mouse.column = cell.x;
  ring_.mouse.line = cell.y;
  if (code & kWheelBit) {
    constexpr int kSteps[] = {kWheelUp, kWheelDown, kWheelLeft, kWheelRight};
    // The low two bits select the direction: code 81 is 64 + 16 + 1, a step down with Ctrl.
    return ring_.PutWheel(kSteps[code & 3] | (code & kShiftBit ? kWheelShift : 0) |
                          (code & kCtrlBit ? kWheelCtrl : 0));
  }
  // Motion only updates the position, which also affects the detection of double clicks. It puts
  // no event into the ring.
  if (code & kMotionBit) return;
  if (!pressed) {
    // The release repeats the buttons and modifiers of its press. Without a known press, nothing
    // is reported.
    if (ring_.mouse.buttons != 0) ring_.PutMouse(ring_.mouse.buttons | kReleased);
    ring_.mouse.buttons = 0;
    return;
  }
  constexpr int kButtons[] = {kLeftButton, kMiddleButton, kRightButton, 0};
  int64_t now = Ticks();
  bool twice = !moved && now - pressed_ < kDoubleClickMilliseconds;
  // After a double click the time is reset, so that a third press counts as a new first one:
  // presses at 1000, 1200 and 1400 are single, double, single.
  pressed_ = twice ? 0 : now;
  ring_.mouse.buttons = kButtons[code & 3] | (twice ? kDoubleClick : 0) |
                        (code & kShiftBit ? kMouseShift : 0) | (code & kCtrlBit ? kMouseCtrl : 0);
  ring_.PutMouse(ring_.mouse.buttons);
}

// Collects pasted text, in which no character acts as a command key. It is converted when it is complete,
// because a combining mark may arrive later than its letter.
size_t KeyDecoder::DecodePasted(std::string_view bytes) {
  if (bytes.starts_with(kPasteEnd)) {
    pasting_ = false;
    const std::string text = std::exchange(pasted_, {});
    if (!std::exchange(isPasteForgotten_, false)) ring_.PutPasted(TypedFromUtf8(text));
    return kPasteEnd.size();
  }
  // This may be the beginning of the end mark, split between two reads. Any other ESC is dropped
  // below, like all control characters except tabs and line ends.
  if (kPasteEnd.starts_with(bytes)) return 0;
  const char c = bytes.front();
  const bool isLineFeedOfPair = c == '\n' && afterReturn_;
  afterReturn_ = c == '\r';
  if (c == '\r' || c == '\n') {
    // CR, LF and CR LF each become one Enter.
    if (!isLineFeedOfPair) pasted_ += '\r';
  } else if (c == '\t') {
    pasted_ += ' ';
  } else if (static_cast<uint8_t>(c) >= ' ' && c != '\x7F') {
    pasted_ += c;
  }
  return 1;
}

}  // namespace vlt
