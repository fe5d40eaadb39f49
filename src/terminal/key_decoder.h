// Makes keys out of what a tty sends: characters in UTF-8 and the escape sequences of the xterm
// family for cursor and function keys, for the mouse and around pasted text.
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
  // How long a lone ESC may wait for the rest of a sequence before it is the Escape key.
  static constexpr int kEscapeMilliseconds = 40;

  explicit KeyDecoder(InputRing& ring) : ring_(ring) {}

  void Decode(std::string_view bytes);
  // True while bytes are held back because more may belong to them; GiveUp takes them as keys.
  bool IsWaiting() const { return !held_.empty() && !pasting_; }
  void GiveUp();

  std::function<void()> onRefused;           // a character was typed for which there is no byte
  std::function<Point(Point place)> cellAt;  // of the picture, at a place of the tty
  // The tty was told to send the arrows as ESC [ A. Some that do send ESC O A with Ctrl.
  bool hasNormalArrows = false;

 private:
  size_t DecodeOne(std::string_view bytes);  // the bytes taken; 0 when more are needed
  size_t DecodeEscape(std::string_view bytes);
  // A character of any length, which may have been typed with Alt.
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
  std::string pasted_;  // in UTF-8
  bool isPasteForgotten_ = false;
  bool afterReturn_ = false;  // the line feed of a pasted CR LF follows
  int64_t pressed_ = 0;       // when, for double clicks
};

}  // namespace vlt
