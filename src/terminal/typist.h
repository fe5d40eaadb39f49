// The input of a terminal where a person sits. Everything that he does waits in the ring; what a key
// means is asked of the program's definitions, the controls and the line that he types, in this order.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "terminal/sight.h"
#include "terminal/terminal_input.h"

namespace vlt {

class Terminal::Typist : public Input {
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
  Sight WhereLooked();

 private:
  class TypedLine;
  struct Begun;
  struct Place {
    int window, column, line;
    bool isShown;
    friend bool operator==(const Place&, const Place&) = default;
  };

  // Programs that run meanwhile may print. `redraw` puts the cursor back then.
  Waited WaitForInput(int timeLimit, const std::function<void()>& redraw);
  // The same, until there is a key that is for whoever reads.
  Waited WaitForKey(int timeLimit, const std::function<void()>& redraw = nullptr);
  Waited TakeInterrupt();
  Waited ReadSequence(int timeLimit, std::string& keys, const std::function<void()>& redraw);
  // Alt and a letter for which nothing here has a use are what the terminal has sent: ESC and the letter.
  void SplitAltLetter();
  bool Continues(std::string_view keys) const;
  int ValueOf(const KeyDefinition& definition) const;

  void FollowSize();
  // Ends the line that is being typed if the program has put an event number in front of the terminal meanwhile. A text
  // there stays for the next line: the program's own questions may come first.
  void TakeEventAhead();
  LineInput ReadTyped(const LineRequest& request);
  Place Here() const;
  LineEditor Begin(const LineRequest& request);
  std::optional<LineInput::End> TakeKey(TypedLine& line, const std::string& key);
  void TakeUndefined(TypedLine& line, const std::string& key);

  bool inserts_ = true;
  int copiesInRow_ = 0;                 // without another key between them
  TypedLine* typed_ = nullptr;          // the line that somebody types
  std::shared_ptr<const Begun> begun_;  // the last one, if its time was up
  struct {
    Sight control;
    Point printing;  // where the program would have printed then
  } lastLook_;
};

}  // namespace vlt
