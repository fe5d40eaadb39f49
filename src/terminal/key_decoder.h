// Decodes the input of a tty: UTF-8 characters, and the escape sequences of xterm and similar terminals for
// cursor keys, function keys, the mouse and pasted text.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "drawing/canvas.h"
#include "terminal/input_ring.h"

namespace vlt {

class KeyDecoder {
 public:
  // Timeout after which a lone ESC is the Escape key, not the start of a sequence.
  static constexpr int kEscapeMilliseconds = 40;

  explicit KeyDecoder(InputRing& ring) : ring_(ring) {}

  void Decode(std::string_view bytes);
  // True while incomplete bytes are held back. GiveUp treats them as single keys.
  bool IsWaiting() const { return !held_.empty() && !pasting_; }
  void GiveUp();

  std::function<void()> onRefused;           // called for a character outside the encoding
  std::function<Point(Point place)> cellAt;  // converts a position on the tty to a screen cell
  // The tty was told to send arrow keys as ESC [ A. Some terminals then send ESC O A with Ctrl.
  bool hasNormalArrows = false;

 private:
  // Returns the number of decoded bytes; 0: more are needed.
  size_t DecodeOne(std::string_view bytes);
  size_t DecodeEscape(std::string_view bytes);
  // Decodes a UTF-8 character. `hasAlt`: it was typed with Alt.
  size_t DecodeCharacter(std::string_view bytes, bool hasAlt = false);
  size_t DecodePasted(std::string_view bytes);
  size_t DecodeKeyPad(std::string_view bytes);
  void Sequence(std::string_view parameters, char final);
  void Mouse(std::string_view parameters, bool pressed);
  void PutKey(int modifiers, int code);
  void PutCharacter(char c) { ring_.Put({&c, 1}); }

  InputRing& ring_;
  std::string held_;
  bool pasting_ = false;
  std::string pasted_;  // UTF-8
  bool isPasteForgotten_ = false;
  bool afterReturn_ = false;  // the line feed of a pasted CR LF may follow
  int64_t pressed_ = 0;       // time of the last press, to detect double clicks
  Point mouse_{};             // cell of the last mouse event
};

}  // namespace vlt
