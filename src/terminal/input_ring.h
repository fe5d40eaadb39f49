// Queue of all input: keys, mouse events and events of controls, in the order in which they happened.
// Programs read it byte by byte. key_definitions.h describes the bytes of each key. The queue grows as
// needed, so no input is lost.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "drawing/canvas.h"

namespace vlt {

enum MouseButtons : uint8_t {
  kLeftButton = 1,
  kRightButton = 2,
  kMiddleButton = 4,
  kDoubleClick = 16,
  kMouseShift = 32,
  kMouseCtrl = 64,
  kReleased = 128,  // combined with the code of the press
};

// Pressed buttons, and the position of the last mouse event in screen cells. Taking an event from the ring
// sets the position to where that event happened, because the user may have clicked elsewhere since.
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

// Returns the event number if these bytes are a control event.
std::optional<int> ControlEventOf(std::string_view bytes);
bool IsMouseEvent(std::string_view bytes);
// Returns the text if these bytes are pasted text. Lines end with Enter.
std::optional<std::string_view> PastedTextOf(std::string_view bytes);

class InputRing {
 public:
  // Adds one event, or typed text.
  void Put(std::string_view bytes);
  void PutControlEvent(int id);
  // Adds pasted text as one event, so that a field gets it as a whole. All other readers get its characters
  // as if typed.
  void PutPasted(std::string_view text);
  // Returns the first line of a pasted text that was taken, with its Enter. The others are put back as pasted
  // text, because the program may now open the form for which they are meant.
  std::string FirstLineOf(std::string_view pasted);
  // If the next event is pasted text, converts its first line to typed characters.
  void TypePasted();
  // Moves the event to the front of the queue, or adds it there.
  void PutControlEventFirst(int id);
  bool DropControlEvent(int id);  // returns false if it isn't queued
  bool HasControlEvent(int id) const;
  void PutMouse(int buttons) { PutEvent('\xFF', buttons); }
  void PutWheel(int step) { PutEvent('\xFE', step); }
  // Returns bytes that were taken to the front of the queue.
  void PutBack(std::string_view bytes);

  // Runs an action. Input that it adds is placed before all queued input.
  template <typename Action>
  bool Before(Action action) {
    // The queue is moved, not copied: it may contain a long pasted text, and this function runs for each of
    // its characters.
    std::string later = std::exchange(waiting_, {});
    const size_t next = std::exchange(next_, 0);
    const std::deque<Point> laterClicks = std::exchange(clicks_, {});
    const bool done = action();
    if (IsEmpty()) {
      waiting_ = std::move(later);
      next_ = next;
    } else {
      waiting_.append(later, next);
    }
    clicks_.insert(clicks_.end(), laterClicks.begin(), laterClicks.end());
    return done;
  }

  bool IsEmpty() const { return next_ == waiting_.size(); }
  std::string_view Waiting() const { return std::string_view(waiting_).substr(next_); }
  char TakeByte();
  // True if only the first bytes of an event were taken.
  bool IsWithinEvent() const { return left_ != 0; }
  void PassOverRest();      // drops the rest of that event, for readers of whole events
  std::string TakeEvent();  // whole, or the rest if its first bytes were taken
  void Clear() { waiting_.clear(), clicks_.clear(), next_ = left_ = 0; }

  MouseState mouse;
  bool ended = false;  // there will be no more input: readers get the end of input

  std::function<void()> onInput;   // called when input was added
  std::function<bool()> isUntold;  // true while a callback must get the input before readers do
  bool IsUntold() const { return isUntold && isUntold(); }

 private:
  void PutEvent(char kind, int code);
  void TakeClick();  // to be called before the next event is taken

  std::string waiting_;
  std::deque<Point> clicks_;  // positions of the mouse events in `waiting_`
  Point before_;              // position of the mouse before the last event that was taken
  size_t next_ = 0, left_ = 0;
};

}  // namespace vlt
