#include "terminal/key_decoder.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>

#include "base/encoding.h"
#include "base/mnemonic_code.h"
#include "platform/clock.h"
#include "terminal/key_definitions.h"

namespace vlt {
namespace {

constexpr std::string_view kPasteEnd = "\x1b[201~";
constexpr size_t kLongestSequence = 64;
constexpr int kDoubleClickMilliseconds = 500;

// Keys whose sequence ends with a letter: ESC [ A, ESC O A, ESC [ 1 ; 5 A.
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

// Keys whose sequence is a number: ESC [ 5 ~. The function keys have gaps in their numbers.
int NumberedKey(int number) {
  constexpr int kPad[] = {kKeyHome,   kKeyInsert,   kKeyDelete, kKeyEnd,
                          kKeyPageUp, kKeyPageDown, kKeyHome,   kKeyEnd};
  constexpr int kFunctions[] = {11, 12, 13, 14, 15, 17, 18, 19, 20, 21,
                                23, 24, 25, 26, 28, 29, 31, 32, 33, 34};
  if (number >= 1 && number <= 8) return kPad[number - 1];
  auto f = std::find(std::begin(kFunctions), std::end(kFunctions), number);
  return f == std::end(kFunctions) ? 0 : kKeyF1 + static_cast<int>(f - std::begin(kFunctions));
}

// A sequence tells the modifiers as 1 + Shift 1 + Alt 2 + Ctrl 4.
int Modifiers(int parameter) {
  int bits = std::max(0, parameter - 1);
  return (bits & 1 ? kShift : 0) | (bits & 4 ? kCtrl : 0);
}

std::array<int, 3> Numbers(std::string_view parameters) {
  std::array<int, 3> numbers{};
  for (int& number : numbers) {
    auto end = std::from_chars(parameters.data(), parameters.data() + parameters.size(), number);
    parameters.remove_prefix(static_cast<size_t>(end.ptr - parameters.data()));
    if (!parameters.empty()) parameters.remove_prefix(1);
  }
  return numbers;
}

size_t Utf8Length(char first) {
  auto byte = static_cast<uint8_t>(first);
  return byte >= 0xF0 ? 4 : byte >= 0xE0 ? 3 : byte >= 0xC0 ? 2 : 1;
}

}  // namespace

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
  held_.erase(0, taken);
}

void KeyDecoder::GiveUp() {
  std::string keys = std::move(held_);
  held_.clear();
  for (char c : keys)
    if (c != 0) ring_.Put({&c, 1});
}

size_t KeyDecoder::DecodeOne(std::string_view bytes) {
  char c = bytes.front();
  bool lineFeedOfPair = c == '\n' && afterReturn_;
  afterReturn_ = c == '\r';
  if (c == kEscape) return DecodeEscape(bytes);
  if (static_cast<uint8_t>(c) >= 0x80) return DecodeCharacter(bytes);
  if (lineFeedOfPair || c == 0) return 1;
  if (c == '\x7F') c = '\b';
  if (c == '\n') c = '\r';
  // Its mark may be a character of its own, as in an ü of two.
  std::string letter(1, c);
  std::string_view rest = bytes.substr(1);
  const int32_t mark = rest.empty() || rest[0] >= 0 ? -1 : NextUtf8(rest);
  const bool isJoined =
      mark >= 0 && AppendByte(letter, static_cast<char32_t>(mark)) && letter.size() == 1;
  ring_.Put({letter.data(), 1});
  return isJoined ? bytes.size() - rest.size() : 1;
}

size_t KeyDecoder::DecodeCharacter(std::string_view bytes) {
  if (bytes.size() < Utf8Length(bytes.front())) return 0;
  std::string_view rest = bytes;
  int32_t character = NextUtf8(rest);
  int byte = character < 0 ? -1 : ToByte(static_cast<char32_t>(character));
  if (byte >= 0) {
    char c = static_cast<char>(byte);
    ring_.Put({&c, 1});
  } else if (pasting_) {
    ring_.Put("?");
  } else if (onRefused) {
    onRefused();
  }
  return bytes.size() - rest.size();
}

