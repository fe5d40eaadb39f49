// Everything that people do at the keyboard and the mouse, and what controls report, waits here in
// the order in which it happened, until a program reads it byte by byte. key_definitions.h tells
// which bytes a key has. Nothing is ever lost or cut: the queue grows.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

namespace vlt {

enum MouseButtons : uint8_t {
  kLeftButton = 1,
  kRightButton = 2,
  kMiddleButton = 4,
  kDoubleClick = 16,
  kMouseShift = 32,
  kMouseCtrl = 64,
  kReleased = 128,  // with the code of the press
};

// What is pressed, and where the mouse did something last, in cells of the tty.
struct MouseState {
  int buttons = 0;
  int column = 0, line = 0;
};

enum WheelStep : uint8_t {
  kWheelUp = 1,
  kWheelDown = 2,
  kWheelLeft = 4,
  kWheelRight = 8,
  kWheelShift = 0x20,
  kWheelCtrl = 0x40,
};

// The number of the event that these bytes are, as the ring holds them.
std::optional<int> ControlEventOf(std::string_view bytes);
bool IsMouseEvent(std::string_view bytes);
// The text, when they are one that was pasted. Its lines end with Enter.
std::optional<std::string_view> PastedTextOf(std::string_view bytes);

class InputRing {
 public:
  // One event, or a text as it was typed or pasted.
  void Put(std::string_view bytes);
  void PutControlEvent(int id);
  // One event: a field takes the text as a whole. For everybody else its letters are typed.
  void PutPasted(std::string_view text);
  void TypePasted();  // when that comes next
  // Makes it the next one, also if it waits already.
  void PutControlEventFirst(int id);
  bool DropControlEvent(int id);  // false if it doesn't wait
  bool HasControlEvent(int id) const;
  void PutMouse(int buttons) { PutEvent('\xFF', buttons); }
  void PutWheel(int step) { PutEvent('\xFE', step); }
  // Makes bytes that were taken the next ones again.
  void PutBack(std::string_view bytes);

  // What a key causes comes before what was typed behind it.
  template <typename Action>
  bool Before(Action action) {
    // A long text may have been pasted: it is not copied for each of its letters.
    std::string later = std::exchange(waiting_, {});
    const size_t next = std::exchange(next_, 0);
    const bool done = action();
    if (IsEmpty()) {
      waiting_ = std::move(later);
      next_ = next;
    } else {
      waiting_.append(later, next);
    }
    return done;
  }

  bool IsEmpty() const { return next_ == waiting_.size(); }
  std::string_view Waiting() const { return std::string_view(waiting_).substr(next_); }
  char Take();
  bool IsWithinEvent() const { return left_ != 0; }  // whose first bytes have been taken
  void PassOverRest();      // of that event: whoever takes whole ones begins with the next
  std::string TakeEvent();  // whole, unless its first bytes have been taken already
  void Clear() { waiting_.clear(), next_ = left_ = 0; }

  MouseState mouse;
  bool ended = false;  // nothing more will come: who waits gets the end of the input

  std::function<void()> onInput;   // called when something new is there
  std::function<bool()> isUntold;  // somebody is about to hear of it first; then it is read
  bool IsUntold() const { return isUntold && isUntold(); }

 private:
  void PutEvent(char kind, int code);
  size_t NextLength() const;

  std::string waiting_;
  size_t next_ = 0, left_ = 0;
};

}  // namespace vlt
