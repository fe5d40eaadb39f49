// Reads the user's input on an interactive terminal. All input is queued in the ring. Each key is offered to
// the program's key definitions, to the controls and to the line being typed, in this order.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "terminal/sight.h"
#include "terminal/terminal_input.h"

namespace vlt {

class Terminal::KeyboardInput : public Input {
 public:
  using Input::Input;

  LineInput ReadLine(const LineRequest& request) override;
  void EndLine() override;
  void MakeRoom() override;
  bool IsTypedAt(Point cell) const override;
  std::optional<uint8_t> ReadKey(int timeLimit) override;
  void PutEvent(int value) override { parts_.ring.PutControlEvent(value); }
  void PutEventFirst(int value) override { parts_.ring.PutControlEventFirst(value); }
  bool DropEvent(int value) override { return parts_.ring.DropControlEvent(value); }
  bool CopiesInForm() override;

  void KeyPressed() { copiesInRow_ = 0; }
  ScrollTarget WhereLooked();

 private:
  class TypedLine;
  struct Begun;
  struct Place {
    int window, column, line;
    bool isShown;
    friend bool operator==(const Place&, const Place&) = default;
  };

  // Waits for input. Program code that runs meanwhile may print; `redraw` then restores the cursor.
  Waited WaitForInput(int timeLimit, const std::function<void()>& redraw);
  // Like WaitForInput, but waits for a key that no menu or control takes.
  Waited WaitForKey(int timeLimit, const std::function<void()>& redraw = nullptr);
  Waited TakeInterrupt();
  Waited ReadSequence(int timeLimit, std::string& keys, const std::function<void()>& redraw);
  // Converts a key typed with Alt that isn't used here to the bytes that the terminal has sent: ESC and the
  // character.
  void SplitAltLetter();
  bool Continues(std::string_view keys) const;
  int ValueOf(const KeyDefinition& definition) const;

  void FollowSize();
  // Ends the line being typed if the program has added an event number to the type-ahead. A text in the
  // type-ahead stays for the next line, because the program may ask other questions first.
  void TakeEventAhead();
  LineInput ReadTyped(const LineRequest& request);
  Place Here() const;
  LineEditor Begin(const LineRequest& request);
  std::optional<LineInput::End> TakeKey(TypedLine& line, const std::string& key);
  void TakeUndefined(TypedLine& line, const std::string& key);

  bool inserts_ = true;
  int copiesInRow_ = 0;                 // number of Ctrl+C keys in a row
  TypedLine* typed_ = nullptr;          // the line being typed
  std::shared_ptr<const Begun> begun_;  // the last line that ended by a timeout
  struct {
    ScrollTarget control;
    Point printing;  // the program's output position at that time
  } lastLook_;
};

}  // namespace vlt