size_t KeyDecoder::DecodeEscape(std::string_view bytes) {
  if (bytes.size() < 2) return 0;
  char kind = bytes[1];
  if (kind == '[' && bytes.size() > 2 && bytes[2] == '[') {  // F1 to F5 of the Linux console
    if (bytes.size() < 4) return 0;
    PutKey(0, kKeyF1 + std::clamp(bytes[3] - 'A', 0, 4));
    return 4;
  }
  if (kind == '[') {
    auto final = std::find_if(bytes.begin() + 2, bytes.end(), [](char c) { return c >= '@'; });
    if (final == bytes.end()) return bytes.size() < kLongestSequence ? 0 : bytes.size();
    size_t length = static_cast<size_t>(final - bytes.begin()) + 1;
    Sequence(bytes.substr(2, length - 3), *final);
    return length;
  }
  if (kind == 'O') {
    if (bytes.size() < 3) return 0;
    if (bytes[2] == 'M')
      ring_.Put("\r");
    else
      PutKey(0, LetterKey(bytes[2]));
    return 3;
  }
  if (onAltLetter && onAltLetter(kind)) return 2;
  // With Alt, a key comes behind an ESC. Alt+B and Alt+F are the words keys of every shell.
  if (kind == 'b' || kind == 'f') {
    PutKey(kCtrl, kind == 'b' ? kKeyLeft : kKeyRight);
    return 2;
  }
  ring_.Put({&kEscape, 1});
  return 1;
}

void KeyDecoder::Sequence(std::string_view parameters, char final) {
  if (parameters.starts_with('<')) return Mouse(parameters.substr(1), final == 'M');
  auto [first, second, third] = Numbers(parameters);
  if (final == '~') {
    if (first == 200) {
      pasting_ = true;
      if (isForField && isForField()) pasted_.emplace();
    } else if (first == 27) {  // any key with modifiers: ESC [ 27 ; modifiers ; character ~
      if (third == kKeyTab) PutKey(Modifiers(second), kKeyTab);
    } else {
      PutKey(Modifiers(second), NumberedKey(first));
    }
  } else if (final == 'Z') {
    PutKey(kShift, kKeyTab);
  } else {
    PutKey(Modifiers(second), LetterKey(final));
  }
}

void KeyDecoder::Mouse(std::string_view parameters, bool pressed) {
  constexpr int kShiftBit = 4, kCtrlBit = 16, kMotionBit = 32, kWheelBit = 64;
  auto [code, column, line] = Numbers(parameters);
  bool moved = column - 1 != ring_.mouse.column || line - 1 != ring_.mouse.line;
  ring_.mouse.column = column - 1;
  ring_.mouse.line = line - 1;
  if (code & kWheelBit) {
    constexpr int kSteps[] = {kWheelUp, kWheelDown, kWheelLeft, kWheelRight};
    return ring_.PutWheel(kSteps[code & 3] | (code & kShiftBit ? kWheelShift : 0) |
                          (code & kCtrlBit ? kWheelCtrl : 0));
  }
  if (code & kMotionBit) return;
  if (!pressed) {
    if (ring_.mouse.buttons != 0) ring_.PutMouse(ring_.mouse.buttons | kReleased);
    ring_.mouse.buttons = 0;
    return;
  }
  constexpr int kButtons[] = {kLeftButton, kMiddleButton, kRightButton, 0};
  int64_t now = Ticks();
  bool twice = !moved && now - pressed_ < kDoubleClickMilliseconds;
  pressed_ = twice ? 0 : now;
  ring_.mouse.buttons = kButtons[code & 3] | (twice ? kDoubleClick : 0) |
                        (code & kShiftBit ? kMouseShift : 0) | (code & kCtrlBit ? kMouseCtrl : 0);
  ring_.PutMouse(ring_.mouse.buttons);
}

// Pasted text is typed text: a line end is Enter, and nothing in it is a command key.
size_t KeyDecoder::DecodePasted(std::string_view bytes) {
  if (bytes.starts_with(kPasteEnd)) {
    pasting_ = false;
    if (const auto text = std::exchange(pasted_, std::nullopt)) onPasted(FromUtf8(*text));
    return kPasteEnd.size();
  }
  if (kPasteEnd.starts_with(bytes)) return 0;
  if (pasted_) {
    *pasted_ += bytes.front();
    return 1;
  }
  auto c = static_cast<uint8_t>(bytes.front());
  if (c == '\r' || c == '\n' || (c >= ' ' && c != 0x7F)) return DecodeOne(bytes);
  if (c == '\t') ring_.Put(" ");
  afterReturn_ = false;
  return 1;
}

}  // namespace vlt
